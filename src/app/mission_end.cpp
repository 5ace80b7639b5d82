/*
 * Closes a campaign mission. A victory is saved and celebrated first; then, won or not, the
 * title's own ending is shown, and the player's choice there goes back to the caller.
 */
#include "app/mission_end.h"

#include "app/movies.h"
#include "app/session.h"
#include "app/shell.h"
#include "base/leading_integer.h"
#include "ui/settings/settings_store.h"
#include "ui/title/front_end.h"

namespace vh::app {

namespace {

void keepProgress(SettingsStore& settings, const VhCampaign& campaign) {
    // `insert` tells whether the mission is new to the set, so winning it again does not write the
    // settings.
    if (settings.value.campaignDone[campaignProgressKey(campaign.name)].insert(campaign.mission).second)
        settings.save();
}

void celebrate(Shell& shell, VhFrontEnd& title, const VhCampaign& campaign) {
    const auto value = [&](const char* key) {
        return scenarioValue(shell.data, campaign.scenarioPath(), key);
    };
    title.showGlamour(value("glamour"), value("glamoursound"));
    // Missions count from 0: of five, the one with index 4 is the last. `ssize` keeps the
    // comparison signed.
    const bool wasLast = campaign.mission + 1 >= std::ssize(campaign.missions);
    if (wasLast && leadingInteger(value("nomovie")) == 0)
        playMovies(shell, {playedSide(shell.data, campaign) == 0 ? "3.zrb" : "4.zrb", "5.zrb"});
}

}  // namespace

TitleResult endMission(Shell& shell, SkirmishSetup& skirmish, VhCampaign& campaign, const SessionEnd& end) {
    VhFrontEnd title(shell.screens());
    if (end.outcome > 0 && campaign.current()) {
        keepProgress(shell.settings, campaign);
        celebrate(shell, title, campaign);
    }
    return title.endMission(skirmish, campaign, end.outcome,
                            end.stats ? end.stats->players : std::vector<ResultStats::Player>());
}

}  // namespace vh::app
