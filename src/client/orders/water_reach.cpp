/*
 * Compares the target's foot and top with the sea level, then looks for one weapon that does
 * damage and suits that position.
 */
#include "client/orders/water_reach.h"

#include "client/orders/unit_roles.h"
#include "client/view/moment.h"

#include <algorithm>

namespace vh::client {

bool reachesThroughWater(const Moment& m, const sim::UnitType& attacker, const UnitR& target) {
    using sim::WeaponFlag;
    const sim::UnitType& type = *target.type;
    const std::int32_t sea = m.ground.seaLevel(), foot = sim::Fixed::fromRaw(target.fixY).floorInt(),
                       top = foot + type.modelTopUnits();
    // With a foot of 10 and a height of 8, a hovercraft hovers over a sea at 13 but not at 14.
    const bool hovers = type.canHover && sea < foot + type.modelTopUnits() / 2;
    const bool swims = (type.floater || foot <= sea) && !hovers;
    const bool isDeep = !type.canFly && sea > 0 && top <= sea;
    return std::ranges::any_of(attacker.weapons, [&](const sim::Weapon& weapon) {
        if (weapon.damageVs(type) <= 0 || (weapon.has(WeaponFlag::ToAirWeapon) && !isFlying(target)))
            return false;
        // Water weapons need a swimming target. Others fail only on a submerged one, unless they
        // carry `UnitsOnly`.
        return weapon.has(WeaponFlag::WaterWeapon) ? swims : !isDeep || weapon.has(WeaponFlag::UnitsOnly);
    });
}

}  // namespace vh::client
