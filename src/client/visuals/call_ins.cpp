#include "client/visuals/call_ins.h"

#include "client/view/moment.h"
#include "client/visuals/cob_cache.h"
#include "client/visuals/features.h"

#include <algorithm>
#include <utility>

namespace vh::client {

namespace {

constexpr std::int32_t bamADegree = 182;

// Stores the value and says whether it is news.
template <class T>
bool changed(T& told, T now) {
    return std::exchange(told, now) != now;
}

// What an extractor finds under its footprint sets the speed of its arms.
std::int16_t metalUnder(const Moment& m, const UnitR& unit) {
    const MatchFacts& facts = m.facts;
    const int left = toInt32(unit.x) / sim::cellSize - unit.type->footprintX / 2;
    const int top = toInt32(unit.z) / sim::cellSize - unit.type->footprintZ / 2;
    std::int32_t sum = unit.type->footprintX * unit.type->footprintZ;
    for (int row = std::max(top, 0); row < std::min(top + unit.type->footprintZ, m.ground.height()); ++row)
        for (int column = std::max(left, 0);
             column < std::min(left + unit.type->footprintX, m.ground.width()); ++column) {
            const auto cell = static_cast<std::size_t>(row * facts.metalPlaneWidth + column);
            sum += cell < facts.metalPlane.size() ? facts.metalPlane[cell] : facts.defaultMetal;
        }
    return static_cast<std::int16_t>(sum);
}

void callDeath(const UnitR& unit, Anim& anim) {
    anim.dead = true;
    if (unit.stowed() || unit.deathSeverity == 0) {
        anim.vm.reset();
        anim.halted = true;
        return;
    }
    anim.vm.call("Killed", {unit.deathSeverity, 0, unit.deathKind});
    anim.vm.start("Dying", {unit.deathKind});
    if (!anim.script->hasDying) anim.halted = true;
}

void followFlight(const Moment& m, const UnitR& unit, Anim& anim) {
    const float altitude = std::max(unit.altitude, 0.0F);
    anim.climb = anim.liftValid ? altitude - anim.liftGround - anim.liftHeight : 0;
    anim.liftGround = std::min(altitude, m.ground.flyerGround(unit.point()));
    anim.liftHeight = altitude - anim.liftGround;
    anim.liftValid = true;
    const bool airborne = (unit.layer & 3) == unit_layer::flying;
    callFlight(anim, {m.frame.tick, unit.id, airborne, unit.takeoffCount, unit.landingCount},
               unit.type->canLoad);
}

void callMotion(const UnitR& unit, Anim& anim) {
    const std::int32_t degrees = unit.turnRate / bamADegree;
    if (anim.script->hasTurnDirection && changed(anim.told.turnSign, std::clamp(degrees, -1, 1)))
        anim.vm.start("TurnDirection", {degrees});
    sim::retailMovementCallins(std::exchange(anim.told.moveState, unit.moveRate), unit.moveRate,
                               [&](const char* name) { anim.vm.start(name); });
    if (changed(anim.told.sfxOccupy, unit.sfxOccupy)) anim.vm.start("setSFXoccupy", {unit.sfxOccupy});
}

void callWind(const FrameWind& wind, const UnitR& unit, Anim& anim) {
    if (unit.type->windGenerator > 0 && changed(anim.told.windSerial, wind.serial)) {
        anim.vm.start("SetDirection", {wind.direction});
        anim.vm.start("SetSpeed", {wind.speed * 16});
    }
    if (unit.type->wind && anim.script->hasWindChange && changed(anim.told.windChangeSerial, wind.serial))
        anim.vm.start("WindChange", {wind.speed, wind.direction - unit.script.heading});
}

std::optional<WorldPoint> workPoint(const Moment& m, const Features& features, const UnitR& builder) {
    for (const std::int32_t id : {builder.helpTarget, builder.repairTarget, -builder.reclaimTarget})
        if (const UnitR* const target = m.frame.unit(id)) return target->point();
    const FeatureInst* const feature =
        builder.reclaimTarget > 0 ? features.featureBySimId(builder.reclaimTarget) : nullptr;
    return feature ? std::optional(feature->point()) : std::nullopt;
}

// A builder on the ground is told where to turn its arm.
void startBuilding(const Moment& m, const Features& features, const UnitR& unit, Anim& anim) {
    const std::optional<WorldPoint> point = anim.canFly ? std::nullopt : workPoint(m, features, unit);
    if (!anim.script->hasStartBuilding) {
        if (!anim.canFly) anim.vm.start("startbuild");
    } else if (point) {
        const sim::Bam away = sim::retailDirection(sim::Fixed::fromFloat(unit.x - point->x).raw(),
                                                   sim::Fixed::fromFloat(unit.z - point->z).raw());
        anim.vm.start("StartBuilding", {static_cast<sim::Bam>(away - unit.script.heading)});
    } else {
        anim.vm.start("StartBuilding");
    }
}

// What a mobile builder has its arm out for; 0 while it only walks there, or has no work.
std::int32_t workedTarget(const UnitR& unit) {
    const bool hovers = !unit.fast || unit.stowed();
    if (!(unit.type->canFly ? hovers || unit.targetBuilding : unit.working)) return 0;
    for (const std::int32_t target : {unit.helpTarget, unit.repairTarget, unit.reclaimTarget})
        if (target != 0) return target;
    return !unit.buildQueue.empty() && unit.targetBuilding ? unit.buildTarget : 0;
}

void callBuilder(const Moment& m, const Features& features, const UnitR& unit, Anim& anim) {
    if (!changed(anim.told.buildTarget, workedTarget(unit))) return;
    if (anim.told.buildTarget != 0) return startBuilding(m, features, unit, anim);
    anim.vm.start("StopBuilding");
}

void callFactory(const UnitR& unit, Anim& anim) {
    const std::int32_t product = unit.underConstruction ? 0 : unit.buildTarget;
    const std::int32_t before = std::exchange(anim.told.buildTarget, product);
    if (before != product && before != 0) anim.vm.start("StopBuilding");
    // The queue of an enemy's factory is not in the frame, but its product is.
    const bool open = !unit.underConstruction && (!unit.buildQueue.empty() || product != 0);
    if (changed(anim.told.nanoActivated, open)) anim.vm.start(open ? "Activate" : "Deactivate");
    if (before != product && product != 0) anim.vm.start("StartBuilding", {0, 0});
}

void callSwitches(const UnitR& unit, Anim& anim, bool mobile) {
    const sim::UnitType& type = *unit.type;
    const bool flies = type.canFly && mobile;
    const bool on = flies ? unit.script.activated : unit.active;
    if (anim.script->hasActivate && (flies || type.activateWhenBuilt || type.onOffable) &&
        changed(anim.told.activated, on))
        anim.vm.start(on ? "Activate" : "Deactivate");
    if (anim.script->hasStartCloaking && changed(anim.told.cloaked, unit.cloaked))
        anim.vm.start(unit.cloaked ? "StartCloaking" : "StopCloaking");
}

// The two parts of a push from that direction.
std::pair<std::int32_t, std::int32_t> push(sim::Bam direction, std::int32_t strength) {
    const auto scaled = [&](std::int32_t unitPart) { return (unitPart * strength + 4096) >> 13; };
    return {scaled(sim::cosTable(direction)), scaled(sim::sinTable(direction))};
}

}  // namespace

void callCreate(const Moment& m, const UnitR& unit, Anim& anim) {
    anim.vm.start("Create");
    anim.vm.start("SetMaxReloadTime", {unit.type->maxReloadMs});
    if (unit.type->extractsMetal > 0) anim.vm.start("SetSpeed", {metalUnder(m, unit)});
}

void callChanges(const Moment& m, const Features& features, const UnitR& unit, Anim& anim) {
    anim.vm.setGaitRate(unit.strideScale);
    if (!unit.alive()) return anim.dead ? void() : callDeath(unit, anim);

    if (anim.canFly) followFlight(m, unit, anim);
    callMotion(unit, anim);
    callWind(m.frame.wind, unit, anim);
    const bool mobile = unit.type->maxVelocity > sim::Fixed();
    if (!mobile) callFactory(unit, anim);
    if (mobile && unit.type->builder) callBuilder(m, features, unit, anim);
    callSwitches(unit, anim, mobile);
}

void callWeapon(Anim& anim, const sim::RetailWeaponAnimation& event) {
    constexpr std::array aim{"AimPrimary", "AimSecondary", "AimTertiary"};
    constexpr std::array fireStep{"FirePrimary", "FireSecondary", "FireTertiary"};
    constexpr std::int32_t recoil = 800, blow = 400;
    using Kind = sim::RetailWeaponAnimation::Kind;
    if (event.kind == Kind::Aim) {
        if (event.slot < aim.size()) anim.vm.start(aim[event.slot], {event.value1, event.value2});
    } else if (event.kind == Kind::Fire) {
        if (event.slot < fireStep.size()) anim.vm.start(fireStep[event.slot]);
        const auto [along, across] = push(event.value1, recoil);
        anim.vm.start("RockUnit", {-along, -across});
    } else if (event.kind == Kind::TargetCleared) {
        anim.vm.start("TargetCleared", {event.slot});
    } else if (event.kind == Kind::Hit) {
        const auto [along, across] = push(event.value1, blow);
        anim.vm.start("HitByWeapon", {along, across});
    }
}

void callFlight(Anim& anim, const FlightSnapshot& now, bool canLoad) {
    if (!anim.script->hasBeginFlight) return;
    RetailFlightAnimationState& told = anim.told.flight;
    const auto takeoffCount = static_cast<std::uint32_t>(now.takeoffCount);
    // More starts than a script has threads would do nothing.
    std::uint32_t takeoffs = std::min<std::uint32_t>(
        takeoffCount - std::exchange(told.takeoffSeq, takeoffCount), cob::threadSlots);
    const bool lands = changed(told.landingSeq, static_cast<std::uint32_t>(now.landingCount));

    if (changed(told.airborne, now.inFlight)) {
        if (now.inFlight && takeoffs == 0 && !told.takeoffPlayed) takeoffs = 1;
        if (!now.inFlight && !lands && !told.landingPlayed) anim.vm.start("BeginLanding");
        told.takeoffPlayed = told.landingPlayed = false;
    }
    if (takeoffs > 0) told.takeoffPlayed = !now.inFlight;
    for (; takeoffs > 0; --takeoffs) anim.vm.start("BeginFlight");
    if (!lands) return;
    if (canLoad) anim.vm.start("EndTransport");
    anim.vm.start("BeginLanding");
    told.takeoffPlayed = false;
    told.landingPlayed = now.inFlight;
}

}  // namespace vh::client
