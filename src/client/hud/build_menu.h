#pragma once

#include "client/hud/hud_links.h"
#include "net/wire/command.h"
#include "ui/gfx/events.h"

#include <map>
#include <span>
#include <string_view>
#include <vector>

namespace vh::client {

class Paint;

// The row of all that the one selected builder can make.
class BuildMenu {
  public:
    explicit BuildMenu(const HudLinks& hudLinks) : links(hudLinks) {}

    void draw(const Moment& m);
    std::span<const TypeIcon> icons() const { return drawnIcons; }

    // Queues, dequeues or arms. Returns whether the press was on an icon or on the stockpile button.
    bool buildIconClick(const Moment& m, const SDL_MouseButtonEvent& press, const Held& held);

    // What the buttons around the menu ask for: the two arrows, and those of a classic order page.
    enum class Paging { Previous, Next, Hide, Show };
    std::optional<Paging> arrowAt(WindowPoint at) const;
    void page(const Moment& m, Paging paging);

    // "MAKENUKE", "MAKEANTI", or empty for a type that keeps no missiles.
    std::string_view stockButtonOf(const sim::UnitType& type) { return menuOf(type).stockButton; }

    Rect stockRect;  // Empty when the button is not drawn.
    Rect previousRect, nextRect;

  private:
    struct Menu {
        std::string_view stockButton;
        std::vector<const sim::UnitType*> entries;  // A null stands for the stockpile button.
        int page = 0;
    };

    Menu& menuOf(const sim::UnitType& builder);
    const UnitR* builder(const Moment& m) const;
    void drawArrows(const Paint& row);
    void drawStockButton(const Paint& paint, const UnitR& silo, std::string_view name) const;
    void drawIcon(const Moment& m, const Paint& paint, const UnitR& owner, const sim::UnitType& type) const;
    void send(const Moment& m, net::Cmd kind, std::string_view name, int count) const;

    const HudLinks& links;
    std::map<const sim::UnitType*, Menu> menus;
    std::vector<TypeIcon> drawnIcons;
    std::int32_t hiddenFor = 0;  // The builder whose menu the player has put away.
};

}  // namespace vh::client
