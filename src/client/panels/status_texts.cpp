/*
 * Writes the state of the match over the loading screen or the running world. The drawing entry
 * points declare a RenderState and then switch the renderer to overlay units, in which the fixed
 * heights below are measured. In drawStatusTexts the spectator label and the clock share the
 * cursor rects.statusTop, which moves down past what they take at the left edge. Network trouble,
 * notice, pause and result follow in that order, so the result lies on top. resultBanner decides
 * alone whether there is a result to show.
 */
#include "client/panels/status_texts.h"

#include "client/flow/benchmark.h"
#include "client/flow/net_match.h"
#include "client/flow/replay_player.h"
#include "client/view/control.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "client/view/printed.h"
#include "net/session/mp_client.h"
#include "ui/gfx/gpu.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace vh::client {
namespace {

constexpr SDL_Color noticeYellow{255, 230, 120, 255}, victoryGold{255, 220, 90, 255},
    defeatRed{255, 90, 70, 255}, failureRed{255, 140, 120, 255};
// Heights in overlay units. The lag and the pause share paceY, which works because drawNetwork
// leaves the lag out while the match is paused.
constexpr float paceY = 78, noticeY = 120, failureY = 150, waitListY = 200;

void drawGameClock(Gpu& gpu, std::uint32_t tick, float& statusTop) {
    const unsigned seconds = tick / ticksPerSecond;
    // 3725 seconds read 1:02:05. The minutes are taken modulo 60 because the hours already stand
    // in front.
    const std::string text =
        printed("GAME TIME %u:%02u:%02u", seconds / 3600, seconds / 60 % 60, seconds % 60);
    // The clock never stands higher than 32. From a statusTop of 10 it covers 32 to 60 and leaves
    // statusTop at 64, with a gap of 4 for what comes next.
    const float y = std::max(32.0f, statusTop);
    fill(gpu, {0, y, uiTextWidth(text, 2) + 28, 28}, {14, 13, 18, 235});
    uiText(gpu, text, 14, y + 6, 2, {240, 242, 248, 255});
    statusTop = y + 32;
}

// It turns from yellow to red as the lag grows.
void drawLag(Gpu& gpu, std::uint32_t ticksBehind, int width) {
    constexpr float harmlessSeconds = 2, worstSeconds = 10;
    const float seconds = static_cast<float>(ticksBehind) / ticksPerSecond;
    if (seconds <= harmlessSeconds) return;
    // 5 seconds give 0.5, hence green 135 and blue 60. The cap also keeps the colours in range:
    // without it a lag of more than 14 seconds would make green negative, which a Uint8 cannot
    // hold.
    const float bad = std::min(1.0f, seconds / worstSeconds);
    hudBanner(gpu, printed("BEHIND BY %.1fs", static_cast<double>(seconds)), paceY, 1.8f,
              {255, static_cast<Uint8>(210 - 150 * bad), static_cast<Uint8>(90 - 60 * bad), 255}, width);
}

std::vector<std::string> waitLines(const PanelLinks& links, const Moment& m) {
    const auto countdown = [&](std::uint64_t deadlineMs) {
        // Rounds up, so 2500 ms read 3 and the last millisecond still reads 1. The comparison
        // comes first because the unsigned difference would wrap to a huge number after the
        // deadline.
        return "  " + std::to_string(m.nowMs < deadlineMs ? (deadlineMs - m.nowMs + 999) / 1000 : 0);
    };
    // While this player's own connection is being resumed, that one line replaces the list of the
    // others. Needs links.net, and links.session for the list.
    if (const Lifeline& line = links.net->lifeline; line.resuming())
        return {"CONNECTION LOST -- RECONNECTING" + countdown(line.resumeDeadlineMs())};
    std::vector<std::string> lines;
    // A seat number outside the table has no name to look up, so such a wait is passed over.
    for (const net::SeatWait& wait : links.session->game.waits)
        if (wait.seat < seatCount)
            lines.push_back("WAITING FOR " + m.viewer.seats.nameOf(wait.seat) + countdown(wait.deadline));
    return lines;
}

// Returns the place that they take.
Rect drawWaits(const PanelLinks& links, const Moment& m, int width) {
    Gpu& gpu = links.gpu;
    float y = waitListY, widest = 0;
    for (const std::string& line : waitLines(links, m)) {
        // The 28 units kept free are the padding of the box, 14 on either side, so the box of a
        // fitted text still lies within the view.
        const float size = uiTextFitPx(line, 3, static_cast<float>(width) - 28, 1);
        const float textWidth = uiTextWidth(line, size), x = (static_cast<float>(width) - textWidth) / 2;
        const Rect box{x - 14, y, textWidth + 28, uiTextInkDescent(line, size) + size * capitalHeight + 20};
        fill(gpu, box, {0, 0, 0, 190});
        outline(gpu, box, {255, 255, 255, 40});
        uiText(gpu, line, x, y + 10, size, {255, 214, 110, 255});
        y = box.bottom() + 8;
        widest = std::max(widest, box.w);
    }
    // The height includes the gap of 8 under the last box. Without lines both width and height are
    // 0, which tells the caller that nothing holds the match up.
    return {(static_cast<float>(width) - widest) / 2, waitListY, widest, y - waitListY};
}

// A long text shrinks until it fits the view. Returns the place for what follows below.
float drawBanner(Gpu& gpu, const std::string& text, float y, float size, SDL_Color colour, int width) {
    return hudBanner(gpu, text, y, uiTextFitPx(text, size, static_cast<float>(width) - 24, 1), colour, width);
}

float drawWayOut(Gpu& gpu, int width) {
    return drawBanner(gpu, "ESC TO RETURN", failureY + 40, 2, {240, 240, 240, 255}, width);
}

// Returns the place of the failure or of the waits.
Rect drawNetwork(const PanelLinks& links, const Moment& m, int width) {
    // The match has ended for this player, and nobody whom it waited for will come.
    if (const std::string& failure = links.messages.failureText; !failure.empty()) {
        drawBanner(links.gpu, "NETWORK: " + failure, failureY, 2, failureRed, width);
        // drawWayOut draws its line and returns the place below it, so the rectangle reaches from
        // the failure text down past the way out.
        return {0, failureY, static_cast<float>(width), drawWayOut(links.gpu, width) - failureY};
    }
    // Once the match is decided the lag no longer matters to the player, and during a pause its
    // place belongs to PAUSED.
    if (links.driver.matchOutcome() == 0 && !m.viewer.paused)
        drawLag(links.gpu, links.net->ticksBehind(), width);
    return drawWaits(links, m, width);
}

// Returns the band on which it stands.
Rect drawResult(Gpu& gpu, const ResultBanner& result, PixelSize view) {
    // The halving is done in whole units, so a view 601 high has its middle at 300. The band
    // covers 60 units on either side of it.
    const auto width = static_cast<float>(view.w), middle = static_cast<float>(view.h / 2);
    const Rect band{0, middle - 60, width, 120};
    fill(gpu, band, {0, 0, 0, 150});
    uiTextCentred(gpu, result.title, {0, middle - 44, width, 6 * capitalHeight}, 6, result.colour);
    uiTextCentred(gpu, result.subtitle, {0, middle + 22, width, 2 * capitalHeight}, 2, {220, 220, 230, 255});
    return band;
}

std::string spectatorLabel(const PanelLinks& links, const Moment& m) {
    if (!links.benchmark) return "SPECTATING";
    // Stays at 0 if the benchmark is asked after its time has run out. 75 seconds left read 1:15.
    const int left = std::max(0, Benchmark::runSeconds - links.benchmark->elapsedSeconds(m.nowMs));
    return printed("BENCHMARKING  %d:%02d", left / 60, left % 60);
}

// The label stands left of the resource bar. Without room there it takes the next place at the left edge,
// below the score table.
void drawSpectatorLabel(Gpu& gpu, const std::string& text, const Rect& bar, float& statusTop) {
    constexpr float least = 1.6f, margin = 14, gap = 8;
    // The label needs its margin on both sides and the gap before the bar. A bar that begins at
    // 200 leaves 200 - 8 - 28 = 164 for the text.
    const float room = bar.x - gap - 2 * margin;
    // The size follows the height of the bar: 20 gives 2.0, while 50 would give 5 and is held at
    // 3.
    const float usual = std::clamp(bar.h / 10, least, 3.0f);
    // In steps, or the label would breathe with the width of the digits in it.
    const float size = std::max(least, std::floor(uiTextFitPx(text, usual, room, least) * 5) / 5);
    const float width = uiTextWidth(text, size), height = size * capitalHeight;
    ViewPoint at{bar.x - gap - margin - width, bar.y + (bar.h - height) / 2};
    // This happens when the text is too wide for the room even at the least size.
    if (at.x < margin) {
        at = {margin, statusTop + gap};
        // The background begins at the old statusTop and ends one gap below the text, so the new
        // statusTop leaves 4 free beneath it.
        statusTop = at.y + height + gap + 4;
    }
    fill(gpu, {at.x - margin, at.y - gap, width + 2 * margin, height + 2 * gap}, {0, 0, 0, 150});
    uiText(gpu, text, at.x, at.y, size, {235, 175, 110, 255});
}

// From here on all is drawn in units of the overlay. Returns the size of the view in them.
PixelSize useOverlayUnits(Gpu& gpu, const Layout& layout, PixelSize view) {
    const float k = layout.overlayScale;
    // The scale stays set on the renderer after the return, so code that draws in pixels must come
    // before this call.
    SDL_RenderSetScale(gpu.renderer(), k, k);
    const auto units = [k](int pixels) {
        // Rounds up so that the last pixels are covered too: 1001 pixels at a scale of 2 are 501
        // units.
        return static_cast<int>(std::ceil(static_cast<float>(pixels) / k));
    };
    return {units(view.w), units(view.h)};
}

}  // namespace

void drawLoadingTexts(const PanelLinks& links, const Moment& m) {
    const RenderState outside(links.gpu);
    const int width = useOverlayUnits(links.gpu, m.layout, m.layout.window).w;
    const std::string& failure = links.messages.failureText;
    // An empty failure text means that nothing has failed, and links.net must then be set, since
    // the waits are read from it.
    if (failure.empty()) drawWaits(links, m, width);
    else drawBanner(links.gpu, failure, failureY, 2, failureRed, width);
    // The way out is shown after a failure and for as long as the match has not started.
    if (!failure.empty() || !links.net->matchStarted()) drawWayOut(links.gpu, width);
}

std::optional<ResultBanner> resultBanner(const PanelLinks& links, const Moment& m) {
    const int outcome = links.driver.matchOutcome();
    const bool watchEnded = links.net && links.net->watchEnded();
    // A replay can be wound back from its end, so only what it shows now counts.
    if (links.replay ? !links.replay->replayResult() : outcome == 0 && !watchEnded) return std::nullopt;

    // In a network match the results follow for a player at once, but for a spectator only when
    // the watching has ended.
    const bool resultsFollow = links.net && (watchEnded || !m.viewer.spectator);
    // The subtitle is a bare pointer. Both choices are string literals, so it stays valid however
    // long the banner is kept.
    ResultBanner banner{.title = {},
                        .colour = victoryGold,
                        .subtitle = resultsFollow ? "RESULTS IN 3 SECONDS" : "PRESS ESC FOR MENU"};
    // One who only watches has neither won nor lost, so the banner names the team. Teams count
    // from 0 inside and from 1 on the screen: winningTeam 0 reads TEAM 1 WINS, and a negative one
    // reads GAME OVER.
    if (m.viewer.spectator || m.viewer.replaying) {
        banner.title =
            m.frame.winningTeam >= 0 ? printed("TEAM %d WINS", m.frame.winningTeam + 1) : "GAME OVER";
    } else {
        banner.title = outcome > 0 ? "VICTORY" : "DEFEAT";
        if (outcome < 0) banner.colour = defeatRed;
    }
    return banner;
}

Rect drawStatusTexts(const PanelLinks& links, const Moment& m) {
    Gpu& gpu = links.gpu;
    const RenderState outside(gpu);
    const SDL_Rect port{m.layout.viewX0, 0, m.layout.view.w, m.layout.view.h};
    // From here on positions count from the corner of the view. That is why the resource bar, laid
    // out in window pixels, is moved by port.x below.
    SDL_RenderSetViewport(gpu.renderer(), &port);

    HudRects& rects = links.control.hudRects;
    Rect resourceBar = m.layout.resourceBar.rect;
    resourceBar.x -= static_cast<float>(port.x);
    resourceBar.y = rects.replayBar.bottom();
    // The label is drawn before the switch to overlay units, since its place comes from the bar in
    // pixels. It also comes before the clock, because it may push statusTop down.
    if ((m.viewer.spectator || m.viewer.fallen) && !(links.benchmark && links.benchmark->done()))
        drawSpectatorLabel(gpu, spectatorLabel(links, m), resourceBar, rects.statusTop);

    const float k = m.layout.overlayScale;
    const PixelSize view = useOverlayUnits(gpu, m.layout, {port.w, port.h});
    if (m.frame.showGameTime) {
        // statusTop is kept in pixels, while the clock works in units. At k = 2 a statusTop of 40
        // goes in as 20, the clock stands at 32 and returns 64, and 128 is stored.
        float top = rects.statusTop / k;
        drawGameClock(gpu, m.frame.tick, top);
        rects.statusTop = top * k;
    }
    Rect mustBeRead;
    if (links.net) mustBeRead = drawNetwork(links, m, view.w);
    // The notice moves below a tall resource bar: one that ends at pixel 300 gives 300 / 2 + 8 =
    // 158 at k = 2, which is more than noticeY.
    if (links.messages.noticeSeconds > 0)
        drawBanner(gpu, links.messages.notice, std::max(noticeY, resourceBar.bottom() / k + 8), 2.5f,
                   noticeYellow, view.w);
    if (m.viewer.paused && !m.viewer.replaying) hudBanner(gpu, "PAUSED", paceY, 3.5f, noticeYellow, view.w);
    // A result replaces the place of the network texts, so the caller learns of the band alone.
    if (const std::optional<ResultBanner> result = resultBanner(links, m))
        mustBeRead = drawResult(gpu, *result, view);
    if (mustBeRead.empty()) return {};
    // Turns units of the view back into window pixels: x = 10 at k = 2 in a view that begins at
    // 300 becomes 320. The view begins at the top of the window, so y needs no offset.
    return {static_cast<float>(port.x) + mustBeRead.x * k, mustBeRead.y * k, mustBeRead.w * k,
            mustBeRead.h * k};
}

void drawLeaveWarning(const PanelLinks& links, const Moment& m) {
    // A failure text takes precedence over the warning. links.net must be set here.
    if (!links.net->leaveWarned || !links.messages.failureText.empty()) return;
    const RenderState outside(links.gpu);
    const int width = useOverlayUnits(links.gpu, m.layout, m.layout.window).w;
    drawBanner(links.gpu, leavingCloses(links.net->guests()) + " ESC AGAIN TO LEAVE", noticeY, 2,
               noticeYellow, width);
}

}  // namespace vh::client
