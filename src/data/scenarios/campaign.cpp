/*
 * Reads campaigns from the virtual file system and rewrites mission texts so that a timer decides
 * them. Loading a list tries each file directly under the folder, keeps those with at least one
 * mission and sorts them by stem, the lower-case name that identifies a campaign. Forcing an
 * outcome is a separate pass over plain text, which leaves everything but the replaced conditions
 * and the new timer as it was.
 */
#include "data/scenarios/campaign.h"

#include "base/ascii.h"
#include "base/report.h"
#include "base/strings.h"
#include "data/archives/vfs.h"
#include "data/text/tdf.h"

#include <algorithm>

namespace vh {
namespace {

constexpr std::string_view folder = "camps/";
constexpr std::string_view small[] = {"of", "the", "and", "a", "an", "in", "to"};
constexpr std::string_view victoryKeys[] = {"killenemycommander", "destroyallunits",    "killallmobileunits",
                                            "buildunittype",      "captureunittype",    "killalloftype",
                                            "killunittype",       "moveunittoradius",   "unittypepassesx",
                                            "unittypepassesz",    "victorytimerrunsout"};

std::string baseNameOf(std::string_view path) {
    // Without a slash, npos + 1 wraps to 0 and nothing is cut. Only the last extension goes:
    // "camps/Arm.Easy.tdf" gives "Arm.Easy".
    path.remove_prefix(path.find_last_of("/\\") + 1);
    return std::string(path.substr(0, path.rfind('.')));
}

std::string titleCase(const std::string& stem) {
    std::string title = stem;
    for (const std::string_view word : piecesOf(stem, ' ')) {
        // The pieces are views into `stem`, so the distance between the pointers is the word's
        // place in `title` too. "the art of war" becomes "The Art of War".
        const auto at = static_cast<std::size_t>(word.data() - stem.data());
        if (at == 0 || !std::ranges::count(small, word)) title[at] = raised(word).front();
    }
    return title;
}

// The key that begins at this place of a text in lower case; empty when none does.
std::string_view keyAt(std::string_view text, std::size_t at) {
    // A key must follow a blank, a line break, a brace or a semicolon, so the tail of a longer
    // word does not count.
    if (at != 0 && std::string_view(" \t\r\n{;").find(text[at - 1]) == std::string_view::npos) return {};
    const std::size_t end = text.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_", at);
    const std::size_t next = text.find_first_not_of(" \t", end);
    return next != std::string_view::npos && text[next] == '=' ? text.substr(at, end - at)
                                                               : std::string_view();
}

}  // namespace

bool Campaign::isFor(std::string_view sideName) const {
    return sameName(withoutBlanks(side), sideName) || sameName(withoutBlanks(side), "ALL");
}

bool loadCampaign(const hpi::Vfs& vfs, const std::string& path, Campaign& campaign) {
    if (!vfs.has(path)) return false;
    // Reading and parsing come before the assignment below, so a throw here leaves `campaign` as
    // it was.
    const tdf::Node file = tdf::parseText(vfs.read(path), path);
    const std::string name = baseNameOf(path);
    const tdf::Node* const header = file.child("header");
    campaign = {path,
                name,
                lowered(name),
                titleCase(lowered(name)),
                header ? header->valueOr("campaignside", "") : "",
                {}};
    // The first missing number ends the list: with mission0, mission1 and mission3, the last is
    // not read.
    for (int number = 0; const tdf::Node* section = file.child("mission" + std::to_string(number));
         ++number) {
        Campaign::Mission mission{section->valueOr("missionname", ""), section->valueOr("missionfile", "")};
        if (mission.name.empty()) mission.name = lowered(baseNameOf(mission.file));
        // A section with neither name nor file is skipped but does not end the count, so a place
        // in `missions` can differ from the section's number.
        if (!mission.name.empty()) campaign.missions.push_back(std::move(mission));
    }
    return !campaign.missions.empty();
}

std::vector<Campaign> loadCampaigns(const hpi::Vfs& vfs) {
    std::vector<Campaign> campaigns;
    for (const std::string& path : vfs.list(folder)) {
        // A campaign is found again by its name alone, so one in a deeper folder could be listed but never
        // played.
        if (!lowered(path).ends_with(".tdf") || path.find_first_of("/\\", folder.size()) != std::string::npos)
            continue;
        try {
            if (Campaign campaign; loadCampaign(vfs, path, campaign))
                campaigns.push_back(std::move(campaign));
        } catch (const std::runtime_error& error) {
            reportOnce(std::string("campaign left out: ") + error.what());
        }
    }
    std::ranges::stable_sort(campaigns, {}, &Campaign::stem);
    return campaigns;
}

std::string campaignProgressKey(std::string_view name) { return lowered(withoutBlanks(name)); }

std::string forceMissionOutcome(const std::string& text, bool victory, int seconds) {
    const std::string lower = lowered(text);
    // Places found in `lower` are used in `text`, so both must have the same length. Without the
    // header, both searches give npos and the text returns unchanged.
    const std::size_t brace = lower.find('{', lower.find("[globalheader]"));
    if (brace == std::string::npos) return text;
    std::string result;
    for (std::size_t at = 0; at < text.size(); ++at) {
        // Under another name, the conditions that the timer replaces mean nothing to the mission reader.
        const std::string_view key = keyAt(lower, at);
        // "KillUnitType=x;" becomes "ForcedKillUnitType=x;", wherever in the text it stands.
        if (victory ? std::ranges::count(victoryKeys, key) != 0 : key == "deathtimerrunsout")
            result += "Forced";
        result += text[at];
        // The new timer goes only into `result`, which is not searched, so it keeps its name.
        if (at == brace)
            result += (victory ? "\n\tVictoryTimerRunsOut=" : "\n\tDeathTimerRunsOut=") +
                      std::to_string(seconds) + ';';
    }
    return result;
}

}  // namespace vh
