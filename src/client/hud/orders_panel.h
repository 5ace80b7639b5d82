#pragma once

#include "client/hud/census.h"
#include "client/hud/hud_links.h"

#include <optional>

namespace vh::client {

class ClassicPage;

// The buttons that give and arm orders. They work the same with any look, and for the keys also with none.
class OrdersPanel {
  public:
    OrdersPanel(const HudLinks& hudLinks, const Census& counts) : links(hudLinks), census(counts) {}

    // `page` may be null. The buttons that it lacks stand under it in the built-in look. `held` is the place
    // on which the mouse button is down.
    void draw(const Moment& m, ClassicPage* page, std::optional<OrderButton> held);
    Rect rect() const { return drawnRect; }
    // The place of the lit button that was drawn there.
    std::optional<OrderButton> buttonAt(const Moment& m, WindowPoint at) const;
    Rect rectOf(OrderButton place) const { return buttonRects[indexOf(place)]; }

    bool isLit(const Moment& m, OrderButton place) const;
    // Does nothing unless the button is lit.
    void press(const Moment& m, OrderButton place);
    // The value that a state button shows.
    int valueOf(OrderButton place) const;
    // Disarms an order that no selected unit can carry out any more, and forgets values that have arrived.
    void update(const Moment& m);

  private:
    // Orders travel through the server. Until one is back its button shows, and counts on from, what was
    // sent.
    struct Sent {
        int value = 0;
        std::uint64_t atMs = 0;
        std::uint32_t selectionGeneration = 0;
    };

    OrderButton buttonIn(OrderButton place) const;
    bool isArmed(OrderButton place) const;
    void drawBuiltIn(const Moment& m, OrderButton place) const;

    const HudLinks& links;
    const Census& census;
    std::array<std::optional<Sent>, orderButtonCount> sent;
    std::array<Rect, buttonPlaces> buttonRects;
    Rect drawnRect;
};

}  // namespace vh::client
