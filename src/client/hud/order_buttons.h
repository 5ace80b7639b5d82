#pragma once

#include "client/frame/unit_record.h"
#include "client/view/control.h"
#include "net/wire/command.h"
#include "ui/settings/hotkeys.h"

#include <array>
#include <span>
#include <string_view>

// The buttons of the orders panel: who can use each, and what it sends. How they look is decided elsewhere.
namespace vh::client {

enum class OrderButton : std::uint8_t {
    Move,
    Stop,
    Attack,
    Patrol,
    Defend,
    Repair,
    Reclaim,
    Capture,
    Load,
    Unload,
    Blast,
    FireOrders,
    MoveOrders,
    OnOff,
    Cloak,
    // These two take the places of the two before when only aircraft have a use for them.
    AutoRepair,
    PadRepair,
};
constexpr std::size_t orderButtonCount = 17;
constexpr std::size_t indexOf(OrderButton button) { return static_cast<std::size_t>(button); }

// The panel has this many places: first the orders, two in a row, then the states, each a row of its own.
constexpr std::size_t orderPlaces = 11, buttonPlaces = 15;

struct ButtonKind {
    std::string_view name;  // Of its gadget on a classic page, without the side's prefix.
    Act act;
    std::string_view sound;
    std::array<std::string_view, 3> labels;  // One for each of its values, or just one.
    bool (*isFor)(const UnitR&);

    ArmedOrder arms = ArmedOrder::None;  // A button that arms nothing sends a command at once.
    net::Cmd command = net::Cmd::Stop;
    std::uint8_t flags = 0;
    int (*valueOf)(const UnitR&) = nullptr;  // Null for a button without a state.
    int values = 0;
};

std::span<const ButtonKind, orderButtonCount> buttonKinds();
inline const ButtonKind& kindOf(OrderButton button) { return buttonKinds()[indexOf(button)]; }

}  // namespace vh::client
