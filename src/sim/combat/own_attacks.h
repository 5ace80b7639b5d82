#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <optional>

// Attacks that units begin of their own accord.
namespace vh::sim {

class World;

enum class MissionAttack : std::uint8_t { Standby, Patrol, Lift, Flight, Commanded };

// No target farther than this from the post.
struct MissionLeash {
    std::int16_t x = 0, z = 0;
    std::int32_t reach = 0;
};

namespace combat {

bool retailIssueAutoAttackAllowed(const World& world, const Unit& unit, std::int32_t targetId,
                                  bool commanded);
bool retailIssueAutoAttack(World& world, Unit& unit, std::int32_t targetId, bool commanded);
bool retailMissionAttack(World& world, Unit& unit, std::int32_t targetId, MissionAttack kind,
                         const std::optional<MissionLeash>& leash = {});
bool retailAnswersAttacker(const World& world, const Unit& unit, const Unit& attacker, int slot,
                           bool leashed);
void guardSlotRetarget(World& world, Unit& unit, const Unit& attacker);
std::optional<Order> retailBuiltAttack(const World& world, const Unit& unit, std::int32_t targetId,
                                       bool automatic, std::uint16_t zoneRadius, RetailGroundPoint zone);
bool retailAttackMissionExists(const Unit& unit, const Unit& target);

bool dgun(World& world, std::int32_t id, std::int32_t targetId, bool append, float x, float z);

}  // namespace combat
}  // namespace vh::sim
