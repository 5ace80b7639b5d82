/*
 * Opens the options and hotkeys screens, gives them input and draws them. Both can exist at once:
 * the hotkeys are then drawn last and take the input alone. Their callbacks run back into this
 * object and the links, raising the applySettings request that marks changed settings. A screen
 * whose input returns true is destroyed here.
 */
#include "client/panels/settings_screens.h"

#include "base/files.h"
#include "client/sound/game_sound.h"
#include "client/view/game_data.h"
#include "client/view/requests.h"
#include "ui/gfx/gpu.h"
#include "ui/options/hotkeys_screen.h"
#include "ui/options/options_screen.h"
#include "ui/settings/settings_store.h"
#include "ui/text/runtime_settings.h"

#include <string>

namespace vh::client {

SettingsScreens::SettingsScreens(const PanelLinks& panelLinks) : links(panelLinks) {}
// Defined here because the header only forward-declares both screens, and unique_ptr needs their
// full types to delete them.
SettingsScreens::~SettingsScreens() = default;

void SettingsScreens::openOptions(OptionsPage page) {
    OptionsSetup setup{.page = page, .channels = links.sound.bank.outChannels(), .voice = links.voice};
    setup.changed = [this] {
        links.requests.applySettings = true;
        applyWindowSettings(links.gpu, links.settings.value);
    };
    setup.deviceChanged = [this] { links.sound.bank.openOutput(); };
    setup.openHotkeys = [this] { openHotkeys(); };
    setup.folder = {.current = utf8(links.data.dataDir),
                    .lockReason = std::string("Change it from Settings > Game on the main menu, not ") +
                                  (links.replay ? "while watching a replay." : "during a game.")};
    if (page == OptionsPage::Audio) setup.musicGroups = music::sideTracks(links.data.vfs);

    // Destroys the old screen first. The assignment alone would build the new one while the old
    // one still existed.
    optionsScreen.reset();
    optionsScreen = std::make_unique<OptionsScreen>(links.gpu, links.settings, std::move(setup));
}

void SettingsScreens::openHotkeys() {
    hotkeysScreen = std::make_unique<HotkeysScreen>(links.gpu, links.settings,
                                                    [this] { links.requests.applySettings = true; });
}

void SettingsScreens::close() {
    hotkeysScreen.reset();
    optionsScreen.reset();
}

void SettingsScreens::input(const SDL_Event& event) {
    const PixelSize window = links.gpu.outputSize();
    if (hotkeysScreen) {
        // The event that closes the hotkeys goes no further, so the options beneath stay open.
        if (hotkeysScreen->input(event, window)) hotkeysScreen.reset();
    } else if (optionsScreen->input(event, window)) {
        optionsScreen.reset();
    }
}

void SettingsScreens::draw(PixelSize window) {
    if (optionsScreen) optionsScreen->render(window);
    if (hotkeysScreen) hotkeysScreen->render(window);
}

}  // namespace vh::client
