#pragma once

#include <SDL_pixels.h>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::title {

struct BriefWord {
    std::string text;  // with the space after it
    SDL_Color colour;
};
using BriefLine = std::vector<BriefWord>;

// Breaks a mission's briefing into lines of coloured words. "&" and a letter begin a colour, "&" alone ends
// it, and the byte 0xFF ends the text.
std::vector<BriefLine> layOutBriefing(std::string_view text, int width,
                                      const std::function<int(std::string_view)>& measure);

}  // namespace vh::title
