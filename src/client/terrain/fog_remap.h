#pragma once

#include "client/gl/geometry_submit.h"
#include "client/terrain/fog_art.h"
#include "client/terrain/fog_texture.h"

namespace vh::client {

// The classic look of the fog, which needs OpenGL: one pass over a copy of the drawn scene turns explored
// ground into the palette's greys and unseen ground black, with ragged edges.
class FogRemapGL final : NativeProgram {
  public:
    explicit FogRemapGL(Gpu& owner) : gpu(owner), submit(owner) {}

    // The texture coordinates of `quad` are points of the map's picture, in world units. After false nothing
    // has been drawn.
    bool draw(std::span<const SDL_Vertex> quad, const FogPlane& plane, const terrain::FogArt& art);
    // Makes the next draw send all cells anew.
    void invalidate() { objects.revision.reset(); }
    std::uint64_t installs() const { return installed; }

  private:
    enum Unit : int { Scene = 1, Cells, Atlas, Table };

    struct Layer {
        GlObject texture;
        BudgetShare share;
        PixelSize size;
    };
    // All that lives and dies with one GL context.
    struct Objects {
        SDL_GLContext context = nullptr;
        GlObject program;  // empty when the pass cannot run in this context
        GLint view = -1, cellInfo = -1;
        Layer scene, cells, atlas, table;
        std::optional<std::uint32_t> revision;  // of the cells
    };
    struct Saved {
        GLuint program = 0;
        std::array<GLuint, Table + 1> textures{};
    };

    bool install() override;
    void restore() override;

    void build(const terrain::FogArt& art);
    bool uploadCells(const FogPlane& plane);
    Layer makeLayer(PixelSize size, GLenum format, const void* pixels);

    Gpu& gpu;
    GeometrySubmit submit;
    Texture placeholder;  // the renderer sets up its state only for a draw with a texture
    Objects objects;
    Saved saved;
    std::uint64_t installed = 0;
};

}  // namespace vh::client
