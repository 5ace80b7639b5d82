#include "tests/journeys/desk.h"

#include "base/files.h"
#include "tests/support/data_set.h"
#include "tests/support/server/server_program.h"

#include <iterator>
#include <sstream>
#include <stdexcept>
#include <thread>

namespace vh::test {

using namespace std::chrono_literals;

Desk::Desk()
    : screen("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x720x24", "-nolisten", "tcp", "-noreset"},
             {.capture = platform::Capture::Output}) {
    while (!display.ends_with('\n')) {
        if (screen.wait(5ms)) throw std::runtime_error("Xvfb has ended");
        display += screen.readOutput();
    }
    display = "DISPLAY=:" + display.substr(0, display.size() - 1);
    home.write("ZEruzeze/ZERuzeze/settings.ini", "renderer = opengl\nvsync = 0\nfullscreen = 0\n");

    // Mesa and Xlib keep memory to the end, which the leak check would hold against us.
    game.emplace("env",
                 std::vector<std::string>{display, "XDG_DATA_HOME=" + utf8(home.path), "SDL_VIDEODRIVER=x11",
                                          "SDL_AUDIODRIVER=dummy", "ASAN_OPTIONS=detect_leaks=0",
                                          utf8(ServerProgram::path().replace_filename("vhclient")), "--data",
                                          utf8(demoInstallation())},
                 platform::SpawnOptions{.capture = platform::Capture::OutputAndErrors});
}

const std::string& Desk::log() { return output += game->readOutput(); }

bool Desk::awaits(std::string_view text, std::chrono::seconds patience) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (log().find(text) == std::string::npos) {
        if (std::chrono::steady_clock::now() > deadline) return false;
        std::this_thread::sleep_for(10ms);
    }
    return true;
}

void Desk::xdotool(const std::string& words) {
    std::istringstream line(display + " xdotool " + words);
    const std::vector<std::string> arguments{std::istream_iterator<std::string>(line), {}};
    if (platform::Process("env", arguments).wait(1min) != 0) throw std::runtime_error("xdotool " + words);
}

void Desk::click(int x, int y, int button) {
    xdotool("mousemove " + std::to_string(x) + " " + std::to_string(y) + " sleep 0.3 click " +
            std::to_string(button));
}

void Desk::clickUntil(int x, int y, std::string_view answer) {
    for (int attempt = 0; attempt < 20 && !game->exitCode(); ++attempt) {
        click(x, y);
        if (awaits(answer, 5s)) return;
    }
    throw std::runtime_error("no \"" + std::string(answer) + "\" in:\n" + log());
}

}  // namespace vh::test
