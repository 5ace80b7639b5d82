#include "client/input/keys.h"

#include "client/hud/hud.h"
#include "client/input/chat_line.h"
#include "client/input/game_speed.h"
#include "client/orders/selection.h"
#include "client/view/camera_moves.h"
#include "client/view/messages.h"
#include "client/view/requests.h"
#include "client/visuals/notices.h"

#include <algorithm>

namespace vh::client {
namespace {

using sim::UnitType;

void escape(const Controller& c, const Moment& m, Uint16 mods, bool isOver) {
    Control& control = c.control;
    if ((mods & KMOD_CTRL) != 0) {
        clearSquad(control, c.orders, m);
    } else if (isOver) {
        c.requests.leave = true;
    } else if (control.armedBuild || control.armedOrder != ArmedOrder::None) {
        control.disarmBuild();
        control.disarmOrder();
    } else if (control.selection.empty()) {
        c.requests.gameMenu = true;
    } else {
        control.selection.clear();
    }
}

void squadKey(const Controller& c, const Moment& m, const SDL_Keysym& key) {
    const int squad = key.sym == SDLK_0 ? 10 : key.sym - SDLK_0;
    if ((key.mod & (KMOD_CTRL | KMOD_ALT)) == 0)
        return c.answer(m, recallSquad(c.control, c.camera, m, squad));
    assignSquad(c.control, c.orders, m, {squad, (key.mod & KMOD_ALT) != 0, (key.mod & KMOD_SHIFT) != 0});
}

std::vector<const UnitType*> selectedTypes(const Control& control, const Frame& frame) {
    std::vector<const UnitType*> types;
    for (const std::int32_t id : control.selection)
        if (const UnitR* const unit = frame.unit(id); unit && std::ranges::count(types, unit->type) == 0)
            types.push_back(unit->type);
    return types;
}

bool isArmed(const UnitType& type) {
    return std::ranges::any_of(type.weapons,
                               [](const sim::Weapon& weapon) { return weapon.defaultDamage > 0; });
}

void selectSameTypes(const Controller& c, const Moment& m) {
    const std::vector<const UnitType*> types = selectedTypes(c.control, m.frame);
    if (types.empty()) return;
    c.answer(
        m, selectWhere(c.control, m, [&](const UnitR& u) { return std::ranges::count(types, u.type) != 0; }));
}

void selectFirstTypeOnScreen(const Controller& c, const Moment& m) {
    const std::vector<const UnitType*> types = selectedTypes(c.control, m.frame);
    if (types.empty()) return;
    c.answer(m, selectWhere(c.control, m,
                            [&](const UnitR& u) { return u.type == types.front() && m.onScreen(u); }));
}

void selectCommander(const Controller& c, const Moment& m) {
    const int player = hudPlayer(c.control, m.frame, m.viewer);
    if (player < 0) return;
    const auto found = std::ranges::find_if(m.frame.liveUnits, [&](const UnitR* unit) {
        return unit->alive() && unit->owner == player &&
               (m.viewer.watches() ? unit->type->commander : unit->id == c.control.commanderId);
    });
    if (found == m.frame.liveUnits.end()) return c.orders.postNotice("NO COMMANDER");
    c.control.selection.assign(1, (*found)->id);
    c.camera.cameraFollow = centerOnSelection(c.camera, m, c.control);
    c.answer(m, {(*found)->id, "select"});
}

// The command toggles a countdown. So while any runs, only those units get it, and it stops them.
void selfDestruct(const Controller& c, const Moment& m) {
    constexpr float secondsToComeBack = 3;
    std::vector<std::int32_t> counting, calm;
    int longest = 0;
    for (const std::int32_t id : c.control.selection)
        if (const UnitR* const unit = ownLivingUnit(m, id)) {
            (unit->selfDestructSeconds >= 0 ? counting : calm).push_back(id);
            longest = std::max(longest, unit->type->selfDestructCountdown);
        }
    for (const std::int32_t id : counting.empty() ? calm : counting)
        c.orders.issue(m, {.type = net::Cmd::SelfDestruct, .unit = id});
    if (!counting.empty()) {
        c.orders.postNotice("SELF-DESTRUCT CANCELLED");
        c.control.selfDestruct = {};
    } else if (!calm.empty()) {
        c.orders.postNotice(selfDestructNotice(static_cast<float>(longest)));
        c.control.selfDestruct = {std::move(calm), secondsToComeBack};
    }
}

void selectNext(const Controller& c, const Moment& m) {
    const std::int32_t next = c.control.selection.empty() ? 0 : cycleNextUnit(c.control, m);
    if (next == 0) return;
    centerOn(c.camera, m, next);
    c.answer(m, {next, "select"});
}

void perform(const Controller& c, const Moment& m, Act act) {
    Control& control = c.control;
    const bool plays = !m.viewer.watches();
    const auto select = [&](auto&& test) { c.answer(m, selectWhere(control, m, test)); };
    switch (act) {
        case Act::SelectAll:
            return select([](const UnitR&) { return true; });
        case Act::SelectOnScreen:
            return select([&m](const UnitR& u) { return m.onScreen(u); });
        case Act::SelectBuilders:
            return select([](const UnitR& u) { return u.type->builder; });
        case Act::SelectFactories:
            return select([](const UnitR& u) { return u.type->builder && !isMobile(*u.type); });
        case Act::SelectBoats:
            return select(
                [](const UnitR& u) { return u.type->moveKind == sim::MoveKind::Naval && isMobile(*u.type); });
        case Act::SelectArmed:
            return select([](const UnitR& u) { return !u.type->commander && isArmed(*u.type); });
        case Act::SelectFlying:
            return select([](const UnitR& u) { return u.type->canFly; });
        case Act::SelectSameType:
            return selectSameTypes(c, m);
        case Act::SelectOnScreenType:
            return selectFirstTypeOnScreen(c, m);
        case Act::SelectMonarch:
            return selectCommander(c, m);
        case Act::NextUnit:
            return selectNext(c, m);

        case Act::ScoreTable:
            control.scoreTableOpen = !control.scoreTableOpen;
            return;
        case Act::UnitInfo:
            return c.hud.toggleUnitInfo(m);
        case Act::FullRadar:
            c.camera.fullScreenMap = !c.camera.fullScreenMap;
            control.dropDrags();
            return control.disarmOrder();
        case Act::RetailZoom:
            c.camera.retailZoom(m.layout.view);
            return c.orders.postNotice("RETAIL ZOOM");
        case Act::Track:
            c.camera.cameraFollow = !c.camera.cameraFollow && centerOnSelection(c.camera, m, control);
            return control.disarmOrder();

        case Act::SelfDestruct:
            if (plays) selfDestruct(c, m);
            return;
        case Act::Diplomacy:
            if (plays && m.viewer.missionSpec.empty()) c.hud.diplomacy.open();
            return;
        case Act::Poster:
            if (plays) c.requests.poster |= powerCodesOn(c);
            return;
        case Act::FightMove:  // has no button
            if (plays) control.toggleArmed(ArmedOrder::FightMove);
            return;
        case Act::Move:
        case Act::Attack:
        case Act::Patrol:
        case Act::Guard:
        case Act::Stop:
        case Act::Repair:
        case Act::Reclaim:
        case Act::Capture:
        case Act::Load:
        case Act::Unload:
        case Act::DGun:
        case Act::FireOrders:
        case Act::MoveOrders:
        case Act::ToggleCloak:
        case Act::OnOff:
            if (plays) c.hud.pressButtonOf(m, act);
            return;

        case Act::PushToTalk:
        case Act::Streaming:
        case Act::Fullscreen:
        case Act::None:
            return;  // They work outside a match, too, and are heard elsewhere.
    }
}

}  // namespace

void keyInput(const Controller& c, const Moment& m, const SDL_Event& event, bool isOver) {
    const SDL_Keysym& key = event.key.keysym;
    const bool repeats = event.key.repeat != 0;
    if (speedKey(c, event.key)) return;

    const Act act = m.prefs.hotkeys.match(key.sym, key.mod);
    if (key.sym == SDLK_ESCAPE) {
        if (!repeats) escape(c, m, key.mod, isOver);
    } else if (key.sym >= SDLK_0 && key.sym <= SDLK_9) {
        if (!repeats) squadKey(c, m, key);
    } else if (act == Act::None) {
        const bool isArrow =
            key.sym == SDLK_LEFT || key.sym == SDLK_RIGHT || key.sym == SDLK_UP || key.sym == SDLK_DOWN;
        if (isArrow) c.camera.cameraFollow = false;
        cameraInput(c.camera, m, c.pointer, event);
    } else if (!repeats || act == Act::NextUnit) {
        perform(c, m, act);
    }
}

}  // namespace vh::client
