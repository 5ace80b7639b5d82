#pragma once

#include "client/art/game_palette.h"
#include "data/art/gaf.h"
#include "ui/gfx/gpu.h"

#include <deque>
#include <span>
#include <string>

namespace vh::client {

// What features and effects make their textures from. One file serves many names that are asked for one after
// the other, so the last few are kept decoded.
class SpriteFiles {
  public:
    SpriteFiles(Gpu& target, const hpi::Vfs& data, const GamePalette& colours)
        : gpu(target), vfs(data), palette(colours) {}

    // The sequences of anims/<name>.gaf, valid until the next call. A file that is missing or broken has
    // none.
    std::span<const gaf::Sequence> sequencesOf(std::string_view name);
    // A picture without pixels becomes a single clear one. The result is empty when the driver refuses.
    Texture textureOf(int width, int height, ByteView pixels) const;
    void forget() {
        recent.clear();
        size = 0;
    }

    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;

  private:
    struct File {
        std::string path;
        std::vector<gaf::Sequence> sequences;
        std::size_t size = 0;  // of the pictures, in bytes
    };

    Gpu& gpu;
    const hpi::Vfs& vfs;
    const GamePalette& palette;
    std::deque<File> recent;  // the latest last
    std::size_t size = 0;
};

}  // namespace vh::client
