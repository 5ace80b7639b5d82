#include "client/art/unit_boxes.h"

#include "client/art/piece_walk.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

SDL_FRect hitBoxOf(const Mesh& mesh) {
    if (mesh.triangles.empty()) return defaultHitBox;
    PosedMesh posed;
    poseMesh(mesh, PieceBinding(mesh.pieces.size(), -1), {}, Xform{}, posed);

    Extent box;
    for (const MeshTriangle& triangle : mesh.triangles)
        for (const std::uint32_t vertex : triangle.vertices) {
            const ModelPoint point = posed.points[vertex];
            const float reach = std::hypot(point.x, point.z);
            box.add({-reach, -point.y / 2 - reach});
            box.add({reach, -point.y / 2 + reach});
        }
    return {box.left, box.top, box.width(), box.height()};
}

SelectionRingBox ringBoxOf(const tdo::Object& root) {
    if (root.vertices.size() < 9) return {};
    std::array<float, 3> least{}, most{};
    for (std::size_t i = 0; i < root.vertices.size(); ++i) {
        const std::size_t axis = i % 3;
        least[axis] = std::min(least[axis], root.vertices[i] + root.offset[axis]);
        most[axis] = std::max(most[axis], root.vertices[i] + root.offset[axis]);
    }
    const auto half = [&](std::size_t axis) { return (most[axis] - least[axis]) / 2; };
    const auto centre = [&](std::size_t axis) { return (most[axis] + least[axis]) / 2; };
    return {half(0), half(2), centre(0), centre(2), least[1]};
}

}  // namespace vh::client
