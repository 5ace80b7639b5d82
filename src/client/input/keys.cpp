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
using UnitTest = std::function<bool(const UnitR&)>;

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

// Empty for an action that selects nothing, and for one that goes by a selection when there is none.
UnitTest selectionTest(const Control& control, const Moment& m, Act act) {
    switch (act) {
        case Act::SelectAll:
            return [](const UnitR&) { return true; };
        case Act::SelectOnScreen:
            return [&m](const UnitR& u) { return m.onScreen(u); };
        case Act::SelectBuilders:
            return [](const UnitR& u) { return u.type->builder; };
        case Act::SelectFactories:
            return [](const UnitR& u) { return u.type->builder && !isMobile(*u.type); };
        case Act::SelectBoats:
            return
                [](const UnitR& u) { return u.type->moveKind == sim::MoveKind::Naval && isMobile(*u.type); };
        case Act::SelectArmed:
            return [](const UnitR& u) { return !u.type->commander && isArmed(*u.type); };
        case Act::SelectFlying:
            return [](const UnitR& u) { return u.type->canFly; };
        case Act::SelectSameType:
        case Act::SelectOnScreenType:
            break;
        default:
            return {};
    }
    const std::vector<const UnitType*> types = selectedTypes(control, m.frame);
    if (types.empty()) return {};
    if (act == Act::SelectSameType)
        return [types](const UnitR& u) { return std::ranges::count(types, u.type) != 0; };
    return [&m, type = types.front()](const UnitR& u) { return u.type == type && m.onScreen(u); };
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

// These work also for a watcher.
bool viewAction(const Controller& c, const Moment& m, Act act) {
    Control& control = c.control;
    switch (act) {
        case Act::SelectMonarch:
            selectCommander(c, m);
            break;
        case Act::ScoreTable:
            control.scoreTableOpen = !control.scoreTableOpen;
            break;
        case Act::UnitInfo:
            c.hud.toggleUnitInfo(m);
            break;
        case Act::FullRadar:
            c.camera.fullScreenMap = !c.camera.fullScreenMap;
            control.dropDrags();
            control.disarmOrder();
            break;
        case Act::RetailZoom:
            c.camera.retailZoom(m.layout.view);
            c.orders.postNotice("RETAIL ZOOM");
            break;
        case Act::NextUnit:
            if (const std::int32_t next = control.selection.empty() ? 0 : cycleNextUnit(control, m)) {
                centerOn(c.camera, m, next);
                c.answer(m, {next, "select"});
            }
            break;
        case Act::Track:
            c.camera.cameraFollow = !c.camera.cameraFollow && centerOnSelection(c.camera, m, control);
            control.disarmOrder();
            break;
        default:
            const UnitTest test = selectionTest(control, m, act);
            if (!test) return false;
            c.answer(m, selectWhere(control, m, test));
    }
    return true;
}

void playerAction(const Controller& c, const Moment& m, Act act) {
    switch (act) {
        case Act::SelfDestruct:
            return selfDestruct(c, m);
        case Act::FightMove:
            return c.control.toggleArmed(ArmedOrder::FightMove);
        case Act::Diplomacy:
            if (m.viewer.missionSpec.empty()) c.hud.diplomacy.open();
            return;
        case Act::Poster:
            c.requests.poster |= powerCodesOn(c);
            return;
        default:
            c.hud.pressButtonOf(m, act);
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
    } else if ((!repeats || act == Act::NextUnit) && !viewAction(c, m, act) && !m.viewer.watches()) {
        playerAction(c, m, act);
    }
}

}  // namespace vh::client
