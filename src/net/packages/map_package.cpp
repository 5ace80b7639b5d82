#include "net/packages/map_package.h"

#include "data/archives/vfs.h"
#include "data/maps/tnt.h"
#include "net/packages/map_resources.h"
#include "net/wire/serializer.h"

namespace vh::net::maps {

namespace {

constexpr std::uint32_t formatVersion = 2;
constexpr std::uint32_t mostFiles = 32768;
constexpr std::uint32_t longestSide = 4096;  // cells

void require(bool holds, const char* fault) {
    if (!holds) throw std::runtime_error(fault);
}

void heed(const StopToken& stop) { require(!isStopped(stop), "map validation cancelled"); }

bool isMapPath(std::string_view path) {
    return safePath(path) && (path.starts_with("maps/") || path.starts_with("kmap/")) &&
           path.ends_with(".tnt");
}

bool isResource(std::string_view path, std::size_t size) {
    if (aiProfilePath(path)) return size <= maxAiProfileBytes;
    return (path.starts_with("features/") && path.ends_with(".tdf")) ||
           (path.starts_with("anims/") && path.ends_with(".gaf"));
}

hpi::FileMap readFiles(Reader& reader, const std::string& mapPath, const StopToken& stop) {
    const PathSet companions = companionPaths(mapPath);
    const std::uint32_t count = reader.u32();
    require(count >= 1 && count <= mostFiles, "invalid map file count");
    hpi::FileMap files;
    for (std::uint32_t i = 0; i < count; ++i) {
        heed(stop);
        std::string path = reader.str();
        const ByteView content = reader.raw(reader.u32());
        const bool belongs = companions.contains(path) ||
                             (!content.empty() && (path == mapPath || isResource(path, content.size())));
        require(reader.ok && safePath(path) && belongs && !files.contains(path), "invalid map resource");
        files.emplace(std::move(path), largeCopy(content));
    }
    require(reader.left() == 0 && files.contains(mapPath), "incomplete map package");
    return files;
}

// The size is checked before the loader makes room for it.
tnt::Map loadTerrain(ByteView terrain, const std::string& mapPath) {
    const auto isSide = [&](std::size_t at) {
        const std::uint32_t cells = u32At(terrain, at);
        return cells >= 2 && cells <= longestSide && cells % 2 == 0;
    };
    require(terrain.size() >= 12 && isSide(4) && isSide(8), "invalid map dimensions");
    tnt::Map map = tnt::Map::loadWithoutGraphics(terrain, mapPath);
    require(map.tileCount != 0, "map has no tile graphics");
    return map;
}

// A package must not be a way to slip other files into a match.
void requireOnlyReferenced(const Package& package, const StopToken& stop) {
    const hpi::FileMap& files = *package.files;
    const tnt::Map map = loadTerrain(files.at(package.name), package.name);
    hpi::Vfs alone;
    alone.packageOverlay = package.files;
    PathSet referenced = featureResources(map.featureNames, package.name, alone, stop);
    referenced.insert(package.name);
    referenced.merge(companionPaths(package.name));
    referenced.merge(aiProfilePaths(files, package.name));
    for (const auto& [path, content] : files)
        require(referenced.contains(path), "unreferenced map resources");
}

}  // namespace

Bytes encode(const std::string& mapPath, const hpi::FileMap& files) {
    Writer head;
    head.u32(formatVersion);
    head.str(mapPath);
    return withFileTable(head.payload, files, "map", "map package exceeds 256 MiB");
}

PackagePtr decode(Bytes bytes, std::string_view expectedDigest, const StopToken& stop) {
    heed(stop);
    require(!bytes.empty() && bytes.size() <= maxPackageBytes, "invalid map package size");
    const auto package = std::make_shared<Package>();
    package->bytes = std::move(bytes);
    package->digest = digestOf(package->bytes);
    if (!expectedDigest.empty() && package->digest != expectedDigest) throw ChecksumMismatch();

    Reader reader(package->bytes);
    require(reader.u32() == formatVersion, "unsupported map package version");
    package->name = reader.str();
    require(isMapPath(package->name), "invalid map path");
    package->files = std::make_shared<const hpi::FileMap>(readFiles(reader, package->name, stop));
    requireOnlyReferenced(*package, stop);
    requireModestPictures(*package->files);
    heed(stop);
    hpi::Vfs contents;
    contents.packageOverlay = package->files;
    package->scenario = sim::inspectScenario(contents, package->name, nullptr);
    return package;
}

}  // namespace vh::net::maps
