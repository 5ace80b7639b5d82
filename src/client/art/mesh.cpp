#include "client/art/mesh.h"

#include "base/ascii.h"
#include "client/art/model_textures.h"
#include "data/models/auxiliary_piece.h"

#include <algorithm>
#include <numeric>

namespace vh::client {
namespace {

std::int64_t meanHeight(const tdo::Object& piece, const tdo::Primitive& face) {
    std::int64_t sum = 0;
    for (const std::uint16_t index : face.indices)
        if (index < piece.rawVertices.size()) sum += piece.rawVertices[index][1];
    return face.indices.empty() ? 0 : sum / std::ssize(face.indices);
}

void addFace(Mesh& mesh, const PieceMeta& piece, const tdo::Primitive& source,
             const ModelTextures& textures) {
    const std::vector<std::uint16_t>& corners = source.indices;
    MeshFace face{textures.ofFace(source), static_cast<std::uint32_t>(mesh.triangles.size())};
    for (std::size_t last = 2; last < corners.size(); ++last) {
        const std::uint32_t a = corners[0], b = corners[last - 1], c = corners[last];
        if (std::max({a, b, c}) >= piece.vertexCount) {
            face.whole = false;
            continue;
        }
        mesh.triangles.push_back({{piece.firstVertex + a, piece.firstVertex + b, piece.firstVertex + c},
                                  static_cast<std::uint8_t>((last - 1) % 4)});
        ++face.triangleCount;
    }
    if (face.triangleCount == 0) return;

    const bool flat = face.texture ? face.texture->flatColour.has_value() : source.texture.empty();
    face.drawn = flat || corners.size() == 4;
    mesh.faces.push_back(face);
    if (face.texture && face.texture->animation && std::ranges::count(mesh.animations, face.texture) == 0)
        mesh.animations.push_back(face.texture);
}

void addPiece(Mesh& mesh, const tdo::Object& source, std::int32_t parent, const ModelTextures& textures) {
    PieceMeta piece{lowered(source.name), parent, source.offset};
    piece.firstVertex = static_cast<std::uint32_t>(mesh.vertices.size());
    piece.firstFace = static_cast<std::uint32_t>(mesh.faces.size());
    if (!tdo::isAuxiliaryPiece(piece.name)) {
        for (std::size_t i = 0; i + 2 < source.vertices.size(); i += 3, ++piece.vertexCount)
            mesh.vertices.push_back({source.vertices[i], source.vertices[i + 1], source.vertices[i + 2]});
        for (const std::uint32_t face : drawOrder(source))
            addFace(mesh, piece, source.primitives[face], textures);
        piece.faceCount = static_cast<std::uint32_t>(mesh.faces.size()) - piece.firstFace;
    }

    const auto index = static_cast<std::int32_t>(mesh.pieces.size());
    mesh.pieces.push_back(std::move(piece));
    for (const tdo::Object& child : source.children) addPiece(mesh, child, index, textures);
}

}  // namespace

std::vector<std::uint32_t> drawOrder(const tdo::Object& piece) {
    std::vector<std::uint32_t> order(piece.primitives.size());
    if (order.empty()) return order;
    std::iota(order.begin(), order.end(), 0U);

    const auto selection = static_cast<std::size_t>(piece.selectionPrimitive);
    const bool hasSelection = piece.selectionPrimitive >= 0 && selection < order.size();
    if (hasSelection) std::swap(order[0], order[selection]);

    std::vector<std::int64_t> heights;
    for (const tdo::Primitive& face : piece.primitives) heights.push_back(meanHeight(piece, face));
    std::stable_sort(order.begin() + 1, order.end(),
                     [&](std::uint32_t a, std::uint32_t b) { return heights[a] < heights[b]; });
    if (hasSelection) order.erase(order.begin());
    return order;
}

Mesh buildMesh(const tdo::Object& root, const ModelTextures& textures) {
    Mesh mesh;
    addPiece(mesh, root, -1, textures);
    return mesh;
}

}  // namespace vh::client
