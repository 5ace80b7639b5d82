/*
 * Lays out, hit-tests and draws the drop-down list of a choice row. The area is set by place,
 * which has to run before entryAt and draw, as both use it. The scroll offset is in panel units,
 * and place brings it back into range after scrollBy.
 */
#include "ui/options/choice_list.h"

#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::options {
namespace {

using namespace look;

constexpr float entryHeight = 24, clearance = 6;
constexpr BoxColours listColours{{30, 34, 46, 255}, {140, 150, 185, 255}, {200, 205, 220, 255}};

}  // namespace

// An empty list still takes the height of one entry.
float ChoiceList::fullHeight() const { return std::max<std::size_t>(entries.size(), 1) * entryHeight; }

void ChoiceList::place(const ListPanel& panel) {
    const Rect box = row.box();
    const float below = panel.list.bottom() - clearance - box.bottom(),
                above = box.y - panel.list.y - clearance;
    const bool upwards = fullHeight() > below && above > below;
    // The height is cut to whole entries, at least one. Ten entries need 240 units; with 100 below
    // and 200 above, the list opens upwards, fits 8 and is 192 high.
    const float fitting = std::max(1.0F, std::floor((upwards ? above : below) / entryHeight));
    const float height = std::min(fullHeight(), fitting * entryHeight);
    area = {box.x, upwards ? box.y - height : box.bottom(), box.w, height};
    scroll = std::clamp(scroll, 0.0F, fullHeight() - height);
}

std::optional<int> ChoiceList::entryAt(SDL_FPoint point) const {
    // The cast cuts towards zero, so a point just above the list also gives 0, and the area test
    // has to turn it away.
    const int index = static_cast<int>((point.y - area.y + scroll) / entryHeight);
    if (!area.holds(point) || index >= std::ssize(entries)) return std::nullopt;
    return index;
}

void ChoiceList::draw(Gpu& gpu) const {
    const Clipped clip(gpu, area);
    drawBox(gpu, area, listColours);
    for (int i = 0; i < std::ssize(entries); ++i) {
        const Rect line(area.x, area.y + i * entryHeight - scroll, area.w, entryHeight);
        const bool chosen = i == rounded(row.get());
        if (chosen) fill(gpu, line.inset(1), {52, 74, 96, 255});
        textInLine(gpu, uiTextFit(entries[i], valueSize, line.w - 16, true), line.x + 6, line, valueSize,
                   chosen ? SDL_Color{215, 235, 245, 255} : listColours.text);
    }
    if (const float hidden = fullHeight() - area.h; hidden > 0) {
        const float thumb = std::max(area.h * area.h / fullHeight(), 12.0F);
        fill(gpu, {area.right() - 6, area.y + scroll / hidden * (area.h - thumb), 4, thumb},
             listColours.edge);
    }
}

}  // namespace vh::options
