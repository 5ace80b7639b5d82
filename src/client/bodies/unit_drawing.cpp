// The half of Bodies that draws units one by one: those that are special, faded, or not yet there.

#include "client/art/game_art.h"
#include "client/bodies/bodies.h"
#include "client/bodies/emotes.h"
#include "client/view/moment.h"
#include "client/view/site_place.h"
#include "sim/types/unit_type.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr Uint8 silhouetteAlpha = 70;

// The part of the viewport that may be drawn in.
SDL_Rect visibleArea(const Gpu& gpu) {
    SDL_Rect area{};
    if (SDL_RenderIsClipEnabled(gpu.renderer())) {
        SDL_RenderGetClipRect(gpu.renderer(), &area);
        return area;
    }
    SDL_RenderGetViewport(gpu.renderer(), &area);
    return {0, 0, area.w, area.h};
}

void drawWithin(const Gpu& gpu, SDL_Rect area, auto&& draw) {
    if (area.w <= 0 || area.h <= 0) return;
    SDL_Rect before{};
    const bool clipped = SDL_RenderIsClipEnabled(gpu.renderer());
    SDL_RenderGetClipRect(gpu.renderer(), &before);
    SDL_RenderSetClipRect(gpu.renderer(), &area);
    draw();
    SDL_RenderSetClipRect(gpu.renderer(), clipped ? &before : nullptr);
}

// The heading, in radians, that the simulation gives a new site of the type, but for its random spread.
float headingOfNew(const sim::UnitType& type) {
    constexpr int halfTurn = 0x8000;
    return static_cast<float>((type.spawnHeadingBase - halfTurn) * radiansPerBam);
}

SDL_Color ghostColour(SDL_Color own, GhostTint tint) {
    const auto share = [](Uint8 level, float part) { return static_cast<Uint8>(level * part); };
    if (tint == GhostTint::Allowed) return {share(own.r, 0.55F), share(own.g, 0.8F), own.b, 130};
    return {static_cast<Uint8>(std::min(255, share(own.r, 0.6F) + 110)), share(own.g, 0.3F),
            share(own.b, 0.3F), 150};
}

}  // namespace

void Bodies::drawUnit(const Moment& m, const UnitR& unit, std::uint8_t alpha) {
    if (unit.underConstruction && !unit.buildStarted)
        return drawGhostAt(m, *unit.type, unit.point(), GhostTint::Allowed, unit.owner);
    const UnitGeom* geom = geometry.find(unit.id);
    if (!geom || !geom->key.mesh) return;
    if (!geom->behindWall) return drawBody(m, unit, *geom, alpha);

    const SDL_Rect area = visibleArea(gpu);
    const int above = static_cast<int>(std::clamp<float>(geom->wallY - area.y, 0, area.h));
    drawWithin(gpu, {area.x, area.y, area.w, above}, [&] { drawBody(m, unit, *geom, alpha); });
    drawWithin(gpu, {area.x, area.y + above, area.w, area.h - above},
               [&] { drawSilhouette(*geom, m.viewer.playerColor(unit.owner)); });
}

void Bodies::drawBody(const Moment& m, const UnitR& unit, const UnitGeom& geom, std::uint8_t alpha) {
    if (unit.disco || unit.headbang) drawEmoteDisc(gpu, m, unit, geom.anchor);
    if (geom.nanoframe) nanoTextures.draw(gpu, unit.id, geom.nano, geom.place);
    else if (alpha == 255) runs.drawBody(geom.runs, geom.vertices);
    else drawFadedBody(geom, alpha);
}

void Bodies::drawFadedBody(const UnitGeom& geom, std::uint8_t alpha) {
    const auto faded = [&](Uint8 level) { return static_cast<Uint8>((level * alpha + 127) / 255); };
    const std::span<const SDL_Vertex> vertices = geom.drawnVertices();
    scratch.assign(vertices.begin(), vertices.end());
    if (!geom.impostor.texture) {
        for (SDL_Vertex& vertex : scratch) vertex.color.a = faded(vertex.color.a);
        return runs.drawBody(geom.runs, scratch);
    }
    // The colours of an impostor are multiplied by their alpha already, so they fade with it.
    for (SDL_Vertex& vertex : scratch) vertex.color = {alpha, alpha, alpha, alpha};
    renderTriangles(gpu, geom.impostor.texture, scratch);
}

void Bodies::drawSilhouette(const UnitGeom& geom, SDL_Color colour) {
    scratch.clear();
    for (const SDL_Vertex& vertex : geom.vertices)
        scratch.push_back({vertex.position, withAlpha(colour, silhouetteAlpha), {}});
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);
    renderTriangles(gpu, nullptr, scratch);
}

void Bodies::drawGhostAt(const Moment& m, const sim::UnitType& type, WorldPoint point, GhostTint tint,
                         std::optional<int> player) {
    const Visual* visual = art.loadVisual(type.modelName);
    if (!visual) return;
    const ViewPoint origin = projectSite(m, type, point);
    const ScreenPlace place{{origin.x, origin.y}, m.camera.zoom};
    const Rect box = visual->hitBox;
    const SDL_FPoint least = place({box.x, box.y}), most = place({box.right(), box.bottom()});
    const SDL_Rect area = visibleArea(gpu);
    if (most.x < area.x || least.x > area.x + area.w || most.y < area.y || least.y > area.y + area.h) return;

    const auto colour =
        static_cast<std::size_t>(m.viewer.seats.colorIndex(player.value_or(m.viewer.localPlayer)));
    SortedModel& ghost =
        art.painter.build(visual->mesh, {{}, art.poseOfNew(type), -headingOfNew(type), colour, place});
    for (SDL_Vertex& vertex : ghost.vertices) vertex.color = ghostColour(vertex.color, tint);
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);
    art.painter.draw(ghost);
}

}  // namespace vh::client
