#pragma once

#include "demo/art/canvas.h"

#include <string_view>

namespace vh::demo {

constexpr int letterHeight = 7;

// 1 = ink. Characters 32 to 126; anything else is a picture without width.
Canvas letter(char c);

// Returns the column behind the text.
int drawText(Canvas& canvas, int x, int y, std::string_view text, std::uint8_t ink);

}  // namespace vh::demo
