/*
 * Gathers the players' hashes tick by tick until a tick can be judged, then singles out those who
 * differ from the referee. report opens a tick only if noteReferee has given its hash before, and
 * once the referee itself is suspect it judges no more.
 */
#include "server/game/hash_judge.h"

#include <algorithm>

namespace vh::srv {

namespace {

// The referee remembers longer, so that it still knows the oldest open tick when that is judged.
constexpr std::size_t mostOpenTicks = 256, mostRefereeTicks = 300;

}  // namespace

void HashJudge::noteReferee(std::uint32_t tick, std::uint64_t hash) {
    referee[tick] = hash;
    if (referee.size() > mostRefereeTicks) referee.erase(referee.begin());
}

std::optional<HashJudge::Verdict> HashJudge::report(std::uint32_t tick, std::uint32_t player,
                                                    std::uint64_t hash,
                                                    std::span<const std::uint32_t> present) {
    if (suspect || !referee.contains(tick)) return {};
    Reports& reports = open[tick];
    reports[player] = hash;
    if (std::all_of(present.begin(), present.end(), [&](std::uint32_t id) { return reports.contains(id); }))
        return judge(tick, present);
    // With a 257th tick open, the lowest one is judged without waiting for the missing players.
    if (open.size() > mostOpenTicks) return judge(open.begin()->first, present);
    return {};
}

std::optional<HashJudge::Verdict> HashJudge::judge(std::uint32_t tick,
                                                   std::span<const std::uint32_t> present) {
    Reports reports = std::move(open.extract(tick).mapped());
    const auto truth = referee.find(tick);
    if (truth == referee.end()) return {};
    // What remains are the present players who differ from the referee.
    std::erase_if(reports, [&](const auto& entry) {
        return entry.second == truth->second || std::ranges::find(present, entry.first) == present.end();
    });

    const auto likeTheFirst = [&](const auto& entry) { return entry.second == reports.begin()->second; };
    // If the referee has 9 and all three players report 7, the referee is suspect and nobody is
    // named; with 7, 7 and 8, all three are desynced.
    suspect =
        present.size() > 1 && reports.size() == present.size() && std::ranges::all_of(reports, likeTheFirst);
    Verdict verdict{tick, {}, suspect};
    if (suspect) return verdict;
    for (const auto& entry : reports)
        if (named.insert(entry.first).second) verdict.desynced.push_back(entry.first);
    return verdict;
}

}  // namespace vh::srv
