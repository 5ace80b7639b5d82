#pragma once

#include "ui/options/control.h"

#include <SDL_events.h>

namespace vh {
class Gpu;
class SettingsStore;
}  // namespace vh

namespace vh::options {

// The field of the player's name. Every key goes into the settings at once; they are saved when the entry
// ends.
class NameEntry {
  public:
    explicit NameEntry(SettingsStore& settings);

    // Selects the whole name, so that typing replaces it. `place` is where an input method may show its
    // candidates, in pixels of the output.
    void begin(const Gpu& gpu, const Rect& place);
    // Returns true for the events that belong to a running entry: keys and text.
    bool takes(const SDL_Event& event);
    void end();

    void draw(Gpu& gpu, const Control& row) const;

  private:
    void pressKey(const SDL_Keysym& key);
    void append(std::string_view text);

    SettingsStore& store;
    std::string& name;
    std::string nameBefore;
    bool active = false, allSelected = false;
};

}  // namespace vh::options
