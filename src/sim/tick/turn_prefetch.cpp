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

// Sends for every cache line that holds one of these bytes of the record.
template <std::size_t From, std::size_t End>
void prefetchPart(const Unit& unit) {
    constexpr std::size_t first = From / cacheLine * cacheLine;
    prefetch<End - first>(reinterpret_cast<const char*>(&unit) + first);
}

}  // namespace

void prefetchTurnsAfter(const World& world, std::size_t position) {
    if (world.navigator) nav::warmStepsAfter(world, position);
    const auto& units = world.roster.units;
    if (position + 6 >= units.size()) return;
    const Unit& later = units[position + 6];
    prefetch<sizeof(UnitScript)>(&world.scripts.unitScripts[position + 6]);
    prefetchPart<0, offsetof(Unit, work.abilityTime)>(later);
    prefetch(&later.factory.repeatType);
    prefetchPart<offsetof(Unit, weapons), offsetof(Unit, weapons.weaponAnims)>(later);
    prefetchPart<offsetof(Unit, missions), offsetof(Unit, missions.guardNextTick)>(later);
    prefetch(&later.transport.weaponsOnlyUntil);
    prefetchPart<offsetof(Unit, hits.paralysis), offsetof(Unit, death)>(later);

    const Unit& next = units[position + 3];
    if (!next.orders.empty()) prefetch<sizeof(Order)>(next.orders.data());
    if (next.speed != Fixed()) prefetchSurface(world, next);
    if (const Unit* const target = world.unit(next.weapons.slotTarget[0])) {
        prefetch<offsetof(Unit, work)>(target);
        prefetch<sizeof(UnitScript)>(&scriptOf(world, *target));
    }
    const cob::RetailScriptState& script = world.scripts.unitScripts[position + 3].machine;
    for (std::uint64_t left = script.animatingMask; left != 0; left &= left - 1)
        prefetch<sizeof(cob::RetailPiece)>(
            &script.pieces()[static_cast<std::size_t>(std::countr_zero(left))]);
    if (script.tick + 1 < script.quietUntil) return;
    for (unsigned left = script.liveMask; left != 0; left &= left - 1)
        prefetch(&script.threads()[static_cast<std::size_t>(std::countr_zero(left))]);
}

}  // namespace vh::sim::unit_turn
