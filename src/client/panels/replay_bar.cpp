#include "client/panels/replay_bar.h"

#include "client/flow/replay_player.h"
#include "client/view/moment.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

constexpr int shortNudge = 30 * ticksPerSecond, longNudge = 10 * shortNudge;
constexpr std::uint64_t nudgeEveryMs = 200;

bool isLeftRelease(const SDL_Event& event) {
    return event.type == SDL_MOUSEBUTTONUP && event.button.button == SDL_BUTTON_LEFT;
}

bool replayKey(ReplayPlayer& replay, const Viewer& viewer, const SDL_KeyboardEvent& key) {
    const bool repeats = key.repeat != 0;
    const int ticks = (key.keysym.mod & KMOD_SHIFT) != 0 ? longNudge : shortNudge;
    switch (key.keysym.sym) {
        case SDLK_LEFTBRACKET:
        case SDLK_RIGHTBRACKET:
            if (!repeats || !viewer.replayFrozen)
                replay.nudge(key.keysym.sym == SDLK_LEFTBRACKET ? -ticks : ticks);
            return true;
        case SDLK_SPACE:
        case SDLK_PAUSE:
            if (!repeats) replay.togglePause();
            return true;
        case SDLK_PLUS:
        case SDLK_EQUALS:
        case SDLK_KP_PLUS:
            replay.changeSpeed(1);
            return true;
        case SDLK_MINUS:
        case SDLK_KP_MINUS:
            replay.changeSpeed(-1);
            return true;
        default:
            return false;
    }
}

}  // namespace

ReplayBarRects::ReplayBarRects(const Layout& layout) {
    const float s = layout.s, room = static_cast<float>(layout.view.w);
    const float width = std::min(std::max(64.0f, room - 32), 760 * s);
    const float k = std::min(s, width / 430);  // The buttons shrink in a narrow window.
    bar = {static_cast<float>(layout.viewX0) + (room - width) / 2, 8 * s, width, 38 * s + 26 * k};
    track = {bar.x + 8 * s, bar.y + 8 * s, width - 16 * s, 18 * s};
    strip = {track.x, track.y + 5 * s, track.w, 8 * s};

    const auto inRow = [&](float x, float w) { return Rect{track.x + x * k, bar.y + 30 * s, w * k, 26 * k}; };
    back = inRow(0, 34);
    playPause = inRow(38, 34);
    forward = inRow(76, 34);
    slower = inRow(122, 26);
    speed = inRow(152, 92);
    faster = inRow(248, 26);
    time = inRow(280, 0);
    time.w = std::max(0.0f, track.right() - time.x);
    textSize = 1.5f * k;
}

std::uint32_t ReplayBarRects::tickAt(float x, std::uint32_t length) const {
    if (strip.w <= 0) return 0;
    const double share = std::clamp((x - strip.x) / strip.w, 0.0f, 1.0f);
    return static_cast<std::uint32_t>(std::llround(share * length));
}

float ReplayBarRects::xOf(std::uint32_t tick, std::uint32_t length) const {
    if (length == 0) return strip.x;
    return strip.x + strip.w * std::min(1.0f, static_cast<float>(tick) / static_cast<float>(length));
}

bool ReplayBar::endDrag(ReplayPlayer& replay, const SDL_Event& event) {
    if (!dragTick || !isLeftRelease(event)) return false;
    replay.jumpTo(*dragTick);
    dragTick.reset();
    return true;
}

bool ReplayBar::input(ReplayPlayer& replay, const Moment& m, const SDL_Event& event) {
    if (event.type == SDL_KEYDOWN) return replayKey(replay, m.viewer, event.key);
    if (event.type == SDL_MOUSEBUTTONDOWN) {
        const WindowPoint at{static_cast<float>(event.button.x), static_cast<float>(event.button.y)};
        if (!ReplayBarRects(m.layout).bar.touches(at)) return false;
        if (event.button.button == SDL_BUTTON_LEFT) press(replay, m, at);
        return true;
    }
    if (heldNudge != 0 && isLeftRelease(event)) {
        heldNudge = 0;
        return true;
    }
    if (event.type != SDL_MOUSEMOTION || !dragTick) return false;
    // The release may have gone to another window.
    dragTick.reset();
    if ((event.motion.state & SDL_BUTTON_LMASK) != 0)
        dragTick = ReplayBarRects(m.layout).tickAt(static_cast<float>(event.motion.x), replay.length());
    return dragTick.has_value();
}

void ReplayBar::press(ReplayPlayer& replay, const Moment& m, WindowPoint at) {
    const ReplayBarRects rects(m.layout);
    if (rects.track.touches(at)) dragTick = rects.tickAt(at.x, replay.length());
    if (rects.back.touches(at)) nudgeAndHold(replay, -shortNudge, m.nowMs);
    if (rects.forward.touches(at)) nudgeAndHold(replay, shortNudge, m.nowMs);
    if (rects.playPause.touches(at)) replay.togglePause();
    if (rects.slower.touches(at)) replay.changeSpeed(-1);
    if (rects.faster.touches(at)) replay.changeSpeed(1);
}

void ReplayBar::nudgeAndHold(ReplayPlayer& replay, int ticks, std::uint64_t nowMs) {
    replay.nudge(ticks);
    heldNudge = ticks;
    nextNudgeMs = nowMs + nudgeEveryMs;
}

void ReplayBar::step(ReplayPlayer& replay, const Moment& m, const Held& held) {
    if (!held.left) heldNudge = 0;
    if (heldNudge != 0 && m.nowMs >= nextNudgeMs && !m.viewer.replayFrozen)
        nudgeAndHold(replay, heldNudge, m.nowMs);
}

}  // namespace vh::client
