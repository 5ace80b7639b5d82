#pragma once

#include "client/orders/order_trail.h"

#include <vector>

namespace vh::client {

class Features;
struct Moment;

// Fills `out` with the features, and then the wrecks, that are in sight and can be reclaimed.
void listReclaimables(const Moment& m, const Features& features, std::vector<OrderTrailTarget>& out);

// A builder searches an area at every 16 world units from its start. This says, for one axis, whether such a
// sample falls on any of `span` cells from `cell` on.
bool reclaimSampleHits(int cell, int span, float start, float end);

}  // namespace vh::client
