#include "tests/support/duels.h"

#include "data/archives/installation.h"
#include "sim/commands/commands.h"
#include "sim/core/cells.h"
#include "sim/orders/pathfinding_mode.h"
#include "sim/planes/blocking.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/setup/map_features.h"
#include "sim/setup/registry_setup.h"
#include "sim/setup/sight_data.h"
#include "sim/sight/views.h"
#include "sim/units/units.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <sstream>

namespace vh::test {
namespace {

constexpr double worth = 3000;
constexpr float gap = 560;  // between the front ranks; hardly any weapon reaches so far
constexpr int second = 30, longest = 120 * second;

// As a works prices it: a sixtieth of the energy counts like metal.
double costOf(const sim::UnitType& type) { return type.buildCostMetal + type.buildCostEnergy / 60; }

}  // namespace

Duels::Duels(const std::filesystem::path& installation) : data(hpi::mountRetailRoot(installation, {}, {})) {
    constexpr std::int32_t deepEnoughForAll = 40;
    sim::setupRegistry(types, data);
    level(land, 0);
    level(sea, deepEnoughForAll);
}

double Duels::fight(std::string_view first, std::string_view second) {
    double sum = 0;
    for (const bool west : {true, false})
        sum += fightOnce({first, second}, west) - fightOnce({second, first}, west);
    return sum / 4;
}

double Duels::leadOfFirstSide(std::string_view army) {
    constexpr std::uint32_t seeds = 6;
    double sum = 0;
    for (std::uint32_t seed = 1; seed <= seeds; ++seed)
        for (const bool west : {true, false}) sum += fightOnce({army, army}, west, seed);
    return sum / (2 * seeds);
}

double Duels::fightOnce(std::array<std::string_view, 2> armies, bool firstInTheWest, std::uint32_t seed) {
    const auto sails = [&](std::string_view name) {
        return types.find("tar" + std::string(name.substr(0, 3)))->minWaterDepth > 0;
    };
    world = std::ranges::any_of(armies, sails) ? sea : land;
    world.clock.gameSeed = sim::gameRandSeed(static_cast<std::int32_t>(seed));
    const std::array<Army, 2> fighting{muster(armies[0], 0, firstInTheWest),
                                       muster(armies[1], 1, !firstInTheWest)};
    for (int tick = 0; tick < longest && shareLeft(fighting[0]) > 0 && shareLeft(fighting[1]) > 0; ++tick) {
        for (sim::Player& player : world.roster.players)
            player.economy.storageOverride = player.economy.energy = player.economy.metal = 50000;
        if (tick % (5 * second) == 0) {
            attack(fighting[0], fighting[1]);
            attack(fighting[1], fighting[0]);
        }
        world.tick();
    }
    return shareLeft(fighting[0]) - shareLeft(fighting[1]);
}

void Duels::level(sim::World& field, std::int32_t depth) const {
    constexpr std::int32_t side = 96;
    constexpr std::uint8_t ground = 40;
    tnt::Map map;
    map.width = map.height = side;
    map.heights.assign(side * side, ground);
    map.featureAt.assign(map.heights.size(), sim::cell_code::empty);

    field.sight.sightTables = sim::loadSightTables(data);
    setTerrain(field.terrain, map.heights, side, side, depth == 0 ? 0 : ground + depth);
    buildNavClasses(field.terrain, types.types());
    field.terrain.navClassesReady = true;
    setPathfindingMode(field, sim::PathfindingMode::Retail);
    registerMapFeatures(field, map, data, &types, {});
    field.rules.unitLimit = 1000;
    field.roster.players.resize(2);
    for (int player = 0; player < 2; ++player) {
        field.roster.players[static_cast<std::size_t>(player)].present = true;
        field.roster.players[static_cast<std::size_t>(player)].team = player;
        sim::sight::setMapExplored(field, player, true);
    }
}

Duels::Army Duels::muster(std::string_view names, int side, bool inTheWest) {
    std::istringstream words{std::string(names)};
    const std::vector<std::string> list(std::istream_iterator<std::string>(words), {});
    Army army;
    for (const std::string& word : list) {
        const std::size_t star = word.find('*');
        const sim::UnitType& type = *types.find((side == 0 ? "tar" : "scr") + word.substr(0, star));
        const long count = star != std::string::npos
                               ? std::stol(word.substr(star + 1))
                               : std::lround(worth / static_cast<double>(list.size()) / costOf(type));
        army.insert(army.end(), static_cast<std::size_t>(std::max(count, 1L)), {&type, 0});
    }

    // Ranks from north to south, one behind the other.
    constexpr float north = 480, south = 960, middle = 768;
    float x = gap / 2, z = south, rank = 0;
    for (Member& member : army) {
        const auto size =
            static_cast<float>(16 * std::max(member.type->footprintX, member.type->footprintZ) + 8);
        if (z + size > south) {
            x += rank + size / 2;
            z = north;
        }
        rank = size / 2;
        const float at = middle + (inTheWest ? -x : x);
        if (isStructure(*member.type)) sim::blockFoot(world, *member.type, at, z, true);
        member.id = sim::units::spawn(world, member.type, at, z, {}, side, true);
        sim::units::activateBuilt(world, member.id, true);
        z += size;
    }
    return army;
}

// Whoever has nothing to do goes for the nearest enemy, wherever that hides.
void Duels::attack(const Army& army, const Army& enemies) {
    for (const Member& member : army) {
        const sim::Unit* const unit = world.unit(member.id);
        if (!unit || !unit->alive() || !unit->orders.empty() || isStructure(*member.type)) continue;
        const sim::Unit* nearest = nullptr;
        std::int64_t leastSq = std::numeric_limits<std::int64_t>::max();
        for (const Member& other : enemies) {
            const sim::Unit* const enemy = world.unit(other.id);
            if (!enemy || !enemy->alive()) continue;
            const std::int64_t awaySq = distanceSq(unit->x, unit->z, enemy->x, enemy->z);
            if (awaySq < leastSq) leastSq = awaySq, nearest = enemy;
        }
        if (!nearest) return;
        applyCommand(world, types,
                     {.type = net::Cmd::AttackMove,
                      .player = static_cast<std::uint8_t>(unit->owner),
                      .unit = member.id,
                      .x = nearest->x.toFloat(),
                      .z = nearest->z.toFloat(),
                      .order = {}});
    }
}

double Duels::shareLeft(const Army& army) const {
    double left = 0, whole = 0;
    for (const Member& member : army) {
        const sim::Unit* const unit = world.unit(member.id);
        const double cost = costOf(*member.type);
        whole += cost;
        if (unit && unit->alive())
            left +=
                cost * std::max(unit->health.toFloat(), 0.0f) / static_cast<float>(member.type->maxDamage);
    }
    return left / whole;
}

}  // namespace vh::test
