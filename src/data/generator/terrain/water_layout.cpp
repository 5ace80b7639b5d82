#include "data/generator/terrain/water_layout.h"

#include "data/generator/terrain/island_sites.h"

#include <algorithm>
#include <climits>
#include <deque>

namespace vh::mapgen {

namespace {

// Sinks the corners whose noise is lower than that of the corner with this rank.
template <class T>
void floodBelowRank(Corners& corners, const Grid<Corner, T>& noise, int rank) {
    std::vector<T> sorted = noise.values;
    std::ranges::sort(sorted);
    const T level = sorted[std::min(static_cast<std::size_t>(rank), sorted.size() - 1)];
    for (const Corner at : corners.area()) corners[at] = noise[at] < level ? Ground::Water : Ground::Land;
}

void flood(Draft& draft, Corners& corners) {
    const Area<Corner> all = corners.area();
    if (!draft.has(versions::integers)) {
        const int rank = static_cast<int>(draft.amounts.water * 0.7 / 255 * all.count());
        return floodBelowRank(corners, smoothNoise(all, [&] { return draft.dice.unit(); }), rank);
    }
    // The shoreline's slider bends the noise into a bowl or a dome: lakes in the middle, or a coast all
    // round.
    Grid<Corner, int> noise = smoothNoise(all, [&] { return draft.dice.sixteenBits(); });
    const int half = std::min(draft.blocks.width, draft.blocks.height) / 2;
    for (const Corner at : all) {
        const int inland = std::min({at.x, draft.blocks.width - at.x, at.y, draft.blocks.height - at.y});
        noise[at] += std::min(half, 2 * inland - half) * (draft.amounts.shoreline - 128) * 96 / half;
    }
    const int percent = draft.rules ? draft.rules->waterPercent : 70;
    const int rank = percent * all.count() * draft.amounts.water / (100 * 255);
    if (rank < all.count()) floodBelowRank(corners, noise, rank);
    else corners.fill(all, Ground::Water);
}

// Makes land round the starts, and returns the corners that no island may touch. On a crowded map both are
// smaller, or no water would be left.
Marks<Corner> clearStarts(const Draft& draft, Corners& corners) {
    const Area<Corner> all = corners.area();
    const bool crowded = draft.has(versions::integers) && all.count() < 32 * draft.recipe.players;
    Marks<Corner> reserved(all);
    for (const Cell start : draft.starts) {
        const Area<Corner> own = cornersOf(blockOf(start));
        const Area<Corner> home =
            (crowded ? Area<Corner>::around(nearestCorner(start), 1) : own.grown(1)).within(all);
        if (!draft.rules || !draft.rules->openSea) corners.fill(home, Ground::Land);
        reserved.fill(crowded ? own : home, true);
    }
    return reserved;
}

// A pattern without terrain dries up on a section world, and is flooded on a harvested one.
void repairCorners(const Draft& draft, const Coasts& coasts, Corners& corners) {
    for (bool changed = true; std::exchange(changed, false);)
        for (const Block block : draft.blocks) {
            const CornerMask mask = maskOf(corners, block);
            if (mask == allWater || mask == allLand || !coasts.sets[mask].empty()) continue;
            corners.fill(cornersOf(block), draft.rules ? Ground::Water : Ground::Land);
            changed = true;
        }
}

// Returns for each corner the one before it on a way from `source` that crosses the least water. No way runs
// along the map's border.
Grid<Corner, Corner> cheapestWays(const Corners& corners, Corner source) {
    const Area<Corner> all = corners.area();
    Grid<Corner, int> crossed(all, INT_MAX);
    Grid<Corner, Corner> before(all, source);
    crossed[source] = 0;
    for (std::deque<Corner> open{source}; !open.empty();) {
        const Corner at = open.front();
        open.pop_front();
        for (const Side side : {Left, Right, Top, Bottom}) {
            const Corner next = at + towards(side);
            const bool onBorder =
                next.y == at.y ? at.y == 0 || at.y == all.height - 1 : at.x == 0 || at.x == all.width - 1;
            if (onBorder || !all.holds(next)) continue;
            const int cost = corners[next] == Ground::Water;
            if (crossed[at] + cost >= crossed[next]) continue;
            crossed[next] = crossed[at] + cost;
            before[next] = at;
            open.insert(cost ? open.end() : open.begin(), next);
        }
    }
    return before;
}

}  // namespace

bool connectStarts(Corners& corners, const std::vector<Cell>& starts) {
    bool changed = false;
    const Corner source = nearestCorner(starts.front());
    for (std::size_t i = 1; i < starts.size(); ++i) {
        const Grid<Corner, Corner> before = cheapestWays(corners, source);
        for (Corner at = nearestCorner(starts[i]); at != source; at = before[at])
            changed |= std::exchange(corners[at], Ground::Land) == Ground::Water;
    }
    return changed;
}

WaterLayout layWater(Draft& draft, const Coasts& coasts) {
    WaterLayout layout{Corners({{}, draft.blocks.width + 1, draft.blocks.height + 1}, Ground::Land), {}};
    if (!coasts.waterOn) return layout;
    flood(draft, layout.corners);
    const Marks<Corner> reserved = clearStarts(draft, layout.corners);
    if (draft.amounts.islands > 0 && coasts.hasLand) addIslandSites(draft, coasts, reserved, layout);
    repairCorners(draft, coasts, layout.corners);

    // Nothing can swim through lava. Where the repair floods a path again and again, the map's final check
    // has the last word.
    constexpr int mostRounds = 64;
    if (lavaWorld(draft.recipe.world) && draft.has(versions::ownStreams))
        for (int round = 0; round < mostRounds && connectStarts(layout.corners, draft.starts); ++round) {
            draft.checkStop();
            repairCorners(draft, coasts, layout.corners);
        }
    return layout;
}

}  // namespace vh::mapgen
