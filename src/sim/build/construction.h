#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Builders at their sites, and what becomes of a site that nobody works on.
namespace vh::sim {

class World;

namespace build {

void tickWork(World& world);   // construct, reclaim, repair
void tickDecay(World& world);  // frames that were left alone
void tickBuildOrder(World& world, Unit& unit);
void restartVanished(World& world);  // whose structure was lost while it grew

void assist(World& world, std::int32_t id, std::int32_t targetId, bool append);
void helpApproach(World& world, Unit& unit, const Unit& target, bool append);
void prepareHelpApproach(World& world, Unit& unit);

bool constructionWork(World& world, Unit& builder, Unit& target);  // true: it is finished
void tickBuildHover(World& world, Unit& builder, const Unit& target, bool close);
void followBuildPiece(World& world, Unit& unit);
void noteSiteWork(const World& world, const Unit& builder, Unit& target);
void joinBuilderGroup(World& world, const Unit& builder, Unit& built);
void joinFactoryGroup(World& world, const Unit& factory, Unit& built);

}  // namespace build
}  // namespace vh::sim
