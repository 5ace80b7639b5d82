#include "client/lobby/picker_screen.h"

#include "client/lobby/generator_controls.h"
#include "client/lobby/scenario_choice.h"
#include "client/room/lobby_state.h"

#include <utility>

namespace vh::client {

namespace {

constexpr Rect panel(260, 44, 680, 480);
constexpr Rect listBox(panel.x + 12, panel.y + 44, 420, 366);
constexpr Rect rowsArea(listBox.x, listBox.y + 26, listBox.w, listBox.h - 26);
constexpr float rowHeight = 24, barWidth = 12, barStrip = 16;

// Versions of one map differ only in the digits at the end of their names, so those must stay in sight.
std::string rowLabel(const std::string& title, float size, float width) {
    constexpr std::size_t digits = 16, kept = 8;
    if (uiTextWidth(title, size) <= width) return title;
    const bool hasDigest =
        title.size() > digits + 1 && title[title.size() - digits - 1] == '-' &&
        title.find_first_not_of("0123456789abcdef", title.size() - digits) == std::string::npos;
    if (!hasDigest) return uiTextFit(title, size, width, false);
    const std::string tail = "~" + title.substr(title.size() - kept);
    return uiTextFit(title, size, width - uiTextWidth(tail, size), false) + tail;
}

}  // namespace

void PickerScreen::draw() {
    pen.cover();
    pen.box(panel, {28, 30, 40, 255}, wellEdge);
    if (!readMaps()) return;

    drawTab(MapPicker::Tab::Existing, "EXISTING MAP", panel.x + 12);
    drawTab(MapPicker::Tab::Random, "RANDOM MAP", panel.x + 168);
    if (state.picker.tab() == MapPicker::Tab::Random) {
        drawGeneratorControls(pen, state.picker.recipe, state.links.data.vfs, {panel.x + 12, panel.y + 44});
        drawPreview({panel.x + 332, panel.y + 44, 336, 336});
    } else {
        drawList();
        drawPreview({panel.x + 448, panel.y + 44, 220, 220});
    }
    drawFooter();
}

void PickerScreen::drawTab(MapPicker::Tab tab, const char* label, float x) {
    pen.ui.button({x, panel.y + 10, 150, 24}, label, true, [this, tab] { state.picker.showTab(tab); },
                  {.fill = state.picker.tab() == tab ? chosenTab : otherTab, .textScale = 1.6F});
}

void PickerScreen::drawList() {
    MapPicker& picker = state.picker;
    pen.lineBox({listBox.x + 276, listBox.y, listBox.w - 276, 20}, Field::MapFilter, picker.filter, 1.5F,
                "FILTER");
    pen.typesInto(Field::MapFilter, picker.filter, {}, [&picker](TextEdit edit) {
        if (edit == TextEdit::Changed) picker.scroll = 0;
    });
    drawHeader(MapSort::Name, "NAME");
    drawHeader(MapSort::Players, "PLAYERS");
    drawHeader(MapSort::Size, "SIZE");
    drawRows();
}

// The scan holds the frame up, so one frame first says what is going on. Returns whether the list is there.
bool PickerScreen::readMaps() {
    if (state.maps.ready) return true;
    if (!std::exchange(readingShown, true)) {
        uiTextCentred(pen.gpu, "READING MAPS...", panel, 2, plain);
        return false;
    }
    readingShown = false;
    state.buildMapList();
    state.picker.open();
    return true;
}

void PickerScreen::drawHeader(MapSort key, const char* label) {
    const Rect area(listBox.x + 92.0F * static_cast<int>(key), listBox.y, 86, 20);
    const bool sorts = state.maps.sortKey() == key;
    const SDL_Color colour = sorts ? SDL_Color{215, 230, 245, 255} : SDL_Color{170, 178, 195, 255};
    pen.box(area, sorts ? chosenTab : otherTab, controlEdge);
    pen.fitted(label, area.x + 6, area.y + 5, 66, 1.5F, 1.1F, colour);
    pen.ui.hots.addStep(area, [this, key](int) { state.picker.sortBy(key); });
    if (!sorts) return;
    const float x = area.x + 77, y = area.y + 10, rise = 3.0F * state.maps.sortDirection();
    const std::array<SDL_Vertex, 3> arrow{
        {{{x, y - rise}, colour, {}}, {{x - 4, y + rise}, colour, {}}, {{x + 4, y + rise}, colour, {}}}};
    drawTriangles(pen.gpu, arrow);
}

void PickerScreen::drawRows() {
    MapPicker& picker = state.picker;
    const std::vector<const MapInfo*> shown = state.maps.shownRows(picker.filter);
    const ListWindow list{static_cast<int>(shown.size()), static_cast<int>(rowsArea.h / rowHeight)};
    picker.scroll = list.clamp(picker.scroll);
    fill(pen.gpu, rowsArea, well);
    for (int i = 0; i < std::min(list.visible, list.rows); ++i)
        drawRow(*shown[picker.scroll + i],
                {rowsArea.x + 2, rowsArea.y + rowHeight * i, rowsArea.w - barStrip, rowHeight});
    if (shown.empty()) pen.text("NO MAP MATCHES THE FILTER", rowsArea.x + 8, rowsArea.y + 8, 1.4F, faint);
    pen.scrolls(rowsArea, [&picker](int notches) { picker.scroll -= notches; });
    if (list.overflows()) drawScrollBar(list);
    outline(pen.gpu, rowsArea, wellEdge);
}

void PickerScreen::drawRow(const MapInfo& map, const Rect& row) {
    const bool chosen = sameMapId(map.name, state.picker.chosen().name), fits = state.picker.fits(map);
    if (chosen) fill(pen.gpu, row, {44, 78, 44, 255});
    else if (pen.ui.hot(row)) fill(pen.gpu, row, {40, 46, 62, 255});
    const SDL_Color main = !fits ? dim : chosen ? SDL_Color{200, 240, 200, 255} : bright;
    const SDL_Color second = !fits    ? dim
                             : chosen ? SDL_Color{170, 210, 170, 255}
                                      : SDL_Color{150, 160, 178, 255};
    pen.text(rowLabel(map.title, 2, listBox.w - 136), row.x + 6, row.y + 5, 2, main);

    const std::string size = map.sizeW > 0 ? std::to_string(map.sizeW) + "x" + std::to_string(map.sizeH) : "";
    const float right = row.right() - 6, y = row.y + 6.5F, sizeColumn = uiTextWidth(" 00x00", 1.5F);
    pen.rightAligned(size, right, y, 1.5F, second);
    const std::string players = map.players > 0 ? std::to_string(map.players) + "P" : "-";
    const float playersRight = right - std::max(sizeColumn, uiTextWidth(" " + size, 1.5F));
    pen.rightAligned(players, playersRight, y, 1.5F, fits ? second : redTone);
    if (map.scenario.isPlayed(false) || canChooseScenario(map.scenario, state.mods))
        pen.text("S", playersRight - uiTextWidth(players, 1.5F) - 14, y, 1.5F, {230, 200, 120, 255});
    pen.ui.hots.addClick(row, [this, map] { state.picker.choose(map); });
}

void PickerScreen::drawScrollBar(ListWindow list) {
    const Rect track(rowsArea.right() - barWidth, rowsArea.y, barWidth, rowsArea.h);
    const Rect thumb = list.thumb(track, state.picker.scroll, 24);
    fill(pen.gpu, track, {30, 32, 42, 255});
    fill(pen.gpu, thumb, pen.isDragging() ? SDL_Color{130, 150, 190, 255} : controlEdge);
    pen.drags({thumb, [this, list](CanvasPoint at) {
                   const float middleRow = (at.y - rowsArea.y) / rowsArea.h * list.rows;
                   state.picker.scroll =
                       list.clamp(static_cast<int>(std::lround(middleRow - list.visible / 2.0F)));
               }});
}

void PickerScreen::drawPreview(const Rect& area) {
    preview.showPick(state.picker.chosen().name, state.picker.chosen().path);
    preview.draw(area, {}, [this] { bigMap.open(BigMap::Markers::Plain); });
    pen.shortened(preview.caption(), area.x, area.bottom() + 8, area.w, 1.6F, {160, 165, 180, 255});
    if (state.picker.tab() == MapPicker::Tab::Existing && !state.picker.chosen().path.empty())
        drawScenarioChoice(pen, state, {area.x, area.bottom() + 26, area.w, 24});
}

void PickerScreen::drawFooter() {
    constexpr float y = panel.y + 440, between = 392;
    MapPicker& picker = state.picker;
    const PickStatus status = picker.status();
    pen.ui.button({panel.x + 12, y, 120, 28}, "CANCEL", true, [&picker] { picker.close(); });
    pen.ui.button({panel.x + 548, y, 120, 28}, "PICK", status.canPick, [&picker] { picker.pick(); },
                  {.fill = goFill});

    using Tone = PickStatus::Tone;
    const float size = uiTextFitPx(status.text, 1.3F, between, 1);
    uiTextCentred(pen.gpu, uiTextFit(status.text, size, between, true), {panel.x + 144, y, between, 28}, size,
                  status.tone == Tone::Refusal   ? redTone
                  : status.tone == Tone::Warning ? amber
                                                 : faint);
}

bool PickerScreen::input(const SDL_Event& event, CanvasPoint at) {
    if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_ESCAPE && pen.hasFocus(Field::None)) {
        state.picker.close();
        return true;
    }
    const bool doubleClick = event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_LEFT &&
                             event.button.clicks >= 2;
    const bool onRows = state.picker.tab() == MapPicker::Tab::Existing && rowsArea.touches(at) &&
                        at.x <= rowsArea.right() - barStrip;
    // SDL's double click may begin on the row above, which is nearer than its radius.
    const std::string before = state.picker.chosen().name;
    if (!doubleClick || !onRows || !pen.ui.hots.clickThrough(at.x, at.y)) return false;
    if (state.picker.chosen().name == before) state.picker.pick();
    return true;
}

}  // namespace vh::client
