/*
 * Gives the pages a common way to close, with a sound and a wish that the menu grants after the
 * event, and tests for single keys and left presses.
 */
#include "ui/menu/page.h"

#include "ui/settings/settings_store.h"

namespace vh::menu {

Visit::Visit(const ScreenContext& lent) : ScreenContext(lent), sounds(data, settings.value) {}

// `opening` owns a Page, which is still incomplete where Visit is declared, so the destructor is
// defined here.
Visit::~Visit() = default;

void Visit::goBack() {
    sounds.play("PREVIOUS");
    closing = true;
}

void Page::drawBackButton(Pen& pen, float right, float top, float scale) {
    const Rect box(right - 150 * scale, top, 150 * scale, 32 * scale);
    pen.button(box, [this] { visit.goBack(); });
    pen.label("BACK", box, 2.2F * scale);
}

bool isKey(const SDL_Event& event, SDL_Keycode key) {
    return event.type == SDL_KEYDOWN && event.key.keysym.sym == key;
}

bool isLeftPress(const SDL_Event& event) {
    return event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_LEFT;
}

}  // namespace vh::menu
