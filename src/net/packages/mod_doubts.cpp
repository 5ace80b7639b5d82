#include "net/packages/mod_doubts.h"

#include "base/ascii.h"
#include "data/archives/installation.h"
#include "data/archives/mods.h"
#include "data/text/tdf.h"
#include "sim/setup/feature_defs.h"

#include <algorithm>
#include <set>

namespace vh::net::mods {

namespace {

std::string folderOf(const std::string& name) {
    const std::string key = hpi::MountSet::key(name);
    const std::size_t slash = key.find('/');
    return slash == key.npos ? std::string() : key.substr(0, slash);
}

std::string corpseIn(const std::string& path, const Bytes& text) {
    try {
        const tdf::Node root = tdf::parseText(text, path);
        const tdf::Node* const unit = root.child("unitinfo");
        return unit ? lowered(unit->valueOr("corpse", "")) : std::string();
    } catch (const std::runtime_error&) {
        return {};  // Whoever mounts the pack says that the file is damaged.
    }
}

}  // namespace

std::vector<std::string> doubtsAbout(const std::filesystem::path& dataFolder,
                                     const std::vector<std::string>& packs,
                                     std::shared_ptr<const hpi::FileMap> files) {
    std::vector<std::string> doubts;
    if (packs.empty()) return doubts;
    hpi::Vfs data = hpi::mountRetailRoot(dataFolder, {}, {});
    std::set<std::string> folders;
    for (const std::string& name : data.list("")) folders.insert(folderOf(name));
    folders.erase("");
    for (const std::string& pack : packs) {
        const std::vector<std::string> damaged = hpi::damagedInPack(dataFolder, hpi::ModKind::Game, pack);
        for (const std::string& archive : damaged)
            doubts.push_back(pack + " IS NOT WHOLE: COPY " + archive + " AGAIN");
        if (!damaged.empty()) continue;
        const std::vector<std::string> names = hpi::namesInPack(dataFolder, hpi::ModKind::Game, pack);
        const auto isRead = [&](const std::string& name) { return folders.contains(folderOf(name)); };
        if (names.empty()) doubts.push_back(pack + " IS EMPTY");
        else if (std::ranges::none_of(names, isRead))
            doubts.push_back(pack + " DOES NOTHING: THE GAME NEVER LOOKS FOR " + names.front());
    }

    // A room lists the maps of the installation, and its host's mods are laid over the one that he picks.
    std::vector<std::string> newMaps;
    for (const auto& [path, file] : *files) {
        const std::string folder = folderOf(path);
        if ((folder == "maps" || folder == "kmap") && path.ends_with(".tnt") && !data.has(path))
            newMaps.push_back(path);
    }
    if (newMaps.size() == 1) doubts.push_back(newMaps.front() + " IS NOT LISTED: NEW MAPS COME IN NO MOD");
    else if (!newMaps.empty())
        doubts.push_back(newMaps.front() + " AND " + std::to_string(newMaps.size() - 1) +
                         " MORE ARE NOT LISTED: NEW MAPS COME IN NO MOD");

    data.modOverlay = std::move(files);
    std::optional<sim::FeatDefs> features;
    for (const auto& [path, text] : *data.modOverlay) {
        if (!path.starts_with("units/") || !path.ends_with(".fbi")) continue;
        const std::string corpse = corpseIn(path, text);
        if (corpse.empty()) continue;
        if (!features) features = sim::loadFeatureDefs(data);
        if (!features->contains(corpse))
            doubts.push_back(path + " LEAVES NO WRECK: NO FEATURE IS CALLED " + corpse);
    }
    return doubts;
}

}  // namespace vh::net::mods
