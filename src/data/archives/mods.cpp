#include "data/archives/mods.h"

#include "base/files.h"
#include "data/archives/folders.h"

#include <algorithm>
#include <set>
#include <stdexcept>

namespace vh::hpi {

namespace fs = std::filesystem;

namespace {

constexpr const char* alwaysEnabled = "always_enabled";

// Packs of one kind. A pack is never a link: its files are sent to other players.
fs::path kindFolder(const fs::path& root, ModKind kind) {
    return subfolderNamed(subfolderNamed(root, "mods", Links::Refuse),
                          kind == ModKind::Game ? "game" : "cosmetic", Links::Refuse);
}

std::vector<std::string> packsIn(const fs::path& folder) {
    std::vector<std::string> packs;
    std::error_code closed;
    if (folder.empty()) return packs;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, closed)) {
        std::error_code unknown;
        const std::string name = utf8(entry.path().filename());
        if (entry.is_directory(unknown) && !entry.is_symlink(unknown) && !name.starts_with('.') &&
            name.size() <= 128)
            packs.push_back(name);
    }
    std::ranges::sort(packs);
    return packs;
}

bool cosmeticKeep(const std::string& name) {
    const std::string key = MountSet::key(name);
    return !affectsGameplay(key) && !key.starts_with("features/") && !key.starts_with("ai/");
}

}  // namespace

std::vector<std::string> alwaysEnabledPacks(const fs::path& root, ModKind kind) {
    return packsIn(subfolderNamed(kindFolder(root, kind), alwaysEnabled, Links::Refuse));
}

std::vector<std::string> modPacks(const fs::path& root, ModKind kind) {
    std::set<std::string> taken = {alwaysEnabled};
    for (const std::string& name : alwaysEnabledPacks(root, kind)) taken.insert(MountSet::key(name));
    std::vector<std::string> packs = packsIn(kindFolder(root, kind));
    std::erase_if(packs, [&taken](const std::string& name) { return taken.contains(MountSet::key(name)); });
    return packs;
}

namespace {

const MountConfig packMount{
    .includeLoose = true, .extensions = {".hpi", ".ufo", ".kmp"}, .linkedArchives = false};

// Where the named packs lie, the always-enabled ones first. The names are sorted.
std::vector<fs::path> foldersOf(const fs::path& root, ModKind kind, const std::vector<std::string>& names) {
    const std::vector<std::string> always = alwaysEnabledPacks(root, kind), selectable = modPacks(root, kind);
    const fs::path folder = kindFolder(root, kind);
    std::vector<fs::path> packs, chosen;
    for (const std::string& name : names) {
        if (std::ranges::binary_search(always, name))
            packs.push_back(subfolderNamed(folder, alwaysEnabled, Links::Refuse) / u8path(name));
        else if (std::ranges::binary_search(selectable, name)) chosen.push_back(folder / u8path(name));
        else throw std::runtime_error("mod pack not found: " + name);
    }
    packs.insert(packs.end(), chosen.begin(), chosen.end());
    return packs;
}

}  // namespace

std::vector<std::string> namesInPack(const fs::path& root, ModKind kind, const std::string& pack) {
    const std::vector<fs::path> folder = foldersOf(root, kind, {pack});
    return MountSet(folder.front(), packMount).list("");
}

std::vector<std::string> damagedInPack(const fs::path& root, ModKind kind, const std::string& pack) {
    const auto isWhole = [](const fs::path& file) {
        try {
            const Archive archive(file);
            return std::ranges::all_of(archive.entries,
                                       [&](const Entry& entry) { return archive.holds(entry); });
        } catch (const std::runtime_error&) {
            return false;
        }
    };
    std::vector<std::string> damaged;
    for (const fs::directory_entry& entry : fs::directory_iterator(foldersOf(root, kind, {pack}).front())) {
        const std::string name = utf8(entry.path().filename());
        std::error_code unknown;
        if (entry.is_regular_file(unknown) &&
            std::ranges::count(packMount.extensions, vpath::extension(name)) && !isWhole(entry.path()))
            damaged.push_back(name);
    }
    std::ranges::sort(damaged);
    return damaged;
}

FileMap modFiles(const fs::path& root, ModKind kind, const std::vector<std::string>& names) {
    if (names.empty()) return {};
    if (names.size() > mostModPacks) throw std::runtime_error("too many mod packs");
    std::vector<std::string> wanted = names;
    std::ranges::sort(wanted);
    if (std::ranges::adjacent_find(wanted) != wanted.end()) throw std::runtime_error("duplicate mod pack");

    const std::vector<fs::path> packs = foldersOf(root, kind, wanted);
    MountConfig config = packMount;
    if (kind == ModKind::Cosmetic) config.keep = cosmeticKeep;
    FileMap files;
    std::uint64_t total = 0;
    const auto tooLarge = [] { return std::runtime_error("mod selection too large"); };
    for (const fs::path& pack : packs) {
        const MountSet set(pack, config);
        for (const std::string& name : set.list("")) {
            if (set.sizeOf(name).value_or(0) > mostModBytes - total) throw tooLarge();
            Bytes bytes = set.read(name);
            total += bytes.size();
            if (total > mostModBytes || files.size() >= mostModFiles) throw tooLarge();
            files.insert_or_assign(MountSet::key(name), std::move(bytes));
        }
    }
    return files;
}

bool affectsGameplay(const std::string& name) {
    const std::string key = MountSet::key(name);
    const auto holds = [&key](std::string_view part) { return key.find(part) != std::string::npos; };
    if (holds("canbuild") && !holds("canbuildcb")) return true;
    for (const char* extension : {".fbi", ".tnt", ".ota", ".crt", ".cob", ".3do"})
        if (key.ends_with(extension)) return true;
    if (key == "anims/vismasks.gaf") return true;
    if (!key.ends_with(".tdf")) return false;
    if (key == "gamedata/los.tdf" || key == "gamedata/meteor.tdf" || key.starts_with("camps/useonly/"))
        return true;
    return holds("weapons/") || holds("moveinfo") || holds("sidedata");
}

}  // namespace vh::hpi
