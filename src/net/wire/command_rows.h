#pragma once

#include "net/wire/command.h"

#include <algorithm>
#include <cstddef>

namespace vh::net {

// Whom a command reaches. Nobody heeds the reserved numbers.
enum class Reaches : std::uint8_t { Nobody, Unit, Seat, Units };
// How a player may send it: by itself, in one order for many units, or either way. What no player may send
// comes from the server, or is put together by it.
enum class Sent : std::uint8_t { Never, Alone, InOrder, Either };

struct CommandRow {
    Cmd type;
    Reaches reaches;
    Sent sent;
};

inline constexpr CommandRow commandRows[] = {
    {Cmd::Move, Reaches::Unit, Sent::Either},
    {Cmd::Attack, Reaches::Unit, Sent::Either},
    {Cmd::AttackMove, Reaches::Unit, Sent::Either},
    {Cmd::Patrol, Reaches::Unit, Sent::Either},
    {Cmd::Stop, Reaches::Unit, Sent::Either},
    {Cmd::Train, Reaches::Unit, Sent::Alone},
    {Cmd::Build, Reaches::Unit, Sent::Alone},
    {Cmd::Load, Reaches::Unit, Sent::Alone},
    {Cmd::Unload, Reaches::Unit, Sent::Either},
    {Cmd::Guard, Reaches::Unit, Sent::Either},
    {Cmd::Reserved10, Reaches::Nobody, Sent::InOrder},
    {Cmd::Repeat, Reaches::Unit, Sent::Alone},
    {Cmd::SelfDestruct, Reaches::Unit, Sent::Either},
    {Cmd::Dequeue, Reaches::Unit, Sent::Alone},
    {Cmd::Assist, Reaches::Unit, Sent::Either},
    {Cmd::Disco, Reaches::Seat, Sent::Alone},
    {Cmd::Reclaim, Reaches::Unit, Sent::Alone},
    {Cmd::Stance, Reaches::Unit, Sent::Either},
    {Cmd::Cloak, Reaches::Unit, Sent::Either},
    {Cmd::Activate, Reaches::Unit, Sent::Either},
    {Cmd::Repair, Reaches::Unit, Sent::Either},
    {Cmd::Headbang, Reaches::Seat, Sent::Alone},
    {Cmd::Squad, Reaches::Unit, Sent::Either},
    {Cmd::ReclaimArea, Reaches::Unit, Sent::Alone},
    {Cmd::Give, Reaches::Unit, Sent::Alone},
    {Cmd::ResourceSharing, Reaches::Seat, Sent::Alone},
    {Cmd::ReservedArea26, Reaches::Nobody, Sent::Never},
    {Cmd::Selection, Reaches::Units, Sent::Never},  // It is put together from messages of its own.
    {Cmd::ApplyPowerCode, Reaches::Seat, Sent::Alone},
    {Cmd::Resurrect, Reaches::Unit, Sent::Alone},
    {Cmd::Suppress, Reaches::Unit, Sent::Either},
    {Cmd::AiGroup, Reaches::Seat, Sent::Never},
    {Cmd::BenchmarkStage, Reaches::Seat, Sent::Never},
    {Cmd::DGun, Reaches::Unit, Sent::Alone},
    {Cmd::ReclaimUnit, Reaches::Unit, Sent::Alone},
    {Cmd::LandAtAirBase, Reaches::Unit, Sent::Alone},
    {Cmd::StandingOrder, Reaches::Unit, Sent::Alone},
    {Cmd::AirRepairNow, Reaches::Unit, Sent::Alone},
    {Cmd::AutoRepair, Reaches::Unit, Sent::Alone},
    {Cmd::Capture, Reaches::Unit, Sent::Alone},
};
static_assert(std::size(commandRows) == static_cast<std::size_t>(Cmd::End) &&
                  std::ranges::is_sorted(commandRows, std::ranges::less_equal(), &CommandRow::type),
              "each command has its row, in the order of their numbers");

// A number that no command has reaches nobody and is never sent.
constexpr CommandRow rowOf(Cmd type) {
    return type < Cmd::End ? commandRows[static_cast<std::size_t>(type)]
                           : CommandRow{type, Reaches::Nobody, Sent::Never};
}

// For whoever has a table with a row for each command that reaches a unit, or a seat.
template <class Row, std::size_t count>
consteval bool areAll(const Row (&rows)[count], Reaches whom) {
    const auto isIn = [&](Cmd type) { return std::ranges::find(rows, type, &Row::type) != std::end(rows); };
    return std::ranges::all_of(
        commandRows, [&](const CommandRow& row) { return isIn(row.type) == (row.reaches == whom); });
}

}  // namespace vh::net
