/*
 * Labels components by scanning the cells in index order and flooding from each unlabelled
 * passable one. The cursor, the pending flood and the phase live in the plane's build, so the work
 * can stop at a budget and go on in a later call. startLabels must come first, since it resets all
 * of these together with the labels.
 */
#include "sim/navigator/grid/labels.h"

#include "sim/navigator/grid/run_fill.h"

#include <algorithm>
#include <limits>

namespace vh::sim::nav {

void startLabels(Plane& plane) {
    plane.labels.assign(plane.fits.size(), noLabel);
    plane.components.clear();
    plane.labelCount = 0;
    plane.build.phase = PlaneBuild::Labels;
    plane.build.cursor = 0;
    plane.build.flood.clear();
}

std::uint64_t advanceLabels(Plane& plane, std::uint64_t budget) {
    PlaneBuild& build = plane.build;
    const std::uint8_t* const fits = plane.fits.data();
    std::int32_t* const labels = plane.labels.edit();
    const std::int32_t width = plane.width, cells = width * plane.height;
    const auto isUnlabelled = [=](CellIndex cell) { return fits[cell] != 0 && labels[cell] == noLabel; };

    std::uint64_t work = 0;
    while (work < budget) {
        if (!build.flood.empty()) {
            const Box run =
                nextRun(build.flood, plane.bounds(), [=](Cell c) { return isUnlabelled(indexOf(c, width)); });
            if (run.empty()) continue;
            // A flood is finished before the cursor moves on, even across calls, so the newest
            // component is the one being filled.
            std::fill_n(labels + indexOf({run.minX, run.minZ}, width), run.width(), plane.labelCount - 1);
            plane.components.back().cells += run.width();
            plane.components.back().box.include(run);
            work += 4 * at(run.width());
        } else if (build.cursor == cells) {
            // This takes a pass with budget left. If the last cell uses the budget up, the phase
            // changes on the next call.
            build.phase = PlaneBuild::Idle;
            break;
        } else if (isUnlabelled(build.cursor)) {
            plane.components.emplace_back();
            ++plane.labelCount;
            build.flood.push_back(plane.cellOf(build.cursor));
        } else {
            // One pass skips at most a row's worth of cells, which bounds the overshoot: with a
            // width of 100, a cursor at 250 stops by 350.
            const CellIndex from = build.cursor, end = std::min(cells, from + width);
            while (build.cursor < end && !isUnlabelled(build.cursor)) ++build.cursor;
            work += at(build.cursor - from);
        }
    }
    return work;
}

void labelPlane(Plane& plane) {
    startLabels(plane);
    advanceLabels(plane, std::numeric_limits<std::uint64_t>::max());
}

}  // namespace vh::sim::nav
