/*
 * Drives a running game view: `runFrames` measures the time between frames and hands it to
 * `runFrame`, which takes the input, moves the game on, draws it and waits for the pacer. The
 * steps share their state through the view: events change its held keys, and the loop reads its
 * requests to see whether to go on. Input comes before the game's step, and the capture before the
 * stream's own panel, so the order of the calls matters.
 */
#include "app/frame_loop.h"

#include "app/shell.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/settings/fullscreen.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <utility>

namespace vh::app {

namespace {

constexpr SDL_Color backdrop{18, 18, 26, 255};

// SDL knows only what is held after all events of a frame. A click must see the keys of its own moment.
void follow(Held& held, const SDL_Event& event) {
    // The modifiers come from the event, which carries them as they were when the key moved. Each
    // mask covers the left and the right key, so one of the two is enough.
    if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) {
        const Uint16 mods = event.key.keysym.mod;
        held.shift = (mods & KMOD_SHIFT) != 0;
        held.ctrl = (mods & KMOD_CTRL) != 0;
        held.alt = (mods & KMOD_ALT) != 0;
    } else if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP) {
        const bool down = event.type == SDL_MOUSEBUTTONDOWN;
        if (event.button.button == SDL_BUTTON_LEFT) held.left = down;
        if (event.button.button == SDL_BUTTON_MIDDLE) held.middle = down;
        if (event.button.button == SDL_BUTTON_RIGHT) held.right = down;
    }
}

void takeEvents(Shell& shell, client::GameView& v) {
    Gpu& gpu = shell.window.gpu;
    Settings& settings = shell.settings.value;
    for (SDL_Event event; pollEvent(gpu, event);) {
        follow(v.held, event);
        if (event.type == SDL_RENDER_DEVICE_RESET) releaseUiTextGlyphs(gpu);
        // A device reset loses all textures, a targets reset only what was drawn into render
        // targets. So the glyphs go in the first case, the render targets in both.
        if (event.type == SDL_RENDER_DEVICE_RESET || event.type == SDL_RENDER_TARGETS_RESET)
            client::dropRenderTargets(v);
        // The order decides who gets an event: the fullscreen key first, then the stream's panel,
        // and the game only what both have left.
        if (toggleFullscreenKey(event, settings.hotkeys, settings.fullscreen)) {
            shell.settings.save();
        } else if (!shell.streaming.input(event)) {
            client::handleEvent(v, event, v.held);
        } else if (shell.streaming.shown()) {
            client::coverWorld(v);
        }
    }
}

void countFrame(Window& window, client::NetStatus& status, float dt) {
    window.countFrame(dt);
    // A moving average in which the new frame weighs one tenth: at 60 fps, a frame of 0.05 s gives
    // 54 + 2 = 56. The first measured frame sets the value outright, and a `dt` of 0 is left out,
    // as it cannot be divided by.
    if (dt > 0) status.smoothedFps = status.smoothedFps > 0 ? 0.9f * status.smoothedFps + 0.1f / dt : 1 / dt;
}

// The panel and the banner are drawn after the capture, so that neither goes on air.
void drawCursorAndStream(Shell& shell, client::GameView& v) {
    Gpu& gpu = shell.window.gpu;
    Streaming& streaming = shell.streaming;
    // The game's cursor is part of the capture. While the panel is shown, the normal cursor takes
    // its place, after the panel and so outside the capture.
    if (!streaming.shown()) client::drawCursor(v);
    streaming.capture();
    streaming.draw(client::bannerCorner(v));
    if (streaming.shown())
        v.cursors.show(gpu, CursorId::Normal, readPointer(gpu), v.prefs.hardwareCursor, shell.clock.ms());
}

// One frame, `dt` seconds after the one before.
void runFrame(Shell& shell, client::GameView& v, float dt) {
    Gpu& gpu = shell.window.gpu;
    gpu.resetState();
    client::present(v);
    // This must stand before `takeEvents`: `follow` changes the state event by event from here,
    // and a later reading would overwrite it.
    v.held = readHeld();
    takeEvents(shell, v);
    countFrame(shell.window, v.messages.status, dt);

    client::prepare(v, gpu.outputSize());
    client::advance(v, dt);
    if (!v.viewer.inLobby) shell.music.stop();

    client::pumpVoice(v);
    client::posterStep(v);
    gpu.resetState();
    gpu.clear(backdrop);
    v.streamBannerBottom = shell.streaming.bannerBottom();
    client::draw(v);
    drawCursorAndStream(shell, v);
    SDL_RenderPresent(gpu.renderer());
    shell.pacer.wait(gpu.window(), shell.settings.value);
}

}  // namespace

void runFrames(Shell& shell, client::GameView& view) {
    std::uint64_t lastNs = shell.clock.ns();
    view.requests.modalShown = true;  // The first frame has none before it to be measured against.
    while (!view.requests.leave && !view.requests.quit && !platform::quitRequested()) {
        // The difference is taken in whole nanoseconds, since a float is too coarse for a large
        // clock value; 16,666,667 ns then become about 0.0167 s.
        const std::uint64_t nowNs = shell.clock.ns(), passed = nowNs - std::exchange(lastNs, nowNs);
        // The time spent in a modal screen must not reach the game as one huge step. The mark is
        // used up here, so only the next frame gets 0.
        const bool interrupted = std::exchange(view.requests.modalShown, false);
        runFrame(shell, view, interrupted ? 0 : static_cast<float>(passed) * 1e-9f);
    }
}

}  // namespace vh::app
