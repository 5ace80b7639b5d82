#pragma once

#include "ui/options/list_panel.h"

#include <string>
#include <vector>

namespace vh::options {

// A question with two buttons over a panel. While it is open, its owner gives it every event.
class PromptBox {
  public:
    struct Question {
        std::vector<std::string> lines;
        const char* title = "RESET TO DEFAULTS?";
        const char *yesLabel = "YES", *noLabel = "NO";
        int highlight = -1;  // the line that stands out
    };

    bool open = false;

    // The width that a line can have over this panel.
    static float lineWidth(const ListPanel& panel);

    void render(Gpu& gpu, const ListPanel& panel, const Question& question);
    // Either answer closes the box. Returns true for yes.
    bool confirms(const SDL_Event& event, const look::Space& space);

  private:
    Rect yes, no;  // empty until the question has been drawn, so that no click can answer it unseen
};

}  // namespace vh::options
