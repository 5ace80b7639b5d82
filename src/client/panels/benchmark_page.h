#pragma once

#include "client/panels/panel_links.h"
#include "ui/gfx/points.h"

#include <SDL_events.h>
#include <string>

namespace vh::client {

struct Moment;

// The results of a benchmark that is done. The page can be saved as a picture, once.
class BenchmarkPage {
  public:
    void draw(const PanelLinks& links, const Moment& m);
    // Returns whether the player wants to leave.
    bool input(const SDL_Event& event);

  private:
    void drawButtons(Gpu& gpu, WindowPoint pointer, float scale) const;
    void save(const PanelLinks& links);

    Rect plate, saveButton, doneButton;  // As they were drawn last.
    bool saveWanted = false, saved = false;
    std::string message, messagePath;
};

}  // namespace vh::client
