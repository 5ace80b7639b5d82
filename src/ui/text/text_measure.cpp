/*
 * Measures text and makes it fit a width by shrinking, cutting or wrapping it. A width is the
 * plain sum of the characters' advances times the size, so it grows in proportion to the size, and
 * the fitting code relies on that. The advances come from the font style in use, so a measured
 * width holds only until the style changes. Lengths within a text are in bytes but move by whole
 * characters.
 */
#include "ui/text/block_glyphs.h"
#include "ui/text/characters.h"
#include "ui/text/text.h"
#include "ui/text/true_type.h"

#include <algorithm>

namespace vh {
namespace {

constexpr std::string_view ellipsis = "...";

UiFontStyle chosenStyle = UiFontStyle::TrueType;

// In units of the text size.
float advanceOf(char32_t character) {
    return uiFontStyle() == UiFontStyle::Blocks ? block_glyphs::glyphAdvance
                                                : capitalHeight * true_type::advance(character);
}

using Measure = std::function<float(std::string_view)>;

// The length of the longest start of a word that fits, and at least of one character.
std::size_t cutInside(std::string_view word, float width, const Measure& measure) {
    std::string_view rest = word;
    takeCharacter(rest);
    std::size_t length = word.size() - rest.size();
    while (!rest.empty()) {
        takeCharacter(rest);
        if (measure(word.substr(0, word.size() - rest.size())) > width) break;
        length = word.size() - rest.size();
    }
    return length;
}

// The length of the next line of a paragraph.
std::size_t lineLength(std::string_view paragraph, float width, const Measure& measure) {
    std::size_t length = 0;
    while (length < paragraph.size()) {
        // The end of the next word, with the spaces before it but not those after it. At 10 a
        // character and width 80, "one two three" measures 30, 70 and 130, so the line is "one
        // two", 7 bytes long.
        const std::size_t wordEnd =
            std::min(paragraph.size(), paragraph.find(' ', paragraph.find_first_not_of(' ', length)));
        if (measure(paragraph.substr(0, wordEnd)) > width)
            return length != 0 ? length : cutInside(paragraph.substr(0, wordEnd), width, measure);
        length = wordEnd;
    }
    return length;
}

}  // namespace

// An unusable font forces the blocks whatever was chosen, so the other code must ask here and not
// read chosenStyle.
UiFontStyle uiFontStyle() { return true_type::usable() ? chosenStyle : UiFontStyle::Blocks; }

void setUiFontStyle(UiFontStyle style) { chosenStyle = style; }

float uiTextWidth(std::string_view text, float size) {
    float width = 0;
    while (!text.empty()) width += advanceOf(takeShownCharacter(text));
    return width * size;
}

float uiTextDescent(float size) {
    return uiFontStyle() == UiFontStyle::Blocks ? 0 : capitalHeight * size * true_type::descent();
}

// How far the ink of this very text reaches below the base line, where uiTextDescent gives the
// font's own figure for any text.
float uiTextInkDescent(std::string_view text, float size) {
    if (uiFontStyle() == UiFontStyle::Blocks) return 0;
    float lowest = 0;
    while (!text.empty()) lowest = std::max(lowest, true_type::inkDescent(takeShownCharacter(text)));
    return capitalHeight * size * lowest;
}

float uiTextFitPx(std::string_view text, float size, float width, float least) {
    const float needed = uiTextWidth(text, size);
    // At size 2, a text 200 wide in a width of 150 gets 1.5. When least wins, the text is still
    // too wide and the caller has to cut it.
    return needed <= width || needed <= 0 ? size : std::max(least, size * width / needed);
}

std::string uiTextFit(std::string_view text, float size, float width, bool dots) {
    if (uiTextWidth(text, size) <= width) return std::string(text);
    const std::string_view ending = dots ? ellipsis : "";
    // Kept for size 1 and multiplied at each test. The ending is counted first, so its room is
    // reserved.
    float used = uiTextWidth(ending, 1);
    if (used * size > width) return {};
    std::size_t length = 0;
    // The length moves on only after a character has passed the test. At 10 a character and width
    // 55, "abcdef" begins at 30 for the dots, reaches 50 with "b", and gives "ab...".
    for (std::string_view rest = text; !rest.empty(); length = text.size() - rest.size()) {
        used += advanceOf(takeShownCharacter(rest));
        if (used * size > width) break;
    }
    return std::string(text.substr(0, length)).append(ending);
}

std::string uiTextFitStart(std::string_view text, float size, float width) {
    float used = uiTextWidth(text, 1);
    if (used * size <= width) return std::string(text);
    used += uiTextWidth(ellipsis, 1);
    while (!text.empty() && used * size > width) used -= advanceOf(takeShownCharacter(text));
    return std::string(ellipsis).append(text);
}

FittedText uiTextFitted(std::string_view text, float size, float width) {
    const float least = 0.75F * size, fitting = uiTextFitPx(text, size, width, least);
    // A text that was shrunk to fit exactly must not lose its end to a rounding error.
    return {fitting > least ? std::string(text) : uiTextFit(text, least, width, true), fitting};
}

std::vector<std::string> uiTextWrap(std::string_view text, float size, float width) {
    return chatbox::wrap(text, width, width,
                         [size](std::string_view line) { return uiTextWidth(line, size); });
}

std::vector<std::string> chatbox::wrap(std::string_view text, float firstWidth, float restWidth,
                                       const Measure& measure) {
    std::vector<std::string> lines;
    // An empty text gives one empty line, and so does the end of a text after a final newline. The
    // last paragraph takes start past the size, which ends the loop.
    for (std::size_t start = 0; start <= text.size();) {
        std::string_view paragraph = text.substr(start, text.find('\n', start) - start);
        start += paragraph.size() + 1;
        do {
            // The first width holds for the first line of the whole text, not of each paragraph.
            const std::size_t length = lineLength(paragraph, lines.empty() ? firstWidth : restWidth, measure);
            lines.emplace_back(paragraph.substr(0, length));
            // Spaces at a break are dropped, while those that open a paragraph stay.
            paragraph.remove_prefix(std::min(paragraph.size(), paragraph.find_first_not_of(' ', length)));
        } while (!paragraph.empty());
    }
    return lines;
}

}  // namespace vh
