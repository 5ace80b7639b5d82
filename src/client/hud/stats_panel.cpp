#include "client/hud/stats_panel.h"

#include "client/hud/paint.h"
#include "client/view/messages.h"
#include "client/view/printed.h"
#include "ui/gfx/gpu.h"
#include "ui/gfx/render_driver.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr const char* notMeasured = "-";
constexpr std::uint64_t loadEveryMs = 1000;

struct Row {
    const char* label;
    std::string value;
    SDL_Color colour = hud_colour::text;
};

std::string clockText(std::uint64_t time) {
    const auto seconds = static_cast<int>(time % 60), minutes = static_cast<int>(time / 60 % 60);
    const auto hours = static_cast<int>(time / 3600);
    return hours > 0 ? printed("%d:%02d:%02d", hours, minutes, seconds)
                     : printed("%d:%02d", minutes, seconds);
}

std::string percentText(std::optional<double> percent) {
    return percent ? printed("%.0f%%", *percent) : notMeasured;
}

Row speedRow(const Moment& m, const NetStatus& status) {
    constexpr float standstill = 0.005F;  // While the match waits for somebody, the mean only nears 0.
    const float speed = status.measuredSpeed;
    if (speed < standstill || m.viewer.paused) return {"SPEED", notMeasured};
    const float asked = m.viewer.replaying ? m.viewer.speedMult()
                                           : static_cast<float>(m.viewer.sessionSpeed.value_or(0)) / 10;
    return {"SPEED", printed("%.2fX", speed), speed < 0.9f * asked ? hud_colour::bad : hud_colour::text};
}

}  // namespace

std::string StatsPanel::unitsText(const Moment& m) const {
    const int player = hudPlayer(links.control, m.frame, m.viewer);
    int count = 0;
    for (int seat = 0; seat < seatCount; ++seat)
        if (player < 0 || seat == player) count += m.frame.player(seat).unitCount;
    return player >= 0 && m.facts.unitLimit > 0 ? printed("%d / %d", count, m.facts.unitLimit)
                                                : printed("%d", count);
}

void StatsPanel::draw(const Moment& m, float ordersBottom) {
    const NetStatus& status = links.messages.status;
    if (m.nowMs - load.readAtMs >= loadEveryMs) load.read(m.nowMs, status.benchServerPid);
    const Row rows[] = {
        {"GAME TIME", clockText(m.frame.tick / ticksPerSecond)},
        {"REAL TIME", status.statsClockStartMs != 0 ? clockText((m.nowMs - status.statsClockStartMs) / 1000)
                                                    : notMeasured},
        speedRow(m, status),
        {"UNITS", unitsText(m)},
        {"FPS", status.smoothedFps > 0 ? printed("%.0f", status.smoothedFps) : notMeasured},
        {"CPU", percentText(load.client.cpuPercent)},
        {"SERVER CPU", percentText(load.server.cpuPercent)},
        {"GPU", percentText(gpuLoad.poll(m.nowMs).utilization)},
        {"RENDERER", renderdriver::shortLabel(links.gpu.driverName())},
        {"CCD", "GAME " + status.ccdGameShown +
                    (status.ccdServerShown.empty() ? "" : "  SERVER " + status.ccdServerShown)}};
    const int count = std::min(static_cast<int>(std::size(rows)) - status.ccdGameShown.empty(),
                               m.layout.statsRowsThatFit(ordersBottom));
    if (count == 0) return;

    const Paint paint(links, m.layout.stats(count));
    paint.fill(paint.rect, hud_colour::well);
    for (int i = 0; i < count; ++i) {
        const float y = 8 + 14 * static_cast<float>(i);
        paint.text(rows[i].label, 6, y, hud_text::small, hud_colour::dim);
        paint.textEndingAt(rows[i].value, 184, y, hud_text::small, rows[i].colour);
    }
}

}  // namespace vh::client
