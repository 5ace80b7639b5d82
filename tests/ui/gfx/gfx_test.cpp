#include "tests/support/ui/surface.h"
#include "ui/gfx/art.h"
#include "ui/gfx/frame_pacer.h"
#include "ui/gfx/render_driver.h"
#include "ui/gfx/shapes.h"
#include "ui/settings/settings.h"

#include <SDL.h>
#include <gtest/gtest.h>

namespace vh {
namespace {

using namespace std::chrono_literals;
constexpr std::uint64_t mib = TextureBudget::mib;

TEST(TextureBudget, FailuresTightenTheCapForEverLongerTimes) {
    test::HandClock clock;
    TextureBudget budget(clock);
    BudgetShare share(budget, 300 * mib);
    budget.noteFail();
    EXPECT_FALSE(budget.admits(1));
    clock.advance(3s);
    EXPECT_FALSE(budget.underStress()) << "so little in use is no reason to tighten";
    for (const auto& [used, cap, quiet] : {std::tuple{1000, 875, 60s}, {800, 700, 120s}, {400, 384, 240s}}) {
        share = {};
        share = BudgetShare(budget, used * mib);
        budget.noteFail();
        clock.advance(quiet - 1ms);
        EXPECT_FALSE(budget.admits(1));
        EXPECT_EQ(budget.cap(), cap * mib);
        clock.advance(1ms);
        EXPECT_TRUE(budget.admits(1));
    }
}

TEST(Gpu, TexturesCountWhileTheyLive) {
    test::Surface surface(8, 8);
    Texture kept = surface.gpu.create(16, 4);
    kept = surface.gpu.create(8, 4);
    const Texture uncounted = surface.gpu.createUncounted(8, 8), refused = surface.gpu.create(0, 0);
    EXPECT_EQ(surface.gpu.budget.bytes(), 128U);
    EXPECT_EQ(surface.gpu.budget.textures(), 1U);
}

TEST(Gpu, DrawingGoesOnWhereItWasAfterADetour) {
    test::Surface surface(40, 40);
    Gpu& gpu = surface.gpu;
    const SDL_Rect viewport{7, 7, 20, 20};
    SDL_RenderSetViewport(gpu.renderer(), &viewport);
    SDL_RenderSetScale(gpu.renderer(), 2, 2);
    const Texture target = gpu.create(4, 4, SDL_TEXTUREACCESS_TARGET);
    {
        const RenderState before(gpu);
        SDL_SetRenderTarget(gpu.renderer(), target.get());
        gpu.clear({1, 2, 3, 255});
        EXPECT_EQ(readPixels(gpu, {1, 1, 1, 1}), (Bytes{1, 2, 3, 255}));
    }
    fill(gpu, {0, 0, 1, 1}, pureWhite);
    EXPECT_EQ(surface.count(pureWhite, {7, 7, 2, 2}), 4);
}

TEST(Art, DoublingFillsInStepsAndKeepsStraightEdges) {
    const auto doubled = [](std::initializer_list<int> greys) {
        Bytes source, out;
        for (const int grey : greys)
            source.insert(source.end(), {Uint8(grey), Uint8(grey), Uint8(grey), 255});
        art::upscale2x(source, 3, 3, out);
        return std::pair<int, int>{out[4 * (2 * 6 + 2)],
                                   out[4 * (3 * 6 + 3)]};  // two quarters of the middle pixel
    };
    EXPECT_EQ(doubled({200, 200, 0, 200, 0, 0, 0, 0, 0}), std::pair(100, 0));
    EXPECT_EQ(doubled({200, 200, 200, 0, 0, 0, 0, 0, 0}), std::pair(0, 0));
}

TEST(Art, ClearPixelsTakeTheColourOfTheirNeighbours) {
    Bytes pixels{255, 0, 0, 255, 9, 9, 9, 0, 0, 0, 255, 255};
    bleedColours(pixels, 3);
    EXPECT_EQ(pixels, (Bytes{255, 0, 0, 255, 127, 0, 127, 0, 0, 0, 255, 255}));
}

TEST(FramePacer, WaitsOnlyForWhatIsLeftOfAFrame) {
    test::HandClock clock;
    FramePacer pacer(clock);
    Settings settings;
    settings.vsync = false;
    settings.maxFps = 50;
    pacer.wait(nullptr, settings);
    for (const auto& [work, frame] : {std::pair{5ms, 20U}, {33ms, 33U}, {0ms, 20U}}) {
        const std::uint64_t start = clock.ms();
        clock.advance(work);
        pacer.wait(nullptr, settings);
        EXPECT_EQ(clock.ms() - start, frame);
    }
}

TEST(RenderDriver, SoftwareInDisguiseIsPassedOver) {
    using namespace renderdriver;
    EXPECT_EQ(judge("opengles2", true, "Microsoft", "GDI Generic").reason, "software OpenGL (GDI Generic)");
    EXPECT_TRUE(judge("direct3d11", true, "Microsoft", "").keep);
    EXPECT_EQ(autoOrder(Platform::Windows, {"direct3d", "opengl", "direct3d11"}, "Direct3D11"),
              (std::vector<std::string>{"opengl", "direct3d"}));
}

TEST(RenderDriver, ASavedDriverIsUsedOrItsAbsenceIsTold) {
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    ASSERT_EQ(SDL_VideoInit("offscreen"), 0);
    SDL_Window* const window = SDL_CreateWindow("", 0, 0, 64, 64, 0);
    // The variable steers the automatic choice, which keeps OpenGL and its leaks out of this program.
    SDL_setenv(SDL_HINT_RENDER_DRIVER, "software", 1);
    for (const auto& [saved, notice] :
         {std::pair{"software", ""}, {"metal", "Metal renderer unavailable - using Auto"}}) {
        Settings settings;
        settings.renderer = saved;
        SDL_DestroyRenderer(renderdriver::chooseRenderer(window, settings));
        EXPECT_EQ(renderdriver::active().name, "software");
        EXPECT_EQ(renderdriver::pendingNotice(), notice);
    }
    SDL_DestroyWindow(window);
    SDL_VideoQuit();
    SDL_Quit();
}

}  // namespace
}  // namespace vh
