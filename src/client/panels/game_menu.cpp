#include "client/panels/game_menu.h"

#include "client/panels/panel_look.h"
#include "ui/gfx/gpu.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace vh::client {
namespace {

constexpr float buttonWidth = 280, margin = 32, headHeight = 77, leastRoomAround = 24;

}  // namespace

void GameMenu::draw(Gpu& gpu, PixelSize window, WindowPoint pointer, Entry wayOut, float scale) {
    using enum Entry;
    const Entry entries[] = {Resume, Game, Graphics, Interface, Audio, Voice, Controls, Streaming, wayOut};
    constexpr auto rows = static_cast<float>(std::size(entries));
    constexpr float width = buttonWidth + 2 * margin, leastRow = 30, tallestRow = 50, narrowGap = 6;
    constexpr float leastHeight = headHeight + rows * leastRow + (rows - 1) * narrowGap + margin;
    const float k = std::max(1.0f, std::min({scale, static_cast<float>(window.h) / leastHeight,
                                             static_cast<float>(window.w) / width}));
    const float w = static_cast<float>(window.w) / k, h = static_cast<float>(window.h) / k;
    const float gap = h >= 640 ? 14 : narrowGap, besideRows = headHeight + (rows - 1) * gap + margin;
    const float rowHeight =
        std::clamp(std::floor((h - besideRows - leastRoomAround) / rows), leastRow, tallestRow);
    const float height = rows * rowHeight + besideRows;
    const Rect plate{std::floor((w - width) / 2), std::floor((h - height) / 2), width, height};

    const RenderState unscaled(gpu);
    SDL_RenderSetScale(gpu.renderer(), k, k);
    fill(gpu, {0, 0, w, h}, {0, 0, 0, 150});
    panel_look::drawPlate(gpu, plate);
    drawHead(gpu, plate);

    buttons.clear();
    Rect rect{plate.x + margin, plate.y + headHeight, buttonWidth, rowHeight};
    for (const Entry entry : entries) {
        panel_look::drawButton(gpu, rect, {pointer.x / k, pointer.y / k});
        const FittedText label = uiTextFitted(labelOf(entry), 2.5f, buttonWidth - 8);
        uiTextCentred(gpu, label.text, rect, label.size, panel_look::ink);
        buttons.push_back({entry, {rect.x * k, rect.y * k, rect.w * k, rect.h * k}});
        rect.y += rowHeight + gap;
    }
}

// The warning takes the place of the title, over the button that it is about.
void GameMenu::drawHead(Gpu& gpu, const Rect& plate) const {
    if (!armed || *armed == Entry::Surrender)
        return uiTextCentred(gpu, "GAME MENU", {plate.x, plate.y + margin, plate.w, 3 * capitalHeight}, 3,
                             panel_look::heading);
    constexpr float size = 1.8f, step = size * capitalHeight + 8;
    float y = plate.y + 24;
    for (const std::string& line : uiTextWrap(warning, size, buttonWidth)) {
        uiTextCentred(gpu, line, {plate.x, y, plate.w, size * capitalHeight}, size, panel_look::heading);
        y += step;
    }
}

bool GameMenu::asksTwice(Entry entry) const {
    return entry == Entry::Surrender ||
           ((entry == Entry::MainMenu || entry == Entry::Quit) && !warning.empty());
}

const char* GameMenu::labelOf(Entry entry) const {
    if (armed == entry && entry != Entry::Surrender) return "LEAVE ANYWAY";
    switch (entry) {
        case Entry::Resume:
            return "RESUME";
        case Entry::Game:
            return "GAME";
        case Entry::Graphics:
            return "GRAPHICS";
        case Entry::Interface:
            return "USER INTERFACE";
        case Entry::Audio:
            return "AUDIO";
        case Entry::Voice:
            return "VOICE CHAT";
        case Entry::Controls:
            return "CONTROLS";
        case Entry::Streaming:
            return "YOUTUBE STREAMING";
        case Entry::Surrender:
            return armed ? "CONFIRM SURRENDER" : "SURRENDER";
        case Entry::MainMenu:
            return "MAIN MENU";
        case Entry::Quit:
            break;
    }
    return "QUIT";
}

std::optional<GameMenu::Entry> GameMenu::input(const SDL_Event& event) {
    // The Escape that opened the menu may still be down.
    if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_ESCAPE && event.key.repeat == 0)
        return choose(Entry::Resume);
    if (event.type != SDL_MOUSEBUTTONUP || event.button.button != SDL_BUTTON_LEFT) return std::nullopt;
    for (const Button& button : buttons)
        if (button.rect.touches(static_cast<float>(event.button.x), static_cast<float>(event.button.y)))
            return choose(button.entry);
    return std::nullopt;
}

std::optional<GameMenu::Entry> GameMenu::choose(Entry entry) {
    if (asksTwice(entry) && std::exchange(armed, entry) != entry) return std::nullopt;
    *this = {};
    return entry;
}

Rect GameMenu::rectOf(Entry entry) const {
    const auto found = std::ranges::find(buttons, entry, &Button::entry);
    return found == buttons.end() ? Rect() : found->rect;
}

}  // namespace vh::client
