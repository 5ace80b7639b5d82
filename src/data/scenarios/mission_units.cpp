/*
 * Lists the unit sections of a mission's schema as pointers into the parsed tree, which must
 * outlive the list, and counts votes among their name prefixes to find a player's side.
 */
#include "data/scenarios/mission_units.h"

#include "base/ascii.h"
#include "data/archives/sides.h"
#include "data/text/tdf.h"

#include <algorithm>

namespace vh {

std::vector<const tdf::Node*> missionUnits(const tdf::Node& schema) {
    std::vector<const tdf::Node*> sections;
    if (const tdf::Node* const units = schema.child("units"))
        for (const auto& [name, section] : units->orderedChildren()) sections.push_back(section);
    return sections;
}

int sideInMission(const std::vector<const tdf::Node*>& units, int player, int otherwise) {
    constexpr int mostSides = 8;
    int best = std::min(otherwise, sides::count() - 1);
    std::ptrdiff_t mostVotes = 0;
    for (int side = 0; side < std::min(sides::count(), mostSides); ++side) {
        const std::string prefix = sides::lowerPrefix(side);
        const std::ptrdiff_t votes = std::ranges::count_if(units, [&](const tdf::Node* unit) {
            // A missing player key and a 0 both count as player 1, who is player 0 here.
            const std::int32_t number = unit->intOr("player", 1);
            return (number == 0 ? 1 : number) == player + 1 &&
                   lowered(unit->valueOr("unitname", "")).starts_with(prefix);
        });
        // Only strictly more votes replace the leader, so at 3 to 3 the lower side number stays.
        if (votes <= mostVotes) continue;
        mostVotes = votes;
        best = side;
    }
    return best;
}

}  // namespace vh
