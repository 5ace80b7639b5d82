#include "client/picking/markers.h"

#include "client/orders/unit_roles.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

float markerScale(const Moment& m) { return std::clamp(m.prefs.uiScale, 0.5f, 2.0f); }

// Marks that grew with the map would make one patch of an army also where there is room to tell its units
// apart.
constexpr float largestMark = 4;

float longerSide(const sim::UnitType& type) {
    return sim::cellSize * static_cast<float>(std::max(type.footprintX, type.footprintZ));
}

}  // namespace

// A multiple of 4 pixels and at least 8: a scale of 1 gives 16, and a scale of 2 gives 32.
float blipSide(const Moment& m) { return 4 * std::max(2.0f, std::round(4 * markerScale(m))); }

float dotSide(const Moment& m, const sim::UnitType& type) {
    const float s = markerScale(m), body = 0.75f * longerSide(type);
    // A longer side of 32 gives a body of 24. At s = 1 and zoom 0.25 the dot is min(8.4, 6) = 6,
    // and further out it stops shrinking at 4.
    return std::max(4 * s, std::min(s * 0.35f * body, body * m.camera.zoom));
}

MinimapMarkers::MinimapMarkers(const Moment& moment, const Rect& map)
    : scale(map.w / std::max(1.0f, moment.camera.visW)),
      side(std::clamp(std::round(std::max(map.w, map.h) / 64), 2.0f,
                      std::round(largestMark * markerScale(moment)))),
      m(moment),
      area(map) {}

Rect MinimapMarkers::markerOf(const UnitR& unit) const {
    // A building known only from radar gets the smallest marker, so its size does not show.
    const bool showsFootprint = !isMobile(*unit.type) && m.viewer.sees(unit);
    const float size =
        showsFootprint ? std::clamp(std::round(longerSide(*unit.type) * scale), side, 3 * side) : side;
    // Height moves the marker up the map, just as it lifts a body on the screen.
    const WindowPoint centre =
        pointOf({unit.x, unit.z - sim::Fixed::fromRaw(unit.fixY).toFloat() * heightRise});
    return {std::floor(centre.x - size / 2 + 0.5f), std::floor(centre.y - size / 2 + 0.5f), size, size};
}

}  // namespace vh::client
