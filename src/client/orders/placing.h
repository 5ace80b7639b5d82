#pragma once

#include "client/orders/order_issuer.h"

#include <optional>

// Orders to put up buildings, for the first selected unit. Each answers with nothing when nothing was
// ordered.
namespace vh::client {

enum class OldExtractor { Replace, Keep };

// One building, on the nearest spot if its type stands on spots.
std::optional<Reply> placeBuilding(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                   WorldPoint at, std::uint8_t queue,
                                   OldExtractor old = OldExtractor::Replace);

// One on every free spot between two corners.
std::optional<Reply> placeMetalBox(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                   WorldPoint from, WorldPoint to, std::uint8_t queue);

// A row of them, behind all that the builder has to do.
std::optional<Reply> placeBuildLine(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                    WorldPoint from, WorldPoint to);

}  // namespace vh::client
