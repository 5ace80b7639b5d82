#pragma once

#include "ui/screens/result_stats.h"
#include "ui/screens/screen_context.h"
#include "ui/title/campaign_record.h"
#include "ui/title/skirmish_setup.h"
#include "ui/title/title_result.h"

namespace vh {

// Where the player is taken when a launch has failed. The title screen shows the kinds Notice, ServerSelect
// and CampaignPicker; the menu shows the others.
enum class FailureKind { Exit, Notice, ServerSelect, ReplayPicker, BenchmarkMenu, CampaignPicker };

// The title screen, made of the screens of the game data. The shell makes one for each visit and calls `run`,
// `briefing` or `endMission`, which loop until the player has chosen. They may change both records.
class VhFrontEnd {
  public:
    TitlePage startPage = TitlePage::MainMenu;  // of the next run only
    std::string address;                        // the server that was typed last
    std::string notice;                         // for the foot of the next run's first page

    explicit VhFrontEnd(const ScreenContext& lent) : context(lent) {}

    // Makes the next run open where the failure can be mended, and show the message there.
    void setFailure(FailureKind kind, std::string message);

    TitleResult run(SkirmishSetup& setup, VhCampaign& campaign);
    // Records how the current mission ended, which is won for a `result` above 0, and offers the next one.
    // After the last one it shows the scores.
    TitleResult endMission(SkirmishSetup& setup, VhCampaign& campaign, int result,
                           std::vector<ResultStats::Player> scores = {});

    // Shows the still picture after a won mission until a key is pressed, for a minute at most. Both names
    // are values of the mission's scenario; without the picture it returns at once.
    void showGlamour(const std::string& picture, const std::string& narration);

  private:
    ScreenContext context;
    bool missionWon = false;
    std::vector<ResultStats::Player> scores;
};

}  // namespace vh
