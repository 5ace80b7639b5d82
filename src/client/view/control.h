#pragma once

#include "client/frame/world_point.h"
#include "ui/gfx/points.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace vh::sim {
struct UnitType;
}

namespace vh::client {

struct Frame;
struct Viewer;

// The rectangles of the interface as it was last drawn, in window pixels; empty for what was not drawn.
// Whoever draws records them, so that picking need not know the HUD.
struct HudRects {
    Rect resourceBar, selectionBar, buildMenu, buildArrows, portraits, unitSheet, replayBar;
    std::vector<Rect> idleBuilders;
    float statusTop = 0;  // Where the next thing may stand at the top of the view.

    bool overBuildMenu(WindowPoint point) const { return buildMenu.holds(point); }
    // Whether a panel that lies over the world holds the point.
    bool coverWorldAt(WindowPoint point) const;
};

// The units whose self-destruction the notice counts down.
struct SelfDestructWatch {
    std::vector<std::int32_t> units;
    float grace = 0;    // Seconds for the command to come back from the server.
    bool seen = false;  // One of them has been seen counting.
};

// The order that the next left click gives.
enum class ArmedOrder : std::uint8_t {
    None,
    Attack,
    Reclaim,
    Dgun,
    FightMove,
    Guard,
    Capture,
    Load,
    Move,
    Patrol,
    Repair,
    Unload
};

// Where a mouse button went down in the world.
struct DragStart {
    ViewPoint screen;
    WorldPoint
        anchor;  // The same pixel as a point of the map's picture: it stays there when the camera moves.
    WorldPoint ground;  // The ground that was drawn there.
};

// What the player holds in the hand: the selection, an armed order, a press that is not yet released. Input
// and HUD both change it; overlays, scene and sound read it.
struct Control {
    std::vector<std::int32_t> selection;  // In the order of selecting.
    std::int32_t commanderId = -1;

    // The next click gives this order or places this building. With the keep flag it
    // stays armed while Shift is held.
    ArmedOrder armedOrder = ArmedOrder::None;
    bool keepOrderArmed = false;
    const sim::UnitType* armedBuild = nullptr;
    bool keepBuildArmed = false;

    // The left button is down in the world.
    bool pressPending = false;
    bool armedPress = false;  // An order was armed when it went down.
    int pressClicks = 0;
    DragStart press;
    ViewPoint dragPoint;
    std::int32_t clickAnchor = -1;  // The unit of the last click, and that click's count.
    int clickAnchorClicks = 0;
    bool minimapDrag = false;

    std::optional<DragStart> rightPress;

    // A box is being dragged over the spots on which the armed building is to stand.
    std::optional<DragStart> metalDrag;
    std::uint8_t metalQueue = 0;

    // A line of buildings is being dragged.
    bool lineDrag = false;
    WorldPoint lineStart;
    int lineSpacing = 0;         // Cells between them, 0 to 12.
    float lineSpacingShown = 0;  // Seconds for which the number is still shown.
    float lineWheelRest = 0;     // What a trackpad has turned of the next step.
    std::uint32_t lineWheelTime = 0;

    std::array<std::vector<std::int32_t>, 10>
        watchSquads;            // A watcher cannot send commands, so he keeps his own.
    int lastRecalledSquad = 0;  // Recalling it again at once takes the camera there.

    bool scoreTableOpen = false;
    bool diplomacyOpen = false;
    std::optional<std::uint8_t> pendingShare;  // The sharing bits as last asked for; the frame's lag behind.
    SelfDestructWatch selfDestruct;
    HudRects hudRects;

    // An armed order has been given. It stays armed for another click if the player holds Shift.
    void armedOrderIssued(bool shiftHeld);
    void disarmOrder();
    void disarmBuild();
    // Lets go of whatever is being dragged in the world. All that covers the world calls it: the release that
    // would end the drag goes there.
    void dropDrags();
    // Arms the order in place of whatever was armed, or disarms it when it is armed already.
    void toggleArmed(ArmedOrder order);
};

// Whose resources and builders the interface shows: a watcher's is the owner of the selection. -1 for nobody.
int hudPlayer(const Control& control, const Frame& frame, const Viewer& viewer);

// Drops what has died, boarded a transport or left the viewer's sight. Follows every presenting of a frame.
void pruneSelection(Control& control, const Frame& frame, const Viewer& viewer);

// A watcher's selection belongs to one player: the owner of its first unit.
void keepOneWatchOwner(Control& control, const Frame& frame, const Viewer& viewer);

}  // namespace vh::client
