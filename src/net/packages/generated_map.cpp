#include "net/packages/generated_map.h"

#include "data/archives/pack.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/art/palette.h"
#include "data/generator/generate.h"
#include "data/generator/map_id.h"
#include "data/maps/minimap.h"
#include "data/maps/scenario.h"
#include "net/link/crypto.h"
#include "net/packages/cache.h"
#include "net/packages/storage.h"

#include <array>

namespace vh::net::maps {

namespace {

Bytes bytesOf(const std::string& text) { return {text.begin(), text.end()}; }

tnt::Scenario scenarioOf(const mapgen::Params& recipe, const mapgen::Result& made, const std::string& label) {
    const mapgen::Climate climate = mapgen::climate(recipe.world);
    tnt::Scenario scenario;
    scenario.missionName = label;
    scenario.missionDescription = mapgen::friendlyLabel(recipe) + " Seed " + std::to_string(recipe.seed);
    scenario.planet = mapgen::vhPlanetFor(recipe.world);
    scenario.tidalStrength = climate.tidal < 0 ? 0.5 : climate.tidal;
    scenario.minWindSpeed = climate.minWind;
    scenario.maxWindSpeed = climate.maxWind;
    scenario.lavaWorld = mapgen::lavaWorld(recipe.world);
    scenario.surfaceMetal = mapgen::surfaceMetal(recipe.world);
    scenario.width = made.map.width / mapgen::cellsPerSizeUnit;
    scenario.height = made.map.height / mapgen::cellsPerSizeUnit;
    for (const mapgen::Cell start : made.starts)
        scenario.startPositions.push_back({++scenario.numPlayers, start.x, start.y});
    if (climate.waterDamage > 0)
        scenario.headerExtras = {{"waterdoesdamage", "1"},
                                 {"waterdamage", std::to_string(climate.waterDamage)}};
    return scenario;
}

Bytes snapshotOf(const hpi::Vfs& data, const std::string& mapId, const std::string& label) {
    const mapgen::Params recipe = mapgen::parseMapId(mapId);
    mapgen::Result made = mapgen::generate(recipe, data);
    terrain::generateMinimap(made.map,
                             gaf::Palette::fromBytes(data.read("palettes/palette.pal"), "palette.pal"), {});
    const std::string stem = "kmap/" + label;
    std::vector<hpi::PackFile> files;
    files.push_back({stem + ".tnt", made.map.save()});
    files.push_back({stem + ".ota", bytesOf(scenarioOf(recipe, made, label).write())});
    files.push_back({stem + ".recipe", bytesOf(mapId)});
    return hpi::pack(files, 0);
}

}  // namespace

std::filesystem::path saveGenerated(const std::filesystem::path& root, const hpi::Vfs& data,
                                    const std::string& mapId, std::uint64_t quota) {
    if (!mapgen::isGeneratedMapId(mapId)) return {};
    const mapgen::Params recipe = mapgen::parseMapId(mapId);
    const std::string digest = crypto::toHex(crypto::sha256(viewOf(mapId))), mark(generatedMark);
    const std::filesystem::path file =
        root / userMapFolder /
        u8path(mark + (recipe.name.empty() ? "" : recipe.name + "-") + digest + ".kmp");
    if (std::filesystem::exists(file)) return file;

    const std::uint64_t used = quota == 0 ? 0 : storageUsage(file.parent_path(), mark);
    storageRoom(used, 1, quota);
    const std::string label = mapgen::savedMapName(recipe, digest);
    const Bytes snapshot = snapshotOf(data, mapId, label);
    storageRoom(used, snapshot.size(), quota);
    publishMapFile(file, std::array{ByteView(snapshot)}, snapshot.size());
    return file;
}

}  // namespace vh::net::maps
