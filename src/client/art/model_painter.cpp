/*
 * Poses a mesh and turns it into triangles sorted from back to front, or into a shadow shape, and
 * sends either to the renderer. Both builders begin with the same posing step and refill the
 * painter's buffers instead of allocating new ones. Shadows are drawn by a free function, which
 * also gives them their place on the screen.
 */
#include "client/art/model_painter.h"

#include "client/art/model_atlas.h"
#include "client/gl/geometry_submit.h"

namespace vh::client {
namespace {

// Places and draws a list in pieces that fit on the stack.
template <class Vertex>
void inBatches(const Gpu& gpu, std::span<const Vertex> triangles, auto&& place, auto&& draw) {
    // The size must be a multiple of three, or a triangle would be split between two batches. 900
    // vertices go out as 768 and then 132.
    std::array<Vertex, 768> placed;
    // The software renderer turns two triangles that form an upright rectangle into a fill, which does not
    // multiply.
    const std::size_t batch = gpu.accelerated() ? placed.size() : 3;
    for (std::size_t first = 0; first < triangles.size(); first += batch) {
        const std::size_t count = std::min(batch, triangles.size() - first);
        for (std::size_t i = 0; i < count; ++i) placed[i] = place(triangles[first + i]);
        if (!draw(std::span<const Vertex>(placed.data(), count))) return;
    }
}

}  // namespace

SortedModel& ModelPainter::build(const Mesh& mesh, const ModelPlacement& placement) {
    pose(mesh, placement);
    tris.clear();
    collectTriangles(mesh, posed, {atlas.atlasFor(placement.colour), placement.colour}, tris);
    sortIntoRuns(tris, order, sorted.vertices, sorted.runs);
    // Sorting comes first, in model space; the screen place is then applied to the sorted copy.
    for (SDL_Vertex& vertex : sorted.vertices) vertex.position = placement.place(vertex.position);
    return sorted;
}

void ModelPainter::draw(const SortedModel& model) {
    forEachRun(model.runs, model.vertices, [&](SDL_Texture* texture, std::span<const SDL_Vertex> run) {
        renderTriangles(gpu, texture, run);
    });
}

const ShadowShape& ModelPainter::buildShadow(const Mesh& mesh, const ModelPlacement& placement) {
    pose(mesh, placement);
    shadow.clear();
    collectShadow(mesh, posed, {ShadowStyle::Diagonal, placement.colour}, shadow);
    return shadow;
}

void ModelPainter::pose(const Mesh& mesh, const ModelPlacement& placement) {
    bindPieces(mesh, placement.pose.names, binding);
    poseMesh(mesh, binding, placement.pose.states, turnedBy(placement.body, placement.angle), posed);
}

void drawShadowDirectly(Gpu& gpu, const ShadowShape& shadow, ScreenPlace place) {
    // What one face leaves of the picture, out of 255.
    constexpr Uint8 left = 255 - shadowStrength;
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_MOD);
    inBatches(gpu, std::span(shadow.opaque), place, [&](auto points) {
        return renderTriangles(gpu, points, {left, left, left, 255});
    });
    // SDL uses this mode for geometry without a texture. The masks below go by the mode of their
    // own texture.
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);

    const auto placeVertex = [&](const SDL_Vertex& v) {
        return SDL_Vertex{place(v.position), v.color, v.tex_coord};
    };
    forEachRun(shadow.runs, shadow.masked, [&](SDL_Texture* mask, std::span<const SDL_Vertex> run) {
        inBatches(gpu, run, placeVertex, [&](auto vertices) { return renderTriangles(gpu, mask, vertices); });
    });
}

}  // namespace vh::client
