#pragma once

#include "client/panels/panel_links.h"
#include "ui/gfx/points.h"

#include <SDL_events.h>
#include <memory>

namespace vh {
class HotkeysScreen;
class OptionsScreen;
enum class OptionsPage;
}  // namespace vh

namespace vh::client {

// The options and the keys, opened from the in-game menu. The match runs on under them and follows every
// change at once. The keys can lie over the options, whose voice page leads to them.
class SettingsScreens {
  public:
    explicit SettingsScreens(const PanelLinks& panelLinks);
    ~SettingsScreens();

    void openOptions(OptionsPage page);
    void openHotkeys();
    bool isOpen() const { return optionsScreen || hotkeysScreen; }
    void close();

    // Call it only while a screen is open.
    void input(const SDL_Event& event);
    void draw(PixelSize window);

    const OptionsScreen* options() const { return optionsScreen.get(); }

  private:
    const PanelLinks& links;
    std::unique_ptr<OptionsScreen> optionsScreen;
    std::unique_ptr<HotkeysScreen> hotkeysScreen;
};

}  // namespace vh::client
