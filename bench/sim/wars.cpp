// Random wars on the demo's maps: two armies of every type get every order that there is. Lists the units
// that had something to do for five minutes and got nowhere with it, and those that do not obey a move after
// a stop.
//
//     bench_sim_wars FIRST LAST     the wars with these numbers; every second one with the group navigator
//     bench_sim_wars WAR WAR UNIT   also what that unit does, once a second

#include "sim/commands/commands.h"
#include "sim/core/cells.h"
#include "sim/navigator/steering/step.h"
#include "sim/planes/build_site.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/units/units.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "tests/support/demo_match.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace vh::bench {
namespace {

using namespace sim;
using net::Cmd;

constexpr std::uint32_t minute = 1800;  // ticks
constexpr std::uint32_t length = 10 * minute, lastOrder = 5 * minute - 300, patience = 5 * minute;
constexpr const char* maps[] = {"alderbrook", "sevenweirs", "kilnfloor", "plainfield", "broadlevels"};

struct Counts {
    int stuck = 0, waitsShutIn = 0, deaf = 0, shutIn = 0, hemmedIn = 0, obeyed = 0;
};

struct Place {
    float x = 0, z = 0;
};

class War {
  public:
    War(std::uint32_t number, std::int32_t unit, Counts& totals)
        : map(maps[number / 2 % std::size(maps)]),
          match(map, 2, number % 2 == 0 ? PathfindingMode::Retail : PathfindingMode::Rirozo),
          world(match.world),
          random(number),
          followed(unit),
          counts(totals) {
        name = "war " + std::to_string(number) + ", " + map;
        world.roster.players[1].team = 1;
        for (const auto& [key, type] : match.types.types()) add(type, 2);
    }

    void play() {
        while (world.clock.tick < length) {
            if (world.clock.tick < lastOrder && world.clock.tick % 10 == 0) orderSomebody();
            tick();
            if (world.clock.tick % 30 == 0) look();
        }
        testObedience();
    }

  private:
    struct Record {
        Fixed x, z, health;
        float buildLeft = 0;
        std::uint32_t sprayPulses = 0, since = 0;
        bool reported = false;
    };

    void tick() {
        for (Player& player : world.roster.players)
            player.economy.storageOverride = player.economy.energy = player.economy.metal = 50000;
        world.tick();
        const Unit* const unit = world.clock.tick % 30 == 0 ? world.unit(followed) : nullptr;
        if (unit && unit->alive()) report(*unit, std::to_string(world.clock.tick).c_str());
    }

    int below(std::size_t count) { return static_cast<int>(random() % count); }
    Place around(Place middle, int reach) {
        return {middle.x + static_cast<float>(below(static_cast<std::size_t>(2 * reach)) - reach),
                middle.z + static_cast<float>(below(static_cast<std::size_t>(2 * reach)) - reach)};
    }
    static Place placeOf(const Unit& unit) { return {unit.x.toFloat(), unit.z.toFloat()}; }

    bool hasRoom(const UnitType& type, Place at) const {
        const CellRect body = footprintOf(type, Fixed::fromFloat(at.x), Fixed::fromFloat(at.z));
        if (isStructure(type)) return canPlace(world, &type, at.x, at.z);
        return mobilePlacement(world, type, 0, {body.x, body.z});
    }

    // Near its side's commander, or farther off where there is room for it.
    void add(const UnitType& type, int count) {
        const int owner = type.name.starts_with("scr") ? 1 : 0;
        const Place home = placeOf(world.roster.units[static_cast<std::size_t>(owner)]);
        for (int tries = 0; count > 0 && tries < 600; ++tries) {
            const Place at = around(home, 250 + 3 * tries);
            if (!hasRoom(type, at)) continue;
            const std::int32_t id = units::spawn(world, &type, at.x, at.z, 0.0f, owner, true);
            units::activateBuilt(world, id, true);
            --count;
        }
    }

    Unit& anyUnit() { return world.roster.units[static_cast<std::size_t>(below(world.roster.units.size()))]; }

    void orderSomebody() {
        constexpr Cmd orders[] = {
            Cmd::Move,          Cmd::Move,         Cmd::Attack, Cmd::Attack,      Cmd::AttackMove,
            Cmd::AttackMove,    Cmd::Patrol,       Cmd::Stop,   Cmd::Train,       Cmd::Train,
            Cmd::Build,         Cmd::Build,        Cmd::Load,   Cmd::Unload,      Cmd::Guard,
            Cmd::Repeat,        Cmd::Dequeue,      Cmd::Assist, Cmd::Reclaim,     Cmd::Stance,
            Cmd::Cloak,         Cmd::Activate,     Cmd::Repair, Cmd::Squad,       Cmd::ReclaimArea,
            Cmd::Resurrect,     Cmd::Suppress,     Cmd::DGun,   Cmd::ReclaimUnit, Cmd::LandAtAirBase,
            Cmd::StandingOrder, Cmd::AirRepairNow, Cmd::Capture};
        const Unit& unit = anyUnit();
        if (!unit.alive()) return;
        const Unit& target = anyUnit();
        const Place at =
            below(2) == 0
                ? around(placeOf(unit), 500)
                : Place{static_cast<float>(below(static_cast<std::size_t>(world.terrain.mapWidth * 16))),
                        static_cast<float>(below(static_cast<std::size_t>(world.terrain.mapHeight * 16)))};
        net::Command command{.type = orders[below(std::size(orders))], .order = {}};
        command.player = static_cast<std::uint8_t>(unit.owner);
        command.unit = unit.id;
        command.param = target.id;
        command.x = at.x;
        command.z = at.z;
        command.x2 = at.x + 200;
        command.z2 = at.z + 200;
        constexpr std::uint8_t modes[] = {net::queueReplace, net::queueAppend, net::queueAppend,
                                          net::queueFront, net::queueAppend | net::queueRemove};
        command.flags = modes[below(std::size(modes))];
        const std::vector<std::string>& products = match.types.buildable(unit.type->name);
        if (command.type == Cmd::Stance || command.type == Cmd::StandingOrder) command.param = below(3);
        if (command.type == Cmd::Activate) command.param = 1;
        if (command.type == Cmd::Reclaim && !world.terrain.features.empty())
            command.param =
                world.terrain.features[static_cast<std::size_t>(below(world.terrain.features.size()))].id;
        if (!products.empty())
            command.setTypeName(products[static_cast<std::size_t>(below(products.size()))]);
        if (command.type == Cmd::Train || command.type == Cmd::Dequeue) command.param = 1 + below(3);
        applyCommand(world, match.types, command);
    }

    static bool standsStill(const Unit& unit, Record& record) {
        constexpr std::int64_t samePlace = 64;
        if (distanceSq(unit.x, unit.z, record.x, record.z) <= samePlace * samePlace) return true;
        record.x = unit.x;
        record.z = unit.z;
        return false;
    }

    bool works(const Unit& unit, Record& record) const {
        const Unit* const work =
            world.unit(unit.factory.childId != 0 ? unit.factory.childId : unit.work.buildTarget);
        const float left = work ? work->site.buildLeft : 0;
        const std::uint32_t pulses = unit.work.sprayPulses;
        return std::exchange(record.buildLeft, left) != left || unit.work.workedThisTick ||
               std::exchange(record.sprayPulses, pulses) != pulses ||
               std::ranges::max(unit.weapons.reloadLeft) > 0;
    }

    // A patrol and a guard have no end, and nobody hurries who waits for a missile.
    void look() {
        for (const Unit& unit : world.roster.units) {
            if (!unit.alive() || unit.underConstruction || unit.carrierId != 0) continue;
            Record& record = records[unit.id];
            const Order* const order = currentOrder(unit);
            const OrderKind kind = order ? kindOf(*order) : OrderKind::None;
            const bool hasEnd = order && kind != OrderKind::Patrol && kind != OrderKind::Guard &&
                                unit.type->maxVelocity > Fixed();
            const bool waits = standsStill(unit, record) && !works(unit, record) && hasEnd;
            if (!waits) record.since = world.clock.tick;
            if (world.clock.tick - record.since < patience || std::exchange(record.reported, true)) continue;
            if (isShutIn(unit, bool(world.navigator)) || !hasWayTo(unit, orderPoint(*order))) {
                ++counts.waitsShutIn;
                continue;
            }
            ++counts.stuck;
            report(unit, "has got nowhere for five minutes");
        }
    }

    void report(const Unit& unit, const char* what) const {
        std::printf("  %s: %s %d at %d,%d %s", name.c_str(), unit.type->name.c_str(), unit.id,
                    unit.x.floorInt(), unit.z.floorInt(), what);
        if (const Order* const order = currentOrder(unit)) {
            const Unit* const target = world.unit(order->targetId);
            std::printf("; order of kind %d to %d,%d%s%s, %zu in the queue", static_cast<int>(kindOf(*order)),
                        order->x.floorInt(), order->z.floorInt(), target ? " on " : "",
                        target ? target->type->name.c_str() : "", unit.orders.size());
        }
        if (const nav::Member* const member =
                world.navigator ? world.navigator->core.members.find(unit.id) : nullptr)
            std::printf("; %s%s", nav::whyName(member->why), member->cutOff ? ", cut off" : "");
        std::puts("");
    }

    void give(const Unit& unit, Cmd type, Place at = {}) {
        net::Command command{.type = type, .order = {}};
        command.player = static_cast<std::uint8_t>(unit.owner);
        command.unit = unit.id;
        command.x = at.x;
        command.z = at.z;
        applyCommand(world, match.types, command);
    }

    // Free places near by, but not next to it, that a unit can drive to: through others who may make way, or
    // round them. Without the navigator nobody makes way, but bodies slip past each other's corners.
    std::vector<Place> placesToGo(const Unit& unit, bool throughOthers) const {
        constexpr std::int32_t reach = 25, side = 2 * reach + 1, leastWay = 13;  // cells
        const std::int32_t mostSteps = world.navigator ? 1 : 2;
        const CellRect body = footprintOf(unit);
        std::vector<bool> seen(side * side);
        std::vector<Cell> reached{{body.x, body.z}};
        std::vector<Place> places;
        for (std::size_t i = 0; i < reached.size(); ++i) {
            const Cell at = reached[i];
            if (std::abs(at.x - body.x) + std::abs(at.z - body.z) >= leastWay &&
                mobilePlacement(world, *unit.type, unit.id, at))
                places.push_back(
                    {centreOf(at.x, body.width).toFloat(), centreOf(at.z, body.height).toFloat()});
            for (std::int32_t dz = -1; dz <= 1; ++dz)
                for (std::int32_t dx = -1; dx <= 1; ++dx) {
                    const std::int32_t x = at.x + dx - body.x + reach, z = at.z + dz - body.z + reach;
                    if (std::abs(dx) + std::abs(dz) > mostSteps || std::min(x, z) < 0 ||
                        std::max(x, z) >= side)
                        continue;
                    const auto place = static_cast<std::size_t>(z * side + x);
                    if (seen[place]) continue;
                    seen[place] = true;
                    const Cell next{at.x + dx, at.z + dz};
                    if (mobilePlacement(world, *unit.type, unit.id, next, throughOthers))
                        reached.push_back(next);
                }
        }
        return places;
    }
    bool isShutIn(const Unit& unit, bool throughOthers) const {
        return !unit.type->canFly && placesToGo(unit, throughOthers).empty();
    }

    // Shores, buildings and wrecks may close off a larger part of the map, too.
    bool hasWayTo(const Unit& unit, GroundPoint goal) const {
        return unit.type->canFly || pathExists(world.terrain, unit.type, unit.x.toFloat(), unit.z.toFloat(),
                                               goal.x.toFloat(), goal.z.toFloat());
    }

    struct Errand {
        std::int32_t unit = 0;
        Place from, to;
        bool hasLeft = false;
    };

    // A plane may find no room to land there, and come back.
    void noteWhoLeft(std::vector<Errand>& all) const {
        constexpr std::int64_t aStep = 48;
        for (Errand& errand : all) {
            const Unit* const unit = world.unit(errand.unit);
            errand.hasLeft |= unit && distanceSq(unit->x, unit->z, Fixed::fromFloat(errand.from.x),
                                                 Fixed::fromFloat(errand.from.z)) > aStep * aStep;
        }
    }

    // For each unit a free place near by. In RETAIL nobody makes way for others, as in the classic game.
    std::vector<Errand> errands() {
        std::vector<Errand> found;
        for (const Unit& unit : world.roster.units) {
            if (!unit.alive() || unit.underConstruction || unit.carrierId != 0 ||
                unit.type->maxVelocity <= Fixed() || !unit.type->canMove)
                continue;
            const Place from = placeOf(unit);
            if (unit.type->canFly) {
                found.push_back({.unit = unit.id, .from = from, .to = {from.x + 300, from.z + 300}});
                continue;
            }
            const std::vector<Place> places = placesToGo(unit, bool(world.navigator));
            if (!places.empty())
                found.push_back({.unit = unit.id,
                                 .from = from,
                                 .to = places[static_cast<std::size_t>(below(places.size()))]});
            else isShutIn(unit, true) ? ++counts.shutIn : ++counts.hemmedIn;
        }
        return found;
    }

    void testObedience() {
        for (std::size_t i = 0; i < world.roster.units.size(); ++i)
            if (const Unit& unit = world.roster.units[i]; unit.alive()) {
                give(unit, Cmd::Repeat);
                give(unit, Cmd::Stop);
            }
        for (int i = 0; i < 60; ++i) tick();
        std::vector<Errand> all = errands();
        for (const Errand& errand : all)
            if (const Unit* const unit = world.unit(errand.unit); unit && unit->alive())
                give(*unit, Cmd::Move, errand.to);
        for (std::uint32_t i = 0; i < minute; ++i) {
            tick();
            if (i % 30 == 0) noteWhoLeft(all);
        }
        for (const Errand& errand : all) {
            const Unit* const unit = world.unit(errand.unit);
            if (!unit || !unit->alive()) continue;
            errand.hasLeft ? ++counts.obeyed : ++counts.deaf;
            if (!errand.hasLeft) report(*unit, "does not obey a move");
        }
    }

    std::string map, name;
    test::DemoMatch match;
    World& world;
    std::mt19937 random;
    const std::int32_t followed;
    Counts& counts;
    std::map<std::int32_t, Record> records;
};

}  // namespace
}  // namespace vh::bench

int main(int argc, char** argv) {
    if (argc != 3 && argc != 4) {
        std::fputs("usage: bench_sim_wars FIRST LAST [UNIT]\n", stderr);
        return 2;
    }
    vh::bench::Counts counts;
    const std::int32_t followed = argc == 4 ? std::stoi(argv[3]) : 0;
    for (unsigned long number = std::stoul(argv[1]); number <= std::stoul(argv[2]); ++number)
        vh::bench::War(static_cast<std::uint32_t>(number), followed, counts).play();
    std::printf("%d got nowhere for five minutes, and %d that could not get out\n", counts.stuck,
                counts.waitsShutIn);
    std::printf("%d did not obey a move, %d did; %d were shut in, %d hemmed in by others (RETAIL)\n",
                counts.deaf, counts.obeyed, counts.shutIn, counts.hemmedIn);
}
