#pragma once

#include "client/hud/hud_links.h"
#include "client/orders/click_plan.h"
#include "ui/gfx/events.h"

#include <map>
#include <memory>

namespace vh {
class CursorSet;
}

namespace vh::client {

class Census;

// The pointer shows what a click would do: it is chosen by the very plan that the click would issue.
class CursorChoice {
  public:
    CursorChoice(const HudLinks& hudLinks, const Census& counts) : links(hudLinks), census(counts) {}

    CursorId choose(const Moment& m, const Held& held);
    // Without cursors in the game data, those of the system stand in.
    void show(const Moment& m, CursorSet& cursors, CursorId kind);

  private:
    std::optional<CursorId> plannedCursor(const Moment& m, const Click& click, ClickTarget target);

    const HudLinks& links;
    const Census& census;

    // Planning for thousands of units is repeated only when one of these changes.
    struct Planned {
        std::uint32_t generation = 0;
        Click click;
        ClickTarget target;
        std::optional<CursorId> cursor;
    } planned;

    std::map<SDL_SystemCursor, std::unique_ptr<SDL_Cursor, void (*)(SDL_Cursor*)>> systemCursors;
};

}  // namespace vh::client
