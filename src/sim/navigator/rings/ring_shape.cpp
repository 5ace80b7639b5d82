/*
 * Does the geometry of an attack ring: it orders directions round the target, tells how deep a
 * place lies and finds the ways in. The constructor of `Inroads` surveys the cells and floods
 * inwards from the rim, so that `stepsTo` is afterwards a mere table look-up.
 */
#include "sim/navigator/rings/ring_shape.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>

namespace vh::sim::nav {

namespace {

// One span beyond the rim, which leaves a band for ways to start in: reach 100 and span 32 put the
// rim at 132 and this at 164.
std::int64_t surveyedRadius(const Ring& ring, Footprint footprint) {
    return ring.reach + 2 * footprint.span();
}

}  // namespace

std::int32_t ringAngle(const Ring& ring, Vec offset) {
    const Vec front{ring.frontX, ring.frontZ};
    const std::int64_t ahead = dot(offset, front), aside = cross(offset, front);
    // Both are 0 when the offset or the front has no length, and `share` would then divide by 0.
    if (ahead == 0 && aside == 0) return 0;
    // The share of one leg in the sum of both stands in for the angle: it orders directions just the same.
    const auto share = [&](std::int64_t leg) {
        return static_cast<std::int32_t>(std::abs(leg) * ringQuarter / (std::abs(ahead) + std::abs(aside)));
    };
    // With the front at (10, 0), an offset of (10, 10) has ahead 100 and aside -100, so its angle
    // is 32768 - 65536 = -32768.
    if (aside < 0) return ahead < 0 ? share(aside) - 2 * ringQuarter : share(ahead) - ringQuarter;
    if (ahead >= 0) return share(aside);
    return aside == 0 ? -2 * ringQuarter : share(ahead) + ringQuarter;
}

bool ringInner(const Ring& ring, Footprint footprint, Cell place) {
    return ring.innerOverride != 0 &&
           lengthSq(footprint.centreAt(place) - middleOf(ring)) < square(ring.reach - footprint.span() / 2);
}

Cell outerMouth(const Ring& ring, Footprint footprint, Cell place) {
    const Vec centre = footprint.centreAt(place), offset = centre - middleOf(ring);
    const std::int64_t distance = std::max<std::int64_t>(lengthOf(offset), 1);
    // With a reach of 150, an offset of (60, 80) is 100 long and is stretched by 50/100 to (90,
    // 120).
    return footprint.cellAt(centre + offset * (ring.reach - distance) / distance);
}

Box Inroads::boxOf(const Ring& ring, const Plane& plane) {
    const Footprint footprint = bodyOf(plane);
    return cellsAround(middleOf(ring), surveyedRadius(ring, footprint), footprint)
        .clipped(plane.width, plane.height);
}

Inroads::Inroads(const Ring& ring, const Plane& plane, std::int32_t label, const Survey& survey)
    : box(boxOf(ring, plane)), steps(box.cellCount(), -1) {
    const Footprint footprint = bodyOf(plane);
    std::vector<Ground> ground(steps.size(), Ground::Closed);
    std::vector<Cell> queue;
    forCells(box, [&](Cell cell) {
        const std::int64_t distanceSq = lengthSq(footprint.centreAt(cell) - middleOf(ring));
        if (distanceSq > square(surveyedRadius(ring, footprint)) || !liesIn(plane, label, cell)) return;
        const std::size_t slot = slotIn(box, cell);
        ground[slot] = survey(cell, distanceSq);
        if (ground[slot] == Ground::Closed || distanceSq < square(rimOf(ring, footprint))) return;
        steps[slot] = 0;
        queue.push_back(cell);
    });

    const auto isOpen = [&](Cell cell) {
        return box.contains(cell) && ground[slotIn(box, cell)] != Ground::Closed;
    };
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const Cell from = queue[next];
        if (ground[slotIn(box, from)] != Ground::Through) continue;
        for (const Cell direction : neighbourSteps) {
            const Cell to = from + direction;
            // A diagonal step needs both cells beside it open, so no way cuts a corner. On a
            // straight step those two are `from` and `to`.
            if (!isOpen(to) || stepsTo(to) >= 0 || !isOpen({to.x, from.z}) || !isOpen({from.x, to.z}))
                continue;
            steps[slotIn(box, to)] = stepsTo(from) + 1;
            queue.push_back(to);
        }
    }
}

}  // namespace vh::sim::nav
