/*
 * Draws the rows of an options page and the help text of a row. It relies on `layOut` having set
 * each row's rectangle and box width, and reads values, choices and notes through the row's
 * callbacks at every draw, so nothing is cached here. `drawRow` picks the drawing by kind; the
 * kinds with a box or button share one label call. Disabled rows get dim colours and, where they
 * are toggles or choices, lose their note.
 */
#include "ui/options/row_drawing.h"

#include "ui/gfx/shapes.h"
#include "ui/options/row_layout.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::options {
namespace {

using namespace look;
using Kind = Control::Kind;

struct SliderColours {
    SDL_Color track, knob, value;
};
// Indexed by what a row's `band` returns, which must therefore be 0 to 3. The first entry also
// serves sliders without bands.
constexpr SliderColours bands[] = {{{80, 140, 225, 255}, {205, 215, 240, 255}, {150, 195, 235, 255}},
                                   {{70, 180, 110, 255}, {195, 235, 205, 255}, {140, 220, 165, 255}},
                                   {{225, 185, 60, 255}, {245, 228, 160, 255}, {240, 210, 120, 255}},
                                   {{215, 75, 65, 255}, {245, 150, 140, 255}, errorColour}};
constexpr SliderColours dimSlider{dimEdge, {95, 100, 115, 255}, {90, 100, 115, 255}};

SDL_Color labelColour(const Control& row) { return row.isEnabled() ? rowLabel : dimLabel; }

// A note ends at `right`. It is left out where it would run into the text that ends at `taken`.
void drawNote(Gpu& gpu, const std::string& note, const Rect& line, float taken, float right,
              SDL_Color colour) {
    const float x = right - uiTextWidth(note, noteSize);
    // Asks for at least 8 units between the texts.
    if (x >= taken + 8) textInLine(gpu, note, x, line, noteSize, colour);
}

// Splits the track into runs of whole steps that share a band, the band of a step being the one at
// its upper end. With lo 0, hi 4 and a band that changes above 2, the first run covers steps 0 to
// 2 and the second 2 to 4, half the track each.
void drawBands(Gpu& gpu, const Control& row, const Rect& track, float knobX) {
    // At least one step, so that a range below one unit does not divide by zero.
    const int steps = std::max(rounded(row.hi - row.lo), 1);
    for (int first = 0, end = 1; first < steps; first = end++) {
        const int band = row.band(row.lo + end);
        while (end < steps && row.band(row.lo + end + 1) == band) ++end;
        const SDL_Color full = bands[band].track;
        Rect part(track.x + track.w * first / steps, track.y, track.w * (end - first) / steps, track.h);
        // The dim shade for the whole run, mixed from the full colour: 80, 140, 225 becomes 58,
        // 81, 119.
        fill(gpu, part, {Uint8(full.r / 3 + 32), Uint8((full.g + 104) / 3), Uint8(full.b / 3 + 44), 255});
        // Cuts the run at the knob, so the full colour covers only what lies to its left. For a
        // run beyond the knob the width drops to zero or below.
        part.w = std::min(part.w, knobX - part.x);
        if (!part.empty()) fill(gpu, part, full);
    }
}

void drawSlider(Gpu& gpu, const Control& row) {
    const Rect &area = row.rect, track(area.x, area.y + 22, area.w, 7);
    // The share of the track left of the knob: 25 in a range of 0 to 100 fills a quarter. The
    // clamp keeps the knob on the track for a value out of range, while the text still shows the
    // value as it is.
    const float value = row.get(),
                filled = track.w * std::clamp((value - row.lo) / (row.hi - row.lo), 0.0F, 1.0F);
    const bool banded = row.band && row.isEnabled();
    // A disabled slider is grey whatever its value, and its `band` is not asked.
    const SliderColours& colours = row.isEnabled() ? bands[banded ? row.band(value) : 0] : dimSlider;
    const std::string text = row.format(value);
    uiText(gpu, row.label, area.x, area.y + 2, labelSize, labelColour(row));
    uiText(gpu, text, area.right() - uiTextWidth(text, labelSize), area.y + 2, labelSize, colours.value);
    fill(gpu, track, {48, 52, 66, 255});
    if (banded) drawBands(gpu, row, track, track.x + filled);
    else if (filled > 0) fill(gpu, {track.x, track.y, filled, track.h}, colours.track);
    // Centred on the end of the filled part, and 4 units beyond the track above and below: 4 + 7 +
    // 4 = 15.
    fill(gpu, {track.x + filled - 4, track.y - 4, 8, 15}, colours.knob);
}

void drawToggle(Gpu& gpu, const Control& row) {
    constexpr BoxColours lit{{60, 120, 90, 255}, boxEdge, {210, 240, 215, 255}};
    constexpr BoxColours unlit{{44, 48, 58, 255}, boxEdge, {170, 175, 185, 255}};
    const Rect box(row.rect.right() - 78, row.rect.y + 7, 78, 20);
    const bool on = row.get() > 0.5F;
    drawButton(gpu, box, on ? "ON" : "OFF", labelSize, !row.isEnabled() ? disabled : on ? lit : unlit);
    if (!row.isEnabled()) return;
    const std::string note = row.noteText();
    // The note has the room between the end of the label and 10 units before the button. Its first
    // word decides the colour, so a note that reports a failure has to begin with UNAVAILABLE.
    drawNote(gpu, note, box, row.rect.x + uiTextWidth(row.label, labelSize), box.x - 10,
             note.starts_with("UNAVAILABLE") ? warning : SDL_Color{150, 160, 175, 255});
}

// The row's note is the text on the button, which grows with it but is never narrower than 96.
void drawActionButton(Gpu& gpu, const Control& row) {
    const std::string text = row.note ? row.note() : "OPEN >";
    drawButton(gpu, row.boxOf(std::max(uiTextWidth(text, labelSize) + 20, 96.0F)), text, labelSize,
               row.isEnabled() ? field : disabled);
}

// A triangle centred on the point and pointing down, as y grows downwards.
void drawArrow(Gpu& gpu, float x, float y, SDL_Color colour) {
    const SDL_Vertex corners[] = {
        {{x - 4.5F, y - 2.5F}, colour, {}}, {{x + 4.5F, y - 2.5F}, colour, {}}, {{x, y + 2.5F}, colour, {}}};
    drawTriangles(gpu, corners);
}

void drawChoice(Gpu& gpu, const Control& row) {
    const Rect box = row.box();
    const BoxColours& colours = row.isEnabled() ? field : disabled;
    // The value is an index into the choices, and `at` throws for one outside them. The 30 units
    // kept free are 6 before the text and 24 for the arrow.
    const std::string entry = uiTextFit(row.choices().at(rounded(row.get())), valueSize, box.w - 30, true);
    drawBox(gpu, box, colours);
    textInLine(gpu, entry, box.x + 6, box, valueSize, colours.text);
    drawArrow(gpu, box.right() - 13, box.y + box.h / 2,
              row.isEnabled() ? SDL_Color{170, 180, 210, 255} : dimLabel);
    // The note is measured against the shortened entry, and ends left of the arrow.
    if (row.isEnabled())
        drawNote(gpu, row.noteText(), box, box.x + 6 + uiTextWidth(entry, valueSize), box.right() - 26,
                 warning);
}

SDL_Color levelColour(float level) {
    if (level > 0.9F) return {225, 120, 80, 255};
    return level > 0.6F ? SDL_Color{225, 195, 90, 255} : SDL_Color{90, 190, 120, 255};
}

void drawMeter(Gpu& gpu, const Control& row) {
    const Rect bar(row.box().x, row.rect.y + 11, row.boxWidth, 12), inside = bar.inset(1);
    if (!row.isEnabled()) return drawBox(gpu, bar, {{30, 33, 42, 255}, dimEdge});
    drawBox(gpu, bar, {{40, 44, 58, 255}, boxEdge});
    // A level above 1 fills the bar and no more. One that would be thinner than a unit is left
    // out: in an inside of 200, anything below 0.005.
    if (const float level = std::min(row.get(), 1.0F); level * inside.w >= 1)
        fill(gpu, {inside.x, inside.y, inside.w * level, inside.h}, levelColour(level));
    // A row without a marker, or with a negative one, gets no tick.
    if (const float mark = row.marker ? row.marker() : -1; mark >= 0)
        fill(gpu, {bar.x + bar.w * std::min(mark, 1.0F) - 1, bar.y - 3, 2, 18}, {235, 240, 250, 255});
}

void drawInfo(Gpu& gpu, const Control& row) {
    // Breaks the text with the same call and width that gave the row its height in `layOut`, so
    // the lines fit the row.
    for (float y = row.rect.y + 4; const std::string& line : infoLines(row, row.rect.w)) {
        uiText(gpu, line, row.rect.x, y, noteSize, quiet);
        y += textLineStep;
    }
}

}  // namespace

void drawRow(Gpu& gpu, const Control& row) {
    // These three kinds return early because they draw their own text; the label below would be a
    // second one.
    if (row.kind == Kind::Heading) return drawHeading(gpu, row.rect, row.label);
    if (row.kind == Kind::Slider) return drawSlider(gpu, row);
    if (row.kind == Kind::Info) return drawInfo(gpu, row);
    textInLine(gpu, row.label, row.rect.x, row.box(), labelSize, labelColour(row));
    if (row.kind == Kind::Toggle) drawToggle(gpu, row);
    if (row.kind == Kind::Button) drawActionButton(gpu, row);
    if (row.kind == Kind::Choice) drawChoice(gpu, row);
    if (row.kind == Kind::Meter) drawMeter(gpu, row);
}

void drawHelp(Gpu& gpu, const Control& row, const ListPanel& panel) {
    constexpr float size = 1.4F, padding = 6, gap = 2;
    std::vector<std::pair<std::string, SDL_Color>> pieces;
    for (const std::string& line : row.help())
        for (std::string& piece : wrapIndented(line, size, row.rect.w - 2 * padding))
            pieces.emplace_back(std::move(piece),
                                line.starts_with("> ") ? titleColour : SDL_Color{185, 192, 210, 255});
    if (pieces.empty()) return;
    // The last piece counts with the height of its capitals instead of a full step: three pieces
    // take 2 * 14, one capital height and the padding twice.
    const float height = (pieces.size() - 1) * textLineStep + capitalHeight * size + 2 * padding;
    Rect box(row.rect.x, row.rect.bottom() + gap, row.rect.w, height);
    // Flips to above the row when the box would reach past the end of the list.
    if (box.bottom() > panel.list.bottom()) box.y = row.rect.y - gap - height;
    drawBox(gpu, box, {{14, 16, 24, 250}, {150, 160, 195, 255}});
    for (float y = box.y + padding; const auto& [text, colour] : pieces) {
        uiText(gpu, text, box.x + padding, y, size, colour);
        y += textLineStep;
    }
}

}  // namespace vh::options
