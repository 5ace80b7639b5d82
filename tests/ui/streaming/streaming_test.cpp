/*
 * These tests drive the streaming panel as a player would, with key, text and mouse events sent to
 * its input, and judge it by the settings it writes, the pixels it draws and the stream it sends.
 * Desk supplies the panel with a window surface, a clock it controls, a temporary settings file
 * and a key store held in memory. One test streams to a local Receiver and then checks the
 * recording as well as the files left on disk. The last two need no panel: they feed made-up
 * stream statuses to the upload monitor and the banner text.
 */
#include "ui/streaming/streaming.h"

#include "tests/support/stream/hand_store.h"
#include "tests/support/stream/receiver.h"
#include "tests/support/ui/surface.h"
#include "ui/settings/settings_store.h"
#include "ui/streaming/panel_layout.h"

#include <gtest/gtest.h>
#include <optional>
#include <tuple>
#include <utility>

namespace vh {
namespace {

using namespace test;
using namespace stream_panel;

// The order of the members matters: the settings file lies inside the temporary folder, and the
// panel is built from the settings and the store, so each has to stand after what it uses.
struct Desk : Surface {
    explicit Desk(video::StreamService service = video::StreamService::builtIn())
        : Surface(640, 360), panel(gpu, settings, clock, store, std::move(service)) {}

    // The area is in the layout's own units and is first turned into window coordinates. The press
    // lands 5 pixels inside its top left corner, and the panel has to report it as taken even
    // where it changes nothing.
    void click(const Rect& area, Uint8 button = SDL_BUTTON_LEFT) {
        const Rect at = Layout(size()).toWindow(area);
        EXPECT_TRUE(panel.input(mouseDown(at.x + 5, at.y + 5, button)));
    }
    // Reads the file through a second store, so a test sees what has reached the disk and not just
    // what the panel holds in memory.
    Settings saved() const { return SettingsStore(settings.path()).value; }

    TempFolder home;
    SettingsStore settings{home.path / "settings.ini"};
    std::shared_ptr<HandStore> store = std::make_shared<HandStore>();
    Streaming panel;
};

TEST(Streaming, TakesInputOnlyWhileItIsOpenButNeverHoldsAKeyDown) {
    Desk desk;
    EXPECT_FALSE(desk.panel.input(keyDown(SDLK_v)));
    EXPECT_TRUE(desk.panel.input(keyDown(SDLK_F9)) && desk.panel.shown());
    // A release passes through even while the panel is open. A key that went down before the panel
    // opened could otherwise seem held for ever to whatever lies below.
    EXPECT_FALSE(desk.panel.input(keyUp(SDLK_v)));
    for (const SDL_Event& event : {keyDown(SDLK_a), typed("a"), mouseDown(1, 1), mouseUp(1, 1), wheel(1)})
        EXPECT_TRUE(desk.panel.input(event));
    EXPECT_TRUE(desk.panel.input(keyDown(SDLK_ESCAPE)));
    EXPECT_FALSE(desk.panel.shown());
}

TEST(Streaming, RowsStepThroughWhatTheServiceTakesAndAreSaved) {
    struct Step {
        Rect area;
        Uint8 button;
        int resolution, fps, kbps;
    };
    constexpr Uint8 left = SDL_BUTTON_LEFT, right = SDL_BUTTON_RIGHT;
    Desk desk;
    desk.panel.input(streamingPanelRequest());
    // Each step goes on from the one before. Left steps a row forwards and right backwards, and
    // the bitrate goes round at its ends: from 14000, left leads to 3000, right from there back to
    // 14000, and right again to 12000. A new resolution or frame rate brings its own bitrate, as
    // 17000 turns into 14000 when 60 frames become 30.
    for (const Step& step : {Step{resolutionRow, right, 4, 60, 4000},  // A window of 360 lines gets no more.
                             {resolutionRow, right, 3, 60, 30000},
                             {recommended, right, 3, 60, 30000},
                             {recommended, left, 3, 60, 50000},
                             {resolutionRow, right, 2, 60, 34000},
                             {resolutionRow, right, 1, 60, 17000},
                             {frameRate, left, 1, 30, 14000},
                             {bitrate, left, 1, 30, 3000},
                             {bitrate, right, 1, 30, 14000},
                             {bitrate, right, 1, 30, 12000}}) {
        desk.click(step.area, step.button);
        const Settings saved = desk.saved();
        EXPECT_EQ(std::tuple(saved.streamResolution, saved.streamFps, saved.streamBitrate),
                  std::tuple(step.resolution, step.fps, step.kbps));
    }
}

TEST(Streaming, GoesLiveByItsButtonsAndKeepsPanelAndKeyToItself) {
    Receiver receiver;
    Desk desk(receiver.service());
    video::Stream& stream = desk.panel.stream();
    desk.panel.input(keyDown(SDLK_F9));
    desk.click(startStop);
    EXPECT_FALSE(stream.active()) << "without a key";

    // Ctrl+A selects the wrong text, so the next typing replaces it. The ä is two bytes in UTF-8
    // and one backspace removes both, which leaves "hush-hush".
    for (const SDL_Event& event : {typed("wrong"), keyDown(SDLK_a, KMOD_LCTRL), typed("hush-"),
                                   typed("hush\xC3\xA4"), keyDown(SDLK_BACKSPACE)})
        desk.panel.input(event);
    ASSERT_TRUE(desk.panel.waitKeyStore(std::chrono::minutes(1)));
    // The order counts: the remember and local copy choices come before the start, and the last
    // click comes after it, to show that a running stream keeps its resolution.
    for (const Rect& area : {rememberRow, localCopyRow, frameRate, startStop, resolutionRow})
        desk.click(area);
    EXPECT_EQ(desk.saved().streamResolution, 5) << "no choice changes under a running stream";

    std::optional<std::int64_t> framesBefore;
    // The picture is captured before the panel is drawn over it. That keeps the panel, and the key
    // typed into it, out of the stream: further down the window's centre is not blue, while the
    // recording's centre is.
    ASSERT_TRUE(eventually([&] {
        desk.clock.sleep(std::chrono::milliseconds(40));
        desk.gpu.clear({0, 0, 255, 255});
        desk.panel.capture();
        desk.panel.draw();
        // The count starts after the first captured picture, so the 12 further frames prove that
        // the stream keeps moving.
        if (!framesBefore) framesBefore = stream.status().frames;
        return stream.status().frames > *framesBefore + 12;
    }));
    desk.show("streaming-panel");
    EXPECT_NE(desk.pixel(320, 180), (SDL_Color{0, 0, 255, 255}));
    // The banner takes no room while the panel is open, 40 pixels once it is closed over a running
    // stream, and none again when the stream has ended.
    EXPECT_EQ(desk.panel.bannerBottom(), 0);
    desk.click(backButton);
    EXPECT_EQ(desk.panel.bannerBottom(), 40);
    stream.stop();
    // The stream may still be active when stop returns, so the end has to be awaited.
    ASSERT_TRUE(eventually([&] { return !stream.active(); }));
    EXPECT_EQ(desk.panel.bannerBottom(), 0);

    receiver.stop();
    EXPECT_PRED2(looksLike, receiver.recording("hush-hush").pixel(320, 180), blue);
    ASSERT_TRUE(desk.panel.waitKeyStore(std::chrono::minutes(1)));
    EXPECT_EQ(desk.store->kept, "hush-hush");
    EXPECT_TRUE(desk.saved().streamRememberKey);
    // The key may lie in the store but in no file. Counting the files makes sure that the search
    // had something to look through.
    int files = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(desk.home.path)) {
        if (!entry.is_regular_file()) continue;
        ++files;
        EXPECT_FALSE(fileHolds(entry, "hush-hush")) << entry;
    }
    EXPECT_EQ(files, 2) << "the settings and the local copy";
}

TEST(UploadMonitor, WarnsAfterThreeSlowSecondsAndUntilFiveGoodOnes) {
    // For each second: '#' sends for 60 % of it, 'l' for 15 % with late frames, 'e' has late frames only.
    for (const auto& [seconds, warnings] : {std::pair<std::string, std::string>{"######.....", ".....!!!!!."},
                                            {"...l.l.l", ".......!"},
                                            {"...eeeee", "........"}}) {
        UploadMonitor monitor;
        video::StreamStatus status;
        std::uint64_t now = 5000;
        monitor.observe(status, now);
        status = {.active = true, .state = "LIVE - CPU FALLBACK"};
        std::string seen;
        for (const char second : seconds) {
            // 750,000 bytes in each second are 6,000,000 bits, hence the 6000 kbit/s expected at
            // the end.
            status.bytes += 750'000;
            status.sendMicros += second == '#' ? 600'000 : second == 'l' ? 150'000 : 1000;
            status.late += second == 'l' || second == 'e';
            monitor.observe(status, now += 1000);
            seen += monitor.uploadSlow() ? '!' : '.';
        }
        EXPECT_EQ(seen, warnings);
        EXPECT_EQ(monitor.uploadKbps(), 6000);
    }
}

TEST(Banner, TellsOfARunningOrFailedStream) {
    // The slow upload takes the place of the note on the local copy, and a failure leaves that
    // note out too. An empty key name adds no dash at the end, and a status without a state gives
    // no banner.
    const video::StreamStatus saving{.active = true, .state = "LIVE", .copyState = "SAVING LOCAL COPY"};
    EXPECT_EQ(bannerText(saving, false, "F9"), "STREAM LIVE - SAVING LOCAL COPY - F9");
    EXPECT_EQ(bannerText(saving, true, ""), "STREAM LIVE - UPLOAD CAN'T KEEP UP - LOWER THE BITRATE");
    EXPECT_EQ(bannerText({.state = "FAILED - ENCODER ERROR", .copyState = "LOCAL COPY SAVED"}, false, "F9"),
              "STREAM FAILED - ENCODER ERROR - F9");
    EXPECT_EQ(bannerText({}, false, "F9"), "");
}

}  // namespace
}  // namespace vh
