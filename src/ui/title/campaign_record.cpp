/*
 * Finds campaigns in the game data, loads them into a record, and answers questions about the
 * current mission's scenario file. The paths are all built from the current mission, so a change
 * of its index redirects them together. Missing scenario data gives empty answers, and a campaign
 * that cannot be read is reported and refused.
 */
#include "ui/title/campaign_record.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/optional_file.h"
#include "data/scenarios/mission_units.h"

#include <algorithm>
#include <iterator>

namespace vh {

const VhCampaign::Mission* VhCampaign::current() const {
    // An index out of range falls on the nearest mission. The pointer lasts only as long as the
    // list of missions is unchanged.
    return missions.empty() ? nullptr
                            : &missions[std::clamp(mission, 0, static_cast<int>(missions.size()) - 1)];
}

std::string VhCampaign::spec() const {
    return current() ? current()->file + ':' + std::to_string(difficulty) : "";
}

std::string VhCampaign::mapName() const {
    constexpr std::string_view extension = ".ota";
    const std::string file = current() ? current()->file : "";
    // The case of the extension does not matter: "Ridge.OTA" becomes "Ridge". A name that is
    // nothing but the extension is left whole.
    const bool cut = file.size() > extension.size() && lowered(file).ends_with(extension);
    return cut ? file.substr(0, file.size() - extension.size()) : file;
}

// Campaign files name a mission with the extension and without it.
std::string VhCampaign::scenarioPath() const { return "maps/" + mapName() + ".ota"; }

std::vector<std::string> vhCampaignList(const hpi::Vfs& data, std::string_view sideName) {
    std::vector<std::string> names;
    for (const Campaign& campaign : loadCampaigns(data))
        if (campaign.isFor(sideName)) names.push_back(campaign.name);
    return names;
}

bool loadVhCampaign(const hpi::Vfs& data, const std::string& name, VhCampaign& record) {
    Campaign campaign;
    try {
        if (!loadCampaign(data, "camps/" + name + ".tdf", campaign)) return false;
    } catch (const std::runtime_error& fault) {
        // A damaged campaign must not end the program, so the fault becomes a report and a plain
        // false.
        reportOnce(std::string("campaign left out: ") + fault.what());
        return false;
    }
    // Reached only on success, so a failed load leaves the record untouched. The other fields keep
    // their values, which is why callers pass a new record.
    record.name = name;
    record.missions = std::move(campaign.missions);
    return true;
}

int playedSide(const hpi::Vfs& data, const VhCampaign& campaign) {
    // Must outlive the list below, which holds pointers to nodes.
    const tdf::Node file = hpi::readOptionalText(data, campaign.scenarioPath());
    const tdf::Node* const header = file.child("globalheader");
    std::vector<const tdf::Node*> units;
    if (header)
        for (const auto& [name, section] : header->orderedChildren())
            std::ranges::copy(missionUnits(*section), std::back_inserter(units));
    return sideInMission(units, 0, campaign.side);
}

std::string scenarioValue(const hpi::Vfs& data, const std::string& path, std::string_view key) {
    const tdf::Node file = hpi::readOptionalText(data, path);
    const tdf::Node* const header = file.child("globalheader");
    // A missing header and a missing key look the same to the caller.
    return header ? header->valueOr(key, "") : "";
}

}  // namespace vh
