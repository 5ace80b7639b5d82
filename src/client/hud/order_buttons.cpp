/*
 * Holds the table behind the orders panel, one row for each OrderButton and in the same order,
 * since kindOf uses the enum value as index. A row's isFor decides which units the button serves.
 * Pressing it either arms an order or sends a command; where values is set, that command carries
 * the next value, and valueOf reads the present one from a unit. The last two rows share their
 * gadget names and hotkeys with the ONOFF and CLOAK rows before them, whose places they take.
 */
#include "client/hud/order_buttons.h"

#include "client/orders/unit_roles.h"

#include <algorithm>

namespace vh::client {
namespace {

using net::Cmd;
using Unit = const UnitR&;

constexpr std::string_view immediate = "IMMEDIATEORDERS", special = "SPECIALORDERS";
constexpr std::uint8_t hasMoveOrders = 1, hasFireOrders = 2;  // bits of UnitType::orderMask
// Flags of Cmd::StandingOrder that say which of the two states is set. They are plain numbers,
// unlike the mask bits above.
constexpr std::uint8_t setsMoveOrders = 0, setsFireOrders = 1;

// Tests that several rows share. loads and flies stand in the table as functions, so they must
// keep the signature of isFor.
bool moves(Unit u) { return isMobile(*u.type); }
bool loads(Unit u) { return u.type->canLoad; }
bool flies(Unit u) { return u.type->canFly; }

// clang-format off
constexpr std::array<ButtonKind, orderButtonCount> table{{
    {"MOVE", Act::Move, immediate, {"MOVE"},
     [](Unit u) { return moves(u) || isFactory(*u.type); }, ArmedOrder::Move},
    {"STOP", Act::Stop, immediate, {"STOP"}, [](Unit) { return true; }},
    {"ATTACK", Act::Attack, immediate, {"ATTACK"},
     [](Unit u) { return isCursorAttacker(u) || isFactory(*u.type); }, ArmedOrder::Attack},
    {"PATROL", Act::Patrol, immediate, {"PATROL"},
     [](Unit u) { return u.type->canPatrol || isFactory(*u.type); }, ArmedOrder::Patrol},
    {"DEFEND", Act::Guard, immediate, {"GUARD"}, [](Unit u) { return u.type->canGuard; }, ArmedOrder::Guard},
    {"REPAIR", Act::Repair, special, {"REPAIR"},
     [](Unit u) { return moves(u) && u.type->builder; }, ArmedOrder::Repair},
    {"RECLAIM", Act::Reclaim, special, {"RECLAIM"},
     [](Unit u) { return moves(u) && (u.type->canReclamate || u.type->canResurrect); }, ArmedOrder::Reclaim},
    {"CAPTURE", Act::Capture, special, {"CAPTURE"},
     [](Unit u) { return moves(u) && u.type->canCapture && !flies(u); }, ArmedOrder::Capture},
    {"LOAD", Act::Load, immediate, {"LOAD"}, loads, ArmedOrder::Load},
    {"UNLOAD", Act::Unload, special, {"UNLOAD"}, loads, ArmedOrder::Unload},
    {"BLAST", Act::DGun, immediate, {"D-GUN"}, [](Unit u) { return u.type->canDgun; }, ArmedOrder::Dgun},

    {"FIREORD", Act::FireOrders, "SETFIREORDERS", {"HOLD FIRE", "RETURN FIRE", "FIRE AT WILL"},
     [](Unit u) { return (u.type->orderMask & hasFireOrders) != 0; }, ArmedOrder::None,
     Cmd::StandingOrder, setsFireOrders, [](Unit u) { return std::min<int>(u.fireOrders, 2); }, 3},
    {"MOVEORD", Act::MoveOrders, "SETMOVEORDERS", {"HOLD POSITION", "MANEUVER", "ROAM"},
     [](Unit u) { return (u.type->orderMask & hasMoveOrders) != 0; }, ArmedOrder::None,
     Cmd::StandingOrder, setsMoveOrders, [](Unit u) { return std::min<int>(u.moveOrders, 2); }, 3},
    {"ONOFF", Act::OnOff, special, {"OFF", "ON"}, [](Unit u) { return u.type->onOffable; }, ArmedOrder::None,
     Cmd::Activate, 0, [](Unit u) { return int{u.active}; }, 2},
    {"CLOAK", Act::ToggleCloak, special, {"VISIBLE", "CLOAKED"}, [](Unit u) { return u.type->canCloak(); },
     ArmedOrder::None, Cmd::Cloak, 0, [](Unit u) { return int{u.cloakWanted}; }, 2},

    {"ONOFF", Act::OnOff, special, {"AUTO REPAIR", "AUTO REPAIR"}, flies, ArmedOrder::None,
     Cmd::AutoRepair, 0, [](Unit u) { return int{u.autoRepair}; }, 2},
    {"CLOAK", Act::ToggleCloak, special, {"PAD REPAIR"}, flies, ArmedOrder::None, Cmd::AirRepairNow},
}};
// clang-format on

}  // namespace

// The table is static, so the span stays valid for the whole run.
std::span<const ButtonKind, orderButtonCount> buttonKinds() { return table; }

}  // namespace vh::client
