#include "ui/screens/score_table.h"

#include "base/ascii.h"
#include "data/archives/optional_file.h"
#include "data/maps/minimap.h"
#include "platform/wall_clock.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

namespace vh {
namespace {

using Player = ResultStats::Player;

constexpr SDL_Color slotColours[] = {{70, 110, 230, 255}, {220, 70, 60, 255},  {250, 250, 250, 255},
                                     {70, 190, 90, 255},  {40, 40, 46, 255},   {230, 160, 50, 255},
                                     {150, 90, 200, 255}, {80, 205, 210, 255}, {200, 110, 170, 255},
                                     {150, 140, 110, 255}};
constexpr int mostRows = 10, countingTicks = 15;

struct Column {
    int Player::*value;
    int leastScale;  // a full bar stands for at least this much
};
constexpr Column columns[] = {{&Player::kills, 10},           {&Player::losses, 10},
                              {&Player::energyProduced, 100}, {&Player::metalProduced, 100},
                              {&Player::energyExcess, 100},   {&Player::metalExcess, 100},
                              {&Player::score, 100}};

void drawCell(const ResultPen& pen, float x, float y, std::int64_t value, int scale, std::int64_t ticks) {
    const std::int64_t shown = std::min(value, std::max<std::int64_t>(1, value / countingTicks) * ticks);
    const Rect well(x + 2, y + 2, 63, 14);
    pen.box({x, y, 67, 18}, {0, 0, 0, 255});
    pen.box({x, well.bottom(), 67, 2}, {219, 219, 219, 255});
    pen.box({well.right(), y, 2, 18}, {219, 219, 219, 255});
    pen.box(well, {91, 91, 91, 255});
    pen.box(Rect(well.x, well.y, shown * 63 / scale, well.h), {171, 23, 0, 255});
    const std::string number = std::to_string(shown);
    const float size = uiTextFitPx(number, ResultPen::textSize, well.w - 2, 0);
    uiTextCentred(pen.gpu, number, pen.layout.toWindow(well), size * pen.layout.scale, ResultPen::bright);
}

// Whether dark letters are easier to read on it than light ones.
bool isPale(float red, float green, float blue) { return 0.3F * red + 0.59F * green + 0.11F * blue > 120; }

bool isPale(const gaf::Frame& frame) {
    float sum[3] = {};
    for (std::size_t i = 0; i < frame.pixels.size(); ++i)
        if (i % 4 < 3) sum[i % 4] += frame.pixels[i];
    const float count = static_cast<float>(std::max<std::size_t>(frame.pixels.size() / 4, 1));
    return isPale(sum[0] / count, sum[1] / count, sum[2] / count);
}

}  // namespace

void ResultPen::box(const Rect& area, SDL_Color colour) const { fill(gpu, layout.toWindow(area), colour); }

void ResultPen::centred(std::string_view text, const Rect& band, SDL_Color colour, float size) const {
    const FittedText fitted = uiTextFitted(text, size, band.w);
    uiTextCentred(gpu, fitted.text, layout.toWindow(band), fitted.size * layout.scale, colour);
}

void ResultPen::fromLeft(std::string_view text, Rect band, SDL_Color colour) const {
    const FittedText fitted = uiTextFitted(text, textSize, band.w);
    band.w = uiTextWidth(fitted.text, fitted.size);
    uiTextCentred(gpu, fitted.text, layout.toWindow(band), fitted.size * layout.scale, colour);
}

void ResultPen::verdict(std::string_view headline, std::string_view line) const {
    constexpr float headlineSize = 3.2F;
    centred(headline, {20, 360, 322, capitalHeight * headlineSize}, bright, headlineSize);
    centred(line, {10, 334, guiWidth - 20, 20}, dim, 1);
}

ScoreTable::ScoreTable(const ScreenContext& lent, std::vector<Player> shown)
    : context(lent), players(std::move(shown)), startMs(lent.clock.ms()) {
    const std::string path = "textures/logos.gaf";
    const auto art = hpi::readOptional(context.data, path, [&](const Bytes& file) {
        return gaf::load(file, terrain::loadGamePalette(context.data), gaf::noKey, path);
    });
    if (!art) return;  // the plates get plain colours
    for (const gaf::Sequence& sequence : *art)
        if (plates.empty() && sameName(sequence.name, "32xlogos"))
            for (const gaf::Frame& frame : sequence.frames)
                plates.push_back({Sprite(context.gpu, frame), isPale(frame)});
}

void ScoreTable::draw(const GuiLayout& layout) const {
    const ResultPen pen{context.gpu, layout};
    const auto ticks = static_cast<std::int64_t>((context.clock.ms() - startMs) * 30 / 1000);
    for (int row = 0; row < std::min<int>(players.size(), mostRows); ++row) {
        const Player& player = players[row];
        const Rect plate(16, 93 + 20 * row, 91, 21);
        const SDL_Color colour = slotColours[std::clamp(player.colour, 0, 9)];
        const std::size_t number =
            player.colour >= 0 && player.colour < std::ssize(plates) ? player.colour : 0;
        bool pale = isPale(colour.r, colour.g, colour.b);
        if (number < plates.size() && plates[number].logo) {
            plates[number].logo.drawPart(context.gpu, layout, {1, 1, 31, 31}, plate);
            pale = plates[number].isPale;
        } else {
            pen.box(plate, colour);
        }
        pen.fromLeft(player.name, {plate.x + 4, plate.y, 83, 20},
                     pale ? SDL_Color{24, 20, 12, 255} : SDL_Color{250, 246, 230, 255});
        float x = 112;
        for (const auto [value, leastScale] : columns) {
            const int scale = std::max(leastScale, (*std::ranges::max_element(players, {}, value)).*value);
            drawCell(pen, x, plate.y, std::max(0, player.*value), scale, ticks);
            x += 74;
        }
    }
}

}  // namespace vh
