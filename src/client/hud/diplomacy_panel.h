#pragma once

#include "client/hud/hud_links.h"

#include <optional>
#include <span>
#include <vector>

union SDL_Event;

namespace vh {
struct Held;
}

namespace vh::client {

class Paint;

// Gifts, shared resources, and who hears the player. While it is open it takes all input.
class DiplomacyPanel {
  public:
    enum class Action : std::uint8_t { Give, ShareMetal, ShareEnergy, Chat, Voice, Volume, Close };
    static constexpr int spectators = seatCount;  // In place of a seat.

    struct Item {
        Rect rect;
        Action action = Action::Close;
        int seat = 0;
    };

    explicit DiplomacyPanel(const HudLinks& hudLinks) : links(hudLinks) {}

    void open();
    void draw(const Moment& m);
    void input(const Moment& m, const SDL_Event& event, const Held& held, Diplomacy& diplomacy);
    std::span<const Item> items() const { return drawnItems; }

  private:
    void drawRow(const Moment& m, const Paint& paint, int seat, float y, bool mayReceive);
    void drawVolume(const Paint& paint, int seat, float y, int percent);
    void drawCheckBox(const Paint& paint, float x, float y, bool on, Action action, int seat = 0);
    void drawShareBox(const Moment& m, const Paint& paint, float x, float y, Action action,
                      const char* label);
    std::uint8_t sharing(const Moment& m) const;
    const Item* itemAt(int x, int y) const;
    void act(const Moment& m, const Item& item, Diplomacy& diplomacy);

    const HudLinks& links;
    std::vector<Item> drawnItems;
    std::optional<Item> volumeSlider;  // The one that is being dragged.
};

}  // namespace vh::client
