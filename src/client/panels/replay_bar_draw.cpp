#include "client/flow/replay_player.h"
#include "client/panels/panel_look.h"
#include "client/panels/replay_bar.h"
#include "client/view/moment.h"
#include "client/view/printed.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

using panel_look::ink;

// All times of a replay of an hour or more show their hours.
std::string clockOf(std::uint32_t tick, std::uint32_t length) {
    const unsigned seconds = tick / ticksPerSecond;
    if (std::max(tick, length) / ticksPerSecond < 3600) return printed("%u:%02u", seconds / 60, seconds % 60);
    return printed("%u:%02u:%02u", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string multipleText(float speed) {
    return printed(speed >= 1 ? "%.0fX" : "%gX", static_cast<double>(speed));
}

// The signs on a button, measured from its middle in heights of the button.
struct Icon {
    // It has an upright edge at `edge`, and its tip at `tip`.
    void triangle(float edge, float tip, float height) const {
        const SDL_Vertex corners[] = {{point(edge, -height / 2), ink, {}},
                                      {point(edge, height / 2), ink, {}},
                                      {point(tip, 0), ink, {}}};
        drawTriangles(gpu, corners);
    }
    void box(float middleX, float width, float height) const {
        const SDL_FPoint corner = point(middleX - width / 2, -height / 2);
        fill(gpu, {corner.x, corner.y, width * button.h, height * button.h}, ink);
    }
    SDL_FPoint point(float x, float y) const {
        return {button.x + button.w / 2 + x * button.h, button.y + (0.5f + y) * button.h};
    }

    Gpu& gpu;
    Rect button;
};

void drawButtons(Gpu& gpu, const ReplayBarRects& rects, const Viewer& viewer, WindowPoint pointer) {
    for (const Rect& button : {rects.back, rects.playPause, rects.forward, rects.slower, rects.faster})
        panel_look::drawButton(gpu, button, pointer);

    constexpr float sign = 0.42f, depth = 0.8f * sign, tall = 0.46f;
    const Icon back{gpu, rects.back}, forward{gpu, rects.forward}, play{gpu, rects.playPause},
        slower{gpu, rects.slower}, faster{gpu, rects.faster};
    for (const float edge : {depth, 0.0f}) {
        back.triangle(edge, edge - depth, sign);
        forward.triangle(-edge, depth - edge, sign);
    }
    if (viewer.paused) {
        play.triangle(-0.4f * tall, tall / 2, tall);
    } else {
        for (const float side : {-0.27f, 0.27f}) play.box(side * tall, 0.3f * tall, tall);
    }
    const float stroke = std::max(2 / rects.faster.h, 0.11f);
    slower.box(0, sign, stroke);
    faster.box(0, sign, stroke);
    faster.box(0, stroke, sign);
}

void drawLabels(Gpu& gpu, const ReplayBarRects& rects, const ReplayPlayer& replay, const Viewer& viewer) {
    constexpr float leastSize = 0.25f;
    const std::string speed = replaySpeedLabel(viewer.speedMult(), replay.measuredSpeed());
    uiTextCentred(gpu, speed, rects.speed, uiTextFitPx(speed, rects.textSize, rects.speed.w, leastSize),
                  panel_look::heading);

    const std::uint32_t length = replay.length();
    const std::string time = clockOf(replay.tick(), length) + " / " + clockOf(length, length);
    const float size = uiTextFitPx(time, rects.textSize, rects.time.w, leastSize);
    uiText(gpu, time, rects.time.right() - uiTextWidth(time, size),
           rects.time.y + (rects.time.h - size * capitalHeight) / 2, size, ink);
}

}  // namespace

std::string replaySpeedLabel(float wanted, float achieved) {
    if (achieved <= 0 || achieved >= 0.9f * wanted) return multipleText(wanted);
    const float shown = achieved >= 1 ? std::round(achieved) : std::max(0.1f, std::round(10 * achieved) / 10);
    return multipleText(wanted) + " (" + multipleText(shown) + ")";
}

void ReplayBar::draw(Gpu& gpu, const ReplayPlayer& replay, const Moment& m, WindowPoint pointer) const {
    const ReplayBarRects rects(m.layout);
    const Rect& strip = rects.strip;
    const std::uint32_t length = replay.length();
    const float k = std::max(1.0f, m.layout.s);

    panel_look::drawPlate(gpu, rects.bar);
    fill(gpu, strip, {14, 15, 20, 255});
    fill(gpu, {strip.x, strip.y, rects.xOf(replay.tick(), length) - strip.x, strip.h}, {235, 205, 110, 255});
    outline(gpu, strip, panel_look::buttonEdge);
    const std::uint32_t marked = dragTick.value_or(replay.seekTarget().value_or(replay.tick()));
    const Rect marker{rects.xOf(marked, length) - 2.5f * k, strip.y - 3 * k, 5 * k, strip.h + 6 * k};
    fill(gpu, marker, {245, 240, 225, 255});
    outline(gpu, marker, panel_look::buttonFace);

    drawButtons(gpu, rects, m.viewer, pointer);
    drawLabels(gpu, rects, replay, m.viewer);

    if (!dragTick && !rects.track.touches(pointer)) return;
    const std::uint32_t pointedAt = dragTick.value_or(rects.tickAt(pointer.x, length));
    const std::string time = clockOf(pointedAt, length);
    const float width = uiTextWidth(time, rects.textSize) + 12 * k;
    const float x = std::max(rects.bar.x, rects.xOf(pointedAt, length) - width / 2);
    const Rect tip{std::min(x, rects.bar.right() - width), rects.bar.bottom() + 2 * k, width,
                   rects.textSize * capitalHeight + 8 * k};
    panel_look::drawPlate(gpu, tip);
    uiTextCentred(gpu, time, tip, rects.textSize, ink);
}

}  // namespace vh::client
