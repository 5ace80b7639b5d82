#include "sim/commands/seat_commands.h"

#include "net/wire/command.h"
#include "sim/commands/dances.h"
#include "sim/commands/power_codes.h"
#include "sim/economy/sharing.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {
namespace {

using net::Cmd;

void shareResources(World& world, const net::Command& command) {
    constexpr std::uint8_t on = 1, withThreshold = 2;
    setResourceSharing(world, command.player, command.param, (command.flags & on) != 0);
    if (command.flags & withThreshold) setShareThreshold(world, command.player, command.param, command.x);
}

void releaseWaves(Scripts& scripts, const net::Command& command) {
    if (!scripts.benchRunning) return;
    const auto last = static_cast<std::int32_t>(scripts.benchWaves.size());
    scripts.releasedWaves =
        std::max(scripts.releasedWaves, static_cast<std::uint32_t>(std::clamp(command.param, 0, last)));
    if (command.flags != 0) scripts.benchMark = true;
}

}  // namespace

void applyToSeat(World& world, const net::Command& command) {
    constexpr std::uint8_t mostCodeArgument = 3;
    const bool on = command.flags != 0;
    switch (command.type) {
        case Cmd::ResourceSharing:
            return shareResources(world, command);
        case Cmd::ApplyPowerCode:
            if (command.flags > mostCodeArgument) return;
            return applyPowerCode(world, command.player, static_cast<net::PowerCode>(command.param),
                                  command.flags, command.unit);
        case Cmd::AiGroup:
            return units::setAiGroup(world, command.player, command.unit, command.param, on);
        case Cmd::BenchmarkStage:
            return releaseWaves(world.scripts, command);
        case Cmd::Disco:
            return setDancing(world, command.player, command.unit, Dance::Disco, on);
        case Cmd::Headbang:
            return setDancing(world, command.player, command.unit, Dance::Headbang, on);
        default:
            return;
    }
}

}  // namespace vh::sim
