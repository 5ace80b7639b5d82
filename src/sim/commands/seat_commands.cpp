#include "sim/commands/seat_commands.h"

#include "net/wire/command_rows.h"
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

void applyCode(World& world, const net::Command& command) {
    constexpr std::uint8_t mostArgument = 3;
    if (command.flags > mostArgument) return;
    applyPowerCode(world, command.player, static_cast<net::PowerCode>(command.param), command.flags,
                   command.unit);
}

struct SeatCommand {
    Cmd type;
    void (*apply)(World&, const net::Command&);
};

constexpr SeatCommand seatCommands[] = {
    {Cmd::ResourceSharing, shareResources},
    {Cmd::ApplyPowerCode, applyCode},
    {Cmd::AiGroup,
     [](World& w, const net::Command& c) { units::setAiGroup(w, c.player, c.unit, c.param, c.flags != 0); }},
    {Cmd::BenchmarkStage, [](World& w, const net::Command& c) { releaseWaves(w.scripts, c); }},
    {Cmd::Disco,
     [](World& w, const net::Command& c) { setDancing(w, c.player, c.unit, Dance::Disco, c.flags != 0); }},
    {Cmd::Headbang,
     [](World& w, const net::Command& c) { setDancing(w, c.player, c.unit, Dance::Headbang, c.flags != 0); }},
};
static_assert(net::areAll(seatCommands, net::Reaches::Seat), "a command to a seat has its row, and no other");

}  // namespace

void applyToSeat(World& world, const net::Command& command) {
    const auto found = std::ranges::find(seatCommands, command.type, &SeatCommand::type);
    if (found != std::end(seatCommands)) found->apply(world, command);
}

}  // namespace vh::sim
