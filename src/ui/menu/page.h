#pragma once

#include "ui/menu/choice.h"
#include "ui/menu/pen.h"
#include "ui/screens/screen_context.h"
#include "ui/widgets/menu_sounds.h"

#include <SDL_events.h>
#include <memory>

namespace vh::menu {

class Page;

// What the pages of one menu share. A page leaves its wishes here, and the menu grants them after the event.
struct Visit : ScreenContext {
    explicit Visit(const ScreenContext& lent);
    ~Visit();

    // Closes the page as its BACK button does.
    void goBack();

    MenuSfx sounds;
    WindowPoint pointer{-1, -1};
    bool closing = false;
    std::unique_ptr<Page> opening;  // It is put over the page that asks for it.
    Choice choice;
};

// One page of the menu. Only the uppermost is drawn and gets events.
class Page {
  public:
    explicit Page(Visit& shared) : visit(shared) {}
    Page(const Page&) = delete;
    Page& operator=(const Page&) = delete;
    virtual ~Page() = default;

    virtual void draw(Pen& pen) = 0;
    // Gets the events that no button of the last frame has taken.
    virtual void input(const SDL_Event& event) = 0;

  protected:
    // Draws BACK with its top right corner at the point.
    void drawBackButton(Pen& pen, float right, float top, float scale);

    Visit& visit;
};

bool isKey(const SDL_Event& event, SDL_Keycode key);
bool isLeftPress(const SDL_Event& event);

}  // namespace vh::menu
