#pragma once

#include "client/art/game_palette.h"
#include "data/art/gaf.h"

#include <deque>
#include <string>
#include <vector>

namespace vh::client {

// What features and effects make their pictures from. A wood catches fire tree by tree, and each kind needs a
// few sequences of a file that it shares with many others. So files are kept as they are stored, which takes
// a seventh of what their pictures would, and only what is asked for is decoded.
class SpriteFiles {
  public:
    SpriteFiles(const hpi::Vfs& data, const GamePalette& colours) : vfs(data), palette(colours) {}

    // The wanted sequences of anims/<name>.gaf. A file that is missing or broken has none.
    std::vector<gaf::Sequence> sequencesOf(std::string_view name, const gaf::IsWanted& isWanted);

  private:
    struct File {
        std::string path;
        Bytes bytes;  // Empty when it cannot be used.
    };
    const File& open(const std::string& path);

    const hpi::Vfs& vfs;
    const GamePalette& palette;
    std::deque<File> recent;  // the latest last
    std::size_t size = 0;
};

}  // namespace vh::client
