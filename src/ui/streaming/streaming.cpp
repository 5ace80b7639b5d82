/*
 * Joins the panel, the stream, the settings and the key memory. `input` turns events into changes
 * of the settings or of `key`, `draw` takes in the key store's answers and shows the result, and
 * `capture` feeds the stream whether or not the panel is open. Typed characters stay in `key`
 * until `close` or a successful `start` syncs them, while pasting and clearing sync at once.
 * `StreamChoices` is made anew for each use, so it sees the present window and settings.
 */
#include "ui/streaming/streaming.h"

#include "base/files.h"
#include "base/strings.h"
#include "base/utf8.h"
#include "platform/wall_clock.h"
#include "ui/settings/hotkeys.h"
#include "ui/settings/settings_store.h"
#include "ui/streaming/panel_drawing.h"
#include "ui/streaming/panel_layout.h"

#include <SDL_clipboard.h>
#include <algorithm>
#include <utility>

namespace vh {

using namespace stream_panel;

Streaming::Streaming(Gpu& target, SettingsStore& store, const WallClock& wallClock,
                     std::shared_ptr<credstore::Store> keyStore, video::StreamService service)
    : gpu(target),
      settings(store),
      clock(wallClock),
      live(std::move(service)),
      keyMemory(std::move(keyStore), store.value.streamRememberKey) {
    choices().raiseBitrateForFixedSize();
    // Without a remembered key the store is left alone until `show` opens the panel.
    if (keyMemory.remember()) keyMemory.check();
}

Streaming::~Streaming() {
    // Closing hands over a key that was typed but not synced; the destructor of `keyMemory` then
    // gives the write time to finish.
    if (open) close();
}

// A running stream keeps the size that it was started with, whatever becomes of the window.
StreamChoices Streaming::choices() const {
    using enum StreamChoices::Limit;
    const video::StreamStatus status = live.status();
    const PixelSize window = status.active ? PixelSize{status.width, status.height} : gpu.outputSize();
    return {settings.value, window, live.service().limitsBitrate() ? Recommended : None};
}

// ---- Events

bool Streaming::input(const SDL_Event& event) {
    if (asksForPanel(event)) {
        open ? close() : show();
        return true;
    }
    // Comes before the test of `open`, since a stream also runs with the panel closed. The event
    // is not used up here.
    if (event.type == SDL_RENDER_TARGETS_RESET || event.type == SDL_RENDER_DEVICE_RESET) frames.release();
    if (!open) return false;
    // Answers are taken in first, so that a loaded key is in place before the event acts on it. A
    // character typed into the empty field would make `poll` leave the stored key out.
    pollKeys();
    switch (event.type) {
        case SDL_KEYDOWN:
            keyDown(event.key.keysym);
            return true;
        case SDL_TEXTINPUT:
            if (keyFocus && key.size() < video::longestStreamKey) key.append(event.text.text);
            return true;
        case SDL_MOUSEBUTTONDOWN:
            click(event.button);
            return true;
        case SDL_MOUSEBUTTONUP:
        case SDL_MOUSEMOTION:
        case SDL_MOUSEWHEEL:
            return true;
        default:
            // The release of a key goes on to the screen below too. It may have seen the press before the
            // panel opened, and would otherwise keep the microphone open.
            return false;
    }
}

bool Streaming::asksForPanel(const SDL_Event& event) const {
    if (event.type == SDL_USEREVENT) return event.user.code == streamingPanelEvent;
    // Repeats are ignored, or holding the key down would open and close the panel in turn.
    return event.type == SDL_KEYDOWN && !event.key.repeat &&
           streamingPanelPress(settings.value.hotkeys, event.key.keysym.sym, event.key.keysym.mod,
                               SDL_IsTextInputActive());
}

void Streaming::show() {
    // Has to be read before `focusKey` switches text input on or off.
    textInputWasOn = SDL_IsTextInputActive();
    keyMemory.check();
    open = true;
    focusKey(!live.active());
}

void Streaming::close() {
    keyMemory.sync(key);
    open = false;
    focusKey(false);
    // Comes after `focusKey`, which has just stopped text input, and gives it back to the screen
    // that was using it.
    if (textInputWasOn) SDL_StartTextInput();
}

// The key never has the focus while a stream is active.
void Streaming::focusKey(bool on) {
    keyFocus = on;
    on ? SDL_StartTextInput() : SDL_StopTextInput();
}

void Streaming::keyDown(const SDL_Keysym& pressed) {
    if (pressed.sym == SDLK_ESCAPE) return close();
    if (!keyFocus) return;
    const bool ctrl = (pressed.mod & KMOD_CTRL) != 0;
    if (pressed.sym == SDLK_BACKSPACE) key.cut(lastCharacterAt(key.view()));
    if (ctrl && pressed.sym == SDLK_v) pasteKey();
    // Clears the field. If the key is remembered, syncing an empty one erases it from the store
    // too.
    if (ctrl && pressed.sym == SDLK_a) {
        key.clear();
        keyMemory.sync(key);
    }
}

void Streaming::stepChoice(const auto& hits, int step) {
    if (hits(resolutionRow)) choices().stepResolution(step);
    else if (hits(frameRate)) choices().toggleFrameRate();
    else if (hits(bitrate)) choices().stepBitrate(step);
    else if (hits(encoder)) choices().toggleEncoder();
    else return;
    // The old notice goes before `capBitrate`, which may set a new one. The cap depends on the
    // choice just made, and saving comes last so that the lowered bitrate is what gets stored. A
    // click on none of the rows has returned by now and changes nothing.
    notice.clear();
    focusKey(false);
    capBitrate();
    settings.save();
}

void Streaming::click(const SDL_MouseButtonEvent& press) {
    const Layout layout(gpu.outputSize());
    const auto hits = [&](const Rect& area) { return layout.toWindow(area).holds(press); };
    // The button lies over the bitrate row, so a press on it hits both. Knowing this first keeps
    // either mouse button from stepping the bitrate there.
    const bool onRecommended = choices().limited() && hits(recommended);
    if (press.button == SDL_BUTTON_RIGHT && !live.active() && !onRecommended) stepChoice(hits, -1);
    if (press.button != SDL_BUTTON_LEFT) return;

    if (hits(backButton)) return close();
    if (hits(rememberRow)) return toggleRemember();
    if (hits(startStop)) return live.active() ? live.stop() : start();
    // Going back, the remember box and stopping work during a stream; everything below would
    // change what it was started with.
    if (live.active()) return;
    // Tested before `keyRow`, which it overlaps.
    if (hits(paste)) return pasteKey();
    if (hits(keyRow)) return focusKey(true);
    if (hits(localCopyRow)) {
        settings.value.streamLocalCopy = !settings.value.streamLocalCopy;
        settings.save();
    } else if (onRecommended) {
        settings.value.streamBitrate = choices().capKbps();
        notice.clear();
        settings.save();
    } else {
        stepChoice(hits, 1);
    }
}

void Streaming::pasteKey() {
    // SDL returns a copy that the caller has to free.
    const std::unique_ptr<char, void (*)(void*)> clipboard(SDL_GetClipboardText(), SDL_free);
    const std::string_view text = clipboard ? clipboard.get() : "";
    if (text.empty()) {
        errorText = "CLIPBOARD IS EMPTY";
        return;
    }
    key = Secret(text.substr(0, video::longestStreamKey));
    // `text` points into this buffer, so the key has to be taken out before the wipe. Only SDL's
    // copy is cleared; the clipboard keeps its contents.
    wipe(clipboard.get(), text.size());
    errorText.clear();
    focusKey(true);
    keyMemory.sync(key);
}

void Streaming::toggleRemember() {
    // Refused only while the store is not ready, and then the click asks it again instead.
    if (!keyMemory.setRemember(!keyMemory.remember(), key)) keyMemory.check();
    // Brings the new choice into the settings without waiting for the next frame.
    pollKeys();
}

void Streaming::start() {
    // Before `config`, which copies the bitrate.
    if (capBitrate()) settings.save();
    video::StreamConfig config = choices().config();
    config.key = key;
    if (settings.value.streamLocalCopy) config.copyDir = utf8(settings.videoDir());

    const PixelSize window = gpu.outputSize();
    // The window is tested even for a fixed resolution, whose size says nothing about it.
    if (std::min(window.w, window.h) < 2 ||
        std::max(config.width, config.height) > video::largestStreamSide) {
        errorText = "RESOLUTION MUST BE BETWEEN 2 AND 8192 PIXELS";
    } else if (settings.value.streamLocalCopy && config.copyDir.empty()) {
        errorText = "NO USER FOLDER FOR A LOCAL COPY - UNTICK SAVE A LOCAL COPY";
    } else if (!live.start(config)) {
        errorText = "ENTER A VALID YOUTUBE STUDIO STREAM KEY";
    } else {
        errorText.clear();
        notice.clear();
        focusKey(false);
        // Reached only when the stream has started, so a key that was turned down is not written
        // at this point.
        keyMemory.sync(key);
    }
}

// Returns whether the setting was changed, and leaves saving to the caller, who may have more to
// store.
bool Streaming::capBitrate() {
    if (!choices().capBitrate()) return false;
    notice = "BITRATE LOWERED TO YOUTUBE'S " + std::to_string(settings.value.streamBitrate) + " KBPS MAXIMUM";
    return true;
}

void Streaming::pollKeys() {
    keyMemory.poll(key);
    if (std::string error = keyMemory.takeError(); !error.empty()) errorText = std::move(error);
    // The memory can change its mind by itself: when erasing fails, it remembers again. The
    // setting follows it here, and the file is written only if the old value differs.
    if (std::exchange(settings.value.streamRememberKey, keyMemory.remember()) != keyMemory.remember())
        settings.save();
}

bool Streaming::waitKeyStore(std::chrono::milliseconds patience) {
    const bool idle = keyMemory.waitIdle(patience);
    // Applies the answers that came during the wait, even if it ran out of time.
    pollKeys();
    return idle;
}

// ---- Frames

void Streaming::capture() {
    gpu.resetState();
    // From nanoseconds to microseconds.
    frames.capture(live, clock.ns() / 1000);
}

void Streaming::draw(WindowPoint bannerCorner) {
    const video::StreamStatus status = live.status();
    // Observed in every frame, with the panel closed too, because the banner also depends on
    // `uploadSlow`.
    upload.observe(status, clock.ms());
    if (open) return drawPanel(status);
    if (const std::string text = banner(status); !text.empty()) drawBanner(gpu, text, bannerCorner);
}

void Streaming::drawPanel(const video::StreamStatus& status) {
    pollKeys();
    // The window may have been resized since the last frame, and the cap depends on it. A running
    // stream has a fixed size and is left alone.
    if (!status.active && capBitrate()) settings.save();
    const StreamChoices chosen = choices();
    const Settings& now = settings.value;
    // `Content` holds references and views into this object and the locals, so it is good for this
    // call only.
    stream_panel::drawPanel(gpu, {.status = status,
                                  .upload = upload,
                                  .keyMemory = keyMemory,
                                  .keyLength = key.size(),
                                  .keyFocus = keyFocus,
                                  .sizePrefix = chosen.sizePrefix(),
                                  .size = chosen.size(),
                                  .fps = now.streamFps,
                                  .kbps = now.streamBitrate,
                                  .limited = chosen.limited(),
                                  .atLimit = now.streamBitrate == chosen.capKbps(),
                                  .cpuEncoder = now.streamCpuEncoder,
                                  .localCopy = now.streamLocalCopy,
                                  .error = errorText,
                                  .notice = notice});
}

std::string Streaming::banner(const video::StreamStatus& status) const {
    const KeyChord chord = effectiveChord(settings.value.hotkeys, Act::Streaming);
    // A chord with key 0 has no name to show, so the banner gets an empty text.
    return bannerText(status, upload.uploadSlow(), chord.key == 0 ? "" : raised(chordName(chord)));
}

// Has to agree with `draw`, which shows no banner while the panel is open or the text is empty.
float Streaming::bannerBottom() const { return open || banner(live.status()).empty() ? 0 : bannerEnd; }

}  // namespace vh
