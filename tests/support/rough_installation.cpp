/*
 * Turns the demo's files into an installation with the blemishes that real ones have. A table
 * pairs a pattern of paths with a description and a function that changes one file in memory.
 * writeRoughInstallation sends each file but the music through the matching edits, in the order of
 * the table, then packs the results into two archives and adds a third that is cut short. Small
 * helpers, which look for keys in any letter case, do the work for the edits of texts.
 */
#include "tests/support/rough_installation.h"

#include "base/ascii.h"
#include "data/archives/installation.h"
#include "demo/writers/archives.h"
#include "tests/support/data_set.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <regex>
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
    // std::search hands over the byte of the file first and the letter of the text second. The
    // result counts from the start of the file, whatever from was.
    const auto same = [](std::uint8_t a, char b) { return lowered(static_cast<char>(a)) == lowered(b); };
    const auto begin = file.bytes.begin() + static_cast<std::ptrdiff_t>(from);
    return static_cast<std::size_t>(std::search(begin, file.bytes.end(), text.begin(), text.end(), same) -
                                    file.bytes.begin());
}

void replace(File& file, std::string_view old, std::string_view text) {
    // Goes on behind the text it put in. Otherwise .ota, which becomes .OTA, would be found again
    // for ever, as letter case does not count.
    for (std::size_t at = placeOf(file, old); at < file.bytes.size();
         at = placeOf(file, old, at + text.size())) {
        const auto place = file.bytes.begin() + static_cast<std::ptrdiff_t>(at);
        const auto rest = file.bytes.erase(place, place + static_cast<std::ptrdiff_t>(old.size()));
        file.bytes.insert(rest, text.begin(), text.end());
    }
}

// Adds text to the value of a key, or takes letters off its end.
void lengthen(File& file, std::string_view key, std::string_view text) {
    // The first semicolon behind the key ends its value: numplayers=2; becomes numplayers=2, 3, 4;
    // and later keys of that name stay as they are. The file must have the key, or the text lands
    // at the very end.
    const std::size_t end = placeOf(file, ";", placeOf(file, key));
    file.bytes.insert(file.bytes.begin() + static_cast<std::ptrdiff_t>(end), text.begin(), text.end());
}
void shorten(File& file, std::string_view key) {
    const std::size_t end = placeOf(file, ";", placeOf(file, key));
    file.bytes.erase(file.bytes.begin() + static_cast<std::ptrdiff_t>(end) - 1);
}

std::string valueOf(const File& file, std::string_view key) {
    const std::size_t start = placeOf(file, key) + key.size(), end = placeOf(file, ";", start);
    return end < file.bytes.size() ? std::string(file.bytes.begin() + static_cast<std::ptrdiff_t>(start),
                                                 file.bytes.begin() + static_cast<std::ptrdiff_t>(end))
                                   : "";
}

// Puts an item in front of the one with that key.
void insertBefore(File& file, std::string_view key, const std::string& item) {
    // Does nothing if the key is missing. The item has to end with its own semicolon, for the old
    // text goes on right behind it.
    const std::size_t at = placeOf(file, key);
    if (at < file.bytes.size())
        file.bytes.insert(file.bytes.begin() + static_cast<std::ptrdiff_t>(at), item.begin(), item.end());
}

// The file ends before its last closing brace.
void loseLastBrace(File& file) {
    while (!file.bytes.empty() && file.bytes.back() != '}') file.bytes.pop_back();
    if (!file.bytes.empty()) file.bytes.pop_back();
}

void endAsInDos(File& file) { append(file, "\x1A"); }

// The empty name is a mark: writeRoughInstallation then skips the later edits and does not pack
// the file.
void leaveOut(File& file) { file.name.clear(); }

void endEarly(File& file) { file.bytes.resize(file.bytes.size() * 2 / 3); }

// Only one side names its leader, and in front of him another unit of its own.
void hideLeaders(File& file) {
    // Copies the name from the first side before the next line turns each commander= into the
    // start of a comment. Further sides get no such item, and so end up without a leader.
    insertBefore(file, "commander=", "firstbuilder=tareng; leader=" + valueOf(file, "commander=") + "; ");
    replace(file, "commander=", "// ");
}

void renameGuns(File& file) {
    // Has to come first, while the key is still weapon1=. The gun then stands under both armament=
    // and firstgun=, which is the repeated weapon.
    if (const std::string gun = valueOf(file, "weapon1="); !gun.empty())
        insertBefore(file, "weapon1=", "armament=" + gun + "; ");
    replace(file, "weapon1=", "firstgun=");
    replace(file, "weapon2=", "nextgun=");
    replace(file, "weapon3=", "specialgun=");
    replace(file, "selfdestructas=", "lastwords=");
    replace(file, "movementclass=", "moves=");
}

// Shared by nameModel and renameModel, which have to agree: the unit tarfac asks for mesh_tarfac,
// and tarfac.3do becomes mesh_tarfac.3do.
constexpr std::string_view modelPrefix = "mesh_";

void nameModel(File& file) {
    insertBefore(file,
                 "unitname=", "objectname=" + std::string(modelPrefix) + valueOf(file, "unitname=") + "; ");
}

// Wrecks are named by their features.
void renameModel(File& file) {
    const std::string key = hpi::MountSet::key(file.name);
    const std::size_t name = key.rfind('/') + 1;
    // An underscore tells the model of a wreck, which keeps its name, because no edit changes the
    // features that ask for it to match.
    if (key.find('_') == key.npos) file.name = std::string(key).insert(name, modelPrefix);
}

// Each list keeps the first unit of its builder, as a key.
void keepFirstOfEachMenu(File& file) {
    const std::string text(file.bytes.begin(), file.bytes.end());
    const std::regex first("build1=(\\w+);", std::regex::icase), others("build\\d+=\\w+;", std::regex::icase);
    // The order matters, since the second pattern matches build1= too. From build1=a; build2=b;
    // the inner pass makes a=1; build2=b; and the outer one leaves a=1; alone.
    const std::string kept = std::regex_replace(std::regex_replace(text, first, "$1=1;"), others, "");
    file.bytes.assign(kept.begin(), kept.end());
}

// The first frame of an animation file lies nowhere.
void loseFrame(File& file) { setU32(file.bytes, u32At(file.bytes, 12) + 40, 0xFFFFFF); }

// A note in front of the samples, of odd length and without the byte that should follow it.
void addNote(File& file) {
    // The length is given because the text holds zeros, and would end at the first of them: four
    // letters, four bytes for the size of 5, and five of contents.
    constexpr std::string_view note("LIST\x5\0\0\0hello", 13);
    file.bytes.insert(file.bytes.begin() + 36, note.begin(), note.end());
}

// Order counts where edits meet in one file, for each sees what those before it left. renameGuns
// turns weapon1= into firstgun=, and only after it can the edit for *lit.fbi turn that back. The
// tab in front of name= keeps it from matching within unitname=.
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
    {"gamedata/sidedata.tdf", "names one commander, under another key and behind his engineer", hideLeaders},
    {"gamedata/moveinfo.tdf", "has another key for the name of a class, and one that many classes share",
     [](File& file) { replace(file, "\tname=", "\tarea=land; label="); }},
    {"gamedata/moveinfo.tdf", "has a name that begins with a digit",
     [](File& file) { replace(file, "track2", "2track"); }},
    {"units/*.fbi", "moves as a class whose name begins with a digit",
     [](File& file) { replace(file, "track2", "2track"); }},
    {"units/*.fbi", "has other keys for its weapons and its way of moving, and one that repeats a weapon",
     renameGuns},
    {"units/*lit.fbi", "has the usual key for its weapon, unlike nearly all others",
     [](File& file) { replace(file, "firstgun=", "weapon1="); }},
    {"units/*.fbi", "has a model of another name", nameModel},
    {"objects3d/tar*.3do", "has another name than its unit", renameModel},
    {"objects3d/scr*.3do", "has another name than its unit", renameModel},
    {"canbuild/*yrd.tdf", "is missing, so that only the screens know what a shipyard makes", leaveOut},
    {"canbuild/*", "holds only what an add-on would bring, the screens know the rest", keepFirstOfEachMenu},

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
    // Holds the demo's two files unedited, packed whole and then cut, so that it begins like a
    // proper archive.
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
    // Goes up to the size itself, for the empty rest behind a star at the end fits only when
    // nothing is left.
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
        // Compares the demo's own path, not the name in the File, so a renamed file still meets
        // its later edits.
        for (std::size_t i = 0; i < std::size(edits); ++i)
            if (!file.name.empty() && matches(key, edits[i].files)) {
                edits[i].apply(file);
                used[i] = true;
            }
        if (!file.name.empty()) files.push_back(std::move(file));
    }
    // An edit that met no file would test nothing, so it is reported here, before anything is
    // written.
    for (std::size_t i = 0; i < std::size(edits); ++i)
        if (!used[i]) throw std::logic_error("the demo has no file " + std::string(edits[i].files));

    // Nobody knows what an owner's edition calls the archives of its maps.
    const auto land = std::ranges::partition(files, [](const File& file) {
        // partition returns the files for which this is false, so land holds the maps and
        // sections.
        const std::string key = hpi::MountSet::key(file.name);
        return !key.starts_with("maps/") && !key.starts_with("sections/");
    });
    // land points into files, so it is packed before the erase, which leaves the rest for the next
    // archive.
    write(folder / "REGIONS.CCX", hpi::pack({land.begin(), land.end()}, 0));
    files.erase(land.begin(), land.end());
    write(folder / "VARNHO1.HPI", hpi::pack(files, 0));
    write(folder / "ADDON.UFO", brokenOffAddOn(demo));
}

}  // namespace vh::test
