#pragma once

#include "client/art/pose.h"
#include "client/art/unit_boxes.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::client {

struct ModelTexture;
class ModelTextures;

// One triangle of a face's fan. The texture's four corners are laid on the face's vertices in turn; the first
// vertex always has corner 0.
struct MeshTriangle {
    std::array<std::uint32_t, 3> vertices;  // into Mesh::vertices
    std::uint8_t secondCorner;              // 0 to 3; the third vertex has the corner after it
};

struct MeshFace {
    const ModelTexture* texture = nullptr;  // null only when the data set has no palette
    std::uint32_t firstTriangle = 0, triangleCount = 0;
    bool whole = true;  // every vertex that it names exists, so its triangles give its whole outline
    bool drawn = true;  // a textured face without four corners casts a shadow but is never seen
};

// A piece with its ranges in the lists of its mesh. Its faces are in drawing order.
struct PieceMeta {
    std::string name;          // lower case
    std::int32_t parent = -1;  // always an earlier piece
    std::array<float, 3> offset{};
    std::uint32_t firstVertex = 0, vertexCount = 0;
    std::uint32_t firstFace = 0, faceCount = 0;
};

// A model made ready for drawing: the piece tree flattened parents first, faces cut into triangles, broken
// ones left out and textures looked up. Walking it needs no name, no recursion and no range check. It points
// into the textures it was made with and not into the model.
struct Mesh {
    std::vector<PieceMeta> pieces;
    std::vector<ModelPoint> vertices;  // each in the space of its own piece
    std::vector<MeshFace> faces;
    std::vector<MeshTriangle> triangles;
    std::vector<const ModelTexture*> animations;  // every animated texture of the model, once
};

// A loaded model.
struct Visual {
    tdo::Model model;
    Mesh mesh;
    SDL_FRect hitBox;
    SelectionRingBox ringBox;
};

// The indices of a piece's faces from the lowest to the highest, without its selection face. The first face
// of a piece without one stays first.
std::vector<std::uint32_t> drawOrder(const tdo::Object& piece);

Mesh buildMesh(const tdo::Object& root, const ModelTextures& textures);

}  // namespace vh::client
