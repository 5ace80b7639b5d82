#pragma once

#include "platform/process.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <chrono>
#include <functional>
#include <optional>
#include <string>

namespace vh::test {

struct ScreenArea {
    int x, y, w, h;
};

// A player's desk: a display that nobody sees, a mouse and keys, a home folder, and the real vhclient in a
// window of 1280 x 720. Whatever waits in vain throws the log.
class Desk {
  public:
    explicit Desk(const std::filesystem::path& installation = demoInstallation());

    platform::Process& client() { return *game; }
    std::filesystem::path userFolder() const { return home.path / "ZEruzeze" / "ZERuzeze"; }

    // All that the client and its server have printed so far.
    const std::string& log();
    bool logged(std::string_view text) { return log().find(text) != std::string::npos; }
    // Whether they print the text within that time.
    bool awaits(std::string_view text, std::chrono::seconds patience = std::chrono::seconds(120));
    // The pixels that the screen shows there now.
    std::string look(ScreenArea area);

    void xdotool(const std::string& words);
    void click(int x, int y, int button = 1);

    // What is done on a screen that is not drawn yet is lost, so these repeat it until it has its effect.
    void repeatUntil(const std::function<void()>& deed, const std::function<bool()>& effect);
    void clickUntil(int x, int y, std::string_view answer);
    void clickUntilItChanges(int x, int y, ScreenArea area);
    // Skips the opening movies.
    void reachTheTitle();

  private:
    TempFolder home;
    platform::Process screen;
    std::string display;
    std::optional<platform::Process> game;
    std::string output;
};

}  // namespace vh::test
