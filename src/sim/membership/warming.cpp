#include "sim/membership/warming.h"

#include "sim/core/prefetch.h"
#include "sim/membership/kinds.h"

#include <cstddef>

namespace vh::sim::nav {
namespace {

// Each record begins with what is read most.
constexpr std::size_t unitHead = 2 * cacheLine, memberHead = 3 * cacheLine, groupHead = 3 * cacheLine;
constexpr std::size_t pointHead = 2 * cacheLine, fieldHead = sizeof(RouteGrid) + sizeof(FieldId);
constexpr std::size_t memberStep = offsetof(Member, descent);

void warmOrder(const Unit& unit) {
    if (!unit.orders.empty()) prefetch<sizeof(Order)>(unit.orders.data());
}

}  // namespace

void warmMembersAfter(const World& world, std::int32_t id) {
    if (const Member* const member = world.navigator->core.members.find(id + 8)) {
        prefetch<memberHead>(member);
        if (const Unit* const unit = world.unit(id + 8)) prefetch<unitHead>(unit);
    }
    if (const Unit* const unit = world.unit(id + 4)) warmOrder(*unit);
}

void warmStepsAfter(const World& world, std::size_t place) {
    const Navigator& nav = *world.navigator;
    const auto& units = world.roster.units;
    if (nav.core.members.empty() || place + 4 >= units.size()) return;
    const auto memberAt = [&](std::size_t ahead) { return nav.core.members.find(units[place + ahead].id); };

    prefetch<unitHead>(&units[place + 4]);
    if (const Member* const member = memberAt(3)) prefetch(member);
    if (const Member* const member = memberAt(2)) {
        prefetch<groupHead>(&nav.core.groups[member->groupId]);
        prefetch<pointHead>(&nav.core.points[member->point]);
    }
    if (const Member* const member = memberAt(1)) {
        prefetch<memberStep>(member);
        warmOrder(units[place + 1]);
        if (const Field* const field = nav.routes.field(nav.core.groups[member->groupId].field))
            prefetch<fieldHead>(field);
    }
    // The rest of this unit's turn comes before its step, and takes about as long as a load.
    if (const Member* const member = memberAt(0)) {
        const Field* const field = nav.routes.field(nav.core.groups[member->groupId].field);
        if (const Cell cell = cellOf(units[place]); field && field->window.contains(cell)) {
            const RouteGrid::Tile& tile = field->tiles[field->tileOf(cell)];
            prefetch(&tile);
        }
    }
}

}  // namespace vh::sim::nav
