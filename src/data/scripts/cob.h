#pragma once

#include "base/bytes.h"
#include "data/scripts/opcodes.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::cob {

struct Script {
    std::string name;
    std::uint32_t code = 0;                   // word index of its first instruction; unchecked
    std::optional<std::int32_t> fixedAnswer;  // see below
};

struct CodeRange {
    std::uint32_t begin = 0;
    std::uint32_t end = 0;
};

// A loaded unit script. Immutable, and shared by every unit of its type.
struct File {
    std::vector<Script> scripts;
    std::vector<std::string> pieces;
    std::vector<std::string> sounds;
    std::vector<std::uint32_t> code;
    std::uint32_t staticCount = 0;
    CodeRange createHold;  // while a thread is in here, the unit may not be activated yet
    std::string name;      // for messages

    int scriptIndex(std::string_view name) const;  // any letter case; -1 = none
    int scriptIndexExact(std::string_view name) const;
    const std::string& soundName(std::int32_t index) const;  // empty when out of range
};

File load(ByteView bytes, std::string_view name);
File load(const std::filesystem::path& file);
std::string disassemble(const File& file, int script);

// Counts a fault of a running script. Each message is printed only once for each script file.
void reportScriptFault(const File& file, std::uint32_t word, std::string_view message);
std::uint64_t scriptFaults();

// The functions below learn facts about a script from its code, without running it.
std::vector<std::uint8_t> explosionReachability(const File& file);
CodeRange createHold(const File& file);
std::optional<std::int32_t> fixedAnswer(const File& file, const Script& script);
std::vector<std::uint8_t> gaitCode(const File& file);
std::int32_t transportBoomReach(const File& file);   // 0 = none
std::int32_t queryTransportPiece(const File& file);  // -1 = none

}  // namespace vh::cob
