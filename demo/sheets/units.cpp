#include "demo/sheets/units.h"

#include "demo/art/model_picture.h"
#include "demo/models/remains.h"

#include <algorithm>

namespace vh::demo {
namespace {

Picture inBlack(Picture picture) {
    for (Pixel& pixel : picture.pixels) pixel = {0, 0, 0, pixel.a};
    return picture;
}

void copy(Board& board, const Board& from, int x, int y) {
    for (int j = 0; j < from.height; ++j)
        for (int i = 0; i < from.width; ++i) board.at(x + i, y + j) = from.at(i, j);
}

void drawUnits(const std::filesystem::path& file, bool moving) {
    const int sidesSeen = moving ? 8 : 1;
    const auto cell = [&](const Unit& unit) { return 16 * std::max(unit.footX, unit.footZ) + 20; };
    const auto rowHeight = [&](const Unit& unit) { return std::max(104, 2 * cell(unit)); };
    int height = 0, widest = 0;
    for (const Unit& unit : units())
        if ((unit.speed > 0) == moving) height += rowHeight(unit), widest = std::max(widest, cell(unit));

    // By side: the picture, all around at double size, then at play size and at half of it with the black
    // shapes below, then the wreck.
    const int sideWidth = 104 + widest * (2 * sidesSeen + sidesSeen + sidesSeen / 2 + 1 + 2);
    Board board(moving ? sideWidth : 2 * sideWidth, moving ? 2 * height : height, colors::grass[4]);
    int y = 0;
    for (const Unit& unit : units()) {
        if ((unit.speed > 0) != moving) continue;
        for (std::size_t side = 0; side < sides.size(); ++side) {
            const Machine machine = makeUnit(unit, side);
            int x = moving || side == 0 ? 0 : sideWidth;
            const int middle = y + rowHeight(unit) / 2;
            copy(board, drawPortrait(machine.model, side == tarn ? colors::brass : colors::rust), x + 4,
                 middle - 48);
            x += 104;
            for (const double scale : {2.0, 1.0, 0.5}) {
                const int step = static_cast<int>(widest * scale);
                for (int i = 0; i < sidesSeen; ++i, x += step) {
                    const Look look{
                        .heading = 45.0 * i, .scale = scale, .seat = static_cast<int>(side), .lit = !moving};
                    const int above = scale < 2 ? static_cast<int>(cell(unit) * scale / 2) - 6 : -8;
                    drawOnGround(board, machine.model, look, x + step / 2, middle - above);
                    if (scale < 2)
                        draw(board, inBlack(drawModel(machine.model, look)), x + step / 2,
                             middle + above + 12);
                }
            }
            draw(board, drawModel(makeWreck(machine), {.scale = 2}), x + widest, middle + 8);
            if (moving || side == 1) y += rowHeight(unit);
        }
    }
    board.save(file);
}

}  // namespace

void drawUnitSheets(const std::filesystem::path& folder) {
    drawUnits(folder / "units.png", true);
    drawUnits(folder / "buildings.png", false);
}

}  // namespace vh::demo
