#pragma once

#include "tests/support/flat_world.h"

#include <string>

namespace vh::test {

inline constexpr std::uint32_t flag(sim::WeaponFlag which) { return 1U << static_cast<unsigned>(which); }

// Hits at once whatever is in range.
inline sim::Weapon beam(std::int32_t range) {
    sim::Weapon weapon;
    weapon.range = range;
    weapon.defaultDamage = 30;
    weapon.reloadTicks = 30;
    weapon.flags = flag(sim::WeaponFlag::BeamWeapon);
    return weapon;
}

// A type with such a gun that stays where it is told.
inline sim::UnitType& armed(FlatWorld& flat, const std::string& name, std::int32_t range) {
    sim::UnitType& type = flat.type(name);
    type.weapons = {beam(range)};
    type.standingMoveOrder = 0;
    return type;
}

}  // namespace vh::test
