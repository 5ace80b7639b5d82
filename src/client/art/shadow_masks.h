#pragma once

#include "base/bytes.h"
#include "ui/gfx/gpu.h"

#include <optional>
#include <vector>

namespace vh::client {

// How much of the ground's light a shadow takes, of 255.
constexpr std::uint8_t shadowStrength = 115;

// Where the shadow mask of one texture frame lies. Frames without holes have none.
struct ShadowMaskFrame {
    SDL_Texture* texture = nullptr;
    SDL_FRect rect{0, 0, 1, 1};  // in texture coordinates
};

// A face whose texture has holes casts a shadow with the same holes. Its mask holds the factor by which each
// texel darkens the ground and is drawn by multiplying. Masks share pages, which are filled shelf by shelf.
class ShadowMasks {
  public:
    // The result has no texture when the renderer refuses one.
    ShadowMaskFrame add(Gpu& gpu, ByteView texels, int width, int height);

    // The same page in black with the alpha of the textures, which the shadow atlas draws with. A page has
    // none when memory was short.
    SDL_Texture* coverageOf(SDL_Texture* page) const;

  private:
    struct Page {
        Texture masks, coverage;
        int width = 0, height = 0;
        int cursorX = 0, shelfY = 0, shelfHeight = 0;
    };

    Page* pageWithRoom(Gpu& gpu, int width, int height);
    Page* addPage(Gpu& gpu, int width, int height);
    static bool fill(Page& page, SDL_Rect block, int border, ByteView texels);

    std::vector<Page> pages;
};

}  // namespace vh::client
