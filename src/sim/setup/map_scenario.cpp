/*
 * Decides whether a match plays the scenario that comes with its map, checks it and brings it into
 * the World. loadMapScenario does all the checking and stores the settings for types;
 * placeScenarioUnits then spawns the units, and startMapScenario installs the rules as a script.
 * They must run in that order, since placing relies on owners, types and cells having been
 * checked. Faults end the set-up by an exception.
 */
#include "sim/setup/map_scenario.h"

#include "base/strings.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/generator/map_id.h"
#include "sim/build/build_orders.h"
#include "sim/build/production.h"
#include "sim/economy/stores.h"
#include "sim/scenario/scenario_script.h"
#include "sim/setup/scenario_header.h"
#include "sim/setup/start_forces.h"
#include "sim/setup/use_only.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {
namespace {

// The limit for kills is the largest value that the 16-bit counter of a unit can hold.
constexpr std::int32_t mostPercent = 1000, mostKills = 65535;
constexpr std::size_t longestName = 31;
// As a float it is a little less than a hundredth, so a unit at 100 percent lacks one hit point.
constexpr double hundredth = 0.01F;

// An author who tests his map wants to hear of a misspelt name; a player only wants to play.
void applyUseOnlyList(World& world, const TypeRegistry& registry, const MatchConfig& config,
                      const ScenarioHeader& header) {
    std::vector<std::string> allowed;
    for (const std::string& name : readUseOnlyList(*config.dataSet, config.mapName, header.useOnlyFile)) {
        // Unknown names drop out silently. Even an authored map raises an error only if
        // balanceUnitFile does not accept the name either.
        if (registry.find(name)) allowed.push_back(name);
        else if (header.authored && !balanceUnitFile(*config.dataSet, name))
            throw std::runtime_error("Unknown authored Use Only unit: " + name);
    }
    build::setBuildRestrictions(world, std::move(allowed), true);
}

void applyTypeSettings(World& world, const TypeRegistry& registry, const crt::Scenario& file) {
    // Stored under the registry's name and not the file's spelling. If the file sets a type twice,
    // the later entry wins. Percentages are clamped, so 1500 becomes 1000.
    for (const crt::TypeSetting& setting : file.typeSettings)
        if (const UnitType* const type = registry.find(setting.typeName))
            world.rules.typeSettings[type->name] = {std::clamp(setting.armorPercent, 0, mostPercent),
                                                    std::clamp(setting.damagePercent, 0, mostPercent),
                                                    std::clamp(setting.kills, 0, mostKills)};
}

// A seat must be taken. The neutral owner comes into being when he is first named.
void admitOwner(World& world, const MatchConfig& config, std::int32_t owner) {
    if (owner < 0 || owner > crt::neutralOwner)
        throw std::runtime_error("Scenario owner is outside the supported player range");
    if (owner == crt::neutralOwner) {
        // The limit is taken before the list grows to make room for the neutral owner, while it
        // still holds just the seated players.
        world.roster.playerLimit = world.playerCount();
        world.roster.players.resize(playerSlots);
    } else if (owner >= std::ssize(config.slots) || !config.slots[static_cast<std::size_t>(owner)].active) {
        // Owners count from 0 but players read them from 1, so owner 2 is reported as player 3.
        throw std::runtime_error("Seat player " + std::to_string(owner + 1) +
                                 " in the lobby to play this scenario");
    }
}

void admitRuleOwners(World& world, const MatchConfig& config, const crt::Scenario& file) {
    // List n belongs to owner n - 1, so list 0 has no owner and is skipped.
    for (std::size_t list = 1; list < file.ruleLists.size(); ++list) {
        const std::vector<crt::RuleGroup>& groups = file.ruleLists[list];
        const auto owner = static_cast<std::int32_t>(list - 1);
        // A seat's list may hold groups that are all empty and still needs no player. For the
        // neutral owner a single group is enough, even an empty one.
        const bool unused =
            owner < crt::neutralOwner ? std::ranges::all_of(groups, &crt::RuleGroup::empty) : groups.empty();
        if (!unused) admitOwner(world, config, owner);
    }
}

// Runs for every unit before the first is spawned, so that a bad entry stops the match before any
// of them stands. The owner is checked first, then the type, then the cell.
void admitUnit(World& world, const TypeRegistry& registry, const MatchConfig& config,
               const crt::PlacedUnit& placed) {
    admitOwner(world, config, placed.owner);
    if (!registry.find(placed.typeName)) throw ScenarioTypeMissing(placed.typeName);
    if (placed.cellX < 0 || placed.cellY < 0 || placed.cellX >= world.terrain.mapWidth ||
        placed.cellY >= world.terrain.mapHeight)
        throw std::runtime_error("Scenario unit is outside the map: " + placed.typeName);
}

// Multiplies in double and rounds to float once, at the end. At 100 percent a factor of 1 gives
// about 0.99999998, which rounds back to exactly 1.
float timesPercent(float factor, std::int32_t percent) {
    return static_cast<float>(std::clamp(percent, 0, mostPercent) * static_cast<double>(factor) * hundredth);
}

void place(World& world, const UnitType& type, const crt::PlacedUnit& placed) {
    // A footprint that begins on the last cells hangs over the edge; its centre must not.
    const auto centre = [](std::int32_t cell, std::int32_t size, std::int32_t cells) {
        // With a cellSize of 16 and a map 64 cells wide, a footprint of 4 that begins on cell 63
        // would be centred at 1040; it is held at 1023.
        return static_cast<float>(std::min(cell * cellSize + size * 8, cells * cellSize - 1));
    };
    const float x = centre(placed.cellX, type.footprintX, world.terrain.mapWidth);
    const float z = centre(placed.cellY, type.footprintZ, world.terrain.mapHeight);
    const float heading = static_cast<float>(placed.heading) * 3.1415927F / 180;
    Unit* const unit = world.unit(units::spawn(world, &type, x, z, heading, placed.owner, true));
    if (!unit) throw std::runtime_error("Could not place scenario unit: " + placed.typeName);

    unit->scenarioName = placed.unitName.substr(0, longestName);
    // Taken from the health that the unit was spawned with. At 100 percent, 500 points give
    // 499.99999 and so 499.
    const double health = std::clamp(placed.healthPercent, 0, 100) * hundredth * unit->health.floorInt();
    unit->health = Fixed::fromInt(std::max(toInt32(health), 0));
    // The percentages scale the factors that the unit already has after spawning and do not
    // replace them.
    unit->hits.armourFactor = timesPercent(unit->hits.armourFactor, placed.armorPercent);
    unit->hits.damageFactor = timesPercent(unit->hits.damageFactor, placed.damagePercent);
    unit->hits.kills = static_cast<std::uint16_t>(std::clamp(placed.kills, 0, mostKills));
    build::finishAsFeature(world, unit->id);
}

}  // namespace

std::string scenarioTypeMissingText(const ScenarioTypeMissing& fault) {
    return "this scenario places " + raised(fault.typeName) + ", a unit this game's data does not have";
}

std::optional<crt::Scenario> loadMapScenario(World& world, const TypeRegistry& registry,
                                             const MatchConfig& config) {
    // Missions, starting armies, benchmarks and generated maps never play a map's scenario,
    // whatever else the config says.
    if (!config.allowMapScenario || config.startingArmy || config.benchmarkLevel != 0 ||
        mapgen::isGeneratedMapId(config.mapName))
        return {};
    const ScenarioHeader header = readScenarioHeader(*config.dataSet, config.mapName);
    // An authored map goes on without the room's mapScenario switch. Any other needs both the
    // switch and a scenario.
    if (!header.authored && !(header.hasScenario && config.mapScenario)) return {};
    if (!header.useOnlyFile.empty()) applyUseOnlyList(world, registry, config, header);
    // An authored map may have a Use Only list and no scenario. The list is in force by now, and
    // the match otherwise starts as usual.
    if (!header.hasScenario) return {};

    const std::optional<Bytes> bytes =
        config.dataSet->tryRead(vpath::replaceExtension(config.mapName, ".crt"));
    // The header has promised a scenario, so a missing file is an error here and not a plain map.
    if (!bytes) throw std::runtime_error("Scenario map is missing its CRT file");
    crt::Scenario file = crt::parse(*bytes);
    if (file.version == 0) throw std::runtime_error("Scenario CRT file is damaged");
    applyTypeSettings(world, registry, file);
    // Owners of rules count as well as owners of units, so a seat that has rules but no units must
    // still be taken.
    admitRuleOwners(world, config, file);
    for (const crt::PlacedUnit& placed : file.units) admitUnit(world, registry, config, placed);
    return file;
}

std::vector<MapPoint> placeScenarioUnits(World& world, const TypeRegistry& registry,
                                         const MatchConfig& config, const crt::Scenario& file,
                                         const std::vector<MapPoint>& mapSpots) {
    // The lookup is not tested because admitUnit has refused unknown types. The registry must
    // therefore be the one given to loadMapScenario.
    for (const crt::PlacedUnit& placed : file.units) place(world, *registry.find(placed.typeName), placed);

    const MapPoint middle{static_cast<float>(world.terrain.mapWidth * 8),
                          static_cast<float>(world.terrain.mapHeight * 8)};
    std::vector<MapPoint> homes;
    // Homes has one entry for each active seat, while mapSpots is indexed by seat number. With
    // seats 0 and 2 taken, homes[1] belongs to seat 2.
    for (std::size_t seat = 0; seat < config.slots.size(); ++seat) {
        if (!config.slots[seat].active) continue;
        setStartResources(world, static_cast<int>(seat), config.startEnergy, config.startMetal);
        homes.push_back(centreOfUnits(world, static_cast<int>(seat))
                            .value_or(seat < mapSpots.size() ? mapSpots[seat] : middle));
    }
    return homes;
}

void startMapScenario(World& world, const TypeRegistry& registry, const MatchConfig& config,
                      const crt::Scenario& file) {
    // Bit i stands for slot i: with slots 0 and 2 active the mask is 5.
    std::uint32_t seatMask = 0;
    for (std::size_t seat = 0; seat < config.slots.size(); ++seat)
        seatMask |= std::uint32_t{config.slots[seat].active} << seat;
    ScenarioScript script = scenario::scriptFor(world, file, registry, seatMask);
    script.localSeat = config.localSeat;
    script.traceHook = config.ruleTrace;
    scenario::setScenario(world, std::move(script));
}

}  // namespace vh::sim
