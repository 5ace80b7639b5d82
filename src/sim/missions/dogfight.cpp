#include "sim/core/trig.h"
#include "sim/missions/air_attacks.h"
#include "sim/missions/air_mission.h"
#include "sim/orders/current_order.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <cstdlib>

namespace vh::sim::missions {
namespace {

using namespace mission_event;

constexpr std::int32_t lookAhead = 45;  // ticks between two looks at the target, and that far it aims ahead

// The stage of a turn counts the stretches that have been flown.
constexpr std::uint8_t stretchesOfTurn = 2;

// A fighter chases another by flying to where that will be. Once it is there with its target before it, it
// shoots past; when the target keeps behind it, it breaks off to one side and comes back.
class Dogfight : AirMission {
  public:
    Dogfight(World& w, Unit& u, const Unit& t) : AirMission(w, u), target(t) {}

    void run() {
        if (isMine() && !front().airRecord) front().airRecord.emplace();
        for (int budget = 100; unit.alive() && isFree() && isMine(); --budget) {
            const auto [runs, events] = takeEvents(unit, mission(), world.clock.tick);
            if (!runs) break;
            if (budget == 0 || !(chase().breaksOff ? turnStep() : step(events))) {
                giveUpAll();
                break;
            }
        }
        if (!isMine()) return flight::tickFlightBody(world, unit);
        if (!chase().pursuing) return flight::flyMissionGoal(world, unit, front(), mission());
        pursue();
    }

  private:
    bool isMine() const { return !unit.orders.empty() && unit.orders.front().targetId == target.id; }
    AirRecord& chase() { return *front().airRecord; }
    RetailMissionState& mission() { return chase().breaksOff ? chase().turn : front().missionA; }

    void wait(std::int32_t ticks) {
        front().missionA.waitMask |= timer;
        front().missionA.wakeTick = world.clock.tick + static_cast<std::uint32_t>(ticks);
    }

    Bam awayFromTarget() const {
        return retailDirection((unit.x - target.x).raw(), (unit.z - target.z).raw());
    }

    // False when it cannot go on.
    bool step(std::uint32_t events) {
        constexpr std::int32_t mostBehind = 2 * lookAhead;
        if (flight::isOffMap(world, unit)) {
            chase().pursuing = false;
            flyTo(flight::backToMap(world, unit));
            return true;
        }
        if (front().missionA.stage == firstStage) {
            if (!isAircraft()) return false;
            for (int slot = 0; slot < weaponSlots; ++slot) setSlotMode(world, unit, slot, false);
            takeOff();
            wait(1);
            chase().behindTicks = 0;
            front().missionA.stage = begunStage;
            return true;
        }
        setSlotsAuto(world, unit);
        aim(&target);
        front().slotsArranged = true;

        const int apart = static_cast<std::int16_t>(unit.heading - awayFromTarget());
        const bool isAhead = std::abs(apart) > 0x4000;
        if ((events & wayOver) && isAhead) {
            flyThrough();
        } else if (chase().behindTicks < mostBehind) {
            chase().behindTicks = isAhead ? 0 : chase().behindTicks + lookAhead;
            lead();
        } else {
            breakOff();
        }
        return true;
    }

    void follow(Fixed x, Fixed z, Fixed velocityX, Fixed velocityZ) {
        AirRecord& record = chase();
        record.pursuing = true;
        record.leadX = x;
        record.leadZ = z;
        record.leadVX = velocityX;
        record.leadVZ = velocityZ;
        front().flightGoal.reset();
        front().missionA.pending &= ~wayNotes;
    }

    // To where the target will be, and on at half its top speed faster than it flies.
    void lead() {
        constexpr std::int64_t tooNear = 160;
        front().missionA.waitMask = wayOver;
        wait(lookAhead);
        if (distanceSq(unit.x, unit.z, target.x, target.z) <= tooNear * tooNear) return;
        const RetailFlightVector still,
            &v = target.flightState == flight_state::airborne ? target.flight.velocity : still;
        const auto ahead = [](Fixed at, Fixed velocity) {
            return at + Fixed::fromRaw(saturate32(std::int64_t{velocity.raw()} * lookAhead));
        };
        const auto heading = static_cast<Bam>(target.heading);
        const Fixed extra = Fixed::fromRaw(target.type->maxVelocity.raw() / 2);
        follow(ahead(target.x, v.x), ahead(target.z, v.z), v.x + part(extra, sinTable(heading)),
               v.z + part(extra, cosTable(heading)));
    }

    void flyThrough() {
        constexpr std::int32_t ticksOn = 30;
        const Bam away = awayFromTarget();
        const Fixed x = part(unit.type->maxVelocity, -sinTable(away)),
                    z = part(unit.type->maxVelocity, -cosTable(away));
        const auto on = [](Fixed at, Fixed velocity) {
            return at + Fixed::fromRaw(saturate32(std::int64_t{velocity.raw()} * ticksOn));
        };
        follow(on(unit.x, x), on(unit.z, z), x, z);
        wait(60 + world.gameRand(30));
        chase().behindTicks = 0;
    }

    static Fixed part(Fixed length, std::int32_t share) {  // of 8192
        return Fixed::fromRaw(static_cast<std::int32_t>((std::int64_t{length.raw()} * share + 4096) >> 13));
    }

    // The attack begins again when the turn is over.
    void breakOff() {
        chase() = {};
        chase().breaksOff = true;
        front().flightGoal.reset();
        front().missionA.waitMask = 0;
        front().missionA.stage = firstStage;
    }

    bool turnStep() {
        AirRecord& record = chase();
        if (record.turn.stage == stretchesOfTurn || !isAircraft()) {
            front().flightGoal.reset();
            setSlotsAuto(world, unit);
            record.breaksOff = false;
            return isAircraft();
        }
        if (record.turn.stage == firstStage) record.turnSide = world.gameRand(2) == 0 ? 0xC000 : 0x4000;
        const std::int32_t distance = reach() * ++record.turn.stage;
        front().flightGoal.emplace(
            flight::passBy(flight::runPoint(flight::positionOf(unit),
                                            static_cast<Bam>(unit.heading + record.turnSide), distance),
                           128));
        record.turn.pending &= ~wayNotes;
        record.turn.waitMask = wayOver;
        return true;
    }

    void pursue() {
        constexpr std::int64_t reached = 48;
        AirRecord& record = chase();
        flight::changeFlightState(world, unit, flight_state::airborne);
        record.leadX += record.leadVX;
        record.leadZ += record.leadVZ;
        const Fixed altitude = Fixed::fromInt(flight::cruiseAltitude(world, unit));
        flight::steer(unit, {{record.leadX, altitude, record.leadZ}, altitude, {}});
        if (distanceSq(unit.x, unit.z, record.leadX, record.leadZ) < reached * reached) {
            mission().pending |= arrived | flightGoalReached;
            record.pursuing = false;
        }
        flight::tickFlightBody(world, unit);
    }

    const Unit& target;
};

}  // namespace

void tickAirToAir(World& world, Unit& unit, const Unit& target) { Dogfight(world, unit, target).run(); }

}  // namespace vh::sim::missions
