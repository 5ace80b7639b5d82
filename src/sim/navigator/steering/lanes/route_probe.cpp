/*
 * Follows a member's route field downhill from its unit's cell. A value that is not certain yet is
 * not returned but sets `offRoute`, which stays set from then on. RoutePath shares its probe by
 * reference, so the probe must outlive the path.
 */
#include "sim/navigator/steering/lanes/route_probe.h"

#include "sim/navigator/arrival/places.h"
#include "sim/navigator/fields/descent.h"

#include <algorithm>

namespace vh::sim::nav {

std::int32_t laneCap(const Point& point) {
    constexpr std::int32_t fewestLanes = 2, mostLanes = 10;
    // Three quarters of the root, rounded: 16 refs give (3 * 4 + 2) / 4 = 3 lanes, while 400 give
    // 62 / 4 = 15, which is cut to 10.
    return std::clamp(static_cast<std::int32_t>(3 * rootOf(point.refs) + 2) / 4, fewestLanes, mostLanes);
}

std::optional<std::uint32_t> RouteProbe::valueAt(Cell place) {
    const Reading reading = certainValue(*world.navigator, field, plane, label, plane.indexOf(place));
    offRoute = offRoute || !reading.certain;
    return reading.certain ? std::optional(reading.value) : std::nullopt;
}

RouteSituation RouteProbe::situation() const {
    return {.cell = plane.indexOf(cell),
            .goalCell = member.goalCell,
            .lanes = laneCap(pointOf(world, member)),
            .field = field.serial,
            .fieldVersion = field.version,
            .planeVersion = plane.builtVersion};
}

RoutePath::RoutePath(RouteProbe& probe) : look(probe) {
    way[0] = probe.cell;
    if (probe.field.complete)
        descentAt(probe.member, probe.plane, probe.field, probe.plane.indexOf(probe.cell));
}

bool RoutePath::extendTo(std::size_t length) {
    const Plane& plane = look.plane;
    // `count` starts at 1 for the probe's own cell, and a later call goes on where the last one
    // stopped.
    while (count < std::min(length, longest) && !ended) {
        // The member remembers its way only on a field that does not change any more.
        const Cell last = way[count - 1];
        const CellIndex next =
            look.field.complete
                ? descentStep(look.member, plane, look.field, static_cast<std::int32_t>(count),
                              plane.indexOf(last))
                : descendStrictly(plane, look.field, last, look.member.goalCell, Lanes::Keep, look.offRoute);
        ended = next == noCell;
        if (!ended) way[count++] = plane.cellOf(next);
    }
    // A length above `longest` gives false even if the way has not ended.
    return count >= length;
}

}  // namespace vh::sim::nav
