/*
 * Builds the World of a match from its config, in phases that each lean on what the earlier ones
 * left there. The rules of the map come from its scenario text or, for a generated map, from its
 * climate; both end in one MapRules record that is applied and also goes into the map's digest.
 * Terrain, navigation classes and features follow, then players, scenario or start forces, and
 * reachability. The order of these phases is part of the result and must be the same for all
 * peers.
 */
#include "sim/setup/match_setup.h"

#include "base/report.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/generator/generate.h"
#include "data/generator/map_id.h"
#include "data/text/tdf.h"
#include "platform/float_state.h"
#include "sim/orders/pathfinding_mode.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "sim/planes/weather.h"
#include "sim/setup/map_digest.h"
#include "sim/setup/map_features.h"
#include "sim/setup/map_scenario.h"
#include "sim/setup/meteors.h"
#include "sim/setup/sight_data.h"
#include "sim/setup/start_forces.h"
#include "sim/sight/views.h"
#include "sim/types/type_registry.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <stdexcept>

namespace vh::sim {
namespace {

// What a map's scenario file says about the whole match. A map without one has these values.
struct MapRules {
    std::int32_t minWind = 100, maxWind = 2000;
    double gravity = 112;
    bool noSeaLevelTrigger = false, lavaWorld = false;
    std::int32_t waterDamage = 0;
    std::vector<SchemaFeature> features;
    Bytes text;
    std::vector<MapPoint>
        generatedStarts;  // For the map's digest, which finds those of other maps in `text`.
};

void seedGenerators(Clock& clock, std::uint32_t seed) {
    clock.crtSeed = seed;
    clock.crtUsed = false;
    // Setting the lowest bit keeps the argument from being zero: a seed of 0x66E29572 is cancelled
    // out by the XOR and yields 1.
    clock.gameSeed = gameRandSeed(static_cast<std::int32_t>((seed ^ 0x66E29572) | 1));
}

// A generated map has no scenario file. Its world decides the same things.
MapRules rulesOfGeneratedMap(World& world, const TypeRegistry& registry, const hpi::Vfs& data,
                             const std::string& mapId) {
    const std::uint8_t kind = mapgen::parseMapId(mapId).world;
    const mapgen::Climate climate = mapgen::climate(kind);
    weather::setMeteorStorm(world, meteorStormOf(registry, data, nullptr));
    // A negative value leaves the tidal strength as the World has it.
    if (climate.tidal >= 0) world.rules.tidalStrength = static_cast<float>(climate.tidal);
    world.rules.killMultiplier = 50;
    world.rules.timeMultiplier = 0;
    world.economy.defaultMetal = static_cast<std::uint8_t>(mapgen::surfaceMetal(kind));
    MapRules rules;
    rules.minWind = climate.minWind;
    rules.maxWind = climate.maxWind;
    rules.lavaWorld = mapgen::lavaWorld(kind);
    rules.waterDamage = climate.waterDamage;
    // Asked with fixed arguments instead of the room's seats and schema, so the digest does not
    // change with who has joined.
    rules.generatedStarts = parseStartPositions(data, mapId, -1, -1);
    return rules;
}

// The result has three sources: the climate of a generated map, the defaults of MapRules if there
// is no file or no global header, and otherwise the header and the chosen schema. The meteor storm
// is set on each of these paths, with or without a schema.
MapRules readMapRules(World& world, const TypeRegistry& registry, const hpi::Vfs& data,
                      const MatchConfig& config) {
    if (mapgen::isGeneratedMapId(config.mapName))
        return rulesOfGeneratedMap(world, registry, data, config.mapName);
    const std::string path = vpath::replaceExtension(config.mapName, ".ota");
    MapRules found;
    std::optional<Bytes> text = data.tryRead(path);
    if (!text) {
        weather::setMeteorStorm(world, meteorStormOf(registry, data, nullptr));
        return found;
    }
    // Kept before anything is looked up, so that the digest covers the text even when it has no
    // global header.
    found.text = std::move(*text);
    const tdf::Node root = tdf::parseText(found.text, path);
    const tdf::Node* const header = root.child("globalheader");
    const tdf::Node* const schema = pickOtaSchema(header, otaPlayerCount(config.slots), config.schemaIndex);
    weather::setMeteorStorm(world, meteorStormOf(registry, data, schema));
    if (!header) return found;

    world.rules.tidalStrength = static_cast<float>(header->numberOr("tidalstrength", 0.5));
    world.rules.killMultiplier = static_cast<float>(header->numberOr("killmul", 0));
    world.rules.timeMultiplier = static_cast<float>(header->numberOr("timemul", 0));
    // The value is clamped because the cast to a byte would wrap: 300 would turn into 44. Without
    // a schema the ground has no metal of its own.
    world.economy.defaultMetal =
        static_cast<std::uint8_t>(schema ? std::clamp(schema->intOr("surfacemetal", 0), 0, 255) : 0);
    found.features = readSchemaFeatures(schema);
    found.minWind = header->intOr("minwindspeed", 100);
    found.maxWind = header->intOr("maxwindspeed", 2000);
    found.gravity = header->numberOr("gravity", 112);
    found.noSeaLevelTrigger = header->numberOr("nosealeveltrigger", 0) != 0;
    found.lavaWorld = header->numberOr("lavaworld", 0) != 0;
    // The amount alone has no effect. Unless the switch beside it is set, the damage stays 0.
    if (header->intOr("waterdoesdamage", 0) != 0) found.waterDamage = header->intOr("waterdamage", 0);
    return found;
}

void applyMapRules(World& world, const MapRules& map) {
    // A file may give the two speeds the wrong way round: a minimum of 500 and a maximum of 100
    // become 100 to 500.
    const auto [slowest, fastest] = std::minmax({map.minWind, map.maxWind});
    world.weather.wind = {};
    world.weather.wind.minSpeed = std::clamp(slowest, 0, 32767);
    world.weather.wind.maxSpeed = std::clamp(fastest, 0, 32767);
    world.weather.windEnabled = true;

    constexpr double perTick = 65536.0 / 900.0;
    // This is what the default gravity gives: 112 * 65536 / 900 is 8155.59, cut to 8155.
    constexpr std::int32_t ordinary = 8155;
    const double scaled = map.gravity * perTick;
    // The converted value must fit 32 bits. From a gravity of 29491200 on, either way, it would
    // not, and the ordinary value takes its place; so it does for NaN, which fails the comparison.
    world.rules.gravityPerTick = std::abs(scaled) < 2147483648.0 ? toInt32(scaled) : ordinary;
    world.rules.mapGravity = toInt32(map.gravity);
    world.rules.noSeaLevelTrigger = map.noSeaLevelTrigger;
    world.rules.lavaWorld = map.lavaWorld;
    world.rules.waterDamage = map.waterDamage;
}

namespace {

// A World numbers its teams below the count of its players, while a room offers ten to any number of them.
// Each higher number becomes the lowest one that nobody has.
std::vector<std::int32_t> teamsOf(std::span<const MatchSlot> slots) {
    std::vector<std::int32_t> teams;
    // Negative teams count as team 0.
    for (const MatchSlot& slot : slots) teams.push_back(std::max(slot.team, 0));
    for (std::size_t seat = 0; seat < teams.size(); ++seat) {
        // This has to be a copy. The replacement below takes the old value by reference and would
        // otherwise see it change when it overwrites this very entry.
        const std::int32_t chosen = teams[seat];
        if (chosen < std::ssize(teams)) continue;
        std::int32_t unused = 0;
        while (std::ranges::find(teams, unused) != teams.end()) ++unused;
        // Changes every seat of the team at once, so allies stay together: {7, 2, 7} becomes {0,
        // 2, 0}. A free number below the count always exists, since at least one of the entries
        // lies above it.
        std::ranges::replace(teams, chosen, unused);
    }
    return teams;
}

}  // namespace

void seatPlayers(World& world, const MatchConfig& config) {
    constexpr std::size_t mostSeats = 10;
    // There is at least one player even if the config has no slots, and slots beyond the tenth are
    // ignored.
    const std::size_t count = std::clamp<std::size_t>(config.slots.size(), 1, mostSeats);
    world.roster.players.assign(count, {});
    // The inner minimum matters for an empty config, where count is 1 but there is no slot to
    // take.
    const std::vector<std::int32_t> teams =
        teamsOf(std::span(config.slots).first(std::min(count, config.slots.size())));
    for (std::size_t i = 0; i < count; ++i) {
        Player& player = world.roster.players[i];
        player.team = static_cast<std::int32_t>(i);
        // Reached only when there are no slots at all. The single player then keeps the values of
        // a new one, on team 0.
        if (i >= config.slots.size()) continue;
        const MatchSlot& slot = config.slots[i];
        player.team = teams[i];
        player.present = true;
        player.computer = slot.isAi;
        player.defensive = slot.defensive;
        player.safeNukes = slot.safeNukes;
        player.economy.incomeMultiplier = slot.resourceMultiplier;
    }
}

void applyRoomRules(Rules& rules, const MatchConfig& config) {
    rules.unitLimit = config.unitCap;
    rules.commanderDeathContinues = config.commanderDeathContinues;
    rules.patrolReclaim = config.patrolReclaim;
    rules.doubleSight = config.doubleSight;
    rules.trueLineOfSight = config.trueLineOfSight;
    rules.mapExplored = config.mapExplored;
    rules.fullVision = config.fullVision;
    rules.powerCodes = config.cheatCodes;
    // The second switch counts only together with the first; without cheatCodes the mask is 0.
    rules.mapExploredPlayers = config.cheatCodes && config.cheatCodesExplored ? 0xFFFF : 0;
}

// Whoever finds a map without ore or trees would look for the fault in the map.
void reportBareMap(const std::string& map, const std::set<std::string>& undefined) {
    constexpr std::size_t most = 12;
    std::string names;
    // The set is sorted, so the same map gives the same text each time. Of 15 names the first 12
    // are listed, followed by "and 3 more".
    for (const std::string& name : undefined | std::views::take(most))
        names += (names.empty() ? "" : ", ") + name;
    if (undefined.size() > most) names += " and " + std::to_string(undefined.size() - most) + " more";
    reportOnce("data: " + map + " lacks features that no file below features/ defines: " + names);
}

}  // namespace

std::vector<MapPoint> setupMatch(World& world, const TypeRegistry& registry, const MatchConfig& config,
                                 std::vector<MapPoint>* spotsOut,
                                 const std::function<void(std::string_view)>& phase) {
    const platform::FloatState floats;
    // Callers may pass an empty function, and calling that would throw.
    const auto begin = [&](std::string_view name) {
        if (phase) phase(name);
    };
    // Tested before anything is written, so a refused config leaves the World as it was.
    if (config.pathfinding != PathfindingMode::Retail && config.pathfinding != PathfindingMode::Rirozo)
        throw std::invalid_argument("invalid pathfinding mode");
    // A generated map comes in no package that would hide the features of each player's own maps.
    const hpi::Vfs shared = hpi::withoutMaps(*config.dataSet);
    const hpi::Vfs& data = mapgen::isGeneratedMapId(config.mapName) ? shared : *config.dataSet;

    begin("rules");
    // Comes before all other steps, so that whatever the set-up draws from these generators
    // follows from the seed.
    seedGenerators(world.clock, config.seed);
    world.sight.sightTables = loadSightTables(data);
    const MapRules rules = readMapRules(world, registry, data, config);
    applyMapRules(world, rules);

    begin("map");
    const tnt::Map map = mapgen::genOrLoad(data, config.mapName);
    // These are the values as read, before applyMapRules sorts and clamps them. They also cover
    // maps without a scenario text, whose rules would otherwise be missing from the digest.
    const std::int32_t digested[] = {rules.minWind,           rules.maxWind,   toInt32(rules.gravity),
                                     rules.noSeaLevelTrigger, rules.lavaWorld, rules.waterDamage};
    world.rules.mapDigest = mapDigest(map, rules.text, rules.generatedStarts, digested);

    begin("terrain");
    world.navigator.reset();  // All that it knows is of the old map.
    setTerrain(world.terrain, map.heights, map.width, map.height, map.seaLevel, map.featureAt);

    begin("navigation");
    // Works on the terrain set just before. The flag goes up only after the classes are built.
    buildNavClasses(world.terrain, registry.types());
    world.terrain.navClassesReady = true;
    setPathfindingMode(world, config.pathfinding);

    begin("features");
    // Needs the terrain in place, since it fills the feature plane and blocks cells there, and it
    // reads the schema features that readMapRules collected.
    const MapFeatureReport report = registerMapFeatures(world, map, data, &registry, rules.features);
    if (report.schemaCount > 0)
        logLine("map features: %d of %d schema features stand (%d known, %d placed)", report.standing,
                report.schemaCount, report.known, report.placed);
    if (!report.undefined.empty()) reportBareMap(config.mapName, report.undefined);

    begin("forces");
    // Assigns the list of players anew, so it must precede loadMapScenario: run later, it would
    // throw out the neutral owner whom the scenario may have added.
    seatPlayers(world, config);
    applyRoomRules(world.rules, config);
    const std::optional<crt::Scenario> scenario = loadMapScenario(world, registry, config);
    const std::vector<MapPoint> spots =
        parseStartPositions(data, config.mapName, otaPlayerCount(config.slots), config.schemaIndex);
    // A scenario without units plays just its rules, and the players begin with the usual forces.
    // When it does place units, spotsOut is left untouched.
    std::vector<MapPoint> homes = scenario && !scenario->units.empty()
                                      ? placeScenarioUnits(world, registry, config, *scenario, spots)
                                      : placeStartForces(world, registry, config, spots, spotsOut);
    // The script is built from a World in which the units already stand.
    if (scenario) startMapScenario(world, registry, config, *scenario);
    // Units find their way over the ground that their players know, so they must know what these are shown.
    if (config.mapExplored) {
        for (int player = 0; player < world.playerCount(); ++player)
            sight::setMapExplored(world, player, true);
    }

    // Comes last, when navigation classes, blocked cells, units and the ground shown to the
    // players are all in the World.
    begin("reachability");
    prebuildReachability(world, registry);
    return homes;
}

}  // namespace vh::sim
