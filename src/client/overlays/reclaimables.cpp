/*
 * Collects what a reclaim order could target: visible features first, then the wrecks of units,
 * each with its place in fixed point and the cells it covers. A separate test tells for one axis
 * whether a builder's search samples would meet such cells.
 */
#include "client/overlays/reclaimables.h"

#include "client/view/moment.h"
#include "client/visuals/features.h"

#include <cmath>

namespace vh::client {

void listReclaimables(const Moment& m, const Features& features, std::vector<OrderTrailTarget>& out) {
    out.clear();
    const auto add = [&](std::int32_t id, WorldPoint at, const sim::CellRect& cells) {
        if (m.fogCellR(at) == fog_cell::inSight)
            out.push_back({id, sim::Fixed::fromFloat(at.x).raw(), sim::Fixed::fromFloat(at.z).raw(), cells});
    };
    // A feature's id encodes its cell as row * columns + column, so with 100 columns id 305 lies
    // in column 5 of row 3. The minimum of 1 keeps the division valid on an empty map.
    const int columns = std::max(1, m.ground.width());
    for (const FeatureInst& feature : features.all())
        if (feature.drawn && feature.tracked && feature.reclaimable)
            add(feature.id, feature.point(),
                {feature.id % columns, feature.id / columns, feature.footprintX, feature.footprintZ});
    // A wreck is listed under its unit's negated id, which tells it apart from a feature.
    for (const UnitR* unit : m.frame.liveUnits) {
        const sim::FeatType* const wreck = unit->corpseShown ? m.facts.featType(unit->corpseDef) : nullptr;
        if (wreck && wreck->reclaimable)
            add(-unit->id, unit->point(),
                {unit->corpseCellX, unit->corpseCellZ, unit->corpseFootX, unit->corpseFootZ});
    }
}

bool reclaimSampleHits(int cell, int span, float start, float end) {
    constexpr float step = 16;
    // Finds the first sample at or past the near edge of the cells. With start 40 and cell 5,
    // ceil(5 - 2.5) = 3 steps lead to 88, which lies in the cell from 80 to 96, so it hits if end
    // is at least 88. The maximum keeps the first sample from falling before start.
    const float first = start + step * std::max(0.0F, std::ceil(float(cell) - start / step));
    return first <= end && first < step * float(cell + span);
}

}  // namespace vh::client
