#pragma once

#include "sim/core/member_count.h"
#include "sim/world/combat_state.h"
#include "sim/world/player.h"
#include "sim/world/projectile.h"
#include "sim/world/sight_state.h"
#include "sim/world/terrain_state.h"
#include "sim/world/unit.h"
#include "sim/world/world_state.h"

#include <concepts>
#include <type_traits>

// The fields of each record that a later tick can depend on, in record order. The state digest folds them,
// and its test changes them one by one. Left out is what only the client looks at: animations, spray,
// counters that it replays.
//
// A field that is missing here lets two machines drift apart unseen. So the number of each record's members
// stands beside its list: whoever adds one is stopped here, puts it into the list or says why not, and
// corrects the number.
namespace vh::sim {

template <class Record, class T>
concept Is = std::same_as<std::remove_const_t<Record>, T>;

static_assert(memberCount<RetailMissionState>() == 4);
void fields(auto& visit, Is<RetailMissionState> auto& m) {
    visit(m.stage, m.waitMask, m.wakeTick, m.pending);
}
static_assert(memberCount<RetailFlightVector>() == 3);
void fields(auto& visit, Is<RetailFlightVector> auto& v) { visit(v.x, v.height, v.z); }
static_assert(memberCount<RetailFlightGoal>() == 6);
void fields(auto& visit, Is<RetailFlightGoal> auto& g) { visit(g.x, g.y, g.z, g.flags, g.heading, g.radius); }
static_assert(memberCount<RetailFlightSteer>() == 3);
void fields(auto& visit, Is<RetailFlightSteer> auto& s) { visit(s.target, s.targetMotion, s.heading); }
static_assert(memberCount<RetailRectGoal>() == 4);
void fields(auto& visit, Is<RetailRectGoal> auto& g) { visit(g.x0, g.x1, g.z0, g.z1); }
static_assert(memberCount<RetailRingGoal>() == 5);
void fields(auto& visit, Is<RetailRingGoal> auto& g) {
    visit(g.centreX, g.centreZ, g.innerRadius, g.outerRadius, g.outerCellsSq);
}
static_assert(memberCount<RetailParkState>() == 14);
void fields(auto& visit, Is<RetailParkState> auto& p) {
    visit(p.targetId, p.reach, p.attempts, p.cellX, p.cellZ, p.innerRadius, p.outerRadius);
    visit(p.outerCellsSq, p.ringSet, p.rirozoPark, p.laneHeading, p.parkCellX, p.parkCellZ, p.parkSet);
}
static_assert(memberCount<IdleLanding>() == 7);
void fields(auto& visit, Is<IdleLanding> auto& l) {
    visit(l.state, l.flags, l.centreX, l.centreY, l.centreZ, l.circleAngle, l.arrivals);
}
static_assert(memberCount<ReclaimArea>() == 7);
void fields(auto& visit, Is<ReclaimArea> auto& a) {
    visit(a.x0, a.z0, a.x1, a.z1, a.areaState, a.lastX, a.lastZ);
}
static_assert(memberCount<AirRecord>() == 9);
void fields(auto& visit, Is<AirRecord> auto& a) {
    visit(a.behindTicks, a.pursuing, a.leadX, a.leadZ, a.leadVX, a.leadVZ, a.breaksOff, a.turn, a.turnSide);
}
static_assert(memberCount<ScriptedOrder>() == 6);
void fields(auto& visit, Is<ScriptedOrder> auto& s) {
    visit(s.kind, s.unitType, s.count, s.unitId, s.hitTick, s.radius);
}
static_assert(memberCount<RetailGroundPoint>() == 2);
void fields(auto& visit, Is<RetailGroundPoint> auto& p) { visit(p.x, p.z); }

static_assert(memberCount<Order>() == 105);
void fields(auto& visit, Is<Order> auto& o) {
    visit(o.x, o.z, o.targetId, o.base, o.issueTick, o.convoyId, o.commandId, o.moveGoalX, o.moveGoalZ);
    visit(o.load, o.unload, o.fight, o.patrol, o.guard, o.dgun, o.autoAttack, o.flightMove, o.groundMission);
    visit(o.suppress, o.airSuppress, o.capture, o.resurrect, o.lookLeg, o.guardJob);
    visit(o.areaLeg, o.suppressApproach, o.queuedPatrolPoint, o.flightGoalSet, o.waitAttack, o.waitTicks);
    visit(o.scriptedIndex);
    visit(o.pathSerial, o.reached, o.halted, o.segmentStarted, o.segmentX, o.segmentZ, o.goalSnapped);
    visit(o.snappedGoalX, o.snappedGoalZ, o.arrivalRadius, o.rectGoal, o.ringGoal, o.goalArea, o.flightGoal);
    visit(o.shutInTick, o.exitSet, o.exitX, o.exitZ);
    visit(o.missionA, o.missionFlags, o.missionB, o.missionBFlags);
    visit(o.leashMode, o.leashSaved, o.postX, o.postZ, o.zoneAttack, o.zoneRadius, o.zoneX, o.zoneZ);
    visit(o.approaching, o.settleStamp, o.slotsArranged, o.suppressSlot, o.suppressReach, o.spotX, o.spotZ);
    visit(o.strikeMark, o.seekMark, o.seekPoint, o.seekWard, o.strafeState, o.circleAngle, o.airRecord);
    visit(o.pickupLeg, o.groundDrop, o.goalMode, o.approachTries);
    visit(o.attachPiece, o.attachOffset, o.dropCargo, o.padLanding);
    visit(o.carrierId, o.stationState, o.stationWatchX, o.stationWatchZ, o.stationWatchTick);
    visit(o.buildType, o.siteX, o.siteZ, o.buildResume, o.siteRetries, o.siteNextTick, o.repairTarget);
    visit(o.helpTarget, o.workTarget, o.reclaimTarget, o.remainsLeft, o.reclaimFacing, o.approachRetries);
    visit(o.strokePoints, o.captureTicks, o.reclaimProgress, o.reclaimArea);
}

// Not in the digest's view of a footprint: whether it casts rays and at which scale follows from the rules.
static_assert(memberCount<RetailSightFootprint>() == 8);
void fields(auto& visit, Is<RetailSightFootprint> auto& f) {
    visit(f.cellX, f.cellY, f.eyeHeight, f.sightRange, f.modelTop, f.applied);
}
static_assert(memberCount<UnitMotion>() == 26);
void fields(auto& visit, Is<UnitMotion> auto& m) {
    visit(m.turnDelta, m.terrainFlags, m.pitch, m.roll, m.blockedSteps, m.lastStepTick, m.bodyMovedTick);
    visit(m.queueMovedTick, m.shortLead, m.speedStep, m.nextProbeTick);
    visit(m.stampX, m.stampZ, m.stampBlockX, m.stampBlockZ, m.stampW, m.stampH, m.stampFlags);
    visit(m.stampSerial, m.headingAtTickStart, m.rirozoStill, m.headwayTicks, m.headwayLoop, m.randomPhase);
    visit(m.engaged);
}
static_assert(memberCount<UnitFlight>() == 26);
void fields(auto& visit, Is<UnitFlight> auto& f) {
    visit(f.velocity, f.attitudeSum, f.flightSteer, f.flightBlockX, f.flightBlockZ, f.retainedGoal);
    visit(f.airCellX, f.airCellZ, f.airContested, f.airPartial, f.idleLanding);
    visit(f.liftRequested, f.liftDeadline, f.liftCooldownUntil, f.liftRequestTick, f.liftSpotX);
    visit(f.liftSpotZ, f.holdLift, f.holdLiftUntil, f.holdX, f.holdZ, f.autoRepair, f.autoRepairSent);
    visit(f.autoRepairHold);
}
static_assert(memberCount<UnitTransport>() == 2);
void fields(auto& visit, Is<UnitTransport> auto& t) { visit(t.attached, t.weaponsOnlyUntil); }
static_assert(memberCount<UnitStanding>() == 8);
void fields(auto& visit, Is<UnitStanding> auto& s) {
    visit(s.moveOrder, s.fireOrder, s.stance, s.outputStance, s.outputMoveOrder, s.outputFireOrder);
    visit(s.sentTick, s.rallyOrders);
}
static_assert(memberCount<UnitMissions>() == 9);
void fields(auto& visit, Is<UnitMissions> auto& m) {
    visit(m.standby, m.standbyFlags, m.standbyActive);
    visit(m.guardNextTick, m.wardHitSeen, m.guardJobTarget, m.guardJobWard);
    visit(m.guardJobWardX, m.guardJobWardZ);
}
static_assert(memberCount<StockJob>() == 3);
void fields(auto& visit, Is<StockJob> auto& j) { visit(j.queued, j.progress, j.wakeTick); }
static_assert(memberCount<UnitWeapons>() == 18);
void fields(auto& visit, Is<UnitWeapons> auto& w) {
    visit(w.slotTarget, w.slotAuto, w.slotManualKind, w.slotPointMask, w.slotPoint, w.reloadLeft);
    visit(w.facingWish, w.scriptTarget, w.aimHeading, w.aimPitch, w.aimFlags);
    visit(w.barrelOffset, w.stockpile, w.stockJobs, w.firedThisTick, w.firedMask, w.shotMask);
}
static_assert(memberCount<UnitBlocked>() == 8);
void fields(auto& visit, Is<UnitBlocked> auto& b) {
    visit(b.noArcTargetId, b.noArcCount, b.repositionCount, b.repositionFailed, b.noArcShooterX,
          b.noArcShooterZ);
    visit(b.noArcTargetX, b.noArcTargetZ);
}
static_assert(memberCount<UnitHits>() == 9);
void fields(auto& visit, Is<UnitHits> auto& h) {
    visit(h.lastHitTick, h.lastAttackerId, h.lastAttackerOwner, h.lastDamageKind, h.paralysis,
          h.armourFactor);
    visit(h.damageFactor, h.kills, h.selfDestructTimer);
}
static_assert(memberCount<UnitWork>() == 13);
void fields(auto& visit, Is<UnitWork> auto& w) {
    visit(w.buildTarget, w.repairTarget, w.reclaimTarget, w.workAnimOn, w.workedThisTick, w.workStallTicks);
    visit(w.workBestDistance, w.hoverWorkTarget, w.hoverGoal, w.abilityTarget, w.abilityFlag, w.abilityTime);
}
static_assert(memberCount<UnitSite>() == 9);
void fields(auto& visit, Is<UnitSite> auto& s) {
    visit(s.buildLeft, s.buildStarted, s.helped, s.siteWorked, s.siteWorkedLate, s.decayAllowed,
          s.decayState);
    visit(s.yardHostId, s.buildPiece);
}
static_assert(memberCount<UnitFactory>() == 17);
void fields(auto& visit, Is<UnitFactory> auto& f) {
    visit(f.productionQueue, f.repeatType, f.childId, f.productionTicks, f.yardCounter, f.lastProducedId);
    visit(f.doorUntil, f.doorCycle, f.doorX, f.doorZ, f.doorDirX, f.doorDirZ, f.doorDirSet, f.producedBy);
    visit(f.doorMovedBy, f.doorMoveCycle, f.limitSaid);
}
static_assert(memberCount<UnitAccount>() == 13);
void fields(auto& visit, Is<UnitAccount> auto& a) {
    visit(a.energyMade, a.energyUsed, a.energyDemand, a.energyShortfall, a.lastEnergyMade, a.lastEnergyUsed);
    visit(a.metalMade, a.metalUsed, a.metalDemand, a.metalShortfall, a.lastMetalMade, a.lastMetalUsed,
          a.metalRate);
}
static_assert(memberCount<UnitSight>() == 6);
void fields(auto& visit, Is<UnitSight> auto& s) {
    visit(s.viewFootprint, s.viewOwner, s.viewMask, s.exploreFootprint, s.exploreFootprint.trueSight);
    visit(s.exploreFootprint.sightScale, s.cloakWanted, s.cloakBlockedUntil);
}
static_assert(memberCount<UnitDeath>() == 11);
void fields(auto& visit, Is<UnitDeath> auto& d) {
    visit(d.deathBegun, d.deathCause, d.wreckSeverity, d.uncounted, d.lossReported, d.overkill);
    visit(d.deathScriptEnd, d.corpseTick, d.corpseAllowed, d.corpseGone, d.corpseFeature);
}

static_assert(memberCount<Unit>() == 40);
void fields(auto& visit, Is<Unit> auto& u) {
    visit(u.id, u.owner, u.type, u.x, u.z, u.groundHeight, u.flightHeight, u.health, u.deathAge, u.carrierId);
    visit(u.heading, u.speed, u.maxSpeed, u.flightState, u.underConstruction, u.cloaked, u.activated,
          u.selectable);
    visit(u.carrierPiece, u.squad, u.aiGroup, u.orders, u.pendingEvents, u.paralysisTicks, u.lastSearchTick);
    visit(u.motion, u.work, u.site, u.factory, u.weapons, u.missions, u.standing, u.flight, u.transport,
          u.account);
    visit(u.sight, u.hits, u.blocked, u.death);
}

static_assert(memberCount<PlayerEconomy>() == 33);
void fields(auto& visit, Is<PlayerEconomy> auto& e) {
    visit(e.energy, e.metal, e.energyStorage, e.metalStorage, e.baseEnergyStorage, e.baseMetalStorage);
    visit(e.storageOverride, e.active, e.nextSettleTick, e.energyReceived, e.metalReceived, e.energyGiven);
    visit(e.metalGiven, e.lastEnergyReceived, e.lastEnergyGiven, e.lastMetalReceived, e.lastMetalGiven);
    visit(e.energyDemand, e.metalDemand, e.energyShortfall, e.metalShortfall, e.energyIncome, e.metalIncome);
    visit(e.energyExpense, e.metalExpense, e.energyProduced, e.metalProduced, e.energyWasted, e.metalWasted);
    visit(e.incomeMultiplier, e.sharing, e.energyShareThreshold, e.metalShareThreshold);
}
static_assert(memberCount<PlayerStats>() == 7);
void fields(auto& visit, Is<PlayerStats> auto& s) {
    visit(s.unitCount, s.unitsSpawned, s.losses, s.kills, s.combatCount);
}
static_assert(memberCount<Player>() == 14);
void fields(auto& visit, Is<Player> auto& p) {
    visit(p.computer, p.defensive, p.safeNukes, p.present, p.team, p.defeated, p.economy);
    visit(p.visibleEnemies, p.hasTargeting, p.radarTargets, p.listsTick, p.sweepCursor);
    visit(p.aiGroupMask, p.stats);
}

static_assert(memberCount<Projectile>() == 45);
void fields(auto& visit, Is<Projectile> auto& p) {
    visit(p.x, p.y, p.z, p.vx, p.vy, p.vz, p.roll, p.heading, p.pitch, p.birthTick, p.endTick, p.substeps,
          p.slot);
    visit(p.guided, p.ballistic, p.vhSelfProp, p.vhBallistic, p.vhMeteor, p.vhLineOfSight, p.emitTick);
    visit(p.phaseTwo, p.steerHeading, p.steerPitch, p.speed, p.aimX, p.aimY, p.aimZ);
    visit(p.launchX, p.launchY, p.launchZ, p.flatX, p.flatZ, p.flatVX, p.flatVZ, p.targetId, p.ownerPlayer,
          p.life);
    visit(p.age, p.flightTicks, p.done, p.shooterId, p.weapon, p.serial, p.chaseSerial);
}
static_assert(memberCount<WeaponBurst>() == 12);
void fields(auto& visit, Is<WeaponBurst> auto& b) {
    visit(b.unitId, b.slot, b.targetId, b.targetX, b.targetY, b.targetZ, b.shotsLeft, b.interval, b.nextTick);
    visit(b.repeatsShot, b.launchPiece, b.shot);
}
static_assert(memberCount<DeathBlast>() == 7);
void fields(auto& visit, Is<DeathBlast> auto& b) {
    visit(b.weapon, b.x, b.y, b.z, b.owner, b.shooterId, b.sourceUnit);
}

static_assert(memberCount<CorpseFootprint>() == 4);
void fields(auto& visit, Is<CorpseFootprint> auto& c) { visit(c.cellX, c.cellZ, c.featureType, c.damage); }
static_assert(memberCount<CorpseSink>() == 6);
void fields(auto& visit, Is<CorpseSink> auto& s) {
    visit(s.height, s.speed, s.sinking, s.fade, s.fadeStep, s.settled);
}

static_assert(memberCount<Feature>() == 17);
void fields(auto& visit, Is<Feature> auto& f) {
    visit(f.id, f.x, f.z, f.footprintX, f.footprintZ, f.energy, f.blocking, f.alive, f.fadeTicks, f.type);
    visit(f.burning, f.ignitedTick, f.ignitionSerial, f.damage, f.spreadTicks, f.burnTicks, f.dieTicks);
}
static_assert(memberCount<LingeringSight>() == 4);
void fields(auto& visit, Is<LingeringSight> auto& l) {
    visit(l.footprint, l.ownerSlot, l.expiryTick, l.viewers);
}
static_assert(memberCount<TypeSetting>() == 3);
void fields(auto& visit, Is<TypeSetting> auto& t) { visit(t.armourPercent, t.damagePercent, t.kills); }

}  // namespace vh::sim
