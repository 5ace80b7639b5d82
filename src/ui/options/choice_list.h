#pragma once

#include "ui/options/control.h"
#include "ui/options/list_panel.h"

namespace vh::options {

// The open list of a choice. It hangs under the row's box, or stands on it where there is more room above.
class ChoiceList {
  public:
    // The row must outlive the list.
    explicit ChoiceList(const Control& opened) : row(opened), entries(opened.choices()) {}

    const Control& row;

    void place(const ListPanel& panel);
    void scrollBy(float units) { scroll += units; }
    std::optional<int> entryAt(SDL_FPoint point) const;
    void draw(Gpu& gpu) const;

  private:
    float fullHeight() const;

    Lines entries;
    Rect area;
    float scroll = 0;
};

}  // namespace vh::options
