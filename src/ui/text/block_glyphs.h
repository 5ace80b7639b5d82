#pragma once

// The classic interface font: 5 by 7 squares a character, capitals only.
namespace vh::block_glyphs {

constexpr int columns = 5, rows = 7, glyphAdvance = 6;

// Says whether a square of the character is ink. A character outside ASCII is a question mark.
bool inked(char32_t character, int column, int row);

}  // namespace vh::block_glyphs
