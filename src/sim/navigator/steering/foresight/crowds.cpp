/*
 * Builds the picture of moving crowds that a sweep of the look-ahead reads. measureCrowds walks
 * the points, and trackCrowd derives a velocity from the middle noted on the previous sweep, which
 * is kept in the point. Points that move fast enough become crowds with extents along and across
 * their heading, and are then filed by map bucket and by key. Group sums are taken only if at
 * least one crowd moves. The result must start empty, and its digest is taken last, when
 * everything is filled in.
 */
#include "sim/navigator/steering/foresight/crowds.h"

#include "sim/core/require.h"
#include "sim/navigator/arrival/frame.h"
#include "sim/navigator/arrival/places.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vh::sim::nav {

namespace {

constexpr std::int64_t leastSpeed = cellSize;  // Map units a second.
constexpr std::int64_t bucketMargin = 66;      // Twice the clearance that a group keeps from a crowd.

// Notes where the point's crowd is. Returns its velocity, which takes two such notes in a row.
std::optional<Vec> trackCrowd(World& world, Point& point) {
    Vec sum;
    std::int64_t count = 0;
    forMembers(world, point.memberIds, [&](const Unit& unit, const Member& member) {
        if (!isUnderWay(member)) return;
        sum += positionOf(unit);
        ++count;
    });
    // The flag is renewed even when too few members are under way, so one sweep below leastCrowd
    // breaks the pair and the next velocity needs two fresh notes. Past the return, count is at
    // least 8 and can divide.
    const bool wasSeen = std::exchange(point.crowdSeen, count >= leastCrowd);
    if (!point.crowdSeen) return std::nullopt;
    const Vec middle = sum / count,
              before{std::exchange(point.crowdX, middle.x), std::exchange(point.crowdZ, middle.z)};
    const Tick passed = world.clock.tick - std::exchange(point.crowdTick, world.clock.tick);
    // A middle that moved 60 units in 30 ticks gives 60 * 30 / 30 = 60 units a second. Members
    // that join or leave shift the middle too, and so show up as movement.
    return wasSeen && passed != 0 ? std::optional((middle - before) * ticksPerSecond / passed) : std::nullopt;
}

AwareCrowd crowdOf(World& world, const Point& point, Vec velocity) {
    const Frame frame(velocity);
    AwareCrowd crowd{.pointKey = point.key,
                     .key = softKeyOf(point.key.issuer, point.key.commandId),
                     .x = point.crowdX,
                     .z = point.crowdZ,
                     .vx = velocity.x,
                     .vz = velocity.z,
                     .speed = frame.length};
    // trackCrowd has just counted the same members, so count ends at leastCrowd or more. The
    // caller has also turned away velocities near zero, which would give the frame no direction.
    std::int64_t scatter = 0, count = 0;
    forMembers(world, point.memberIds, [&](const Unit& unit, const Member& member) {
        if (!isUnderWay(member)) return;
        const Vec offset = positionOf(unit) - middleOf(crowd);
        scatter += lengthSq(offset);
        ++count;
        crowd.front = std::max(crowd.front, frame.along(offset));
        // A member 25 units behind the middle has an along of -25 and raises back to at least 25.
        crowd.back = std::max(crowd.back, -frame.along(offset));
        crowd.side = std::max(crowd.side, std::abs(frame.across(offset)));
    });
    crowd.radius = crowdRadius(scatter / count);
    return crowd;
}

// The sum of squares lets the reader get the scatter without a second pass, as the mean square
// less the square of the middle. The count covers only members under way and may be zero, so it
// must be checked before dividing.
AwareAcc sumsOf(World& world, const Group& group) {
    AwareAcc sums;
    forMembers(world, group.members, [&](const Unit& unit, const Member& member) {
        if (!isUnderWay(member)) return;
        const Vec position = positionOf(unit);
        sums.sumX += position.x;
        sums.sumZ += position.z;
        sums.sumSq += lengthSq(position);
        ++sums.count;
        sums.reach =
            std::max(sums.reach, std::int64_t{unit.type->sightDistance} * (world.rules.doubleSight ? 2 : 1));
        // The slowest member that can move sets the pace. Zero means that none was found.
        if (unit.maxSpeed > Fixed() && (sums.pace == 0 || unit.maxSpeed.raw() < sums.pace))
            sums.pace = unit.maxSpeed.raw();
    });
    return sums;
}

void fileCrowds(Aware& aware, const Terrain& terrain) {
    constexpr std::int32_t bucketCells = (1 << Aware::bucketShift) / cellSize;
    // Rounds up, so that a partial bucket at the edge counts: at 64 cells a bucket, a map 130 wide
    // gets (130 + 63) / 64 = 3 columns.
    aware.columns = (terrain.mapWidth + bucketCells - 1) / bucketCells;
    aware.rows = (terrain.mapHeight + bucketCells - 1) / bucketCells;
    aware.buckets.resize(at(aware.columns * aware.rows));
    for (std::uint32_t index = 0; index < aware.crowds.size(); ++index) {
        const AwareCrowd& crowd = aware.crowds[index];
        // The longer of front and back plus the side covers the crowd whichever way it heads. The
        // box spans its whole way over foresightSeconds, so one crowd can be listed in many
        // buckets and readers must remove duplicates.
        const std::int64_t margin = std::max(crowd.back, crowd.front) + crowd.side + bucketMargin;
        forCells(
            bucketsOf(aware, middleOf(crowd), middleOf(crowd) + velocityOf(crowd) * foresightSeconds, margin),
            [&](Cell bucket) { aware.buckets[at(indexOf(bucket, aware.columns))].push_back(index); });
        aware.byKey.emplace_back(crowd.key, index);
    }
    // Readers look keys up by binary search, which needs this order. The entries hold indexes, so
    // the crowds must not be reordered afterwards.
    std::ranges::sort(aware.byKey);
}

std::uint64_t digestOf(const Aware& aware) {
    std::uint64_t digest = hashMix(0x617761726573, aware.crowds.size());  // "awares"
    for (const AwareCrowd& crowd : aware.crowds) {
        digest = hashMix(digest, crowd.key);
        for (const std::int64_t value :
             {crowd.x, crowd.z, crowd.vx, crowd.vz, crowd.back, crowd.front, crowd.side, crowd.radius})
            digest = hashMix(digest, value);
    }
    for (const auto& [group, sums] : aware.sums)
        for (const std::int64_t value : {std::int64_t{group}, sums.sumX, sums.sumZ, sums.pace, sums.count})
            digest = hashMix(digest, value);
    return digest;
}

}  // namespace

std::uint64_t measureCrowds(World& world) {
    Core& core = world.navigator->core;
    Aware& aware = world.navigator->arrival.aware;
    require(aware.crowds.empty() && aware.sums.empty(), "crowds are measured on top of older ones");
    std::uint64_t work = 0;
    for (const auto& [key, id] : core.points.byKey) {
        Point& point = core.points[id];
        // Slow points are tracked as well, which keeps their notes fresh for the next sweep.
        // Points with a negative issuer never form a crowd.
        const std::optional<Vec> velocity = key.issuer >= 0 ? trackCrowd(world, point) : std::nullopt;
        if (!velocity || lengthSq(*velocity) < square(leastSpeed)) continue;
        aware.crowds.push_back(crowdOf(world, point, *velocity));
        work += point.memberIds.size();
    }
    // Without crowds the sums stay empty, and the look-ahead then predicts no group's path.
    if (!aware.crowds.empty()) {
        for (const Group& group : core.groups)
            if (group.memberCount() >= leastCrowd) aware.sums[group.id] = sumsOf(world, group);
        fileCrowds(aware, world.terrain);
    }
    aware.digest = digestOf(aware);
    return work;
}

// The points may come in any order. Positions off the map fall into the nearest edge bucket: -5
// shifts to -1 and is clamped to 0. The clamp needs at least one column and row, so fileCrowds
// must have set them first.
Box bucketsOf(const Aware& aware, Vec a, Vec b, std::int64_t margin) {
    const auto bucket = [](std::int64_t position, std::int32_t count) {
        return static_cast<std::int32_t>(
            std::clamp<std::int64_t>(position >> Aware::bucketShift, 0, count - 1));
    };
    return {
        bucket(std::min(a.x, b.x) - margin, aware.columns), bucket(std::min(a.z, b.z) - margin, aware.rows),
        bucket(std::max(a.x, b.x) + margin, aware.columns), bucket(std::max(a.z, b.z) + margin, aware.rows)};
}

}  // namespace vh::sim::nav
