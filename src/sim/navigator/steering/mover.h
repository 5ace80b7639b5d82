#pragma once

#include "sim/membership/kinds.h"
#include "sim/navigator/arrival/claimant.h"
#include "sim/navigator/arrival/formation.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/bodies/room.h"
#include "sim/navigator/bodies/trace.h"
#include "sim/navigator/grid/steps.h"
#include "sim/navigator/ground/planes.h"

#include <cstdint>
#include <cstdlib>
#include <optional>

namespace vh::sim::nav {

// A member during its step, with everything looked up once. `cell` stays where the step began.
struct Mover {
    World& world;
    Navigator& nav;
    Unit& unit;
    Member& member;
    Group& group;
    Point& point;
    const Plane& plane;
    const Policy& rules;
    const Tick now;
    const Footprint body;
    const Cell cell;
    const CellIndex here;
    const bool waitedAtPassage = member.admitRef != noVia;  // In its last step.

    Fixed pace;
    Field* const groupField;       // It may not have grown as far as the unit yet.
    const Field* field = nullptr;  // The same, but null until the unit can go by it.

    Mover(World& w, Unit& u, Member& m, Fixed topSpeed)
        : world(w),
          nav(*w.navigator),
          unit(u),
          member(m),
          group(nav.core.groups[m.groupId]),
          point(nav.core.points[m.point]),
          plane(nav::plane(w, group.plane)),
          rules(policy(m.missionKind)),
          now(w.clock.tick),
          body(bodyOf(plane)),
          cell(cellAt({u.x, u.z})),
          here(plane.indexOf(cell)),
          pace(topSpeed),
          groupField(nav.routes.field(group.field)) {}

    Claimant claimant() const { return {world, unit, member, group, plane}; }

    Cell cellAt(Position place) const { return {firstCell(place.x, body.x), firstCell(place.z, body.z)}; }
    Position middleOf(Cell c) const { return exactly(body.centreAt(c)); }
    Cell goal() const { return plane.cellOf(member.goalCell); }
    bool onGoal() const { return here == member.goalCell; }

    bool hasPlace() const { return member.slot >= 0; }
    bool inFormation() const { return isFormation(point); }
    bool isHeld() const { return member.state == MemberState::Held; }
    // True while the unit turns much and gets nowhere. It then does without every optional manoeuvre.
    bool isMilling() const { return unit.motion.headwayLoop; }
    Tick sinceProgress() const { return now - member.progressTick; }
    // True in every `period`-th tick. Units take turns by their ids, so that a tick has its share of them.
    bool hasTurn(Tick period) const { return (now + static_cast<Tick>(unit.id)) % period == 0; }
    // Returns the group's field if it is far enough for some member to go by, else null.
    const Field* readableField() const { return groupField && groupField->readable() ? groupField : nullptr; }
    // Returns the component that a reader of a growing field must be told about.
    std::int32_t goalLabel() const { return groupField->complete ? noLabel : groupComp(group, plane); }

    // True when neither the ground nor a body is in the way of a step in this direction.
    bool canStep(Cell by) const { return step(plane, cell, by) && stepFree(world, unit, cell, cell + by); }
};

// True for the kinds that may stop for a fight at any moment. They do without lanes and the courtesies of a
// march.
constexpr bool fights(MissionKind kind) {
    return kind == MissionKind::Fight || kind == MissionKind::Patrol || policy(kind).follows;
}
// True for a member that will not move on by itself.
constexpr bool hasStopped(const Member& member) {
    return member.state == MemberState::Done || member.state == MemberState::Trapped ||
           member.state == MemberState::Engaged;
}
// Returns for how long the member has shown no sign of life.
constexpr Tick standingFor(const Member& member, Tick now) { return now - std::min(member.standTick, now); }
// Returns for how long its progress windows have found it in the same place.
constexpr Tick stillFor(const Member& member) {
    return member.stillSince == never ? 0 : member.windowTick - member.stillSince;
}

// Within so many cells of its goal a member no longer passes, overtakes or steps aside for oncoming traffic.
constexpr std::int32_t homeStretch = 12;

constexpr std::int32_t signOf(std::int64_t n) { return (n > 0) - (n < 0); }
constexpr Cell signsOf(Cell c) { return {signOf(c.x), signOf(c.z)}; }
constexpr Vec wide(Cell c) { return {c.x, c.z}; }
constexpr std::int64_t cellsApartSq(Cell a, Cell b) { return lengthSq(wide(a - b)); }
// Turns a direction by a quarter, from +x towards +z.
constexpr Cell rightOf(Cell direction) { return {-direction.z, direction.x}; }

// Returns the one of the eight directions that is nearest to a way which is not empty.
inline Cell directionOf(Vec way) {
    const std::int64_t x = std::abs(way.x), z = std::abs(way.z);
    return {5 * x < 2 * z ? 0 : signOf(way.x), 5 * z < 2 * x ? 0 : signOf(way.z)};
}

// Ways between exact positions count in 1/65536 map units.
inline Vec wayTo(const Unit& unit, Position place) {
    return {std::int64_t{place.x.raw()} - unit.x.raw(), std::int64_t{place.z.raw()} - unit.z.raw()};
}
inline Position movedBy(const Unit& unit, Vec way) {
    return {Fixed::fromRaw(saturate32(unit.x.raw() + way.x)),
            Fixed::fromRaw(saturate32(unit.z.raw() + way.z))};
}
// Returns as much of the way as a unit covers in a tick at this speed.
inline Vec strideAlong(Vec way, std::int64_t speed) {
    const std::int64_t length = lengthOf(way);
    return length <= speed ? way : way * speed / length;
}

// Returns the point at which the unit steers to enter a cell. It keeps its place on an axis on which it is in
// line already, so that a step along a wall or a column is straight.
inline Position stepAim(const Mover& mover, Cell cell) {
    const Position middle = mover.middleOf(cell);
    return {cell.x == mover.cell.x ? mover.unit.x : middle.x,
            cell.z == mover.cell.z ? mover.unit.z : middle.z};
}

// Returns this tick's stride towards a neighbouring cell, unless a body is in its way.
inline std::optional<Vec> freeStride(const Mover& mover, Cell cell, std::int64_t speed) {
    const Vec stride = strideAlong(wayTo(mover.unit, stepAim(mover, cell)), speed);
    const Cell entered = mover.cellAt(movedBy(mover.unit, stride));
    return stepFree(mover.world, mover.unit, mover.cell, entered) ? std::optional(stride) : std::nullopt;
}

// Has the member drive to a neighbouring cell before it takes up its route again.
inline void setVia(const Mover& mover, Cell cell, ViaKind kind) {
    Member& member = mover.member;
    member.viaCell = mover.plane.indexOf(cell);
    member.viaKind = kind;
    member.viaTicks = 0;
    member.viaPass = member.viaTurnSlow = member.viaBrisk = false;
}
// Makes the member count as held from the next tick on, with none of its remedies used up.
constexpr void restartHold(Member& member, Tick now) {
    member.restCount = 0;
    member.heldSince = now + 1;
}
// Makes a member that has been given `steps` wait for one tick and then walk them.
constexpr void holdBeforeSteps(Member& member, Tick now) {
    member.stepsTicks = 0;
    member.state = MemberState::Held;
    restartHold(member, now);
}
constexpr bool hasWaypoint(const Member& member) { return member.viaCell != noCell || !member.steps.empty(); }
// Returns the cell to which a manoeuvre leads the member next, if any does.
constexpr CellIndex waypointOf(const Member& member) {
    return member.steps.empty() ? member.viaCell : member.steps.front();
}

// Returns a living unit, or null.
inline const Unit* living(const World& world, std::int32_t id) {
    const Unit* const unit = world.unit(id);
    return unit && unit->alive() && unit->type ? unit : nullptr;
}

}  // namespace vh::sim::nav
