#pragma once

#include <SDL_rect.h>
#include <cstdint>

// A sheet holds one texture frame at 20 shade levels, in 4 columns and 5 rows of cells, on a square page. The
// indexed program keeps each frame only once, on an index page that is 4 times narrower and 5 times lower,
// and works out the texel that the full page would hold.
namespace vh::client::sheets {

constexpr int columnCount = 4, rowCount = 5;
constexpr int pageSide = 2048;
constexpr int indexSide = pageSide / columnCount;
// The rows of an index page from here on hold a table with four texels for each sheet.
constexpr int tableRow = 410;
constexpr int sheetsPerPage = (indexSide - tableRow) * indexSide / 4;

// What a vertex adds to its texture coordinates to tell the indexed program which sheet it reads.
constexpr SDL_FPoint coordinateTag(std::int32_t sheet) {
    return {static_cast<float>(2 * (sheet % 4096)), static_cast<float>(2 * (sheet / 4096))};
}

}  // namespace vh::client::sheets
