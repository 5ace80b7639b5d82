#include "client/terrain/fog.h"

#include "client/view/camera.h"
#include "ui/gfx/shapes.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

void Fog::draw(const FogPlane& plane, const Camera& camera, PixelSize port) {
    if (!plane.valid()) return;
    const float mapWidth = float(plane.width * FogPlane::cellSide),
                mapHeight = float(plane.height * FogPlane::cellSide);
    // The quad ends on whole cells beyond the view. The software renderer can only copy whole texels, and
    // would otherwise shift the veil as the camera moves and leave a row of pixels uncovered.
    const auto cellEdge = [](float at, float limit) {
        return std::clamp(std::floor(at / FogPlane::cellSide) * FogPlane::cellSide, 0.0F, limit);
    };
    const WorldPoint corner = camera.flat({float(port.w + 2), float(port.h + 2)});
    const float left = cellEdge(camera.x, mapWidth),
                right = cellEdge(corner.x + FogPlane::cellSide, mapWidth);
    const float top = cellEdge(camera.z, mapHeight),
                bottom = cellEdge(corner.z + FogPlane::cellSide, mapHeight);
    if (!(left < right && top < bottom)) return;

    const auto vertex = [&](float x, float z) {
        const ViewPoint at = camera.project({x, z});
        return SDL_Vertex{{at.x, at.y}, pureWhite, {x, z}};
    };
    std::array quad{vertex(left, top), vertex(right, top),    vertex(right, bottom),
                    vertex(left, top), vertex(right, bottom), vertex(left, bottom)};
    if (art() && remap.draw(quad, plane, *pieces)) return;

    for (SDL_Vertex& each : quad)
        each.tex_coord = {each.tex_coord.x / mapWidth, each.tex_coord.y / mapHeight};
    if (SDL_Texture* const texture = veil.sync(plane)) drawTriangles(gpu, quad, texture);
}

const terrain::FogArt* Fog::art() {
    if (!std::exchange(artTried, true)) pieces = terrain::loadFogArt(vfs);
    return pieces ? &*pieces : nullptr;
}

}  // namespace vh::client
