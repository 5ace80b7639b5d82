#pragma once

#include "ui/classic/bitmap_font.h"
#include "ui/title/skirmish_setup.h"

// The table of the skirmish page: a row for each slot, and cells that step through their values when clicked.
namespace vh::title {

void drawPlayerTable(Gpu& gpu, const GuiLayout& layout, const VhFont& font, const SkirmishSetup& setup);

// Steps the cell at this point of the screen. Returns false when there is none that reacts.
bool clickPlayerTable(SkirmishSetup& setup, SDL_FPoint at);

}  // namespace vh::title
