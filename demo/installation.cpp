/*
 * Builds the demo's files in memory and puts them on the disk, either packed into archives or one
 * by one. makeFiles() runs the chosen groups side by side and merges their maps into one.
 * writeInstallation() lets packAll() share that map out among archives and loose files, and
 * writeUnpacked() skips the packing. Both write under a passing name first and rename afterwards,
 * so a file half written never bears its real name.
 */
#include "demo/installation.h"

#include "base/ascii.h"
#include "base/files.h"
#include "demo/content/tunes.h"
#include "demo/parallel.h"
#include "demo/writers/archives.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <system_error>
#include <vector>

namespace vh::demo {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view remark =
    "This folder holds the demo installation. vhdemo wrote it and writes it anew at will.\n";
// demo.txt is more than a note: holdsAnotherGame() takes a folder that has it for the demo's own,
// so a later run may write there again.
constexpr std::string_view remarkName = "demo.txt", baseName = "varnho1.hpi", mapsName = "drumlin.hpi",
                           patchName = "dod31.gp3", addOnName = "sidings.ufo";

// Only the low byte of a key scrambles. The add-on's has none and still looks like a key.
constexpr std::uint32_t baseKey = 0x0000004D, patchKey = 0x000100C3, addOnKey = 0x00003100;

// The patch corrects these.
constexpr std::string_view patched[] = {"units/tarsct.fbi",     "units/scrsct.fbi",  "units/tarlit.fbi",
                                        "units/scrlit.fbi",     "units/tareng.fbi",  "units/screng.fbi",
                                        "objects3d/tarlit.3do", "sounds/thump.wav",  "sounds/thumphit.wav",
                                        "gamedata/ainames.tdf", "gamedata/sound.tdf"};

// Expects a path already in small letters and looks for the unit names anywhere in it, so models,
// scripts and pictures named after these units come along.
bool isAddOn(const std::string& lowerPath) {
    return lowerPath.find("tartid") != std::string::npos || lowerPath.find("scrtid") != std::string::npos ||
           lowerPath == "features/corpses/tid.tdf";
}

// Every way to pack occurs: each of them has to be read.
Packing basePacking(const std::string& lowerPath) {
    // The suffixes are compared in small letters, so the caller passes the lowered path. What none
    // of these lines catches is packed with Zlib.
    if (lowerPath.ends_with(".wav")) return {true, Method::Stored, false};
    if (lowerPath.ends_with(".cob")) return {true, Method::Lz77, true};
    if (lowerPath.ends_with(".3do")) return {true, Method::Lz77, false};
    return {true, Method::Zlib, lowerPath.ends_with(".gaf")};
}

// The file as it was before the patch: every reader takes the same from it, but no digest does.
Bytes firstEdition(Bytes bytes) {
    // The parameter is a copy, so the bytes in the caller's map stay as they are.
    const ByteView note = viewOf("\r\n// first edition\r\n");
    bytes.insert(bytes.end(), note.begin(), note.end());
    return bytes;
}

// The name is relative to the installation folder and may hold folders itself, as loose music
// files do.
struct Output {
    std::string name;
    Bytes bytes;
};

// The order of the tests decides where a file goes: a path under mods/ stays loose even if it
// names an add-on unit, and an add-on file is never looked up among the patched ones.
std::vector<Output> packAll(const Files& files) {
    std::vector<ArchiveFile> base, maps, patch, addOn;
    std::vector<Output> outputs;
    std::vector<Bytes> first;  // what the views of `base` point at
    // Room for the 11 patched paths and the second meteor file, 12 in all. As no two paths differ
    // only in letter case, each patched path matches at most once and the vector never has to grow
    // while `base` holds views of its elements.
    first.reserve(std::size(patched) + 1);
    for (const auto& [path, bytes] : files) {
        const std::string lower = lowered(path);
        if (lower.starts_with("mods/") || lower.starts_with("music/") || lower.starts_with("data/")) {
            outputs.push_back({path, bytes});  // Packs, music and movies are folders beside the archives.
        } else if (isAddOn(lower)) {
            // Packed by somebody who knew no folders.
            std::string flat = path;
            // "units/tartid.fbi" becomes the single name "units\tartid.fbi".
            std::ranges::replace(flat, '/', '\\');
            addOn.push_back({flat, bytes, {false}});
        } else if (lower.starts_with("maps/") || lower.starts_with("sections/")) {
            maps.push_back({path, bytes, {lower.ends_with(".tnt") || lower.ends_with(".sct")}});
        } else if (std::ranges::find(patched, lower) != std::end(patched)) {
            patch.push_back({path, bytes, {}});
            // The same path goes into both archives: the patch gets the present bytes, the base
            // the ones with the note at the end. The bytes a reader gets thus tell which archive
            // it took them from.
            base.push_back({path, first.emplace_back(firstEdition(bytes)), basePacking(lower)});
        } else {
            base.push_back({path, bytes, basePacking(lower)});
        }
    }
    // Twice in one archive, in other letters: the first one counts.
    if (const auto twice = files.find("gamedata/meteor.tdf"); twice != files.end())
        base.push_back({"GAMEDATA/METEOR.TDF", first.emplace_back(firstEdition(twice->second)), {}});

    // An archive without files is not made at all.
    if (!base.empty()) outputs.push_back({std::string(baseName), packArchive(base, baseKey)});
    if (!maps.empty()) outputs.push_back({std::string(mapsName), packArchive(maps, 0)});
    if (!patch.empty()) outputs.push_back({std::string(patchName), packArchive(patch, patchKey)});
    if (!addOn.empty()) outputs.push_back({std::string(addOnName), packArchive(addOn, addOnKey)});
    return outputs;
}

[[noreturn]] void fail(std::string_view what, const fs::path& path, const std::error_code& error) {
    throw std::runtime_error("cannot " + std::string(what) + " " + utf8(path) + ": " + error.message());
}

// += adds to the file name without a separator: "dod31.gp3" becomes "dod31.gp3.part". It stays in
// the same folder, so the later rename need not move data to another disk.
fs::path unfinished(const fs::path& file) { return fs::path(file) += ".part"; }

// Leaves the bytes under the .part name; the caller has to rename it.
void writeUnfinished(const fs::path& file, ByteView bytes) {
    std::error_code shownByTheWrite;
    // A failure here is not reported by itself: without the folder the file cannot be opened, and
    // the test at the end catches that.
    fs::create_directories(file.parent_path(), shownByTheWrite);
    // Cleared so that a number left by some earlier call is not reported as the reason.
    errno = 0;
    std::ofstream out(unfinished(file), std::ios::binary | std::ios::trunc);
    out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Buffered bytes may reach the disk only now, so the stream is tested after closing. EIO
    // stands in when the library left no reason in errno.
    out.close();
    if (!out) fail("write", file, {errno != 0 ? errno : EIO, std::generic_category()});
}

// Real installations spell the name of their first archive in capitals as often as not.
bool holdsAnotherGame(const fs::path& folder) {
    std::error_code error;
    // This comes before the search, or a second run would be refused because of the archive that
    // the first one wrote.
    if (fs::exists(folder / remarkName, error)) return false;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (sameName(utf8(entry->path().filename()), baseName)) return true;
    return false;
}

}  // namespace

std::span<const Group> groups() {
    static constexpr Group table[] = {{"text", addTexts},      {"units", addUnits},       {"art", addArt},
                                      {"maps", addMaps},       {"campaign", addCampaign}, {"music", addTunes},
                                      {"screens", addScreens}, {"movies", addMovies}};
    return table;
}

Files makeFiles(std::string_view only) {
    std::vector<Group> wanted;
    if (only.empty()) wanted.assign(groups().begin(), groups().end());
    while (!only.empty()) {
        // Without a comma find() gives npos, and substr() then takes all that is left.
        const std::string_view name = only.substr(0, only.find(','));
        const auto group = std::ranges::find(groups(), name, &Group::name);
        if (group == groups().end())
            throw std::runtime_error("there is no group " + std::string(name) + "; try --help");
        wanted.push_back(*group);
        // Takes the comma along: of "text,maps" 5 letters go and "maps" stays. The last name has
        // no comma behind it, so min() keeps the count within the text.
        only.remove_prefix(std::min(only.size(), name.size() + 1));
    }
    // No group needs another's files.
    std::vector<Files> made = onAllProcessors(wanted.size(), [&](std::size_t i) {
        // Each call fills a map of its own and only reads `wanted`, so the groups need no lock.
        Files files;
        wanted[i].add(files);
        return files;
    });
    Files all;
    // merge() leaves a path alone that is already there, so the earlier map would win.
    for (Files& files : made) all.merge(files);
    return all;
}

void writeInstallation(const Files& files, const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) fail("create the folder", folder, error);
    if (holdsAnotherGame(folder))
        throw std::runtime_error(utf8(folder) +
                                 " holds an installation that is not the demo; choose another folder");

    std::vector<Output> outputs = packAll(files);
    const ByteView note = viewOf(remark);
    // The remark goes first and is therefore renamed first. If the run stops between two renames,
    // the folder already counts as the demo's and can be written again.
    outputs.insert(outputs.begin(), {std::string(remarkName), {note.begin(), note.end()}});
    try {
        // Most failures, such as a full disk, show here, while the files of an earlier run are
        // still untouched.
        for (const Output& output : outputs) writeUnfinished(folder / output.name, output.bytes);
        for (const Output& output : outputs) {
            // Replaces a file of that name. If a later rename fails, those already done stay.
            fs::rename(unfinished(folder / output.name), folder / output.name, error);
            if (error) fail("write", folder / output.name, error);
        }
    } catch (...) {
        // Files already renamed have no .part left, and removing what is not there does no harm.
        // The error code keeps remove() from throwing over the first exception.
        for (const Output& output : outputs) fs::remove(unfinished(folder / output.name), error);
        throw;
    }
    // What an earlier run left and this one does not have.
    for (std::string_view name : {mapsName, patchName, addOnName})
        if (std::ranges::find(outputs, name, &Output::name) == outputs.end())
            fs::remove(folder / name, error);
}

void writeUnpacked(const Files& files, const fs::path& folder) {
    for (const auto& [spelled, bytes] : files) {
        // Inside an archive letters may be of either size. Here one folder would become two.
        const std::string path = lowered(spelled);
        // Each file is renamed before the next is written, so after a failure the earlier ones
        // remain, unlike in writeInstallation().
        writeUnfinished(folder / path, bytes);
        std::error_code error;
        fs::rename(unfinished(folder / path), folder / path, error);
        if (error) fail("write", folder / path, error);
    }
}

}  // namespace vh::demo
