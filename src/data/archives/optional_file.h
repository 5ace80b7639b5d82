#pragma once

#include "data/archives/vfs.h"
#include "data/text/tdf.h"

#include <exception>
#include <new>
#include <optional>
#include <string_view>
#include <type_traits>

// Files that a match or a menu can do without. Damage costs only the file that is damaged, and the player
// reads which one it is.
namespace vh::hpi {

// For a file that the game always looks for, its absence is worth a line as well.
enum class IfMissing : std::uint8_t { Silent, Reported };

// Returns what `decode` makes of the file's bytes. A file that cannot be read, or from which `decode` throws,
// counts as missing after a line that names it.
template <class Decode>
auto readOptional(const Vfs& data, std::string_view path, Decode decode, IfMissing ifMissing = {})
    -> std::optional<std::invoke_result_t<Decode, const Bytes&>> {
    try {
        if (const std::optional<Bytes> bytes = data.tryRead(path)) return decode(*bytes);
        if (ifMissing == IfMissing::Reported && !data.has(path)) data.reportMissing(path);
    } catch (const std::bad_alloc&) {
        throw;  // says nothing about the file, and peers must agree on what a match is made of
    } catch (const std::exception& fault) {
        data.reportDamaged(path, fault.what());
    }
    return std::nullopt;
}

// The sections of a text file. One that is missing or damaged has none.
tdf::Node readOptionalText(const Vfs& data, std::string_view path, IfMissing ifMissing = {});

}  // namespace vh::hpi
