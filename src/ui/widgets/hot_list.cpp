/*
 * Finds the entry under a press and runs its action.
 */
#include "ui/widgets/hot_list.h"

#include <SDL_mouse.h>
#include <algorithm>

namespace vh {

bool HotList::press(float x, float y, int button) {
    if (button != SDL_BUTTON_LEFT && button != SDL_BUTTON_RIGHT) return false;
    const auto found = std::ranges::find_if(hots, [&](const Hot& hot) { return hot.rect.touches(x, y); });
    if (found == hots.end()) return false;
    // A copy, because the action may clear the list and would otherwise destroy the function that
    // is running.
    const Hot hot = *found;
    // A right press on an entry that has just a click does nothing but still counts as handled.
    if (hot.step) hot.step(button == SDL_BUTTON_LEFT ? 1 : -1);
    else if (hot.click && button == SDL_BUTTON_LEFT) hot.click();
    return true;
}

bool HotList::clickThrough(float x, float y) {
    const auto found =
        std::ranges::find_if(hots, [&](const Hot& hot) { return hot.click && hot.rect.touches(x, y); });
    if (found == hots.end()) return false;
    const std::function<void()> click = found->click;
    click();
    return true;
}

}  // namespace vh
