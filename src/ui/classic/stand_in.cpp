/*
 * Builds a screen in code: a first gadget that covers the whole interface, then one button of
 * fixed size for each entry, in the order given.
 */
#include "ui/classic/stand_in.h"

#include "ui/classic/gui_layout.h"

#include <utility>

namespace vh::vhgui {

Screen standIn(std::string name, std::initializer_list<PlainButton> buttons) {
    constexpr int buttonWidth = 120, buttonHeight = 20;
    Screen screen{std::move(name), {Gadget()}};
    screen.gadgets.front().width = guiWidth;
    screen.gadgets.front().height = guiHeight;
    for (const PlainButton& button : buttons) {
        Gadget gadget;
        // The number equals the gadget's index, so the first button gets 1, after the full-size
        // gadget at 0.
        gadget.number = static_cast<int>(screen.gadgets.size());
        gadget.id = Kind::Button;
        gadget.name = button.name;
        gadget.text = button.text;
        gadget.xpos = button.xpos;
        gadget.ypos = button.ypos;
        gadget.width = buttonWidth;
        gadget.height = buttonHeight;
        gadget.quickkey = button.quickkey;
        screen.gadgets.push_back(std::move(gadget));
    }
    return screen;
}

}  // namespace vh::vhgui
