#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Builders at their sites, and what becomes of a site that nobody works on.
namespace vh::sim {

class World;

namespace build {

void tickWork(World& world);   // construct, reclaim, repair
void tickDecay(World& world);  // frames that were left alone

// Starts the order that follows one which a builder gave up. It may be any order, so the turn hands it in.
using StartNext = void (*)(World&, Unit&);

// In a builder's turn: takes it to the work that its current order names. May spawn what it begins to build.
void tickBuilder(World& world, std::int32_t id, StartNext startNext);
void tickBuildOrder(World& world, std::int32_t id, StartNext startNext);

void assist(World& world, std::int32_t id, std::int32_t targetId, bool append);
void helpApproach(World& world, Unit& unit, const Unit& target, bool append);
void prepareHelpApproach(World& world, Unit& unit);

bool constructionWork(World& world, Unit& builder, Unit& target);  // one tick; true: it is finished
void noteSiteWork(const Unit& builder, Unit& target);              // keeps it from decaying
void removeFrame(World& world, Unit& frame);                       // without wreck or blast

// A step of a flyer round what it works on; `close` keeps it right above.
void tickBuildHover(World& world, Unit& builder, const Unit& target, bool close);
void followBuildPiece(World& world, Unit& unit);  // what a factory makes moves with its yard

// What comes from a unit of a squad belongs to it.
void joinBuilderGroup(const World& world, const Unit& builder, Unit& built);
void joinFactoryGroup(const World& world, const Unit& factory, Unit& built);

}  // namespace build
}  // namespace vh::sim
