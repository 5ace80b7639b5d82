#pragma once

#include "ui/gfx/points.h"

#include <functional>
#include <vector>

namespace vh {

// What can be clicked in the frame that was drawn last. Drawing a widget adds it, so a press always meets
// what the player saw. The points are in whatever space the widgets were drawn in.
class HotList {
  public:
    struct Hot {
        Rect rect;
        std::function<void()> click;
        std::function<void(int)>
            step;  // gets +1 for the left button and -1 for the right; it replaces `click`
    };

    void clear() { hots.clear(); }
    void addClick(const Rect& rect, std::function<void()> click) {
        hots.push_back({rect, std::move(click), {}});
    }
    void addStep(const Rect& rect, std::function<void(int)> step) {
        hots.push_back({rect, {}, std::move(step)});
    }
    const std::vector<Hot>& entries() const { return hots; }

    // Gives a press of SDL's mouse button to the first entry under the point, and says whether there was one.
    // The action may change the list.
    bool press(float x, float y, int button);
    // Runs the first `click` under the point and passes over entries that have none.
    bool clickThrough(float x, float y);

  private:
    std::vector<Hot> hots;
};

}  // namespace vh
