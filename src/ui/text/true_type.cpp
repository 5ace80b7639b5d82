/*
 * Reads outlines and measures from the built-in font through stb_truetype. The font is set up
 * once, on first use, and is only read afterwards. Each length is divided by the height of the
 * capital H, so callers multiply by the capital height they want. The measures mean something only
 * if usable() is true.
 */
#include "ui/text/true_type.h"

#include "base/utf8.h"

#include <algorithm>
#include <array>
#include <stb_truetype.h>

extern "C" const unsigned char vhUiFontFile[];

namespace vh::true_type {
namespace {

struct Face {
    Face() {
        int left = 0, bottom = 0, right = 0, top = 0;
        usable = stbtt_InitFont(&info, vhUiFontFile, 0) &&
                 stbtt_GetCodepointBox(&info, 'H', &left, &bottom, &right, &top);
        if (!usable) return;
        // With an H of 1400 units, an advance of 700 becomes 0.5. This must be set before the
        // table below, which is filled through advanceOf.
        perUnit = 1.0F / static_cast<float>(top);
        for (char32_t c = 0; c < asciiAdvances.size(); ++c) asciiAdvances[c] = advanceOf(c);
    }

    int glyphOf(char32_t character) const {
        const int glyph = stbtt_FindGlyphIndex(&info, static_cast<int>(character));
        // Glyph 0 stands for a character the font lacks.
        return glyph != 0 ? glyph : stbtt_FindGlyphIndex(&info, replacementCharacter);
    }
    float advanceOf(char32_t character) const {
        int units = 0;
        stbtt_GetGlyphHMetrics(&info, glyphOf(character), &units, nullptr);
        return static_cast<float>(units) * perUnit;
    }

    stbtt_fontinfo info{};
    bool usable = false;
    float perUnit = 0;
    std::array<float, 128> asciiAdvances{};
};

const Face& face() {
    static const Face builtIn;
    return builtIn;
}

}  // namespace

bool usable() { return face().usable; }

float advance(char32_t character) {
    const Face& font = face();
    return character < font.asciiAdvances.size() ? font.asciiAdvances[character] : font.advanceOf(character);
}

float descent() {
    int units = 0;
    stbtt_GetFontVMetrics(&face().info, nullptr, &units, nullptr);
    // The font gives depths below the base line as negative numbers; here they come out positive.
    return static_cast<float>(-units) * face().perUnit;
}

float inkDescent(char32_t character) {
    int bottom = 0;
    stbtt_GetGlyphBox(&face().info, face().glyphOf(character), nullptr, &bottom, nullptr, nullptr);
    // Ink that ends above the base line counts as 0, and so does a glyph without ink, which leaves
    // bottom untouched.
    return static_cast<float>(std::max(0, -bottom)) * face().perUnit;
}

Bitmap rasterise(char32_t character, int capitalPixels) {
    // Pixels for each font unit: 28 pixels for an H of 1400 units is 0.02.
    const float scale = static_cast<float>(capitalPixels) * face().perUnit;
    const int glyph = face().glyphOf(character);
    Bitmap bitmap;
    int right = 0, bottom = 0;
    // The box has y running downwards, so top is negative for ink above the base line.
    stbtt_GetGlyphBitmapBox(&face().info, glyph, scale, scale, &bitmap.left, &bitmap.top, &right, &bottom);
    bitmap.width = right - bitmap.left;
    bitmap.height = bottom - bitmap.top;
    bitmap.coverage.resize(static_cast<std::size_t>(bitmap.width * bitmap.height));
    // A space has an empty box and returns with no coverage.
    if (!bitmap.coverage.empty())
        stbtt_MakeGlyphBitmap(&face().info, bitmap.coverage.data(), bitmap.width, bitmap.height, bitmap.width,
                              scale, scale, glyph);
    return bitmap;
}

}  // namespace vh::true_type
