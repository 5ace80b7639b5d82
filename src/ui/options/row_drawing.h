#pragma once

#include "ui/options/control.h"
#include "ui/options/list_panel.h"

namespace vh::options {

// Draws a row. Of the name, the data folder and a music track it draws only the label: their fields have a
// state of their own, which draws them.
void drawRow(Gpu& gpu, const Control& row);

// Draws the row's help below it, or above it where it would cover the buttons.
void drawHelp(Gpu& gpu, const Control& row, const ListPanel& panel);

}  // namespace vh::options
