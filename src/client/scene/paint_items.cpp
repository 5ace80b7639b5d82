#include "client/scene/paint_items.h"

#include "client/scene/unit_place.h"
#include "client/visuals/features.h"

#include <algorithm>
#include <bit>

namespace vh::client {
namespace {

// Pixels beside the view within which a thing may stand and still reach into it.
constexpr float featureMargin = 200;
constexpr float unitMarginAside = 160, unitMarginAbove = 260, unitMarginBelow = 120;

constexpr int indexBits = 29;

// A dead unit stays while its script plays its death, and after that only as a wreck.
bool hasBody(const UnitR& unit) {
    return !unit.stowed() && (unit.deadSeconds < float(unit.corpseFrom) * tickSeconds || unit.corpseShown);
}

PaintItem itemOf(const FeatureInst& feature) {
    return {.depth = feature.z,
            .feature = &feature,
            .layer = feature.low ? paint_layer::low : paint_layer::ground};
}

PaintItem itemOf(const Frame& frame, const UnitVisuals& visuals, const UnitR& unit) {
    const UnitR* const carrier = unit.carrierId != 0 ? frame.unit(unit.carrierId) : nullptr;
    const bool rides = carrier && carrier->alive();
    const UnitR& bearer = rides ? *carrier : unit;
    return {.depth = bearer.z,
            .unit = &unit,
            .layer = isAirborne(visuals, bearer) ? paint_layer::air : paint_layer::ground,
            .after = rides};
}

// Whole numbers sort much faster than records, and the index makes the sort stable without a buffer.
std::uint64_t sortKey(const PaintItem& item, std::size_t index) {
    constexpr std::uint32_t sign = 0x80000000;
    const auto bits = std::bit_cast<std::uint32_t>(item.depth);
    const std::uint32_t depth = bits & sign ? ~bits : bits | sign;
    return ((std::uint64_t(item.layer - paint_layer::low) << 32 | depth) << 1 | item.after) << indexBits |
           index;
}

}  // namespace

void PaintItems::addFeatures(const Moment& m, const Features& features) {
    const Rect band = viewRect(m).inset(-featureMargin);
    const WorldPoint low = m.camera.flat({band.x, band.y}),
                     high = m.camera.flat({band.right(), band.bottom()});
    for (const std::uint32_t index : features.drawIndex().query(low.x, low.z, high.x, high.z)) {
        const FeatureInst& feature = features.all()[index];
        if (band.touches(m.projectGround(feature.point())) && featureDrawnR(m, feature))
            items.push_back(itemOf(feature));
    }
}

void PaintItems::addUnits(const Moment& m, const UnitVisuals& visuals) {
    // An aircraft is drawn far above the point by which it is found.
    const ScreenBand band{-unitMarginAside, -unitMarginAbove, viewRect(m).w + unitMarginAside,
                          viewRect(m).h + unitMarginBelow + visuals.flyerPeak() * heightRise * m.camera.zoom};
    for (const std::uint32_t index : candidates.unitCandidates(m, band)) {
        const UnitR& unit = *m.frame.liveUnits[index];
        if (!hasBody(unit) || !m.viewer.sees(unit) || !visuals.registered(unit.id)) continue;
        const ViewPoint at = m.camera.project(unit.point(), uLiftY(m, visuals, unit));
        if (at.x < band.left || at.x > band.right || at.y < band.top || at.y > band.bottom) continue;
        const FeatureInst* const remains = visuals.remainsPicture(unit.id);
        items.push_back(remains ? itemOf(*remains) : itemOf(m.frame, visuals, unit));
    }
}

void PaintItems::sort() {
    order.clear();
    for (const PaintItem& item : items) order.push_back(sortKey(item, order.size()));
    std::ranges::sort(order);
    sorted.clear();
    for (const std::uint64_t key : order) sorted.push_back(items[key & ((1U << indexBits) - 1)]);
    items.swap(sorted);
}

}  // namespace vh::client
