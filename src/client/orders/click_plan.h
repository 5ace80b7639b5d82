#pragma once

#include "client/orders/unit_roles.h"
#include "client/view/control.h"
#include "net/wire/command.h"
#include "ui/gfx/cursor_id.h"

#include <cstdint>
#include <optional>
#include <vector>

// One click means something else to each selected unit: on a damaged tank a builder repairs, a second tank
// guards and a transport loads. Planning changes nothing, so the cursor can show what the click will do.
namespace vh::client {

// What lies under the pointer.
struct ClickTarget {
    WorldPoint point;
    const UnitR* hovered = nullptr;
    std::int32_t reviveTarget = 0;              // A dead unit's id, or minus a feature's; 0 for none.
    std::optional<std::int32_t> reclaimTarget;  // A feature's id, or minus a dead unit's.

    bool operator==(const ClickTarget&) const = default;
};

// In the order in which a plan is issued: attacks first, plain moves last.
enum class ClickAction : std::uint8_t {
    Attack,
    Suppress,
    Assist,
    Repair,
    AirBase,
    Load,
    Guard,
    Revive,
    Reclaim,
    ReclaimUnit,
    Capture,
    DgunUnit,
    DgunPoint,
    Unload,
    Fight,
    Patrol,
    Move,
    None,
};

struct Click {
    ArmedOrder armed = ArmedOrder::None;
    std::uint8_t queue = net::queueReplace;
    bool alt = false;  // With it a plain click on the ground unloads transports.

    bool operator==(const Click&) const = default;
};

struct ClickPlan {
    struct Entry {
        const UnitR* unit = nullptr;
        ClickAction action = ClickAction::None;
    };
    Click click;
    ClickTarget target;
    std::vector<Entry> entries;          // In selection order; units that do nothing have none.
    CursorId cursor = CursorId::Normal;  // Stays normal for a plain click.
};

// The plan points into the moment's frame.
ClickPlan planClick(const Moment& m, UnitIds selection, const Click& click, const ClickTarget& target);

// The cursor that tells what a plain click would do; none when that is only to move or to guard.
std::optional<CursorId> plainClickCursor(const ClickPlan& plan);

}  // namespace vh::client
