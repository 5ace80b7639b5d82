/*
 * Plays a seat by simple fixed plans, as a yardstick for the computer players. Each public plan
 * first checks whether a second has passed, then has builders and factories work through a list,
 * sends soldiers out, or both; the duel only steers the commander. Orders go straight into the
 * world through order(), not through AiMatch::commands, so later decisions in the same turn
 * already count them. Sites and targets are measured from the commanders' positions that the
 * constructor recorded.
 */
#include "tests/support/ai/person.h"

#include "server/ai/turn.h"
#include "sim/commands/commands.h"
#include "sim/economy/metal.h"
#include "sim/missions/suppress.h"
#include "sim/planes/build_site.h"

#include <limits>
#include <sstream>

namespace vh::test {

using ai::Point;
using ai::positionOf;
using sim::Unit;
using sim::UnitType;

namespace {

// Each word is a unit name without its side prefix, in order of priority. A repeated word asks for
// one more: the third "mex" is due once two exist or are ordered.
constexpr std::string_view smallBase =
    "mex mex sol fac mex lit sol mex sol mex rad mex lit mex sol mex mex sol mex mex lit mex mex";

}  // namespace

// Must run while the commanders still stand where they started, since the homes are not updated
// later. The plans that build need a commander of this seat, for the prefix and the home, and at
// least one of another seat.
Person::Person(AiMatch& itsMatch, int itsSeat) : match(itsMatch), seat(itsSeat) {
    for (const Unit& unit : match.world.roster.units) {
        if (!unit.type->commander) continue;
        if (unit.owner != seat) {
            homesOfOthers.push_back(positionOf(unit));
            continue;
        }
        home = positionOf(unit);
        side = unit.type->name.substr(0, 3);
    }
}

void Person::settle() {
    if (isDue()) build(smallBase, {"eng", "eng", "tnk", "wlk", "tnk", "tnk"}, 10);
}

void Person::gather() {
    constexpr std::ptrdiff_t enough = 8;
    constexpr float atHome = 1000;
    if (!isDue()) return;
    // The 20 counts builders and the commander too if they move, not soldiers alone.
    build(smallBase, {"eng", "tnk", "eng", "tnk", "wlk", "tnk", "tnk", "wlk", "tnk", "tnk"}, 20);
    const auto waits = [&](const Unit& unit) {
        return isIdleSoldier(unit) && distance(positionOf(unit), home) < atHome;
    };
    // Decided once before the first order goes out. Each order makes a soldier busy, so a count
    // taken inside the loop would drop below eight and leave the rest at home. Soldiers idle
    // beyond 1000 units from home go on to the next commander without waiting.
    const bool setOut = std::ranges::count_if(match.world.roster.units, waits) >= enough;
    for (const Unit& unit : match.world.roster.units)
        if (isIdleSoldier(unit) && (setOut || !waits(unit))) attackNearest(unit, true);
}

void Person::duel() {
    if (!isDue()) return;
    for (const Unit& chief : match.world.roster.units) {
        if (!isMine(chief) || !chief.type->commander) continue;
        const Unit* const foe = nearestFoe(positionOf(chief), true);
        if (!foe) continue;
        constexpr float inSight = 300;
        // Firing is ordered once per target, as a repeat each second could start the attack anew.
        // Walking is ordered again each second, because the other commander may have moved.
        const bool fires = !chief.orders.empty() && chief.orders.back().targetId == foe->id;
        if (distance(positionOf(chief), positionOf(*foe)) > inSight)
            order(chief, net::Cmd::Move, 0, positionOf(*foe));
        else if (!fires) order(chief, net::Cmd::DGun, foe->id);
    }
}

void Person::rush() {
    if (!isDue()) return;
    // The limit of 1000 is there to keep the factories going throughout the match.
    build("mex mex sol fac mex sol mex fac sol mex sol fac",
          {"eng", "tnk", "tnk", "tnk", "wlk", "tnk", "tnk"}, 1000);
    for (const Unit& unit : match.world.roster.units)
        if (isIdleSoldier(unit)) attackNearest(unit, false);
}

// Thirty ticks are a second, as minutes() has 1800 to the minute. A plan that is not called on
// such a tick loses that turn.
bool Person::isDue() const { return match.world.clock.tick % 30 == 0; }

bool Person::isIdleSoldier(const Unit& unit) const {
    return isMine(unit) && !unit.underConstruction && !unit.type->builder && unit.orders.empty() &&
           ai::isMobile(*unit.type);
}

void Person::attackNearest(const Unit& soldier, bool commandersOnly) {
    // The target is the place where the foe stands now, not the foe itself. A soldier who arrives
    // too late is idle again and gets a new place on a later turn.
    if (const Unit* const foe = nearestFoe(positionOf(soldier), commandersOnly))
        order(soldier, net::Cmd::AttackMove, 0, positionOf(*foe));
}

int Person::countOf(std::string_view code) const {
    const std::string name = side + std::string(code);
    std::ptrdiff_t count = 0;
    for (const Unit& unit : match.world.roster.units) {
        if (!isMine(unit)) continue;
        count += unit.type->name == name;
        // A builder with a build target is left out, because its site already counts as a unit in
        // the roster. One that is still on its way counts once, which keeps a second builder from
        // taking the same word.
        count += unit.work.buildTarget == 0 && std::ranges::any_of(unit.orders, [&](const sim::Order& order) {
                     return order.buildType && order.buildType->name == name;
                 });
    }
    return static_cast<int>(count);
}

void Person::order(const Unit& unit, net::Cmd type, std::int32_t param, Point at, std::string_view name) {
    net::Command command;
    command.type = type;
    command.player = static_cast<std::uint8_t>(seat);
    command.unit = unit.id;
    command.param = param;
    command.x = at.x;
    command.z = at.z;
    command.setTypeName(name);
    sim::applyCommand(match.world, match.files.types, command);
}

void Person::build(std::string_view plan, std::initializer_list<std::string_view> products, int mostUnits) {
    const auto roams = [&](const Unit& unit) { return isMine(unit) && ai::isMobile(*unit.type); };
    // Counted once for all factories: with 9 movers, a limit of 10 and two empty queues, both
    // factories still get an order, and 11 may come of it.
    const bool trains = std::ranges::count_if(match.world.roster.units, roams) < mostUnits;
    for (const Unit& builder : match.world.roster.units) {
        if (!isMine(builder) || !builder.type->builder || builder.underConstruction) continue;
        // A builder that cannot move is a factory. It gets its rally point once, then one product
        // whenever its queue is empty.
        if (!ai::isMobile(*builder.type)) {
            // Whoever stays in the door shuts the works.
            if (builder.standing.rallyOrders.empty())
                order(builder, net::Cmd::Move, 0,
                      ai::toward(positionOf(builder), homesOfOthers.front(), 250));
            // `trained` runs on across factories and turns, so the products come in turn whoever
            // makes them. With six products, the seventh order takes the first again.
            if (trains && builder.factory.productionQueue.empty())
                order(builder, net::Cmd::Train, 1, {},
                      side + std::string(products.begin()[trained++ % products.size()]));
            continue;
        }
        if (!builder.orders.empty()) continue;
        // Walks the plan and counts how many of each word should exist by then. For "mex mex sol"
        // with one mex standing, the first word is met and the second, which wants two, is built.
        std::map<std::string, int> wanted;
        std::istringstream words{std::string(plan)};
        for (std::string code; words >> code;) {
            if (countOf(code) >= ++wanted[code]) continue;
            // Each word of a plan has to name a type of this side, since the lookup's result is
            // used unchecked.
            const UnitType& type = *match.files.types.find(side + code);
            const std::optional<Point> site = siteFor(type, builder);
            // A word without a site is passed over, so that a lack of free deposits does not hold
            // up the rest of the plan.
            if (!site) continue;
            order(builder, net::Cmd::Build, 0, *site, type.name);
            break;
        }
    }
}

// A pump goes to the nearest free deposit, a works to the first place, and all else to the newest pump.
std::optional<Point> Person::siteFor(const UnitType& type, const Unit& builder) const {
    std::optional<Point> best;
    float least = std::numeric_limits<float>::max();
    // Keeps the site with the lowest rank; of equals, the first one stays. The placement test
    // comes last, after the simpler ones have thrown out what they can.
    const auto consider = [&](Point site, float rank) {
        if (rank >= least || !isOnOwnHalf(site) || isBeforeDoor(site) ||
            !canPlaceOrder(match.world, &type, site.x, site.z, seat, builder.id))
            return;
        best = site;
        least = rank;
    };
    // The deposits come from the survey of the first controller, so the match needs at least one
    // computer player.
    if (type.extractsMetal != 0) {
        // The middle of a deposit counts as much nearer than its rim.
        for (const sim::Cell cell : match.controllers.front().brain().survey->oreCells) {
            const Point site = ai::centreOf(cell);
            // For example, a site 500 away with 100 metal under it ranks 300, ahead of one 340
            // away with 10, which ranks 320.
            consider(site, distance(home, site) - static_cast<float>(2 * metalUnder(type, site)));
        }
        return best;
    }
    // The last pump in the roster wins. Without one, the search stays around home.
    Point middle = home;
    for (const Unit& unit : match.world.roster.units)
        if (isMine(unit) && unit.type->extractsMetal != 0 && !type.builder) middle = positionOf(unit);
    constexpr int reach = 8;
    constexpr float spacing = 128;  // leaves lanes
    // Keeps other buildings off the deposits. With a default of 3 metal a cell, a 3 x 3 footprint
    // has 27 on bare ground and may have up to 54.
    const std::int32_t bare = 2 * type.footprintX * type.footprintZ * match.world.economy.defaultMetal;
    // Tries 17 x 17 places, up to 1024 units from the middle along each axis.
    for (int row = -reach; row <= reach; ++row)
        for (int column = -reach; column <= reach; ++column) {
            const Point site = middle + Point{static_cast<float>(column), static_cast<float>(row)} * spacing;
            if (metalUnder(type, site) <= bare) consider(site, distance(middle, site));
        }
    return best;
}

bool Person::isBeforeDoor(Point at) const {
    // The strip lies on the side of growing z. For a factory at (1000, 1000), a site at (1050,
    // 1200) is in the way and one at (1050, 1240) is not. Factories still under construction count
    // too.
    constexpr float width = 100, depth = 230;
    return std::ranges::any_of(match.world.roster.units, [&](const Unit& unit) {
        if (!isMine(unit) || !unit.type->builder || ai::isMobile(*unit.type)) return false;
        const Point away = at - positionOf(unit);
        return std::abs(away.x) < width && away.z > 0 && away.z < depth;
    });
}

std::int32_t Person::metalUnder(const UnitType& type, Point site) const {
    const sim::CellRect cells = ai::cellsAround(site, type.footprintX, type.footprintZ);
    std::int32_t sum = 0;
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x) sum += cellMetal(match.world, {x, z});
    return sum;
}

bool Person::isOnOwnHalf(Point at) const {
    // A point exactly halfway belongs to nobody. With several opponents it must be nearer to this
    // home than to each of theirs.
    return std::ranges::all_of(homesOfOthers,
                               [&](Point other) { return distance(at, home) < distance(at, other); });
}

// Searches the whole roster without asking what the seat can see, and counts unfinished units as
// well. Returns null when no such foe is left.
const Unit* Person::nearestFoe(Point from, bool commandersOnly) const {
    const Unit* nearest = nullptr;
    for (const Unit& unit : match.world.roster.units)
        if (unit.alive() && unit.owner != seat && (!commandersOnly || unit.type->commander) &&
            (!nearest || distance(from, positionOf(unit)) < distance(from, positionOf(*nearest))))
            nearest = &unit;
    return nearest;
}

}  // namespace vh::test
