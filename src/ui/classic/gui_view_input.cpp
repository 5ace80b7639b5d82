/*
 * Turns SDL events into changes of the gadgets and into the names that handle returns. Mouse
 * events store the pointer first, and the hit tests then read it. A left press holds a button, and
 * a release over the same button activates it. Backspace edits the focused field; other keys try
 * the screen's defaults and then the quick keys, both of which end in activate.
 */
#include "base/ascii.h"
#include "ui/classic/gui_view.h"

namespace vh {

using vhgui::Gadget;
using vhgui::Kind;

std::string VhGuiView::handle(const SDL_Event& event, const GuiLayout& layout) {
    // The default focus of the header holds until a text field is clicked.
    if (focusName.empty()) focusName = header().defaultfocus;
    switch (event.type) {
        case SDL_TEXTINPUT:
            type(event.text.text);
            break;
        case SDL_KEYDOWN:
            return keyDown(event.key.keysym.sym);
        case SDL_MOUSEMOTION:
            pointer = {float(event.motion.x), float(event.motion.y)};
            break;
        case SDL_MOUSEWHEEL:
            // SDL counts a turn away from the user as positive, which has to lower the first row
            // in view.
            scroll(-event.wheel.y, layout);
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            pointer = {float(event.button.x), float(event.button.y)};
            if (event.button.button != SDL_BUTTON_LEFT) break;
            return event.type == SDL_MOUSEBUTTONDOWN ? mouseDown(layout) : mouseUp(layout);
    }
    return {};
}

std::string VhGuiView::activate(std::string_view name) {
    const Gadget* const gadget = screen.find(name);
    if (!gadget || gadget->grayedout) return {};
    if (gadget->id != Kind::Button) return gadget->name;
    State& state = st(name);
    // Three stages run 0, 1, 2, 0. A button with a single stage still switches between 0 and 1.
    if (gadget->stages > 0) state.stage = (state.stage + 1) % std::max(2, gadget->stages);
    // The whole group is released first, this button included, and then it alone is pressed. With
    // no group, a radio button goes on to the toggle test, where 0x12 & 0x50 gives 0x10, so it
    // flips.
    if ((gadget->attribs & 0xFF) == vhgui::attrib::radio && gadget->assoc != 0) {
        for (const Gadget& other : screen.gadgets)
            if (other.id == Kind::Button && other.assoc == gadget->assoc) setPressed(other.name, false);
        state.pressed = true;
    } else if (gadget->attribs & vhgui::attrib::toggle) {
        state.pressed = !state.pressed;
    }
    return gadget->name;
}

Gadget* VhGuiView::focusedField() {
    Gadget* const gadget = focusName.empty() ? nullptr : screen.find(focusName);
    // The focus may name a gadget of another kind, which takes no typing.
    return gadget && gadget->id == Kind::TextField ? gadget : nullptr;
}

void VhGuiView::type(std::string_view typed) {
    constexpr int usualLimit = 64;
    Gadget* const field = focusedField();
    if (!field) return;
    const int limit = field->maxchars == 0 ? usualLimit : std::max(1, field->maxchars);
    // Takes printable ASCII only, so the bytes of longer UTF-8 characters are dropped.
    for (const char c : typed)
        if (c >= ' ' && c <= '~' && std::ssize(field->text) < limit) field->text += c;
}

std::string VhGuiView::keyDown(SDL_Keycode key) {
    // With an empty field, Backspace goes on to the quick keys.
    if (Gadget* field = focusedField(); key == SDLK_BACKSPACE && field && !field->text.empty()) {
        field->text.pop_back();
        return {};
    }
    const bool enter = key == SDLK_RETURN || key == SDLK_KP_ENTER;
    const std::string byDefault = enter                ? screen.enterDefault()
                                  : key == SDLK_ESCAPE ? header().escdefault
                                                       : "";
    if (!byDefault.empty()) return activate(byDefault);
    // SDL's codes for letters are lower case, so they are raised to match: SDLK_b becomes 'B'.
    return quickKey(key >= SDLK_a && key <= SDLK_z ? key - SDLK_a + 'A' : key);
}

std::string VhGuiView::quickKey(int code) {
    // The first button with the code decides, even if it is grayed and nothing comes of it.
    for (const Gadget& gadget : screen.gadgets)
        if (gadget.id == Kind::Button && code != 0 && gadget.quickkey == code) return activate(gadget.name);
    return {};
}

std::string VhGuiView::mouseDown(const GuiLayout& layout) {
    const Gadget* const gadget = at(pointer.x, pointer.y, layout);
    if (!gadget) return {};
    State& state = st(gadget->name);
    if (gadget->id == Kind::TextField) focusName = gadget->name;
    if (gadget->id == Kind::Button && !gadget->grayedout) {
        if (!heldName.empty()) st(heldName).held = false;  // its release went to another window
        state.held = true;
        heldName = gadget->name;
    }
    if (gadget->id == Kind::List) {
        // A click 30 below the list's top, with rows of 14 and top 3, gives 2 + 3 = item 5. A
        // click below the last item keeps the selection, yet the list's name is still returned.
        const int row =
            static_cast<int>(layout.toGui(pointer.x, pointer.y).y - rectOf(*gadget).y) / rowStep(*gadget) +
            state.top;
        if (row >= 0 && row < std::ssize(state.items)) state.selection = row;
    }
    return gadget->id == Kind::List || gadget->id == Kind::Surface ? gadget->name : std::string();
}

std::string VhGuiView::mouseUp(const GuiLayout& layout) {
    // Clears the held name at once, so a release elsewhere cancels the press.
    const std::string name = std::exchange(heldName, {});
    if (name.empty()) return {};
    st(name).held = false;
    const Gadget* const gadget = at(pointer.x, pointer.y, layout);
    return gadget && sameName(gadget->name, name) ? activate(name) : std::string();
}

void VhGuiView::scroll(int rows, const GuiLayout& layout) {
    const Gadget* const list = at(pointer.x, pointer.y, layout);
    if (!list || list->id != Kind::List) return;
    State& state = st(list->name);
    // The last item may scroll up to the first row, but not out of view.
    state.top = std::clamp(state.top + rows, 0, std::max(0, static_cast<int>(state.items.size()) - 1));
}

}  // namespace vh
