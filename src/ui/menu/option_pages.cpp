/*
 * Wraps the options and hotkeys screens as pages of the menu and supplies the hub's items that
 * open them. The screens get window sizes and events directly and enter nothing in the pen's click
 * areas, so mouse presses reach them through `input`. Their results go back as wishes in Visit,
 * and edits are applied through the callbacks that OptionPage puts into the setup.
 */
#include "ui/menu/option_pages.h"

#include "media/audio/menu_music.h"
#include "ui/gfx/gpu.h"
#include "ui/options/hotkeys_screen.h"
#include "ui/options/options_screen.h"
#include "ui/settings/settings_store.h"
#include "ui/text/runtime_settings.h"

#include <memory>
#include <utility>

namespace vh::menu {

namespace {

class KeysPage final : public Page {
  public:
    explicit KeysPage(Visit& shared) : Page(shared), screen(shared.gpu, shared.settings) {}

    void draw(Pen& pen) override { screen.render(pen.window); }
    void input(const SDL_Event& event) override {
        // The screen's answer tells whether the page is to close; the menu removes it only after
        // this call has returned.
        visit.closing = screen.input(event, visit.gpu.outputSize());
    }

  private:
    HotkeysScreen screen;
};

class OptionPage final : public Page {
  public:
    // setupFor runs while `screen` is being built and already reads `belongings`, so that member
    // must stay declared before `screen`. The callbacks keep `this`, which holds because a Page
    // cannot be copied.
    OptionPage(Visit& shared, const Belongings& lent, OptionsPage page)
        : Page(shared), belongings(lent), screen(shared.gpu, shared.settings, setupFor(page)) {}

    void draw(Pen& pen) override { screen.render(pen.window); }

    void input(const SDL_Event& event) override {
        visit.closing = screen.input(event, visit.gpu.outputSize());
        // Any choice other than None ends the menu's loop.
        if (screen.restartRequested()) visit.choice.kind = Choice::Kind::Restart;
    }

  private:
    OptionsSetup setupFor(OptionsPage page) {
        OptionsSetup setup{.page = page, .folder = belongings.folder, .voice = belongings.voice};
        setup.changed = [this, page] {
            applyRuntimeSettings(visit.gpu, settings);
            applyWindowSettings(visit.gpu, settings);
            applyVolumes();
            if (page == OptionsPage::Audio) music::setCustom(settings.customMusic);
        };
        // Set only when there is music to reopen. The callback holds the pointer itself and not
        // the page.
        if (MenuMusic* const music = belongings.music) setup.deviceChanged = [music] { music->reopen(); };
        if (page == OptionsPage::Audio) setup.musicGroups = music::sideTracks(visit.data);
        // The keys page is only asked for here. The menu puts it over this one after the event, so
        // BACK returns to the options.
        setup.openHotkeys = [this] { visit.opening = std::make_unique<KeysPage>(visit); };
        return setup;
    }

    void applyVolumes() {
        if (!belongings.music) return;
        belongings.music->masterVolume = settings.masterVol;
        belongings.music->musicVolume = settings.bgmVol;
    }

    const Belongings& belongings;
    const Settings& settings = visit.settings.value;
    OptionsScreen screen;  // It comes last, because its end may still apply an edit.
};

}  // namespace

std::vector<SettingsHub::Item> optionItems(Visit& visit, const Belongings& belongings) {
    const auto opener = [&](OptionsPage page) {
        // `page` is copied because it is gone once `opener` returns; the other two are references
        // to objects of the caller. The page is built at the click, not together with the hub.
        return [&visit, &belongings, page] {
            visit.settings.followDataFolder();  // The page GAME shows it.
            return std::make_unique<OptionPage>(visit, belongings, page);
        };
    };
    return {{"GAME", opener(OptionsPage::Game)},
            {"GRAPHICS", opener(OptionsPage::Graphics)},
            {"USER INTERFACE", opener(OptionsPage::Interface)},
            {"AUDIO", opener(OptionsPage::Audio)},
            {"VOICE CHAT", opener(OptionsPage::Voice)},
            {"CONTROLS", [&visit] { return std::make_unique<KeysPage>(visit); }}};
}

}  // namespace vh::menu
