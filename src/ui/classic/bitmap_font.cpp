#include "ui/classic/bitmap_font.h"

#include "data/archives/optional_file.h"
#include "ui/classic/gui_art.h"
#include "ui/text/text.h"

#include <cmath>
#include <cstring>

namespace vh {
namespace {

constexpr std::size_t fntGlyphs = 255, fntTableStart = 4;
// A file of a few hundred bytes could otherwise ask for gigabytes of glyphs.
constexpr int tallestFnt = 255;
// The interface font in place of a missing one, with capitals of 8 pixels.
constexpr float standInSize = 8 / capitalHeight;

// The bits run on from row to row. Those beyond the end of the file are no ink.
gaf::Image fntGlyph(ByteView record, int height, SDL_Color colour) {
    gaf::Image image{record[0], height, Bytes(std::size_t{4} * record[0] * height)};
    const ByteView bits = record.subspan(1);
    for (std::size_t i = 0; i < std::min(image.pixels.size() / 4, 8 * bits.size()); ++i)
        if (bits[i / 8] & 0x80 >> i % 8) std::memcpy(&image.pixels[4 * i], &colour, 4);
    return image;
}

}  // namespace

bool VhFont::loadFnt(Gpu& gpu, ByteView bytes, SDL_Color colour) {
    if (bytes.size() < fntTableStart + 2 * fntGlyphs || u16At(bytes, 0) > tallestFnt) return false;
    *this = VhFont();
    lineHeight = u16At(bytes, 0);
    for (std::size_t code = 0; code < fntGlyphs; ++code)
        if (const std::size_t offset = u16At(bytes, fntTableStart + 2 * code);
            offset != 0 && offset < bytes.size())
            glyphs[code] = Sprite(gpu, fntGlyph(bytes.subspan(offset), lineHeight, withAlpha(colour, 255)));
    return true;
}

bool VhFont::loadFnt(Gpu& gpu, const hpi::Vfs& vfs, const std::string& path) {
    const auto read = [&](const Bytes& bytes) {
        if (!loadFnt(gpu, bytes)) throw std::runtime_error("not a font");
        return true;
    };
    return hpi::readOptional(vfs, path, read).has_value();
}

bool VhFont::loadGaf(Gpu& gpu, const hpi::Vfs& vfs, std::string_view name, const gaf::Palette& palette) {
    const std::vector<gaf::Sequence> art = loadAnimations(vfs, name, palette);
    if (art.empty()) return false;
    *this = VhFont();
    fromGaf = true;
    const std::vector<gaf::Frame>& frames = art.front().frames;
    for (std::size_t code = 0; code < std::min(glyphs.size(), frames.size()); ++code) {
        glyphs[code] = Sprite(gpu, frames[code]);
        lineHeight = std::max(lineHeight, frames[code].height);
    }
    return true;
}

int VhFont::width(std::string_view text) const {
    if (!isLoaded()) return static_cast<int>(std::ceil(uiTextWidth(text, standInSize)));
    int sum = 0;
    for (const char c : text) sum += advanceOf(c);
    return sum;
}

VhFont::Span VhFont::inkSpan(std::string_view text) const {
    if (!isLoaded()) return {0, static_cast<int>(std::lround(standInSize * capitalHeight))};
    Span span{lineHeight, 0};
    for (const char c : text)
        if (hasInk(c))
            span = {std::min(span.top, topOf(c)), std::max(span.bottom, topOf(c) + glyph(c).height)};
    return span.top < span.bottom ? span : Span{0, lineHeight};
}

void VhFont::draw(Gpu& gpu, const GuiLayout& layout, float x, float y, std::string_view text,
                  SDL_Color colour, Uint8 alpha, Pass pass) const {
    drawTinted(gpu, layout, x, y, text,
               withAlpha(pass == Pass::Shadow ? SDL_Color{}
                         : fromGaf            ? pureWhite
                                              : colour,
                         alpha));
}

void VhFont::drawTinted(Gpu& gpu, const GuiLayout& layout, float x, float y, std::string_view text,
                        SDL_Color tint) const {
    if (!isLoaded()) {
        const Rect place = layout.toWindow({x, y, 0, 0});
        return uiText(gpu, text, place.x, place.y, standInSize * layout.scale, tint);
    }
    for (const char c : text) {
        if (hasInk(c)) glyph(c).draw(gpu, layout, x - glyph(c).xOffset, y + topOf(c), tint);
        x += advanceOf(c);
    }
}

}  // namespace vh
