#include "server/referee/unheeded.h"

#include "net/wire/command_rows.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::srv {

namespace {

// A unit may die while an order for it is on its way. That is nobody's fault, and the order stays.
bool isOwnOrGone(const sim::World& world, int player, std::int32_t id) {
    const sim::Unit* const unit = world.unit(id);
    return unit ? unit->owner == player : id > 0 && id < world.roster.nextUnitId;
}

void keepOwnMembers(const sim::World& world, net::Command& command) {
    const std::vector<std::int32_t>& members = command.order->members;
    const auto isOthers = [&](std::int32_t id) {
        const sim::Unit* const unit = world.unit(id);
        return !unit || unit->owner != command.player;
    };
    if (std::ranges::none_of(members, isOthers)) return;
    auto kept = std::make_shared<net::SelectionOrder>(*command.order);
    std::erase_if(kept->members, isOthers);
    if (kept->members.empty()) kept->members = {members.front()};
    kept->recordBytes = 0;
    kept->recordBytes = static_cast<std::uint32_t>(net::orderRecordBytes(*kept));
    command.order = std::move(kept);
}

}  // namespace

std::array<std::uint32_t, net::seatCount> dropUnheeded(const sim::World& world,
                                                       std::vector<net::Command>& commands) {
    std::array<std::uint32_t, net::seatCount> dropped = {};
    for (net::Command& command : commands)
        if (command.order) keepOwnMembers(world, command);
    std::erase_if(commands, [&](const net::Command& command) {
        // What reaches a seat need not name a unit.
        const bool stays = command.order || net::rowOf(command.type).reaches == net::Reaches::Seat ||
                           isOwnOrGone(world, command.player, command.unit);
        dropped[command.player] += !stays;
        return !stays;
    });
    return dropped;
}

}  // namespace vh::srv
