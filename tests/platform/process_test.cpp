#include "platform/process.h"

#include "platform/quit.h"

#include <future>
#include <gtest/gtest.h>

namespace vh::platform {
namespace {

using namespace std::chrono_literals;

TEST(Process, ArgumentsArriveAsTheyAreAndTheExitCodeComesBack) {
    Process child("sh", {"-c", "printf '%s|' \"$@\"; exit 3", "sh", "it's $(touch x) #x", "", "a  b"},
                  {.capture = Capture::Output});
    EXPECT_EQ(child.wait(60s), 3);
    EXPECT_EQ(child.readOutput(), "it's $(touch x) #x||a  b|");
    EXPECT_EQ(child.stop(), 3);
}

TEST(Process, MissingProgramThrows) { EXPECT_THROW(Process("/no/such/program", {}), std::runtime_error); }

TEST(Process, StopAsksFirstAndThenForces) {
    Process polite("sleep", {"600"});
    EXPECT_FALSE(polite.exitCode());
    EXPECT_EQ(polite.stop(60s), 128 + 15);

    Process deaf("sh", {"-c", "trap '' TERM; echo deaf; exec sleep 600"}, {.capture = Capture::Output});
    while (deaf.readOutput().empty()) deaf.wait(1ms);
    EXPECT_EQ(deaf.stop(20ms), 128 + 9);
}

TEST(Process, WindowsQuoting) {
    const std::pair<const char*, const char*> cases[] = {
        {"", R"("")"},
        {R"(C:\my games\)", R"("C:\my games\\")"},
        {R"(a"b)", R"("a\"b")"},
        {R"(a\"b)", R"("a\\\"b")"},
    };
    for (const auto& [text, quoted] : cases) EXPECT_EQ(quoteWindowsArgument(text), quoted);
}

TEST(ParentWatch, SpeaksOnlyOnceTheProcessHasEnded) {
    Process parent("sleep", {"600"});
    {
        const ParentWatch cancelled(parent.id(), [] { ADD_FAILURE() << "the process still runs"; });
    }
    std::promise<void> gone;
    const ParentWatch watch(parent.id(), [&] { gone.set_value(); });
    parent.kill();
    EXPECT_EQ(gone.get_future().wait_for(60s), std::future_status::ready);
}

}  // namespace
}  // namespace vh::platform
