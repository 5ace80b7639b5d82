/*
 * Turns a mission's text file into a World ready for its first tick. The name yields the file and
 * the difficulty, the difficulty picks a schema, and the schema yields the sides and the units.
 * Every return without a result comes before setupMatch, so the World is still untouched then.
 * After setupMatch come the resources, the build restrictions and the units, and then the script,
 * whose orders go to the units just placed.
 */
#include "sim/setup/mission_setup.h"

#include "base/ascii.h"
#include "base/leading_integer.h"
#include "base/report.h"
#include "data/archives/sides.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/scenarios/mission_units.h"
#include "data/text/tdf.h"
#include "platform/float_state.h"
#include "sim/build/build_orders.h"
#include "sim/build/production.h"
#include "sim/economy/stores.h"
#include "sim/scenario/mission_orders.h"
#include "sim/scenario/mission_script.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/start_forces.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {
namespace {

struct Difficulty {
    std::array<const char*, 3> schemaTypes;  // Its own first, then those that stand in for it.
    // Becomes the resourceMultiplier of the computer's slot; the human's slot keeps the default.
    float computerIncome;
};
// Indexed by MissionSetup::difficulty, which difficultyOf keeps within 0 to 2.
constexpr Difficulty difficulties[] = {{{"easy", "medium", "hard"}, 0.5F},
                                       {{"medium", "easy", "hard"}, 0.7F},
                                       {{"hard", "medium", "easy"}, 1.0F}};

// The number after the last colon, forced into range: "Low Water:7" gives 2. A name without a
// colon gives 1.
std::int32_t difficultyOf(std::string_view name) {
    const std::size_t colon = name.rfind(':');
    return colon == name.npos ? 1 : std::clamp(leadingInteger(name.substr(colon + 1)), 0, 2);
}

// Null when the header has no schema of that number. Otherwise the result points into the parsed
// tree and lives no longer than that.
const tdf::Node* schemaAt(const tdf::Node& header, int index) {
    return header.child("schema " + std::to_string(index));
}

// The type is the outer loop, so a better type wins over a lower index. With schema 0 "hard" and
// schema 1 "easy", difficulty 1 finds no "medium" and takes schema 1. A gap in the numbers does
// not end the search, but schemas from 16 on are not looked at.
std::optional<int> pickSchema(const tdf::Node& header, const Difficulty& difficulty) {
    constexpr int mostSchemas = 16;
    for (const char* const type : difficulty.schemaTypes)
        for (int index = 0; index < mostSchemas; ++index)
            if (const tdf::Node* const schema = schemaAt(header, index))
                if (sameName(schema->valueOr("type", ""), type)) return index;
    return {};
}

// Its seats are not active, so the match gives them no commanders.
MatchConfig bareMatch(const tdf::Node& header, int schemaIndex, const MissionSetup& setup) {
    MatchConfig config;
    config.slots = {{.side = setup.sides[missionHuman], .team = 0},
                    {.side = setup.sides[missionComputer],
                     .team = 1,
                     .resourceMultiplier = difficulties[setup.difficulty].computerIncome,
                     .isAi = true}};
    config.allowMapScenario = false;
    config.trueLineOfSight = true;
    config.schemaIndex = schemaIndex;
    config.unitCap = header.intOr("maxunits", 200);
    return config;
}

// Each of the four amounts is 1000 when the schema lacks its key.
void giveResources(World& world, const tdf::Node& schema) {
    const auto amount = [&](const char* key) { return static_cast<float>(schema.intOr(key, 1000)); };
    setStartResources(world, missionHuman, amount("humanenergy"), amount("humanmetal"));
    setStartResources(world, missionComputer, amount("computerenergy"), amount("computermetal"));
}

void applyUseOnlyList(World& world, const TypeRegistry& registry, const hpi::Vfs& data,
                      const std::string& name) {
    // The list may be named with or without its extension.
    const std::string path = "camps/useonly/" + name + (vpath::extension(name) == ".tdf" ? "" : ".tdf");
    if (name.empty() || !data.has(path)) return;
    // Only the names of the sections matter here, not what stands in them.
    std::vector<std::string> allowed = tdf::parseText(data.read(path), path).childNames;
    std::erase_if(allowed, [&](const std::string& type) { return !registry.find(type); });
    // This happens even when no name survives the filter: a list of nothing but unknown types
    // still sets a restriction, with an empty list.
    build::setBuildRestrictions(world, std::move(allowed), true);
}

// A mission's angles are half a turn from ours.
void turn(Unit& unit, double degrees) {
    // A full turn is 65536, so 90 degrees give 16384 and, with the half turn added, a heading of
    // 49152. Sums past a full turn wrap around: 270 degrees end at 16384.
    const auto angle = static_cast<Bam>(toInt32(degrees * 65536 / 360));
    unit.heading = unit.motion.headingAtTickStart = static_cast<Bam>(angle + 0x8000);
    // A flyer's steering takes the angle without the half turn, so it differs from the unit's
    // heading by 32768.
    if (unit.type->canFly) unit.flight.flightSteer.heading = angle;
}

// Missions count on it that both the percentage and the result have 16 bits.
Fixed percentHp(const UnitType& type, std::int32_t percent) {
    // 50 percent of 3000 is 150000 / 100 = 1500. The product is unsigned, so negative percentages
    // wrap instead of giving negative health: -1 percent of 100 becomes 4294967196, then 42949671,
    // and the low 16 bits leave 23591. A full 70000 comes out as 4464.
    const auto product =
        static_cast<std::uint32_t>(std::int64_t{static_cast<std::int16_t>(percent)} * type.maxDamage);
    return Fixed::fromInt(static_cast<std::uint16_t>(product / 100));
}

// Returns the units that have a type and a place on the map.
std::vector<scenario::Placement> placeUnits(World& world, const TypeRegistry& registry,
                                            const std::vector<const tdf::Node*>& sections) {
    std::vector<scenario::Placement> placements;
    for (const tdf::Node* const section : sections) {
        const std::string name = section->valueOr("unitname", "");
        const auto coordinate = [&](const char* key) {
            return Fixed::fromDouble(section->numberOr(key, 0) * 65536).toFloat();
        };
        // The file counts players from 1. A unit without a player is the human's, and 2 and above
        // all mean the computer.
        const int owner = section->intOr("player", 1) > 1 ? missionComputer : missionHuman;
        Unit* const unit = world.unit(units::spawn(world, registry.find(name), coordinate("xpos"),
                                                   coordinate("zpos"), {}, owner, true));
        // A section that gave no unit leaves no placement either, so the orders given later do not
        // meet it.
        if (!unit) continue;
        turn(*unit, section->numberOr("angle", 0));
        unit->health = percentHp(*unit->type, section->intOr("healthpercentage", 100));
        build::finishAsFeature(world, unit->id);
        placements.push_back(
            {section->valueOr("ident", ""), name, unit->id, section->valueOr("initialmission", "")});
    }
    return placements;
}

void startScript(World& world, const TypeRegistry& registry, const tdf::Node& header,
                 const MissionSetup& setup, const std::vector<scenario::Placement>& placements) {
    // The script lives in the World, so filling it through this reference is enough.
    MissionScript& script = world.scripts.mission.emplace();
    script.conditions = scenario::parseConditions(header, registry);
    for (std::size_t player = 0; player < setup.sides.size(); ++player)
        script.commanderTypes[player] = registry.find(sides::commander(setup.sides[player]));
    // Without a single placed unit the script is left disabled, though its conditions have been
    // parsed.
    script.enabled = !placements.empty();
    // A "map data" section in the header marks a file whose orders count in cells, so they are
    // given with a scale of 16 instead of 1.
    const bool ordersCountCells = header.child("map data") != nullptr;
    scenario::giveInitialOrders(world, registry, placements, ordersCountCells ? 16 : 1);
}

}  // namespace

// The difficulty has to go first, because the extension is only at the end once it is gone: "Low
// Water.ota:1" becomes "Low Water.ota" and then "Low Water". A name with neither comes back
// unchanged.
std::string vhMissionStem(const std::string& name) {
    constexpr std::string_view extension = ".ota";
    std::string stem = name.substr(0, name.rfind(':'));
    if (vpath::extension(stem) == extension) stem.resize(stem.size() - extension.size());
    return stem;
}

// Asks for the text file only. Whether the map itself is there is checked by setupMission.
bool isVhMission(const hpi::Vfs& data, const std::string& name) {
    return data.has("maps/" + vhMissionStem(name) + ".ota");
}

std::string missionMapPath(const std::string& name) { return "maps/" + vhMissionStem(name) + ".tnt"; }

std::optional<MissionSetup> setupMission(World& world, const TypeRegistry& registry, const hpi::Vfs& data,
                                         const std::string& name) {
    const platform::FloatState floats;
    const std::string stem = vhMissionStem(name), base = "maps/" + stem;
    if (!isVhMission(data, name)) {
        logLine("setupMission: '%s' not found", name.c_str());
        return {};
    }
    if (!data.has(missionMapPath(name))) {
        logLine("setupVhMission: '%s' not found", base.c_str());
        return {};
    }
    const tdf::Node root = tdf::parseText(data.read(base + ".ota"), base + ".ota");
    const tdf::Node* const header = root.child("globalheader");
    if (!header) return {};
    MissionSetup setup;
    setup.difficulty = difficultyOf(name);
    const std::optional<int> schemaIndex = pickSchema(*header, difficulties[setup.difficulty]);
    if (!schemaIndex) {
        logLine("setupVhMission: %s has no schema", base.c_str());
        return {};
    }
    // This cannot be null, since pickSchema returns only an index at which it found a schema.
    const tdf::Node& schema = *schemaAt(*header, *schemaIndex);
    // These pointers lead into `root`, which must stay alive until the units are placed.
    const std::vector<const tdf::Node*> sections = missionUnits(schema);
    setup.aiSeats = {missionComputer};
    // In order of the player numbers, because bareMatch and startScript use those as indices.
    setup.sides = {sideInMission(sections, missionHuman, 0), sideInMission(sections, missionComputer, 1)};
    setup.aiProfile = lowered(schema.valueOr("aiprofile", ""));
    // A missing key counts as 1, so only a written 0 switches line of sight or mapping off.
    setup.noLineOfSight = header->numberOr("lineofsight", 1) == 0;
    setup.noMapping = header->numberOr("mapping", 1) == 0;

    // Reads the sides and the difficulty from `setup`, so both must be filled in by now.
    MatchConfig config = bareMatch(*header, *schemaIndex, setup);
    config.dataSet = &data;
    config.mapName = missionMapPath(name);
    // The places of the commanders are dropped, as neither seat is active and so none are given
    // out.
    setupMatch(world, registry, config);
    giveResources(world, schema);
    applyUseOnlyList(world, registry, data, header->valueOr("useonlyunits", ""));
    const std::vector<scenario::Placement> placements = placeUnits(world, registry, sections);
    startScript(world, registry, *header, setup, placements);
    prebuildReachability(world, registry);

    logLine("setupVhMission: %s (%s) -- %zu placed units, %s %zu types", stem.c_str(),
            difficulties[setup.difficulty].schemaTypes[0], placements.size(),
            world.rules.buildRestricted ? "UseOnly" : "no UseOnly list,",
            world.rules.buildRestrictions.size());
    return setup;
}

}  // namespace vh::sim
