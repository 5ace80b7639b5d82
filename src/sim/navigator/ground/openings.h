#pragma once

#include "sim/world/navigator/openings.h"
#include "sim/world/navigator/plane.h"

#include <cstdint>
#include <span>

namespace vh::sim::nav {

// Returns the portals of a sector's east or south side that are openings, and registers those that are new.
// It builds the two sectors when they are dirty and adds what it did to `work`. The list stays good until one
// of them is dirty again.
std::span<const SideOpening> sideOpenings(Openings& openings, Plane& plane, std::int32_t sector,
                                          std::uint8_t axis, std::uint64_t& work);

// Returns the id of the opening that a portal is part of, or noOpening when the gap is too wide to be one.
std::int32_t openingAt(Openings& openings, Plane& plane, const hier::Portal& portal, std::uint64_t& work);

// Brings `stripFirst` and `stripLast` up to date for this plane.
void ensureStrip(Openings& openings, std::int32_t id, const Plane& plane);
// Adds the ground round the strip of an opening to `nearTouched`.
void markStrip(Openings& openings, std::int32_t id);

// A long corridor crosses several sector borders, and must be given to one direction as a whole. This returns
// the opening that stands for all narrow ones in the corridor of `id`, with its strip up to date.
std::int32_t passageOf(Openings& openings, std::int32_t id, const Plane& plane);

}  // namespace vh::sim::nav
