/*
 * Paints in true colour the parts that backdrops are made of: panels, wells, brass headings and
 * small captions. Nearly everything goes through `Painting::blend`, which drops pixels outside the
 * picture and clamps the cover, so shapes may hang over an edge and callers may pass a raw
 * distance as cover. Headings are shaded from the distance to a letter's strokes, while captions
 * copy the same alphabet pixel by pixel.
 */
#include "demo/screens/painting.h"

#include "demo/screens/strokes.h"

#include <algorithm>

namespace vh::demo {
namespace {

constexpr Tint dark{8, 8, 12};

// The upper tint goes on last, so it wins the two corners that both tints touch, top right and
// bottom left.
void paintEdges(Painting& painting, Box box, Tint upper, Tint lower) {
    painting.wash({box.x, box.y + box.height - 1, box.width, 1}, lower);
    painting.wash({box.x + box.width - 1, box.y, 1, box.height}, lower);
    painting.wash({box.x, box.y, box.width, 1}, upper);
    painting.wash({box.x, box.y, 1, box.height}, upper);
}

void paintBrassLetter(Painting& painting, const Strokes& letter, double left, double top, double size) {
    static constexpr Tint brass[] = {
        {255, 246, 206}, {250, 214, 122}, {226, 168, 72}, {160, 100, 44}, {214, 152, 70}};
    // Sizes in pixels. At a size of 3 the bevel would be 0.9 and the rim 0.6, so both are raised
    // to 1 and stay visible. The reach of 2.4 steps has to cover the shadow, which is shifted by
    // up to 0.5 and fades out at 1.7.
    const double half = 0.74 * size, bevel = std::max(1.0, 0.3 * size), rim = std::max(1.0, 0.2 * size),
                 reach = 2.4 * size;
    for (int y = floored(top - reach); y < top + letterRows * size + reach; ++y)
        for (int x = floored(left - reach); x < left + lastColumn(letter) * size + reach; ++x) {
            const double u = (x + 0.5 - left) / size, v = (y + 0.5 - top) / size;
            painting.blend(x, y, dark,
                           0.5 * (1 - eased(offsetFrom(letter, u - 0.2, v - 0.5).length, 0.6, 1.7)));
            const Offset from = offsetFrom(letter, u, v);
            // How far the pixel lies inside the letter's edge, negative outside. Adding 0.5 makes
            // it a cover, so a pixel right on the edge is half painted and the outline is smooth.
            const double depth = half - from.length * size;
            painting.blend(x, y, {34, 20, 18}, depth + rim + 0.5);
            if (depth < -0.5) continue;
            // Near 1 where the edge faces up and slightly left, towards the light. The lower bound
            // avoids a division by zero on the middle line of a stroke.
            const double facing = -(0.45 * from.x + 0.89 * from.y) / std::max(0.01, from.length);
            const Tint face =
                along(brass, (v + 0.7) / (baseRow + 1.4)) * (1 + 0.04 * noise(x / 9.0, y / 1.1, 3));
            const Tint edge =
                mixed(Tint{104, 58, 30}, Tint{255, 250, 222}, clamped(0.5 + 0.6 * facing, 0, 1));
            painting.blend(x, y, mixed(edge, face, clamped(depth - bevel + 0.8, 0, 1)), depth + 0.5);
        }
}

}  // namespace

Tint along(std::span<const Tint> stops, double t) {
    // Needs at least two stops. Holding `t` just under 1 keeps `stop + 1` in range: with five
    // stops the highest place is 3.9996, between stops 3 and 4.
    const double place = clamped(t, 0, 0.9999) * static_cast<double>(stops.size() - 1);
    const int stop = floored(place);
    return mixed(stops[stop], stops[stop + 1], place - stop);
}

void Painting::wash(Box box, Tint tint, double cover) {
    for (int y = box.y; y < box.y + box.height; ++y)
        for (int x = box.x; x < box.x + box.width; ++x) blend(x, y, tint, cover);
}

// Pastes the whole picture shifted and lets `blend` drop the rest. Where the box reaches past the
// source, the part stays black.
Painting Painting::cut(Box box) const {
    Painting part(box.width, box.height);
    part.paste(*this, -box.x, -box.y);
    return part;
}

void Painting::paste(const Painting& other, int x, int y) {
    for (int row = 0; row < other.height; ++row)
        for (int column = 0; column < other.width; ++column)
            blend(x + column, y + row, other.at(column, row), 1);
}

void paintPanel(Painting& painting, Box box) {
    // Each wash is wider than the last, so the shadow is deepest where all four overlap, about 0.4
    // in total, and thins outwards.
    for (int spread = 1; spread <= 4; ++spread)
        painting.wash(Box{box.x + 1, box.y + 2, box.width, box.height}.grown(spread), dark, 0.12);
    painting.wash(box, {27, 31, 41}, 0.8);
    paintEdges(painting, box, {122, 128, 134}, dark);
    paintEdges(painting, box.grown(-1), {70, 76, 86}, {20, 22, 30});
    for (const int x : {box.x + 5, box.x + box.width - 8})
        for (const int y : {box.y + 5, box.y + box.height - 8}) {
            painting.wash({x + 1, y + 1, 3, 3}, dark);
            painting.wash({x, y, 3, 3}, {158, 116, 52});
            painting.wash({x, y, 2, 2}, {246, 214, 124});
        }
}

void paintWell(Painting& painting, Box box) {
    painting.wash(box, {11, 12, 17}, 0.8);
    paintEdges(painting, box.grown(1), dark, {70, 76, 86});
}

void paintHeading(Painting& painting, std::string_view text, double x, double top, double size) {
    constexpr double gap = 2.7;
    const auto advance = [&](std::size_t i) {
        const double tucked = text.substr(i, 2) == "LT" ? 1.8 : 0;
        return (lastColumn(strokeLetter(text[i])) + gap - tucked) * size;
    };
    // Half of all advances puts the text left of `x`; the next line gives back half of the gap
    // that follows the last letter. A lone "I" advances 4.7 steps, begins 2.35 - 1.35 = 1 step
    // left of `x` and, being two steps wide, is centred.
    for (std::size_t i = 0; i < text.size(); ++i) x -= advance(i) / 2;
    x += gap * size / 2;
    for (std::size_t i = 0; i < text.size(); x += advance(i++))
        paintBrassLetter(painting, strokeLetter(text[i]), x, top, size);
}

void paintCaption(Painting& painting, std::string_view text, int x, int top, Tint ink) {
    for (const char c : text) {
        const Canvas letter = largeLetter(c);
        for (int row = 0; row < letter.height; ++row)
            for (int column = 0; column < letter.width; ++column) {
                if (!letter.at(column, row)) continue;
                // The shadow falls one row down, and that row's ink is painted later, so a letter
                // does not darken itself.
                painting.blend(x + column + 1, top + row + 1, dark, 0.8);
                painting.blend(x + column, top + row, ink, 1);
            }
        x += letter.width + 1;
    }
}

int captionWidth(std::string_view text) {
    // Starts at -1 because no gap follows the last letter. Empty text therefore gives -1. The step
    // has to match the one in `paintCaption`.
    int width = -1;
    for (const char c : text) width += largeLetter(c).width + 1;
    return width;
}

}  // namespace vh::demo
