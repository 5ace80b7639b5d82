#pragma once

#include "sim/navigator/arrival/claimant.h"

#include <cstddef>
#include <cstdint>

// Who stands where in an attack ring.
namespace vh::sim::nav {

// True when the member has a place in this ring.
bool holdsRingPlace(const Ring& ring, const Member& member);

// True when nobody holds the place, it can be reached, and no body but the claimant's stands on it.
bool ringFree(const Claimant& claimant, std::size_t place);
// Gives the member the place instead of the one that it holds.
void ringTake(const Claimant& claimant, std::size_t place);

// Finds a place for a member without one. The first to ask shares the ring out among all.
void claimRingPlace(const Claimant& claimant);

// Gives the member the nearest free place of the best band up to `worstBand`. Returns false, and changes
// nothing, when there is none.
bool ringNearest(const Claimant& claimant, std::uint8_t worstBand);

// Moves a member that holds a place to a free one that is nearer or of a better band. Returns true if it did.
bool ringRechoose(const Claimant& claimant);

enum class HeldPlace : std::uint8_t { GiveUp, KeepIfCloser };
// In a deep ring, gives the member the nearest place that it can walk to and that does not cut others off
// from theirs. Returns true when it holds such a place afterwards.
bool ringDeepClaim(const Claimant& claimant, HeldPlace held);

}  // namespace vh::sim::nav
