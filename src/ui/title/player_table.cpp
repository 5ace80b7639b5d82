/*
 * Draws the slots of a skirmish as rows of text and colour, and changes the cell that a click
 * hits. Both functions work out the row from the same top edge and height, but each has its own
 * column positions, so a column that moves has to be changed in both. The values are read from and
 * written to the setup alone.
 */
#include "ui/title/player_table.h"

#include "data/archives/sides.h"
#include "ui/gfx/shapes.h"

namespace vh::title {
namespace {

using Controller = SkirmishSetup::Controller;
using Slot = SkirmishSetup::Slot;

constexpr float top = 79, rowHeight = 20;
constexpr int amounts[] = {1000, 2500, 5000, 10000};
constexpr int colours = 10;
constexpr SDL_Color teamColours[colours] = {
    {0, 64, 255, 255},  {255, 0, 0, 255},   {255, 255, 255, 255}, {0, 192, 0, 255},     {0, 0, 128, 255},
    {128, 0, 255, 255}, {255, 255, 0, 255}, {32, 32, 32, 255},    {128, 192, 255, 255}, {192, 160, 128, 255}};

int rowsOf(const SkirmishSetup& setup) {
    return std::min(SkirmishSetup::slotCount, static_cast<int>(setup.slots.size()));
}

const char* nameOf(Controller controller) {
    return controller == Controller::Open ? "Open" : controller == Controller::Player ? "Player" : "Computer";
}

// A click adds a player only while no slot has one. A lone Player therefore goes to Computer, Open
// and back to Player, while another slot beside it goes between Open and Computer.
Controller nextController(const SkirmishSetup& setup, Controller now) {
    if (now == Controller::Computer) return Controller::Open;
    return std::ranges::count(setup.slots, Controller::Player, &Slot::controller) ? Controller::Computer
                                                                                  : Controller::Player;
}

int nextAmount(int now) {
    const int* const found = std::ranges::find(amounts, now);
    // For an amount that is not in the list, find returns the end, so both 10000 and, say, 3000
    // lead to 1000.
    return std::end(amounts) - found > 1 ? found[1] : amounts[0];
}

}  // namespace

void drawPlayerTable(Gpu& gpu, const GuiLayout& layout, const VhFont& font, const SkirmishSetup& setup) {
    for (int row = 0; row < rowsOf(setup); ++row) {
        const Slot& slot = setup.slots[row];
        const float y = top + rowHeight * row + 4;
        font.draw(gpu, layout, 52, y, nameOf(slot.controller));
        if (slot.controller == Controller::Open) continue;
        font.draw(gpu, layout, 166, y, sides::at(slot.side).name);
        // The cast keeps the index within the array for a negative colour too.
        fill(gpu, layout.toWindow({216, y, 20, 12}),
             teamColours[static_cast<unsigned>(slot.colour) % colours]);
        font.draw(gpu, layout, 258, y,
                  slot.team >= 0 && slot.team < SkirmishSetup::noTeam ? std::to_string(slot.team + 1) : "-");
        font.draw(gpu, layout, 292, y, std::to_string(slot.metal));
        font.draw(gpu, layout, 342, y, std::to_string(slot.energy));
    }
}

bool clickPlayerTable(SkirmishSetup& setup, SDL_FPoint at) {
    if (at.y < top || at.y >= top + rowHeight * rowsOf(setup)) return false;
    // The check above keeps the row in range: y 125 gives (125 - 79) / 20 = 2.3, which is row 2.
    Slot& slot = setup.slots[static_cast<std::size_t>((at.y - top) / rowHeight)];
    const auto within = [&](float left, float right) { return at.x >= left && at.x < right; };
    if (within(46, 158)) slot.controller = nextController(setup, slot.controller);
    else if (slot.controller == Controller::Open) return false;
    else if (within(162, 206)) slot.side = (slot.side + 1) % sides::count();
    else if (within(208, 246)) slot.colour = (slot.colour + 1) % colours;
    else if (within(248, 286)) slot.team = (slot.team + 1) % (SkirmishSetup::noTeam + 1);
    else if (within(288, 334)) slot.metal = nextAmount(slot.metal);
    else if (within(338, 384)) slot.energy = nextAmount(slot.energy);
    else return false;
    return true;
}

}  // namespace vh::title
