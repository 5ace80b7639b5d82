#pragma once

#include "client/frame/unit_record.h"

#include <cstdint>
#include <span>
#include <vector>

// What a unit of the presented frame is to the local player, and what it can do for him.
namespace vh::client {

struct Moment;

using UnitIds = std::span<const std::int32_t>;

inline bool isMobile(const sim::UnitType& type) { return type.maxVelocity > sim::Fixed(); }
inline bool isFactory(const sim::UnitType& type) {
    return type.builder && !isMobile(type) && !type.buildOptions.empty();
}
inline bool isReclaimer(const sim::UnitType& type) {
    return type.builder && type.canMove && type.canReclamate != 0;
}
inline bool isResurrector(const sim::UnitType& type) {
    return type.canMove && isMobile(type) && type.canResurrect != 0;
}
inline bool hasStockpile(const sim::UnitType& type) {
    return !type.weapons.empty() && type.weapons.front().has(sim::WeaponFlag::Stockpile);
}

// The unit lives, is finished and is not inside a transport.
inline bool isReady(const UnitR& unit) { return unit.present() && !unit.underConstruction; }
// The unit is present, and the viewer sees more of it than a radar blip.
bool isShown(const Moment& m, const UnitR& unit);
// The viewer may learn its economy and what it is doing.
bool isKnown(const Moment& m, const UnitR& unit);
// Null unless the unit lives and belongs to the local player.
const UnitR* ownLivingUnit(const Moment& m, std::int32_t id);

// The selected units that can take the local player's orders, in selection order.
std::vector<const UnitR*> ownClickUnits(const Moment& m, UnitIds selection);
// The unit whose build menu is shown: the local player's one selected builder or silo. Null otherwise.
const UnitR* selectedBuilder(const Moment& m, UnitIds selection);
bool haveReclaimer(const Moment& m, UnitIds selection);
bool haveResurrector(const Moment& m, UnitIds selection);

enum class HoverKind : std::uint8_t {
    None,
    Own,       // It can be selected and ordered.
    Friendly,  // It is an ally's, or the player's own and takes no orders now.
    Enemy,
};
HoverKind cursorHoverKind(const Moment& m, const UnitR* unit);

bool isCursorAttacker(const UnitR& unit);
// Whether an order to attack makes sense for the first weapon. A mobile attacker will go there, so for it the
// answer depends only on the two types and on whether the target flies.
bool cursorCanAttackEnemy(const UnitR& attacker, const UnitR& target);
// The two halves of that answer.
bool canHurt(const sim::UnitType& attacker, const sim::UnitType& target, bool targetFlies);
bool reachesFromHere(const UnitR& attacker, const UnitR& target);
inline bool isFlying(const UnitR& unit) { return (unit.layer & 3) == unit_layer::flying; }

bool canAssistSite(const UnitR& unit, const UnitR& site);
bool canLoadPassenger(const Moment& m, const UnitR& passenger, const UnitR& transport);
// Whether a resurrector could bring this dead unit back.
bool isRaisable(const Moment& m, const UnitR& dead);
bool buildAllowed(const Moment& m, const sim::UnitType& type);

}  // namespace vh::client
