#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Builders at their sites, and what becomes of a site that nobody works on.
namespace vh::sim {

class World;

namespace build {

// Does one tick of work for every unit that constructs, reclaims or repairs.
void tickWork(World& world);
// Lets the frames decay that nobody works on.
void tickDecay(World& world);

// Starts the order that follows one which a builder gave up. It may be any order, so the turn hands it in.
using StartNext = void (*)(World&, Unit&);

// In a builder's turn: takes it to the work that its current order names. May spawn what it begins to build.
void tickBuilder(World& world, std::int32_t id, StartNext startNext);
void tickBuildOrder(World& world, std::int32_t id, StartNext startNext);

void assist(World& world, std::int32_t id, std::int32_t targetId, bool append);
void helpApproach(World& world, Unit& unit, const Unit& target, bool append);
void prepareHelpApproach(World& world, Unit& unit);

// Does one tick of work on the target. Returns true when that has finished it.
bool constructionWork(World& world, Unit& builder, Unit& target);
// Keeps the target from decaying in this tick.
void noteSiteWork(const Unit& builder, Unit& target);
// Removes an unfinished unit without wreck or explosion.
void removeFrame(World& world, Unit& frame);

// A step of a flyer round what it works on; `close` keeps it right above.
void tickBuildHover(World& world, Unit& builder, const Unit& target, bool close);
// Moves a unit that a factory is making along with the piece it stands on.
void followBuildPiece(World& world, Unit& unit);

// Puts a new mobile unit into its builder's squad, if both belong to the same human player.
void joinBuilderGroup(const World& world, const Unit& builder, Unit& built);
void joinFactoryGroup(const World& world, const Unit& factory, Unit& built);

}  // namespace build
}  // namespace vh::sim
