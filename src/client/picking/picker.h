#pragma once

#include "client/orders/click_plan.h"
#include "client/view/camera.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace vh::client {

struct Effects;
struct FeatureInst;
class Features;
class GameArt;
class UnitVisuals;

enum class PointerArea : std::uint8_t { None, World, Minimap, Hud };

// A wreck or a feature; at most one of the two.
struct Remains {
    const UnitR* corpse = nullptr;
    const FeatureInst* feature = nullptr;
};

// Finds what is drawn at a place of the screen. It changes nothing but its scratch lists.
class Picker {
  public:
    // `hiddenDotIds` is the scene's list of the units that it draws as dots because something covers them.
    Picker(const Control& control, const Pointer& pointer, const GameArt& art, const UnitVisuals& visuals,
           const Features& features, const Effects& effects, const std::vector<std::int32_t>& hiddenDotIds);

    PointerArea pointerArea(const Moment& m) const;
    // The unit or radar blip under the pointer, in the world or on the minimap.
    const UnitR* pointerUnit(const Moment& m) const;
    // What a click at the pointer would aim at; empty over the HUD.
    std::optional<ClickTarget> pointerTarget(const Moment& m) const;

    // The middle of the unit's body, dot or blip.
    ViewPoint pointOf(const Moment& m, const UnitR& unit) const;
    // Of units that overlap, hidden ones win, then aircraft, then what moves, then structures.
    const UnitR* hoveredUnitAt(const Moment& m, ViewPoint at) const;
    const UnitR* blipAt(const Moment& m, ViewPoint at) const;
    const UnitR* minimapUnitAt(const Moment& m, WindowPoint at) const;
    // The living units whose points lie in the rectangle of the view, seen or not, in frame order.
    std::vector<const UnitR*> unitsInBox(const Moment& m, const Rect& box) const;

    enum class Wanted { Anything, Reclaimable };
    Remains remainsAt(const Moment& m, ViewPoint at, Wanted wanted) const;
    // The id of the nearest dead unit at that ground point which the selection can resurrect, or 0.
    std::int32_t raiseTargetAt(const Moment& m, WorldPoint at) const;

    // What a click aims at, with the order that is armed now.
    ClickTarget targetAt(const Moment& m, ViewPoint at) const;
    std::optional<ClickTarget> minimapTargetAt(const Moment& m, WindowPoint at) const;

  private:
    // Indices into the frame's `liveUnits`, valid until the next call.
    std::span<const std::uint32_t> unitsBetween(const Moment& m, WorldPoint first, WorldPoint last) const;
    std::span<const std::uint32_t> bodyCandidates(const Moment& m, WorldPoint at) const;
    std::span<const std::uint32_t> unitsDrawnNear(const Moment& m, const Rect& box, float reach) const;
    Rect bodyBox(const sim::UnitType& type) const;
    float pickBounds(const Moment& m) const;
    const UnitR* unitOrBlipAt(const Moment& m, ViewPoint at) const;
    const UnitR* corpseAt(const Moment& m, WorldPoint at, Wanted wanted) const;
    const FeatureInst* featureAt(const Moment& m, ViewPoint at, Wanted wanted) const;

    const Control& control;
    const Pointer& pointer;
    const GameArt& art;
    const UnitVisuals& visuals;
    const Features& features;
    const Effects& effects;
    const std::vector<std::int32_t>& hiddenDotIds;
    mutable std::vector<std::uint64_t> gridMarks;
    mutable std::vector<std::uint32_t> found;
    // How far from its point the box of any unit so far reaches, and the frame for which that was checked.
    mutable float bounds = 0;
    mutable std::uint32_t boundsStamp = 0;
    mutable std::vector<bool> measuredTypes;
};

}  // namespace vh::client
