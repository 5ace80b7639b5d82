#pragma once

#include "data/archives/vfs.h"

#include <exception>
#include <new>
#include <optional>
#include <string>

namespace vh::sim {

// Calls `use` with the bytes of the file. One bad file never stops the rest: when it is missing or `use`
// throws, the result is a line that names the file and the fault.
template <class Use>
std::optional<std::string> readTypeFile(const hpi::Vfs& data, const std::string& file, Use use) {
    std::string fault = "missing";
    try {
        if (data.has(file)) {
            use(data.read(file));
            return std::nullopt;
        }
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception& error) {
        fault = error.what();
    }
    return fault.starts_with(file) ? fault : file + ": " + fault;
}

}  // namespace vh::sim
