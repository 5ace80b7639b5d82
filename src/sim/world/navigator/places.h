#pragma once

#include <cstdint>
#include <vector>

// What groups and members remember about the places that they are bound for.
namespace vh::sim::nav {

// Places that do not overlap round one target cell, for members that have neither ring nor formation.
struct Slots {
    std::vector<std::int32_t> cells;  // Those nearest by the route come first.
    std::vector<std::uint8_t> taken;
    bool ready = false;
    bool avoidClaimed = false;    // This is not the first set, and members may still hold places of that.
    std::uint32_t lastValue = 0;  // The route value of the last cell.
};

// The route value up to which so many members reach when they stand packed round their goal.
struct Bound {
    std::uint64_t fieldId = 0, fieldVersion = 0;
    std::int32_t members = 0;
    std::uint32_t value = 0;
};

// How far a member has come towards an arrival area that lies behind a narrow entrance.
enum class AreaEntry : std::uint8_t { Unknown, Approaching, Entered };

// Everything on which a look down a member's route depends. A memo holds the situation for which the look
// was last taken; the default one equals no real one, as no field has the serial 0.
struct RouteSituation {
    std::int32_t cell = -1, goalCell = -1, lanes = 0;
    std::uint64_t field = 0, fieldVersion = 0, planeVersion = 0;
    bool operator==(const RouteSituation&) const = default;
};

// The situation in which a member last found no gate, or no corner, ahead.
struct CommitMemo {
    RouteSituation situation;
    std::int32_t steps = 0;  // How far down its way it looked.
};

struct LaneTriggerMemo {
    RouteSituation key;
    bool hit = false;
};

// The last straight line that a member tested while its crowd moved over for another.
struct MeetMemo {
    std::int32_t fromCell = -1, aimCell = -1;
    std::uint64_t planeVersion = 0;
    bool lineClear = false;
};

// The passage that a chain field leads to from one region of one sector.
struct PassageMemo {
    std::uint64_t field = 0, planeVersion = 0;
    std::int32_t sector = -1, region = -1;
    std::uint16_t ref = 0;
};

}  // namespace vh::sim::nav
