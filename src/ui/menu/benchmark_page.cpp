#include "ui/menu/benchmark_page.h"

#include "net/wire/pathfinding_mode.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <cstdint>
#include <iterator>

namespace vh::menu {

namespace {

constexpr std::string_view levels[] = {"LOW  -  1 UNIT / FACTION / 1S", "MEDIUM  -  EVERY 0.5S",
                                       "HIGH  -  EVERY 0.25S",          "VERY HIGH  -  EVERY 0.125S",
                                       "ABSURD  -  EVERY 0.0625S",      "EXTRA ABSURD  -  EVERY 0.03125S"};
constexpr std::string_view longestTitle = "PATHFINDING";
constexpr float width = 560, rowHeight = 44, rowGap = 10, optionStep = rowHeight + 18, text = 1.9F;
constexpr float height = 2 * optionStep + std::size(levels) * (rowHeight + rowGap) - rowGap + rowHeight;

}  // namespace

void BenchmarkPage::draw(Pen& pen) {
    Settings& settings = visit.settings.value;
    scale = pen.scaleFor(width + 2 * panelPad, height + titleBlock + 2 * panelPad);
    Rect row = pen.panel("BENCHMARK", width * scale, height * scale, scale);
    row.h = rowHeight * scale;

    drawOptions(pen, row, longestTitle,
                {{"RETAIL", net::PathfindingMode::Retail}, {"RIROZO", net::PathfindingMode::Rirozo}},
                settings.benchmarkPathfinding,
                [&settings](int value) { settings.benchmarkPathfinding = static_cast<std::uint8_t>(value); });
    row.y += optionStep * scale;
    drawOptions(pen, row, "SPEED", {{"NORMAL", 0}, {"+10", 10}, {"+100", 100}}, settings.benchmarkSpeed,
                [&settings](int value) { settings.benchmarkSpeed = value; });
    row.y += optionStep * scale;

    int level = 0;
    for (const std::string_view label : levels) {
        pen.button(row, [this, chosen = ++level] {
            visit.sounds.play("BIGBUTTON");
            visit.choice = {.kind = Choice::Kind::Benchmark, .benchmarkLevel = chosen};
        });
        pen.label(label, row, uiTextFitPx(label, text * scale, row.w - 16 * scale, 1));
        row.y += (rowHeight + rowGap) * scale;
    }
    drawBackButton(pen, row.right(), row.y + 2 * scale, scale);
}

void BenchmarkPage::drawOptions(Pen& pen, const Rect& row, std::string_view title,
                                std::initializer_list<Option> options, int current,
                                const std::function<void(int)>& set) {
    const float size = text * scale, gap = rowGap * scale;
    const float column = uiTextWidth(longestTitle, size) + 16 * scale;
    pen.label(title, {row.x, row.y, uiTextWidth(title, size), row.h}, size, {205, 210, 225, 255});
    Rect box(row.x + column, row.y, (row.w - column + gap) / options.size() - gap, row.h);
    for (const Option& option : options) {
        const bool chosen = option.value == current;
        pen.button(box, [this, set, chosen, value = option.value] {
            visit.sounds.play("OPTIONS");
            if (chosen) return;
            set(value);
            visit.settings.save();
        });
        if (chosen) pen.box(box, {122, 104, 52, 255}, {235, 225, 180, 255});
        pen.label(option.label, box, size,
                  chosen ? SDL_Color{255, 245, 205, 255} : SDL_Color{190, 196, 212, 255});
        box.x += box.w + gap;
    }
}

void BenchmarkPage::input(const SDL_Event& event) {
    if (isKey(event, SDLK_ESCAPE)) visit.goBack();
}

}  // namespace vh::menu
