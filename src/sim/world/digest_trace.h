#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace vh::sim {

struct Unit;
class World;

// Hears which part of the World the state digest has just taken in, whose it is if it is a unit's, and the
// digest of all up to there. So the first part with another digest is the first that differs.
using DigestTrace = std::function<void(std::string_view part, const Unit* unit, std::uint64_t digest)>;

void traceDigest(const World& world, const DigestTrace& trace);

}  // namespace vh::sim
