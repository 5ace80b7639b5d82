#pragma once

#include "ui/gfx/points.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Texts in the interface font, in UTF-8. At `size` 1 capitals are 7 high, and `y` is the top of the capitals.
// Measuring needs no renderer, so layouts can be worked out, and tested, without one.
namespace vh {

class Gpu;

constexpr float capitalHeight = 7;

enum class UiFontStyle { TrueType, Blocks };

UiFontStyle uiFontStyle();
void setUiFontStyle(UiFontStyle style);

void uiText(Gpu& gpu, std::string_view text, float x, float y, float size, SDL_Color colour);
void uiTextShadow(Gpu& gpu, std::string_view text, float x, float y, float size, SDL_Color colour);
// Draws the text with its capitals in the middle of `box`.
void uiTextCentred(Gpu& gpu, std::string_view text, const Rect& box, float size, SDL_Color colour);
// Frees the texture of the letters. The next text makes it again.
void releaseUiTextGlyphs(Gpu& gpu);

float uiTextWidth(std::string_view text, float size);
// How far the font, and how far the lowest letter of this text, reaches below the base line.
float uiTextDescent(float size);
float uiTextInkDescent(std::string_view text, float size);

// Returns the size, from `size` down to `least`, at which the text fits into `width`.
float uiTextFitPx(std::string_view text, float size, float width, float least);
// Returns the longest start of the text that fits. With `dots`, a shortened text ends in "...".
std::string uiTextFit(std::string_view text, float size, float width, bool dots);
// Returns the text if it fits, else "..." and its longest ending that fits with them.
std::string uiTextFitStart(std::string_view text, float size, float width);

struct FittedText {
    std::string text;
    float size;
};
// Shrinks the text to as little as three quarters of its size, and then shortens it with dots.
FittedText uiTextFitted(std::string_view text, float size, float width);

std::vector<std::string> uiTextWrap(std::string_view text, float size, float width);

namespace chatbox {
// Breaks the text into lines, at least one: at line feeds, between words, and inside a word that is wider
// than a whole line.
std::vector<std::string> wrap(std::string_view text, float firstWidth, float restWidth,
                              const std::function<float(std::string_view)>& measure);
}  // namespace chatbox

// Draws the text on a dark box whose top is at `y`, centred in `width` unless `x` gives its left edge.
// Returns the `y` for a banner below it.
float hudBanner(Gpu& gpu, std::string_view text, float y, float size, SDL_Color colour, int width,
                float x = -1);

}  // namespace vh
