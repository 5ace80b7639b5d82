/*
 * Checks the grades that searches keep for each cell against a slow second reckoning taken
 * straight from the world. Country throws random changes at a small land while search planes come,
 * go and get refreshed, and PlainGrades then works out the same cells from terrain, features and
 * roster. The other tests pin single cases down by hand: a yard that opens under a parked flyer,
 * the borders of the map, and checksums for different numbers of workers. A body has to be taken
 * off the ground and stamped again around a move, since that is how the planes hear of it.
 */
#include "sim/planes/search_grades.h"

#include "sim/orders/world_path_host.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>
#include <random>

namespace vh::sim {
namespace {

// Works a grade out cell by cell, without regard to what it costs.
class PlainGrades {
  public:
    // Holds references only, so one is made for each plane and comparison and must not outlive a
    // change to the terrain's grids.
    PlainGrades(const World& w, const SearchGradePlane& p)
        : world(w), plane(p), grid(navFor(w.terrain, p.type)) {}

    // `gap`: cells that the footprint has to leave free at the eastern and southern border.
    int at(Cell first, std::int32_t gap) const {
        // `first` is the north-western cell of the footprint. On a map 48 wide, with a footprint
        // of 3 and a gap of 1, x = 44 leaves room 0 and still counts as border, while x = 45
        // leaves -1 and is refused.
        const std::int32_t width = plane.type->footprintX, height = plane.type->footprintZ;
        const std::int32_t room =
            std::min(grid.width - first.x - width, grid.height - first.z - height) - gap;
        if (room < 0) return 0;
        const int least = leastIn({first.x, first.z, width, height});
        const bool border = first.x == 0 || first.z == 0 || room == 0;
        // Good ground sinks to 4 at a border or when the ring around the footprint holds a 5 or
        // less, so a 6 beside a 4 becomes 4. Anything at 4 or below stays as it is. Asking for the
        // border first keeps the ring from reaching over the edge of the map.
        return least > 4 && (border || leastIn({first.x - 1, first.z - 1, width + 2, height + 2}) <= 5)
                   ? 4
                   : least;
    }

  private:
    int leastIn(const CellRect& cells) const {
        // 7 is the best grade, so the worst cell decides and a rectangle without cells would count
        // as free.
        int least = 7;
        eachCell(cells, grid.width, grid.height,
                 [&](std::size_t cell) { least = std::min(least, gradeOf(cell)); });
        return least;
    }

    int gradeOf(std::size_t cell) const {
        if (!grid.passable(cell)) return 0;
        const int bad = grid.badTerrain(cell);
        const bool road = grid.roadCells && (*grid.roadCells)[cell];
        // The bad terrain bit of value 2 beats a road, and a road beats the bit of value 1: road
        // with 1 gives 7, road with 2 gives 4, plain ground 6.
        const int ground = bad & 2 ? 4 : road ? 7 : bad & 1 ? 4 : 6;
        return std::min({ground, obstacleGrade(world.terrain, cell), bodyGrade(cell)});
    }

    // Looks through the whole roster instead of trusting the ground cells, which can name one body
    // at most.
    int bodyGrade(std::size_t index) const {
        const Cell cell{static_cast<std::int32_t>(index) % grid.width,
                        static_cast<std::int32_t>(index) / grid.width};
        const Unit* found = nullptr;
        for (const Unit& unit : world.roster.units) {
            const CellRect body = footprintOf(*unit.type, unit.x, unit.z);
            if (!isBody(unit) || !overlap(body, {cell.x, cell.z, 1, 1})) continue;
            // Letters run row by row from the north-west: in a yard 3 wide, one cell south and two
            // east is letter 1 * 3 + 2 = 5.
            const auto letter = static_cast<std::size_t>((cell.z - body.z) * body.width + cell.x - body.x);
            const std::string& yard = unit.type->yardMap;
            if (!yard.empty() && !yardStands(yard[letter], scriptOf(world, unit).yardOpen)) continue;
            // Where bodies overlap, the one named in groundCells wins wherever it stands in the
            // roster; if none of them is named there, the last one does.
            if (!found || found->id != world.movement.groundCells[index]) found = &unit;
        }
        if (!found) return 7;
        if (found->type->maxVelocity <= Fixed()) return 0;
        // A body that can move blocks only if it last moved before the plane's `countedBefore`
        // tick. The excluded unit never stands in its own way.
        return found->id != plane.excludedUnit && found->motion.bodyMovedTick < plane.countedBefore ? 0 : 7;
    }

    const World& world;
    const SearchGradePlane& plane;
    const NavGrid& grid;
};

// A rough little land with everything on it that searches go round.
struct Country : test::FlatWorld {
    static constexpr std::int32_t side = 48;

    explicit Country(bool withFeatures) : FlatWorld(2, side) {
        std::vector<std::uint8_t> heights(side * side);
        std::vector<std::uint16_t> codes(side * side, cell_code::empty);
        // Most heights lie between 50 and 58 and some reach 74, so with the sea at 52 there are
        // puddles as well as steep places.
        for (std::uint8_t& height : heights)
            height = static_cast<std::uint8_t>(50 + pick(pick(12) == 0 ? 25 : 9));
        for (std::uint16_t& code : codes)
            if (pick(6) == 0) code = pick(4) == 0 ? cell_code::blocker : cell_code::road;
        setTerrain(world.terrain, heights, side, side, 52, codes);

        const test::ScriptSource door{.scripts = {{"Create", {cob::Opcode::Return}}}, .pieces = {"base"}};
        for (const std::int32_t size : {1, 2, 3}) {
            // Footprints come out as 1 x 1, 2 x 1 and 3 x 2, and the slope limits as 20, 24 and
            // 28, so that each mover has limits of its own.
            UnitType& mover = type("mover" + std::to_string(size));
            mover.footprintX = size;
            mover.footprintZ = (size + 1) / 2;
            mover.maxSlope = mover.maxWaterSlope = 16 + 4 * size;
            UnitType& yard = scripted("yard" + std::to_string(size), door);
            yard.maxVelocity = Fixed();
            yard.footprintX = yard.footprintZ = size;
            // A yard needs one letter for each cell of its footprint, hence 1, 4 or 9 of them.
            yard.yardMap = std::string("oCyCoo.CC").substr(0, static_cast<std::size_t>(size * size));
        }
        type("flyer").canFly = true;
        buildNavClasses(world.terrain, types);
        if (withFeatures) plantFeatures();
        world.sight.exploredPlane.assign(side * side / 4, 0xFFFF);
    }

    void plantFeatures() {
        Terrain& terrain = world.terrain;
        // One kind that does not block, one that blocks and can be cleared, and one that blocks
        // for good.
        for (const int kind : {0, 1, 2}) {
            RetailMapFeatureType& made = terrain.mapFeatureTypes.emplace_back();
            made.blocking = kind > 0;
            made.clearable = kind == 1;
        }
        terrain.mapFeatureCells.assign(side * side, {});
        for (RetailMapFeatureCell& cell : terrain.mapFeatureCells)
            if (pick(20) == 0) cell.code = static_cast<std::uint16_t>(pick(3));
    }

    // Takes the remainder by hand because the standard fixes the numbers of mt19937 but not those
    // of its distributions; `n` must be above zero.
    std::int32_t pick(std::int32_t n) {
        return static_cast<std::int32_t>(random() % static_cast<std::uint32_t>(n));
    }
    // A cell is 16 units of 65536 raw steps each, which makes 1 << 20, so the result stays inside
    // the land.
    Fixed anywhere() { return Fixed::fromRaw(pick(side << 20)); }

    void changeSomething() {
        Unit* const unit = world.roster.units.empty()
                               ? nullptr
                               : &world.roster.units[static_cast<std::size_t>(
                                     pick(static_cast<std::int32_t>(world.roster.units.size())))];
        // Six of the nine numbers change a unit, and do nothing while the roster is empty.
        switch (pick(9)) {
            case 0:
                if (world.roster.units.size() > 60) return;
                units::spawn(world, &std::next(types.begin(), pick(7))->second, anywhere().toFloat(),
                             anywhere().toFloat(), 0.0f, 0, true);
                return;
            case 1:
                // The rectangle may start two cells outside the map, reach over its far border or
                // have no cells at all, so clipping is tried too.
                return blockCells(world, {pick(side) - 2, pick(side) - 2, pick(5), pick(5)}, pick(2) == 0);
            case 2:
                world.clock.tick += static_cast<std::uint32_t>(pick(20));
                return;
            default:
                if (unit) return change(*unit);
        }
    }

    void change(Unit& unit) {
        const bool carried = unit.carrierId != 0;
        switch (pick(8)) {
            case 0:  // boards something, or comes back from there
                groundRemove(world, unit);
                unit.carrierId = carried ? 0 : 1000;
                return groundStamp(world, unit);
            case 1:
                if (pick(4) != 0) return;
                unit.deathAge = 30000;
                // Compacting may move or drop units, so `unit` must not be touched after this.
                return units::compact(world);
            case 2:
                if (!scriptOf(world, unit)) return;
                scriptOf(world, unit).yardOpen ^= true;
                return yardChanged(world, unit);
            case 3:
                if (unit.type->canFly) unit.flightState = unit.flightState == flight_state::onGround ? 2 : 1;
                [[fallthrough]];
            default:
                if (carried || (unit.type->maxVelocity <= Fixed())) return;
                // The old place has to be cleared while the unit still has its old position;
                // moving first would leave its cells behind.
                groundUnstamp(world, unit);
                if (pick(3) == 0) unit.x = anywhere();
                unit.z = std::max(Fixed(), unit.z + Fixed::fromInt(pick(33) - 16));
                groundStamp(world, unit);
        }
    }

    // Switches between two states: a running search is released, otherwise the first body that
    // wins a draw of one in six starts one. `searching` remembers whom to release.
    void search() {
        if (world.terrain.activeSearchPlane >= 0) {
            WorldPathHost(world).release(searching);
            return;
        }
        for (const Unit& unit : world.roster.units)
            if (isBody(unit) && !unit.type->canFly && unit.type->maxVelocity > Fixed() && pick(6) == 0)
                return static_cast<void>(
                    WorldPathHost(world).prepare(searching = unit.id, Standing::GoRound));
    }

    std::mt19937 random{5};
    std::int32_t searching = 0;
};

TEST(SearchGrades, AlwaysShowWhatStandsThere) {
    for (const bool withFeatures : {false, true}) {
        Country country(withFeatures);
        World& world = country.world;
        std::size_t blocked = 0;
        for (int round = 0; round < 20000; ++round) {
            country.changeSomething();
            if (round % 7 == 0) country.search();
            // Changes pile up for 500 rounds before each comparison, which makes 40 comparisons
            // for each land. All planes are checked, whether or not a search is using them.
            if (round % 500 != 499) continue;
            for (const SearchGradePlane& plane : world.terrain.searchPlanes) {
                const PlainGrades plain(world, plane);
                for (Cell cell; cell.z < Country::side; ++cell.z) {
                    for (cell.x = 0; cell.x < Country::side; ++cell.x) {
                        const int grade = plane.grades[world.terrain.landNav.indexOf(cell)];
                        blocked += grade == 0;
                        // At two borders fresh planes and refreshed places differ, and both are right.
                        if (grade != plain.at(cell, 1) && grade != plain.at(cell, 0))
                            FAIL() << "round " << round << ": " << grade << " and not " << plain.at(cell, 1)
                                   << " at " << cell.x << ", " << cell.z << " for " << plane.type->name;
                    }
                }
            }
        }
        // One plane for each of the three movers. The count of blocked cells shows that the
        // comparison did not merely look at open land.
        EXPECT_EQ(world.terrain.searchPlanes.size(), 3U);
        EXPECT_GT(blocked, 1000U);
    }
}

// It stood there without holding a cell, because the door had been shut when it came.
TEST(SearchGrades, AreFreeWhereAFlyerHasLeftAnOpenYard) {
    test::FlatWorld flat;
    World& world = flat.world;
    const test::ScriptSource door{.scripts = {{"Create", {cob::Opcode::Return}}}, .pieces = {"base"}};
    UnitType& yard = flat.scripted("yard", door);
    yard.maxVelocity = Fixed();
    yard.yardMap = "C";
    flat.type("flyer").canFly = true;
    buildNavClasses(world.terrain, flat.types);
    flat.add(yard, 328, 328);
    flat.add(flat.type("flyer"), 328, 328);
    const std::int32_t searcher = flat.add(flat.type("tank"), 500, 500).id;
    // An open door no longer covers the cell, so what blocks it now is the flyer on the ground.
    // The 100 ticks below make sure that its last move is old enough to count.
    scriptOf(world, *world.unit(1)).yardOpen = true;
    yardChanged(world, *world.unit(1));
    world.clock.tick += 100;
    WorldPathHost(world).prepare(searcher, Standing::GoRound);
    const std::size_t cell = world.terrain.landNav.indexOf({20, 20});
    const SearchGradePlane& plane = world.terrain.searchPlanes.front();
    EXPECT_EQ(plane.grades[cell], 0);

    Unit& flyer = *world.unit(2);
    flyer.flightState = flight_state::airborne;
    groundUnstamp(world, flyer);
    groundStamp(world, flyer);
    // Plain ground without a road or a neighbour in the way is worth 6.
    EXPECT_EQ(plane.grades[cell], 6);
}

TEST(SearchGrades, KeepBodiesOffTheBorderOnceRefreshed) {
    test::FlatWorld flat(1, 8);
    buildNavClasses(flat.world.terrain, {{"tank", flat.type("tank")}});
    SearchGradePlane plane;
    plane.type = &flat.type("tank");
    buildSearchPlane(flat.world, plane);
    const auto row = [&](std::int32_t z) {
        std::string grades;
        for (std::int32_t x = 0; x < 8; ++x) grades += static_cast<char>('0' + plane.grades[z * 8 + x]);
        return grades;
    };
    // A fresh plane lets a body of one cell stand in the last row and column, with grade 4. After
    // the refresh these are 0 and the 4 moves one cell inwards, which are the two gaps that
    // PlainGrades::at knows.
    EXPECT_EQ(row(0) + " " + row(1) + " " + row(6) + " " + row(7), "44444444 46666664 46666664 44444444");
    refreshSearchRect(flat.world, plane, {0, 0, 8, 8});
    EXPECT_EQ(row(0) + " " + row(1) + " " + row(6) + " " + row(7), "44444440 46666640 44444440 00000000");
}

TEST(SearchGrades, AreTheSameForEveryNumberOfWorkers) {
    std::uint64_t expected = 0;
    for (const int workers : {0, 1, 3, 7}) {
        test::FlatWorld flat(1, 512);
        World& world = flat.world;
        world.runtime.wantedWorkers = workers;
        const UnitType& tank = flat.type("tank");
        // The same seed for each number of workers gives the same blocked cells, without which the
        // checksums could not be compared.
        std::mt19937 random(1);
        for (std::uint8_t& cell : world.terrain.blockOverlay) cell = random() % 50 == 0;
        SearchGradePlane& plane = world.terrain.searchPlanes.emplace_back();
        plane.type = &tank;
        buildSearchPlane(world, plane);
        if (workers == 0) expected = plane.checksum;
        EXPECT_EQ(plane.checksum, expected) << workers;

        blockCells(world, {200, 200, 30, 30}, true);
        EXPECT_NE(plane.checksum, expected);
        blockCells(world, {200, 200, 30, 30}, false);
        // Some of the random blocked cells lie in this rectangle, so the result is held against a
        // fresh plane and not against `expected`. It is far from the borders, where fresh and
        // refreshed planes differ.
        const std::uint64_t cleared = plane.checksum;
        buildSearchPlane(world, plane);
        EXPECT_EQ(plane.checksum, cleared) << "changes add up to what a fresh plane has";
    }
}

}  // namespace
}  // namespace vh::sim
