#pragma once

#include "data/archives/mount_set.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::hpi {

// Files held in memory, by name key. Shared between data sets and never changed once installed.
using FileMap = std::map<std::string, Bytes>;

// The one road by which game data is read. Sources are asked in this order: package overlay, mod overlay,
// layers from the newest, map cache, base. Assembled first, then only read, from any thread.
class Vfs {
  public:
    struct Layer {
        MountSet set;
        std::string prefix;      // name key with a closing slash, or empty for the root
        bool mapFolder = false;  // a folder of the user's maps: may never change the simulation
    };

    // The one map of a downloaded package. The bundle is open only while it is read: a cache may hold more of
    // them than a process may have files open.
    struct CachedMap {
        std::filesystem::path bundle;
        std::string name;  // name key of its terrain file inside the package
        std::uint64_t terrainSize = 0;
        std::optional<std::uint64_t> scenarioSize;  // none when the map has no scenario file
    };

    const Vfs* base = nullptr;  // answers what this one cannot; must outlive it and stay in its place
    bool skipsMaps = false;     // every query leaves out map content
    std::map<std::string, CachedMap> mapCache;
    std::shared_ptr<const FileMap> packageOverlay;  // one map package; even an empty one hides map folders
    std::shared_ptr<const FileMap> modOverlay;
    std::vector<Layer> layers;  // oldest first

    void addLayer(MountSet set, std::string prefix, bool mapFolder);

    // `skipMaps` leaves out package overlay, map folders and map cache; `skipOverlays` both overlays.
    bool has(std::string_view path, bool skipMaps = false) const;
    // For a file that may be missing. One that cannot be read is reported and counts as missing.
    std::optional<Bytes> tryRead(std::string_view path, bool skipMaps = false,
                                 bool skipOverlays = false) const;
    // For a file without which there is no way on: throws when it is missing or cannot be read.
    Bytes read(std::string_view path, bool skipMaps = false) const;
    Bytes readPart(std::string_view path, std::uint64_t offset, std::uint64_t length) const;
    std::optional<std::uint64_t> sizeOf(std::string_view path, bool skipMaps = false,
                                        bool skipOverlays = false) const;
    std::vector<std::string> list(std::string_view folder, bool skipMaps = false,
                                  bool skipOverlays = false) const;
    // Lower case; empty for what comes from memory, a loose file or a package.
    std::string archiveNameOf(std::string_view path, bool skipMaps = false, bool skipOverlays = false) const;

    // One line for the player about a file that the game now does without. See optional_file.h.
    void reportDamaged(std::string_view path, std::string_view fault) const;
    void reportMissing(std::string_view path) const;

    // A map and its companions, taken from the very archive or package that the map comes from.
    enum class Terrain : std::uint8_t { Included, LeftOut };  // nearly all of a package
    std::optional<std::pair<std::string, std::shared_ptr<const FileMap>>> cachedMap(
        std::string_view map, Terrain terrain = Terrain::Included) const;
    std::vector<std::string> mapArchivePaths(std::string_view map) const;
    std::optional<Bytes> readFromMapArchive(std::string_view map, std::string_view path) const;

    // Takes in what was added to the map folders and to <userMapRoot>/MapCache. Nobody may read meanwhile.
    void refreshMapCache(const std::filesystem::path& userMapRoot);

  private:
    // Where a file was found: in memory, in the mount set of a layer, or in a package of the map cache.
    struct Source {
        const Bytes* held = nullptr;
        const MountSet* set = nullptr;
        MountSet::File file = {};
        const CachedMap* cached = nullptr;
        bool isScenario = false;  // of the cached map; else its terrain
    };
    std::optional<Source> find(const std::string& key, bool skipMaps, bool skipOverlays) const;
    struct Part {
        std::uint64_t offset = 0, length = 0;
    };
    static std::optional<Bytes> readFrom(const Source& source, std::optional<Part> part = {});
    void collect(const std::string& folder, bool skipMaps, bool skipOverlays,
                 KeyMap<std::string>& names) const;

    // The archive or package overlay that a map is played from.
    struct MapSource {
        const FileMap* package = nullptr;
        const Layer* layer = nullptr;
        int archive = -1;
    };
    MapSource mapSource(const std::string& key) const;
};

// `data` as all players of a match share it: with the mods, and without the maps that only some of them have.
// Stands on `data`, which must outlive it.
Vfs withoutMaps(const Vfs& data);

}  // namespace vh::hpi
