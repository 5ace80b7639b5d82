#pragma once

#include "server/ai/turn.h"

#include <map>
#include <optional>

namespace vh::ai {

// One builder's search for a place for one type. Each attempt looks further than the one before.
class SiteSearch {
  public:
    // `radius` is how far the last search for such a thing has looked, in map units.
    SiteSearch(Turn& turn, const Unit& builder, const KnownType& type, float radius);

    // Returns the centre of a site. A smart brain makes several attempts, a classic one only one.
    std::optional<Point> findSite();
    float radius() const { return reach; }

  private:
    std::optional<Point> attempt();
    std::optional<Point> onVent();
    std::optional<Point> onOre();
    std::optional<Point> onLattice();
    std::optional<Point> inRings();

    Point siteAt(sim::Cell first) const {
        return centreOf({first.x, first.z, type.footprintX, type.footprintZ});
    }
    sim::Cell firstCellNear(Point centre) const;
    std::int32_t metalUnder(sim::Cell first) const;
    bool mayBeDeepEnough(sim::Cell first) const;

    bool accepts(Point site);
    bool reachesOverRim(Point site) const;
    bool factoryHasRoom(Point site);
    bool liesInPond(const UnitType& ship, Point site);
    bool leavesExitsOpen(const SiteBox& body);

    Turn& turn;
    const Unit& builder;
    const KnownType& known;
    const UnitType& type;
    float reach;
    Point centre;
    float nextRing = 0;  // The rings within it have been searched in vain.
    std::map<std::pair<const UnitType*, std::int32_t>, bool>
        ponds;  // By type of ship and region of its grid.
};

Lattice drawLattice(Dice& dice, std::int32_t pitchChoices);

}  // namespace vh::ai
