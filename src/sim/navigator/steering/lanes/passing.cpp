#include "sim/navigator/steering/lanes/passing.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/drive.h"
#include "sim/navigator/steering/field_watch.h"

#include <array>
#include <optional>
#include <utility>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t passingAhead = 6;  // Cells.
constexpr Tick passingWindow = 300;

// Two enemies on an attack-move are not traffic to each other: they have come to fight.
bool seeksFight(const Unit& unit) { return !unit.orders.empty() && unit.orders.front().fight; }

bool isMarked(const Mover& mover, const std::uint16_t* layers, std::uint16_t sectors) {
    for (std::int32_t owner = 0; owner < PassMarks::owners; ++owner) {
        const bool marches = (layers[owner] & sectors) != 0,
                   fights = (layers[PassMarks::owners + owner] & sectors) != 0;
        if (marches || (fights && (!seeksFight(mover.unit) || mover.world.allied(owner, mover.unit.owner))))
            return true;
    }
    return false;
}

bool marksShowTraffic(const Mover& mover, Cell from, Cell forward) {
    const PassMarks& marks = mover.nav.steering.passMarks;
    if (marks.masks.empty()) return true;
    Box ahead = boxOf(mover.body.at(from + forward));
    ahead.include(boxOf(mover.body.at(from + forward * passingAhead)));
    ahead = ahead.clipped(mover.plane.width, mover.plane.height);
    if (ahead.empty()) return false;

    constexpr int shift = PassMarks::blockShift;
    const std::uint16_t opposed = passOpposed(forward);
    bool found = false;
    forCells({ahead.minX >> shift, ahead.minZ >> shift, ahead.maxX >> shift, ahead.maxZ >> shift},
             [&](Cell block) {
                 found = found ||
                         isMarked(mover, &marks.masks[at(indexOf(block, marks.columns) * PassMarks::layers)],
                                  opposed);
             });
    return found;
}

// True for a member with far to go whose goal lies more than about 112 degrees from this direction.
bool isOncoming(const Mover& mover, std::int32_t id, Cell forward) {
    const Member* const member = mover.nav.core.members.find(id);
    const Unit* const other = member ? mover.world.unit(id) : nullptr;
    if (!other || hasStopped(*member) || member->goalCell == noCell) return false;
    const Cell way = mover.plane.cellOf(member->goalCell) - cellOf(*other);
    const std::int64_t along = dot(wide(forward), wide(way));
    if (along >= 0 || cellsBetween(way, {}) <= homeStretch ||
        100 * square(along) <= 14 * lengthSq(wide(way)) * lengthSq(wide(forward)))
        return false;
    // Its orders come last, for no cache holds them.
    return !other->orders.empty() && (mover.world.allied(other->owner, mover.unit.owner) ||
                                      !seeksFight(mover.unit) || !seeksFight(*other));
}

const Member* firstOncoming(const Mover& mover, Cell from, Cell forward) {
    if (!marksShowTraffic(mover, from, forward)) return nullptr;
    std::int32_t last = 0;
    const auto isNewAndOncoming = [&](std::int32_t id) {
        return std::exchange(last, id) != id && isOncoming(mover, id, forward);
    };
    for (std::int32_t ahead = 1; ahead <= passingAhead; ++ahead)
        if (anyBody(mover.world, mover.body.at(from + forward * ahead), mover.unit.id, isNewAndOncoming))
            return &mover.nav.core.members[last];
    return nullptr;
}

// Two large crowds that have touched move over as wholes; see meetScan.
void noteContact(Mover& mover, const CommandKey& theirs) {
    const CommandKey& ours = mover.member.commandKey;
    if (theirs.issuer < 0 || (theirs.issuer == ours.issuer && theirs.commandId == ours.commandId) ||
        fights(mover.member.missionKind) || !mover.inFormation() || !inLargePart(mover))
        return;
    Point& point = mover.point;
    point.contactKey = point.contactTick == mover.now ? std::min(point.contactKey, theirs) : theirs;
    point.contactTick = mover.now;
    mover.nav.arrival.contactPoints.insert(ours);
}

// Returns the free step to the half right, else to the right, that does not cost the member its route.
std::optional<Cell> stepToTheRight(const Mover& mover, const Aim& aim, Cell forward) {
    const auto keepsRoute = [&](Cell cell) {
        if (!aim.field) return true;
        const std::uint32_t value = aim.field->cellAt(cell);
        return value != unreached &&
               (aim.direct || value <= std::uint64_t{aim.field->cellAt(mover.cell)} + diagonalCost);
    };
    for (const Cell by : {signsOf(forward + rightOf(forward)), rightOf(forward)})
        if (keepsRoute(mover.cell + by) && mover.canStep(by)) return by;
    return std::nullopt;
}

// With few bodies ahead there is time to turn into the side step. Otherwise the unit sheers off as it faces.
bool laneIsLight(const Mover& mover, Cell forward) {
    std::int32_t taken = 0;
    for (const std::int32_t ahead : {1, 2, 3})
        eachBody(mover.world, grownBy(mover.body.at(mover.cell + forward * ahead), 1), mover.unit.id,
                 [&](std::int32_t) { ++taken; });
    return taken <= mover.body.x * mover.body.z;
}

void sheerOff(Mover& mover, Cell forward, Cell by) {
    Member& member = mover.member;
    setVia(mover, mover.cell + by, ViaKind::Flow);
    member.viaPass = true;
    member.viaTurnSlow = laneIsLight(mover, forward);
    member.spotCell = noCell;
    member.flowUntil = mover.now + passingWindow;
    member.flowX = static_cast<std::int8_t>(rightOf(forward).x);
    member.flowZ = static_cast<std::int8_t>(rightOf(forward).z);
    member.why = Why::Pass;
    ++mover.nav.stats.passes;
    drive(mover, {.at = stepAim(mover, mover.cell + by), .steers = member.viaTurnSlow, .passing = true});
}

void driveOn(Mover& mover, const Aim& aim, Cell direction) {
    mover.member.why = Why::Pass;
    mover.member.aimSource = AimSource::Passing;
    drive(mover, {.at = stepAim(mover, mover.cell + direction),
                  .field = aim.field,
                  .direct = aim.direct,
                  .steers = true});
}

// A side step ends on the very border of its cell. A member that then steered back into the lane which it has
// just left would sheer off again in the next tick, and zigzag along that border.
bool staysOutOfLane(Mover& mover, const Aim& aim, Vec way) {
    constexpr std::int64_t nearBorder = 4 << 16;  // Four map units.
    const Cell side{mover.member.flowX, mover.member.flowZ}, along = rightOf(side) * -1;
    if (mover.now >= mover.member.flowUntil || dot(way, wide(side)) >= 0 || dot(way, wide(along)) <= 0)
        return false;
    const Cell next = mover.cellAt(movedBy(mover.unit, strideAlong(way, nearBorder)));
    if (dot(wide(next - mover.cell), wide(side)) >= 0 || !step(mover.plane, mover.cell, along) ||
        !firstOncoming(mover, next, directionOf(way)))
        return false;
    driveOn(mover, aim, along);
    return true;
}

}  // namespace

std::uint16_t passOpposed(Cell direction) {
    // The sectors of all ways that isOncoming accepts, and one more on either side. By x, then z, from -1
    // to 1.
    static constexpr std::array<std::uint16_t, 9> opposed{0xE07F, 0xF81F, 0xFE07, 0x81FF, 0,
                                                          0xFF81, 0x07FE, 0x1FF8, 0x7FE0};
    return opposed[at(3 * (direction.x + 1) + direction.z + 1)];
}

bool passAhead(Mover& mover, const Aim& aim) {
    const Vec way = wayTo(mover.unit, aim.at);
    if (way == Vec{} || cellsBetween(mover.cell, mover.goal()) <= homeStretch) return false;
    const Cell forward = directionOf(way);
    const bool keepsLine = aim.direct && mover.now < mover.member.flowUntil;

    if (const Member* const oncoming = firstOncoming(mover, mover.cell, forward)) {
        const std::optional<Cell> by = stepToTheRight(mover, aim, forward);
        if (by || (keepsLine && mover.canStep(forward))) noteContact(mover, oncoming->commandKey);
        if (by) sheerOff(mover, forward, *by);
        return by || staysOutOfLane(mover, aim, way);
    }
    if (!keepsLine || !mover.canStep(forward)) return staysOutOfLane(mover, aim, way);
    driveOn(mover, aim, forward);
    return true;
}

}  // namespace vh::sim::nav
