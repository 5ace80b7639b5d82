#include "ui/screens/movie_screen.h"

#include "base/files.h"
#include "demo/writers/avi.h"
#include "tests/support/temp_folder.h"
#include "tests/support/ui/demo_screen.h"
#include "ui/gfx/screen_overlay.h"

#include <SDL.h>
#include <algorithm>
#include <gtest/gtest.h>
#include <set>
#include <utility>
#include <vector>

namespace vh {
namespace {

using namespace test;

// Plays ten frames of one second in all, whose red counts them, and watches what is presented.
struct Cinema final : DemoScreen, ScreenOverlay {
    Cinema(double secondsOfSound, double soundLevel = 0) : DemoScreen(64, 64) {
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        SDL_InitSubSystem(SDL_INIT_EVENTS);
        demo::Colors reds;
        for (int i = 0; i < 256; ++i) reds[i] = {std::uint8_t(i), 0, 0};
        demo::AviWriter avi(32, 16, 10);
        for (int frame = 1; frame <= 10; ++frame) avi.add({32, 16, std::uint8_t(frame)}, reds);
        installation.write("DATA/1.ZRB",
                           avi.finish(std::vector(std::size_t(secondsOfSound * 22050), soundLevel), 22050));
    }
    ~Cinema() { SDL_QuitSubSystem(SDL_INIT_EVENTS); }

    void play(std::string_view name) {
        playIntro({gpu, data, settings, clock, this}, installation.path, name);
    }

    void capture() override {
        seen.insert(pixel(32, 32).r);
        if (seen.size() != skipAt) return;
        for (SDL_Event event : {keyDown(SDLK_SPACE), keyUp(SDLK_SPACE)}) SDL_PushEvent(&event);
    }
    bool input(const SDL_Event&) override { return false; }
    void draw() override {}
    bool shown() const override { return false; }

    TempFolder installation;
    std::set<int> seen;
    std::size_t skipAt = 0;
};

TEST(Intro, PlaysToItsEndByTheClockAlsoWhenItsSoundEndsFirst) {
    for (const double secondsOfSound : {0.0, 0.2}) {
        Cinema cinema(secondsOfSound);
        cinema.play("2.zrb");
        EXPECT_TRUE(cinema.seen.empty());
        const std::uint64_t began = cinema.clock.ms();
        cinema.play("1.zrb");
        EXPECT_TRUE(cinema.seen.contains(1) && cinema.seen.contains(10));
        EXPECT_EQ(cinema.pixel(32, 4), opaqueBlack);
        EXPECT_EQ(cinema.gpu.budget.bytes(), 0U);
        if (secondsOfSound > 0) continue;
        EXPECT_NEAR(cinema.clock.ms() - began, 1000, 10);
    }
}

TEST(Intro, AKeySkipsItAndGoesNoFurther) {
    Cinema cinema(0);
    cinema.skipAt = 3;
    cinema.play("1.zrb");
    EXPECT_EQ(cinema.seen, (std::set{1, 2, 3}));
    EXPECT_FALSE(SDL_HasEvents(SDL_KEYDOWN, SDL_KEYUP));
}

TEST(Intro, IsAsLoudAsTheMasterVolumeSays) {
    Cinema cinema(0.5, 0.5);
    const std::filesystem::path heard = cinema.installation.path / "heard.raw";
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    SDL_setenv("SDL_AUDIODRIVER", "disk", 1);
    SDL_setenv("SDL_DISKAUDIOFILE", heard.string().c_str(), 1);
    cinema.settings.value.masterVol = 64;
    cinema.play("1.zrb");
    SDL_QuitSubSystem(SDL_INIT_AUDIO);

    const Bytes sound = readFile(heard);
    int peak = 0;
    for (std::size_t at = 0; at + 1 < sound.size(); at += 2) peak = std::max<int>(peak, i16At(sound, at));
    EXPECT_NEAR(peak, 4096, 20);
}

TEST(Intro, InterlacedMoviesAreDoubledAndEnlargedByWholeNumbers) {
    Bytes header(24);
    std::ranges::copy(viewOf("SMK2"), header.begin());
    for (const auto& [flags, doubled] : {std::pair{0, false}, {2, true}, {3, true}, {6, false}}) {
        header[20] = static_cast<std::uint8_t>(flags);
        EXPECT_EQ(isLineDoubled(header), doubled) << flags;
    }
    EXPECT_EQ((MovieShape{{320, 200}, 1, true}.placeIn({1920, 1080})), Rect(640, 140, 640, 800));
    EXPECT_EQ((MovieShape{{320, 360}, 1.5}.placeIn({1920, 1080})), Rect(240, 0, 1440, 1080));
}

}  // namespace
}  // namespace vh
