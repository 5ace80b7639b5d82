#include "sim/commands/commands.h"

#include "base/ascii.h"
#include "net/wire/command_rows.h"
#include "platform/float_state.h"
#include "sim/build/build_orders.h"
#include "sim/build/construction.h"
#include "sim/build/ownership.h"
#include "sim/build/production.h"
#include "sim/build/reclaim.h"
#include "sim/build/repair.h"
#include "sim/combat/death.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/stop.h"
#include "sim/combat/targets.h"
#include "sim/commands/group_spots.h"
#include "sim/commands/queue_edits.h"
#include "sim/commands/seat_commands.h"
#include "sim/economy/stockpile.h"
#include "sim/membership/kinds.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/guard.h"
#include "sim/missions/pads.h"
#include "sim/missions/suppress.h"
#include "sim/orders/entry.h"
#include "sim/orders/stances.h"
#include "sim/orders/wards.h"
#include "sim/scenario/operations.h"
#include "sim/sight/visibility.h"
#include "sim/types/type_registry.h"
#include "sim/units/cargo.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vh::sim {
namespace {

using net::Cmd;

struct Command : net::Command {
    const UnitType* unitType = nullptr;  // that it names
    bool goesInFront = false;            // still true after `flags` has been made plain
};

// Any flag at all queues, even the one that only means something beside others.
bool isQueued(const Command& command) { return command.flags != net::queueReplace; }

// A command has room for the first letters of a name. Those of a longer one are enough if no other begins so.
const UnitType* typeNamedIn(const net::Command& command, const TypeRegistry& types) {
    const std::string_view text = command.typeText();
    const UnitType* const type = types.find(text);
    if (type || text.size() + 1 < command.typeName.size()) return type;
    const std::string start = lowered(text);
    const auto beginsSo = [&](auto named) {
        return named != types.types().end() && named->first.starts_with(start);
    };
    const auto first = types.types().lower_bound(start);
    return beginsSo(first) && !beginsSo(std::next(first)) ? &first->second : nullptr;
}

// Off the map means its edge. Everything behind the commands works out distances without a thought of points
// that are no place at all.
Command checked(const World& world, const TypeRegistry& types, const net::Command& given) {
    const auto within = [](float value, std::int32_t cells) {
        return std::min(std::max(0.0f, value),
                        static_cast<float>(cells * cellSize));  // in this order NaN gives 0
    };
    Command command{given, typeNamedIn(given, types)};
    command.x = within(command.x, world.terrain.mapWidth);
    command.z = within(command.z, world.terrain.mapHeight);
    return command;
}

void setAutoRepair(World& world, std::int32_t id, bool on) {
    Unit& unit = *world.unit(id);
    if (!unit.type->canFly || unit.type->maxVelocity <= Fixed()) return;
    unit.flight.autoRepair = on;
    unit.flight.autoRepairHold = Fixed();
}

// Two buttons of the build menus make no unit but a missile for the silo that has them.
bool isMissileButton(const Command& command) {
    return sameName(command.typeText(), "makenuke") || sameName(command.typeText(), "makeanti");
}
std::int32_t countOf(const Command& command) { return std::clamp(command.param, 1, 10); }

bool canMake(const World& world, const Command& command) {
    return command.unitType && build::canProduce(world, *world.unit(command.unit), *command.unitType, false);
}

void train(World& world, const Command& command) {
    if (isMissileButton(command))
        return stockpile::orderBuildWeapon(world, command.unit, 0, countOf(command));
    if (canMake(world, command)) build::train(world, command.unit, command.unitType, countOf(command));
}
void dequeue(World& world, const Command& command) {
    if (isMissileButton(command))
        return stockpile::orderBuildWeapon(world, command.unit, 0, -countOf(command));
    build::dequeue(world, command.unit, command.unitType, countOf(command));
}
void repeat(World& world, const Command& command) {
    const bool isCurrent = world.unit(command.unit)->factory.repeatType == command.unitType;
    if (isCurrent || canMake(world, command)) build::setRepeat(world, command.unit, command.unitType);
}

// ---------------------------------------------------------------------------------------------------------
// Commands to a unit. They reach only living units of the player who gives them.

// Two kinds of units are busy with something that most commands would spoil.
enum Busy : std::uint8_t {
    producing = 1,  // a mobile builder that makes one type again and again
    repaired = 2,   // an aircraft that a pad holds
};

// Whether the unit gives up what it builds. A new order to build ends the old ones itself.
enum class EndsWork : std::uint8_t { Never, Unqueued, Always };

struct UnitCommand {
    Cmd type;
    OrderKind gives;           // what it leaves in the queue; None: it works at once
    std::uint8_t obeyedWhile;  // Busy
    EndsWork endsWork;
    // An order that comes to nothing must not cost the unit those that it has.
    bool (*isPossible)(const World&, const Unit&, const Command&);
    void (*apply)(World&, const Command&);
};

// ---- Whether a unit can carry the command out

bool always(const World&, const Unit&, const Command&) { return true; }
const Unit* targetOf(const World& w, const Command& c) { return w.unit(c.param); }
// One that a builder on its feet could take apart or win over.
bool isWithinTools(const World& w, const Unit& u, const Command& c) {
    const Unit* const target = targetOf(w, c);
    return u.type->canMove && u.type->maxVelocity > Fixed() && target && target->alive() && target->type;
}
bool canAttack(const World& w, const Unit& u, const Command& c) {
    const Unit* const target = targetOf(w, c);
    return target && target->alive() && target != &u &&
           (orders::isFactory(u) ||
            (combat::takesAttackOrders(*u.type) && combat::canAttackTarget(w, u, *target)));
}
bool canAssist(const World& w, const Unit& u, const Command& c) {
    const Unit* const target = targetOf(w, c);
    return target && !u.underConstruction && build::canHelpBuild(u, *target);
}
bool canReclaimUnit(const World& w, const Unit& u, const Command& c) {
    return isWithinTools(w, u, c) && targetOf(w, c) != &u && u.type->canReclamate != 0;
}
bool canCapture(const World& w, const Unit& u, const Command& c) {
    return isWithinTools(w, u, c) && targetOf(w, c)->owner != u.owner && u.type->canCapture != 0 &&
           !u.type->canFly;
}
bool canRepair(const World& w, const Unit& u, const Command& c) {
    const Unit* const target = targetOf(w, c);
    return target && build::canRepairUnit(w, u, *target);
}

constexpr UnitCommand unitCommands[] = {
    {Cmd::Move, OrderKind::Move, producing, EndsWork::Unqueued, always,
     [](World& w, const Command& c) { orders::order(w, c.unit, c.x, c.z, isQueued(c)); }},
    {Cmd::Attack, OrderKind::Attack, producing, EndsWork::Unqueued, canAttack,
     [](World& w, const Command& c) { combat::attack(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::AttackMove, OrderKind::AttackMove, producing, EndsWork::Unqueued, always,
     [](World& w, const Command& c) { orders::attackMove(w, c.unit, c.x, c.z, isQueued(c)); }},
    {Cmd::Patrol, OrderKind::Patrol, producing, EndsWork::Unqueued, always,
     [](World& w, const Command& c) {
         isQueued(c) ? orders::queuePatrol(w, c.unit, c.x, c.z) : orders::patrol(w, c.unit, c.x, c.z);
     }},
    {Cmd::Suppress, OrderKind::Suppress, 0, EndsWork::Unqueued,
     [](const World& w, const Unit& u, const Command&) { return missions::suppressAccepts(w, u.id); },
     [](World& w, const Command& c) { missions::suppress(w, c.unit, c.x, c.z, isQueued(c), 0); }},
    {Cmd::DGun, OrderKind::None, 0, EndsWork::Unqueued,
     [](const World& w, const Unit& u, const Command& c) { return missions::canDgun(w, u, c.param); },
     [](World& w, const Command& c) { missions::dgun(w, c.unit, c.param, isQueued(c), c.x, c.z); }},
    {Cmd::Build, OrderKind::Build, 0, EndsWork::Never,
     [](const World& w, const Unit& u, const Command& c) {
         return c.unitType && build::canProduce(w, u, *c.unitType, true);
     },
     [](World& w, const Command& c) {
         using enum build::OldExtractor;
         build::queueBuild(w, c.unit, c.unitType, c.x, c.z, isQueued(c),
                           c.goesInFront ? ReclaimFollows : ReclaimQueued);
     }},
    {Cmd::Assist, OrderKind::Assist, producing, EndsWork::Unqueued, canAssist,
     [](World& w, const Command& c) { build::assist(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::Repair, OrderKind::Repair, 0, EndsWork::Unqueued, canRepair,
     [](World& w, const Command& c) { build::repair(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::Reclaim, OrderKind::Reclaim, 0, EndsWork::Unqueued,
     [](const World& w, const Unit& u, const Command& c) { return build::canReclaim(w, u, c.param); },
     [](World& w, const Command& c) { build::reclaim(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::ReclaimArea, OrderKind::ReclaimArea, 0, EndsWork::Unqueued,
     [](const World&, const Unit& u, const Command&) { return build::isReclaimer(u); },
     [](World& w, const Command& c) { build::reclaimArea(w, c.unit, c.x, c.z, c.x2, c.z2, isQueued(c)); }},
    {Cmd::ReclaimUnit, OrderKind::ReclaimUnit, 0, EndsWork::Unqueued, canReclaimUnit,
     [](World& w, const Command& c) { build::reclaimUnit(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::Capture, OrderKind::Capture, 0, EndsWork::Unqueued, canCapture,
     [](World& w, const Command& c) { build::capture(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::Resurrect, OrderKind::Resurrect, 0, EndsWork::Unqueued,
     [](const World& w, const Unit& u, const Command& c) {
         return bool(build::reviveKind(w, u.id, c.param));
     },
     [](World& w, const Command& c) { build::resurrect(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::Stop, OrderKind::None, producing | repaired, EndsWork::Always, always,
     [](World& w, const Command& c) { combat::stop(w, c.unit); }},
    {Cmd::SelfDestruct, OrderKind::None, repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { combat::toggleSelfDestruct(w, c.unit); }},
    {Cmd::Stance, OrderKind::None, producing | repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { orders::setStance(w, c.unit, c.param); }},
    {Cmd::StandingOrder, OrderKind::None, repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { orders::setStandingOrder(w, c.unit, c.flags != 0, c.param); }},
    {Cmd::Cloak, OrderKind::None, repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { setCloak(w, c.unit, c.param != 0); }},
    {Cmd::Activate, OrderKind::None, repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { units::setActive(w, c.unit, c.param != 0); }},
    {Cmd::Squad, OrderKind::None, repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { units::setSquad(w, c.unit, c.param); }},
    {Cmd::AutoRepair, OrderKind::None, repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { setAutoRepair(w, c.unit, c.param != 0); }},
    {Cmd::Load, OrderKind::Load, 0, EndsWork::Never,
     [](const World& w, const Unit& u, const Command& c) {
         return transports::canLoadInto(w, u.id, c.param);
     },
     [](World& w, const Command& c) { transports::loadInto(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::Unload, OrderKind::Unload, 0, EndsWork::Never, always,
     [](World& w, const Command& c) { transports::unloadAt(w, c.unit, c.x, c.z, isQueued(c)); }},
    {Cmd::Guard, OrderKind::Guard, 0, EndsWork::Unqueued,
     [](const World& w, const Unit& u, const Command& c) { return orders::canGuard(u, targetOf(w, c)); },
     [](World& w, const Command& c) { orders::guard(w, c.unit, c.param, isQueued(c)); }},
    {Cmd::LandAtAirBase, OrderKind::None, 0, EndsWork::Unqueued,
     [](const World& w, const Unit& u, const Command& c) { return pads::canLandOn(w, u, c.param); },
     [](World& w, const Command& c) {
         pads::landOnAirBase(w, c.unit, c.param, (c.flags & net::queueModeMask) != 0);
     }},
    {Cmd::AirRepairNow, OrderKind::None, 0, EndsWork::Never, always,
     [](World& w, const Command& c) { pads::airRepairNow(w, c.unit); }},
    {Cmd::Train, OrderKind::None, 0, EndsWork::Never, always, train},
    {Cmd::Dequeue, OrderKind::None, 0, EndsWork::Never, always, dequeue},
    {Cmd::Repeat, OrderKind::None, 0, EndsWork::Never, always, repeat},
    {Cmd::Give, OrderKind::None, producing | repaired, EndsWork::Never, always,
     [](World& w, const Command& c) { build::giveUnit(w, c.unit, c.player, c.param); }},
};
static_assert(net::areAll(unitCommands, net::Reaches::Unit), "a command to a unit has its row, and no other");

const UnitCommand* unitCommand(Cmd type) {
    const auto found = std::ranges::find(unitCommands, type, &UnitCommand::type);
    return found == std::end(unitCommands) ? nullptr : found;
}

// Units without a seat belong to a player of their own, whom nobody plays.
Unit* ownUnit(World& world, int player, std::int32_t id) {
    Unit* const unit = world.unit(id);
    const bool own =
        unit && unit->alive() && unit->type && unit->owner == player && player < world.playerCount();
    return own ? unit : nullptr;
}

std::uint8_t busyWith(const Unit& unit) {
    std::uint8_t busy = 0;
    if (unit.factory.repeatType && unit.type->maxVelocity > Fixed()) busy |= producing;
    if (unit.flight.autoRepairSent && !unit.orders.empty() &&
        unit.orders.front().padLanding != pad_landing::none &&
        unit.health < Fixed::fromInt(unit.type->maxDamage))
        busy |= repaired;
    return busy;
}

bool endsWork(const UnitCommand& verb, const Unit& unit, const Command& command) {
    const bool produces = (busyWith(unit) & producing) != 0;
    return verb.endsWork == EndsWork::Always ||
           (verb.endsWork == EndsWork::Unqueued && !produces && !isQueued(command));
}

// What cannot go anywhere keeps moves and attacks for the units that it makes. Towers attack by themselves.
bool isForItsUnits(const Unit& unit, OrderKind given) {
    const bool stands = unit.type->maxVelocity <= Fixed();
    return given <= OrderKind::Attack &&
           (unit.factory.repeatType || (stands && (given != OrderKind::Attack || unit.type->builder)));
}

// Two commands leave an order that no click takes back.
bool leavesOrder(const UnitCommand& verb) {
    return verb.gives != OrderKind::None || verb.type == Cmd::DGun || verb.type == Cmd::LandAtAirBase;
}

void applyToUnit(World& world, const UnitCommand& verb, const Command& command) {
    Unit* const unit = ownUnit(world, command.player, command.unit);
    if (!unit || (busyWith(*unit) & ~verb.obeyedWhile) != 0 || !verb.isPossible(world, *unit, command))
        return;
    const auto apply = [&](const Command& c) {
        if (endsWork(verb, *unit, c)) build::cancelBuilds(world, unit->id);
        verb.apply(world, c);
    };

    const int mode = command.flags & net::queueModeMask;
    const bool takesBack = mode != net::queueReplace && (command.flags & net::queueRemove) != 0;
    if (!leavesOrder(verb) || (mode != net::queueFront && !takesBack)) return apply(command);

    // A unit that is to be loaded gets no order itself: its transport does.
    const bool isLoad = verb.gives == OrderKind::Load;
    const Unit* const taker = isLoad ? ownUnit(world, command.player, command.param) : unit;
    if (!taker) return;
    const bool rally = isForItsUnits(*taker, verb.gives);
    const commands::QueuedMatch match{verb.gives, Fixed::fromFloat(command.x), Fixed::fromFloat(command.z),
                                      isLoad ? command.unit : command.param, command.unitType};
    if (takesBack && commands::removeQueuedMatch(world, taker->id, rally, match)) return;
    if (mode != net::queueFront) return apply(command);
    if (command.type == Cmd::Unload && !newestCargo(world, *unit)) return;  // nothing is loaded before it

    Command plain = command;
    plain.goesInFront = true;
    const bool isFirst = (rally ? taker->standing.rallyOrders : taker->orders).empty();
    plain.flags = isFirst ? net::queueReplace : net::queueAppend;
    if (isFirst) return apply(plain);
    commands::insertOrderFront(world, taker->id, rally, [&] { apply(plain); });
}

// ---------------------------------------------------------------------------------------------------------
// One command for many units.

// Those of the player's units that the order names, with a place for each around the point of a shared move.
struct Group {
    std::vector<std::int32_t> ids;
    std::vector<GroupSpot> places;  // empty: all go to the point itself
};

Group gather(World& world, const net::SelectionOrder& order, int player, Fixed x, Fixed z) {
    Group group;
    std::vector<GroupSpotMember> members;
    const bool navigated = world.rules.pathfindingMode == PathfindingMode::Rirozo;
    for (const std::int32_t id : order.members) {
        const Unit* const unit = ownUnit(world, player, id);
        if (!unit) continue;
        group.ids.push_back(id);
        if (order.shape == net::OrderShape::Exact) continue;
        const UnitType& type = *unit->type;
        const bool inConvoy = navigated && nav::suitsNavigator(type);
        members.push_back({.x = unit->x,
                           .z = unit->z,
                           .footprintX = type.footprintX,
                           .footprintZ = type.footprintZ,
                           .spread = !inConvoy && type.maxVelocity > Fixed(),
                           .rirozoGround = inConvoy});
    }
    group.places =
        groupSpots(members, x, z, world.terrain.mapWidth * cellSize, world.terrain.mapHeight * cellSize);
    return group;
}

void applyToMany(World& world, const TypeRegistry& types, const net::Command& carrier) {
    if (!carrier.order || !net::validOrder(*carrier.order)) return;
    const net::SelectionOrder& order = *carrier.order;
    const UnitCommand* const verb = unitCommand(order.templateCommand.type);
    if (!verb) return;

    Command single = checked(world, types, order.templateCommand);
    single.player = carrier.player;
    const Fixed x = Fixed::fromFloat(single.x), z = Fixed::fromFloat(single.z);
    const Group group = gather(world, order, carrier.player, x, z);

    const bool isMove =
        single.type == Cmd::Move || single.type == Cmd::AttackMove || single.type == Cmd::Patrol;
    std::optional<OrderContext>& context = world.movement.orderContext;
    context = OrderContext{
        .orderNumber = order.number, .player = carrier.player, .grouped = isMove, .pointX = x, .pointZ = z};
    for (std::size_t i = 0; i < group.ids.size(); ++i) {
        single.unit = context->memberId = group.ids[i];
        if (!group.places.empty()) {
            single.x = group.places[i].x.toFloat();
            single.z = group.places[i].z.toFloat();
        }
        applyToUnit(world, *verb, single);
    }
    context.reset();
}

}  // namespace

void applyCommand(World& world, const TypeRegistry& types, const net::Command& command) {
    const platform::FloatState floats;
    world.openTick();
    if (command.type == Cmd::Selection) return applyToMany(world, types, command);
    if (const UnitCommand* const verb = unitCommand(command.type))
        return applyToUnit(world, *verb, checked(world, types, command));
    applyToSeat(world, command);
}

void applyEvent(World& world, const net::Event& event) {
    const platform::FloatState floats;
    world.openTick();
    if (event.player >= world.playerCount()) return;
    switch (event.kind) {
        case net::EventKind::AiTookOver:
            world.roster.players[event.player].computer = true;
            return;
        case net::EventKind::OutOfGame:
        case net::EventKind::Left:
            if (hasScenarioOutcomes(world)) scenario::forceDefeat(world, event.player);
            for (const Unit& unit : world.roster.units)
                if (unit.owner == event.player && unit.alive()) {
                    build::cancelBuilds(world, unit.id);
                    combat::stop(world, unit.id);
                }
            return;
    }
}

}  // namespace vh::sim
