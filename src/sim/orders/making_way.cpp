#include "sim/orders/making_way.h"

#include "sim/core/trig.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/stances.h"
#include "sim/planes/bodies.h"
#include "sim/planes/build_site.h"
#include "sim/planes/footprint.h"
#include "sim/planes/ground_speed.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/surface_height.h"
#include "sim/search/path_goal.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace vh::sim {
namespace {

constexpr int roughGrade = 4;            // Lower grades are closed.
constexpr std::uint32_t flowTicks = 60;  // A queue in which nobody has moved for so long does not get on.
constexpr std::uint32_t lineTicks = 300;
constexpr std::uint32_t patienceTicks = 1200;

Cell cellOf(const CellRect& body) { return {body.x, body.z}; }
std::int32_t cellsBetween(Cell a, Cell b) { return std::max(std::abs(a.x - b.x), std::abs(a.z - b.z)); }

// Calls visit(body) for those who stand on the cells, but for one of them.
template <class Visit>
void eachBody(const World& world, const CellRect& cells, std::int32_t except, Visit&& visit) {
    const SearchBodyRect bodies(world, cells, except);
    const Unit* last = nullptr;
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x)
            if (const Unit* const body = bodies.at({x, z}); body && body != last) visit(*(last = body));
}

// The cells that the unit would hold a cell further on.
CellRect cellsAhead(const Unit& unit) {
    const auto heading = static_cast<Bam>(unit.heading);
    const auto along = [](std::int32_t part) { return Fixed::fromRaw(part * (cellSize << 3)); };  // 8192ths
    return footprintOf(*unit.type, unit.x + along(sinTable(heading)), unit.z + along(cosTable(heading)));
}

// Allies share a road as one army does.
bool isDriving(const World& world, const Unit& unit, int player) {
    return world.allied(unit.owner, player) && !unit.orders.empty() && !isStructure(*unit.type);
}
bool wereSentTogether(const Unit& unit, const Unit& passer) {
    return unit.owner == passer.owner && unit.standing.sentTick == currentOf(passer).issueTick;
}
// Who holds his position, guards or works stands there on purpose. Only for those who were sent with him does
// he make room: a crowd would else shut the last of its own out.
bool isIdle(const World& world, const Unit& unit, const Unit& passer) {
    return unit.orders.empty() && (wereSentTogether(unit, passer) || !holdsPosition(unit)) &&
           world.allied(unit.owner, passer.owner) && yieldsToSite(unit, unit.owner);
}

// How long somebody who gets on may need to his next cell. Uphill and in water that is more than usual.
std::uint32_t patienceWith(const World& world, const Unit& unit, std::uint32_t usual) {
    return isStructure(*unit.type) ? usual : std::max(usual, 2 * ticksPerCell(world, unit));
}

// A guard who stands about his ward. Put aside, he finds back there by himself.
bool standsGuard(const Unit& body) {
    return !body.orders.empty() && currentOf(body).guard && body.motion.engaged;
}

// Whether the body will stay about there. The guards of one who is still on his way go with him.
bool hasSettled(const World& world, const Unit& body) {
    if (body.orders.empty()) return true;
    const Order& order = currentOf(body);
    const bool stands = order.guard && world.clock.tick >= body.motion.bodyMovedTick + settleTicks;
    const Unit* const ward = stands ? world.unit(order.targetId) : nullptr;
    return ward && ward->orders.empty();
}

// A crowd that was sent to a point fills the ground round it, so whoever comes last has arrived at its edge.
bool isCrowded(const World& world, const Unit& unit, Cell goal) {
    constexpr std::int32_t widest = 40, beside = 4;  // Cells; the first has room for a thousand tanks.
    const Cell here = cellOf(footprintOf(unit));
    const std::int32_t away = cellsBetween(here, goal);
    if (away > widest) return false;
    const Unit* const there = SearchBodyRect(world, {goal.x, goal.z, 1, 1}, unit.id).at(goal);
    if (away <= beside && there && hasSettled(world, *there)) return true;
    const NavGrid& grid = navFor(world.terrain, unit.type);
    const CellRect around{goal.x - away, goal.z - away, 2 * away + 1, 2 * away + 1};
    const SearchBodyRect bodies(world, around, unit.id);
    // Looks at one cell of each block. Its place in the block wanders, because armies stand in rows.
    const auto isTaken = [&](std::int32_t part, std::int32_t block) {
        std::int32_t open = 0, taken = 0;
        for (std::int32_t row = 0; row * block < around.height; ++row)
            for (std::int32_t column = 0; column * block < around.width; ++column) {
                const Cell cell{around.x + column * block + row % block,
                                around.z + row * block + column % block};
                if (!grid.open(cell)) continue;
                ++open;
                const Unit* const body = bodies.at(cell);
                taken += body && hasSettled(world, *body);
            }
        return part * taken >= open;
    };
    // A thousand units ask when they are sent to a place close by, and hardly anybody stands there yet.
    return isTaken(6, 1 + away / 8) && isTaken(3, 1);
}

// The unit's footprints on the next stretch of its way.
std::vector<CellRect> wayAhead(const Unit& unit, std::size_t steps = 16) {
    std::vector<CellRect> way{footprintOf(unit)};
    std::int64_t x = unit.x.raw(), z = unit.z.raw();
    for (std::size_t leg = 0; leg <= currentIndex(unit) && way.size() < steps;) {
        const std::int64_t dx = unit.orders[leg].x.raw() - x, dz = unit.orders[leg].z.raw() - z;
        const auto left = static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(dx * dx + dz * dz)));
        constexpr std::int64_t step = std::int64_t{cellSize} << 16;
        const bool atCorner = left <= step;  // Not before it: a short cut may lead over closed ground.
        x += atCorner ? dx : dx * step / left;
        z += atCorner ? dz : dz * step / left;
        leg += atCorner;
        way.push_back(footprintOf(*unit.type, Fixed::fromRaw(saturate32(x)), Fixed::fromRaw(saturate32(z))));
    }
    return way;
}

// How far units are put when others want to pass, in cells. Large bodies get round each other in more room,
// but for the largest each further cell costs too much.
std::int32_t passingRoom(const UnitType& type) {
    return std::clamp(2 * std::max(type.footprintX, type.footprintZ), 6, 8);
}

// Returns the nearest place off the taken ground for the unit. It drives there itself, over free ground; when
// it changes places with the lifted ones it also gets past all other friends, for a full pass has no free
// ground.
std::optional<Cell> placeOff(const World& world, const Unit& unit, std::span<const CellRect> taken,
                             std::span<const std::int32_t> lifted = {}) {
    // In a crowd without free ground a search goes to its border, for each of the hundreds who want to pass.
    const std::int32_t reach = lifted.empty() ? 16 : passingRoom(*unit.type), side = 2 * reach + 1;
    constexpr std::array<Cell, 4> neighbours{Cell{1, 0}, Cell{0, 1}, Cell{-1, 0}, Cell{0, -1}};
    const CellRect body = footprintOf(unit);
    const auto at = [&](Cell by) { return CellRect{body.x + by.x, body.z + by.z, body.width, body.height}; };
    const SearchBodyRect bodies(
        world, {body.x - reach, body.z - reach, side + body.width, side + body.height}, unit.id);

    std::vector<bool> seen(static_cast<std::size_t>(side * side));
    const auto isFresh = [&](Cell by) {
        if (std::abs(by.x) > reach || std::abs(by.z) > reach) return false;
        const auto slot = static_cast<std::size_t>((by.z + reach) * side + by.x + reach);
        const bool fresh = !seen[slot];
        seen[slot] = true;
        return fresh;
    };
    enum class Ground { Closed, Taken, Free };
    const auto groundAt = [&](const CellRect& cells) {
        if (groundScore(world, unit, cellOf(cells)) < roughGrade) return Ground::Closed;
        Ground ground = Ground::Free;
        for (Cell cell{0, cells.z}; cell.z < cells.z + cells.height; ++cell.z)
            for (cell.x = cells.x; cell.x < cells.x + cells.width; ++cell.x) {
                const Unit* const other = bodies.at(cell);
                if (!other || std::ranges::find(lifted, other->id) != lifted.end()) continue;
                if (lifted.empty() || isStructure(*other->type) || !world.allied(other->owner, unit.owner))
                    return Ground::Closed;
                ground = Ground::Taken;
            }
        return ground;
    };
    struct Place {
        Cell by;
        Ground ground;
    };
    std::vector<Place> open{{{}, Ground::Free}};
    isFresh({});
    for (std::size_t next = 0; next < open.size(); ++next) {
        const auto [here, ground] = open[next];
        if (ground == Ground::Free &&
            std::ranges::none_of(taken, [&](const CellRect& cells) { return overlap(cells, at(here)); }))
            return cellOf(at(here));
        for (const Cell step : neighbours) {
            const Cell to{here.x + step.x, here.z + step.z};
            if (!isFresh(to)) continue;
            if (const Ground there = groundAt(at(to)); there != Ground::Closed) open.push_back({to, there});
        }
    }
    return std::nullopt;
}

void askAside(World& world, const Unit& unit) {
    std::vector<CellRect> taken = wayAhead(unit);
    std::vector<std::int32_t> ids;
    for (const CellRect& cells : taken)
        eachBody(world, cells, unit.id, [&](const Unit& body) {
            if (body.owner == unit.owner && isIdle(world, body, unit)) ids.push_back(body.id);
        });
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
    for (const std::int32_t id : ids) {
        const Unit& idle = *world.unit(id);
        const std::optional<Cell> place = placeOff(world, idle, taken);
        if (!place) continue;
        const UnitType& type = *idle.type;
        taken.push_back({place->x, place->z, type.footprintX, type.footprintZ});
        orders::order(world, id, footprintCentre(place->x, type.footprintX).toFloat(),
                      footprintCentre(place->z, type.footprintZ).toFloat(), false);
        // He is still one of those who were sent with the unit.
        if (wereSentTogether(idle, unit)) currentOf(*world.unit(id)).issueTick = currentOf(unit).issueTick;
    }
}

enum class Guards { Stay, GiveWay };

// Who works or keeps a post where he stands is not pushed about, and a plane that has landed does not drive.
// Attackers are: those who stop to fire in a gap would keep all others from their target.
bool givesWay(const World& world, const Unit& body, const Unit& passer, Guards guards) {
    if (body.type->canFly) return false;
    if (body.orders.empty()) return isIdle(world, body, passer);
    const Order& order = currentOf(body);
    const bool holds = order.autoAttack && holdsPosition(body);
    const bool mayLeave = guards == Guards::GiveWay && standsGuard(body);
    const bool hasPost = body.motion.engaged && !mayLeave && (holds || !isAttack(order));
    return isDriving(world, body, passer.owner) && !body.underConstruction && !hasPost &&
           body.paralysisTicks == 0 && body.work.buildTarget == 0 && body.work.repairTarget == 0 &&
           body.work.reclaimTarget == 0;
}

// Returns by how much a unit's way gets shorter when it is put on that point. The way back has to cost as
// much, or two would leap round each other for ever: so both places are measured from the same corner, the
// first that is not near to either.
std::int64_t gainOf(const Unit& unit, Fixed x, Fixed z) {
    constexpr std::int64_t tooNear = 5 * cellSize;
    if (unit.orders.empty()) return 0;
    const auto last = unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit));
    const auto leg = std::find_if(unit.orders.begin(), last, [&](const Order& order) {
        return std::max(distanceBetween(unit.x, unit.z, order.x, order.z),
                        distanceBetween(x, z, order.x, order.z)) > tooNear;
    });
    return distanceBetween(unit.x, unit.z, leg->x, leg->z) - distanceBetween(x, z, leg->x, leg->z);
}

struct Jump {
    std::int32_t unit = 0;
    Fixed x, z;
};

void jump(World& world, std::span<const Jump> jumps) {
    for (const Jump& one : jumps) groundUnstamp(world, *world.unit(one.unit));
    for (const Jump& one : jumps) {
        Unit& unit = *world.unit(one.unit);
        unit.x = one.x;
        unit.z = one.z;
        groundStamp(world, unit);
        settleOnSurface(world, unit);
        unit.motion.lastStepTick = unit.motion.jumpedTick = world.clock.tick;
        unit.motion.blockedSteps = 0;
        // Who had arrived, or had found no way, looks for one from here.
        if (unit.orders.empty() || !currentOf(unit).halted) continue;
        currentOf(unit).halted = currentOf(unit).reached = false;
        unit.lastSearchTick = -1;
    }
}

// Puts the unit on the first place of its way that those who stand there leave to it, if there is one.
bool getsPast(World& world, Unit& unit, std::span<const CellRect> way, Guards guards, bool& guardsBarWay) {
    constexpr std::size_t most = 3;      // units put aside
    constexpr std::int64_t worthIt = 8;  // map units
    const std::int32_t farthest = passingRoom(*unit.type);
    const bool isGuard = currentOf(unit).guard;
    for (const CellRect& place : std::span(way).subspan(1)) {
        if (cellsBetween(cellOf(place), cellOf(way[0])) > farthest ||
            !isOpenPastFriends(world, unit, cellOf(place)))
            return false;
        if (place == way[0]) continue;
        std::vector<std::int32_t> lifted{unit.id};
        bool isHeld = false, isBarred = false;
        eachBody(world, place, unit.id, [&](const Unit& body) {
            isBarred |= !world.allied(body.owner, unit.owner);
            isHeld |= !givesWay(world, body, unit, guards);
            guardsBarWay |= standsGuard(body);
            if (std::ranges::find(lifted, body.id) == lifted.end()) lifted.push_back(body.id);
        });
        if (isBarred) return false;
        if (isHeld || lifted.size() > most + 1) continue;  // Behind them there may be room.

        std::vector<CellRect> taken{place};
        std::vector<Jump> jumps;
        std::int64_t gain = 0;
        const auto put = [&](const Unit& who, Cell at) {
            const UnitType& type = *who.type;
            jumps.push_back(
                {who.id, footprintCentre(at.x, type.footprintX), footprintCentre(at.z, type.footprintZ)});
            // A guard goes where his ward goes, and loses nothing. But guards who are on their way would leap
            // round each other for ever.
            const bool follows = !isGuard && !who.orders.empty() && currentOf(who).guard;
            if (!follows && !standsGuard(who)) gain += gainOf(who, jumps.back().x, jumps.back().z);
        };
        put(unit, cellOf(place));
        for (std::size_t i = 1; i < lifted.size(); ++i) {
            const Unit& other = *world.unit(lifted[i]);
            const std::optional<Cell> spot = placeOff(world, other, taken, lifted);
            if (!spot) break;
            taken.push_back({spot->x, spot->z, other.type->footprintX, other.type->footprintZ});
            put(other, *spot);
        }
        if (jumps.size() < lifted.size() || gain < worthIt) continue;
        jump(world, jumps);
        return true;
    }
    return false;
}

// A builder begins where its way ends, if its site is within reach from there.
bool canBuildFromHere(const Unit& unit, const Order& order) {
    if (!order.buildType || !order.rectGoal) return false;
    const RetailRectGoal& border = *order.rectGoal;
    const CellRect body = footprintOf(unit);
    const std::int64_t x = cellSize * (body.x - std::clamp(body.x, border.x0, border.x1)),
                       z = cellSize * (body.z - std::clamp(body.z, border.z0, border.z1));
    const std::int64_t reach = std::max(unit.type->buildDistance - cellSize, 0);
    return x * x + z * z <= reach * reach;
}

// True while the unit waits for friends who bar its way, for so many ticks after it or its queue last got on.
bool keepsWaiting(World& world, Unit& unit, Fixed x, Fixed z, std::uint32_t patience) {
    const Order* const mission = navigationMissionOrder(std::as_const(unit));
    const bool isThere = mission ? groundMissionAccepts(unit, *mission) || canBuildFromHere(unit, *mission)
                                 : footprintOf(unit) == footprintOf(*unit.type, x, z);
    if (isThere) return false;
    // Whoever was parked or at work among friends for long has not waited for them yet.
    std::uint32_t& shutIn = currentOf(unit).shutInTick;
    if (shutIn == 0) shutIn = world.clock.tick;
    const std::uint32_t since = std::max(queueGotOnTick(world, unit), shutIn);
    if (world.clock.tick > since + patience) return false;

    // A straight way has no corners, but it can be seen to its end. The way out of a yard leads nowhere else.
    const std::size_t corners = currentIndex(unit);
    const bool leavesYard = corners > 0 && unit.orders[corners - 1].exitSet;
    const std::vector<CellRect> way = wayAhead(unit);
    const bool hasWay = !leavesYard && (corners > 0 || way.back() == footprintOf(*unit.type, x, z)) &&
                        std::ranges::all_of(way, [&](const CellRect& cells) {
                            return isOpenPastFriends(world, unit, cellOf(cells));
                        });
    if (!hasWay) {
        unit.lastSearchTick = 0;
        return (!leavesYard && requestWayBack(world, unit)) ||
               requestPath(world, unit, x, z, Standing::Overlook);
    }
    askAside(world, unit);
    if (Order& order = currentOf(unit); order.halted) order.reached = true;  // Or it would never ask again.
    return true;
}

// How many friends are parked on the unit's way, down to its end. Nothing when it leads through some who
// never make room, and they stand too deep to get past. Those who were sent with the unit are not parked:
// they have only arrived first.
std::optional<std::int64_t> parkedOnWay(const World& world, const Unit& unit) {
    // More than once across the map: of a way with so many turns the rest does not matter yet.
    const auto longest = static_cast<std::size_t>(world.terrain.mapWidth + world.terrain.mapHeight);
    std::vector<std::int32_t> parked;
    std::int32_t shut = 0;  // so many steps in a row
    for (const CellRect& cells : wayAhead(unit, longest)) {
        bool isHeld = false;
        eachBody(world, cells, unit.id, [&](const Unit& body) {
            const bool isFriend = world.allied(body.owner, unit.owner) && !isStructure(*body.type);
            if (!isFriend || !hasSettled(world, body) || wereSentTogether(body, unit)) return;
            isHeld |= !givesWay(world, body, unit, Guards::GiveWay);
            parked.push_back(body.id);
        });
        shut = isHeld ? shut + 1 : 0;
        if (shut >= passingRoom(*unit.type)) return std::nullopt;
    }
    std::ranges::sort(parked);
    return std::ranges::unique(parked).begin() - parked.begin();
}

}  // namespace

bool isOpenPastFriends(const World& world, const Unit& unit, Cell first) {
    if (groundScore(world, unit, first) < roughGrade ||
        !mobilePlacement(world, *unit.type, unit.id, first, true))
        return false;
    bool isOpen = true;
    eachBody(world, {first.x, first.z, unit.type->footprintX, unit.type->footprintZ}, unit.id,
             [&](const Unit& body) {
                 isOpen &= world.allied(body.owner, unit.owner) ||
                           world.clock.tick < body.motion.bodyMovedTick + settleTicks;
             });
    return isOpen;
}

bool changesPlaces(World& world, Unit& unit) {
    constexpr std::uint32_t gentleTicks = 45;
    // So many tries a tick, however large the jam.
    const auto period =
        std::max<std::uint32_t>(8, static_cast<std::uint32_t>(world.roster.units.size()) / 256 * 4);
    if ((world.clock.tick + static_cast<std::uint32_t>(unit.id)) % period != 0) return false;
    const auto isInMotion = [&](const Unit& body) {
        return world.clock.tick < body.motion.bodyMovedTick + patienceWith(world, body, gentleTicks);
    };
    bool getsOn = isInMotion(unit);
    eachBody(world, cellsAhead(unit), unit.id, [&](const Unit& other) { getsOn |= isInMotion(other); });
    if (getsOn) return false;
    // Guards keep their place where there is room behind them. Many of them close a ring round their ward,
    // and he would never get out. But one who wants to stand guard himself must not put others aside for it:
    // they would come back, and do the same to him for ever.
    const std::vector<CellRect> way = wayAhead(unit);
    bool guardsBarWay = false;
    return getsPast(world, unit, way, Guards::Stay, guardsBarWay) ||
           (guardsBarWay && !currentOf(unit).guard &&
            getsPast(world, unit, way, Guards::GiveWay, guardsBarWay));
}

bool staysInLine(World& world, Unit& unit) {
    const CellRect body = footprintOf(unit), ahead = cellsAhead(unit);
    std::uint32_t& latest = unit.motion.queueMovedTick;
    latest = unit.motion.bodyMovedTick;
    bool inLine = false;
    eachBody(world, {body.x - 1, body.z - 1, body.width + 2, body.height + 2}, unit.id,
             [&](const Unit& other) {
                 if (!isDriving(world, other, unit.owner)) return;
                 latest = std::max({latest, other.motion.bodyMovedTick, other.motion.queueMovedTick});
                 inLine |= overlap(footprintOf(other), ahead);
             });
    // Now and then it looks for another way all the same: its own may have become a bad one.
    const std::uint32_t since =
        std::max(unit.motion.bodyMovedTick, static_cast<std::uint32_t>(std::max(unit.lastSearchTick, 0)));
    return inLine && world.clock.tick <= latest + patienceWith(world, unit, flowTicks) &&
           world.clock.tick <= since + lineTicks;
}

std::uint32_t queueGotOnTick(const World& world, const Unit& unit) {
    constexpr std::uint32_t longestWait = 2400;
    const UnitMotion& motion = unit.motion;
    return world.clock.tick > motion.bodyMovedTick + longestWait
               ? motion.bodyMovedTick
               : std::max(motion.bodyMovedTick, motion.queueMovedTick);
}

bool looksPastFriends(const World& world, const Unit& unit, Fixed x, Fixed z) {
    const Order* const order = currentOrder(unit);
    if (!order || order->goalArea || order->guard || order->load || order->unload) return false;
    return order->rectGoal || order->ringGoal ||
           !isCrowded(world, unit, cellOf(footprintOf(*unit.type, x, z)));
}

bool waitsForFriends(World& world, Unit& unit, Standing searched, Fixed x, Fixed z) {
    return searched != Standing::Overlook && looksPastFriends(world, unit, x, z) &&
           keepsWaiting(world, unit, x, z, patienceTicks);
}

bool prefersItsWay(World& world, Unit& unit, Fixed x, Fixed z, std::int64_t detour) {
    // Those in a queue drive on by themselves. Whoever is parked has to be got off the place where he was
    // put, which takes as long as so many cells of road.
    constexpr std::int64_t hardlyLonger = 5, toPassOneParked = 8;
    const Order& order = currentOf(unit);
    std::int64_t cells = detour / cellSize;
    // A way to an area may end at any side of it, and who is to make room shall be gone, whichever way he
    // takes.
    const bool anyWayWillDo = order.goalArea || order.guard || order.load || order.unload || order.exitSet;
    if (cells <= hardlyLonger || anyWayWillDo) return false;
    // Whoever was sent to the parked crowd itself stops at its near side, and does not drive round it.
    if (looksPastFriends(world, unit, x, z)) {
        const std::optional<std::int64_t> parked = parkedOnWay(world, unit);
        if (!parked) return false;
        cells -= toPassOneParked * *parked;
        if (cells <= hardlyLonger) return false;
    }
    const auto longer = static_cast<std::uint32_t>(std::min<std::int64_t>(cells, patienceTicks));
    return keepsWaiting(world, unit, x, z, std::min(longer * ticksPerCell(world, unit), patienceTicks));
}

}  // namespace vh::sim
