#pragma once

#include "client/view/moment.h"

// The size and place of what stands for a unit whose body is not drawn. Drawing and picking share them, so
// that a click lands on what is seen.
namespace vh::client {

// The viewer has the unit on radar and does not see it.
inline bool isBlip(const Moment& m, const UnitR& unit) {
    return (unit.onRadar || m.viewer.revealRadar) && !m.viewer.sees(unit) && unit.present();
}

// In pixels.
float blipSide(const Moment& m);
float dotSide(const Moment& m, const sim::UnitType& type);

// Lays out the units on a minimap that is drawn in `map`.
class MinimapMarkers {
  public:
    MinimapMarkers(const Moment& moment, const Rect& map);

    bool hasMarker(const UnitR& unit) const {
        return unit.present() && (m.viewer.sees(unit) || isBlip(m, unit));
    }
    // Returns the unit's marker without its border of one pixel, in whole pixels and in the space of `map`.
    Rect markerOf(const UnitR& unit) const;
    WindowPoint pointOf(WorldPoint ofPicture) const {
        return {area.x + ofPicture.x * scale, area.y + ofPicture.z * scale};
    }

    const float scale;  // Pixels for a world unit.
    const float side;   // Of the smallest marker.

  private:
    const Moment& m;
    Rect area;
};

}  // namespace vh::client
