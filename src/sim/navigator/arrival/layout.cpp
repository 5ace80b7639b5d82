#include "sim/navigator/arrival/layout.h"

#include "sim/navigator/arrival/layout_rows.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/ground/planes.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <tuple>

namespace vh::sim::nav {

namespace {

constexpr std::size_t largestLaidCrowd = 48;

// Returns the lowest speed of each class, ascending. A class begins where a type is a third faster.
std::vector<Fixed> speedClasses(const World& world, std::span<const std::int32_t> units) {
    std::vector<Fixed> speeds, classes;
    for (const std::int32_t id : units) speeds.push_back(world.unit(id)->type->maxVelocity);
    std::ranges::sort(speeds);
    for (const Fixed speed : speeds)
        if (classes.empty() || 3 * std::int64_t{speed.raw()} >= 4 * std::int64_t{classes.back().raw()})
            classes.push_back(speed);
    return classes;
}

// Returns the members by speed, and those of one speed from the front to the rear.
std::vector<LaidBody> bodiesOf(World& world, const Point& point, std::span<const std::int32_t> units,
                               const Frame& frame, std::span<const Fixed> classes) {
    std::vector<LaidBody> bodies;
    forMembers(world, units, [&](const Unit& unit, const Member& member) {
        const Vec offset = positionOf(unit) - Vec{point.centreX, point.centreZ};
        const auto faster = classes.end() - std::ranges::upper_bound(classes, unit.type->maxVelocity);
        bodies.push_back({unit.id,
                          {static_cast<std::int32_t>(faster), bodyOf(member).span() + cellSize},
                          {frame.along(offset), frame.across(offset)},
                          {}});
    });
    std::ranges::sort(bodies, {}, [](const LaidBody& body) {
        return std::tuple(body.kind.rank, -body.now.along, body.id);
    });
    return bodies;
}

// Returns where the fastest would be on average if the crowd only shrank.
std::int64_t leadersAlong(const Point& point, std::span<const LaidBody> bodies) {
    std::int64_t sum = 0, count = 0;
    for (; at(count) < bodies.size() && bodies[at(count)].kind.rank == 0; ++count)
        sum += bodies[at(count)].now.along;
    return sum / count * point.scaleNum / point.scaleDen;
}

const Plane& planeOfLargest(World& world, std::span<const std::int32_t> units) {
    const Core& core = world.navigator->core;
    const std::int32_t largest =
        std::ranges::max(units, {}, [&](std::int32_t id) { return bodyOf(core.members[id]).size(); });
    return plane(world, core.groups[core.members[largest].groupId].plane);
}

}  // namespace

std::vector<std::int32_t> arrivalLayout(World& world, Point& point, std::span<const std::int32_t> units) {
    const Vec goal = goalOf(point.key), course = goal - Vec{point.centreX, point.centreZ};
    // A squad that moves as a formation keeps the shape that its player gave it.
    const auto keepsShape = [&](std::int32_t id) {
        return rirozoFormationGroup(world, *world.unit(id)) != 0;
    };
    if (units.size() > largestLaidCrowd || course == Vec() || std::ranges::any_of(units, keepsShape))
        return {};
    const std::vector<Fixed> classes = speedClasses(world, units);
    if (classes.size() < 2) return {};

    const Frame frame(course);
    std::vector<LaidBody> bodies = bodiesOf(world, point, units, frame, classes);
    const CrowdMeasures crowd(bodies, point.spread);
    std::uint64_t& work = world.navigator->work.formationWork;
    const LayoutGround ground(planeOfLargest(world, units), goal, frame, crowd.maxSize + 2 * crowd.radius,
                              work);

    RowBlock block(bodies, crowd, ground, leadersAlong(point, bodies));
    const std::optional<std::int64_t> narrowing = ground.narrowing(crowd.radius);
    if (narrowing && block.rearEdge() < *narrowing) return {};
    block.placeAcross();
    block.alignColumns();
    const std::int64_t lane = block.openLane();
    // With three speeds there is much overtaking at the goal, for which the rows must be open to the sides.
    if (classes.size() >= 3 && crowd.maxSize < crowd.frontage.width() && !block.isWalkable(work)) return {};

    const std::vector<std::int32_t> holders = matchSlots(bodies, frame.length);
    point.pushback = lane;
    point.spread += std::abs(block.setBack()) + lane;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        const Vec place = goal + frame.offset(bodies[i].slot.along, bodies[i].slot.across);
        point.layout.push_back({holders[i], place.x, place.z, bodies[i].kind.rank});
    }
    std::ranges::sort(point.layout, {}, &LayoutSlot::unitId);
    return holders;
}

}  // namespace vh::sim::nav
