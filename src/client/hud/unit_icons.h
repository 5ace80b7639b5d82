#pragma once

#include "client/hud/census.h"
#include "client/hud/hud_links.h"
#include "ui/gfx/events.h"

#include <map>
#include <span>
#include <vector>

// The two rows of pictures that change the selection.
namespace vh::client {

// One picture for each type in a selection of several units.
class Portraits {
  public:
    Portraits(const HudLinks& hudLinks, const Census& counts) : links(hudLinks), census(counts) {}

    void draw(const Moment& m);
    std::span<const TypeIcon> icons() const { return drawnIcons; }
    // Keeps only the type under the point selected; with Shift or Ctrl, all but that type.
    void click(const Moment& m, WindowPoint at, const Held& held) const;

  private:
    const HudLinks& links;
    const Census& census;
    std::vector<TypeIcon> drawnIcons;
};

// One button for each type of builder that has nothing to do.
class IdleBuilders {
  public:
    IdleBuilders(const HudLinks& hudLinks, const Census& counts) : links(hudLinks), census(counts) {}

    void draw(const Moment& m);
    std::span<const TypeIcon> icons() const { return drawnIcons; }
    // Goes to the next idle unit of the type; with Shift, selects them all.
    void click(const Moment& m, const sim::UnitType& type, const Held& held);

  private:
    const HudLinks& links;
    const Census& census;
    std::vector<TypeIcon> drawnIcons;
    std::map<const sim::UnitType*, std::int32_t> lastVisited;
};

}  // namespace vh::client
