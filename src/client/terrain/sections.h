#pragma once

#include "client/terrain/section_decoder.h"
#include "client/terrain/upload_budget.h"
#include "ui/gfx/gpu.h"

#include <span>

namespace vh {
class WallClock;
}

namespace vh::terrain {

class TerrainChunks;

// A small texture for each tile that the view shows while its chunks are on their way. One that has not been
// used for three seconds becomes a spare for the next upload.
class Sections {
  public:
    enum class Missing : std::uint8_t { AskDecoder, ComposeNow };

    Sections(Gpu& owner, const WallClock& wallClock, Compositor& from, UploadBudget& uploads)
        : decoder(from), gpu(owner), clock(wallClock), compositor(from), budget(uploads) {}

    void beginFrame(SDL_ScaleMode filter);
    // Keeps these tiles for this frame and uploads what the budget allows of the missing ones. When video
    // memory is short, `chunks` have to give some up.
    void require(std::span<const std::uint16_t> tiles, Missing missing, TerrainChunks& chunks);
    // Null while the tile has no texture.
    SDL_Texture* texture(std::uint16_t tile) const;
    void trim();

    // Frees memory until the texture cap admits `bytes` more. Returns how much it freed.
    std::uint64_t shed(std::uint64_t bytes);
    void clear();
    // Counts the textures in use, and not the spares.
    std::uint64_t bytes() const { return sections.size() * sectionBytes; }

    SectionDecoder decoder;

  private:
    static constexpr std::uint64_t sectionBytes = blockSide * blockSide * sizeof(Texel);

    struct Section {
        Texture texture;
        std::uint64_t lastFrame = 0, lastUseMs = 0;
    };

    void upload(std::uint16_t tile, const TileImage& image, TerrainChunks& chunks);
    Texture takeTexture(TerrainChunks& chunks);
    bool fits(std::uint64_t more) const;
    bool dropOne();

    Gpu& gpu;
    const WallClock& clock;
    Compositor& compositor;
    UploadBudget& budget;
    LastUseMap<Section> sections;
    std::vector<Texture> spares;
    std::vector<std::uint16_t> absent, undecoded;
    std::uint64_t frame = 0, nowMs = 0;
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
};

}  // namespace vh::terrain
