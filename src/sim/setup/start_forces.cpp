#include "sim/setup/start_forces.h"

#include "base/detmath.h"
#include "data/archives/sides.h"
#include "sim/economy/stores.h"
#include "sim/orders/paths.h"
#include "sim/planes/nav_classes.h"
#include "sim/scenario/program.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <stdexcept>

namespace vh::sim {
namespace {

constexpr int armyStages = 30;  // one a tick, so that a large army does not hold up the first
constexpr float armySpacing = 24, waveSpacing = 40;

std::int32_t squareOf(const UnitType& type) {
    return std::clamp(std::max(type.footprintX, type.footprintZ), 1, 15);
}

// The cell that the middle of a square of this size covers.
std::int32_t middleCell(float at, std::int32_t size) {
    return firstCell(Fixed::fromFloat(at), size) + size / 2;
}

// Around the middle cell, so a body of an even size takes one more than it covers.
std::int32_t sideTaken(std::int32_t size) { return size | 1; }

// The ground that starting units have taken, and the search for a place that is left.
class StartGround {
  public:
    explicit StartGround(const World& w)
        : world(w),
          width(std::max(w.terrain.mapWidth, 1)),
          height(std::max(w.terrain.mapHeight, 1)),
          taken(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) {}

    // Keeps the place if the unit fits there.
    bool claimAt(const UnitType& type, const MapPoint& at) {
        const std::int32_t size = squareOf(type);
        const Cell middle{middleCell(at.first, size), middleCell(at.second, size)};
        const NavGrid& grid = navFor(world.terrain, &type);
        if (grid.empty() || !grid.fits(middle, size) || !isFree(middle, size)) return false;
        take(middle, size);
        return true;
    }

    // The nearest place where the unit can stand; false when the map is full.
    bool findFree(const UnitType& type, MapPoint& at) {
        const NavGrid& grid = navFor(world.terrain, &type);
        if (grid.empty() && !type.canFly) return true;
        const std::int32_t size = squareOf(type);
        const Cell from{middleCell(at.first, size), middleCell(at.second, size)};
        const auto accept = [&](Cell cell) {
            if (!isFree(cell, size)) return false;
            if (!type.canFly && (!grid.fits(cell, size) || !standsOn(type, grid, cell, size))) return false;
            take(cell, size);
            const auto centre = [&](std::int32_t c) {
                return static_cast<float>(std::clamp(cellSize * c + (size % 2 != 0 ? 8 : 0), -32768, 32768));
            };
            at = {centre(cell.x), centre(cell.z)};
            return true;
        };
        // What was refused once stays refused, so there is no need to look again at what a search from nearby
        // has seen. In a large army that is nearly everything.
        std::vector<Search>& earlier = searches[type.index];
        std::int32_t ring = 0;
        for (const Search& search : earlier)
            ring = std::max(ring, search.rings - std::max(std::abs(search.from.x - from.x),
                                                          std::abs(search.from.z - from.z)));
        constexpr std::int32_t widestRing = 96;
        for (; ring <= widestRing; ++ring)
            for (std::int32_t z = from.z - ring; z <= from.z + ring; ++z) {
                const bool edge = z == from.z - ring || z == from.z + ring;
                for (std::int32_t x = from.x - ring; x <= from.x + ring; x += edge ? 1 : 2 * ring)
                    if (accept({x, z})) {
                        earlier.push_back({from, ring});
                        return true;
                    }
            }
        earlier.push_back({from, ring});
        // Nothing near: any place at all. This search never goes back either.
        std::size_t& next = cursors[{size, &grid}];
        for (; next < taken.size(); ++next)
            if (accept({static_cast<std::int32_t>(next % static_cast<std::size_t>(width)),
                        static_cast<std::int32_t>(next / static_cast<std::size_t>(width))}))
                return true;
        return false;
    }

    // Keeps the list of searches short where the next ones begin elsewhere.
    void moveOn() { searches.clear(); }

  private:
    struct Search {
        Cell from;
        std::int32_t rings;  // of cells around it without a place
    };

    static CellRect groundOf(Cell middle, std::int32_t size) {
        const std::int32_t side = sideTaken(size);
        return {middle.x - side / 2, middle.z - side / 2, side, side};
    }

    bool isFree(Cell middle, std::int32_t size) const {
        // Most places are refused because somebody stands right there.
        if (middle.x < 0 || middle.z < 0 || middle.x >= width || middle.z >= height || taken[indexOf(middle)])
            return false;
        const CellRect cells = groundOf(middle, size);
        if (cells.x < 0 || cells.z < 0 || cells.x + cells.width > width || cells.z + cells.height > height)
            return false;
        bool free = true;
        eachCell(cells, width, height, [&](std::size_t cell) { free = free && !taken[cell]; });
        return free;
    }

    void take(Cell middle, std::int32_t size) {
        eachCell(groundOf(middle, size), width, height, [&](std::size_t cell) { taken[cell] = 1; });
    }

    std::size_t indexOf(Cell cell) const {
        return static_cast<std::size_t>(cell.z) * static_cast<std::size_t>(width) +
               static_cast<std::size_t>(cell.x);
    }

    bool standsOn(const UnitType& type, const NavGrid& grid, Cell cell, std::int32_t size) const {
        const Terrain& terrain = world.terrain;
        if (cell.x + size > grid.width || cell.z + size > grid.height) return false;
        bool good = true;
        eachCell({cell.x, cell.z, size, size}, grid.width, grid.height, [&](std::size_t at) {
            const std::int32_t slope = terrain.slopePlane[at], depth = terrain.depthPlane[at];
            const bool land =
                type.moveKind != MoveKind::Ground ||
                (slope <= type.maxSlope && (type.maxWaterDepth <= 0 || depth <= type.maxWaterDepth));
            const bool water =
                type.moveKind != MoveKind::Naval || type.minWaterDepth <= 0 || depth >= type.minWaterDepth;
            good = good && grid.passable(at) && !grid.blocked(at) && land && water;
        });
        return good;
    }

    const World& world;
    std::int32_t width, height;
    std::vector<std::uint8_t> taken;
    std::map<std::uint16_t, std::vector<Search>> searches;  // by type
    std::map<std::pair<std::int32_t, const NavGrid*>, std::size_t> cursors;
};

void shuffle(std::vector<MapPoint>& spots, std::uint32_t seed) {
    std::uint32_t state = seed != 0 ? seed : 0x56484B53;  // "VHKS"
    for (std::size_t i = spots.size() - 1; i > 0; --i) {
        state = state * 1103515245 + 12345;
        std::swap(spots[i], spots[(state >> 16) % (i + 1)]);
    }
}

MapPoint onCircle(const MapPoint& centre, float radius, float share) {
    constexpr float fullTurn = 6.2831855f;
    const float angle = share * fullTurn;
    return {centre.first + detmath::cos(angle) * radius, centre.second + detmath::sin(angle) * radius};
}

// The types an army is made of, and how many of them a map has room for.
class Armies {
  public:
    Armies(World& w, const TypeRegistry& r, const MatchConfig& c, StartGround& g, int seats)
        : world(w), registry(r), config(c), ground(g), activeSeats(std::max(seats, 1)) {
        if (config.startingArmy && !config.startingArmyAtOnce) {
            arrivals.resize(armyStages);
            for (int i = 0; i < armyStages; ++i) arrivals[static_cast<std::size_t>(i)].tick = i + 1;
        }
        if (config.benchmarkLevel > 0) {
            constexpr std::int32_t highest = 6;
            const std::int32_t count = 60 << (std::min(config.benchmarkLevel, highest) - 1);
            for (std::int32_t i = 1; i <= count; ++i) waves.push_back({1800 * i / count, {}});
        }
    }

    void addStartingArmy(const UnitType& commander, const MapPoint& home, int owner) {
        const std::vector<const UnitType*> types = fighters(commander);
        if (types.empty()) return;
        const int most = config.unitCap > 0 ? config.unitCap * 95 / 100 : 950;
        const int count = std::min(std::max(budget(types) / activeSeats, 1), most);
        // All seats get as many, and then begin to build.
        const auto total = static_cast<std::size_t>(activeSeats) * static_cast<std::size_t>(count + 1);
        world.roster.units.reserve(total + total / 4);
        deploy(types, count, armySpacing, home, {0, armySpacing},
               [&](int unit, const UnitType* type, const MapPoint& at) {
                   if (config.startingArmyAtOnce) {
                       units::spawn(world, type, at.first, at.second, 0.0f, owner, true);
                   } else {
                       const std::int64_t stage = std::int64_t{unit} * armyStages / count;
                       arrivals[static_cast<std::size_t>(stage)].entries.push_back(
                           {type, at.first, at.second, owner});
                   }
               });
    }

    void addWaves(const UnitType& commander, const MapPoint& home, int owner) {
        const std::vector<const UnitType*> types = fighters(commander);
        if (types.empty()) return;
        const int seats = std::max(static_cast<int>(config.slots.size()), 1);
        const int count = std::clamp(budget(types) / seats, 1, static_cast<int>(waves.size()));
        deploy(
            types, count, waveSpacing, home, {0, -halfWidth(count, waveSpacing)},
            [&](int unit, const UnitType* type, const MapPoint& at) {
                waves[static_cast<std::size_t>(unit)].entries.push_back({type, at.first, at.second, owner});
            });
    }

    void handOver() {
        world.scripts.arrivalStages = std::move(arrivals);
        world.scripts.benchRunning = !waves.empty();
        world.scripts.benchWaves = std::move(waves);
    }

  private:
    std::vector<const UnitType*> fighters(const UnitType& commander) const {
        std::vector<const UnitType*> types = registry.combatUnits(commander.side);
        std::erase_if(types, [](const UnitType* type) { return type->moveKind == MoveKind::Naval; });
        return types;
    }

    // Counted once, for the types of the first seat, so that all seats get equally many.
    int budget(const std::vector<const UnitType*>& types) {
        if (!room) {
            const NavGrid& grid = navFor(world.terrain, types.front());
            const std::size_t cells =
                static_cast<std::size_t>(grid.width) * static_cast<std::size_t>(grid.height);
            std::int64_t standable = 0;
            for (std::size_t i = 0; i < cells; ++i) standable += grid.passable(i) && !grid.blocked(i);
            std::int64_t taken = 0;
            for (const UnitType* type : types) {
                const std::int32_t side = sideTaken(squareOf(*type));
                taken += side * side;
            }
            const std::int64_t each = taken / static_cast<std::int64_t>(types.size());
            room = static_cast<int>(standable / each * 95 / 100);
        }
        return *room;
    }

    static int sideOf(int count) {
        int side = 1;
        while (side * side < count) ++side;
        return side;
    }
    static float halfWidth(int count, float spacing) {
        return static_cast<float>(sideOf(count)) * spacing * 0.5f;
    }

    // Types take turns over a square of places before or around the seat's home. The planes wait together at
    // its far end: whoever stood among them could not get away.
    template <class Place>
    void deploy(const std::vector<const UnitType*>& types, int count, float spacing, const MapPoint& home,
                const MapPoint& shift, Place&& place) {
        const int side = sideOf(count);
        const float half = halfWidth(count, spacing);
        ground.moveOn();
        const auto typeOf = [&](std::size_t unit) { return types[unit % types.size()]; };
        std::vector<std::optional<MapPoint>> places(static_cast<std::size_t>(count));
        int spot = 0;
        for (const bool planes : {false, true})
            for (std::size_t unit = 0; unit < places.size(); ++unit) {
                if (typeOf(unit)->canFly != planes) continue;
                MapPoint at{static_cast<float>(spot % side) * spacing + (home.first - half + shift.first),
                            static_cast<float>(spot / side) * spacing + (home.second + shift.second)};
                if (!ground.findFree(*typeOf(unit), at)) break;  // the map is full
                places[unit] = at;
                ++spot;
            }
        for (std::size_t unit = 0; unit < places.size(); ++unit)
            if (places[unit]) place(static_cast<int>(unit), typeOf(unit), *places[unit]);
    }

    World& world;
    const TypeRegistry& registry;
    const MatchConfig& config;
    StartGround& ground;
    int activeSeats;
    std::optional<int> room;
    std::vector<BenchStage> arrivals, waves;
};

}  // namespace

std::vector<MapPoint> placeStartForces(World& world, const TypeRegistry& registry, const MatchConfig& config,
                                       std::vector<MapPoint> spots, std::vector<MapPoint>* spotsOut) {
    const std::size_t mapSpots = spots.size();
    const auto seats = static_cast<std::size_t>(std::ranges::count(config.slots, true, &MatchSlot::active));
    const MapPoint centre{static_cast<float>(world.terrain.mapWidth / 2 * cellSize),
                          static_cast<float>(world.terrain.mapHeight / 2 * cellSize)};
    StartMode mode = config.startMode;
    if (config.benchmarkLevel != 0) {
        spots.clear();
        const float radius = std::min(centre.first, centre.second) * 0.62f;
        for (std::size_t i = 0; i < seats; ++i)
            spots.push_back(onCircle(centre, radius, static_cast<float>(i) / static_cast<float>(seats)));
        if (mode == StartMode::BySlot) mode = StartMode::Fixed;
    }
    if (mode == StartMode::Random && spots.size() >= 2) shuffle(spots, config.seed);
    constexpr float circle = 300;
    while (spots.size() < seats)
        spots.push_back(
            onCircle(centre, circle, static_cast<float>(spots.size()) / static_cast<float>(seats)));
    if (spotsOut) *spotsOut = spots;

    // Commanders first, all of them: an army must not stand where another seat's commander belongs.
    const std::vector<int> spotOf = startSpotsFor(config.slots, mapSpots, mode);
    const auto commanderOf = [&](const MatchSlot& slot) {
        const UnitType* const type = registry.find(sides::commander(slot.side));
        if (!type) throw std::runtime_error("side " + sides::at(slot.side).name + " has no commander");
        return type;
    };
    StartGround ground(world);
    std::vector<MapPoint> homes(config.slots.size());
    for (std::size_t i = 0; i < config.slots.size(); ++i) {
        if (!config.slots[i].active) continue;
        homes[i] = spots[static_cast<std::size_t>(spotOf[i])];
        const UnitType* const type = commanderOf(config.slots[i]);
        if (!type->canFly && !ground.claimAt(*type, homes[i])) ground.findFree(*type, homes[i]);
    }

    std::vector<MapPoint> result;
    Armies armies(world, registry, config, ground, static_cast<int>(seats));
    for (std::size_t i = 0; i < config.slots.size(); ++i) {
        if (!config.slots[i].active) continue;
        const int owner = static_cast<int>(i);
        result.push_back(homes[i]);
        setStartResources(world, owner, config.startEnergy, config.startMetal);
        const UnitType* const type = commanderOf(config.slots[i]);
        units::spawn(world, type, homes[i].first, homes[i].second, 0.0f, owner, true);
        if (config.startingArmy) armies.addStartingArmy(*type, homes[i], owner);
        if (config.benchmarkLevel != 0) armies.addWaves(*type, homes[i], owner);
    }
    armies.handOver();
    return result;
}

std::optional<MapPoint> centreOfUnits(const World& world, int player) {
    double x = 0, z = 0, count = 0;
    for (const Unit& unit : world.roster.units) {
        if (unit.owner != player || !unit.alive()) continue;
        x += unit.x.toDouble();
        z += unit.z.toDouble();
        ++count;
    }
    if (count == 0) return {};
    return MapPoint{static_cast<float>(x / count), static_cast<float>(z / count)};
}

void prebuildReachability(World& world, const TypeRegistry& registry) {
    std::set<const UnitType*> seen;
    std::vector<const UnitType*> types, left;
    const auto add = [&](const UnitType* type) {
        if (!type || !seen.insert(type).second) return;
        types.push_back(type);
        left.push_back(type);
    };
    for (const Unit& unit : world.roster.units)
        if (unit.alive()) add(unit.type);
    if (world.scripts.scenario) {
        // Its rules may create what nobody can build.
        const ScenarioProgram& program = *world.scripts.scenario->program;
        for (std::size_t player = 0; player < program.own.size(); ++player)
            for (std::size_t group = 0; group < program.groupCount(player); ++group)
                for (const scenario::Action& action : program.group(player, group).actions)
                    if (action.code == crt::ActionCode::CreateUnit) add(action.type);
    }
    while (!left.empty()) {
        const UnitType* const maker = left.back();
        left.pop_back();
        for (const std::string& name : registry.buildable(maker->name)) add(registry.find(name));
    }
    // An army that arrives in stages has all fighters of its side, also those that nobody can build.
    for (const auto* stages : {&world.scripts.arrivalStages, &world.scripts.benchWaves})
        for (const BenchStage& stage : *stages)
            for (const BenchStage::Entry& entry : stage.entries) add(entry.type);
    prebuildComponents(world.terrain, types);
    paths::prebuildGrades(world, types);
}

}  // namespace vh::sim
