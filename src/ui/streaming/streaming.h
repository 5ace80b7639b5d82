#pragma once

#include "media/video/stream.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/streaming/frame_capture.h"
#include "ui/streaming/key_memory.h"
#include "ui/streaming/stream_choices.h"
#include "ui/streaming/upload_monitor.h"

namespace vh {

class SettingsStore;
class WallClock;

// The one live stream of the program, and the panel in which the player sets it up, starts and stops it. The
// stream goes on when the panel is closed; a banner then tells of it. Main thread only.
class Streaming final : public ScreenOverlay {
  public:
    Streaming(Gpu& gpu, SettingsStore& settings, const WallClock& clock,
              std::shared_ptr<credstore::Store> keyStore = streamKeyStore(),
              video::StreamService service = video::StreamService::builtIn());
    ~Streaming();

    bool input(const SDL_Event& event) override;
    void capture() override;
    // Draws the panel, or else the banner if there is one.
    void draw() override { draw({}); }
    void draw(WindowPoint bannerCorner);
    bool shown() const override { return open; }

    // How far the banner reaches below its corner, or 0 while there is none.
    float bannerBottom() const;
    // The audio taps feed it.
    video::Stream& stream() { return live; }
    // Waits for the password store and takes its answers. False if it is still at work after that time.
    bool waitKeyStore(std::chrono::milliseconds patience);

  private:
    bool asksForPanel(const SDL_Event& event) const;
    void show();
    void close();
    void focusKey(bool on);
    void keyDown(const SDL_Keysym& pressed);
    void click(const SDL_MouseButtonEvent& press);
    void stepChoice(const auto& hits, int step);
    void pasteKey();
    void toggleRemember();
    void start();
    void pollKeys();
    bool capBitrate();
    StreamChoices choices() const;
    std::string banner(const video::StreamStatus& status) const;
    void drawPanel(const video::StreamStatus& status);

    Gpu& gpu;
    SettingsStore& settings;
    const WallClock& clock;

    video::Stream live;
    FrameCapture frames{gpu};
    UploadMonitor upload;
    StreamKeyMemory keyMemory;

    Secret key;
    bool open = false, keyFocus = false;
    bool textInputWasOn = false;  // The screen below gets its typing back as it had it.
    std::string errorText, notice;
};

}  // namespace vh
