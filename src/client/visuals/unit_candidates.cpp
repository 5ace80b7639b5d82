#include "client/visuals/unit_candidates.h"

#include "client/view/moment.h"

namespace vh::client {

std::span<const std::uint32_t> UnitCandidates::unitCandidates(const Moment& m, const ScreenBand& band) {
    // A pixel and a map unit more, for rounding. What stands high is drawn north of its place.
    const float margin = 1 / m.camera.zoom + 1;
    const WorldPoint northWest = m.camera.flat({band.left, band.top});
    const WorldPoint southEast = m.camera.flat({band.right, band.bottom});
    found.clear();
    m.frame.grid.query(northWest.x - margin, northWest.z - margin, southEast.x + margin,
                       southEast.z + m.ground.mostLift() + margin, marks, found);
    return found;
}

}  // namespace vh::client
