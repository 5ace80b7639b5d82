/*
 * Runs real child processes and checks what reaches them, how they are stopped and how their end
 * is noticed. Two cases start the helper program that lies beside the test binary; the one on
 * stopping needs sleep and sh, and so is left out on Windows.
 */
#include "platform/process.h"

#include "platform/desktop.h"
#include "platform/quit.h"

#include <future>
#include <gtest/gtest.h>

namespace vh::platform {
namespace {

using namespace std::chrono_literals;

std::filesystem::path childProgram() {
    return selfExecutable().parent_path() / programFileName("test_child");
}

TEST(Process, ArgumentsArriveAsTheyAreAndTheExitCodeComesBack) {
    Process child(childProgram(), {"echo", "it's $(touch x) #x %PATH% *", "", "a  \"b\\", "Grüße 日本"},
                  {.capture = Capture::Output});
    EXPECT_EQ(child.wait(60s), 3);
    EXPECT_EQ(child.readOutput(), "it's $(touch x) #x %PATH% *||a  \"b\\|Grüße 日本|");
    EXPECT_EQ(child.stop(), 3);
}

TEST(Process, MissingProgramThrows) { EXPECT_THROW(Process("/no/such/program", {}), std::runtime_error); }

#ifndef _WIN32
TEST(Process, StopAsksFirstAndThenForces) {
    Process polite("sleep", {"600"});
    EXPECT_FALSE(polite.exitCode());
    EXPECT_EQ(polite.stop(60s), 128 + 15);

    // The shell speaks only once its trap is set, and the loop waits for that word, or TERM might
    // come too early. An ignored signal stays ignored across exec, so only KILL, number 9, ends
    // the sleep.
    Process deaf("sh", {"-c", "trap '' TERM; echo deaf; exec sleep 600"}, {.capture = Capture::Output});
    while (deaf.readOutput().empty()) deaf.wait(1ms);
    EXPECT_EQ(deaf.stop(20ms), 128 + 9);
}
#endif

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
    Process parent(childProgram(), {"sleep"});
    {
        // Cancelled by its destructor at the end of the block, while the child still sleeps.
        const ParentWatch cancelled(parent.id(), [] { ADD_FAILURE() << "the process still runs"; });
    }
    std::promise<void> gone;
    const ParentWatch watch(parent.id(), [&] { gone.set_value(); });
    parent.kill();
    EXPECT_EQ(gone.get_future().wait_for(60s), std::future_status::ready);
}

}  // namespace
}  // namespace vh::platform
