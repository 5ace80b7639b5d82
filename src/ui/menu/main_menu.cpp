/*
 * Runs the menu as a pile of pages of which the top one is drawn and gets events. Each turn of
 * `run` draws a frame, which fills `hots` with click areas, and then hands the waiting events to
 * `input`. Pages do not change the pile themselves: they set `closing`, `opening` or `choice` in
 * the shared Visit, and `input` acts on the first two once the handler has returned. The loop ends
 * when a choice is made or the pile is empty, so a page must be opened before `run`.
 */
#include "ui/menu/main_menu.h"

#include "media/voice/voice_engine.h"
#include "platform/quit.h"
#include "ui/gfx/events.h"
#include "ui/gfx/frame_pacer.h"
#include "ui/gfx/panel_scale.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/menu/benchmark_page.h"
#include "ui/menu/connect_page.h"
#include "ui/menu/replay_page.h"
#include "ui/menu/settings_hub.h"
#include "ui/options/voice_config.h"
#include "ui/screens/screen_loop.h"
#include "ui/settings/settings_store.h"
#include "ui/text/runtime_settings.h"

#include <chrono>
#include <utility>

namespace vh {

// The failure goes to the form's own error line, not to `notice`, so the player can go on typing
// at once.
void MainMenu::openConnect(const std::optional<menu::Connection>& earlier, std::string failure) {
    auto page = std::make_unique<menu::ConnectPage>(visit);
    if (earlier) page->form.resume(*earlier);
    page->form.error = std::move(failure);
    pages.push_back(std::move(page));
}

void MainMenu::openSettings() {
    std::vector<menu::SettingsHub::Item> items = menu::optionItems(visit, belongings);
    items.push_back({"BENCHMARK", [this] { return std::make_unique<menu::BenchmarkPage>(visit); }});
    items.push_back({"LOAD REPLAY", [this] { return std::make_unique<menu::ReplayPage>(visit); }});
    // This item opens no page: it passes a request to the overlay and returns null. Without an
    // overlay it is not listed.
    if (visit.overlay)
        items.push_back({"YOUTUBE STREAMING", [this] {
                             visit.overlay->input(streamingPanelRequest());
                             return nullptr;
                         }});
    pages.push_back(std::make_unique<menu::SettingsHub>(visit, std::move(items)));
}

void MainMenu::openBenchmark(std::string failure) {
    // The hub goes beneath the page, so that BACK leads to the settings and does not close the
    // menu.
    openSettings();
    pages.push_back(std::make_unique<menu::BenchmarkPage>(visit));
    notice = std::move(failure);
}

void MainMenu::openReplays(std::string failure) {
    openSettings();
    pages.push_back(std::make_unique<menu::ReplayPage>(visit, std::move(failure)));
}

MainMenu::Choice MainMenu::run() {
    applyRuntimeSettings(visit.gpu, visit.settings.value);
    ScreenLoop loop(visit, ScreenLoop::OnAir::ByTheScreen);
    FramePacer pacer(visit.clock);
    // Asks for the pointer once, so that the first frame can light the button under it before the
    // mouse has moved.
    visit.pointer = readPointer(visit.gpu);
    while (isOpen()) {
        if (platform::quitRequested()) return {.kind = Choice::Kind::Quit};
        draw(loop.beginFrame());
        loop.endFrame(std::chrono::milliseconds(1));
        pacer.wait(visit.gpu.window(), visit.settings.value);

        const ArtOptions before = visit.gpu.art;
        // isOpen is asked again before each event, because the last one may have closed the only
        // page and `input` needs a top page.
        for (SDL_Event event; isOpen() && loop.poll(event);) input(event);
        if (visit.gpu.art.smoothArt != before.smoothArt || visit.gpu.art.cursorFactor != before.cursorFactor)
            loop.loadCursors();
        tendVoice();
    }
    return std::move(visit.choice);
}

void MainMenu::tendVoice() {
    if (!belongings.voice) return;
    // Done in each turn of the loop, so a changed voice setting takes effect without a call from
    // the options page.
    belongings.voice->configure(voiceConfig(visit.settings.value));
    belongings.voice->update(false, false, {});
}

void MainMenu::input(const SDL_Event& event) {
    if (event.type == SDL_MOUSEMOTION) visit.pointer = WindowPoint(event.motion.x, event.motion.y);
    if (event.type == SDL_MOUSEBUTTONDOWN) visit.pointer = WindowPoint(event.button.x, event.button.y);
    // While a notice is up it takes all events. The press that clears it does not reach the page
    // or a button beneath.
    if (!notice.empty()) {
        if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_KEYDOWN) notice.clear();
        return;
    }
    const bool clicked = menu::isLeftPress(event) && hots.clickThrough(visit.pointer.x, visit.pointer.y);
    if (!clicked) pages.back()->input(event);

    // A button may point to a row or a page that is gone now. The next frame brings new ones.
    if (clicked || visit.closing || visit.opening) hots.clear();
    // Closing comes before opening, so a page that asks for both is replaced by the new one. The
    // exchange and the move also reset the wishes, or the next event would grant them again.
    if (std::exchange(visit.closing, false)) pages.pop_back();
    if (visit.opening) pages.push_back(std::move(visit.opening));
}

void MainMenu::draw(PixelSize window) {
    hots.clear();
    backdrop.draw(visit, window);
    if (visit.overlay) {
        visit.overlay->capture();  // No page goes on air: they show accounts and addresses.
        // The areas were cleared above, so no button of the page behind the overlay can be
        // clicked.
        if (visit.overlay->shown()) return;
    }
    menu::Pen pen{visit.gpu, hots, window, visit.pointer};
    pages.back()->draw(pen);
    if (!notice.empty()) pen.scaled(unitScale(window), [this](menu::Pen& larger) { larger.notice(notice); });
}

}  // namespace vh
