#include "net/packages/map_building.h"

#include "base/ascii.h"
#include "data/archives/archive.h"
#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/generator/map_id.h"
#include "data/maps/tnt.h"
#include "data/text/tdf.h"
#include "net/packages/map_package.h"
#include "net/packages/map_resources.h"

namespace vh::net::maps {

namespace {

constexpr std::string_view playtestMark = "[VHPlaytest]\n{\nauthoredscenario=1;\n}\n";

hpi::FileMap gather(const hpi::Vfs& data, const std::string& mapPath) {
    hpi::FileMap files;
    files[mapPath] = data.read(mapPath);
    const tnt::Map map = tnt::Map::loadWithoutGraphics(files[mapPath], mapPath);
    if (map.tileCount == 0) throw std::runtime_error("map has no tile graphics: " + mapPath);
    for (const std::string& path : companionPaths(mapPath))
        if (auto content = data.tryRead(path)) files[path] = std::move(*content);
    for (const std::string& path : featureResources(map.featureNames, mapPath, data, {}))
        if (auto content = data.tryRead(path); content && !content->empty())
            files[path] = std::move(*content);
    // The installation's own profiles stay at home: everybody has them.
    for (const std::string& path : aiProfilePaths(files, mapPath))
        if (auto content = data.readFromMapArchive(mapPath, path); content && !content->empty())
            files[path] = std::move(*content);
    return files;
}

hpi::FileMap withoutForeignProfiles(hpi::FileMap files, const std::string& mapPath) {
    const PathSet own = aiProfilePaths(files, mapPath);
    std::erase_if(files,
                  [&](const auto& file) { return aiProfilePath(file.first) && !own.contains(file.first); });
    return files;
}

PackagePtr packaged(const std::string& mapPath, const hpi::FileMap& files) {
    return decode(encode(mapPath, files), {});
}

struct Snapshot {
    std::string mapPath;
    hpi::FileMap files;
};

Snapshot readSnapshot(const std::filesystem::path& file) {
    const hpi::Archive archive(file);
    Snapshot snapshot;
    std::uint64_t total = 0;
    for (const hpi::Entry& entry : archive.entries) {
        if (entry.isDirectory) continue;
        total += entry.size;
        if (total > maxPackageBytes) throw std::runtime_error("Test map exceeds the map transfer size limit");
        const std::string path = vpath::key(entry.name);
        if (vpath::extension(path) == ".tnt" && !std::exchange(snapshot.mapPath, path).empty())
            throw std::runtime_error("Test Map requires a KMP containing exactly one map");
        if (!snapshot.files.emplace(path, archive.read(entry)).second)
            throw std::runtime_error("Test map has duplicate file names");
    }
    if (snapshot.mapPath.empty()) throw std::runtime_error("Test map contains no terrain");
    return snapshot;
}

void markForPlaytest(Bytes& scenario) {
    const tdf::Node tree = tdf::parseText(scenario, "<memory>");
    const tdf::Node* const section = tree.child("vhplaytest");
    if (section && section->numberOr("authoredscenario", 0) != 0) return;
    // Of two sections of one name the first counts, and the last one in the file may lack its brace.
    scenario.insert(scenario.begin(), playtestMark.begin(), playtestMark.end());
}

}  // namespace

PackagePtr build(const hpi::Vfs& data, const std::string& mapName) {
    const std::string found = hpi::findMap(data, mapName);
    if (found.empty() || mapgen::isGeneratedMapId(found))
        throw std::runtime_error("map not installed: " + mapName);
    const std::string mapPath = vpath::key(found);
    if (const auto cached = data.cachedMap(mapPath))
        return packaged(cached->first, withoutForeignProfiles(*cached->second, cached->first));
    return packaged(mapPath, gather(data, mapPath));
}

PackagePtr buildForRoom(const hpi::Vfs& data, const std::string& mapName) {
    std::string name = mapName;
    std::filesystem::file_time_type latest = std::filesystem::file_time_type::min();
    if (hpi::findMap(data, mapName).empty())
        for (const auto& [path, map] : data.mapCache) {
            if (!sameName(vpath::stem(map.name), mapName)) continue;
            std::error_code unknown;
            const auto savedAt = std::filesystem::last_write_time(map.bundle, unknown);
            if (savedAt < latest) continue;
            latest = savedAt;
            name = vpath::stem(path);
        }
    return build(data, name);
}

PackagePtr importSnapshot(const hpi::Vfs& data, const std::filesystem::path& file) {
    Snapshot snapshot = readSnapshot(file);
    hpi::Vfs view;
    view.base = &data;
    view.packageOverlay = std::make_shared<const hpi::FileMap>(std::move(snapshot.files));
    hpi::FileMap files = gather(view, snapshot.mapPath);
    markForPlaytest(files[vpath::replaceExtension(snapshot.mapPath, ".ota")]);
    return packaged(snapshot.mapPath, files);
}

}  // namespace vh::net::maps
