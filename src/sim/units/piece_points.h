#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit_script.h"

#include <array>
#include <cstdint>
#include <span>

// Where the pieces of a unit's model are, as its script has moved and turned them.
namespace vh::sim {

class World;
struct RetailModelPiece;
struct Unit;

// Where the shots of a weapon slot come out.
Point3 muzzlePoint(const World& world, std::int32_t id, int slot);
// The point from which the slot's angles are measured.
Point3 aimFromPoint(const World& world, std::int32_t id, int slot);
// The point at which others aim.
Point3 sweetSpot(const World& world, std::int32_t id);

// Where a piece stands in the world. Its number is a script's answer: outside the model it means the unit
// itself.
Point3 unitPiecePoint(const World& world, const Unit& unit, std::int32_t piece);
// Returns how far the piece is from the middle of a body that is turned by these angles, in 16.16 map units.
std::array<std::int32_t, 3> retailPieceOrigin(std::span<const RetailModelPiece> model,
                                              std::span<const cob::RetailPiece> script, std::int32_t piece,
                                              Bam heading, Bam pitch, Bam roll);
// Gives a wake the pieces from the root to its own, as they stand now, and the first two vertices of that
// piece, between which the client draws it.
void addChain(ScriptEmission& emission, std::span<const RetailModelPiece> model,
              std::span<const cob::RetailPiece> pieces);

}  // namespace vh::sim
