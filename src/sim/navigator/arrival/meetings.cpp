/*
 * Makes two crowds on opposing courses pass each other, each by moving over to its own side. A cue
 * fixes a point's course, the range its members fill across it and the range they are to be
 * squeezed into. From then on meetScan measures both crowds along that stored course, updates
 * progress and look-ahead, and ends the meeting once they have passed or the cues have stopped.
 * Each point plans for itself; its partner is measured but not changed. meetAim turns the state
 * that meetScan left in the point into the aim of one member.
 */
#include "sim/navigator/arrival/meetings.h"

#include "sim/navigator/arrival/frame.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/ground/planes.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <limits>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::size_t leastMembers = 16;
// Needed only to start a meeting. A running one goes on while a single member is under way.
constexpr std::int64_t leastUnderWay = 8;
// How many ticks a meeting outlasts its last cue while the crowds do not yet overlap along the
// course.
constexpr Tick cueLifetime = 90;
constexpr std::int32_t whole = 1000;  // Progress counts in thousandths.

// In map units: a member aims this far ahead and at most half as far to the side.
constexpr std::int64_t aimAhead = 96;
constexpr std::int64_t nearGoal = 2 * aimAhead;
constexpr std::int32_t nearPlaceCells = 32;

// Every crowd moves over to the same side of its own course, so two that come head on make room for each
// other.
std::int64_t sideways(const Frame& frame, Vec position) { return -frame.across(position); }
Vec offsetOf(const Frame& frame, std::int64_t ahead, std::int64_t aside) {
    return frame.offset(ahead, -aside);
}

// The axis stays as it was at the start, so that positions of later ticks compare with the stored
// ranges although the crowd's middle moves.
Frame frameOf(const Point& point) { return Frame({point.meetAxisX, point.meetAxisZ}); }

// The members of a point that are under way, measured in a frame.
struct MemberSpan {
    Extent along, across;
    std::int64_t sumAcross = 0, count = 0;
    std::int64_t maxFoot = 0;  // Map units.
};

// A null point gives a count of 0, which isStillAhead answers with false; so a meeting ends when
// its partner's point is gone.
MemberSpan meetSpan(World& world, const Point* point, const Frame& frame) {
    MemberSpan span;
    if (!point) return span;
    forMembers(world, point->memberIds, [&](const Unit& unit, const Member& member) {
        if (!isUnderWay(member)) return;
        const std::int64_t aside = sideways(frame, positionOf(unit));
        span.along.include(frame.along(positionOf(unit)));
        span.across.include(aside);
        span.sumAcross += aside;
        ++span.count;
        span.maxFoot = std::max<std::int64_t>(span.maxFoot, bodyOf(member).span());
    });
    return span;
}

// The partner counts until its far end, seen along our course, lies behind our rear. The counts
// also keep followProgress from dividing by 0.
bool isStillAhead(const MemberSpan& partner, const MemberSpan& own) {
    return own.count > 0 && partner.count > 0 && partner.along.high >= own.along.low;
}

// Notes how far the crowd has moved over, and lets it begin when the partner is near enough.
void followProgress(Point& point, const MemberSpan& own, const MemberSpan& partner) {
    const std::int64_t way = point.meetToMean - point.meetFromMean,
                       gone = own.sumAcross / own.count - point.meetFromMean;
    // A shift of less than half a cell counts as done, which also avoids a division by 0. When the
    // way is negative, so is the distance gone, and the signs cancel.
    const std::int64_t done =
        std::abs(way) < cellSize / 2 ? whole : std::clamp<std::int64_t>(gone * whole / way, 0, whole);
    // Progress does not fall back during a meeting, even if the mean does because members stop or
    // drop out.
    point.meetProgress = std::max(point.meetProgress, static_cast<std::int32_t>(done));

    // The edge of the crowd that has farthest to go sets the look-ahead for all.
    const std::int64_t longestShift =
        std::max(std::abs(point.meetToHi - point.meetFromLo - point.meetFromWidth),
                 std::abs(point.meetToLo - point.meetFromLo));
    // Twice the shift that remains, so the steepest course goes one unit aside for two ahead. A
    // longest shift of 240 at progress 500 gives 2 * 120 = 240.
    point.meetLead = std::max(2 * (longestShift * (whole - point.meetProgress) / whole), aimAhead);
    // Once open, a meeting stays open even if the gap widens again. With a lead of 240 it opens at
    // a gap of 2 * (240 + 96) = 672.
    point.meetOpen = point.meetOpen || partner.along.low - own.along.high <= 2 * (point.meetLead + aimAhead);
}

// Returns how far to the side the crowd can go, as seen from its middle and from its front.
std::int64_t roomToTheSide(const Plane& ground, const Frame& frame, Vec middle, const MemberSpan& own) {
    std::int64_t limit = own.across.high + own.maxFoot;
    for (const Vec from : {middle, middle + frame.offset(own.along.high - frame.along(middle), 0)}) {
        const std::int64_t start = sideways(frame, from);
        // Steps aside cell by cell until the ground no longer fits. What the first probe line
        // finds shortens the search on the second.
        for (std::int64_t aside = cellSize; start + aside <= limit + 2 * cellSize; aside += cellSize) {
            if (ground.fitsAt(bodyOf(ground).cellAt(from + offsetOf(frame, 0, aside)))) continue;
            // Leaves two of the widest bodies and a cell free before the obstacle. The result can
            // lie below the start of the new range, so the caller has to raise it.
            limit = std::min(limit, start + aside - 2 * own.maxFoot - cellSize);
            break;
        }
    }
    return limit;
}

void meetCue(World& world, Point& point, const CommandKey& otherKey) {
    Navigator& nav = *world.navigator;
    // A running meeting keeps its partner and its plan, whoever the new cue names; only its
    // lifetime is renewed.
    if (point.meetTick != never) {
        point.meetCueTick = world.clock.tick;
        return;
    }
    if (point.memberIds.size() < leastMembers) return;
    Vec sum;
    std::int64_t count = 0;
    const Member* largest = nullptr;
    forMembers(world, point.memberIds, [&](const Unit& unit, const Member& member) {
        if (!isUnderWay(member)) return;
        sum += positionOf(unit);
        ++count;
        if (!largest || member.footprintArea > largest->footprintArea) largest = &member;
    });
    if (count < leastUnderWay) return;
    const Vec middle = sum / count;
    const Frame frame(goalOf(point.key) - middle);
    // So close to the goal there is no way left on which to move over.
    if (frame.length <= nearGoal) return;
    const MemberSpan own = meetSpan(world, &point, frame),
                     partner = meetSpan(world, nav.core.points.find(otherKey), frame);
    if (!isStillAhead(partner, own)) return;

    point.meetTick = point.meetCueTick = world.clock.tick;
    point.meetAxisX = frame.course.x;
    point.meetAxisZ = frame.course.z;
    point.meetWith = otherKey;
    point.meetFromLo = own.across.low;
    point.meetFromWidth = std::max<std::int64_t>(own.across.width(), 1);
    point.meetFromMean = own.sumAcross / own.count;
    // The new range begins one widest body beyond the middle of the old one. A crowd from -200 to
    // 200 with bodies of 40 gets 40 to 240 on open ground, half its old width.
    point.meetToLo = own.across.middle() + own.maxFoot;
    point.meetToHi =
        std::max(point.meetToLo,
                 roomToTheSide(plane(world, nav.core.groups[largest->groupId].plane), frame, middle, own));
    // The mean keeps its relative place in the range: for a mean of 0 in that example, 40 + 200 *
    // 200 / 400 = 140.
    point.meetToMean = point.meetToLo + (point.meetFromMean - point.meetFromLo) *
                                            (point.meetToHi - point.meetToLo) / point.meetFromWidth;
    nav.arrival.meetings.insert(point.key);
    followProgress(point, own, partner);
}

// The first request for each command cues all its points.
void cueRequested(World& world) {
    Navigator& nav = *world.navigator;
    std::vector<MeetRequest>& requests = nav.arrival.meetRequests;
    // Sorting brings the requests of a command together, so that unique leaves one for each.
    std::ranges::sort(requests);
    requests.erase(std::ranges::unique(requests, {}, &MeetRequest::command).begin(), requests.end());
    const auto& byKey = nav.core.points.byKey;
    for (const MeetRequest& request : requests) {
        // With the lowest coordinates, lower_bound finds the first point of the command; the
        // others follow it in the map.
        constexpr Fixed lowest = Fixed::fromRaw(std::numeric_limits<std::int32_t>::min());
        const CommandKey first{static_cast<std::int32_t>(request.command >> 32),
                               static_cast<std::uint32_t>(request.command), lowest, lowest};
        for (auto entry = byKey.lower_bound(first);
             entry != byKey.end() &&
             softKeyOf(entry->first.issuer, entry->first.commandId) == request.command;
             ++entry)
            meetCue(world, nav.core.points[entry->second], request.otherKey);
    }
    requests.clear();
}

// Returns false when the meeting is over.
bool keepMeeting(World& world, Point& point) {
    const Frame frame = frameOf(point);
    const MemberSpan own = meetSpan(world, &point, frame);
    const MemberSpan partner = meetSpan(world, world.navigator->core.points.find(point.meetWith), frame);
    // Without fresh cues the meeting still lasts while the crowds overlap along the course, so
    // members do not turn back in the middle of passing.
    if (isStillAhead(partner, own) &&
        (world.clock.tick - point.meetCueTick <= cueLifetime || own.along.high >= partner.along.low)) {
        followProgress(point, own, partner);
        return true;
    }
    // All else is written anew by the next cue.
    point.meetTick = never;
    // followProgress only ever raises these two, so the next meeting would inherit them.
    point.meetProgress = 0;
    point.meetOpen = false;
    return false;
}

// Returns how far to the side a member is to aim. The crowd is squeezed evenly from its old range into the
// new one, so where the member is now tells where it began, and that where it will end.
std::int64_t sidewaysAim(const Point& point, std::int64_t now) {
    const std::int64_t from = point.meetFromWidth, to = point.meetToHi - point.meetToLo,
                       progress = point.meetProgress;
    // Solves now = began + progress * (ends - began) / whole for began. With ranges -200 to 200
    // and 40 to 240, progress 500 and now 70, shift is 56000, began 0 and ends 140. The divisor
    // would be 0 for a new range without width at full progress.
    const std::int64_t shift = point.meetToLo * from - point.meetFromLo * to;
    const std::int64_t began = (whole * from * now - progress * shift) /
                               std::max<std::int64_t>((whole - progress) * from + progress * to, 1);
    const std::int64_t ends = (began * to + shift) / from;
    // Scales the rest of the way to one aim's length: with a lead of 240, 70 * 96 / 240 = 28.
    return std::clamp((ends - now) * aimAhead / std::max(point.meetLead, aimAhead), -aimAhead / 2,
                      aimAhead / 2);
}

// A member near its own place, and within the crowd's spread if there is one, goes straight to it.
bool isArriving(const Claimant& who, const Point& point, Cell cell) {
    return cellsBetween(cell, who.plane.cellOf(who.member.goalCell)) <= nearPlaceCells &&
           (point.spread <= 0 ||
            lengthSq(positionOf(who.unit) - goalOf(point.key)) <= square(point.spread + aimAhead));
}

bool hasClearLine(const Claimant& who, Cell from, Cell to) {
    const Plane& ground = who.plane;
    MeetMemo& memo = who.member.meetMemo;
    // The line runs between cell centres, so the answer holds for as long as both cells and the
    // plane's version stay the same.
    if (memo.fromCell != ground.indexOf(from) || memo.aimCell != ground.indexOf(to) ||
        memo.planeVersion != ground.builtVersion) {
        const Footprint body = bodyOf(ground);
        memo = {ground.indexOf(from), ground.indexOf(to), ground.builtVersion,
                sweep(ground, exactly(body.centreAt(from)), exactly(body.centreAt(to)))};
    }
    return memo.lineClear;
}

}  // namespace

void meetScan(World& world) {
    Navigator& nav = *world.navigator;
    cueRequested(world);
    for (const CommandKey& key : nav.arrival.contactPoints) {
        Point& point = *nav.core.points.find(key);
        // Requests came first, so a point they have just started keeps their partner here.
        meetCue(world, point, point.contactKey);
        point.contactTick = never;
    }
    nav.arrival.contactPoints.clear();
    std::erase_if(nav.arrival.meetings,
                  [&](const CommandKey& key) { return !keepMeeting(world, *nav.core.points.find(key)); });
}

bool meetAim(const Claimant& claimant, const Field* field, Cell cell, Fixed& aimX, Fixed& aimZ) {
    const Point& point = pointOf(claimant.world, claimant.member);
    if (!point.meetOpen || isArriving(claimant, point, cell)) return false;
    const Frame frame = frameOf(point);
    const std::int64_t aside = sidewaysAim(point, sideways(frame, positionOf(claimant.unit)));
    // Computed in 65536ths of a map unit, the raw scale of Fixed, so that the turn into the course
    // keeps fractions.
    const Vec reach = offsetOf(frame, aimAhead << 16, aside * 65536);
    const Fixed x = claimant.unit.x + Fixed::fromRaw(saturate32(reach.x)),
                z = claimant.unit.z + Fixed::fromRaw(saturate32(reach.z));

    const Cell aim{firstCell(x, claimant.plane.footprintX), firstCell(z, claimant.plane.footprintZ)};
    // The aim must have a lower route value than the unit's cell, so that moving over does not
    // lead away from the goal. The sweep comes last, after the cheaper tests.
    if (!claimant.plane.fitsAt(aim) || (field && field->known(aim) >= field->known(cell)) ||
        !hasClearLine(claimant, cell, aim))
        return false;
    aimX = x;
    aimZ = z;
    return true;
}

}  // namespace vh::sim::nav
