#include "sim/tick/turn_prefetch.h"

#include "sim/core/prefetch.h"
#include "sim/membership/warming.h"
#include "sim/planes/surface_height.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <bit>
#include <cstdint>

namespace vh::sim::unit_turn {
namespace {

// What a turn reads of the records. Each begins with that.
constexpr std::size_t unitTurn = offsetof(Unit, weapons.weaponAnims) + sizeof(RetailWeaponAnimations::count);
constexpr std::size_t orderTurn = offsetof(Order, strafeState);

// Whoever aims at a unit asks where it is, and its script where to hit it.
void prefetchTarget(const World& world, std::int32_t id) {
    const Unit* const target = world.unit(id);
    if (!target) return;
    prefetch<offsetof(Unit, hits)>(target);
    prefetch<sizeof(UnitScript)>(&scriptOf(world, *target));
}

}  // namespace

void prefetchTurnsAfter(const World& world, std::size_t position) {
    if (world.navigator) nav::warmStepsAfter(world, position);
    const auto& units = world.roster.units;
    if (position + 6 >= units.size()) return;
    const Unit& later = units[position + 6];
    prefetch<sizeof(UnitScript)>(&world.scripts.unitScripts[position + 6]);
    prefetch<unitTurn>(&later);
    prefetch<sizeof(UnitFactory)>(&later.factory);  // Everybody asks whether it has something to build,
    prefetch(&later.blocked);                       // and in a fight whether its shots are in vain.

    const Unit& soon = units[position + 1];
    if (!soon.orders.empty()) prefetchTarget(world, soon.orders.front().targetId);

    const Unit& next = units[position + 3];
    if (!next.orders.empty()) prefetch<orderTurn>(next.orders.data());
    if (next.speed != Fixed()) prefetchSurface(world, next);
    prefetchTarget(world, next.weapons.slotTarget[0]);
    const cob::RetailScriptState& script = world.scripts.unitScripts[position + 3].machine;
    for (std::uint64_t left = script.animatingMask; left != 0; left &= left - 1)
        prefetch<sizeof(cob::RetailPiece)>(
            &script.pieces()[static_cast<std::size_t>(std::countr_zero(left))]);
    if (script.tick + 1 < script.quietUntil) return;
    for (unsigned left = script.liveMask; left != 0; left &= left - 1)
        prefetch(&script.threads()[static_cast<std::size_t>(std::countr_zero(left))]);
}

}  // namespace vh::sim::unit_turn
