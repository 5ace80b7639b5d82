/*
 * Turns text into triangles for the renderer, as textured quads of font glyphs or as plain
 * squares, depending on the font style in use. Glyphs are rasterised once for each character and
 * pixel height and kept in one atlas texture, which fills row by row and is emptied when full.
 * Text of both styles passes through uiText, which works in output pixels and puts the renderer's
 * scale back afterwards.
 */
#include "ui/gfx/gpu.h"
#include "ui/gfx/shapes.h"
#include "ui/text/block_glyphs.h"
#include "ui/text/characters.h"
#include "ui/text/text.h"
#include "ui/text/true_type.h"

#include <algorithm>

namespace vh {
namespace {

constexpr int atlasSide = 1024;
// Capital heights, in whole pixels, at which glyphs are rasterised. The larger must stay below
// 256, as findOrAdd keeps the height in the low eight bits of its key.
constexpr float smallestCapital = 4, largestCapital = 128;

// A line of text, in pixels of the output.
struct Line {
    std::string_view text;
    float x, y, size;
    SDL_Color colour;
};

// The texture stays, and its old texels are overwritten as new glyphs come. Pointers from
// findOrAdd are dead after this.
void emptyAtlas(GlyphAtlas& atlas) {
    atlas.glyphs.clear();
    atlas.penX = atlas.rowTop = atlas.rowHeight = 0;
}

bool prepareAtlas(Gpu& gpu) {
    Texture& texture = gpu.glyphAtlas.texture;
    if (texture || gpu.budget.heldOff()) return bool(texture);
    texture = gpu.create(atlasSide, atlasSide);
    if (!texture) {
        gpu.budget.noteFail();
        return false;
    }
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeLinear);
    return true;
}

// Each glyph gets a clear border, or a stretched one would pick up its neighbours. Returns null when the
// atlas is full.
const GlyphAtlas::Glyph* findOrAdd(GlyphAtlas& atlas, char32_t character, int capital) {
    const std::uint32_t key = character << 8 | static_cast<std::uint32_t>(capital);
    if (const auto known = atlas.glyphs.find(key); known != atlas.glyphs.end()) return &known->second;
    const true_type::Bitmap bitmap = true_type::rasterise(character, capital);
    const int width = bitmap.width + 2, height = bitmap.height + 2;
    // A glyph that would pass the right edge starts a row below the tallest glyph of this one:
    // after a row at 0 with heights up to 30, rowTop is 30 and rowHeight 0.
    if (atlas.penX + width > atlasSide) {
        atlas.rowTop += std::exchange(atlas.rowHeight, 0);
        atlas.penX = 0;
    }
    if (atlas.rowTop + height > atlasSide) return nullptr;
    const SDL_Rect place{atlas.penX, atlas.rowTop, width, height};
    atlas.penX += width;
    atlas.rowHeight = std::max(atlas.rowHeight, height);

    // White throughout, with the coverage in the alpha alone, so the vertex colour tints the glyph
    // and smoothing at its edge mixes in no dark texels.
    std::vector<SDL_Color> texels(static_cast<std::size_t>(width * height), withAlpha(pureWhite, 0));
    for (int y = 0; y < bitmap.height; ++y)
        for (int x = 0; x < bitmap.width; ++x)
            texels[(y + 1) * width + x + 1].a = bitmap.coverage[y * bitmap.width + x];
    SDL_UpdateTexture(atlas.texture.get(), &place, texels.data(), 4 * width);
    return &(atlas.glyphs[key] = {
                 {place.x + 1, place.y + 1, bitmap.width, bitmap.height}, bitmap.left, bitmap.top});
}

void pushGlyph(Vertices& list, const GlyphAtlas::Glyph& glyph, SDL_FPoint pen, float stretch,
               SDL_Color colour) {
    const SDL_Rect& texels = glyph.texels;
    // A space has no ink and needs no quad; the caller still moves the pen.
    if (SDL_RectEmpty(&texels)) return;
    pushQuad(list, pen.x + glyph.left * stretch, pen.y + glyph.top * stretch, texels.w * stretch,
             texels.h * stretch, colour);
    // The last six vertices are the quad just pushed. Their coordinates from 0 to 1 become places
    // in the atlas: with texels.x 101 and width 20 they run from 101/1024 to 121/1024.
    for (SDL_Vertex& corner : std::span(list).last(6))
        corner.tex_coord = {(texels.x + corner.tex_coord.x * texels.w) / atlasSide,
                            (texels.y + corner.tex_coord.y * texels.h) / atlasSide};
}

void drawOutlines(Gpu& gpu, Line line, Vertices& list) {
    if (!prepareAtlas(gpu)) return;
    GlyphAtlas& atlas = gpu.glyphAtlas;
    const float height = capitalHeight * line.size, baseLine = std::round(line.y + height);
    // A height of 160 is rasterised at 128 and stretched by 1.25; one of 2 is rasterised at 4 and
    // not shrunk.
    const int capital = static_cast<int>(std::clamp(std::round(height), smallestCapital, largestCapital));
    const float stretch = std::max(1.0F, height / largestCapital);
    while (!line.text.empty()) {
        const char32_t character = takeShownCharacter(line.text);
        const GlyphAtlas::Glyph* glyph = findOrAdd(atlas, character, capital);
        if (!glyph) {
            drawTriangles(gpu, list, atlas.texture.get());  // while their texels are still there
            list.clear();
            emptyAtlas(atlas);
            glyph = findOrAdd(atlas, character, capital);
        }
        // Only the drawn place is rounded. line.x keeps its fraction, so rounding errors do not
        // add up along the line.
        pushGlyph(list, *glyph, {std::round(line.x), baseLine}, stretch, line.colour);
        line.x += height * true_type::advance(character);
    }
    drawTriangles(gpu, list, atlas.texture.get());
}

void drawBlocks(Gpu& gpu, Line line, Vertices& list) {
    // Neighbouring squares share one rounded edge, which leaves no gap or overlap: at size 1.5
    // from 0 the edges are 0, 2, 3 and 5.
    const auto edge = [&](float from, int squares) { return std::round(from + squares * line.size); };
    for (; !line.text.empty(); line.x += block_glyphs::glyphAdvance * line.size) {
        const char32_t character = takeShownCharacter(line.text);
        for (int row = 0; row < block_glyphs::rows; ++row)
            for (int column = 0; column < block_glyphs::columns; ++column)
                if (block_glyphs::inked(character, column, row))
                    pushBox(list, edge(line.x, column), edge(line.y, row), edge(line.x, column + 1),
                            edge(line.y, row + 1), line.colour);
    }
    drawTriangles(gpu, list);
}

}  // namespace

void uiText(Gpu& gpu, std::string_view text, float x, float y, float size, SDL_Color colour) {
    // Put this way round, the test also turns away a size that is not a number.
    if (text.empty() || !(size > 0)) return;
    static Vertices list;  // keeps its room from text to text
    list.clear();
    // Letters are made for the pixels of the output, so the renderer must not scale them again.
    float scaleX = 1, scaleY = 1;
    SDL_RenderGetScale(gpu.renderer(), &scaleX, &scaleY);
    SDL_RenderSetScale(gpu.renderer(), 1, 1);
    const Line line{text, x * scaleX, y * scaleY, size * scaleY, colour};
    if (uiFontStyle() == UiFontStyle::Blocks) drawBlocks(gpu, line, list);
    else drawOutlines(gpu, line, list);
    SDL_RenderSetScale(gpu.renderer(), scaleX, scaleY);
}

void uiTextShadow(Gpu& gpu, std::string_view text, float x, float y, float size, SDL_Color colour) {
    const float offset = std::max(1.0F, std::round(size / 2));
    uiText(gpu, text, x + offset, y + offset, size, {0, 0, 0, static_cast<Uint8>(colour.a * 3 / 4)});
    uiText(gpu, text, x, y, size, colour);
}

void uiTextCentred(Gpu& gpu, std::string_view text, const Rect& box, float size, SDL_Color colour) {
    // Text wider than the box sticks out evenly on both sides. Only the capital height is centred,
    // so tails hang lower.
    uiText(gpu, text, box.x + (box.w - uiTextWidth(text, size)) / 2,
           box.y + (box.h - capitalHeight * size) / 2, size, colour);
}

// The texture and the glyph places must go together, as a place means nothing without its texels.
void releaseUiTextGlyphs(Gpu& gpu) { gpu.glyphAtlas = {}; }

float hudBanner(Gpu& gpu, std::string_view text, float y, float size, SDL_Color colour, int width, float x) {
    if (text.empty()) return y;
    const float textWidth = uiTextWidth(text, size),
                textHeight = capitalHeight * size + uiTextInkDescent(text, size);
    // A negative x asks for centring within width.
    if (x < 0) x = (static_cast<float>(width) - textWidth) / 2;
    const Rect box(x - 10, y, textWidth + 20, textHeight + 12);
    fill(gpu, box, {0, 0, 0, 180});
    outline(gpu, box, withAlpha(pureWhite, 40));
    uiText(gpu, text, x, y + 6, size, colour);
    // Where the next banner can go: from y 100 with text 20 high, the box ends at 132 and 138
    // comes back.
    return box.bottom() + 6;
}

}  // namespace vh
