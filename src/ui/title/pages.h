#pragma once

#include "ui/title/page.h"

namespace vh::title {

// The page that is open, and the turning of pages. It has no loop and asks SDL for nothing. A page or dialog
// whose screen is missing or broken leads to the main menu, with a notice.
class Pages {
  public:
    Pages(Visit& shared, TitlePage first);

    TitlePage shown() const { return number; }
    Page& page() { return *current; }

    // Returns a result when the event ends the run.
    std::optional<TitleResult> input(const SDL_Event& event, PixelSize window);

  private:
    void open(TitlePage next);

    Visit& visit;
    TitlePage number = TitlePage::MainMenu;
    std::unique_ptr<Page> current;
};

}  // namespace vh::title
