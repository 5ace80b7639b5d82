#include "ui/menu/main_menu.h"

#include "data/archives/vfs.h"
#include "net/wire/replay_header.h"
#include "net/wire/serializer.h"
#include "tests/support/temp_folder.h"
#include "tests/support/ui/surface.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/menu/replay_list.h"
#include "ui/settings/settings_store.h"

#include <chrono>
#include <gtest/gtest.h>

namespace vh {
namespace {

// The menu without any game data, on settings of its own.
struct MainMenuTest : testing::Test {
    test::TempFolder folder;
    test::Surface screen{1280, 720};
    hpi::Vfs data;
    SettingsStore settings{folder.path / "settings.ini"};
    MainMenu pages{{screen.gpu, data, settings, screen.clock}};

    void send(const SDL_Event& event) {
        pages.draw(screen.size());
        pages.input(event);
    }

    void addReplay(const std::string& name, int hoursOld) {
        net::Writer writer;
        net::writeReplayHeader(writer, {});
        writer.u32(90);
        std::filesystem::last_write_time(
            folder.write(name, writer.payload),
            std::filesystem::file_time_type::clock::now() - std::chrono::hours(hoursOld));
    }
};

TEST_F(MainMenuTest, NoPageGoesOnAir) {
    struct Camera final : ScreenOverlay {
        explicit Camera(test::Surface& watched) : surface(watched) {}
        void capture() override { pictures.push_back(surface.pixels()); }
        bool input(const SDL_Event&) override { return false; }
        void draw() override {}
        bool shown() const override { return false; }

        test::Surface& surface;
        std::vector<Bytes> pictures;
    } camera(screen);
    MainMenu streamed({screen.gpu, data, settings, screen.clock, &camera});
    for (const bool connect : {false, true}) {
        connect ? streamed.openConnect() : streamed.openSettings();
        screen.gpu.clear(test::opaqueBlack);
        streamed.draw(screen.size());
    }
    ASSERT_EQ(camera.pictures.size(), 2U);
    EXPECT_TRUE(camera.pictures[0] == camera.pictures[1] && camera.pictures[1] != screen.pixels());
}

TEST(ConnectPage, GrowsWithTheWindowAndItsButtonsWithIt) {
    const test::TempFolder folder;
    const hpi::Vfs data;
    for (const int scale : {1, 3}) {
        test::Surface screen(1280 * scale, 720 * scale);
        SettingsStore settings{folder.path / "settings.ini"};
        MainMenu menu({screen.gpu, data, settings, screen.clock});
        menu.openConnect();
        menu.draw(screen.size());
        screen.show("menu-connect-" + std::to_string(scale));
        menu.input(test::mouseDown(295 * scale, 554 * scale));
        EXPECT_FALSE(menu.isOpen()) << "BACK, at scale " << scale;
    }
}

TEST_F(MainMenuTest, ReplaysAreListedNewestFirstAndAScrolledRowChoosesItsOwnFile) {
    for (int age = 0; age < 13; ++age) addReplay(std::to_string(age) + ".vhrep", age);
    addReplay("shouted.VHREP", 20);
    folder.write("garbage.vhrep", "no replay");
    ASSERT_EQ(menu::scanReplays(folder.path).playable.size(), 13U);

    pages.openReplays("");
    send(test::wheel(-50));
    send(test::mouseDown(640, 140));
    screen.show("menu-replays");
    EXPECT_EQ(std::filesystem::path(pages.choice().replayPath).filename(), "3.vhrep");
    EXPECT_FALSE(pages.isOpen());
}

TEST_F(MainMenuTest, EscapeLeadsFromTheReplaysOverTheSettingsOutOfTheMenu) {
    pages.openReplays("cannot read that replay");
    send(test::keyDown(SDLK_ESCAPE));
    ASSERT_TRUE(pages.isOpen());
    send(test::keyDown(SDLK_ESCAPE));
    EXPECT_FALSE(pages.isOpen());
    EXPECT_EQ(pages.choice().kind, menu::Choice::Kind::None);
}

TEST_F(MainMenuTest, TheClickThatDismissesAFailureStartsNoBenchmark) {
    pages.openBenchmark("the local server has ended");
    send(test::mouseDown(640, 445));
    screen.show("menu-notice");
    ASSERT_TRUE(pages.isOpen());
    send(test::mouseDown(640, 445));
    EXPECT_EQ(pages.choice().kind, menu::Choice::Kind::Benchmark);
    EXPECT_EQ(pages.choice().benchmarkLevel, 4);
}

TEST(PlayingTime, GainsItsHoursOnlyWhenItHasAny) {
    EXPECT_EQ(menu::playingTime(0), "");
    EXPECT_EQ(menu::playingTime(107'999), "59:59");
    EXPECT_EQ(menu::playingTime(108'000), "1:00:00");
}

}  // namespace
}  // namespace vh
