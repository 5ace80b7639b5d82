/*
 * Makes the folder if need be, then draws the land sheets, unit sheets and battle picture into it.
 */
#include "demo/installation.h"
#include "demo/sheets/land.h"
#include "demo/sheets/units.h"

namespace vh::demo {

void drawSheets(const Files&, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    drawLandSheets(folder);
    drawUnitSheets(folder);
    drawBattle(folder / "battle.png");
}

}  // namespace vh::demo
