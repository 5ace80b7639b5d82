#pragma once

#include "app/session.h"
#include "ui/menu/choice.h"
#include "ui/title/front_end.h"

#include <optional>
#include <string>
#include <utility>

namespace vh::app {

// All that the player sees between two games: it leads from the title screen to a launch, and from the end of
// a game back to where the next one can be chosen.
class FrontEnd {
  public:
    // The first title screen shows the notice, if there is one.
    FrontEnd(Shell& lent, std::string firstNotice) : shell(lent), notice(std::move(firstNotice)) {}

    // Shows screens until a game is chosen. Empty when the player leaves the program.
    std::optional<Launch> nextLaunch();
    // Shows the result, or keeps the failure for the screen on which it can be mended.
    void afterGame(const Launch& launch, const SessionEnd& end);

    bool restartAsked() const { return restart; }

  private:
    enum class Screen { Title, Campaigns, Connect, Settings, Benchmark, Replays };

    void startMusic();
    void titlePass(FailureKind where);
    void follow(TitleResult result, const std::string& address);
    void menuPass(Screen page);
    void follow(menu::Choice choice);
    std::optional<Launch> wayBack() const;
    void showResult(const Launch& launch, const SessionEnd& end);

    Shell& shell;
    std::string notice;
    SkirmishSetup skirmish;  // As it was last played: the next game is often the same again.
    VhCampaign campaign;
    Screen next = Screen::Title;
    std::string failure;                             // The next screen shows it.
    std::optional<menu::Connection> lastConnection;  // It is kept without its password.
    std::string lastServer;  // With an account: while its token holds, the way back asks for no password.
    std::optional<Launch> chosen;
    bool leaving = false, restart = false;
};

}  // namespace vh::app
