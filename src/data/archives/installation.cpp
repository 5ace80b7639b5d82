#include "data/archives/installation.h"

#include "base/ascii.h"
#include "base/files.h"
#include "base/report.h"
#include "data/archives/fnv.h"
#include "data/archives/folders.h"
#include "data/archives/mods.h"
#include "data/archives/sides.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace vh::hpi {

namespace fs = std::filesystem;

namespace {

struct {
    std::mutex mutex;
    fs::path folder;
} mapRoot;

// Other archives of the patch's kind are left-overs of installers and would undo it.
bool rootArchiveWanted(const std::string& fileName) {
    const std::string extension = vpath::extension(fileName);
    return extension == ".gp3" ? fileName == "dod31.gp3"
                               : extension == ".ccx" || extension == ".ufo" || extension == ".hpi";
}

// Map folders differ from player to player, so they bring looks and sounds, and the maps of packages, which
// are compared before a match.
bool mapFolderKeep(const std::string& name) {
    return MountSet::key(name).starts_with("kmap/") || !affectsGameplay(name);
}

// Players who drop a map into the folder look for it in vain; this line is all that can tell them why.
void reportUnlistedMaps(const fs::path& folder, const MountSet& set) {
    const auto report = [](const std::string& where) {
        reportOnce("data: maps in " + where +
                   " are not listed -- put them into its folder kmap, or their archive beside varnho1.hpi");
    };
    const auto isUnlisted = [](const std::string& name) {
        return vpath::extension(name) == ".tnt" && !mapFolderKeep(name);
    };
    for (const Archive& archive : set.openArchives())
        if (std::ranges::any_of(archive.entries, isUnlisted, &Entry::name)) report(utf8(archive.path));
    std::error_code closed;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, closed))
        if (isUnlisted(utf8(entry.path().filename()))) return report(utf8(folder));
}

void addMapFolder(Vfs& data, const fs::path& folder) {
    MountSet set(folder,
                 {.includeLoose = true, .extensions = {".kmp", ".hpi", ".ufo"}, .keep = mapFolderKeep});
    reportUnlistedMaps(folder, set);
    data.addLayer(std::move(set), "", true);
}

Vfs mountFolders(const fs::path& root) {
    Vfs data;
    if (const fs::path music = subfolderNamed(root, "music"); !music.empty())
        data.addLayer(MountSet(music, {.includeLoose = true}), "music/", false);
    data.addLayer(MountSet(root, {.extensions = {".gp3", ".ccx", ".ufo", ".hpi"},
                                  .firstArchiveWins = true,
                                  .wantArchive = rootArchiveWanted}),
                  "", false);
    const fs::path own = userMapRoot();
    std::error_code unknown;
    if (!own.empty() && fs::is_directory(own / "Maps", unknown)) addMapFolder(data, own / "Maps");
    if (const fs::path maps = subfolderNamed(root, "maps"); !maps.empty()) addMapFolder(data, maps);
    return data;
}

}  // namespace

Vfs mountRetailRoot(const fs::path& root, const std::vector<std::string>& gameMods,
                    const std::vector<std::string>& cosmeticMods) {
    Vfs data = mountFolders(root);
    sides::load(data);
    if (!gameMods.empty() || !cosmeticMods.empty()) {
        FileMap files = modFiles(root, ModKind::Cosmetic, cosmeticMods);
        files.merge(modFiles(root, ModKind::Game, gameMods));  // keeps what is there: cosmetic files win
        data.modOverlay = std::make_shared<const FileMap>(std::move(files));
    }
    data.refreshMapCache(userMapRoot());
    return data;
}

bool validInstall(const fs::path& root, std::string* reason) {
    const auto refuse = [reason](const std::string& text) {
        if (reason) *reason = text;
        return false;
    };
    std::error_code unknown;
    if (!fs::is_directory(root, unknown)) return refuse("not a folder");
    try {
        bool hasBase = false;
        for (const fs::directory_entry& entry : fs::directory_iterator(root))
            hasBase |=
                sameName(utf8(entry.path().filename()), "varnho1.hpi") && entry.is_regular_file(unknown);
        if (!hasBase) return refuse("missing varnho1.hpi");
        const Vfs data = mountFolders(root);
        if (!data.has("gamedata/sidedata.tdf")) return refuse("core game data unreadable");
        const auto isUnit = [](const std::string& file) { return vpath::extension(file) == ".fbi"; };
        return std::ranges::any_of(data.list("units"), isUnit) || refuse("no units: units/*.fbi is missing");
    } catch (const std::exception& fault) {
        return refuse(std::string("mount failed: ") + fault.what());
    }
}

std::string rootManifest(const fs::path& root) {
    std::map<std::string, std::uintmax_t> sizes;
    std::error_code closed;
    for (const fs::directory_entry& entry : fs::directory_iterator(root, closed)) {
        std::error_code unknown;
        const std::string name = lowered(utf8(entry.path().filename()));
        if (rootArchiveWanted(name) && entry.is_regular_file(unknown)) sizes[name] = entry.file_size(unknown);
    }
    Fnv digest;
    for (const auto& [name, size] : sizes) digest.add(name + ":" + std::to_string(size) + ";");
    return hexDigits(digest.value());
}

void setUserMapRoot(const fs::path& folder) {
    const std::lock_guard lock(mapRoot.mutex);
    mapRoot.folder = folder;
}

fs::path userMapRoot() {
    const std::lock_guard lock(mapRoot.mutex);
    return mapRoot.folder;
}

}  // namespace vh::hpi
