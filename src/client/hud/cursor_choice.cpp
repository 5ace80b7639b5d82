#include "client/hud/cursor_choice.h"

#include "client/hud/census.h"
#include "client/orders/box_plan.h"
#include "client/orders/selection.h"
#include "client/picking/picker.h"
#include "ui/text/cursor_set.h"

namespace vh::client {
namespace {

CursorId hoverCursor(HoverKind kind) {
    switch (kind) {
        case HoverKind::Own:
            return CursorId::Select;
        case HoverKind::Friendly:
            return CursorId::Green;
        case HoverKind::Enemy:
            return CursorId::Red;
        case HoverKind::None:
            break;
    }
    return CursorId::Normal;
}

SDL_SystemCursor standInFor(CursorId kind) {
    switch (kind) {
        case CursorId::Select:
            return SDL_SYSTEM_CURSOR_HAND;
        case CursorId::TooFar:
            return SDL_SYSTEM_CURSOR_NO;
        case CursorId::Hourglass:
            return SDL_SYSTEM_CURSOR_WAIT;
        case CursorId::Normal:
        case CursorId::Green:
            return SDL_SYSTEM_CURSOR_ARROW;
        case CursorId::Move:
        case CursorId::Attack:
        case CursorId::AirStrike:
        case CursorId::Patrol:
        case CursorId::Defend:
        case CursorId::Repair:
        case CursorId::Load:
        case CursorId::Unload:
        case CursorId::Reclaim:
        case CursorId::Revive:
        case CursorId::FindSite:
        case CursorId::Red:
        case CursorId::PathIcon:
        case CursorId::Capture:
        case CursorId::Teleport:
        case CursorId::Pickup:
            break;
    }
    return SDL_SYSTEM_CURSOR_CROSSHAIR;
}

}  // namespace

CursorId CursorChoice::choose(const Moment& m, const Held& held) {
    const Control& control = links.control;
    const bool drags = control.minimapDrag || (!control.armedPress && isSelectionBox(m, control));
    const std::optional<ClickTarget> target =
        control.diplomacyOpen || drags ? std::nullopt : links.picker.pointerTarget(m);
    if (!target) return CursorId::Normal;
    if (m.viewer.replayFrozen) return CursorId::Hourglass;
    if (m.viewer.watches()) return target->hovered ? CursorId::Select : CursorId::Normal;

    if (control.armedBuild) {
        const bool refused = links.picker.pointerArea(m) == PointerArea::Minimap &&
                             !links.orders.placement.minimapPlaceOk(m, *control.armedBuild, target->point);
        return refused ? CursorId::TooFar : CursorId::FindSite;
    }
    if (control.armedPress && allowsBox(control.armedOrder) &&
        areaBoxAt(m, control.press, control.dragPoint)) {
        const auto inBox = links.picker.unitsInBox(m, dragBox(m, control.press, control.dragPoint));
        return planBox(m, control.selection, control.armedOrder, inBox).cursor;
    }
    return plannedCursor(m, {control.armedOrder, keyQueue(held), held.alt}, *target)
        .value_or(hoverCursor(cursorHoverKind(m, target->hovered)));
}

std::optional<CursorId> CursorChoice::plannedCursor(const Moment& m, const Click& click, ClickTarget target) {
    target.point = {};  // No cursor depends on it, and it changes with every move of the mouse.
    if (planned.generation != census.generation || planned.click != click || planned.target != target) {
        const ClickPlan plan = planClick(m, links.control.selection, click, target);
        planned = {census.generation, click, target,
                   click.armed == ArmedOrder::None ? plainClickCursor(plan) : std::optional(plan.cursor)};
    }
    return planned.cursor;
}

void CursorChoice::show(const Moment& m, CursorSet& cursors, CursorId kind) {
    if (cursors.loaded())
        return cursors.show(links.gpu, kind, links.pointer.pointerRaw, m.prefs.hardwareCursor, m.nowMs);
    if (!links.gpu.window()) return;
    const SDL_SystemCursor standIn = standInFor(kind);
    if (!systemCursors.contains(standIn))
        systemCursors.try_emplace(standIn, SDL_CreateSystemCursor(standIn), SDL_FreeCursor);
    if (SDL_Cursor* const cursor = systemCursors.at(standIn).get(); cursor && cursor != SDL_GetCursor())
        SDL_SetCursor(cursor);
    SDL_ShowCursor(SDL_ENABLE);
}

}  // namespace vh::client
