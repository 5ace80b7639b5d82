/*
 * Works out how densely each cell is wooded, then sets ore, vents and growth on the map. Both
 * steps go through the same list of clearings, so the woods thin out around just those places
 * where planting is barred. While planting, a plane of taken cells is shared by all steps, and
 * their order matters: ore and vents claim ground first, then tracks and clearings are closed, and
 * growth gets what is left. Chance is drawn per group of turned cells, so that the seats get like
 * land.
 */
#include "demo/land/planting.h"

#include "demo/art/noise.h"
#include "demo/content/growth.h"
#include "demo/content/worlds.h"

#include <algorithm>
#include <stdexcept>

namespace vh::demo {

namespace {

constexpr double startRoom = 7, depositRoom = 2.5, ventRoom = 3.5, relicRoom = 4;  // cells from the middle

Spot spotOf(int col, int row) { return {static_cast<double>(col), static_cast<double>(row)}; }

// Visits a rectangle, not a circle, so cells in its corners lie farther off than the reach and the
// visitor must judge by the distance it is given. The 1 added on the far side makes up for cutting
// off fractions: middle 10.5 with reach 2.5 visits 8 to 14. Cells off the map are left out.
template <typename Visit>
void eachNear(const MapFile& map, Spot middle, double reach, Visit visit) {
    for (int row = std::max(0, static_cast<int>(middle.z - reach));
         row <= std::min<int>(map.height - 1, static_cast<int>(middle.z + reach + 1)); ++row)
        for (int col = std::max(0, static_cast<int>(middle.x - reach));
             col <= std::min<int>(map.width - 1, static_cast<int>(middle.x + reach + 1)); ++col) {
            const double dx = col - middle.x, dz = row - middle.z;
            visit(static_cast<std::size_t>(row) * map.width + col, std::sqrt(dx * dx + dz * dz));
        }
}

template <typename Visit>
void eachClearing(const Plan& plan, Visit visit) {
    auto all = [&](const std::vector<Spot>& spots, double room) {
        for (const Spot& spot : spots)
            for (const Spot& place : plan.relief.around(spot)) visit(place, room);
    };
    all(plan.starts, startRoom), all(plan.deposits, depositRoom), all(plan.vents, ventRoom);
    all(plan.relics, relicRoom);
}

struct Planter {
    const Plan& plan;
    MapFile& map;
    // Marks whole footprints and closed ground. The features of the map cannot tell this, since
    // they hold a number only at the corner cell of each thing.
    std::vector<bool> taken;

    Planter(const Plan& p, MapFile& m) : plan(p), map(m), taken(m.heights.size()) {}

    std::size_t cell(int col, int row) const { return static_cast<std::size_t>(row) * map.width + col; }
    // Negative under water, 0 at sea level.
    double rise(int col, int row) const { return map.heights[cell(col, row)] - map.seaLevel; }

    // The span of heights over the cell and its neighbours, less those off the map. Heights from
    // 40 to 75 give 35, too steep for grow.
    int steepness(int col, int row) const {
        int low = 255, high = 0;
        for (int r = std::max(row - 1, 0); r <= std::min(row + 1, map.height - 1); ++r)
            for (int c = std::max(col - 1, 0); c <= std::min(col + 1, map.width - 1); ++c) {
                low = std::min<int>(low, map.heights[cell(c, r)]);
                high = std::max<int>(high, map.heights[cell(c, r)]);
            }
        return high - low;
    }

    bool nearWater(int col, int row) const {
        for (int r = std::max(row - 2, 0); r <= std::min(row + 2, map.height - 1); ++r)
            for (int c = std::max(col - 2, 0); c <= std::min(col + 2, map.width - 1); ++c)
                if (rise(c, r) < 0) return true;
        return false;
    }

    std::uint16_t numberOf(const std::string& name) {
        const auto known = std::ranges::find(map.featureNames, name);
        // For a new name this is the old size of the list, which is the place it gets on the next
        // line. It must be worked out before push_back, which may make the iterator invalid.
        const auto number = static_cast<std::uint16_t>(known - map.featureNames.begin());
        if (known == map.featureNames.end()) map.featureNames.push_back(name);
        return number;
    }

    // With its corner at the cell. Does nothing where something stands.
    void put(const std::string& name, int col, int row) {
        const int size = growths().at(name).footprint;
        // The last two columns stay free, but the last row may be used: on a width of 64 a
        // footprint of 2 fits up to column 60.
        if (col < 0 || row < 0 || col + size > map.width - 2 || row + size > map.height) return;
        // All cells are checked before one is marked, so a refused thing leaves no trace in the
        // plane.
        for (int r = row; r < row + size; ++r)
            for (int c = col; c < col + size; ++c)
                if (taken[cell(c, r)]) return;
        for (int r = row; r < row + size; ++r)
            for (int c = col; c < col + size; ++c) taken[cell(c, r)] = true;
        map.features[cell(col, row)] = numberOf(name);
    }

    void putRound(const std::string& name, Spot middle) {
        // Centres the footprint: middle 10.5 and size 3 give corner 9, so it covers cells 9 to 11.
        const double half = growths().at(name).footprint / 2.0;
        put(name, static_cast<int>(middle.x - half + 0.5), static_cast<int>(middle.z - half + 0.5));
    }

    // Branches do not hang over a track, or nothing wider than a cart could use it.
    void keepOff(const std::vector<double>& tracks) {
        // Leaves out the border so that all eight neighbours exist. Ore already set on a track
        // stays, as only later puts look at the marks.
        for (int row = 1; row + 1 < map.height; ++row)
            for (int col = 1; col + 1 < map.width; ++col) {
                if (tracks[cell(col, row)] <= 0.1) continue;
                for (int r = row - 1; r <= row + 1; ++r)
                    for (int c = col - 1; c <= col + 1; ++c) taken[cell(c, r)] = true;
            }
    }

    // Sets at most one thing. The first branch that fits the ground decides, even if its own test
    // of luck then sets nothing: a shore cell never falls through to rocks.
    void grow(const World& world, int col, int row, double wood) {
        const double rising = rise(col, row);
        const int steep = steepness(col, row);
        if (steep > 30) return;
        // The first of the places that are one by turning decides for all of them.
        std::size_t first = taken.size();
        // On a 64 by 64 map with two turns, cells (1, 1) and (62, 62) have numbers 65 and 4030.
        // Both use 65 for luck and noise, so both grow the same.
        for (const Spot& p : plan.relief.around(spotOf(col, row)))
            first = std::min(first, cell(static_cast<int>(p.x + 0.5), static_cast<int>(p.z + 0.5)));
        const double seedX = static_cast<double>(first % map.width),
                     seedZ = static_cast<double>(first / map.width);
        Chance chance(static_cast<std::uint32_t>(first) * 7 + 1);
        const double luck = chance.unit();

        if (luck < wood * 0.42) {
            const bool bushes =
                world.growing == World::Corals || (rising < 24 && noise(seedX / 8, seedZ / 8, 95) > 0.12);
            // Wood 0.5 gives sizes 0 to 2, and wood 1 gives 1 to 3, as the top is cut off.
            const int size = std::clamp(static_cast<int>(wood * 2.4 + chance.between(-0.6, 1.6)), 0, 3);
            put(bushes ? numbered(world.bush, 1 + chance.below(2)) : numbered(world.tree, 1 + size), col,
                row);
        } else if (rising < -6) {
            const bool reef =
                world.growing == World::Corals && rising > -22 && noise(seedX / 9, seedZ / 9, 96) > 0.2;
            if (reef && luck > 0.7) put(numbered(world.tree, 1 + chance.below(4)), col, row);
        } else if (rising > -5 && rising < 3 && steep < 16 && nearWater(col, row)) {
            if (luck > 0.55 && noise(seedX / 5, seedZ / 5, 94) > 0.1)
                put(numbered(world.grass, luck > 0.8 ? 1 : 2), col, row);
        } else if (rising > 0 && luck > 0.9965) {
            put(world.growing == World::Corals ? numbered(world.bush, 1)
                                               : numbered(world.tree, 1 + chance.below(3)),
                col, row);
        } else if (rising > 0 && luck > (steep > 14 ? 0.965 : 0.9945)) {
            put(numbered(world.rock, 1 + chance.below(3)), col, row);
        }
    }
};

}  // namespace

std::vector<double> woodsOf(const Plan& plan, const MapFile& map) {
    std::vector<double> woods(map.heights.size());
    // The noise at which trees begin. Woods of 0.5 start at 0.35 and are full at 0.6; more woods
    // lower both.
    const double bare = 0.95 - 1.2 * plan.woods;
    for (std::size_t i = 0; i < woods.size(); ++i) {
        const int col = static_cast<int>(i % map.width), row = static_cast<int>(i / map.width);
        const double dry = eased(map.heights[i] - map.seaLevel, 0, 2);
        if (dry == 0) continue;
        double grown = 0;
        for (const Spot& p : plan.relief.around(spotOf(col, row)))
            grown += noise(p.x / 19, p.z / 19, 91) + 0.45 * noise(p.x / 6, p.z / 6, 92);
        // Summing over the turned places gives each seat the same value. The square root keeps the
        // spread of the sum about the same for one seat or four.
        woods[i] = eased(grown / std::sqrt(plan.relief.turns()), bare, bare + 0.25) * dry;
    }
    const auto clear = [&](Spot place, double room) {
        // Bare within the room, untouched from 5 cells beyond it. Factors multiply, so overlapping
        // clearings only thin the woods further.
        eachNear(map, place, room + 5,
                 [&](std::size_t cell, double away) { woods[cell] *= eased(away, room, room + 5); });
    };
    eachClearing(plan, clear);
    for (const Meadow& meadow : plan.meadows)
        for (const Spot& place : plan.relief.around(meadow.middle)) clear(place, meadow.radius);
    return woods;
}

void plant(const Plan& plan, MapFile& map, const std::vector<double>& woods,
           const std::vector<double>& tracks) {
    const World& world = worldOf(plan.planet);
    Planter planter(plan, map);
    for (std::size_t i = 0; i < plan.deposits.size(); ++i)
        for (const Spot& place : plan.relief.around(plan.deposits[i])) {
            // Ore under water needs its own kind. A world that has none stops the build here with
            // the place in the message.
            const bool sunk = planter.rise(static_cast<int>(place.x), static_cast<int>(place.z)) < 0;
            if (sunk && world.deepOre.empty())
                throw std::logic_error(plan.title + " has ore under water at " + std::to_string(place.x) +
                                       ", " + std::to_string(place.z));
            planter.putRound(
                sunk ? numbered(world.deepOre, 1) : numbered(world.ore, 1 + static_cast<int>(i % 2)), place);
        }
    for (const Spot& vent : plan.vents)
        for (const Spot& place : plan.relief.around(vent)) planter.putRound(std::string(world.vent), place);

    // Must follow ore and vents, because put refuses taken cells and they stand in the middle of
    // clearings.
    planter.keepOff(tracks);
    eachClearing(plan, [&](Spot place, double room) {
        eachNear(map, place, room, [&](std::size_t cell, double away) {
            planter.taken[cell] = planter.taken[cell] || away < room;
        });
    });
    for (int row = 1; row < map.height; ++row)
        for (int col = 1; col < map.width - 2; ++col)
            planter.grow(world, col, row, woods[planter.cell(col, row)]);
}

}  // namespace vh::demo
