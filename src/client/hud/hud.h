#pragma once

#include "client/hud/build_menu.h"
#include "client/hud/census.h"
#include "client/hud/chat_box.h"
#include "client/hud/classic_page.h"
#include "client/hud/cursor_choice.h"
#include "client/hud/diplomacy_panel.h"
#include "client/hud/hover_card.h"
#include "client/hud/minimap.h"
#include "client/hud/orders_panel.h"
#include "client/hud/stats_panel.h"
#include "client/hud/unit_icons.h"
#include "client/hud/unit_info_dialog.h"

#include <variant>

namespace vh::client {

// All panels around and over the world. It reads the presented frame and never waits for the World. It draws
// in window pixels, and a click is tested against what was drawn last.
class Hud {
    const HudLinks links;
    Census census;

  public:
    explicit Hud(const HudLinks& hudLinks) : links(hudLinks) {}
    Hud(const Hud&) = delete;

    // In this order in a frame. The first draws into the world's viewport.
    void drawOffMap(const Moment& m) const;
    void draw(const Moment& m);
    void drawTop(const Moment& m);
    void drawCursorOverlay(const Moment& m, CursorSet& cursors);

    // The look of the side is loaded anew when it is next drawn.
    void reloadInterfaceArt() { artOfSide.reset(); }

    // Each event passes here first: cursor and hover card depend on the keys and buttons that are down.
    void noteHeld(const Held& now) { held = now; }
    // Set while a menu or a screen lies over the HUD, which then shows no card and a plain cursor.
    bool covered = false;

    // Returns whether the press was on a panel other than the minimap.
    bool press(const Moment& m, const SDL_MouseButtonEvent& event);
    // Returns whether the press that this release ends was on the orders panel or on an arrow. A selection
    // box may end anywhere.
    bool release(const Moment& m, const SDL_MouseButtonEvent& event);
    // Presses the button of that hotkey if it is lit. Returns whether there is such a button.
    bool pressButtonOf(const Moment& m, Act act);
    // Opens the sheet of what lies under the pointer, or closes it.
    void toggleUnitInfo(const Moment& m);
    CursorId cursorKind(const Moment& m);

    Minimap minimap{links, census};
    OrdersPanel ordersPanel{links, census};
    BuildMenu buildMenu{links};
    Portraits portraits{links, census};
    IdleBuilders idleBuilders{links, census};
    HoverCard hoverCard{links};
    DiplomacyPanel diplomacy{links};
    UnitInfoDialog unitInfo{links};

  private:
    using Button = std::variant<std::monostate, OrderButton, BuildMenu::Paging>;

    void refresh(const Moment& m);
    void loadArt(const std::string& prefix);
    void drawColumn(const Moment& m);
    Button buttonAt(const Moment& m, WindowPoint at) const;
    CardSubject iconUnderPointer(const Moment& m) const;

    StatsPanel stats{links};
    ChatBox chat{links};
    CursorChoice cursor{links, census};

    std::optional<std::string> artOfSide;
    std::unique_ptr<ClassicPage> page;  // Null for the built-in look.
    FrameArt frameArt;

    Held held;
    Button heldButton;
    Uint32 pressedButtons = 0;  // The mouse buttons whose releases are ours.
};

}  // namespace vh::client
