#pragma once

#include "client/panels/benchmark_page.h"
#include "client/panels/game_menu.h"
#include "client/panels/panel_links.h"
#include "client/panels/replay_bar.h"
#include "client/panels/settings_screens.h"

namespace vh::client {

// What lies over a match and is about the match itself, not about its units: the texts that tell its state,
// the replay bar, the in-game menu with its screens, and the results of a benchmark.
class Panels {
  public:
    explicit Panels(const PanelLinks& panelLinks) : links(panelLinks) {}

    void openMenu();
    // Whether something lies over the whole window and takes all events.
    bool coversView() const;

    // Both return whether they took the event. The first is for what lies over the HUD's dialogs, the second
    // for the replay bar, which lies under them.
    bool modalInput(const SDL_Event& event);
    bool replayInput(const Moment& m, const SDL_Event& event);
    // A benchmark takes every event: nothing that the player does may change its result.
    void benchmarkInput(const Moment& m, const SDL_Event& event);
    void step(const Moment& m, const Held& held);

    // In this order in a frame. The first makes the HUD leave room for the replay bar.
    void layOut(const Moment& m);
    Rect drawStatus(const Moment& m) const;  // Returns the part of the window that no card may cover.
    void drawModal(const Moment& m);

    const PanelLinks links;
    GameMenu menu;
    SettingsScreens settingsScreens{links};

  private:
    GameMenu::Entry wayOut(const Moment& m) const;
    void carryOut(GameMenu::Entry entry);

    ReplayBar replayBar;
    BenchmarkPage benchmarkPage;
};

}  // namespace vh::client
