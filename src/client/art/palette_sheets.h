#pragma once

#include "client/art/mesh.h"
#include "client/art/model_textures.h"
#include "client/gl/palette_indexed.h"

namespace vh::client {

enum class PaletteMode : std::uint8_t {
    None,
    Baked,   // pages are textures of the renderer that hold every shade of every frame
    Indexed  // pages hold palette indices, and a texture of one pixel stands for each
};

// Gives the textures of buildings their sheets, from which a face takes its shade. Both modes place sheets
// alike, so the same coordinates serve both.
class PaletteSheets {
  public:
    struct Counts {
        std::uint64_t indexedDraws = 0, failedDraws = 0;
    };

    PaletteSheets(Gpu& gpu, GeometrySubmit& submit, const GamePalette& palette, ModelTextures& textures);

    // Chooses the mode for this frame. Only baked pages can be filtered. A change drops every sheet.
    void updatePaletteMode(SDL_ScaleMode filter);
    // Makes the sheets that the mesh lacks. A frame that gets none is drawn unshaded and not tried again.
    void preparePaletteTextures(const Mesh& mesh);

    // Draws triangles with any model texture, through the indexed program where that is needed.
    bool drawModelRun(SDL_Texture* texture, std::span<const SDL_Vertex> triangles);
    // The index page that a texture stands for, or null for an ordinary texture.
    PaletteIndexedGL::Page* paletteProgram(SDL_Texture* texture);

    PaletteMode mode() const { return currentMode; }
    // Grows whenever the sheets are dropped. Geometry that was built before is then worthless.
    std::uint64_t generation() const { return drops; }
    Counts counts;

  private:
    struct Page {
        Texture texture;
        std::vector<SDL_Rect> free;
    };
    struct Room {
        std::size_t page, rect;
    };

    void release();
    void addSheet(ModelTextureFrame& frame);
    std::optional<Room> roomFor(int width, int height);
    bool addPage();
    bool bake(const Page& page, SDL_Rect block, const ModelTextureFrame& frame) const;

    Gpu& gpu;
    GeometrySubmit& submit;
    ModelTextures& textures;
    Bytes shadedColours;  // for each row of the shade table, the RGBA colours of all 256 indices
    PaletteIndexedGL program;
    std::vector<Page> pages;
    std::vector<const Mesh*> prepared;  // ascending
    PaletteMode currentMode = PaletteMode::None;
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
    bool forceBaked = false;
    std::uint64_t drops = 0;
};

}  // namespace vh::client
