#include "data/generator/terrain/island_sites.h"

#include <algorithm>

namespace vh::mapgen {

namespace {

struct Site {
    Corner at;
    bool big = false;
    int score = 0;  // How many corners around it are land.
};

// Returns all inner corners, those in open water first.
std::vector<Site> sitesOf(const Draft& draft, const Corners& corners) {
    Dice dice = draft.diceFor(Stream::IslandSites);
    std::vector<Site> sites;
    for (const Corner at : corners.area().grown(-1)) sites.push_back({at});
    dice.shuffle(sites);
    for (Site& site : sites) {
        site.big = dice.below(3) == 0;
        for (const Corner at : Area<Corner>::around(site.at, 1)) site.score += corners[at] == Ground::Land;
    }
    std::ranges::stable_sort(sites, {}, &Site::score);
    return sites;
}

// Changes small patches of corners. A change holds only if every block that it touches still has terrain.
class Stamper {
  public:
    Stamper(const Draft& map, const Coasts& terrain, const Marks<Corner>& untouchable, WaterLayout& changed)
        : draft(map), coasts(terrain), reserved(untouchable), layout(changed), locks(reserved.area()) {}

    // Returns how many of the wanted stamps have found a place.
    int stampSites(const std::vector<Site>& sites, int wanted) {
        int count = 0;
        for (auto site = sites.begin(); site != sites.end() && count < wanted; ++site)
            count +=
                sinks() ? sink(site->at) : (site->big && raise({site->at, 2, 2})) || raise({site->at, 1, 1});
        return count;
    }

  private:
    enum class Lock : std::uint8_t { Free, Land, Water };

    bool sinks() const { return draft.rules && !coasts.islandPieces.empty(); }

    bool sink(Block block) {
        const Area<Corner> patch = cornersOf(block);
        if (!locks.allAre(patch, Lock::Free) || !stamp(patch, {})) return false;
        layout.lagoons.push_back(block);
        return true;
    }

    bool raise(const Area<Corner>& island) {
        const Area<Corner> patch = island.grown(1);
        return locks.area().holds(patch) && locks.allAre(island, Lock::Free) &&
               locks.all(patch, [](Lock lock) { return lock != Lock::Land; }) && stamp(patch, island);
    }

    // Makes the patch water, but for the land within it.
    bool stamp(const Area<Corner>& patch, const Area<Corner>& land) {
        if (!reserved.allAre(patch, false)) return false;
        std::vector<Ground> before;
        for (const Corner at : patch)
            before.push_back(
                std::exchange(layout.corners[at], land.holds(at) ? Ground::Land : Ground::Water));
        const Area<Block> touched{patch.origin - Step{1, 1}, patch.width + 1, patch.height + 1};
        if (!std::ranges::all_of(touched.within(draft.blocks),
                                 [this](Block block) { return isSound(block); })) {
            auto old = before.begin();
            for (const Corner at : patch) layout.corners[at] = *old++;
            return false;
        }
        locks.fill(patch, Lock::Water);
        locks.fill(land, Lock::Land);
        return true;
    }

    bool isSound(Block block) const {
        const CornerMask mask = maskOf(layout.corners, block);
        if (mask == allLand) return !draft.rules || sinks();
        return mask == allWater || !coasts.sets[mask].empty();
    }

    const Draft& draft;
    const Coasts& coasts;
    const Marks<Corner>& reserved;
    WaterLayout& layout;
    Grid<Corner, Lock> locks;
};

// Old recipes try random places, and take those that lie in open water.
void scatterIslands(Draft& draft, Corners& corners) {
    const int water = static_cast<int>(std::ranges::count(corners.values, Ground::Water));
    if (water == 0) return;
    const int wanted = std::max(1, water * draft.amounts.islands / 2550);
    for (int tries = 0, placed = 0; tries < 20 * wanted && placed < wanted; ++tries) {
        const int size = draft.dice.below(255) < draft.amounts.islands / 2 ? 2 : 1;
        const Area<Corner> origins{{1, 1}, draft.blocks.width - size, draft.blocks.height - size};
        const Area<Corner> island{draft.dice.placeIn(origins), size, size};
        // They never looked at the last corner of the ring, and their maps must stay as they were.
        const Corner overlooked{island.right(), island.bottom()};
        if (std::ranges::any_of(island.grown(1),
                                [&](Corner at) { return at != overlooked && corners[at] == Ground::Land; }))
            continue;
        corners.fill(island, Ground::Land);
        ++placed;
    }
}

}  // namespace

void addIslandSites(Draft& draft, const Coasts& coasts, const Marks<Corner>& reserved, WaterLayout& layout) {
    if (!coasts.hasAll(capes) && (!draft.rules || coasts.islandPieces.empty())) return;
    if (!draft.has(versions::ownStreams)) return scatterIslands(draft, layout.corners);

    // A trial finds out how many islands fit. The slider then chooses a share of those.
    const std::vector<Site> sites = sitesOf(draft, layout.corners);
    const int water = 70 * layout.corners.area().count() * draft.amounts.water / (100 * 255);
    WaterLayout trial = layout;
    const int most = Stamper(draft, coasts, reserved, trial).stampSites(sites, std::max(4, water / 6));
    Stamper(draft, coasts, reserved, layout)
        .stampSites(sites, std::max(1, (most * draft.amounts.islands + 127) / 255));
}

}  // namespace vh::mapgen
