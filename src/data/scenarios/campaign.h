#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh {

// A numbered list of missions, from one file under "camps".
struct Campaign {
    struct Mission {
        std::string name;  // never empty: without one it is the stem of the file
        std::string file;  // under "maps"
        bool operator==(const Mission&) const = default;
    };

    std::string path;
    std::string name;   // the file's name as it is spelled, without folder and extension
    std::string stem;   // the same in lower case, which is the campaign's identity
    std::string title;  // and with capitals as in a book's title
    std::string side;   // the side whose list shows it, or "ALL"
    std::vector<Mission> missions;

    bool isFor(std::string_view sideName) const;
};

// Returns whether the file has a mission. A missing file leaves `campaign` alone; a broken one throws.
bool loadCampaign(const hpi::Vfs& vfs, const std::string& path, Campaign& campaign);
// Returns the campaigns that lie directly in "camps", sorted by stem. A broken file is reported and left out.
std::vector<Campaign> loadCampaigns(const hpi::Vfs& vfs);

// Returns the key under which the settings keep the progress of the campaign with this name.
std::string campaignProgressKey(std::string_view name);

// Rewrites the text of a mission's scenario so that it is won, or lost, after so many seconds.
std::string forceMissionOutcome(const std::string& text, bool victory, int seconds);

}  // namespace vh
