/*
 * Runs one page of settings: it builds the rows, lays them out, draws them and turns events into
 * changed values. `render` and `input` both begin with `catchUp`, which takes in finished
 * background work and places the rows, so that hit tests use the same layout as drawing. An event
 * goes to an open prompt first, then to the folder choice and the name entry, and only then to the
 * open list, the rows and the buttons. Most changes end in `commit`, which applies and saves them;
 * a drag applies each step and saves in `endDrag`.
 */
#include "ui/options/options_screen.h"

#include "media/voice/voice_engine.h"
#include "ui/options/row_drawing.h"
#include "ui/options/row_layout.h"
#include "ui/settings/settings_store.h"

#include <algorithm>

namespace vh {

using namespace options;
using Kind = Control::Kind;

// Members are initialised in the order of their declaration. `folder` and `music` come after
// `setup` and must read from it, as `given` has been moved from by then.
OptionsScreen::OptionsScreen(Gpu& device, SettingsStore& settings, OptionsSetup given)
    : gpu(device),
      store(settings),
      setup(std::move(given)),
      name(store),
      folder(store, setup.folder),
      music(store.value.customMusic, setup.pickMusic) {
    build(setup.channels);
    if (setup.voice) setup.voice->setMonitoring(setup.page == OptionsPage::Voice);
}

OptionsScreen::~OptionsScreen() {
    // Name and drag are finished while the store and the rows still exist, because both may save
    // and `endDrag` reads the dragged row.
    name.end();
    endDrag();
    if (setup.voice) setup.voice->setMonitoring(false);
}

void OptionsScreen::build(int channels) {
    // `dragged` points into `controls`, so the drag has to end before the rows are replaced below.
    endDrag();
    openList.reset();
    devices.refresh(setup.page);
    Settings& settings = store.value;
    Rows page;
    switch (setup.page) {
        case OptionsPage::Graphics:
            addGraphicsRows(page, settings, gpu.budget);
            break;
        case OptionsPage::Interface:
            addInterfaceRows(page, settings);
            break;
        case OptionsPage::Game:
            addPlayerRows(page, settings, setup.folder);
            addPerformanceRows(page, settings, platform::detectCpus(), platform::detectCcds());
            break;
        case OptionsPage::Voice:
            addVoiceRows(page, settings, devices, setup);
            break;
        case OptionsPage::Audio:
            // The constructor passes the channel count from the setup. A rebuild passes 0, so the
            // count is detected again for the new device.
            addAudioRows(page, settings, devices, channels > 0 ? channels : detectOutputChannels(),
                         [this] { switchDevice(); });
            addMusicRows(page, setup.musicGroups);
            break;
    }
    controls = std::move(page.list);
}

// Takes in what has happened since the last frame or event.
void OptionsScreen::catchUp(PixelSize window) {
    // The rebuild comes first because new rows have no places until `layOut` runs. The open list
    // goes last, as it is placed by the finished panel.
    if (std::exchange(rebuildPending, false)) build(0);
    if (folder.poll()) restartPrompt.open = true;
    if (music.poll()) commit();
    layOut(controls, setup.page, window, panel);
    if (openList) openList->place(panel);
}

const Control* OptionsScreen::rowAt(SDL_FPoint point) const {
    // Rows scrolled out of sight keep their rectangles, which can lie under the title or the
    // buttons. The second test keeps them from being hit there.
    for (const Control& row : controls)
        if (row.rect.holds(point) && panel.list.holds(point)) return &row;
    return nullptr;
}

// Compares the whole settings with what `resetPage` would store, so it is true exactly when a
// reset would change nothing.
bool OptionsScreen::atDefaults() const { return pageDefaults(setup.page, store.value) == store.value; }

void OptionsScreen::render(PixelSize window) {
    catchUp(window);
    const look::InSpace scaled(gpu, panel.space);
    panel.drawFrame(gpu, titleOf(setup.page));
    drawRows();
    // A drag goes on when the pointer leaves the row, so the dragged row keeps its help text.
    const Control* const explained = dragged ? dragged : rowAt(pointer);
    if (!openList && explained && explained->help) drawHelp(gpu, *explained, panel);
    panel.drawScrollBarAndButtons(gpu, !atDefaults());
    if (openList) openList->draw(gpu);
    drawPrompts();
}

void OptionsScreen::drawRows() {
    const look::Clipped clip(gpu, panel.list);
    for (const Control& row : controls) {
        if (!panel.shows(row.rect)) continue;
        drawRow(gpu, row);
        if (row.kind == Kind::PlayerName) name.draw(gpu, row);
        if (row.kind == Kind::DataFolder) folder.draw(gpu, row);
        if (row.kind == Kind::MusicTrack) music.draw(gpu, row);
    }
}

void OptionsScreen::drawPrompts() {
    // Both prompts can be open at once, since folder news may arrive while the other is waiting.
    // The restart prompt is drawn on top, and `input` serves it first.
    if (defaultsPrompt.open) defaultsPrompt.render(gpu, panel, {resetWarning(setup.page)});
    if (!restartPrompt.open) return;
    const std::string path = fitPath(store.value.dataDir, look::valueSize, PromptBox::lineWidth(panel));
    restartPrompt.render(gpu, panel,
                         {.lines = {"THE GAME WILL USE", path, "AFTER IT RESTARTS. PLOTWRIGHT USES IT TOO."},
                          .title = "GAME DATA FOLDER CHANGED",
                          .yesLabel = "RESTART NOW",
                          .noLabel = "LATER",
                          .highlight = 1});
}

bool OptionsScreen::input(const SDL_Event& event, PixelSize window) {
    catchUp(window);
    // A yes is both remembered for `restartRequested` and returned, which tells the owner to close
    // the screen. While a prompt is open, nothing below it receives the event.
    if (restartPrompt.open) return restart = restartPrompt.confirms(event, panel.space);
    if (defaultsPrompt.open) {
        if (defaultsPrompt.confirms(event, panel.space)) resetPage();
        return false;
    }
    // These two come before the checks below, so that the pointer stays current and a drag ends
    // even while the folder choice or the name entry holds back other events.
    if (event.type == SDL_MOUSEMOTION) movePointer(event.motion);
    if (event.type == SDL_MOUSEBUTTONUP && event.button.button == SDL_BUTTON_LEFT) endDrag();
    // The order matters: while a folder is being chosen the name entry gets nothing, and an event
    // that the entry takes does not reach `handle`.
    return !folder.choosing() && !name.takes(event) && handle(event);
}

bool OptionsScreen::handle(const SDL_Event& event) {
    if (look::isKey(event, SDLK_ESCAPE)) {
        // The first Escape closes an open list, and only the next one closes the screen.
        if (!openList) return true;
        openList.reset();
    }
    if (event.type == SDL_MOUSEWHEEL) turnWheel(event.wheel.y);
    if (const auto right = panel.space.pressOf(event, SDL_BUTTON_RIGHT)) clickRight(*right);
    const auto left = panel.space.pressOf(event);
    return left && clickLeft(*left);
}

void OptionsScreen::movePointer(const SDL_MouseMotionEvent& motion) {
    pointer = panel.space.toUnits(motion.x, motion.y);
    // The button state is checked too, as a release outside the window may not have been reported.
    if (dragged && (motion.state & SDL_BUTTON_LMASK) && dragged->isEnabled()) dragTo(pointer.x);
}

void OptionsScreen::turnWheel(int steps) {
    // SDL counts turns away from the user as positive, and these move towards the top: two steps
    // lower the scroll by 84. The panel's value may leave its range until `place` clamps it.
    if (openList) openList->scrollBy(-steps * wheelStep);
    else panel.scroll -= steps * wheelStep;
}

bool OptionsScreen::clickLeft(SDL_FPoint point) {
    // Every left click ends the name entry first. A click on the name itself then begins a new one
    // in `clickRow`, with everything selected.
    name.end();
    if (openList && clickOpenList(point)) return false;
    // At the defaults there is nothing to reset, so the greyed button opens no prompt.
    if (panel.defaultsButton.holds(point)) defaultsPrompt.open = !atDefaults();
    if (const Control* row = rowAt(point); row && row->isEnabled()) clickRow(*row, point);
    return panel.backButton.holds(point);
}

void OptionsScreen::clickRight(SDL_FPoint point) {
    // With a list open, a right click only closes it and does not reach the row beneath.
    if (openList) return openList.reset();
    if (const Control* row = rowAt(point); row && row->kind == Kind::Toggle && row->isEnabled())
        clickRow(*row, point);
}

// Closes the list. Returns false when the click was meant for something else.
bool OptionsScreen::clickOpenList(SDL_FPoint point) {
    const Control& row = openList->row;
    const std::optional<int> entry = openList->entryAt(point);
    openList.reset();
    // A click on the list's own row counts as used, or `clickRow` would open the list again at
    // once. A click anywhere else is passed on.
    if (!entry) return row.rect.holds(point);
    row.set(*entry);
    commit();
    return true;
}

void OptionsScreen::clickRow(const Control& row, SDL_FPoint point) {
    const float scale = panel.space.scale;
    switch (row.kind) {
        case Kind::Slider:
            // The pointer stays valid until `build` replaces the rows. The first step follows at
            // once, so a plain click also moves the slider to that point.
            dragged = &row;
            dragStartValue = row.get();
            return dragTo(point.x);
        case Kind::Toggle:
            // Values are floats, so a toggle counts as on above 0.5 rather than by an exact
            // comparison.
            row.set(row.get() > 0.5F ? 0 : 1);
            return commit();
        case Kind::Button:
            if (row.action) row.action();
            return;
        case Kind::Choice:
            devices.refresh(setup.page);
            openList.emplace(row);
            return;
        case Kind::PlayerName:
            // Rows are laid out in units while `begin` expects pixels: at scale 1.5, an x of 100
            // becomes 150.
            return name.begin(
                gpu, {row.rect.x * scale, row.rect.y * scale, row.rect.w * scale, row.rect.h * scale});
        case Kind::DataFolder:
            return folder.click(row, point);
        case Kind::MusicTrack:
            // This is true only for CLEAR. A chosen file arrives later through `poll` and is
            // committed in `catchUp`.
            if (music.click(row, point)) commit();
            return;
        case Kind::Heading:
        case Kind::Meter:
        case Kind::Info:
            return;
    }
}

// A drag is put into force at every step, but saved only at its end.
void OptionsScreen::dragTo(float x) {
    // For a row from x 200 with width 100, a pointer at 250 gives 0.5, which is 5 in a range from
    // 0 to 10. Beyond the ends the value stays at the limit, and the minimum width avoids a
    // division by zero.
    const float share = std::clamp((x - dragged->rect.x) / std::max(dragged->rect.w, 1.0F), 0.0F, 1.0F);
    dragged->set(dragged->lo + (dragged->hi - dragged->lo) * share);
    if (setup.changed) setup.changed();
}

void OptionsScreen::endDrag() {
    // Clearing `dragged` first makes repeated calls harmless. A drag that returns to its starting
    // value saves nothing.
    const Control* const row = std::exchange(dragged, nullptr);
    if (row && row->get() != dragStartValue) store.save();
}

void OptionsScreen::resetPage() {
    const std::string deviceBefore = store.value.audioDevice;
    // The settings are assigned in place, because the name entry and the music rows hold
    // references into them.
    store.value = pageDefaults(setup.page, store.value);
    // The new device has to be set before `commit` calls the owner, so that the changed settings
    // meet the right device.
    if (store.value.audioDevice != deviceBefore) switchDevice();
    commit();
}

void OptionsScreen::switchDevice() {
    setAudioDevice(store.value.audioDevice);
    // The rebuild waits for `catchUp`, because this function is also handed to the audio rows as a
    // callback. Building here could destroy the row whose setter is still running.
    rebuildPending = true;
    if (setup.deviceChanged) setup.deviceChanged();
}

void OptionsScreen::commit() {
    // The settings are put into force before they are saved, so the save also holds whatever the
    // owner's callback adjusts in them.
    if (setup.changed) setup.changed();
    store.save();
}

}  // namespace vh
