#pragma once

#include "client/hud/hud_links.h"
#include "ui/classic/gui_view.h"

#include <memory>

namespace vh::client {

// The sheet of one unit type, on a classic screen in the middle of the view. The match goes on around it.
class UnitInfoDialog {
  public:
    explicit UnitInfoDialog(const HudLinks& hudLinks) : links(hudLinks) {}

    bool isOpen() const { return view != nullptr; }
    // Radar reaches farther from a height of `elevation` world units. Without the screen's file nothing
    // opens.
    void open(const Moment& m, const sim::UnitType& type, int elevation);
    void close();

    void draw(const Moment& m);
    // Takes presses on the sheet with their releases, and Enter and Escape.
    bool input(const Moment& m, const SDL_Event& event);

    // Null while it is closed.
    const vhgui::Screen* screen() const { return view ? &view->screen : nullptr; }

  private:
    void fillIn(const Moment& m, const sim::UnitType& type, int elevation);
    void loadPicture(const sim::UnitType& type);
    Rect rect(const Moment& m) const;
    GuiLayout guiLayout(const Moment& m) const;

    const HudLinks& links;
    Texture picture;
    std::unique_ptr<VhGuiView> view;
    Uint32 pressedButtons = 0;  // A bit for each mouse button that went down on the sheet.
};

}  // namespace vh::client
