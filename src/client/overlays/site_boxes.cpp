/*
 * Draws footprints as double-lined boxes, either for the things that obstruct a building site or
 * for the ghosts of the building in hand. Both public methods clear the same vertex list, fill it
 * through push and draw it in one go, so neither leaves anything for the other. Features and
 * buildings are first narrowed by a spatial query over a widened view, then push drops the boxes
 * that miss the real view.
 */
#include "client/overlays/site_boxes.h"

#include "client/orders/unit_roles.h"
#include "client/scene/unit_place.h"
#include "client/view/site_place.h"
#include "client/visuals/features.h"

namespace vh::client {
namespace {

constexpr float halfCell = 8;
// Half the side of the largest footprint that is still boxed when its middle is out of view, in world units.
constexpr float footprintReach = 512;

// The top and bottom strips take the full width and the side strips fit between them. No pixel is
// covered twice, which would show as darker corners in translucent colours.
void pushFrame(Vertices& list, const Rect& area, float thickness, SDL_Color colour) {
    const Rect hole = area.inset(thickness);
    // A box too small to have a hole is filled instead.
    if (hole.empty()) return pushBox(list, area.x, area.y, area.right(), area.bottom(), colour);
    pushBox(list, area.x, area.y, area.right(), hole.y, colour);
    pushBox(list, area.x, hole.bottom(), area.right(), area.bottom(), colour);
    pushBox(list, area.x, hole.y, hole.x, hole.bottom(), colour);
    pushBox(list, hole.right(), hole.y, area.right(), hole.bottom(), colour);
}

}  // namespace

void SiteBoxes::drawObstacles(const Moment& m) {
    vertices.clear();
    pushFeatures(m);
    pushBuildings(m);
    forEachQueuedBuild(m.frame, hudPlayer(control, m.frame, m.viewer),
                       [&](const sim::UnitType& type, WorldPoint at) {
                           push(m, projectSite(m, type, at), type.footprintX, type.footprintZ,
                                {{150, 255, 210, 220}, {112, 191, 157, 220}});
                       });
    drawTriangles(gpu, vertices);
}

void SiteBoxes::drawGhostBoxes(const Moment& m, const sim::UnitType& type, std::span<const Ghost> ghosts) {
    vertices.clear();
    for (const Ghost& ghost : ghosts) {
        const SDL_Color colour = ghost.fits ? SDL_Color{70, 240, 90, 255} : SDL_Color{240, 50, 40, 255};
        // Both lines get the same colour here, so a ghost's frame looks like a single line of
        // double thickness.
        push(m, projectSite(m, type, ghost.at), type.footprintX, type.footprintZ, {colour, colour});
    }
    drawTriangles(gpu, vertices);
}

void SiteBoxes::pushFeatures(const Moment& m) {
    // A negative inset widens the view, so that a feature whose middle is outside but whose box
    // reaches in is still found.
    const Rect band = viewRect(m).inset(-footprintReach * m.camera.zoom);
    // The feature index is queried in map coordinates, so the corners of the band are taken back
    // from the screen to the ground.
    const WorldPoint low = m.camera.flat({band.x, band.y}),
                     high = m.camera.flat({band.right(), band.bottom()});
    for (const std::uint32_t index : features.drawIndex().query(low.x, low.z, high.x, high.z)) {
        const FeatureInst& feature = features.all()[index];
        if (feature.tracked && feature.blocking && !feature.reclaimable && featureDrawnR(m, feature))
            push(m, m.projectGround(feature.point()), feature.footprintX, feature.footprintZ,
                 {{200, 220, 120, 170}, {150, 165, 90, 170}});
    }
}

void SiteBoxes::pushBuildings(const Moment& m) {
    // This query takes the band in screen coordinates, unlike the one for features.
    const Rect band = viewRect(m).inset(-footprintReach * m.camera.zoom);
    for (const std::uint32_t index :
         candidates.unitCandidates(m, {band.x, band.y, band.right(), band.bottom()})) {
        const UnitR& unit = *m.frame.liveUnits[index];
        if (unit.present() && !isMobile(*unit.type) && m.viewer.sees(unit))
            push(m, m.camera.project(unit.point(), uLiftY(m, visuals, unit)), unit.type->footprintX,
                 unit.type->footprintZ, {{70, 240, 90, 200}, {52, 180, 67, 200}});
    }
}

// Sizes scale with the zoom: 3 by 2 cells at zoom 2 give half sides of 48 and 32, so a box of 96
// by 64 pixels.
void SiteBoxes::push(const Moment& m, ViewPoint centre, int cellsWide, int cellsDeep, Colours colours) {
    const float halfWidth = float(cellsWide) * halfCell * m.camera.zoom,
                halfDepth = float(cellsDeep) * halfCell * m.camera.zoom;
    const Rect box(centre.x - halfWidth, centre.y - halfDepth, 2 * halfWidth, 2 * halfDepth),
        view = viewRect(m);
    if (!SDL_HasIntersectionF(&box, &view)) return;
    // Lines grow with the zoom but never get thinner than a pixel. The inner frame starts where
    // the outer one ends.
    const float thickness = std::max(1.0F, m.camera.zoom);
    pushFrame(vertices, box, thickness, colours.outer);
    pushFrame(vertices, box.inset(thickness), thickness, colours.inner);
}

}  // namespace vh::client
