/*
 * Draws text from a large font at a chosen brightness. Loading keeps the glyph pixels as palette
 * indexes, and drawing turns them into colours through the light table and the palette. The
 * finished sprite is kept by row and character, so later draws skip the conversion. A character
 * without a glyph is passed over in `width` and `draw` alike, which keeps the two in step.
 */
#include "ui/screens/lit_font.h"

#include "data/archives/vfs.h"
#include "ui/classic/gui_art.h"

namespace vh {

bool LitFont::load(const hpi::Vfs& data, const gaf::Palette& colours) {
    gaf::Palette indexes;
    // Entry n gets n as its red value, so each decoded pixel carries its palette index.
    for (std::uint8_t index = 0; gaf::Color & colour : indexes.colors) colour = {index++, 0, 0, 255};
    std::vector<gaf::Sequence> art = loadAnimations(data, "hattfont12", indexes);
    if (art.empty()) return false;
    glyphs = std::move(art.front().frames);
    if (const gaf::Frame* capital = glyphOf('I'); capital && capital->height > 0)
        capitalHeight = capital->height;
    shadeTable = data.tryRead("palettes/palette.lht").value_or(Bytes());
    palette = colours;
    return true;
}

const gaf::Frame* LitFont::glyphOf(char c) const {
    const auto code = static_cast<unsigned char>(c);
    return code >= ' ' && code < glyphs.size() ? &glyphs[code] : nullptr;
}

int LitFont::width(std::string_view text) const {
    int sum = 0;
    for (const char c : text)
        if (const gaf::Frame* glyph = glyphOf(c)) sum += glyph->width;
    return sum;
}

gaf::Frame LitFont::coloured(gaf::Frame glyph, int shadeRow) const {
    // The whole table of 8192 bytes must be there; otherwise the plain palette colours are used.
    const bool lit = shadeRow > 0 && shadeTable.size() >= 256 * shadeRows;
    for (std::size_t at = 0; at < glyph.pixels.size(); at += 4) {
        std::uint8_t* const pixel = &glyph.pixels[at];
        // Row 3 and index 10 read byte 778 of the table. Alpha stays untouched, so transparent
        // pixels remain so.
        const gaf::Color colour = palette.colors[lit ? shadeTable[256 * shadeRow + pixel[0]] : pixel[0]];
        pixel[0] = colour.red, pixel[1] = colour.green, pixel[2] = colour.blue;
    }
    return glyph;
}

void LitFont::draw(Gpu& gpu, const GuiLayout& layout, float x, float y, std::string_view text, int shadeRow) {
    shadeRow = std::clamp(shadeRow, 0, shadeRows - 1);
    for (const char c : text) {
        const gaf::Frame* const glyph = glyphOf(c);
        if (!glyph) continue;
        if (c != ' ') {
            Sprite& sprite = sprites[{shadeRow, c}];
            if (!sprite) sprite = Sprite(gpu, coloured(*glyph, shadeRow));
            sprite.draw(gpu, layout, x - glyph->xOffset, y + capitalHeight - glyph->yOffset);
        }
        x += glyph->width;
    }
}

}  // namespace vh
