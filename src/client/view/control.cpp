#include "client/view/control.h"

#include "client/view/viewer.h"

#include <algorithm>

namespace vh::client {

bool HudRects::coverWorldAt(WindowPoint point) const {
    const auto holdsPoint = [&](const Rect& rect) { return rect.holds(point); };
    const Rect panels[] = {resourceBar, selectionBar, buildMenu, buildArrows,
                           portraits,   unitSheet,    replayBar};
    return std::ranges::any_of(panels, holdsPoint) || std::ranges::any_of(idleBuilders, holdsPoint);
}

void Control::armedOrderIssued(bool shiftHeld) {
    keepOrderArmed = shiftHeld;
    if (!shiftHeld) armedOrder = ArmedOrder::None;
}

void Control::disarmOrder() {
    armedOrder = ArmedOrder::None;
    keepOrderArmed = false;
    if (armedPress) pressPending = armedPress = false;
}

void Control::disarmBuild() {
    armedBuild = nullptr;
    keepBuildArmed = lineDrag = false;
    metalDrag.reset();
}

void Control::dropDrags() {
    pressPending = armedPress = minimapDrag = lineDrag = false;
    metalDrag.reset();
    rightPress.reset();
}

void Control::toggleArmed(ArmedOrder order) {
    const bool wasArmed = armedOrder == order;
    disarmOrder();
    disarmBuild();
    if (!wasArmed) armedOrder = order;
}

int hudPlayer(const Control& control, const Frame& frame, const Viewer& viewer) {
    if (!viewer.watches()) return viewer.localPlayer;
    if (control.selection.empty()) return -1;
    if (const UnitR* const first = frame.unit(control.selection.front())) return first->owner;
    return viewer.replayFrozen ? viewer.replaySavedHudPlayer : -1;
}

void pruneSelection(Control& control, const Frame& frame, const Viewer& viewer) {
    if (viewer.replayFrozen) return;  // The units may be back when the jump has ended.
    std::erase_if(control.selection, [&](std::int32_t id) {
        const UnitR* const unit = frame.unit(id);
        if (!unit || !unit->present() || !viewer.sees(*unit)) return true;
        return !viewer.watches() && unit->owner == viewer.localPlayer && !unit->commandable;
    });
    keepOneWatchOwner(control, frame, viewer);
}

void keepOneWatchOwner(Control& control, const Frame& frame, const Viewer& viewer) {
    if (!viewer.watches()) return;
    const int owner = hudPlayer(control, frame, viewer);
    std::erase_if(control.selection, [&](std::int32_t id) {
        const UnitR* const unit = frame.unit(id);
        return !unit || unit->owner != owner;
    });
}

}  // namespace vh::client
