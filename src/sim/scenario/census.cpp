/*
 * Answers which units of a player match a rule's type and region. listOf copies the living units
 * of the world into one list per owner at the first question after outdate, and countControlled
 * and unitsOf filter the list of the player asked about.
 */
#include "sim/scenario/census.h"

#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <iterator>

namespace vh::sim::scenario {
namespace {

// No branches: whether a unit is in a region is as hard to predict as a coin.
bool matches(const Census::Entry& unit, const UnitType* type, const Area& area) {
    return (type == nullptr || unit.type == type) & area.holds(unit.cell);
}

}  // namespace

Cell cellOf(const Unit& unit) {
    return {firstCell(unit.x, unit.type->footprintX), firstCell(unit.z, unit.type->footprintZ)};
}

// A rule without a region counts 0, not the whole map. A null type matches units of any type.
int Census::countControlled(int player, const Operands& rule) {
    if (!rule.area) return 0;
    const Area area = *rule.area;
    int count = 0;
    for (const Entry& unit : listOf(player)) count += unit.controlled & matches(unit, rule.type, area);
    return count;
}

// Returns a copy, so a caller may change the world and outdate the census while walking it.
std::vector<Census::Entry> Census::unitsOf(int player, const Operands& rule) {
    std::vector<Entry> found;
    if (rule.area)
        std::ranges::copy_if(listOf(player), std::back_inserter(found),
                             [&](const Entry& unit) { return matches(unit, rule.type, *rule.area); });
    return found;
}

// The reference is good until the next rebuild, which clears and refills the lists of all owners
// together.
const std::vector<Census::Entry>& Census::listOf(int player) {
    if (!current) {
        for (std::vector<Entry>& list : lists) list.clear();
        for (const Unit& unit : world.roster.units)
            if (unit.alive() && unit.type)
                lists[static_cast<std::size_t>(unit.owner)].push_back(
                    {unit.type, cellOf(unit), unit.id, unit.health > Fixed() && !unit.underConstruction});
        current = true;
    }
    return lists[static_cast<std::size_t>(player)];
}

}  // namespace vh::sim::scenario
