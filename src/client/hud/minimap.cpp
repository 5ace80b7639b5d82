/*
 * Draws the map in small, layer upon layer: ground, fog, unit markers, range rings and the frame
 * of the camera's view. buildMinimap moves the ground from a thread into a texture over several
 * frames, and draw goes on with the other layers until it is there. The markers have a texture of
 * their own, painted anew when the census generation or the size changes, while rings are built
 * again for each draw. The sizes and tile colours in picture outlast its pixels, because the
 * ground and fog layers still need them.
 */
#include "client/hud/minimap.h"

#include "client/hud/census.h"
#include "client/hud/paint.h"
#include "client/orders/unit_roles.h"
#include "client/picking/markers.h"
#include "client/picking/picker.h"
#include "client/terrain/fog.h"
#include "client/terrain/terrain_view.h"
#include "client/view/game_data.h"
#include "client/visuals/effects.h"
#include "data/maps/minimap.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vh::client {
namespace {

constexpr int ringSegments = 48;

// Made on the first call and kept. The 49th point lies on the first, so joining neighbours closes
// the circle.
const std::array<SDL_FPoint, ringSegments + 1>& unitCircle() {
    static const auto points = [] {
        std::array<SDL_FPoint, ringSegments + 1> circle{};
        for (std::size_t i = 0; i < circle.size(); ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / ringSegments;
            circle[i] = {std::cos(angle), std::sin(angle)};
        }
        return circle;
    }();
    return points;
}

}  // namespace

Minimap::Minimap(const HudLinks& hudLinks, const Census& counts)
    : links(hudLinks), census(counts), fog(hudLinks.gpu, FogTexture::Look::Plain) {}

// Starts the painting, leaves while it runs and takes it over once it is ready. After a failure
// the future is empty again, so the next try begins from the start, 2000 ms later: one that fails
// at 5000 is repeated at 7000.
void Minimap::buildMinimap(std::uint64_t nowMs) {
    constexpr std::uint64_t retryMs = 2000;
    if (ground || nowMs < retryAtMs) return;
    try {
        // The thread reads the map in place, hence resetMinimap must wait for it, but it gets its
        // own palette and stop token.
        if (!painting.valid())
            painting = std::async(std::launch::async, paintMap, std::cref(links.terrain.map()),
                                  terrain::loadGamePalette(links.data.vfs), stop.get_token());
        if (painting.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        picture = painting.get();
        ground = links.gpu.create(picture.image.width, picture.image.height);
        if (ground && !ground.upload(picture.image.pixels)) ground.reset();
        if (ground) SDL_SetTextureScaleMode(ground.get(), SDL_ScaleModeLinear);
        picture.image = {};
    } catch (const std::exception&) {
        // There was no memory or no thread. The minimap works without its ground meanwhile.
    }
    if (!ground) retryAtMs = nowMs + retryMs;
}

// The order matters. The stop request comes first because emptying the future blocks until the
// thread has ended, and the source is replaced after that because one that was stopped stays
// stopped. Clearing fogColoured lets the next ground set its own greys.
void Minimap::resetMinimap() {
    stop.request_stop();
    painting = {};
    stop = {};
    ground.reset();
    fogColoured = false;
}

void Minimap::draw(const Moment& m) {
    const Paint box(links, {m.layout.minimapBox, m.layout.s});
    box.fill(box.rect, hud_colour::well);
    const Rect map = m.layout.minimapRect(m.camera);
    if (!map.empty()) {
        const Clip clip(links.gpu, map);
        drawStretched(m, ground.get(), picture.mapWidth, picture.mapHeight, map);
        if (!m.viewer.watches()) drawFog(m, map);
        drawMarkers(m, map);
        drawRings(m, map);

        // The camera's point is the upper left corner of the view. Its size goes from window
        // pixels to minimap pixels: with scale 0.05 and zoom 2, shrink is 0.025 and a view 1600
        // wide becomes 40.
        const MinimapMarkers markers(m, map);
        const WindowPoint corner = markers.pointOf({m.camera.x, m.camera.z});
        const float shrink = markers.scale / m.camera.zoom;
        outline(links.gpu,
                {std::round(corner.x), std::round(corner.y),
                 std::round(static_cast<float>(m.layout.view.w) * shrink),
                 std::round(static_cast<float>(m.layout.view.h) * shrink)},
                pureWhite);
    }
    box.outline(box.rect.inset(-std::max(1.0f, std::round(box.k))), hud_colour::edge);
}

bool Minimap::minimapClick(const Moment& m, WindowPoint at) const {
    const std::optional<WorldPoint> point = m.minimapToPicture(at);
    if (point) links.camera.centreOn(*point, m.layout.view);
    return point.has_value();
}

// A layer covers the whole map, of which the clip leaves the part that is ever shown.
void Minimap::drawStretched(const Moment& m, SDL_Texture* layer, float mapWidth, float mapHeight,
                            const Rect& map) const {
    // visW and visH fill the rectangle, and what the layer has beyond them runs over its right and
    // lower edges. With a rectangle 200 wide, a layer of 8192 and visW 8000, it is drawn 204.8
    // wide.
    drawTexture(links.gpu, layer,
                {map.x, map.y, map.w * mapWidth / m.camera.visW, map.h * mapHeight / m.camera.visH});
}

void Minimap::drawFog(const Moment& m, const Rect& map) {
    const FogPlane plane = FogPlane::of(m.frame);
    if (!plane.valid()) return;
    // The explored colours are set once for each ground, as they are worked out from
    // picture.tileColours, which arrives with it.
    if (ground && !std::exchange(fogColoured, true))
        if (const terrain::FogArt* const art = links.fog.art()) {
            std::vector<gaf::Color> greys;
            for (int z = 0; z < plane.height; ++z)
                for (int x = 0; x < plane.width; ++x) {
                    const int tile = std::min(z, picture.tilesHigh - 1) * picture.tilesWide +
                                     std::min(x, picture.tilesWide - 1);
                    const gaf::Color mean = picture.tileColours[static_cast<std::size_t>(tile)];
                    greys.push_back(art->greyToPalette[static_cast<std::size_t>(
                        (mean.red + mean.green + mean.blue) / 4)]);
                }
            fog.setExploredColours(std::move(greys));
        }
    drawStretched(m, fog.sync(plane), static_cast<float>(plane.width * FogPlane::cellSide),
                  static_cast<float>(plane.height * FogPlane::cellSide), map);
}

void Minimap::drawMarkers(const Moment& m, const Rect& map) {
    constexpr float longestSide = 1024;
    // The texture's longer side is held to 1024, and drawing stretches it to the rectangle: 2048
    // by 1536 is painted as 1024 by 768.
    const float shrink = std::min(1.0f, longestSide / std::max(map.w, map.h));
    const int width = std::max(1, static_cast<int>(map.w * shrink)),
              height = std::max(1, static_cast<int>(map.h * shrink));
    const bool resized = markerLayer.width() != width || markerLayer.height() != height;
    if (resized) {
        markerLayer = links.gpu.create(width, height, SDL_TEXTUREACCESS_STREAMING);
        if (markerLayer) SDL_SetTextureBlendMode(markerLayer.get(), SDL_BLENDMODE_BLEND);
    }
    if (!markerLayer) return;
    // The exchange stands first so that it runs even after a resize; otherwise the old generation
    // would stay and the next frame would paint the same again. A new texture has no defined
    // content and must be filled.
    if (std::exchange(markerGeneration, census.generation) != census.generation || resized) {
        collectMarkers(m, {0, 0, static_cast<float>(width), static_cast<float>(height)});
        paintMarkers();
    }
    drawTexture(links.gpu, markerLayer.get(), map);
}

void Minimap::collectMarkers(const Moment& m, const Rect& canvas) {
    // Also the painting order: a later list covers an earlier one, so selected units end on top.
    enum List : std::size_t { Structures, Mobile, Selected };
    for (std::vector<Marker>& list : markerLists) list.clear();
    isSelected.assign(m.frame.units.size(), false);
    for (const std::int32_t id : links.control.selection)
        if (const std::uint32_t slot = m.frame.slot(id); slot != Frame::noSlot) isSelected[slot] = true;

    const auto& hitMarks = links.effects.hitMarks;
    // Units with a hit mark are left out for ticks 0 to 7 of each 16 and shown for 8 to 15, until
    // the tick stored for them.
    const bool blinksOff = (m.frame.tick & 8) == 0 && !hitMarks.empty();
    const MinimapMarkers markers(m, canvas);
    for (const UnitR* const unit : m.frame.liveUnits) {
        if (!markers.hasMarker(*unit)) continue;
        if (blinksOff)
            if (const auto hit = hitMarks.find(unit->id); hit != hitMarks.end() && hit->second > m.frame.tick)
                continue;
        // The live pointers point into frame.units, so the distance from its start is the slot by
        // which isSelected is indexed.
        const bool selected = isSelected[static_cast<std::size_t>(unit - m.frame.units.data())];
        const Rect square = markers.markerOf(*unit);
        markerLists[selected                ? Selected
                    : isMobile(*unit->type) ? Mobile
                                            : Structures]
            .push_back({static_cast<std::int16_t>(square.x), static_cast<std::int16_t>(square.y),
                        static_cast<std::int16_t>(square.w),
                        selected ? pureWhite : m.viewer.playerColor(unit->owner)});
    }
}

void Minimap::paintMarkers() {
    const int width = markerLayer.width(), height = markerLayer.height();
    markerPixels.assign(static_cast<std::size_t>(width * height), {});
    const auto paint = [&](const Marker& marker, int border, SDL_Color colour) {
        // Cut to the layer, as a marker at the edge may reach past it: x 0, side 3 and border 1
        // leave columns 0 to 3.
        const int left = std::max(marker.x - border, 0),
                  right = std::min(marker.x + marker.side + border, width);
        for (int y = std::max(marker.y - border, 0); y < std::min(marker.y + marker.side + border, height);
             ++y)
            for (int x = left; x < right; ++x) markerPixels[static_cast<std::size_t>(y * width + x)] = colour;
    };
    // All borders first, or a crowd would turn black.
    for (const std::vector<Marker>& list : markerLists)
        for (const Marker& marker : list) paint(marker, 1, {0, 0, 0, 255});
    for (const std::vector<Marker>& list : markerLists)
        for (const Marker& marker : list) paint(marker, 0, marker.colour);
    SDL_UpdateTexture(markerLayer.get(), nullptr, markerPixels.data(),
                      width * static_cast<int>(sizeof(SDL_Color)));
}

void Minimap::drawRings(const Moment& m, const Rect& map) {
    constexpr std::size_t mostUnits = 32;
    const MinimapMarkers markers(m, map);
    const Control& control = links.control;
    ringVertices.clear();
    // Looks at the first 32 entries of the selection; one that is gone or not known uses up its
    // place. fixY has 16 bits of fraction, so the shift leaves whole units.
    for (std::size_t i = 0; i < std::min(mostUnits, control.selection.size()); ++i)
        if (const UnitR* const unit = m.frame.unit(control.selection[i]);
            unit && unit->present() && isKnown(m, *unit))
            addRings(markers, markers.pointOf(m.drawnPoint(*unit)),
                     rangeRingStats(m.facts, *unit->type, unit->fixY >> 16,
                                    unit->active && !unit->underConstruction));
    if (control.armedBuild)
        if (const std::optional<ClickTarget> target = links.picker.pointerTarget(m)) {
            const WorldPoint at = target->point;
            addRings(markers, markers.pointOf({at.x, at.z - m.ground.terrainLift(at)}),
                     rangeRingStats(m.facts, *control.armedBuild, static_cast<int>(m.ground.heightAbove(at)),
                                    true));
        }
    drawTriangles(links.gpu, ringVertices);
}

void Minimap::addRings(const MinimapMarkers& markers, WindowPoint centre, const RangeRingStats& stats) {
    static constexpr SDL_FPoint square[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};
    rings.clear();
    appendRangeRings(rings, stats);
    for (const RangeRing& ring : rings) {
        const float radius = static_cast<float>(ring.radius) * markers.scale;
        // Leaves out rings that would be lost among the markers: with side 4 and scale 0.05, those
        // with a radius below 240 world units.
        if (ring.kind == RangeRing::Kind::Sight || radius < 3 * markers.side) continue;
        const std::span<const SDL_FPoint> shape =
            ring.kind == RangeRing::Kind::Coverage ? std::span<const SDL_FPoint>(square) : unitCircle();
        const SDL_Color colour = ringColour(ring);
        for (std::size_t i = 1; i < shape.size(); ++i)
            pushSeg(ringVertices, centre.x + shape[i - 1].x * radius, centre.y + shape[i - 1].y * radius,
                    centre.x + shape[i].x * radius, centre.y + shape[i].y * radius, 1, colour);
    }
}

}  // namespace vh::client
