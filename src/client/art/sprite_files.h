#pragma once

#include "client/art/game_palette.h"
#include "data/art/gaf.h"

#include <deque>
#include <span>
#include <string>

namespace vh::client {

// What features and effects make their pictures from. One file serves many names that are asked for one after
// the other, so the last few are kept decoded.
class SpriteFiles {
  public:
    SpriteFiles(const hpi::Vfs& data, const GamePalette& colours) : vfs(data), palette(colours) {}

    // The sequences of anims/<name>.gaf, valid until the next call. A file that is missing or broken has
    // none.
    std::span<const gaf::Sequence> sequencesOf(std::string_view name);
    void forget() {
        recent.clear();
        size = 0;
    }

  private:
    struct File {
        std::string path;
        std::vector<gaf::Sequence> sequences;
        std::size_t size = 0;  // of the pictures, in bytes
    };

    const hpi::Vfs& vfs;
    const GamePalette& palette;
    std::deque<File> recent;  // the latest last
    std::size_t size = 0;
};

}  // namespace vh::client
