#pragma once

#include "ui/classic/sprite.h"

#include <map>
#include <optional>

namespace vh {

// The pictures of one sequence; never none.
struct Frames {
    std::vector<Sprite> sprites;

    int count() const { return static_cast<int>(sprites.size()); }
    // An index outside the sequence gives the nearest frame.
    const Sprite& at(int index) const { return sprites[std::clamp(index, 0, count() - 1)]; }
};

constexpr std::string_view commonArt = "commongui";

// The art of a classic screen in one palette, decoded on first use. Missing art is looked for only once.
// Names are matched in any letter case, and what is returned lives until the palette changes.
class GuiArt {
  public:
    GuiArt(Gpu& device, const hpi::Vfs& data, const gaf::Palette& startPalette)
        : gpu(device), vfs(data), colours(startPalette) {}

    const gaf::Palette& palette() const { return colours; }
    void setPalette(const gaf::Palette& palette);

    // Both return a sequence of anims/<file>.gaf, or null when it is missing or has no frames.
    const Frames* sequence(std::string_view file, std::string_view name);
    const gaf::Sequence* rawSequence(std::string_view file, std::string_view name);

  private:
    Gpu& gpu;
    const hpi::Vfs& vfs;
    gaf::Palette colours;
    std::map<std::string, std::vector<gaf::Sequence>> files;
    std::map<std::string, Frames> uploaded;
};

// These two return nothing for a file that is missing or broken.
std::vector<gaf::Sequence> loadAnimations(const hpi::Vfs& vfs, std::string_view file,
                                          const gaf::Palette& palette);
std::optional<gaf::Palette> loadPalette(const hpi::Vfs& vfs, const std::string& path);

}  // namespace vh
