/*
 * Shows the saved replays ten rows at a time, scrolls them by wheel or scroll bar, and puts the
 * chosen one in visit.choice. The top row's index is in scroll, which is changed through scrollTo.
 * Drawing lays out the track and the thumb, and the mouse handling reads those of the last frame
 * drawn, so a press meets what is on the screen.
 */
#include "ui/menu/replay_page.h"

#include "ui/gfx/shapes.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::menu {

namespace {

constexpr int rowsInView = 10;
constexpr float rowWidth = 620, replayHeight = 44, replayGap = 10, replayStep = replayHeight + replayGap,
                noticeRow = 22;

}  // namespace

ReplayPage::ReplayPage(Visit& shared, std::string failure)
    : Page(shared), replays(scanReplays(shared.settings.replayDir())), notice(std::move(failure)) {}

int ReplayPage::lastScroll() const { return std::max(0, count() - rowsInView); }

// With ten replays or fewer lastScroll is 0, so the list stays put. The clamp also keeps scroll +
// row inside the list in draw.
void ReplayPage::scrollTo(int first) { scroll = std::clamp(first, 0, lastScroll()); }

void ReplayPage::input(const SDL_Event& event) {
    if (isKey(event, SDLK_ESCAPE)) visit.goBack();
    if (event.type == SDL_MOUSEWHEEL) scrollTo(scroll - event.wheel.y);
    if (event.type == SDL_MOUSEMOTION && grab) dragThumb();
    if (event.type == SDL_MOUSEBUTTONUP && event.button.button == SDL_BUTTON_LEFT) grab.reset();
    if (isLeftPress(event)) pressTrack();
}

// A press above or below the thumb moves by a page, and one on the thumb starts a drag. Until a
// draw has laid out a track there is nothing to press.
void ReplayPage::pressTrack() {
    constexpr float slack = 6;
    if (track.empty() || !Rect(track.x - slack, track.y, track.w + 2 * slack, track.h).touches(visit.pointer))
        return;
    if (visit.pointer.y < thumb.y) scrollTo(scroll - rowsInView);
    else if (visit.pointer.y > thumb.bottom()) scrollTo(scroll + rowsInView);
    else grab = visit.pointer.y - thumb.y;
}

void ReplayPage::dragThumb() {
    // Turns the thumb's top into a share of the way it can travel. With 25 replays lastScroll is
    // 15, so halfway gives 7.5 and rounds to 8. Beyond the ends of the track the share leaves the
    // range 0 to 1, and scrollTo clamps the result.
    const float share = (visit.pointer.y - *grab - track.y) / (track.h - thumb.h);
    scrollTo(static_cast<int>(std::lround(share * lastScroll())));
}

void ReplayPage::draw(Pen& pen) {
    // These measures do not depend on the number of replays, so a short list is drawn at the same
    // scale as a long one. The width is 620 for a row plus 34 of padding on each side.
    const float k = pen.scaleFor(688, 730.4F);
    const int rows = std::min(rowsInView, count());
    // An empty list counts as one row. The last row has no gap below it, so ten rows take 530
    // units.
    const float listHeight = (std::max(1, rows) * replayStep - replayGap) * k;
    const float noticeHeight = notice.empty() ? 0 : noticeRow * k;
    const Rect body = pen.panel("LOAD REPLAY", rowWidth * k, listHeight + noticeHeight + replayHeight * k, k);

    if (rows == 0) drawEmpty(pen, body, k);
    for (int row = 0; row < rows; ++row)
        drawRow(pen, {body.x, body.y + row * replayStep * k, body.w, replayHeight * k},
                replays.playable[scroll + row], k);
    if (lastScroll() > 0) {
        track = {body.right() + (panelPad - replayGap) * k / 2, body.y, replayGap * k, listHeight};
        drawScrollBar(pen, k);
    }
    const Rect line(body.x, body.y + listHeight + replayGap * k, body.w, noticeHeight);
    pen.label(uiTextFit(notice, 1.6F * k, body.w, true), line, 1.6F * k, {235, 130, 110, 255});
    drawCounts(pen, {body.x, line.bottom(), body.w - 160 * k, 0}, k);
    drawBackButton(pen, body.right(), line.bottom() + 2 * k, k);
}

void ReplayPage::drawRow(Pen& pen, const Rect& box, const ReplayList::Entry& replay, float scale) {
    // The click keeps a reference to the entry, which stays good because replays is const and
    // lives as long as the page.
    pen.button(box, [this, &replay] {
        visit.sounds.play("BIGBUTTON");
        visit.choice = {.kind = Choice::Kind::Replay, .replayPath = replay.path};
    });
    const float size = 1.9F * scale, inset = 12 * scale, top = box.y + (box.h - capitalHeight * size) / 2;
    const float timeWidth = uiTextWidth(replay.duration, size);
    const float room = box.w - 2 * inset - (replay.duration.empty() ? 0 : timeWidth + 16 * scale);
    uiText(pen.gpu, uiTextFit(replay.name, size, room, true), box.x + inset, top, size, labelColour);
    uiText(pen.gpu, replay.duration, box.right() - inset - timeWidth, top, size, {190, 196, 214, 255});
}

void ReplayPage::drawEmpty(Pen& pen, const Rect& box, float scale) const {
    pen.label(replays.otherVersions > 0 ? "NO REPLAYS THIS VERSION CAN PLAY" : "NO REPLAYS SAVED YET",
              {box.x, box.y, box.w, 28 * scale}, 2.2F * scale, {225, 215, 175, 255});
    pen.label("EVERY GAME YOU PLAY OR WATCH IS SAVED AUTOMATICALLY",
              {box.x, box.y + 28 * scale, box.w, 22 * scale}, 1.5F * scale, faint);
}

void ReplayPage::drawScrollBar(Pen& pen, float scale) {
    // The thumb takes the share of the track that the view takes of the list, 53 of 530 units for
    // 100 replays, but no less than 28. There must be something to scroll, as the next line
    // divides by lastScroll.
    const float height = std::max(rowsInView * track.h / count(), 28 * scale);
    thumb = {track.x, track.y + scroll * (track.h - height) / lastScroll(), track.w, height};
    pen.box(track, well, {70, 78, 96, 255});
    fill(pen.gpu, thumb, grab || thumb.touches(pen.pointer) ? litEdge : panelEdge);
}

void ReplayPage::drawCounts(Pen& pen, const Rect& footer, float scale) const {
    float top = footer.y + 10 * scale;
    if (lastScroll() > 0) {
        // The index counts from 0, so a scroll of 15 in 25 replays reads 16-25 OF 25.
        const std::string range = std::to_string(scroll + 1) + '-' + std::to_string(scroll + rowsInView) +
                                  " OF " + std::to_string(count());
        uiTextShadow(pen.gpu, range, footer.x, footer.y + 8 * scale, 1.8F * scale, faint);
        top = footer.y + 31 * scale;
    }
    if (replays.otherVersions == 0) return;
    const std::string hidden =
        std::to_string(replays.otherVersions) +
        (replays.otherVersions == 1 ? " FROM ANOTHER VERSION NOT SHOWN" : " FROM OTHER VERSIONS NOT SHOWN");
    uiText(pen.gpu, uiTextFit(hidden, 1.5F * scale, footer.w, true), footer.x, top, 1.5F * scale, faint);
}

}  // namespace vh::menu
