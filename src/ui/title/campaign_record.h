#pragma once

#include "data/scenarios/campaign.h"

namespace vh {

// The campaign that is being played, and how far. The shell keeps it between visits to the title screen.
struct VhCampaign {
    using Mission = Campaign::Mission;
    static constexpr char won = 'W', lost = 'L', unplayed = 'U';

    std::string name;  // of its file under "camps"
    std::vector<Mission> missions;
    int side = 0;  // the one that was picked; some campaigns are for all sides
    int mission = 0;
    int difficulty = 1;  // 0 to 2
    std::string outcomes = std::string(25, unplayed);
    bool fromPicker = false;  // it was chosen on the campaign screen, which is then also the way back

    // These three take the nearest mission when the index is out of range, and give nothing without missions.
    const Mission* current() const;
    // The mission's file, ":" and the difficulty.
    std::string spec() const;
    std::string mapName() const;
    std::string scenarioPath() const;
};

// Returns the names of the campaigns that a side can play.
std::vector<std::string> vhCampaignList(const hpi::Vfs& data, std::string_view sideName);

// Replaces the record's name and missions. Returns false, and changes nothing, when there is no mission to
// play.
bool loadVhCampaign(const hpi::Vfs& data, const std::string& name, VhCampaign& record);

// Returns the side whose units the current mission gives to the player.
int playedSide(const hpi::Vfs& data, const VhCampaign& campaign);

// Returns one value from the header of a scenario file, such as "glamour"; empty when file or key is missing.
std::string scenarioValue(const hpi::Vfs& data, const std::string& path, std::string_view key);

}  // namespace vh
