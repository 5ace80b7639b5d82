/*
 * Puts a test in the place of a player: window points become SDL events, client::handleEvent turns
 * them into selections and commands, and deliver passes the commands through an encoded bundle
 * into the local match. Time moves only when a test asks for it, through wait, waitUntil or the
 * LocalView itself. Since wait delivers, plays and then draws the HUD, call it after a change and
 * before using icons or buttons that depend on it.
 */
#pragma once

#include "client/input/controller.h"
#include "net/wire/bundle.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <functional>
#include <gtest/gtest.h>

namespace vh::test {

using Ids = std::vector<std::int32_t>;

inline sim::MatchConfig openMatch(int players = 2) {
    sim::MatchConfig config = matchOf(players);
    // Lets tests see and aim at enemy units without scouting first.
    config.fullVision = true;
    return config;
}

// Somebody at the mouse and the keys of a local match. What he orders goes through the bytes of a bundle, as
// it would through a server.
struct Player {
    explicit Player(const sim::MatchConfig& config = openMatch(), const Settings& settings = {},
                    PixelSize window = {1280, 720}, const std::string& map = "plainfield",
                    std::optional<hpi::Vfs> data = {})
        : surface(window.w, window.h),
          local(surface.gpu, surface.clock, map, config, settings, std::move(data)) {
        local.lookAt({500, 480});
        // Otherwise a pointer resting at the window's border would move the camera under a test.
        // Scrolling tests turn it back on.
        view.prefs.edgeScroll = false;
    }

    // ---- The match

    std::int32_t add(const std::string& type, float x, float z, int owner = 0, bool complete = true) {
        const std::int32_t id = local.add(type, x, z, owner, complete);
        // At 0 the unit does not open fire by itself, so armed units can stand near enemies. A
        // test that wants shooting sets another value.
        unit(id).standing.fireOrder = 0;
        return id;
    }
    sim::Unit& unit(std::int32_t id) { return *local.world().unit(id); }
    // An idle unit yields a shared empty order, so callers can read its fields without a null
    // check. The unit itself must exist.
    const sim::Order& order(std::int32_t id) {
        static const sim::Order none;
        const sim::Order* const current = sim::currentOrder(unit(id));
        return current ? *current : none;
    }
    void deliver() {
        net::Writer writer;
        // The exchange empties the outbox, so no command is delivered twice. A failed assertion
        // below returns from this function only, and the caller carries on.
        net::putBundle(writer, 1, std::exchange(view.outbox.pendingCommands, {}), {});
        net::Reader reader(writer.payload);
        net::Bundle bundle;
        std::uint32_t tick = 0;
        ASSERT_TRUE(net::getBundle(reader, tick, bundle, true));
        view.driver.applyLocal(bundle.commands);
    }
    // Lets time pass, and draws the HUD as it is then.
    void wait(int ticks = 1) {
        // Commands go in before the ticks, so that they already act during them.
        deliver();
        local.play(ticks);
        hud.draw(view.moment());
        hud.drawTop(view.moment());
    }
    // Returns whether it came true within so many seconds of the match.
    bool waitUntil(int seconds, const std::function<bool()>& isTrue) {
        // The condition is checked once per match second, before playing it. The closing wait adds
        // a tick and the condition is read again, so something true for only a moment can still
        // return false.
        for (deliver(); seconds > 0 && !isTrue(); --seconds) local.play(client::ticksPerSecond);
        wait();
        return isTrue();
    }
    void select(const Ids& ids) {
        // The first wait brings newly added units into the frame; the second draws the HUD for the
        // new selection.
        wait();
        control.selection = ids;
        wait();
    }

    // ---- Places in the window

    WindowPoint at(std::int32_t id) {
        const client::Moment m = view.moment();
        return m.layout.toWindow(local.stage().picker.pointOf(m, *m.frame.unit(id)));
    }
    WindowPoint at(float x, float z) {
        return view.moment().layout.toWindow(view.moment().projectGround({x, z}));
    }
    static WindowPoint at(const Rect& rect) { return {rect.x + rect.w / 2, rect.y + rect.h / 2}; }
    static WindowPoint at(std::span<const client::TypeIcon> icons, std::string_view type) {
        for (const client::TypeIcon& icon : icons)
            if (icon.type->name == type) return at(icon.rect);
        // The test goes on after this failure, with a point at the window's corner.
        ADD_FAILURE() << "no picture of " << type;
        return {};
    }
    WindowPoint icon(std::string_view type) { return at(hud.buildMenu.icons(), type); }
    // Scales world units to the map's rectangle: with visW 1600 and a map 100 wide, x 400 lies 25
    // pixels in. The terrain lift is subtracted because high ground is drawn further up.
    WindowPoint onMinimap(float x, float z) {
        const client::Moment m = view.moment();
        const Rect map = m.layout.minimapRect(m.camera);
        return {map.x + x * map.w / m.camera.visW,
                map.y + (z - m.ground.terrainLift({x, z})) * map.h / m.camera.visH};
    }

    // ---- Hands

    void send(const SDL_Event& event) { client::handleEvent(view, event, held); }
    void moveTo(WindowPoint to) { send(mouseMove(to.x, to.y)); }
    // The pointer arrives before the button goes down, as with a real hand. A click is a drag that
    // ends where it began.
    void drag(WindowPoint from, WindowPoint to, Uint8 button = SDL_BUTTON_LEFT, Uint8 clicks = 1) {
        moveTo(from);
        send(mouseDown(from.x, from.y, button, clicks));
        moveTo(to);
        send(mouseUp(to.x, to.y, button, clicks));
    }
    void click(WindowPoint where, Uint8 clicks = 1) { drag(where, where, SDL_BUTTON_LEFT, clicks); }
    void rightClick(WindowPoint where) { drag(where, where, SDL_BUTTON_RIGHT); }
    void key(SDL_Keycode code, Uint16 mods = 0) { send(keyDown(code, mods)); }
    CursorId cursorAt(WindowPoint where) {
        moveTo(where);
        return hud.cursorKind(view.moment());
    }

    // The order of these members matters: local is built from the surface, and the references
    // below it point into local.
    Surface surface;
    LocalView local;
    client::GameView& view = *local.view;
    client::Control& control = local.stage().control;
    client::Hud& hud = local.stage().hud;
    Held held;
};

}  // namespace vh::test
