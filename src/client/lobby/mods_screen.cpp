/*
 * Draws two lists of packs, each with a filter and a scroll position, above the status and doubts
 * about the choice. The packs are fetched from the lobby state in each frame; a Column keeps just
 * the filter and the scroll position between frames. Clicks, typing and wheel turns run later,
 * through callbacks left with the pen, and show in the next frame.
 */
#include "client/lobby/mods_screen.h"

#include "client/room/lobby_state.h"

namespace vh::client {

namespace {

// Two columns and three margins, one of them between the columns, fill the width of the canvas.
constexpr float margin = 16, columnWidth = (canvasWidth - 3 * margin) / 2, packPitch = 22, thumbWidth = 10;

}  // namespace

void ModsScreen::draw() {
    drawColumn(cosmetic, margin);
    drawColumn(game, 2 * margin + columnWidth);
    constexpr float noteY = 488, noteStep = 13, noteWidth = 790, lastNoteY = noteY + 3 * noteStep;
    pen.shortened(state.mods.status(), margin, noteY, noteWidth, 1.3F, transfer);
    float y = noteY;
    // Each doubt moves down a step before it is drawn, so they land at 501, 514 and 527; at 527
    // the limit is reached and further ones are left out. The width of 790 ends left of the DONE
    // button.
    for (const std::string& doubt : state.mods.doubts())
        if (y < lastNoteY) pen.fitted(doubt, margin, y += noteStep, noteWidth, 1.3F, 0.9F, redTone);
    pen.ui.button({824, 500, 120, 30}, "DONE", true, [this] { state.modsScreenOpen = false; });
}

void ModsScreen::drawColumn(Column& column, float x) {
    const ModColumn packs = state.mods.column(column.kind);
    pen.text(std::string(column.word) + " MODS", x, 60, 1.8F, plain);
    pen.rightAligned(std::to_string(packs.countOn()) + " / " + std::to_string(hpi::mostModPacks) + " ON",
                     x + columnWidth, 64, 1.4F, {160, 170, 185, 255});
    pen.lineBox({x, 84, columnWidth, 22}, column.field, column.filter, 1.5F, "FILTER");
    // A changed filter makes another list, so it starts at the top again. The callback may hold
    // the column by reference because the columns are members of the screen.
    pen.typesInto(column.field, column.filter, {}, [&column](TextEdit edit) {
        if (edit == TextEdit::Changed) column.scroll = 0;
    });
    drawList(column, packs, {x, 112, columnWidth, 370});
}

void ModsScreen::drawList(Column& column, const ModColumn& packs, const Rect& area) {
    pen.box(area, well, wellEdge);
    const std::vector<ModColumn::Row> rows = packs.rows(column.filter);
    if (!packs.note.empty() || rows.empty()) {
        // Asking again with an empty filter tells a column without packs from one whose filter
        // matches none. A note from the column goes before both.
        const std::string nothing = packs.rows("").empty() ? std::string("NO PACKS IN MODS/") + column.word
                                                           : "NO PACK MATCHES THE FILTER";
        pen.shortened(packs.note.empty() ? nothing : packs.note, area.x + 8, area.y + 8, area.w - 16, 1.4F,
                      faint);
        return;
    }

    // A height of 370 holds 16 whole rows of 22. The wheel callback moves the position without
    // limits, so it is clamped here before it serves as an index, which also covers a list that
    // has become shorter.
    const ListWindow list{static_cast<int>(rows.size()), static_cast<int>((area.h - 4) / packPitch)};
    column.scroll = list.clamp(column.scroll);
    pen.scrolls(area, [&column](int notches) { column.scroll -= notches; });
    // The thumb divides by the number of hidden rows, so it may only be asked for when the list
    // overflows.
    if (list.overflows())
        fill(pen.gpu,
             list.thumb({area.right() - thumbWidth - 1, area.y, thumbWidth, area.h}, column.scroll, 20),
             controlEdge);
    const float width = area.w - 4 - (list.overflows() ? thumbWidth : 0);
    for (int i = 0; i < std::min(list.visible, list.rows); ++i) {
        const ModColumn::Row& pack = rows[column.scroll + i];
        std::function<void()> toggle;
        // Captures the kind and the name rather than the row, since the rows are gone when the
        // click comes. An empty function marks a row that can't be changed.
        if (packs.changeable && !pack.always)
            toggle = [this, kind = column.kind, name = pack.name] { state.mods.toggle(kind, name); };
        drawRow({area.x + 2, area.y + 2 + packPitch * i, width, packPitch - 2}, pack, std::move(toggle));
    }
}

void ModsScreen::drawRow(const Rect& row, const ModColumn::Row& pack, std::function<void()> toggle) {
    // Has to be read before the function is moved into the button. Rows without one get no button
    // and duller colours.
    const bool changeable = toggle != nullptr;
    if (changeable) pen.ui.button(row, "", true, std::move(toggle), {.fill = {40, 44, 58, 255}});
    const Rect check(row.x + 8, row.y + 5, 11, 11);
    const SDL_Color mark = changeable ? SDL_Color{190, 205, 220, 255} : SDL_Color{120, 128, 140, 255};
    outline(pen.gpu, check, mark);
    if (pack.on) fill(pen.gpu, check.inset(3), mark);
    pen.shortened(pack.name, row.x + 28, row.y + 5, row.w - 120, 1.5F,
                  changeable ? bright : SDL_Color{170, 200, 170, 255});
    if (pack.always) pen.rightAligned("ALWAYS ON", row.right() - 8, row.y + 6, 1.2F, {150, 185, 150, 255});
}

}  // namespace vh::client
