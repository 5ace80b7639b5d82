/*
 * Paints sheets that show units side by side: one for each template that has units, and one that
 * compares the colours of the seats. Both kinds gather their units first, because the board's size
 * follows from that list, and then walk it again row by row. Each row builds a machine for one
 * unit and side, renders it for several looks and draws the results around the row's middle.
 */
#include "demo/sheets/units.h"

#include "demo/art/model_picture.h"
#include "demo/models/remains.h"

#include <algorithm>
#include <ranges>

namespace vh::demo {
namespace {

// The picture comes by value, so the caller's coloured one survives; alpha is kept, which leaves
// the outline as it was.
Picture inBlack(Picture picture) {
    for (Pixel& pixel : picture.pixels) pixel = {0, 0, 0, pixel.a};
    return picture;
}

void copy(Board& board, const Board& from, int x, int y) {
    for (int j = 0; j < from.height; ++j)
        for (int i = 0; i < from.width; ++i) board.at(x + i, y + j) = from.at(i, j);
}

// A row for each unit and side: its picture, all around at double size, then at the size of play and at half
// of it over the same in black, and its wreck.
void drawUnits(const std::filesystem::path& file, Template shape) {
    std::vector<const Unit*> shown;
    for (const Unit& unit : units())
        if (unit.shape == shape) shown.push_back(&unit);
    // The maximum and the first unit below need at least one entry, so a template without units
    // gets no file.
    if (shown.empty()) return;

    const auto cell = [](const Unit* unit) { return 16 * std::max(unit->footX, unit->footZ) + 24; };
    // A footprint of 2 gives a cell of 56 and a row of 112. The least height of 100 keeps the
    // portrait, which starts 48 above the middle, from beginning outside its row.
    const auto rowHeight = [&](const Unit* unit) { return std::max(100, 2 * cell(unit)); };
    const int widest = std::ranges::max(shown | std::views::transform(cell));
    // Buildings never turn.
    const bool turns = shown.front()->speed > 0;
    // The first unit decides for the whole sheet, so units of one template must all move or all
    // stand.
    const int looks = turns ? 8 : 1;
    int height = 0;
    // The 2 counts the sides, which get a row each below.
    for (const Unit* unit : shown) height += 2 * rowHeight(unit);
    // Each look takes 2 + 1 + 1/2 = 7/2 cells of the widest unit; 104 pixels on the left hold the
    // portrait, and two cells on the right the wreck.
    Board board(104 + looks * widest * 7 / 2 + 2 * widest, height, colors::grass[4]);

    int top = 0;
    for (const Unit* unit : shown)
        for (std::size_t side = 0; side < sides.size(); ++side, top += rowHeight(unit)) {
            const Machine machine = makeUnit(*unit, side);
            const int middle = top + rowHeight(unit) / 2;
            copy(board, drawPortrait(machine.model, side == tarn ? colors::brass : colors::rust), 2,
                 middle - 48);
            int x = 104;
            for (const double scale : {2.0, 1.0, 0.5}) {
                // Below double size the coloured picture goes up and the black one down by half a
                // cell: 28 pixels each for a cell of 56.
                const int step = static_cast<int>(widest * scale), quarter = scale < 2 ? cell(unit) / 2 : 0;
                for (int i = 0; i < looks; ++i, x += step) {
                    const Look look{
                        .heading = 45.0 * i, .scale = scale, .seat = static_cast<int>(side), .lit = !turns};
                    const Picture picture = drawModel(machine.model, look);
                    const int y = middle + 8;
                    drawShadow(board, machine.model, look, x + step / 2, y - quarter);
                    draw(board, picture, x + step / 2, y - quarter);
                    if (scale < 2) draw(board, inBlack(picture), x + step / 2, y + quarter);
                }
            }
            draw(board, drawModel(makeWreck(machine), {.scale = 2}), x + widest, middle + 8);
        }
    board.save(file);
}

// Everybody must see at a glance whose a unit is, so each is shown in the colours of all ten seats: at the
// size of play, and twice as large.
void drawSeats(const std::filesystem::path& file) {
    constexpr int seats = 10, cell = 64;
    std::vector<const Unit*> shown;
    for (const Unit& unit : units())
        if (unit.speed > 0 && std::max(unit.footX, unit.footZ) <= 3) shown.push_back(&unit);
    // Ten columns of 64 pixels for the size of play and ten of 128 for double size make 3 * 10 *
    // 64 = 1920 across.
    Board board(3 * seats * cell, 2 * cell * static_cast<int>(sides.size() * shown.size()), colors::grass[4]);
    int middle = cell;
    for (const Unit* unit : shown)
        for (std::size_t side = 0; side < sides.size(); ++side, middle += 2 * cell) {
            const Machine machine = makeUnit(*unit, side);
            for (int seat = 0; seat < seats; ++seat)
                for (const int scale : {1, 2}) {
                    const Look look{.heading = 45, .scale = 1.0 * scale, .seat = seat, .lit = false};
                    // Seat 1 is centred at 96 in the first part and at 13 * 64 = 832 in the
                    // second.
                    draw(board, drawModel(machine.model, look),
                         scale == 1 ? seat * cell + cell / 2 : (seats + 2 * seat + 1) * cell, middle + 8);
                }
        }
    board.save(file);
}

}  // namespace

void drawUnitSheets(const std::filesystem::path& folder) {
    using enum Template;
    static constexpr std::pair<const char*, Template> sheets[] = {
        {"trucks", Truck}, {"tanks", Tank},   {"walkers", Walker}, {"hovercraft", Hover},
        {"ships", Ship},   {"planes", Plane}, {"works", Works},    {"spinners", Spinner},
        {"panels", Panel}, {"towers", Tower}, {"silos", Silo},     {"plain", Plain}};
    for (const auto& [name, shape] : sheets)
        drawUnits(folder / ("units-" + std::string(name) + ".png"), shape);
    drawSeats(folder / "units-seats.png");
}

}  // namespace vh::demo
