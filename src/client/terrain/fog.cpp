#include "client/terrain/fog.h"

#include "client/view/camera.h"
#include "ui/gfx/shapes.h"

#include <algorithm>

namespace vh::client {

void Fog::draw(const FogPlane& plane, const Camera& camera, PixelSize port) {
    if (!plane.valid()) return;
    const float mapWidth = float(plane.width * FogPlane::kCellSide),
                mapHeight = float(plane.height * FogPlane::kCellSide);
    const WorldPoint corner = camera.flat({float(port.w), float(port.h)});
    const float left = std::max(camera.x, 0.0F), right = std::min(corner.x, mapWidth);
    const float top = std::max(camera.z, 0.0F), bottom = std::min(corner.z, mapHeight);
    if (!(left < right && top < bottom)) return;

    const auto vertex = [&](float x, float z) {
        const ViewPoint at = camera.project({x, z});
        return SDL_Vertex{{at.x, at.y}, kWhite, {x, z}};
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
