#include "tests/journeys/desk.h"

#include "base/files.h"
#include "tests/support/server/server_program.h"

#include <iterator>
#include <sstream>
#include <stdexcept>
#include <thread>

namespace vh::test {

using namespace std::chrono_literals;

Desk::Desk(const std::filesystem::path& installation)
    : screen("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x720x24", "-nolisten", "tcp", "-noreset"},
             {.capture = platform::Capture::Output}) {
    while (!display.ends_with('\n')) {
        if (screen.wait(5ms)) throw std::runtime_error("Xvfb has ended");
        display += screen.readOutput();
    }
    display = "DISPLAY=:" + display.substr(0, display.size() - 1);
    home.write("ZEruzeze/ZERuzeze/settings.ini",
               "renderer = opengl\nvsync = 0\nmaxFps = 30\nfullscreen = 0\nplayMovie = 0\n");

    // Mesa and Xlib keep memory to the end, which the leak check would hold against us.
    game.emplace("env",
                 std::vector<std::string>{display, "XDG_DATA_HOME=" + utf8(home.path), "SDL_VIDEODRIVER=x11",
                                          "SDL_AUDIODRIVER=dummy", "ASAN_OPTIONS=detect_leaks=0",
                                          utf8(ServerProgram::path().replace_filename("vhclient")), "--data",
                                          utf8(installation)},
                 platform::SpawnOptions{.capture = platform::Capture::OutputAndErrors});
}

const std::string& Desk::log() { return output += game->readOutput(); }

bool Desk::awaits(std::string_view text, std::chrono::seconds patience) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (!logged(text)) {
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

std::string Desk::look(ScreenArea area) {
    const std::filesystem::path file = home.path / "screen.xwd";
    if (platform::Process("env", {display, "xwd", "-root", "-silent", "-out", utf8(file)}).wait(1min) != 0)
        throw std::runtime_error("xwd has failed");
    const Bytes dump = readFile(file);
    constexpr std::size_t pixelBytes = 4, rowBytes = 1280 * pixelBytes;
    const auto picture = dump.end() - 720 * rowBytes;
    std::string pixels;
    for (int y = area.y; y < area.y + area.h; ++y) {
        const auto first = picture + y * rowBytes + area.x * pixelBytes;
        pixels.append(first, first + area.w * pixelBytes);
    }
    return pixels;
}

void Desk::repeatUntil(const std::function<void()>& deed, const std::function<bool()>& effect) {
    // A deed that toggles must not be repeated only because the machine is slow, so the patience grows.
    for (auto patience = 4s; patience < 2min && !game->exitCode(); patience *= 2) {
        deed();
        const auto deadline = std::chrono::steady_clock::now() + patience;
        for (; std::chrono::steady_clock::now() < deadline; std::this_thread::sleep_for(50ms))
            if (log(), effect()) return;
    }
    throw std::runtime_error("nothing has come of it:\n" + log());
}

void Desk::clickUntil(int x, int y, std::string_view answer) {
    repeatUntil([&] { click(x, y); }, [&] { return logged(answer); });
}

void Desk::clickUntilItChanges(int x, int y, ScreenArea area) {
    const std::string before = look(area);
    repeatUntil([&] { click(x, y); }, [&] { return look(area) != before; });
}

void Desk::reachTheTitle() {
    // Keys go to the window under the pointer.
    repeatUntil([] {},
                [&] { return logged("front end:") || (xdotool("mousemove 640 200 key space"), false); });
}

}  // namespace vh::test
