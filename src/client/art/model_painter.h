#pragma once

#include "client/art/piece_walk.h"

namespace vh {
class Gpu;
}

namespace vh::client {

class ModelAtlas;

// How a model stands and where it is drawn.
struct ModelPlacement {
    Xform body;
    Pose pose;
    float angle = 0;         // radians about the vertical axis; a unit's is minus its heading
    std::size_t colour = 0;  // 0 to 9
    ScreenPlace place;
};

// Triangles from back to front.
struct SortedModel {
    std::vector<SDL_Vertex> vertices;
    std::vector<TextureRun> runs;
};

// Draws models that are not worth keeping from frame to frame: shots, debris, previews. They are never
// shaded.
class ModelPainter {
  public:
    ModelPainter(Gpu& target, ModelAtlas& pages) : gpu(target), atlas(pages) {}

    // The result is valid until the next call, and the caller may change it.
    SortedModel& build(const Mesh& mesh, const ModelPlacement& placement);
    void draw(const SortedModel& model);
    // The diagonal shadow of the model before `placement.place`, valid until the next call.
    const ShadowShape& buildShadow(const Mesh& mesh, const ModelPlacement& placement);

  private:
    void pose(const Mesh& mesh, const ModelPlacement& placement);

    Gpu& gpu;
    ModelAtlas& atlas;
    PieceBinding binding;
    PosedMesh posed;
    std::vector<Tri> tris;
    std::vector<std::uint64_t> order;
    SortedModel sorted;
    ShadowShape shadow;
};

// Multiplies the picture by a shadow, face by face, so that it is darker where faces overlap. It leaves the
// renderer's blend mode at ordinary blending.
void drawShadowDirectly(Gpu& gpu, const ShadowShape& shadow, ScreenPlace place);

}  // namespace vh::client
