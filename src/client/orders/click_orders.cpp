/*
 * Turns the plan of a click, with one action for each selected unit, into commands. issueClickPlan
 * gathers the units that share an action into runs, and issueRun builds and issues the commands of
 * one run at a time. A run of moves, fights or patrols is treated as a group, whose members may
 * get separate spots around the clicked point. The whole click shares one batch and gives one
 * reply.
 */
#include "client/orders/click_orders.h"

#include "client/view/moment.h"
#include "sim/commands/group_spots.h"
#include "sim/planes/terrain_height.h"
#include "sim/world/world_state.h"

#include <algorithm>

namespace vh::client {
namespace {

using net::Cmd;
using sim::Fixed;
using Units = std::vector<const UnitR*>;

// In 16.16 map units: that of the ground, or of the water above it.
std::int32_t unloadHeight(const Ground& ground, WorldPoint at) {
    const std::int32_t land = sim::retailTerrainHeight(
        Fixed::fromFloat(at.x), Fixed::fromFloat(at.z), ground.width(), ground.height(),
        [&](std::int32_t x, std::int32_t z) {
            // The heights are stored row by row, so z is multiplied by the width.
            return ground.heights()[static_cast<std::size_t>(z * ground.width() + x)];
        });
    // Over water the surface counts: land at 30 under a sea level of 45 gives 45, which is 2949120
    // in 16.16.
    return Fixed::fromInt(std::max<std::int32_t>(land, ground.seaLevel())).raw();
}

net::Command commandFor(const Moment& m, ClickAction action, std::int32_t unit, const ClickTarget& target) {
    // Without a hovered unit the id is 0. The actions that name a hovered unit therefore rely on
    // the plan to choose them only when there is one.
    const std::int32_t hovered = target.hovered ? target.hovered->id : 0;
    const auto on = [&](Cmd kind, std::int32_t id) {
        return net::Command{.type = kind, .unit = unit, .param = id};
    };
    const auto at = [&](Cmd kind, std::int32_t param = 0) {
        return net::Command{
            .type = kind, .unit = unit, .param = param, .x = target.point.x, .z = target.point.z};
    };
    switch (action) {
        case ClickAction::Attack:
            return on(Cmd::Attack, hovered);
        case ClickAction::Suppress:
            return at(Cmd::Suppress);
        case ClickAction::Assist:
            return on(Cmd::Assist, hovered);
        case ClickAction::Repair:
            return on(Cmd::Repair, hovered);
        case ClickAction::AirBase:
            return on(Cmd::LandAtAirBase, hovered);
        case ClickAction::Load:
            // The roles are swapped here: the command goes to the hovered unit, the cargo, and
            // names the selected unit as its transport.
            return {.type = Cmd::Load, .unit = hovered, .param = unit};
        case ClickAction::Guard:
            return on(Cmd::Guard, hovered);
        case ClickAction::Revive:
            return on(Cmd::Resurrect, target.reviveTarget);
        case ClickAction::Reclaim:
            // The target is dereferenced unchecked, so a plan may contain Reclaim only with a
            // reclaim target set.
            return on(Cmd::Reclaim, *target.reclaimTarget);
        case ClickAction::ReclaimUnit:
            return on(Cmd::ReclaimUnit, hovered);
        case ClickAction::Capture:
            return on(Cmd::Capture, hovered);
        case ClickAction::DgunUnit:
            return on(Cmd::DGun, hovered);
        case ClickAction::DgunPoint:
            return at(Cmd::DGun);
        case ClickAction::Unload:
            // An unload has no target id, and its parameter carries the height of the place
            // instead.
            return at(Cmd::Unload, unloadHeight(m.ground, target.point));
        case ClickAction::Fight:
            return at(Cmd::AttackMove);
        case ClickAction::Patrol:
            return at(Cmd::Patrol);
        case ClickAction::Move:
        case ClickAction::None:
            break;
    }
    return at(Cmd::Move);
}

// Gives each command of a group its own place around the point. `commands` and `units` run in step.
void spreadOut(const Moment& m, const Units& units, WorldPoint point, std::vector<net::Command>& commands) {
    constexpr int largestNavigated = 8;  // cells
    Units byId = units;
    // Sorting by id makes the spots independent of the order of selection, and the search below
    // needs it. `members` and `spots` keep the same order, so one index serves all three.
    std::ranges::sort(byId, {}, &UnitR::id);
    std::vector<sim::GroupSpotMember> members;
    for (const UnitR* const unit : byId) {
        const sim::UnitType& type = *unit->type;
        // The longer side decides: a ground unit of 8 by 8 cells can be navigated, one of 9 by 2
        // cannot.
        const bool navigated = m.facts.pathfindingMode == sim::PathfindingMode::Rirozo && !type.canFly &&
                               std::max(type.footprintX, type.footprintZ) <= largestNavigated;
        members.push_back({Fixed::fromFloat(unit->x), Fixed::fromFloat(unit->z), type.footprintX,
                           type.footprintZ, !navigated && isMobile(type), navigated});
    }
    const std::vector<sim::GroupSpot> spots =
        sim::groupSpots(members, Fixed::fromFloat(point.x), Fixed::fromFloat(point.z),
                        m.ground.width() * sim::cellSize, m.ground.height() * sim::cellSize);
    for (net::Command& command : commands) {
        // The lookup does not check for a match, so each command must belong to one of the
        // `units`.
        const auto i = static_cast<std::size_t>(std::ranges::lower_bound(byId, command.unit, {}, &UnitR::id) -
                                                byId.begin());
        // Members without `spread` keep the clicked point itself as their goal.
        if (!members[i].spread) continue;
        command.x = spots[i].x.toFloat();
        command.z = spots[i].z.toFloat();
    }
}

void issueRun(OrderIssuer& orders, const Moment& m, const ClickPlan& plan, ClickAction action,
              const Units& units) {
    // The commands are collected before any is issued, because the spots depend on the whole
    // group.
    std::vector<net::Command> commands;
    for (const UnitR* const unit : units) commands.push_back(commandFor(m, action, unit->id, plan.target));
    if (action == ClickAction::Move || action == ClickAction::Fight || action == ClickAction::Patrol) {
        net::ClickShape& shape = orders.clickShape();
        (plan.click.armed == ArmedOrder::None ? shape.formation : shape.spread) = true;
        shape.x = plan.target.point.x;
        shape.z = plan.target.point.z;
        spreadOut(m, units, plan.target.point, commands);
    }
    for (net::Command& command : commands) {
        // Each entry yields a single command, so all can carry the click's own queue mode; nothing
        // has to be switched to appending as with a box.
        command.flags = plan.click.queue;
        orders.issue(m, std::move(command));
    }
}

std::string_view answerTo(const ClickPlan& plan) {
    // One attacking unit is enough for the attack reply, even if the rest of the group only moves.
    const bool attacks = std::ranges::any_of(
        plan.entries, [](const ClickPlan::Entry& entry) { return entry.action == ClickAction::Attack; });
    const ArmedOrder armed = plan.click.armed;
    if (attacks || armed == ArmedOrder::Attack || armed == ArmedOrder::Dgun) return "attack";
    return armed == ArmedOrder::Patrol ? "patrol" : armed == ArmedOrder::Guard ? "guard" : "move";
}

}  // namespace

Reply issueClickPlan(OrderIssuer& orders, const Moment& m, const ClickPlan& plan) {
    const OrderIssuer::Batch batch = orders.openBatch();
    std::vector<ClickPlan::Entry> entries = plan.entries;
    // The loop below joins only neighbours, so equal actions must be brought together: Move,
    // Attack, Move makes two runs and not three. The stable sort keeps the plan's order within an
    // action. It works on a copy, as the plan is constant.
    std::ranges::stable_sort(entries, {}, &ClickPlan::Entry::action);
    std::vector<std::int32_t> acknowledged;
    for (auto next = entries.begin(); next != entries.end();) {
        const ClickAction action = next->action;
        Units units;
        // The first entry always matches its own action, so `next` advances at least once and the
        // outer loop ends.
        for (; next != entries.end() && next->action == action; ++next) {
            units.push_back(next->unit);
            acknowledged.push_back(next->unit->id);
        }
        issueRun(orders, m, plan, action, units);
    }
    // The units are acknowledged in the sorted order, the same in which their runs were issued.
    return {orders.ackUnit(acknowledged), answerTo(plan)};
}

}  // namespace vh::client
