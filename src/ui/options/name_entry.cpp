/*
 * Edits the player's name in place, inside the settings. `begin` turns on SDL's text input,
 * `takes` feeds the entry with events, and `end` turns the input off and saves if the name has
 * changed. Characters arrive as text events, while key events serve to delete, select, paste and
 * leave.
 */
#include "ui/options/name_entry.h"

#include "base/utf8.h"
#include "ui/options/look.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <SDL_clipboard.h>
#include <cmath>

namespace vh::options {
namespace {

constexpr std::size_t longestName = 32;  // bytes

float pixelsPerPoint(const Gpu& gpu) {
    int width = 0;
    if (SDL_Window* window = gpu.window()) SDL_GetWindowSize(window, &width, nullptr);
    // An output of 2560 pixels in a window 1280 points wide gives 2. Without a window or a width
    // the result is 1, so callers can divide by it.
    return width > 0 ? std::max(1.0F, float(gpu.outputSize().w) / width) : 1;
}

}  // namespace

// `name` refers to the string inside the store, so the store must outlive this object. Assigning
// new settings to `store.value` keeps the reference valid.
NameEntry::NameEntry(SettingsStore& settings) : store(settings), name(settings.value.playerName) {}

void NameEntry::begin(const Gpu& gpu, const Rect& place) {
    active = allSelected = true;
    nameBefore = name;
    const float ratio = pixelsPerPoint(gpu);
    // SDL expects this rectangle in window coordinates, which are coarser than pixels on a
    // high-density display.
    SDL_Rect points{int(place.x / ratio), int(place.y / ratio), int(std::ceil(place.w / ratio)),
                    int(std::ceil(place.h / ratio))};
    SDL_StartTextInput();
    SDL_SetTextInputRect(&points);
}

bool NameEntry::takes(const SDL_Event& event) {
    if (!active) return false;
    if (event.type == SDL_TEXTINPUT) append(event.text.text);
    if (event.type == SDL_KEYDOWN) pressKey(event.key.keysym);
    // The key that ends the entry counts as taken as well. Otherwise the same Escape would go on
    // to close the screen.
    return event.type == SDL_TEXTINPUT || event.type == SDL_KEYDOWN;
}

void NameEntry::end() {
    // Makes a call without a running entry harmless; the screen relies on this at every left click
    // and in its destructor.
    if (!std::exchange(active, false)) return;
    allSelected = false;
    SDL_StopTextInput();
    if (name != nameBefore) store.save();
}

void NameEntry::pressKey(const SDL_Keysym& key) {
    const bool command = (key.mod & (KMOD_CTRL | KMOD_GUI)) != 0;
    switch (key.sym) {
        case SDLK_BACKSPACE:
        case SDLK_DELETE:
            // With the whole name selected both keys empty it. Otherwise Delete does nothing,
            // because editing happens only at the end of the name.
            if (std::exchange(allSelected, false)) name.clear();
            else if (key.sym == SDLK_BACKSPACE) dropLastCharacter(name);
            break;
        case SDLK_TAB:
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
        case SDLK_ESCAPE:
            end();
            break;
        case SDLK_a:
            allSelected |= command;
            break;
        case SDLK_v:
            if (command && SDL_HasClipboardText()) {
                // SDL hands over a copy of the clipboard text that must be released with
                // `SDL_free`.
                const std::unique_ptr<char, void (*)(void*)> pasted(SDL_GetClipboardText(), SDL_free);
                if (pasted) append(pasted.get());
            }
            break;
    }
}

void NameEntry::append(std::string_view text) {
    if (std::exchange(allSelected, false)) name.clear();
    while (!text.empty()) {
        const std::string_view from = text;
        const char32_t character = takeCharacter(text);
        // `takeCharacter` shortens `text` from the front, so the difference in length is the
        // number of bytes of this character.
        const std::string_view bytes = from.substr(0, from.size() - text.size());
        if (character < ' ' || character == 0x7F) continue;
        // A character goes in whole or not at all: at 31 bytes, a two-byte one would make 33, so
        // it and the rest of the text are dropped.
        if (name.size() + bytes.size() > longestName) return;
        name += bytes;
    }
}

void NameEntry::draw(Gpu& gpu, const Control& row) const {
    const Rect box = row.box();
    look::drawBox(gpu, box,
                  {allSelected ? SDL_Color{65, 55, 80, 255} : SDL_Color{35, 55, 80, 255},
                   active ? SDL_Color{220, 180, 170, 255} : SDL_Color{130, 180, 170, 255}});
    const std::string text = !active && name.empty() ? "player" : active && !allSelected ? name + "_" : name;
    look::textInLine(gpu, text, box.x + 6, box, uiTextFitPx(text, look::valueSize, box.w - 12, 0.5F),
                     look::rowLabel);
}

}  // namespace vh::options
