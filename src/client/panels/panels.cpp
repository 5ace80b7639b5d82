#include "client/panels/panels.h"

#include "client/driver/sim_driver.h"
#include "client/flow/benchmark.h"
#include "client/flow/net_match.h"
#include "client/panels/panel_look.h"
#include "client/panels/status_texts.h"
#include "client/view/control.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "client/view/requests.h"
#include "net/session/mp_client.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/options/options_setup.h"

namespace vh::client {

using Entry = GameMenu::Entry;

void Panels::openMenu() {
    links.control.dropDrags();
    menu.open();
}

bool Panels::coversView() const { return menu.isOpen() || settingsScreens.isOpen() || links.benchmark; }

bool Panels::modalInput(const SDL_Event& event) {
    if (links.replay && replayBar.endDrag(*links.replay, event)) return true;
    if (settingsScreens.isOpen()) {
        settingsScreens.input(event);
        return true;
    }
    if (!menu.isOpen()) return false;
    if (const std::optional<Entry> chosen = menu.input(event)) carryOut(*chosen);
    return true;
}

void Panels::carryOut(Entry entry) {
    switch (entry) {
        case Entry::Resume:
            break;
        case Entry::Game:
            return settingsScreens.openOptions(OptionsPage::Game);
        case Entry::Graphics:
            return settingsScreens.openOptions(OptionsPage::Graphics);
        case Entry::Interface:
            return settingsScreens.openOptions(OptionsPage::Interface);
        case Entry::Audio:
            return settingsScreens.openOptions(OptionsPage::Audio);
        case Entry::Voice:
            return settingsScreens.openOptions(OptionsPage::Voice);
        case Entry::Controls:
            return settingsScreens.openHotkeys();
        case Entry::Streaming: {
            SDL_Event request = streamingPanelRequest();
            SDL_PushEvent(&request);
            break;
        }
        case Entry::Surrender:
            return links.net->surrender();
        case Entry::MainMenu:
            links.requests.leave = true;
            break;
        case Entry::Quit:
            links.requests.quit = true;
            break;
    }
}

Entry Panels::wayOut(const Moment& m) const {
    if (!m.viewer.hasMainMenu) return Entry::Quit;
    const bool plays = links.session && links.session->line.isInGame() && !m.viewer.watches();
    return plays && links.driver.matchOutcome() == 0 ? Entry::Surrender : Entry::MainMenu;
}

bool Panels::replayInput(const Moment& m, const SDL_Event& event) {
    return links.replay && replayBar.input(*links.replay, m, event);
}

void Panels::benchmarkInput(const Moment& m, const SDL_Event& event) {
    Benchmark& run = *links.benchmark;
    if (run.done()) {
        links.requests.leave |= benchmarkPage.input(event);
    } else if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_ESCAPE) {
        run.stop(m);
    }
}

void Panels::step(const Moment& m, const Held& held) {
    if (links.replay) replayBar.step(*links.replay, m, held);
}

void Panels::layOut(const Moment& m) {
    links.control.hudRects.replayBar = links.replay ? ReplayBarRects(m.layout).bar : Rect();
}

Rect Panels::drawStatus(const Moment& m) const {
    const Rect mustBeRead = drawStatusTexts(links, m);
    if (links.replay)
        replayBar.draw(links.gpu, *links.replay, m,
                       coversView() ? panel_look::nowhere : links.pointer.pointerRaw);
    return mustBeRead;
}

void Panels::drawModal(const Moment& m) {
    if (menu.isOpen()) {
        const int guests = links.net ? links.net->guests() : 0;
        menu.warning = guests > 0 ? leavingCloses(guests) : "";
        menu.draw(links.gpu, m.layout.window, links.pointer.pointerRaw, wayOut(m), m.layout.overlayScale);
    }
    if (links.benchmark && links.benchmark->done()) benchmarkPage.draw(links, m);
    settingsScreens.draw(m.layout.window);
}

}  // namespace vh::client
