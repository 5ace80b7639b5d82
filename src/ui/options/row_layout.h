#pragma once

#include "ui/options/control.h"
#include "ui/options/list_panel.h"
#include "ui/options/options_setup.h"

namespace vh::options {

constexpr float textLineStep = 14;

// Places the panel in the window and the rows in the panel.
void layOut(std::vector<Control>& rows, OptionsPage page, PixelSize window, ListPanel& panel);

// Breaks a line of help or information. The pieces after the first are indented.
Lines wrapIndented(const std::string& line, float size, float width);
Lines infoLines(const Control& row, float width);

}  // namespace vh::options
