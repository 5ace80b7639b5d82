/*
 * Gives the rows of a page their places and breaks their long texts. `layOut` first stacks the
 * rows from 0 to learn the height of the content, then places the panel, and only then moves the
 * rows into it. The text helpers are shared with the drawing, so measured and drawn lines agree.
 */
#include "ui/options/row_layout.h"

#include "ui/text/text.h"

#include <algorithm>

namespace vh::options {
namespace {

using Kind = Control::Kind;

constexpr float rowHeight = 36, folderHeight = 74, gap = 6;
constexpr float afterLabel = 18, narrowestLabel = 150, narrowestBox = 220, widestBox = 560;

float heightOf(const Control& row, float width) {
    if (row.kind == Kind::Heading) return headingHeight;
    // Three broken lines take 3 * 14 + 6 = 48.
    if (row.kind == Kind::Info) return textLineStep * infoLines(row, width).size() + gap;
    return row.kind == Kind::DataFolder ? folderHeight : rowHeight;
}

bool hasBox(Kind kind) {
    return kind == Kind::Choice || kind == Kind::Meter || kind == Kind::PlayerName ||
           kind == Kind::DataFolder;
}

// The boxes of a page begin in one column, behind the widest of their labels.
void alignBoxes(std::vector<Control>& rows, float width) {
    // Music tracks have a column of their own, without a least width, so their labels do not push
    // the other boxes.
    float boxLabel = narrowestLabel, musicLabel = 0;
    for (const Control& row : rows) {
        if (!hasBox(row.kind) && row.kind != Kind::MusicTrack) continue;
        float& widest = hasBox(row.kind) ? boxLabel : musicLabel;
        widest = std::max(widest, uiTextWidth(row.label, look::labelSize) + afterLabel);
    }
    // With a row of 620 and a widest label of 180, the boxes begin at 198 and are 422 wide. The
    // clamp can make a box wider than the room left in a very narrow row.
    for (Control& row : rows)
        row.boxWidth =
            hasBox(row.kind) ? std::clamp(width - boxLabel, narrowestBox, widestBox) : width - musicLabel;
}

}  // namespace

void layOut(std::vector<Control>& rows, OptionsPage page, PixelSize window, ListPanel& panel) {
    const look::Space space = look::Space::of(window);
    const float width =
        page == OptionsPage::Audio ? std::min(0.92F * space.w, 1000.0F) : std::min(0.72F * space.w, 660.0F);
    const float rowWidth = width - 2 * ListPanel::margin;
    float bottom = 0;
    // Adds space only where a slider comes straight after a heading. Starting with Info keeps the
    // first row at 0.
    for (Kind before = Kind::Info; Control & row : rows) {
        if (std::exchange(before, row.kind) == Kind::Heading && row.kind == Kind::Slider) bottom += gap;
        row.rect = {0, bottom, rowWidth, heightOf(row, rowWidth)};
        bottom = row.rect.bottom();
    }
    panel.place(space, width, bottom);
    // Needs the panel in place; until here y counts from the top of the content.
    for (Control& row : rows) row.rect = panel.rowAt(row.rect.y, row.rect.h);
    alignBoxes(rows, rowWidth);
}

Lines wrapIndented(const std::string& line, float size, float width) {
    constexpr const char* indent = "    ";
    // The later pieces are wrapped narrower by the indent, which is put in front of them only
    // afterwards; otherwise they would run over the width.
    Lines pieces = chatbox::wrap(line, width, width - uiTextWidth(indent, size),
                                 [size](std::string_view text) { return uiTextWidth(text, size); });
    for (std::size_t i = 1; i < pieces.size(); ++i) pieces[i].insert(0, indent);
    return pieces;
}

// An Info row carries its text in `choices`.
Lines infoLines(const Control& row, float width) {
    Lines lines;
    for (const std::string& line : row.choices())
        for (std::string& piece : wrapIndented(line, look::noteSize, width))
            lines.push_back(std::move(piece));
    return lines;
}

}  // namespace vh::options
