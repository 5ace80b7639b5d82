#include "tests/support/rough_installation.h"

#include "base/ascii.h"
#include "data/archives/installation.h"
#include "demo/writers/archives.h"
#include "tests/support/data_set.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <stdexcept>

namespace vh::test {
namespace {

using File = hpi::PackFile;

void append(File& file, std::string_view text) {
    file.bytes.insert(file.bytes.end(), text.begin(), text.end());
}

void prepend(File& file, std::string_view text) {
    file.bytes.insert(file.bytes.begin(), text.begin(), text.end());
}

// The place of a text in any letter case, or the end of the file.
std::size_t placeOf(const File& file, std::string_view text, std::size_t from = 0) {
    const auto same = [](std::uint8_t a, char b) { return lowered(static_cast<char>(a)) == lowered(b); };
    const auto begin = file.bytes.begin() + static_cast<std::ptrdiff_t>(from);
    return static_cast<std::size_t>(std::search(begin, file.bytes.end(), text.begin(), text.end(), same) -
                                    file.bytes.begin());
}

void replace(File& file, std::string_view old, std::string_view text) {
    for (std::size_t at = placeOf(file, old); at < file.bytes.size();
         at = placeOf(file, old, at + text.size())) {
        const auto place = file.bytes.begin() + static_cast<std::ptrdiff_t>(at);
        const auto rest = file.bytes.erase(place, place + static_cast<std::ptrdiff_t>(old.size()));
        file.bytes.insert(rest, text.begin(), text.end());
    }
}

// Adds text to the value of a key, or takes letters off its end.
void lengthen(File& file, std::string_view key, std::string_view text) {
    const std::size_t end = placeOf(file, ";", placeOf(file, key));
    file.bytes.insert(file.bytes.begin() + static_cast<std::ptrdiff_t>(end), text.begin(), text.end());
}
void shorten(File& file, std::string_view key) {
    const std::size_t end = placeOf(file, ";", placeOf(file, key));
    file.bytes.erase(file.bytes.begin() + static_cast<std::ptrdiff_t>(end) - 1);
}

// The file ends before its last closing brace.
void loseLastBrace(File& file) {
    while (!file.bytes.empty() && file.bytes.back() != '}') file.bytes.pop_back();
    if (!file.bytes.empty()) file.bytes.pop_back();
}

void endAsInDos(File& file) { append(file, "\x1A"); }

void leaveOut(File& file) { file.name.clear(); }

void endEarly(File& file) { file.bytes.resize(file.bytes.size() * 2 / 3); }

// The first frame of an animation file lies nowhere.
void loseFrame(File& file) { setU32(file.bytes, u32At(file.bytes, 12) + 40, 0xFFFFFF); }

// A note in front of the samples, of odd length and without the byte that should follow it.
void addNote(File& file) {
    constexpr std::string_view note("LIST\x5\0\0\0hello", 13);
    file.bytes.insert(file.bytes.begin() + 36, note.begin(), note.end());
}

constexpr Edit edits[] = {
    // What nobody noticed in a text.
    {"gamedata/sidedata.tdf", "ends with the end mark of DOS", endAsInDos},
    {"gamedata/moveinfo.tdf", "has a brace too many", [](File& file) { append(file, "\r\n}\r\n"); }},
    {"gamedata/los.tdf", "lacks its last brace", loseLastBrace},
    {"gamedata/sound.tdf", "ends with zeros",
     [](File& file) {
         append(file, {"\0\0\0", 3});
     }},
    {"gamedata/allsound.tdf", "ends with a semicolon", [](File& file) { append(file, ";\r\n"); }},
    {"weapons/*.tdf", "begins with a headline that is no comment",
     [](File& file) { prepend(file, "All my weapons, version 1.2 [beta]\r\n\r\n"); }},
    {"units/tar*.fbi", "lacks its last brace", loseLastBrace},
    {"units/scr*.fbi", "has a comment within a comment",
     [](File& file) { prepend(file, "/* was: /* [UNITINFO] */ too slow */\r\n"); }},
    {"features/*.tdf", "ends with the end mark of DOS", endAsInDos},
    {"guis/*.gui", "lacks its last brace", loseLastBrace},
    {"maps/*.ota", "ends with the end mark of DOS", endAsInDos},
    {"camps/*.tdf", "lacks its last brace", loseLastBrace},

    // What people typed.
    {"units/tarfac.fbi", "has a yard of one letter too few", [](File& file) { shorten(file, "yardmap="); }},
    {"units/scrfac.fbi", "has a yard of one letter too many",
     [](File& file) { lengthen(file, "yardmap=", "o"); }},
    {"camps/*.tdf", "shouts the names of its missions", [](File& file) { replace(file, ".ota", ".OTA"); }},
    {"units/tarcmd.fbi", "has a name with a letter of Windows",
     [](File& file) { lengthen(file, "\tname=", " Andr\xE9"); }},
    {"maps/plainfield.*", "has a letter of Windows in its file name",
     [](File& file) { file.name[file.name.rfind('i')] = '\xEF'; }},
    {"maps/alderbrook.ota", "names every number of players",
     [](File& file) { lengthen(file, "numplayers=", ", 3, 4"); }},

    // What we had to guess, and guessed wrong.
    {"gamedata/sidedata.tdf", "names no commander", [](File& file) { replace(file, "commander=", "// "); }},
    {"gamedata/moveinfo.tdf", "has another key for the name of a class",
     [](File& file) { replace(file, "\tname=", "\tlabel="); }},
    {"units/*.fbi", "has other keys for its weapons and its way of moving",
     [](File& file) {
         replace(file, "weapon1=", "firstgun=");
         replace(file, "weapon2=", "nextgun=");
         replace(file, "weapon3=", "specialgun=");
         replace(file, "selfdestructas=", "lastwords=");
         replace(file, "movementclass=", "moves=");
     }},
    {"canbuild/*", "is missing, so that only the screens know what a builder makes", leaveOut},

    // What a game can do without.
    {"gamedata/ainames.tdf", "is missing", leaveOut},
    {"fonts/*.fnt", "ends in the middle", endEarly},
    {"anims/hattfont12.gaf", "ends in the middle", endEarly},
    {"anims/fog.gaf", "ends in the middle", endEarly},
    {"bitmaps/loadgame2bg.pcx", "ends in the middle", endEarly},
    {"palettes/palette.lht", "ends in the middle", endEarly},
    {"unitpics/*.pcx", "ends in the middle", endEarly},
    {"anims/corpses.gaf", "has a bad frame", loseFrame},
    {"sounds/*.wav", "has a note of odd length", addNote},
};

// An add-on whose download broke off. It comes before the game's own archive, so that a name without contents
// would hide the good file.
Bytes brokenOffAddOn(const hpi::Vfs& demo) {
    const Bytes sides = demo.read("gamedata/sidedata.tdf"), classes = demo.read("gamedata/moveinfo.tdf");
    Bytes archive = demo::packArchive(std::array{demo::ArchiveFile{"gamedata/sidedata.tdf", sides, {}},
                                                 demo::ArchiveFile{"gamedata/moveinfo.tdf", classes, {}}},
                                      0);
    archive.resize(archive.size() - 10);
    return archive;
}

void write(const std::filesystem::path& file, const Bytes& bytes) {
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

bool matches(std::string_view path, std::string_view pattern) {
    const std::size_t star = pattern.find('*');
    if (star == pattern.npos) return path == pattern;
    const std::string_view start = pattern.substr(0, star), rest = pattern.substr(star + 1);
    if (!path.starts_with(start)) return false;
    for (std::size_t at = start.size(); at <= path.size(); ++at)
        if (matches(path.substr(at), rest)) return true;
    return false;
}

}  // namespace

std::span<const Edit> roughEdits() { return edits; }

void writeRoughInstallation(const std::filesystem::path& folder) {
    const hpi::Vfs demo = hpi::mountRetailRoot(demoInstallation(), {}, {});
    std::vector<File> files;
    std::vector<bool> used(std::size(edits));
    for (const std::string& path : demo.list("")) {
        const std::string key = hpi::MountSet::key(path);
        if (key.starts_with("music/")) continue;  // does not belong into an archive
        File file{path, demo.read(path)};
        for (std::size_t i = 0; i < std::size(edits); ++i)
            if (!file.name.empty() && matches(key, edits[i].files)) {
                edits[i].apply(file);
                used[i] = true;
            }
        if (!file.name.empty()) files.push_back(std::move(file));
    }
    for (std::size_t i = 0; i < std::size(edits); ++i)
        if (!used[i]) throw std::logic_error("the demo has no file " + std::string(edits[i].files));

    write(folder / "VARNHO1.HPI", hpi::pack(files, 0));
    write(folder / "ADDON.UFO", brokenOffAddOn(demo));
}

}  // namespace vh::test
