#include "base/report.h"

#include <atomic>
#include <chrono>
#include <future>
#include <gtest/gtest.h>
#include <thread>

namespace vh {
namespace {

TEST(Log, NoTextFromOutsideCommandsTheTerminal) {
    testing::internal::CaptureStderr();
    logLine("player '%s'",
            "J\xc3\xb6rg\x1b]0;owned\x07\r\nvhserver: stopped \xc2\x9b\x32J \xe2\x80\xae \xff");
    reportOnce("map \x1b[2J");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "player 'J\xc3\xb6rg\\x1b]0;owned\\x07\\x0d\\x0avhserver: stopped \\xc2\\x9b2J \\xe2\\x80\\xae "
              "\\xff'\nmap \\x1b[2J\n");
}

// A paused terminal takes nothing for as long as it likes, and a game must not stop for that.
TEST(Log, WaitsForNobody) {
    std::promise<void> terminalRuns;
    std::string shown;
    std::atomic<int> prints = 0;
    {
        const LogWriter log([&, running = terminalRuns.get_future().share()](const std::string& lines) {
            running.wait();
            shown += lines;
            ++prints;
        });
        for (int i = 0; i < 10000; ++i) logLine("line %04d: %s", i, std::string(100, '.').c_str());
        terminalRuns.set_value();
        for (; prints < 2; std::this_thread::sleep_for(std::chrono::milliseconds(1)))
            logLine("still waiting");  // There is room again only when the first print is over.
        logLine("it runs again");
    }
    EXPECT_TRUE(shown.starts_with("line 0000: ....")) << shown.substr(0, 200);
    EXPECT_LT(shown.size(), 400000U);
    EXPECT_NE(shown.find(" lines left out: nobody was reading)\n"), std::string::npos);
    EXPECT_TRUE(shown.ends_with("it runs again\n"));
}

}  // namespace
}  // namespace vh
