#include "sim/planes/bodies.h"

#include "sim/core/require.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/search_grades.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <tuple>
#include <utility>

namespace vh::sim {

namespace {

using namespace stamp_flag;

CellRect stampedCells(const Unit& unit) {
    const UnitMotion& stamp = unit.motion;
    return {stamp.stampX, stamp.stampZ, stamp.stampW, stamp.stampH};
}

bool mayHold(const Unit* unit) { return unit && unit->alive() && unit->carrierId == 0; }
bool aloft(const Unit& unit) { return unit.type->canFly && unit.flightState != flight_state::onGround; }
bool isStructure(const Unit& unit) { return unit.type->maxVelocity <= Fixed(); }

void listLoose(World& world, const Unit& unit, bool loose) {
    world.movement.looseBodies.list({unit.id, stampedCells(unit)}, loose);
}

void claimCells(World& world, Unit& unit) {
    std::uint8_t& flags = unit.motion.stampFlags;
    if (aloft(unit)) return listLoose(world, unit, false);
    if ((flags & placeBits) == offPlane) return listLoose(world, unit, true);

    const CellRect body = stampedCells(unit);
    bool loose = false;
    for (std::int32_t z = body.z; z < body.z + body.height; ++z) {
        for (std::int32_t x = body.x; x < body.x + body.width; ++x) {
            std::int32_t& holder = world.movement.groundCells[world.terrain.landNav.indexOf({x, z})];
            if (!standsOn(world, unit, {x, z})) {
                if (holder == unit.id) holder = 0;
                continue;
            }
            Unit* const other = world.unit(holder);
            if (!mayHold(other)) {
                holder = unit.id;
                continue;
            }
            // So does a cell that it holds already. That costs a needless second try and nothing else.
            other->motion.stampFlags |= overlapped;
            flags |= lost;
            loose |= other != &unit;
        }
    }
    listLoose(world, unit, loose);
}

void claimAgain(World& world, Unit& unit) {
    unit.motion.stampFlags &= static_cast<std::uint8_t>(~lost);
    claimCells(world, unit);
}

// Block by block, and within a block those first who came last.
void handOn(World& world, const CellRect& freed) {
    std::vector<Unit*> waiting;
    for (const std::int32_t id : world.movement.looseBodies.on(freed)) waiting.push_back(world.unit(id));
    require(std::ranges::count(waiting, nullptr) == 0, "a unit that is gone waits for a cell of the ground");
    std::sort(waiting.begin(), waiting.end(), [](const Unit* a, const Unit* b) {
        const UnitMotion &one = a->motion, &other = b->motion;
        return std::tie(one.stampBlockX, one.stampBlockZ, other.stampSerial) <
               std::tie(other.stampBlockX, other.stampBlockZ, one.stampSerial);
    });
    for (Unit* const unit : waiting) claimAgain(world, *unit);
}

}  // namespace

void groundStamp(World& world, Unit& unit) {
    const Terrain& terrain = world.terrain;
    Movement& movement = world.movement;
    if (movement.groundCells.size() != terrain.heights.size())
        movement.groundCells.assign(terrain.heights.size(), 0);
    if (!unit.type || !mayHold(&unit)) return;

    UnitMotion& stamp = unit.motion;
    const CellRect body = footprintOf(unit);
    stamp.stampX = static_cast<std::int16_t>(body.x);
    stamp.stampZ = static_cast<std::int16_t>(body.z);
    stamp.stampW = static_cast<std::uint8_t>(body.width);
    stamp.stampH = static_cast<std::uint8_t>(body.height);
    stamp.bodyMovedTick = world.clock.tick;

    // The last row and column of the map can be stood on, but not held.
    const bool on = body.x >= 0 && body.z >= 0 && body.x + body.width < terrain.mapWidth &&
                    body.z + body.height < terrain.mapHeight;
    const std::uint8_t place = on ? onPlane : offPlane;
    const std::pair block{static_cast<std::int16_t>(unit.x.raw() >> 23),
                          static_cast<std::int16_t>(unit.z.raw() >> 23)};
    if ((stamp.stampFlags & placeBits) != place ||
        (on && block != std::pair{stamp.stampBlockX, stamp.stampBlockZ}))
        stamp.stampSerial = ++movement.stampCounter;
    if (on) std::tie(stamp.stampBlockX, stamp.stampBlockZ) = block;
    stamp.stampFlags = static_cast<std::uint8_t>((stamp.stampFlags & ~placeBits) | place);
    claimCells(world, unit);

    // Searches do not see a mobile body before it has stood for a while, but it may hide one that has.
    if (!aloft(unit) && (isStructure(unit) || SearchBodyRect(world, body, unit.id).anyLoose()))
        refreshSearchPlanes(world, body);
}

void groundUnstamp(World& world, Unit& unit) {
    UnitMotion& stamp = unit.motion;
    if ((stamp.stampFlags & placeBits) == 0) return;
    const CellRect body = stampedCells(unit);
    // One that takes off stood here until now, also where a yard that opened has left it cells that nobody
    // holds.
    const auto isItself = [&](std::int32_t id) { return id == unit.id; };
    bool stood = !aloft(unit) || world.movement.looseBodies.anyOn(body, isItself);
    eachCell(body, world.terrain.mapWidth, world.terrain.mapHeight, [&](std::size_t cell) {
        std::int32_t& holder = world.movement.groundCells[cell];
        if (holder != unit.id) return;
        holder = 0;
        stood = true;
    });
    listLoose(world, unit, false);
    const bool contended = (stamp.stampFlags & overlapped) != 0;
    stamp.stampFlags &= placeBits;
    if (contended) handOn(world, body);

    const std::uint32_t stoodSince = std::exchange(stamp.bodyMovedTick, world.clock.tick);
    if (!stood) return;
    const bool changesAll = isStructure(unit) || contended || SearchBodyRect(world, body, unit.id).anyLoose();
    refreshSearchPlanes(world, body, changesAll ? 0 : stoodSince + 1);
}

void groundRemove(World& world, Unit& unit) {
    groundUnstamp(world, unit);
    unit.motion.stampFlags &= static_cast<std::uint8_t>(~placeBits);
}

void yardChanged(World& world, Unit& structure) {
    if ((structure.motion.stampFlags & placeBits) == 0) return;
    claimAgain(world, structure);
    refreshSearchPlanes(world, stampedCells(structure));
}

bool standsOn(const World& world, const Unit& unit, Cell cell) {
    const CellRect body = stampedCells(unit);
    if (!overlap(body, {cell.x, cell.z, 1, 1})) return false;
    const std::string& yard = unit.type->yardMap;
    if (yard.empty() || !isStructure(unit)) return true;
    const auto letter = static_cast<std::size_t>((cell.z - body.z) * body.width + cell.x - body.x);
    return yardStands(yard[letter], scriptOf(world, unit).yardOpen);
}

bool isBody(const Unit& unit) { return unit.type && mayHold(&unit) && !aloft(unit); }

SearchBodyRect::SearchBodyRect(const World& w, const CellRect& cells, std::int32_t unit)
    : world(w),
      holders(w.movement.groundCells.data()),
      width(holders ? w.terrain.mapWidth : 0),
      height(holders ? w.terrain.mapHeight : 0),
      except(unit),
      loose(w.movement.looseBodies.anyOn(
          cells, [&](std::int32_t id) { return id != unit && isBody(*w.unit(id)); })) {}

const Unit* SearchBodyRect::find(Cell cell, std::int32_t holder) const {
    const Unit* const first = holder != except ? world.unit(holder) : nullptr;
    if (first && isBody(*first)) return first;
    if (!loose) return nullptr;
    for (const LooseBody& latest : std::views::reverse(world.movement.looseBodies.around(cell))) {
        if (latest.id == except || !overlap(latest.cells, {cell.x, cell.z, 1, 1})) continue;
        if (const Unit& body = *world.unit(latest.id); isBody(body) && standsOn(world, body, cell))
            return &body;
    }
    return nullptr;
}

namespace {

// Both drive the same way, the other at least as fast and near the top speed of this one.
bool drivesAhead(const Unit& unit, const Unit& other) {
    if (other.speed <= Fixed() || other.speed < unit.speed) return false;
    const std::int32_t apart =
        static_cast<std::int16_t>(other.heading) - static_cast<std::int16_t>(unit.heading);
    if (std::abs(apart) > 0x4000) return false;
    return other.speed.raw() >= (topSpeedHere(unit) * 3) >> 2;
}

}  // namespace

bool nobodyOn(const World& world, const CellRect& cells, std::int32_t except) {
    const SearchBodyRect bodies(world, cells, except);
    for (Cell cell{0, cells.z}; cell.z < cells.z + cells.height; ++cell.z)
        for (cell.x = cells.x; cell.x < cells.x + cells.width; ++cell.x)
            if (bodies.at(cell)) return false;
    return true;
}

namespace {

int score(const World& world, const Unit& unit, Cell first, const SearchBodyRect* bodies) {
    if (aloft(unit)) return 7;
    const Terrain& terrain = world.terrain;
    const NavGrid& grid = navFor(terrain, unit.type);
    const CellRect body{first.x, first.z, unit.type->footprintX, unit.type->footprintZ};
    if (body.x < 0 || body.z < 0 || body.x + body.width >= grid.width || body.z + body.height >= grid.height)
        return -1;

    int ground = 7;
    const Unit* inTheWay = nullptr;
    for (std::int32_t z = body.z; z < body.z + body.height; ++z) {
        for (std::int32_t x = body.x; x < body.x + body.width; ++x) {
            const std::size_t cell = grid.indexOf({x, z});
            if (!grid.passable(cell) || obstacleGrade(terrain, cell) != 7) return -1;
            const bool road = grid.roadCells && (*grid.roadCells)[cell];
            ground = std::min(ground, grid.badTerrain(cell) ? 4 : road ? 7 : 6);

            const Unit* const other = bodies ? bodies->at({x, z}) : nullptr;
            if (!other || other == &unit || (inTheWay && inTheWay->id <= other->id)) continue;
            if (isStructure(*other) || !drivesAhead(unit, *other)) inTheWay = other;
        }
    }
    if (!inTheWay) return ground;
    return isStructure(*inTheWay) ? 0 : 2;
}

}  // namespace

int cellScore(const World& world, const Unit& unit, Cell first, const SearchBodyRect& bodies) {
    return score(world, unit, first, &bodies);
}

int groundScore(const World& world, const Unit& unit, Cell first) {
    return score(world, unit, first, nullptr);
}

}  // namespace vh::sim
