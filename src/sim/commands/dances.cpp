#include "sim/commands/dances.h"

#include "data/archives/sides.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <string>
#include <vector>

namespace vh::sim {
namespace {

std::vector<std::int32_t> commandersOf(const World& world, int player) {
    std::vector<std::string> names;  // every look into the table of sides takes a lock
    for (int side = 0; side < sides::count(); ++side) names.push_back(sides::commander(side));
    std::vector<std::int32_t> found;
    for (const Unit& unit : world.roster.units)
        if (unit.owner == player && unit.alive() && unit.type &&
            std::ranges::find(names, unit.type->name) != names.end())
            found.push_back(unit.id);
    return found;
}

}  // namespace

void setDancing(World& world, int player, std::int32_t id, Dance kind, bool on) {
    if (player < 0 || player >= world.playerCount()) return;
    std::vector<std::int32_t> asked;
    if (id == 0) {
        asked = commandersOf(world, player);
    } else if (const Unit* unit = world.unit(id); unit && unit->alive() && unit->owner == player) {
        asked = {id};
    }
    if (asked.empty()) return;

    PlayerStats& stats = world.roster.players[static_cast<std::size_t>(player)].stats;
    std::vector<std::int32_t> dancers;
    if (on) {
        stats.danceKind = static_cast<std::uint8_t>(kind);
        std::ranges::set_union(stats.dancers, asked, std::back_inserter(dancers));
    } else {
        std::ranges::set_difference(stats.dancers, asked, std::back_inserter(dancers));
    }
    stats.dancers = std::move(dancers);
}

}  // namespace vh::sim
