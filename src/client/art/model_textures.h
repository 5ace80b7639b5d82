#pragma once

#include "client/art/game_palette.h"
#include "client/art/shadow_masks.h"
#include "data/art/gaf.h"
#include "data/models/tdo.h"

#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vh::client {

constexpr std::size_t colourCount = 10;  // of players
constexpr int textureHole = 5;           // the palette index that shows nothing

struct ModelTextureAnimation {
    std::vector<std::uint16_t> holdTicks;  // for each frame; 0 counts as 1
    bool repeats = false;
};

// The block of a sheet page that holds one frame at all its shade levels.
struct PaletteTextureSheet {
    SDL_Texture* page = nullptr;  // null while the frame has no sheet
    SDL_FRect firstCell{};        // in texture coordinates
    std::int32_t sheet = -1;      // its number in the page's table, which only the indexed program has
};

struct ModelTextureFrame {
    int width = 0, height = 0;
    Bytes pixels;   // red, green, blue, alpha
    Bytes indices;  // the palette index of each pixel; empty for a frame that cannot be shaded
    Texture texture;
    ShadowMaskFrame mask;
    PaletteTextureSheet sheet;
};

// Everything that is known under one texture name, so that a face needs a single pointer. Several frames are
// either an animation or one frame for each player colour.
struct ModelTexture {
    std::string name;
    std::vector<ModelTextureFrame> frames;  // never empty
    std::optional<ModelTextureAnimation> animation;
    std::size_t shownFrame = 0;           // of the animation; past the last one when that is over
    const ModelTexture* still = nullptr;  // the first frame of an animation, as a texture of its own
    std::optional<std::uint8_t> flatColour;
    bool sheetsTried = false, atlasWanted = false;
    bool masked = false;  // some frame has holes
    std::optional<SDL_Rect> atlasRect;
    SDL_FRect atlasCoordinates{};

    // The frame that a player of this colour sees now. The index may lie beyond the frames.
    std::size_t frameIndex(std::size_t colour) const {
        if (animation) return shownFrame;
        return frames.size() == 1 ? 0 : colour;
    }
};

// For each of 32 degrees of light, the palette index that every index turns into.
struct ShadeTable {
    static constexpr std::size_t rowCount = 32, sheetBytes = rowCount * 256;
    Bytes rows;  // empty when the data set has none

    std::uint8_t shaded(std::uint8_t index, int row) const {
        return rows[static_cast<std::size_t>(row) * 256 + index];
    }
};

// Every texture that models can name, and a plain one for each palette colour. Textures never move.
class ModelTextures {
  public:
    ModelTextures(Gpu& gpu, const hpi::Vfs& vfs, const GamePalette& palette);

    ModelTexture* find(std::string_view name) const;  // in lower case
    // What a face is drawn with: its texture, its palette colour, or a stand-in for a texture that is
    // missing.
    const ModelTexture* ofFace(const tdo::Primitive& face) const;
    std::deque<ModelTexture>& all() { return textures; }
    const std::deque<ModelTexture>& all() const { return textures; }

    // Moves every animation to this tick. Returns whether any of them shows another frame now.
    bool animate(std::uint32_t tick);

    // The ten side logos that the player colours are taken from, or null.
    const ModelTexture* logoStrip() const { return logos; }
    // Replaces each colour by that of its logo, if there are logos.
    void takeLogoColours(std::span<SDL_Color, colourCount> colours) const;
    const ShadeTable& shades() const { return shadeTable; }
    const ShadowMasks& shadowMasks() const { return masks; }

  private:
    void loadFile(Gpu& gpu, const hpi::Vfs& vfs, const GamePalette& palette, const std::string& path);
    void addSequence(Gpu& gpu, gaf::Sequence colours, const gaf::Sequence& indices, bool perPlayer);
    void addFlatColours(Gpu& gpu, const GamePalette& palette);
    ModelTexture& add(std::string name);

    ShadeTable shadeTable;
    ShadowMasks masks;
    std::deque<ModelTexture> textures;
    std::map<std::string, ModelTexture*, std::less<>> byName;
    std::vector<ModelTexture*> animated;
    std::array<const ModelTexture*, 256> flat{};
    const ModelTexture* logos = nullptr;
};

}  // namespace vh::client
