#include "sim/navigator/arrival/ring_bend.h"

#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vh::sim::nav {

namespace {

constexpr std::int64_t farthestZone = 10'240;  // Map units beyond the circle in which a zone deflects.
constexpr std::int64_t leastOffset = 8;        // A flow dead on the centre would stop before the disc.
constexpr std::int32_t aimFootprints = 2;

// A zone as one unit sees it. Its centre is given from the unit.
struct Disc {
    Vec centre;
    std::int64_t radius = 0;

    // Returns the distance within which a course counts as leading through the zone.
    std::int64_t influence() const { return radius * 3 / 2; }
};

// True when the course from the origin comes within the disc's influence. `progress` is the dot product of
// the course and its nearest point.
bool touches(const Disc& disc, Vec course, std::int64_t progress) {
    if (progress == 0) return lengthSq(disc.centre) < square(disc.influence());
    if (progress == lengthSq(course)) return lengthSq(disc.centre - course) < square(disc.influence());
    return std::abs(cross(course, disc.centre)) < disc.influence() * lengthOf(course);
}

// Returns the first zone on the course that holds neither of its ends.
std::optional<Disc> zoneAcross(const Claimant& who, Vec course) {
    std::optional<Disc> first;
    std::int64_t soonest = 0;
    for (const RingZone& zone : who.world.navigator->arrival.ringZones) {
        if (zone.softKey == who.group.softKey || zone.owner == who.unit.owner) continue;
        const Disc disc{Vec{zone.x, zone.z} - positionOf(who.unit),
                        zone.radius + bodyOf(who.plane).span() / 2 + cellSize};
        if (lengthSq(disc.centre) <= square(disc.radius) ||
            lengthSq(disc.centre - course) <= square(disc.radius) ||
            lengthSq(disc.centre) > square(disc.influence() + farthestZone))
            continue;
        const std::int64_t progress = std::clamp<std::int64_t>(dot(course, disc.centre), 0, lengthSq(course));
        if (!touches(disc, course, progress) || (first && progress >= soonest)) continue;
        first = disc;
        soonest = progress;
    }
    return first;
}

// True when the ground lets the unit get as far as the zone in a straight line.
bool reachesZone(const Claimant& who, const Disc& disc, Vec course) {
    const std::int64_t length = lengthOf(course);
    std::int64_t along = dot(course, disc.centre) / length;
    const std::int64_t offSq = std::max<std::int64_t>(lengthSq(disc.centre) - square(along), 0);
    if (offSq < square(disc.influence())) along -= rootOf(square(disc.influence()) - offSq);
    return along < 1 ||
           sweep(who.plane, exactly(who.unit), exactly(positionOf(who.unit) + course * along / length));
}

// Returns the direction, at the origin, of an ideal fluid that flows along the course and round the disc.
Vec streamline(const Disc& disc, Vec course, std::int32_t unit) {
    const std::int64_t length = lengthOf(course), along = -dot(course, disc.centre) / length;
    std::int64_t aside = -cross(course, disc.centre) / length;
    // Those who head dead for the centre part to both sides.
    if (std::abs(aside) < leastOffset)
        aside = (aside == 0 ? unit % 2 != 0 : aside > 0) ? leastOffset : -leastOffset;

    const std::int64_t radiusSq = square(disc.radius);
    Vec flow{square(square(aside) + square(along)) + radiusSq * (square(aside) - square(along)),
             -2 * aside * along * radiusSq};
    while (std::max(std::abs(flow.x), std::abs(flow.z)) >= 1 << 16) flow = flow / 2;
    return Vec{course.x * flow.x - course.z * flow.z, course.z * flow.x + course.x * flow.z} / 4;
}

}  // namespace

bool ringBend(const Claimant& claimant, Fixed& aimX, Fixed& aimZ) {
    if (claimant.world.navigator->arrival.ringZones.empty() || movedAside(claimant.unit)) return false;
    const Vec position = positionOf(claimant.unit), course = Vec{aimX.floorInt(), aimZ.floorInt()} - position;
    if (course == Vec()) return false;
    const std::optional<Disc> disc = zoneAcross(claimant, course);
    if (!disc || !reachesZone(claimant, *disc, course)) return false;

    const Vec direction = streamline(*disc, course, claimant.unit.id);
    if (direction == Vec()) return false;
    const Position from = exactly(claimant.unit);
    const Position bent =
        exactly(position + direction * (aimFootprints * bodyOf(claimant.plane).span()) / lengthOf(direction));
    if (!sweep(claimant.plane, from, bent) ||
        !softSweep(claimant.world, claimant.group, claimant.plane, from, bent))
        return false;
    aimX = bent.x;
    aimZ = bent.z;
    return true;
}

}  // namespace vh::sim::nav
