/*
 * Turns one mouse event into selections, orders, building placements, minimap jumps or camera
 * moves. A Mouse object is built for each event; whatever must last from a press to its release,
 * such as the start of a drag or the pressPending flag, lives in the shared Control. A press
 * either acts at once or records such a state, and the release then finishes it as a click or as a
 * box. The HUD is asked first about button events. The wheel sets the spacing of a build line
 * while one is being dragged, and otherwise goes to the camera.
 */
#include "client/input/mouse.h"

#include "client/hud/hud.h"
#include "client/orders/box_plan.h"
#include "client/orders/build_line.h"
#include "client/orders/click_orders.h"
#include "client/orders/placing.h"
#include "client/orders/selection.h"
#include "client/picking/picker.h"
#include "client/sound/game_sound.h"
#include "client/view/camera_moves.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

// One event of the mouse, with all that its handling needs.
class Mouse {
  public:
    // Refers to the caller's objects, so it must not outlive the handling of the event. inView is
    // computed from inWindow, which works because inWindow is declared before it.
    Mouse(const Controller& controller, const Moment& moment, const Held& keys)
        : c(controller),
          control(controller.control),
          m(moment),
          held(keys),
          inWindow(controller.pointer.pointerRaw),
          inView(moment.layout.toView(inWindow)) {}

    void move(const SDL_MouseMotionEvent& motion) const {
        if (control.minimapDrag) {
            c.hud.minimap.minimapClick(m, inWindow);
        } else if (held.middle) {
            // The pan runs against the motion: 10 pixels to the right give -10. Following is
            // switched off as well, or it would compete with the hand.
            c.camera.pan(-static_cast<float>(motion.xrel), -static_cast<float>(motion.yrel));
            c.camera.cameraFollow = false;
        }
        if (control.pressPending) control.dragPoint = inView;
    }

    void pressLeft(int clicks) const {
        // The minimap is tested before the world view. A press there leaves pressPending alone, so
        // its release does not go on to select.
        if (const std::optional<ClickTarget> target = c.picker.minimapTargetAt(m, inWindow))
            return pressOnMinimap(*target);
        if (!m.layout.inView(inWindow, m.camera)) return;
        c.camera.cameraFollow = false;  // Or the map would move away under the second of two clicks.
        if (control.armedBuild) return beginPlacing();
        control.pressPending = true;
        // Whether an order was armed is noted at the press and read at the release. An order that
        // gets armed while the button is down thus does not turn a selection into an order.
        control.armedPress = control.armedOrder != ArmedOrder::None;
        control.pressClicks = clicks;
        control.press = dragStart();
        control.dragPoint = inView;
    }

    void pressRight() const {
        const std::optional<ClickTarget> onMinimap = c.picker.minimapTargetAt(m, inWindow);
        if (!onMinimap && !m.layout.inView(inWindow, m.camera)) return;
        c.camera.cameraFollow = false;
        // With something armed, a right press only disarms it. It returns before rightPress is
        // set, so the release that follows gives no order.
        if (control.armedBuild) return control.disarmBuild();
        if (control.armedOrder != ArmedOrder::None) return control.disarmOrder();
        if (m.viewer.watches() || control.selection.empty()) return;
        // On the minimap the order goes out at the press. In the world it waits for the release,
        // because the drag may still grow into a box.
        if (onMinimap) click(*onMinimap);
        else control.rightPress = dragStart();
    }

    void releaseLeft() const {
        control.minimapDrag = false;
        // The exchange empties the drag before the placing runs, so one press is finished once.
        // Metal and line drags return here, since a press with a building armed never gets as far
        // as setting pressPending.
        if (control.metalDrag) return endMetalDrag(*std::exchange(control.metalDrag, std::nullopt));
        if (std::exchange(control.lineDrag, false))
            return afterDrag(placeBuildLine(c.orders, m, *control.armedBuild, control.lineStart, ground()));
        if (!control.pressPending) return;
        // armedPress is cleared in any case. A release selects if no order was armed at the press,
        // or if armedRelease declines it.
        if (!std::exchange(control.armedPress, false) || !armedRelease()) select();
        control.pressPending = false;
    }

    void releaseRight() const {
        const std::optional<DragStart> start = std::exchange(control.rightPress, std::nullopt);
        if (!start) return;
        if (areaBoxAt(m, *start, inView)) box(*start);
        else click(targetOf(*start));
    }

  private:
    WorldPoint ground() const { return m.ground.pickWorld(m.camera, inView); }
    DragStart dragStart() const { return {inView, m.camera.flat(inView), ground()}; }
    // A click counts where the button went down, also if the hand or the camera has moved since.
    ClickTarget targetOf(const DragStart& start) const {
        // The anchor is projected with the present camera, so after a pan the pick is made where
        // the pressed spot now lies on the screen. The ground point needs no such step, as it was
        // stored in world terms at the press.
        ClickTarget target = c.picker.targetAt(m, m.camera.project(start.anchor));
        target.point = start.ground;
        return target;
    }

    void issued(const Reply& reply) const {
        c.answer(m, reply);
        // A reply with unit 0 leaves the armed order as it was, so the player can try again.
        if (reply.unit != 0 && control.armedOrder != ArmedOrder::None) control.armedOrderIssued(held.shift);
    }
    void click(const ClickTarget& target) const {
        const Click how{control.armedOrder, keyQueue(held), held.alt};
        issued(issueClickPlan(c.orders, m, planClick(m, control.selection, how, target)));
    }
    void box(const DragStart& start) const {
        const auto inBox = c.picker.unitsInBox(m, dragBox(m, start, inView));
        const BoxPlan plan = planBox(m, control.selection, control.armedOrder, inBox);
        issued(issueBoxPlan(c.orders, m, plan, start.ground, ground(), keyQueue(held)));
    }

    // False when the drag is a box and the armed order knows none: it then selects.
    bool armedRelease() const {
        // The order can have been disarmed since the press, for example by a right press in
        // between. The release then selects.
        if (control.armedOrder == ArmedOrder::None) return false;
        const bool isBox = areaBoxAt(m, control.press, inView);
        if (isBox && !allowsBox(control.armedOrder)) return false;
        isBox ? box(control.press) : click(targetOf(control.press));
        return true;
    }

    void select() const {
        if (isSelectionBox(m, control))
            return selectByBox(control, m, held,
                               c.picker.unitsInBox(m, dragBox(m, control.press, control.dragPoint)));
        const UnitR* const clicked = c.picker.hoveredUnitAt(m, m.camera.project(control.press.anchor));
        const Rect wholeView{0, 0, static_cast<float>(m.layout.view.w), static_cast<float>(m.layout.view.h)};
        c.answer(m, selectByClick(control, m, held, clicked, c.picker.unitsInBox(m, wholeView)));
    }

    void pressOnMinimap(const ClickTarget& target) const {
        if (control.armedOrder != ArmedOrder::None) return click(target);
        if (control.armedBuild) {
            const auto placed = placeBuilding(c.orders, m, *control.armedBuild, target.point, keyQueue(held),
                                              OldExtractor::Keep);
            soundOf(placed, "minimap");
            // Without this test a refused spot could disarm the building too, since afterDrag
            // disarms whenever keepBuildArmed is set and Shift is up.
            if (placed) afterDrag(placed);
            return;
        }
        // While this is true, each motion event calls minimapClick again, until the left button is
        // released.
        control.minimapDrag = c.hud.minimap.minimapClick(m, inWindow);
        c.camera.cameraFollow = false;
    }

    // The building type and the keys choose one of three ways: a metal drag, a line drag, or one
    // building at once. The first two only record their start here, and releaseLeft places them.
    void beginPlacing() const {
        const sim::UnitType& type = *control.armedBuild;
        if (c.orders.placement.snapsToMetal(m, type)) {
            control.metalDrag = dragStart();
            // The queue choice is fixed at the press. Letting go of Shift during the drag does not
            // change it.
            control.metalQueue = keyQueue(held);
        } else if (held.shift && !held.ctrl) {
            control.lineDrag = true;
            control.lineWheelRest = 0;
            control.lineStart = ground();
        } else {
            // A refused spot returns below with the building still armed, and a placed one disarms
            // it.
            const std::optional<Reply> placed = placeBuilding(c.orders, m, type, ground(), keyQueue(held));
            soundOf(placed, "game");
            if (!placed) return;
            c.answer(m, *placed);
            control.disarmBuild();
        }
    }

    void endMetalDrag(const DragStart& start) const {
        const sim::UnitType& type = *control.armedBuild;
        // Without a box, the single building goes where the button is released, not where it was
        // pressed.
        const std::optional<Reply> placed =
            areaBoxAt(m, start, inView)
                ? placeMetalBox(c.orders, m, type, start.ground, ground(), control.metalQueue)
                : placeBuilding(c.orders, m, type, ground(), control.metalQueue);
        soundOf(placed, "game");
        afterDrag(placed);
    }

    void soundOf(const std::optional<Reply>& placed, std::string_view area) const {
        c.sound.playGuiSound(placed ? "OKTOBUILD" : "NOTOKTOBUILD", area, "");
    }

    // Once something has been placed, the building stays in the hand only as long as Shift is held.
    void afterDrag(const std::optional<Reply>& placed) const {
        if (placed) {
            c.answer(m, *placed);
            control.keepBuildArmed = true;
        }
        // If nothing has been placed yet, keepBuildArmed may still be unset. The building then
        // stays armed for another try, even without Shift.
        if (control.keepBuildArmed && !held.shift) control.disarmBuild();
    }

    const Controller& c;
    Control& control;
    const Moment& m;
    const Held& held;
    WindowPoint inWindow;
    ViewPoint inView;
};

// A trackpad sends many small turns. They add up, and give at most one step in a while.
int wheelSteps(Control& control, const SDL_MouseWheelEvent& wheel) {
    constexpr std::uint32_t shortestPauseMs = 150;
    const float turn = wheel.preciseY != 0 ? wheel.preciseY : static_cast<float>(wheel.y);
    const float travel = wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -turn : turn;
    // Takes the rest out of Control and leaves 0 there. Only the branch for sums below one step
    // puts a rest back.
    const float sum = travel + std::exchange(control.lineWheelRest, 0.0f);
    // A whole number is taken as notches of a wheel and is neither added to the rest nor held back
    // by the pause. Clamping comes before the cast, so a huge turn still fits an int.
    if (travel == std::trunc(travel))
        return static_cast<int>(std::clamp<float>(travel, -widestLineSpacing, widestLineSpacing));
    // Three turns of 0.4 give 0.4, then 0.8, then 1.2. The third makes one step, and the 0.2 left
    // over is dropped.
    if (std::abs(sum) < 1) {
        control.lineWheelRest = sum;
        return 0;
    }
    if (control.lineWheelTime != 0 && wheel.timestamp - control.lineWheelTime < shortestPauseMs) return 0;
    // A time of 0 means that no step has been made yet, so a real timestamp of 0 is stored as 1.
    control.lineWheelTime = std::max(wheel.timestamp, 1u);
    return sum > 0 ? 1 : -1;
}

void turnWheel(const Controller& c, const Moment& m, const SDL_Event& event) {
    Control& control = c.control;
    if (!control.lineDrag) return void(cameraInput(c.camera, m, c.pointer, event));
    // The sum is clamped again: a spacing of 1 and a turn of -3 end at 0, not at -2.
    control.lineSpacing =
        std::clamp(control.lineSpacing + wheelSteps(control, event.wheel), 0, widestLineSpacing);
    control.lineSpacingShown = 1.5f;
}

}  // namespace

void mouseInput(const Controller& c, const Moment& m, const SDL_Event& event, const Held& held) {
    const Mouse mouse(c, m, held);
    // This only names a part of the event's union. It is read below once the type has shown that
    // the event is a button's.
    const SDL_MouseButtonEvent& button = event.button;
    if (event.type == SDL_MOUSEWHEEL) {
        turnWheel(c, m, event);
    } else if (event.type == SDL_MOUSEMOTION) {
        mouse.move(event.motion);
    } else if (event.type == SDL_MOUSEBUTTONDOWN && !c.hud.press(m, button)) {
        if (button.button == SDL_BUTTON_LEFT) mouse.pressLeft(button.clicks);
        if (button.button == SDL_BUTTON_RIGHT) mouse.pressRight();
    } else if (event.type == SDL_MOUSEBUTTONUP && !c.hud.release(m, button)) {
        if (button.button == SDL_BUTTON_LEFT) mouse.releaseLeft();
        if (button.button == SDL_BUTTON_RIGHT) mouse.releaseRight();
    }
}

}  // namespace vh::client
