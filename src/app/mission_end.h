#pragma once

#include "ui/title/campaign_record.h"
#include "ui/title/skirmish_setup.h"
#include "ui/title/title_result.h"

namespace vh::app {

struct SessionEnd;
struct Shell;

// Follows the campaign's current mission, which was won for an outcome above 0: keeps the progress, shows
// the picture and the movies that have been earned, and lets the player choose what comes next.
TitleResult endMission(Shell& shell, SkirmishSetup& skirmish, VhCampaign& campaign, const SessionEnd& end);

}  // namespace vh::app
