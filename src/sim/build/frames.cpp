#include "sim/build/construction.h"
#include "sim/build/production.h"
#include "sim/combat/death.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/placement.h"
#include "sim/units/cargo.h"
#include "sim/units/piece_points.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::build {
namespace {

constexpr std::uint32_t firstWork = 330, nextWork = 30, betweenLosses = 11;  // ticks

// Takes back a bit of the progress. The owner gets the metal of it, and no energy.
void decay(World& world, Unit& frame) {
    const UnitType& type = *frame.type;
    const double buildTime = toInt32(type.buildTime);
    const auto rate = static_cast<float>(buildTime * betweenLosses / type.buildCostEnergy);
    if (frame.health <= Fixed() || !(rate > 0)) return;  // nor when it is no number

    const float before = frame.site.buildStarted ? frame.site.buildLeft : 1.0f;
    const float left = static_cast<float>(std::min(1.0, before + rate / buildTime));
    frame.site.buildStarted = true;
    frame.site.buildLeft = left;
    const auto most = static_cast<float>(type.maxDamage);
    const std::int32_t points = toInt32(before * most) - toInt32(left * most);
    frame.health = std::max(Fixed(), Fixed::fromInt(frame.health.floorInt() + points));
    PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(frame.owner)].economy;
    frame.account.metalMade += (left - before) * type.buildCostMetal * economy.incomeMultiplier;
    if (frame.health > Fixed() && left < 1.0f) return;

    // The accounts of the dead are closed, so the last of the metal goes straight into the store.
    economy.metal += std::exchange(frame.account.metalMade, 0.0f);
    frame.health = frame.death.overkill = Fixed();
    frame.death.deathCause = death_cause::givenUp;
    frame.hits.lastAttackerOwner = frame.owner;
    frame.hits.lastAttackerId = frame.id;
    combat::sweepDeath(world, frame);
}

void joinSquad(const World& world, const Unit& maker, Unit& built) {
    if (!isStructure(*built.type) && built.owner == maker.owner && world.isPlayer(maker.owner) &&
        !world.roster.players[static_cast<std::size_t>(maker.owner)].computer)
        built.squad = maker.squad;
}

}  // namespace

void tickDecay(World& world) {
    const std::uint32_t now = world.clock.tick;
    for (Unit& frame : world.roster.units) {
        if (!frame.underConstruction || !frame.alive() || !frame.type || !frame.site.decayAllowed) continue;
        std::uint32_t& nextLoss = frame.site.decayState.wakeTick;
        const bool inYard = frame.site.yardHostId != 0 && productionOwnerOf(world, frame);
        if (frame.site.siteWorked || inYard) {
            nextLoss = now + nextWork;
        } else if (nextLoss == noTimer) {
            nextLoss = now + firstWork;
        } else if (nextLoss <= now) {
            nextLoss = now + betweenLosses;
            decay(world, frame);
        }
    }
}

void noteSiteWork(const Unit& builder, Unit& target) {
    (&builder < &target ? target.site.siteWorked : target.site.siteWorkedLate) = true;
}

void removeFrame(World& world, Unit& frame) {
    if (isStructure(*frame.type)) blockFoot(world, *frame.type, frame.x.toFloat(), frame.z.toFloat(), false);
    frame.underConstruction = false;
    groundRemove(world, frame);
    frame.deathAge = units::retiredAge;
}

void followBuildPiece(World& world, Unit& unit) {
    const Unit* const yard = unit.site.yardHostId != 0 ? productionOwnerOf(world, unit) : nullptr;
    if (!yard || !isStructure(*yard->type)) return;
    const std::int32_t piece = unit.site.buildPiece;
    auto [x, height, z] = unitPiecePoint(world, *yard, piece);
    if (unit.type->floater)
        height = std::max(height, Fixed::fromInt(world.terrain.seaLevel - unit.type->waterline));
    (unit.type->canFly ? unit.flightHeight : unit.groundHeight) = height;
    if (x != unit.x || z != unit.z) {
        groundUnstamp(world, unit);
        unit.x = x;
        unit.z = z;
        groundStamp(world, unit);
    }
    carriedOrientation(world, unit, *yard, piece);
}

void joinBuilderGroup(const World& world, const Unit& builder, Unit& built) {
    if (builder.squad != 0) joinSquad(world, builder, built);
}

void joinFactoryGroup(const World& world, const Unit& factory, Unit& built) {
    if (factory.alive()) joinSquad(world, factory, built);
}

}  // namespace vh::sim::build
