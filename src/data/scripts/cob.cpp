/*
 * Reads a compiled unit script into a File and keeps one tally of script faults for the whole
 * process. load checks the version, the counts and the extent of the code and of the script and
 * piece tables before it copies anything. Names are then read through one Names object, which
 * limits their total length, and the analyses of the code come last. The fault reports have a lock
 * and a counter of their own and change no File.
 */
#include "data/scripts/cob.h"

#include "base/ascii.h"
#include "base/files.h"
#include "base/report.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <set>
#include <stdexcept>

namespace vh::cob {

namespace {

constexpr std::uint32_t mostEntries = 4096;  // of scripts, of pieces, of statics and of sounds

std::uint32_t wordAt(ByteView bytes, std::uint64_t offset) {
    need(bytes, offset, 4, "COB read");
    return u32At(bytes, offset);
}

// Many entries may point at one long name, so a small file could ask for gigabytes of names.
class Names {
  public:
    Names(ByteView file, std::string_view fileName) : bytes(file), label(fileName) {}

    std::string at(std::uint64_t tableEntry) {
        const std::uint32_t offset = wordAt(bytes, tableEntry);
        need(bytes, offset, 1, "COB string");
        std::string name = textAt(bytes, offset);
        total += name.size();
        // The sum covers repeats too: in a file of 1500 bytes, the eighth entry that points at one
        // name of 200 bytes brings it to 1600 and throws.
        if (total > bytes.size())
            throw std::runtime_error(std::string(label) + ": COB names are longer than the file");
        return name;
    }

    std::vector<std::string> table(std::uint64_t offset, std::uint32_t count) {
        std::vector<std::string> names;
        names.reserve(count);
        for (std::uint32_t i = 0; i < count; ++i) names.push_back(at(offset + 4 * std::uint64_t{i}));
        return names;
    }

  private:
    ByteView bytes;
    std::string_view label;
    std::uint64_t total = 0;
};

std::vector<std::string> loadSounds(ByteView bytes, std::uint32_t version, Names& names) {
    const std::uint32_t table = wordAt(bytes, 44);
    const std::uint32_t count = wordAt(bytes, 48);
    // A sound table that does not fit costs only the sound names, whereas load refuses the file
    // over a bad script or piece table.
    if (count > mostEntries || table == 0 || !fits(bytes, table, 4 * std::uint64_t{count})) return {};
    if (version != 4) return names.table(table, count);
    // These two words are ordinary content in the old version, so nonsense there is no damage.
    try {
        // The copy starts from the total spent so far but keeps its own sum, so a failed attempt
        // leaves the caller's total as it was.
        return Names(names).table(table, count);
    } catch (const std::runtime_error&) {
        return {};
    }
}

}  // namespace

File load(ByteView bytes, std::string_view name) {
    const auto refuse = [&](std::string_view fault) {
        throw std::runtime_error(std::string(name) + ": " + std::string(fault));
    };
    const std::uint32_t version = wordAt(bytes, 0);
    if (version != 4 && version != 6) refuse("unsupported COB version " + std::to_string(version));
    const std::uint32_t scriptCount = wordAt(bytes, 4);
    const std::uint32_t pieceCount = wordAt(bytes, 8);
    const std::uint32_t codeWords = wordAt(bytes, 12);
    const std::uint32_t staticCount = wordAt(bytes, 16);
    const std::uint32_t scriptCode = wordAt(bytes, 24);
    const std::uint32_t scriptNames = wordAt(bytes, 28);
    const std::uint32_t pieceNames = wordAt(bytes, 32);
    const std::uint32_t codeOffset = wordAt(bytes, 36);

    // An empty table may have any offset, as nothing is read from it. The size is worked out in 64
    // bits: in 32, a count of 2^30 words would wrap to 0 bytes and pass.
    const auto holds = [&](std::uint32_t table, std::uint32_t words) {
        return words == 0 || fits(bytes, table, 4 * std::uint64_t{words});
    };
    if (scriptCount > mostEntries) refuse("COB has too many scripts");
    if (pieceCount > mostEntries) refuse("COB has too many pieces");
    if (staticCount > mostEntries) refuse("COB has too many static variables");
    if (!holds(codeOffset, codeWords)) refuse("COB code overruns the file");
    if (!holds(scriptCode, scriptCount)) refuse("COB script index overruns the file");
    if (!holds(scriptNames, scriptCount)) refuse("COB script names overrun the file");
    if (!holds(pieceNames, pieceCount)) refuse("COB piece names overrun the file");

    File file;
    file.name = name;
    file.staticCount = staticCount;
    file.code.resize(codeWords);
    for (std::size_t i = 0; i < codeWords; ++i) file.code[i] = u32At(bytes, codeOffset + 4 * i);
    Names names(bytes, name);
    // The entry point is stored as it stands. For one at or beyond the end of the code, bodyAt
    // gives an empty range.
    for (std::uint64_t i = 0; i < scriptCount; ++i)
        file.scripts.push_back({names.at(scriptNames + 4 * i), u32At(bytes, scriptCode + 4 * i), {}});
    file.pieces = names.table(pieceNames, pieceCount);
    file.sounds = loadSounds(bytes, version, names);
    // Both analyses need the whole code and the full script list, because a body ends at the
    // nearest later entry point, wherever that stands in the table: with entry points 0, 40 and
    // 25, the first body ends at 25.
    file.createHold = createHold(file);
    for (Script& script : file.scripts) script.fixedAnswer = fixedAnswer(file, script);
    return file;
}

File load(const std::filesystem::path& path) { return load(readFile(path), utf8(path)); }

// Where several names match, the first in the table wins; scriptIndexExact can tell apart names
// that differ only in case.
int File::scriptIndex(std::string_view wanted) const {
    const auto found =
        std::ranges::find_if(scripts, [&](const Script& script) { return sameName(script.name, wanted); });
    return found == scripts.end() ? -1 : static_cast<int>(found - scripts.begin());
}

int File::scriptIndexExact(std::string_view wanted) const {
    const auto found = std::ranges::find(scripts, wanted, &Script::name);
    return found == scripts.end() ? -1 : static_cast<int>(found - scripts.begin());
}

// The empty string is static, so a reference to it stays valid, while one to a sound lasts only as
// long as this file's list.
const std::string& File::soundName(std::int32_t index) const {
    static const std::string none;
    return index >= 0 && static_cast<std::size_t>(index) < sounds.size()
               ? sounds[static_cast<std::size_t>(index)]
               : none;
}

namespace {

// `kinds` is touched only under the mutex. `count` is atomic because it is raised and read without
// it.
struct FaultReports {
    std::mutex mutex;
    std::set<std::string> kinds;
    std::atomic<std::uint64_t> count = 0;
};
FaultReports faultReports;

// Picks the nearest entry point at or before the word, in whatever order the table is: with 0, 40
// and 25, word 30 belongs to the script at 25. Of scripts that share an entry point, the last in
// the table is named.
std::string_view scriptOwning(const File& file, std::uint32_t word) {
    const Script* owner = nullptr;
    for (const Script& script : file.scripts)
        if (script.code <= word && (!owner || script.code >= owner->code)) owner = &script;
    return owner ? std::string_view(owner->name) : "?";
}

}  // namespace

void reportScriptFault(const File& file, std::uint32_t word, std::string_view message) {
    constexpr std::size_t mostKinds = 256;
    // Counted before the early returns, so the total includes repeats and whatever comes after the
    // set of kinds is full.
    ++faultReports.count;
    const std::lock_guard lock(faultReports.mutex);
    if (faultReports.kinds.size() >= mostKinds) return;
    const std::string label = file.name.empty() ? "<memory>" : file.name;
    // The key has neither script nor word, so the same message from another script of this file is
    // counted but not logged.
    if (!faultReports.kinds.insert(label + ": " + std::string(message)).second) return;
    logLine(
        "COB script fault: %s, script %s, word %u: %s (thread ended; each kind is reported once per "
        "script file)",
        label.c_str(), std::string(scriptOwning(file, word)).c_str(), word, std::string(message).c_str());
}

std::uint64_t scriptFaults() { return faultReports.count; }

}  // namespace vh::cob
