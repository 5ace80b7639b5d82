/*
 * Turns the demo's generated files into plain maps and sets that tests can search. Text files lose
 * their comments first and are then read by readBody, which calls itself for nested sections;
 * binary files are read through offsets found in their headers. The WrittenSet constructor stores
 * all files under lower-case paths before it fills any table, because the tables are built from
 * that map. writtenSet keeps one finished set for the whole process.
 */
#include "tests/demo/written_set.h"

#include <algorithm>

namespace vh::test {
namespace {

std::string trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(" \t\r\n");
    if (first == std::string_view::npos) return "";
    return std::string(text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1));
}

std::string withoutComments(std::string text) {
    const auto cut = [&](std::string_view open, std::string_view close) {
        for (std::size_t at; (at = text.find(open)) != std::string::npos;)
            text.erase(at, std::min(text.find(close, at), text.size()) + (close == "*/" ? 2 : 0) - at);
    };
    // Blocks go first, since a "//" inside one would otherwise take the closing mark with it.
    cut("/*", "*/");
    cut("//", "\n");
    return text;
}

// Takes what it reads off the front of rest, so after a nested call the outer one goes on behind
// the inner brace. "[UNIT]{Name=Ab;}" gives a section "unit" whose "name" is "Ab": keys and
// section names are lowered, values keep their case. A repeated key keeps its last value, repeated
// sections are all kept.
Text readBody(std::string_view& rest) {
    Text text;
    while (true) {
        const std::size_t end = rest.find_first_of("[=}");
        if (end == std::string_view::npos) return text;
        const char mark = rest[end];
        const std::string key = lowered(trimmed(rest.substr(0, end)));
        rest.remove_prefix(end + 1);
        if (mark == '}') return text;
        const std::size_t stop = rest.find(mark == '[' ? ']' : ';');
        const std::string value = trimmed(rest.substr(0, stop));
        rest.remove_prefix(stop + 1);
        if (mark == '=') {
            text.values[key] = value;
        } else {
            rest.remove_prefix(rest.find('{') + 1);
            text.sections.emplace_back(lowered(value), readBody(rest));
        }
    }
}

std::vector<std::string> names(ByteView bytes, std::uint32_t table, std::uint32_t count) {
    std::vector<std::string> result;
    for (std::uint32_t i = 0; i < count; ++i)
        result.push_back(lowered(textAt(bytes, u32At(bytes, table + 4 * i))));
    return result;
}

// Siblings are followed by the loop, children by recursion, and offset 0 ends both. The root
// itself lies at 0, so the test has to come after the first round.
void readPiece(ByteView bytes, std::uint32_t at, Model& model) {
    do {
        model.pieces.insert(lowered(textAt(bytes, u32At(bytes, at + 28))));
        // Faces lie 32 bytes apart; one whose texture offset is 0 has no texture name.
        for (std::uint32_t i = 0, face = u32At(bytes, at + 40); i < u32At(bytes, at + 8); ++i, face += 32)
            if (const std::uint32_t texture = u32At(bytes, face + 16))
                model.textures.insert(lowered(textAt(bytes, texture)));
        if (const std::uint32_t child = u32At(bytes, at + 48)) readPiece(bytes, child, model);
        at = u32At(bytes, at + 44);
    } while (at != 0);
}

}  // namespace

Text readText(ByteView bytes) {
    const std::string text = withoutComments({bytes.begin(), bytes.end()});
    // The view looks into text, which must outlive the parsing; the result holds its own strings.
    std::string_view rest = text;
    return readBody(rest);
}

std::set<std::string> readAnimation(ByteView bytes) {
    std::set<std::string> result;
    // The offsets start at byte 12, so the second sequence's is at 16. The name sits 8 bytes into
    // what it points to.
    for (std::uint32_t i = 0; i < u32At(bytes, 4); ++i)
        result.insert(lowered(textAt(bytes, u32At(bytes, 12 + 4 * i) + 8, 32)));
    return result;
}

Model readModel(ByteView bytes) {
    Model model;
    readPiece(bytes, 0, model);
    return model;
}

// Finds only these five words in a row, so a constant that the script computes goes unnoticed.
bool ScriptFile::sets(std::uint32_t value, std::uint32_t constant) const {
    const std::uint32_t words[] = {0x10021001, value, 0x10021001, constant, 0x10082000};
    return std::ranges::search(code, words).begin() != code.end();
}

ScriptFile readScript(ByteView bytes) {
    ScriptFile script;
    const auto word = [&](std::uint32_t at) { return u32At(bytes, at); };
    for (std::string& name : names(bytes, word(28), word(4))) script.functions.insert(std::move(name));
    for (std::string& name : names(bytes, word(32), word(8))) script.pieces.insert(std::move(name));
    // Only a file whose first word is 6 has its words at 44 and 48 read as a table of sounds.
    if (word(0) == 6)
        for (std::string& name : names(bytes, word(44), word(48))) script.sounds.insert(std::move(name));
    for (std::uint32_t i = 0; i < word(12); ++i) script.code.push_back(word(word(36) + 4 * i));
    return script;
}

WrittenSet::WrittenSet(const demo::Files& written) {
    for (const auto& [path, bytes] : written) files[lowered(path)] = bytes;
    const auto collect = [&](std::string_view folder, std::map<std::string, Text>& table) {
        for (const auto& [path, bytes] : files)
            if (path.starts_with(folder) && path.ends_with(".tdf"))
                for (auto& [name, text] : readText(bytes).sections) table.emplace(name, std::move(text));
    };
    collect("weapons/", weapons);
    collect("features/", features);
    collect("gamedata/sound.tdf", soundClasses);
    // Keyed by the "name" value inside the section, not by the section's own name.
    for (const auto& [name, text] : readText(files["gamedata/moveinfo.tdf"]).sections)
        moveClasses.emplace(lowered(text["name"]), text);
    for (const auto& [path, bytes] : files) {
        if (path.starts_with("units/")) {
            const Text text = readText(bytes);
            // Only the first section counts, and a file without one makes at() throw.
            const Text& unit = text.sections.at(0).second;
            units.emplace(lowered(unit["unitname"]), unit);
        }
        if (path.starts_with("textures/"))
            for (const std::string& name : readAnimation(bytes)) textures.insert(name);
    }
}

std::set<std::string> WrittenSet::sequences(const std::string& animation) const {
    const auto found = files.find("anims/" + lowered(animation) + ".gaf");
    return found == files.end() ? std::set<std::string>() : readAnimation(found->second);
}

const WrittenSet& writtenSet() {
    static const WrittenSet set(demo::makeFiles());
    return set;
}

}  // namespace vh::test
