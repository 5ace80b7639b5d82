#pragma once

#include "ui/classic/sprite.h"

#include <array>
#include <optional>

namespace vh {

// A font of the game data, one picture for each byte. An FNT font takes any colour; a GAF font keeps its own.
// Until one is loaded, texts are drawn in the interface font: no damaged file may leave the player without a
// word.
class VhFont {
  public:
    // Rows from the top of the line; `bottom` is the first one below the ink.
    struct Span {
        int top, bottom;
    };
    enum class Pass { Ink, Shadow };

    // All leave the font as it was when they return false.
    bool loadFnt(Gpu& gpu, ByteView bytes, SDL_Color colour = pureWhite);
    bool loadFnt(Gpu& gpu, const hpi::Vfs& vfs, const std::string& path);
    bool loadGaf(Gpu& gpu, const hpi::Vfs& vfs, std::string_view name, const gaf::Palette& palette);

    bool isLoaded() const { return lineHeight != 0; }
    int height() const { return isLoaded() ? lineHeight : standInHeight; }  // of a line
    const Sprite& glyph(char c) const { return glyphs[static_cast<unsigned char>(c)]; }
    int width(std::string_view text) const;
    // Returns the rows that the text's ink covers, or the whole line for a text without ink.
    Span inkSpan(std::string_view text) const;

    // `y` is the top of the line. The alpha of `colour` is not used.
    void draw(Gpu& gpu, const GuiLayout& layout, float x, float y, std::string_view text,
              SDL_Color colour = pureWhite, Uint8 alpha = 255, Pass pass = Pass::Ink) const;
    // Multiplies the ink by `tint`, also that of a GAF font, whose words could otherwise not be told apart by
    // colour.
    void drawTinted(Gpu& gpu, const GuiLayout& layout, float x, float y, std::string_view text,
                    SDL_Color tint) const;

  private:
    static constexpr int standInHeight = 9;

    int advanceOf(char c) const { return glyph(c).width + (fromGaf ? 0 : 1); }
    int topOf(char c) const { return fromGaf ? lineHeight - glyph(c).yOffset - 1 : 0; }
    bool hasInk(char c) const { return c != ' ' && glyph(c); }

    std::array<Sprite, 256> glyphs;
    int lineHeight = 0;
    bool fromGaf = false;
};

}  // namespace vh
