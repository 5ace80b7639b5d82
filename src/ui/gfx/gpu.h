#pragma once

#include "base/bytes.h"
#include "ui/gfx/points.h"
#include "ui/gfx/texture_budget.h"

#include <SDL_render.h>
#include <memory>
#include <unordered_map>

namespace vh {

// Owns one texture of the renderer and gives its bytes back to the budget when it dies, which must be before
// its Gpu does. A bare SDL_Texture* is always borrowed from one of these.
class Texture {
  public:
    Texture() = default;
    Texture(Texture&& other) noexcept { swap(other); }
    Texture& operator=(Texture other) noexcept {
        swap(other);
        return *this;
    }
    ~Texture();

    SDL_Texture* get() const { return handle; }
    explicit operator bool() const { return handle != nullptr; }
    void reset() { *this = Texture(); }

    int width() const { return size.w; }
    int height() const { return size.h; }
    std::uint64_t bytes() const { return 4ULL * size.w * size.h; }

    // Replaces all pixels with as many red, green, blue, alpha bytes. Too few are refused.
    bool upload(ByteView rgba) const;

  private:
    friend class Gpu;
    Texture(SDL_Texture* created, PixelSize pixels, TextureBudget* account);
    void swap(Texture& other) noexcept;

    SDL_Texture* handle = nullptr;
    PixelSize size;
    TextureBudget* budget = nullptr;
};

// How interface art is prepared. `applyRuntimeSettings` sets it from the player's settings.
struct ArtOptions {
    bool smoothArt = false;
    int cursorScale = 1;
    int cursorFactor = 2;  // how much smooth cursors are enlarged before they are scaled to their size
    bool videoDeblock = true;
};

// The letters of the interface font that have been drawn so far, packed in rows. The text functions fill it.
struct GlyphAtlas {
    struct Glyph {
        SDL_Rect texels;
        int left, top;  // from the pen on the base line
    };

    Texture texture;
    std::unordered_map<std::uint32_t, Glyph> glyphs;
    int penX = 0, rowTop = 0, rowHeight = 0;
};

// The renderer and all that belongs to it. Main thread only.
class Gpu {
    std::unique_ptr<SDL_Renderer, void (*)(SDL_Renderer*)> owned;

  public:
    // Takes the renderer over. The clock and the renderer's window must outlive the Gpu.
    Gpu(SDL_Renderer* created, const WallClock& clock);

    TextureBudget budget;
    ArtOptions art;
    GlyphAtlas glyphAtlas;

    SDL_Renderer* renderer() const { return owned.get(); }
    // Null for a renderer that draws on a surface.
    SDL_Window* window() const { return SDL_RenderGetWindow(renderer()); }
    // The size of the current target, which is the window unless a texture is set.
    PixelSize outputSize() const;
    bool accelerated() const { return (info.flags & SDL_RENDERER_ACCELERATED) != 0; }
    const char* driverName() const { return info.name ? info.name : ""; }
    // Zero for a renderer that has no limit.
    PixelSize largestTexture() const { return {info.max_texture_width, info.max_texture_height}; }

    // Creates a texture of red, green, blue, alpha bytes and counts it; it is empty when the driver refuses.
    // The caller asks the budget before and tells it of a failure.
    Texture create(int width, int height, SDL_TextureAccess access = SDL_TEXTUREACCESS_STATIC,
                   Uint32 format = SDL_PIXELFORMAT_ABGR8888);
    Texture createUncounted(int width, int height, SDL_TextureAccess access = SDL_TEXTUREACCESS_STATIC,
                            Uint32 format = SDL_PIXELFORMAT_ABGR8888);

    // Draws to the whole window again, unscaled and unclipped.
    void resetState();
    void clear(SDL_Color colour);

  private:
    SDL_RendererInfo info{};
};

// Puts target, scale, viewport, clip and blend mode back as they were when it was made.
class RenderState {
  public:
    explicit RenderState(Gpu& gpu);
    RenderState(const RenderState&) = delete;
    RenderState& operator=(const RenderState&) = delete;
    ~RenderState();

  private:
    SDL_Renderer* renderer;
    SDL_Texture* target;
    float scaleX = 1, scaleY = 1;
    SDL_Rect viewport{}, clip{};
    bool clipped;
    SDL_BlendMode blend = SDL_BLENDMODE_NONE;
};

// Returns pixels of the current target as red, green, blue, alpha, top row first; nothing when that fails.
Bytes readPixels(Gpu& gpu, const SDL_Rect& area);
Bytes readPixels(Gpu& gpu);

}  // namespace vh
