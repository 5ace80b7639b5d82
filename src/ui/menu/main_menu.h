#pragma once

#include "ui/menu/backdrop.h"
#include "ui/menu/option_pages.h"
#include "ui/menu/page.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace vh {

// The menu behind MULTI and OPTIONS of the title screen: a pile of pages over one backdrop. The shell makes
// one for each visit, opens a page and calls `run`.
class MainMenu {
  public:
    using Choice = menu::Choice;

    explicit MainMenu(const ScreenContext& lent, menu::Belongings reached = {})
        : belongings(std::move(reached)), visit(lent) {}

    // `failure` tells why the earlier connection, or the last benchmark or replay, came to nothing.
    void openConnect(const std::optional<menu::Connection>& earlier = {}, std::string failure = {});
    void openSettings();
    void openBenchmark(std::string failure);
    void openReplays(std::string failure);

    // Loops until the player has chosen something or closed the last page.
    Choice run();

    // The two halves of a frame.
    void input(const SDL_Event& event);
    void draw(PixelSize window);
    bool isOpen() const { return !pages.empty() && visit.choice.kind == Choice::Kind::None; }
    const Choice& choice() const { return visit.choice; }

  private:
    void tendVoice();

    const menu::Belongings belongings;
    menu::Visit visit;
    menu::Backdrop backdrop;
    std::vector<std::unique_ptr<menu::Page>> pages;
    HotList hots;
    std::string notice;  // It lies over the page until a key or a button is pressed.
};

}  // namespace vh
