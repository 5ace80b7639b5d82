#pragma once

#include "platform/process.h"
#include "tests/support/temp_folder.h"

#include <chrono>
#include <optional>

namespace vh::test {

// A player's desk: a display that nobody sees, a mouse, a home folder, and the real vhclient on the demo in a
// window of 1280 x 720.
class Desk {
  public:
    Desk();

    platform::Process& client() { return *game; }
    std::filesystem::path userFolder() const { return home.path / "ZEruzeze" / "ZERuzeze"; }

    // All that the client and its server have printed so far.
    const std::string& log();
    // Whether they print the text within that time.
    bool awaits(std::string_view text, std::chrono::seconds patience = std::chrono::seconds(120));

    void xdotool(const std::string& words);
    void click(int x, int y, int button = 1);
    // A click on a screen that is not drawn yet is lost, so this one is repeated until the log answers. It
    // throws the log when that never happens.
    void clickUntil(int x, int y, std::string_view answer);

  private:
    TempFolder home;
    platform::Process screen;
    std::string display;
    std::optional<platform::Process> game;
    std::string output;
};

}  // namespace vh::test
