#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <optional>

// Attacks that units begin of their own accord, and the commander's gun.
namespace vh::sim {

class World;

enum class MissionAttack : std::uint8_t { Standby, Patrol, Lift, Flight, Commanded };

// Keeps a unit near its post at (x, z): it starts no attack on a target `reach` or more map units from there.
struct MissionLeash {
    std::int16_t x = 0, z = 0;
    std::int32_t reach = 0;
};

namespace combat {

// True for armed types, but not for armed factories: orders to those are for what they make.
bool takesAttackOrders(const UnitType& type);

// True for a type that can attack a unit for ever and never harm it: all weapons paralyse, but for the
// commander's gun, which only fires when it is told.
bool onlyParalyses(const UnitType& type);

// True while a target stands where something stopped the shots at it, and the unit found no better place to
// fire from. It would take that target on again a few steps further, and go to and fro for ever.
bool hasGivenUpOn(const Unit& unit, const Unit& target);

// How far a unit that holds its post may follow somebody, and how it comes back.
std::uint16_t leashOf(const UnitType& type);
Order wayBack(World& world, const Unit& unit, RetailGroundPoint post);

// `commanded`: the unit has been told to, so its standing orders do not keep it.
bool retailIssueAutoAttackAllowed(const World& world, const Unit& unit, std::int32_t targetId,
                                  bool commanded);
// Puts the attack in front of all orders. Units that may not roam come back from it.
bool retailIssueAutoAttack(World& world, Unit& unit, std::int32_t targetId, bool commanded);
bool retailMissionAttack(World& world, Unit& unit, std::int32_t targetId, MissionAttack kind,
                         const std::optional<MissionLeash>& leash = {});

// True when the weapon in this slot can strike back at the attacker. With `leashed` set, an attacker out of
// range counts too, if the unit can get in range within its leash.
bool retailAnswersAttacker(const World& world, const Unit& unit, const Unit& attacker, int slot,
                           bool leashed);
void guardSlotRetarget(World& world, Unit& unit, const Unit& attacker);

// Makes an attack order without queueing it. The attack ends outside the zone; a radius of 0 means no zone.
std::optional<Order> retailBuiltAttack(const World& world, const Unit& unit, std::int32_t targetId,
                                       bool automatic, std::uint16_t zoneRadius, RetailGroundPoint zone);
bool retailAttackMissionExists(const World& world, const Unit& unit, const Unit& target);

// Ends the current order, and lowers the guns that aim for it.
void endAttack(World& world, Unit& unit);

void attack(World& world, std::int32_t id, std::int32_t targetId, bool append);

}  // namespace combat
}  // namespace vh::sim
