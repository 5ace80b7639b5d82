#pragma once

#include "data/art/palette.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>

namespace vh::hpi {
class Vfs;
}

// Pictures of map features for those who look at a map without playing it. Nothing here needs a renderer, and
// a missing or broken file only costs its picture.
namespace vh::featureart {

// The part of a feature's definition that says how it looks. The names are in lower case.
struct Def {
    std::string filename;  // of its animation file
    std::string seqname;
    std::string object;           // its model
    std::int32_t footprintX = 1;  // cells
    std::int32_t footprintZ = 1;
};

struct Picture {
    enum class Kind : std::uint8_t { None, Sprite, Model, Footprint };
    static constexpr int largestSide = 1024;

    Kind kind = Kind::None;
    std::int32_t width = 0;
    std::int32_t height = 0;
    // Where the top left corner of the feature's footprint lies in the picture.
    std::int32_t originX = 0;
    std::int32_t originY = 0;
    Bytes pixels;  // RGBA

    bool empty() const { return width <= 0 || height <= 0; }
};

// All features of a data set, by their names in lower case.
std::unordered_map<std::string, Def> loadDefs(const hpi::Vfs& data);

// The mean colour of each model texture, by its name in lower case.
using TextureColours = std::map<std::string, gaf::Color>;

class Painter {
  public:
    explicit Painter(const hpi::Vfs& data) : vfs(data) {}

    // The feature's sprite, else its model, else a box of its footprint. A feature that names no art at all
    // has no picture.
    Picture image(const Def& def);

  private:
    bool loadPalette();
    Picture sprite(const Def& def) const;
    Picture model(const Def& def);

    const hpi::Vfs& vfs;
    bool paletteTried = false;
    std::optional<gaf::Palette> palette;
    std::optional<TextureColours> textureColours;
};

}  // namespace vh::featureart
