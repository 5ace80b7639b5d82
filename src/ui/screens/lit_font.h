#pragma once

#include "ui/classic/sprite.h"

#include <map>

namespace vh {

// The large font of the game data, which can be drawn lit up: through a row of the palette's table of lights.
class LitFont {
  public:
    static constexpr int shadeRows = 32;

    // Returns false when the data has no such font.
    bool load(const hpi::Vfs& data, const gaf::Palette& colours);

    int height() const { return capitalHeight; }
    int width(std::string_view text) const;
    // Row 0 is the font as it is.
    void draw(Gpu& gpu, const GuiLayout& layout, float x, float y, std::string_view text, int shadeRow);

  private:
    const gaf::Frame* glyphOf(char c) const;
    gaf::Frame coloured(gaf::Frame glyph, int shadeRow) const;

    std::vector<gaf::Frame> glyphs;  // each pixel has its palette index in its red byte
    Bytes shadeTable;
    gaf::Palette palette;
    std::map<std::pair<int, char>, Sprite> sprites;
    int capitalHeight = 12;
};

}  // namespace vh
