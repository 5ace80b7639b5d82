#pragma once

#include "ui/classic/bitmap_font.h"
#include "ui/classic/gui_art.h"
#include "ui/classic/gui_file.h"

#include <SDL_events.h>
#include <functional>

namespace vh {

enum class GuiPalette { Game, Interface };

// One classic screen at work: the state of its gadgets, its art and its fonts. The owner feeds it events,
// acts on the names that come back, and draws it every frame. Gadgets are named in any letter case, and a
// name that the screen lacks is harmless.
class VhGuiView {
  public:
    struct State {
        int stage = 0;
        bool pressed = false;
        bool visible = true;
        bool held = false;  // the mouse button went down on it and is still down
        std::vector<std::string> items;
        int selection = -1;
        int top = 0;             // the first item in view
        std::string labelText;   // replaces the words in the button's art
        int labelValue = 0;      // the width that those words may take
        bool labelFlag = false;  // the button's green lamp shows red while it is off
    };

    // Texts and the gray flag live in here, also what the player types.
    vhgui::Screen screen;
    // Paints the gadgets of the kind Surface, given their rectangle in the window.
    std::function<void(const vhgui::Gadget&, const Rect&)> surfacePainter;
    GuiArt art;
    VhFont primaryFont, secondaryFont;

    // The Gpu and the data must outlive the view. The screen must have its header.
    VhGuiView(Gpu& device, const hpi::Vfs& data, vhgui::Screen gadgets, GuiPalette palette);

    // Finds the screen's origin in a space of this size, which is 640 by 480 at first.
    void place(int width, int height);
    // Takes a PCX picture as the background, and its palette for all art. A broken file changes nothing else.
    void setBackdrop(const std::string& path);

    State& st(std::string_view name);
    const State* stc(std::string_view name) const;
    void setText(std::string_view name, std::string text);
    void setGrayed(std::string_view name, bool grayed);
    void setStage(std::string_view name, int stage) { st(name).stage = stage; }
    void setPressed(std::string_view name, bool pressed) { st(name).pressed = pressed; }
    void setVisible(std::string_view name, bool visible) { st(name).visible = visible; }
    void setSelection(std::string_view name, int selection) { st(name).selection = selection; }
    void setLabelOverride(std::string_view name, std::string text, int value, bool flag);
    void setList(std::string_view name, std::vector<std::string> items);
    // Selects an item and scrolls the list until it is in view.
    void showItem(std::string_view name, int item);
    std::string text(std::string_view name) const;
    int stage(std::string_view name) const { return stateOf(name).stage; }
    bool pressed(std::string_view name) const { return stateOf(name).pressed; }
    bool visible(std::string_view name) const { return stateOf(name).visible; }
    int selection(std::string_view name) const { return stateOf(name).selection; }

    // These two answer in the space of the screen.
    Rect rectOf(const vhgui::Gadget& gadget) const;
    std::optional<SDL_FPoint> gadgetCentre(std::string_view name) const;
    // Returns the topmost gadget under a point of the window, grayed or not, or null.
    const vhgui::Gadget* at(float windowX, float windowY, const GuiLayout& layout) const;
    int textWidth(std::string_view text, int fontNumber) const { return fontOf(fontNumber).width(text); }

    // Both return the name of the gadget that was activated, as the file spells it, or nothing.
    std::string handle(const SDL_Event& event, const GuiLayout& layout);
    std::string activate(std::string_view name);

    void draw(const GuiLayout& layout);
    // Draws in the gadget's font and colour, with the ink in the middle of its height.
    enum class Align { Left, Centre };
    void drawText(const vhgui::Gadget& gadget, std::string_view text, float x, float y, Align align,
                  const GuiLayout& layout);
    PixelSize sequenceSize(std::string_view file, std::string_view name, int index);

  private:
    struct ButtonArt {
        const Frames* frames = nullptr;
        int variant = 0;  // the first frame of this button's size, where one sequence holds several
    };

    const vhgui::Gadget& header() const { return screen.gadgets.front(); }
    const State& stateOf(std::string_view name) const;
    const VhFont& fontOf(int fontNumber) const;
    int rowStep(const vhgui::Gadget& list) const;
    bool loadScreenFont();

    vhgui::Gadget* focusedField();
    void type(std::string_view typed);
    std::string keyDown(SDL_Keycode key);
    std::string quickKey(int code);
    std::string mouseDown(const GuiLayout& layout);
    std::string mouseUp(const GuiLayout& layout);
    void scroll(int rows, const GuiLayout& layout);

    std::string fileWithArtOf(const vhgui::Gadget& button);
    ButtonArt buttonArt(vhgui::Gadget& button);
    const Sprite& composedButton(const vhgui::Gadget& button, int frame);
    const Frames* ownOrCommon(std::string_view name);
    void drawBackground(const GuiLayout& layout);
    void drawButton(vhgui::Gadget& button, const GuiLayout& layout);
    void drawList(const vhgui::Gadget& list, const GuiLayout& layout);
    void drawField(const vhgui::Gadget& field, const GuiLayout& layout);

    Gpu& gpu;
    const hpi::Vfs& vfs;
    std::map<std::string, State> states;
    std::map<std::string, Sprite> composed;
    Sprite backdrop;
    int originX = 0, originY = 0;
    std::string heldName, focusName;
    WindowPoint pointer;  // of the last mouse event; a turn of the wheel does not say where it happened
};

}  // namespace vh
