#include "ui/options/choice_list.h"

#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::options {
namespace {

using namespace look;

constexpr float kEntryHeight = 24, kClearance = 6;
constexpr BoxColours kList{{30, 34, 46, 255}, {140, 150, 185, 255}, {200, 205, 220, 255}};

}  // namespace

float ChoiceList::fullHeight() const { return std::max<std::size_t>(entries.size(), 1) * kEntryHeight; }

void ChoiceList::place(const ListPanel& panel) {
    const Rect box = row.box();
    const float below = panel.list.bottom() - kClearance - box.bottom(),
                above = box.y - panel.list.y - kClearance;
    const bool upwards = fullHeight() > below && above > below;
    const float fitting = std::max(1.0F, std::floor((upwards ? above : below) / kEntryHeight));
    const float height = std::min(fullHeight(), fitting * kEntryHeight);
    area = {box.x, upwards ? box.y - height : box.bottom(), box.w, height};
    scroll = std::clamp(scroll, 0.0F, fullHeight() - height);
}

std::optional<int> ChoiceList::entryAt(SDL_FPoint point) const {
    const int index = static_cast<int>((point.y - area.y + scroll) / kEntryHeight);
    if (!area.holds(point) || index >= std::ssize(entries)) return std::nullopt;
    return index;
}

void ChoiceList::draw(Gpu& gpu) const {
    const Clipped clip(gpu, area);
    drawBox(gpu, area, kList);
    for (int i = 0; i < std::ssize(entries); ++i) {
        const Rect line(area.x, area.y + i * kEntryHeight - scroll, area.w, kEntryHeight);
        const bool chosen = i == rounded(row.get());
        if (chosen) fill(gpu, line.inset(1), {52, 74, 96, 255});
        textInLine(gpu, uiTextFit(entries[i], kValueSize, line.w - 16, true), line.x + 6, line, kValueSize,
                   chosen ? SDL_Color{215, 235, 245, 255} : kList.text);
    }
    if (const float hidden = fullHeight() - area.h; hidden > 0) {
        const float thumb = std::max(area.h * area.h / fullHeight(), 12.0F);
        fill(gpu, {area.right() - 6, area.y + scroll / hidden * (area.h - thumb), 4, thumb}, kList.edge);
    }
}

}  // namespace vh::options
