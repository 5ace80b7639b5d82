#pragma once

#include "ui/classic/gui_file.h"

#include <initializer_list>
#include <string>

namespace vh::vhgui {

struct PlainButton {
    const char *name, *text;
    int xpos, ypos;
    int quickkey = 0;
};

// Returns a screen of nothing but these buttons. It takes the place of one that the data lacks, where the
// player would otherwise have no way on.
Screen standIn(std::string name, std::initializer_list<PlainButton> buttons);

}  // namespace vh::vhgui
