#pragma once

#include "ui/gfx/points.h"
#include "ui/screens/screen_context.h"

#include <SDL_events.h>
#include <SDL_render.h>
#include <functional>
#include <string>
#include <vector>

namespace vh {

// The page that holds a campaign mission until the player is ready.
class BriefingScreen {
  public:
    struct Content {
        int chapter = 0;  // from 1; less leaves its line out
        std::string heading = {};
        std::string notice = {};
        SDL_Texture* background = nullptr;  // borrowed; it is shown dimmed
    };

    // Shows the page until the player dismisses it, and returns true then. Returns false on a request to
    // quit, and when `keepAlive`, which is called once a frame if there is one, does.
    static bool run(const ScreenContext& context, Content content,
                    const std::function<bool()>& keepAlive = {});

    explicit BriefingScreen(Content shown);
    // Returns whether the event dismisses the page.
    bool input(const SDL_Event& event);
    void draw(Gpu& gpu, PixelSize window) const;

  private:
    void scrollBy(int count);

    Content content;
    std::vector<std::string> lines;
    int scroll = 0;
};

}  // namespace vh
