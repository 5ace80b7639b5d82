/*
 * Finds what lies under the pointer, a point or a box: units, radar blips, wrecks and features.
 * pointerArea first decides whether the minimap or the world is meant, and the matching search
 * follows. The searches fetch rough candidates from a spatial index, test them exactly and keep
 * the best in Best. Unit queries share the buffer found, so a returned span is valid only until
 * the next query and must not be held across one. targetAt joins the results into what an order
 * needs.
 */
#include "client/picking/picker.h"

#include "client/art/game_art.h"
#include "client/picking/markers.h"
#include "client/visuals/effects.h"
#include "client/visuals/features.h"
#include "client/visuals/poses.h"
#include "client/visuals/unit_visuals.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vh::client {
namespace {

constexpr float halfCell = 8;       // world units
constexpr float smallestBox = 12;   // pixels at scale 1
constexpr float corpseMargin = 18;  // world units around a wreck in which a click still raises it

// Keeps the candidate of the lowest rank, and the first of equal ones.
template <class Thing, class Rank = float>
struct Best {
    const Thing* thing = nullptr;
    Rank rank{};

    void offer(const Thing& candidate, const Rank& itsRank) {
        // Until the first offer rank means nothing, so thing is tested first. Only operator< is
        // used, which lets a pair serve as a rank as well.
        if (thing && !(itsRank < rank)) return;
        thing = &candidate;
        rank = itsRank;
    }
};

float squared(float value) { return value * value; }

bool footprintHolds(WorldPoint centre, int cellsX, int cellsZ, float margin, WorldPoint at) {
    // Two cells reach 16 units to either side of the centre, plus the margin. The edge itself
    // still counts.
    return std::abs(at.x - centre.x) <= halfCell * static_cast<float>(cellsX) + margin &&
           std::abs(at.z - centre.z) <= halfCell * static_cast<float>(cellsZ) + margin;
}

bool corpseInSight(const Moment& m, const UnitR& unit) {
    return !unit.alive() && unit.corpseShown && !unit.corpseGone &&
           m.fogCellR(unit.point()) == fog_cell::inSight;
}

bool spriteCovers(const FeatureSprite& sprite, ViewPoint at) {
    // The rectangle is tested first, so a texel is worked out only for a point on the picture.
    if (!sprite.mask || !sprite.rect.holds(at)) return false;
    const auto texel = [](float offset, float length, int texels) {
        // Scales from the drawn size to that of the mask: 30 into a picture 60 wide is texel 10 of
        // 20.
        return static_cast<int>(offset / length * static_cast<float>(texels));
    };
    return sprite.mask->covers(texel(at.x - sprite.rect.x, sprite.rect.w, sprite.mask->width),
                               texel(at.y - sprite.rect.y, sprite.rect.h, sprite.mask->height));
}

bool isRaisable(const Moment& m, const FeatureInst& feature) {
    const sim::FeatType* const type = m.facts.featType(feature.typeIndex);
    // The type can be null and is tested before its fields are read. A burning feature cannot be
    // raised, whatever its type allows.
    return type && feature.tracked && !feature.burning && (type->resurrectable || type->raisedUnit);
}

std::optional<std::int32_t> targetIdOf(const Remains& remains) {
    // The sign tells the two kinds apart: the wreck of unit 7 gives -7 and feature 7 gives 7.
    // reviveTarget in targetAt uses the opposite signs, so the two values must not be exchanged.
    if (remains.corpse) return -remains.corpse->id;
    return remains.feature ? std::optional(remains.feature->id) : std::nullopt;
}

}  // namespace

Picker::Picker(const Control& state, const Pointer& mouse, const GameArt& models, const UnitVisuals& units,
               const Features& mapFeatures, const Effects& fx, const std::vector<std::int32_t>& hiddenDots)
    : control(state),
      pointer(mouse),
      art(models),
      visuals(units),
      features(mapFeatures),
      effects(fx),
      hiddenDotIds(hiddenDots) {}

PointerArea Picker::pointerArea(const Moment& m) const {
    if (!pointer.pointerInWindow || m.viewer.inLobby) return PointerArea::None;
    // The order matters where areas overlap: a panel that lies over the minimap or the world takes
    // the pointer. What belongs to neither map nor view also counts as Hud.
    if (control.hudRects.coverWorldAt(pointer.pointerRaw)) return PointerArea::Hud;
    if (m.layout.minimapRect(m.camera).holds(pointer.pointerRaw)) return PointerArea::Minimap;
    return m.layout.inView(pointer.pointerRaw, m.camera) ? PointerArea::World : PointerArea::Hud;
}

const UnitR* Picker::pointerUnit(const Moment& m) const {
    const PointerArea area = pointerArea(m);
    if (area == PointerArea::Minimap) return minimapUnitAt(m, pointer.pointerRaw);
    // The minimap is searched in window points, the world in view points, hence the conversion in
    // this branch alone.
    return area == PointerArea::World ? unitOrBlipAt(m, m.layout.toView(pointer.pointerRaw)) : nullptr;
}

std::optional<ClickTarget> Picker::pointerTarget(const Moment& m) const {
    const PointerArea area = pointerArea(m);
    if (area == PointerArea::World) return targetAt(m, m.layout.toView(pointer.pointerRaw));
    return area == PointerArea::Minimap ? minimapTargetAt(m, pointer.pointerRaw) : std::nullopt;
}

ViewPoint Picker::pointOf(const Moment& m, const UnitR& unit) const {
    const ViewPoint above = unitScreen(m, visuals, unit);
    // The 12 are world units, so at a zoom of 2 the point lies 24 pixels below the one from
    // unitScreen.
    return {above.x, above.y + 12 * m.camera.zoom};
}

std::span<const std::uint32_t> Picker::unitsBetween(const Moment& m, WorldPoint first,
                                                    WorldPoint last) const {
    // The search is widened by this much on every side, so it can return units outside the asked
    // rectangle. Callers test each candidate themselves.
    const float slack = m.frame.maxMotionExtent;
    m.frame.grid.query(first.x - slack, first.z - slack, last.x + slack, last.z + slack, gridMarks, found);
    return found;
}

std::span<const std::uint32_t> Picker::unitsDrawnNear(const Moment& m, const Rect& box, float reach) const {
    // Until the visuals are ready for picking, all live units are candidates: found is filled with
    // 0, 1, 2 and so on, one index for each.
    if (!visuals.pickReady()) {
        found.resize(m.frame.liveUnits.size());
        std::iota(found.begin(), found.end(), 0);
        return found;
    }
    // Height lifts a body up the screen, so what is drawn here may stand far to the south.
    const float lift = 128 + visuals.flyerPeak() * heightRise;
    const WorldPoint first = m.camera.flat({box.x, box.y}), last = m.camera.flat({box.right(), box.bottom()});
    // Only the far edge gets the lift. With a reach of 8 and a lift of 228, a box that ends at z =
    // 500 is searched down to 736, so that a flyer drawn in the box but standing south of it is
    // found.
    return unitsBetween(m, {first.x - reach, first.z - reach}, {last.x + reach, last.z + reach + lift});
}

std::span<const std::uint32_t> Picker::bodyCandidates(const Moment& m, WorldPoint at) const {
    // Uses the larger of the margins that the callers allow, so one query serves both corpseAt and
    // raiseTargetAt. A largest corpse of 4 cells gives 32 + 18 = 50 units.
    const float reach = halfCell * static_cast<float>(m.frame.maxCorpseExtent) + corpseMargin;
    return unitsBetween(m, {at.x - reach, at.z - reach}, {at.x + reach, at.z + reach});
}

// In world units around the unit's point.
Rect Picker::bodyBox(const sim::UnitType& type) const {
    if (isMobile(type)) return art.unitHitBox(type);
    // The hit box covers every heading, and would swallow the ground around a building.
    const float halfWidth = halfCell * static_cast<float>(type.footprintX);
    const float halfDepth = halfCell * static_cast<float>(type.footprintZ);
    // The roof extends the box upwards only. A building of 4 by 4 cells with a roof of 20 gets a
    // box that begins at -32, -52 and is 64 wide and 84 high.
    const float roof = static_cast<float>(type.modelTopUnits()) * heightRise;
    return {-halfWidth, -halfDepth - roof, 2 * halfWidth, 2 * halfDepth + roof};
}

float Picker::pickBounds(const Moment& m) const {
    // Computed at most once for each frame stamp. The value only grows, so it stays large enough
    // for types measured earlier, even when none of their units is left.
    if (boundsStamp == m.frame.stamp) return bounds;
    boundsStamp = m.frame.stamp;
    const sim::UnitType* last = nullptr;
    for (const UnitR* const unit : m.frame.liveUnits) {
        // Skips runs of the same type cheaply. A type that returns later in the list is caught by
        // measuredTypes.
        if (unit->type == last) continue;
        last = unit->type;
        if (measuredTypes.size() <= last->index) measuredTypes.resize(last->index + 1u);
        if (measuredTypes[last->index]) continue;
        // A type is marked as measured only when the visuals know the unit. Otherwise it is
        // measured again in a later frame, when its real box may be larger.
        measuredTypes[last->index] = visuals.registered(unit->id);  // Until then its box is a standard one.
        const Rect box = bodyBox(*last);
        // Takes the farthest edge from the unit's point: a box from -32, -52 to 32, 32 contributes
        // 52.
        bounds = std::max({bounds, -box.x, -box.y, box.right(), box.bottom()});
    }
    return bounds;
}

const UnitR* Picker::hoveredUnitAt(const Moment& m, ViewPoint at) const {
    // The order of these values is the order of precedence. The rank compares the layer first, so
    // an aircraft hit near its edge still beats a building hit in the middle.
    enum class Layer { HiddenDot, Air, Ground, Structure };
    const float zoom = m.camera.zoom, least = smallestBox * m.layout.s;
    Best<UnitR, std::pair<Layer, float>> best;
    // The bounds are in world units and least is in pixels, so half of least is divided by the
    // zoom before they are added.
    for (const std::uint32_t index :
         unitsDrawnNear(m, {at.x, at.y, 0, 0}, pickBounds(m) + least / 2 / zoom)) {
        const UnitR& unit = *m.frame.liveUnits[index];
        // A click on a busy factory means the factory, not what grows in it.
        if (!isShown(m, unit) || unit.yardId != 0) continue;
        // The binary search needs hiddenDotIds in ascending order. In an unsorted list dots would
        // be missed.
        const bool hidden = std::ranges::binary_search(hiddenDotIds, unit.id);
        // dotSide returns pixels. Dividing by the zoom makes it a box like bodyBox, which is
        // multiplied by the zoom again below.
        const float dot = dotSide(m, *unit.type) / zoom;
        const Rect box =
            hidden || m.camera.farZoom ? Rect{-dot / 2, -dot / 2, dot, dot} : bodyBox(*unit.type);
        const ViewPoint point = pointOf(m, unit);
        // The offset from the middle of the box as a fraction of its width, so 0.5 is the edge. A
        // body 4 pixels wide counts as 12 at scale 1: a pointer 5 pixels away gives 0.42 and still
        // hits.
        const float across = (at.x - point.x - (box.x + box.w / 2) * zoom) / std::max(box.w * zoom, least);
        const float down = (at.y - point.y - (box.y + box.h / 2) * zoom) / std::max(box.h * zoom, least);
        if (std::abs(across) > 0.5f || std::abs(down) > 0.5f) continue;
        const Layer layer = hidden                 ? Layer::HiddenDot
                            : isFlying(unit)       ? Layer::Air
                            : isMobile(*unit.type) ? Layer::Ground
                                                   : Layer::Structure;
        // Squares of fractions, not of pixels: within a layer the unit wins that is hit closest to
        // its middle in proportion to its size.
        best.offer(unit, {layer, squared(across) + squared(down)});
    }
    return best.thing;
}

const UnitR* Picker::blipAt(const Moment& m, ViewPoint at) const {
    // Allows 2 pixels around the blip: at an interface scale of 1 it is 16 wide, so the reach is
    // 10.
    const float reach = blipSide(m) / 2 + 2;
    Best<UnitR> best;
    for (const std::uint32_t index : unitsDrawnNear(m, {at.x, at.y, 0, 0}, reach / m.camera.zoom)) {
        const UnitR& unit = *m.frame.liveUnits[index];
        if (!isBlip(m, unit)) continue;
        const ViewPoint point = pointOf(m, unit);
        const float dx = point.x - at.x, dy = point.y - at.y;
        if (std::abs(dx) <= reach && std::abs(dy) <= reach) best.offer(unit, squared(dx) + squared(dy));
    }
    return best.thing;
}

const UnitR* Picker::unitOrBlipAt(const Moment& m, ViewPoint at) const {
    const UnitR* const unit = hoveredUnitAt(m, at);
    // A unit that is hit always wins over a blip, even if the blip lies nearer to the point.
    return unit ? unit : blipAt(m, at);
}

const UnitR* Picker::minimapUnitAt(const Moment& m, WindowPoint at) const {
    const Rect map = m.layout.minimapRect(m.camera);
    // Without a minimap there is nothing to hit, and this returns before the map size is used as a
    // scale.
    if (map.empty()) return nullptr;
    const MinimapMarkers markers(m, map);
    // unitsDrawnNear expects view points, so the pointer goes from the minimap to the world and
    // from there into the view.
    const ViewPoint inView =
        m.camera.project({(at.x - map.x) / markers.scale, (at.y - map.y) / markers.scale});
    Best<UnitR> best;
    // A marker is at most 3 sides wide, so 1.5 sides from its middle. 2 sides and 2 pixels also
    // cover the border and the rounding, and the scale turns them into world units.
    for (const std::uint32_t index :
         unitsDrawnNear(m, {inView.x, inView.y, 0, 0}, (2 * markers.side + 2) / markers.scale)) {
        const UnitR& unit = *m.frame.liveUnits[index];
        if (!markers.hasMarker(unit) || unit.yardId != 0) continue;
        // markerOf leaves out the border of one pixel, and the negative inset adds it again, so a
        // click on the border counts.
        if (const Rect marker = markers.markerOf(unit); marker.inset(-1).holds(at))
            best.offer(unit,
                       squared(marker.x + marker.w / 2 - at.x) + squared(marker.y + marker.h / 2 - at.y));
    }
    return best.thing;
}

std::vector<const UnitR*> Picker::unitsInBox(const Moment& m, const Rect& box) const {
    std::vector<const UnitR*> units;
    // What counts is the unit's point and not its body, so a small reach is enough.
    for (const std::uint32_t index : unitsDrawnNear(m, box, halfCell)) {
        const UnitR* const unit = m.frame.liveUnits[index];
        // Neither sight nor ownership is tested here. A caller that wants only some of the units
        // must choose them from the result.
        if (!unit->present()) continue;
        if (const ViewPoint point = pointOf(m, *unit); box.touches(point) && !m.camera.overOffMap(point))
            units.push_back(unit);
    }
    return units;
}

const UnitR* Picker::corpseAt(const Moment& m, WorldPoint at, Wanted wanted) const {
    Best<UnitR> best;
    for (const std::uint32_t index : bodyCandidates(m, at)) {
        const UnitR& unit = *m.frame.liveUnits[index];
        // Live units come from the same query and are dropped here, as are wrecks that are out of
        // sight.
        if (!corpseInSight(m, unit)) continue;
        const sim::FeatType* const wreck = m.facts.featType(unit.corpseDef);
        if (wreck && (wanted == Wanted::Anything || wreck->reclaimable) &&
            footprintHolds(unit.point(), unit.corpseFootX, unit.corpseFootZ, halfCell, at))
            best.offer(unit, distanceSq(unit.point(), at));
    }
    return best.thing;
}

const FeatureInst* Picker::featureAt(const Moment& m, ViewPoint at, Wanted wanted) const {
    constexpr float reach = 256;
    const WorldPoint ground = m.ground.pickWorld(m.camera, at);
    // Two searches in one pass: a feature whose picture covers the point wins over one that only
    // has its footprint there.
    Best<FeatureInst> byPicture, byFootprint;
    for (const std::uint32_t index :
         features.pickIndex().query(ground.x - reach, ground.z - reach, ground.x + reach, ground.z + reach)) {
        const FeatureInst& feature = features.all()[index];
        // Limits the candidates to the same square again, whatever else the index returns.
        if (std::abs(feature.x - ground.x) > reach || std::abs(feature.z - ground.z) > reach) continue;
        if ((wanted == Wanted::Reclaimable && !feature.reclaimable) || !featureDrawnR(m, feature)) continue;
        // The picture is taken at the current effects clock, and the mask lets clicks through its
        // gaps. The negated z prefers what stands farther south: z = 300 ranks as -300 and beats
        // 280.
        if (spriteCovers(featureSprite(m, feature, effects.fxClock), at))
            byPicture.offer(feature, -feature.z);
        if (footprintHolds(feature.point(), feature.footprintX, feature.footprintZ, 0, ground))
            byFootprint.offer(feature, distanceSq(feature.point(), ground));
    }
    return byPicture.thing ? byPicture.thing : byFootprint.thing;
}

Remains Picker::remainsAt(const Moment& m, ViewPoint at, Wanted wanted) const {
    const UnitR* const corpse = corpseAt(m, m.ground.pickWorld(m.camera, at), wanted);
    // A wreck comes before a feature, and features are searched only when there is no wreck. At
    // most one of the two is set.
    return {corpse, corpse ? nullptr : featureAt(m, at, wanted)};
}

std::int32_t Picker::raiseTargetAt(const Moment& m, WorldPoint at) const {
    Best<UnitR> best;
    for (const std::uint32_t index : bodyCandidates(m, at)) {
        const UnitR& unit = *m.frame.liveUnits[index];
        // A circle here, unlike the rectangle in corpseAt. A wreck of 2 by 4 cells gives 8 * 4 +
        // 18 = 50 units. The distance is already squared, hence the squared radius.
        const float radius =
            halfCell * static_cast<float>(std::max(unit.corpseFootX, unit.corpseFootZ)) + corpseMargin;
        const float distance = distanceSq(unit.point(), at);
        if (distance < squared(radius) && corpseInSight(m, unit) && isRaisable(m, unit))
            best.offer(unit, distance);
    }
    // 0 stands for no target, and targetAt relies on that before it tries the feature.
    return best.thing ? best.thing->id : 0;
}

ClickTarget Picker::targetAt(const Moment& m, ViewPoint at) const {
    ClickTarget target{m.ground.pickWorld(m.camera, at), unitOrBlipAt(m, at), 0, {}};
    const ArmedOrder armed = control.armedOrder;
    // An armed reclaim order looks for remains even under a unit. With no order armed they are
    // looked for only where no unit is hovered, and any other armed order needs just the point and
    // the unit.
    if (armed != ArmedOrder::Reclaim && (armed != ArmedOrder::None || target.hovered)) return target;

    const bool reclaims = haveReclaimer(m, control.selection), raises = haveResurrector(m, control.selection);
    // Without a selected unit that can use remains the search for them is skipped.
    if (!reclaims && !raises) return target;
    const Remains remains = remainsAt(m, at, Wanted::Reclaimable);
    target.reclaimTarget = targetIdOf(remains);
    // Wrecks are tried first, with their wider margin. A feature is the second choice and goes in
    // with a negative id, so feature 7 becomes -7, while the wreck of unit 7 stays 7.
    if (raises) target.reviveTarget = raiseTargetAt(m, target.point);
    if (raises && target.reviveTarget == 0 && remains.feature && isRaisable(m, *remains.feature))
        target.reviveTarget = -remains.feature->id;
    return target;
}

std::optional<ClickTarget> Picker::minimapTargetAt(const Moment& m, WindowPoint at) const {
    const std::optional<WorldPoint> ground = m.minimapToWorld(at);
    // A point that the minimap cannot place in the world gives no target at all. Otherwise remains
    // are not looked for, so both of their fields stay unset.
    if (!ground) return std::nullopt;
    return ClickTarget{*ground, minimapUnitAt(m, at), 0, {}};
}

}  // namespace vh::client
