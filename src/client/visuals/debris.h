#pragma once

#include "client/visuals/effects.h"

#include <cstdint>

// Pieces that scripts blow off their units, from the blast to where they come down.
namespace vh::client {

struct Anim;
class Ground;
struct MatchFacts;
struct UnitR;

// What a script may ask for when it explodes a piece.
namespace explode_flag {
constexpr std::int32_t shatter = 0x01;        // Each face flies by itself.
constexpr std::int32_t burstOnHit = 0x02;     // The debris ends in an explosion or a splash.
constexpr std::int32_t fall = 0x04;           // Gravity pulls at a whole piece.
constexpr std::int32_t pictureOnly = 0x20;    // Nothing flies.
constexpr std::int32_t withChildren = 0x40;   // A whole piece takes along what hangs on it.
constexpr std::int32_t firstPicture = 0x100;  // This bit and the five above it each play an explosion.
}  // namespace explode_flag

// True when the piece, or some fragment of it, flies now, so that it has to vanish from the body. At most 100
// whole pieces and 300 fragments fly at a time.
bool explodePiece(const FxContext& fx, const UnitR& unit, const Anim& anim, std::int32_t piece,
                  std::int32_t flags);

enum class DebrisFate : std::uint8_t { Flies, Expires, Lands, Sinks };
// Moves the piece by one tick.
DebrisFate stepPiece(DetachedPiece& piece, const Ground& ground, sim::Fixed gravity);
// Moves all of them to the presented tick and lets those burst that end on the way.
void stepDebris(const FxContext& fx);

}  // namespace vh::client
