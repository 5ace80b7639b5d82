#pragma once

#include "server/ai/turn.h"

#include <vector>

// The ground that buildings take, and that factories need to let their products out.
namespace vh::ai {

SiteBox boxOf(Point at, const UnitType& type);
// Returns the ground that must stay free about a factory: a margin, and on land a lane to the south.
std::vector<SiteBox> zoneOf(const Turn& turn, Point at, const KnownType& factory);
// Returns, for each navigation grid, the product of the factory that has most trouble to get out.
std::vector<const UnitType*> exitOutputs(const Turn& turn, const KnownType& factory);

SitePlan& sitePlanOf(Turn& turn);
// Keeps other builders off a site that has been ordered.
void noteSite(Turn& turn, const UnitType& type, Point at);
// True when the point is within `margin` of where one of the player's factories gathers its products.
bool nearFactory(Turn& turn, Point at, float margin = 0);

}  // namespace vh::ai
