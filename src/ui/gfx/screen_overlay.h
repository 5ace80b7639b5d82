#pragma once

#include <SDL_events.h>

namespace vh {

// The streaming panel as a screen knows it. It outlasts the screens, sees their events first, reads their
// pictures, and lies over them.
class ScreenOverlay {
  public:
    // True when the event is used up.
    virtual bool input(const SDL_Event& event) = 0;
    // What has been drawn so far may go out to the public. What is drawn after this call does not.
    virtual void capture() = 0;
    virtual void draw() = 0;
    // True while it covers the screen and takes keys and mouse.
    virtual bool shown() const = 0;

  protected:
    ~ScreenOverlay() = default;
};

constexpr Sint32 streamingPanelEvent = 'V' << 24 | 'H' << 16 | 'K' << 8 | 'S';

// The event that opens the streaming panel, or closes it. Anybody may push it.
inline SDL_Event streamingPanelRequest() {
    SDL_Event event{};
    event.user.type = SDL_USEREVENT;
    event.user.code = streamingPanelEvent;
    return event;
}

}  // namespace vh
