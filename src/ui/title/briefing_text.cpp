/*
 * Splits a briefing into words in a single pass, each with the colour in force when it ended, and
 * breaks lines as their width fills up. A word is gathered character by character and placed at a
 * space, tab, newline, "&" or the end of the text.
 */
#include "ui/title/briefing_text.h"

#include "base/ascii.h"

namespace vh::title {
namespace {

constexpr SDL_Color plain{220, 220, 220, 255};

SDL_Color colourOf(char letter) {
    // Other letters give full white, which is brighter than the plain colour.
    switch (lowered(letter)) {
        case 'r':
            return {255, 64, 64, 255};
        case 'g':
            return {64, 255, 64, 255};
        case 'b':
            return {96, 160, 255, 255};
        case 'y':
            return {255, 255, 0, 255};
        default:
            return {255, 255, 255, 255};
    }
}

bool isLetter(char c) { return lowered(c) >= 'a' && lowered(c) <= 'z'; }

}  // namespace

std::vector<BriefLine> layOutBriefing(std::string_view text, int width,
                                      const std::function<int(std::string_view)>& measure) {
    text = text.substr(0, text.find('\xFF'));
    std::vector<BriefLine> lines(1);
    std::string word;
    SDL_Color colour = plain;
    int used = 0;
    const auto endLine = [&] {
        lines.emplace_back();
        used = 0;
    };
    const auto endWord = [&] {
        if (word.empty()) return;
        word += ' ';
        // A word too wide for any line gets one to itself, without an empty line before it. At
        // width 100, a word of 40 after 70 moves down and used becomes 40.
        if (used + measure(word) > width && !lines.back().empty()) endLine();
        used += measure(word);
        lines.back().push_back({word, colour});
        word.clear();
    };
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char c = text[at];
        if (c == ' ' || c == '\t' || c == '\n' || c == '&') endWord();
        else if (c != '\r') word += c;
        if (c == '\n') endLine();
        // This must follow endWord, or the word before "&" would take the new colour. In "&rStop&
        // now", "Stop" is red and "now" is plain.
        if (c == '&') colour = at + 1 < text.size() && isLetter(text[at + 1]) ? colourOf(text[++at]) : plain;
    }
    endWord();
    // Text that ends in a newline leaves one empty line over, and empty text gives no lines at
    // all.
    if (lines.back().empty()) lines.pop_back();
    return lines;
}

}  // namespace vh::title
