#include "base/files.h"
#include "tests/support/game/gl_window.h"
#include "tests/support/stream/footage.h"
#include "tests/support/temp_folder.h"
#include "ui/gfx/shapes.h"
#include "ui/streaming/frame_capture.h"

#include <gtest/gtest.h>

namespace vh::test {
namespace {

TEST(FrameCapture, ReadsWhatWasDrawnBeforeItAndGivesItsMemoryBack) {
    struct Case {
        const char* renderer;
        int streamWidth;
        std::uint64_t pictures;  // Of the stream's size, that lie on the graphics card.
    };
    for (const Case c : {Case{"opengl", 320, 3}, {"opengl", 640, 2}, {"opengles2", 320, 0}}) {
        SCOPED_TRACE(std::string(c.renderer) + " to " + std::to_string(c.streamWidth));
        const int width = c.streamWidth, height = width * 9 / 16;
        GlWindow window(c.renderer, {640, 360});
        const TempFolder folder;
        const Footage footage{folder.path / "capture.flv"};
        video::Stream stream;
        FrameCapture frames(window.gpu);
        ASSERT_TRUE(stream.startRecording({width, height, 30, 1000}, utf8(footage.file)));

        std::uint64_t now = 0;
        for (int frame = 0; frame < 4; ++frame) {
            window.gpu.clear({0, 0, 255, 255});
            fill(window.gpu, {0, 0, 640, 180}, {255, 0, 0, 255});
            frames.capture(stream, now += 40'000);
            fill(window.gpu, {0, 0, 320, 360}, pureWhite);
            EXPECT_EQ(window.pixels()[4 * (640 * 359 + 319)], 255)
                << "the renderer still draws into the window";
        }
        const std::int64_t encoded = stream.status().frames;
        ASSERT_TRUE(eventually([&] { return stream.status().frames > encoded + 3; }));
        EXPECT_EQ(window.gpu.budget.bytes(), c.pictures * 4 * width * height);
        stream.stop();
        ASSERT_TRUE(eventually([&] { return !stream.active(); }));
        frames.capture(stream, now);
        EXPECT_EQ(window.gpu.budget.bytes(), 0U);
        EXPECT_PRED2(looksLike, footage.pixel(10, 10), redTone);
        EXPECT_PRED2(looksLike, footage.pixel(10, height - 10), blue);
    }
}

}  // namespace
}  // namespace vh::test
