/*
 * Finds where a footprint covers the most metal on each deposit. find checks the input and runs
 * one Search, which scans the map and floods each group of rich cells into a labelled Patch. For
 * each patch it scores the footprints that touch it and picks the best ones that do not overlap
 * each other. The spots of all patches are sorted together at the end.
 */
#include "client/orders/metal_spots.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vh::client::metalspots {
namespace {

using sim::Cell;
using sim::CellRect;

constexpr int richestOrdinaryGround = 19;
constexpr float leastShareOfBest = 0.6f;

// Rich cells that touch each other, also by a corner.
struct Patch {
    // Labels count from 1; 0 marks a cell without a patch in `labels` and an untaken one in
    // `takenBy`.
    std::int32_t label = 0;
    Cell min, max;
};

struct Candidate {
    Cell first;
    std::int32_t score = 0;
    // In half cells, so that the centres of odd and even sizes stay whole numbers.
    std::int32_t offCentre = 0;
};

class Search {
  public:
    Search(const Cells& plane, int footprintX, int footprintZ, const std::function<bool(Cell)>& groundFits)
        : cells(plane),
          width(footprintX),
          depth(footprintZ),
          fits(groundFits),
          labels(plane.data.size(), 0),
          takenBy(plane.data.size(), 0) {}

    std::vector<Spot> run() {
        for (int z = 0; z < cells.height; ++z)
            for (int x = 0; x < cells.width; ++x)
                if (isUnclaimed({x, z})) choose(flood({x, z}));
        std::ranges::stable_sort(spots, {}, [](const Spot& spot) {
            return std::pair{spot.first.z, spot.first.x};
        });
        // Moves the result out, so a Search serves for one run.
        return std::move(spots);
    }

  private:
    std::size_t indexOf(Cell cell) const { return static_cast<std::size_t>(cell.z * cells.width + cell.x); }
    bool isUnclaimed(Cell cell) const {
        return cells.data[indexOf(cell)] > cells.surface && labels[indexOf(cell)] == 0;
    }

    Patch flood(Cell start) {
        Patch patch{++lastLabel, start, start};
        labels[indexOf(start)] = patch.label;
        for (std::vector<Cell> open{start}; !open.empty();) {
            const Cell at = open.back();
            open.pop_back();
            patch.min = {std::min(patch.min.x, at.x), std::min(patch.min.z, at.z)};
            patch.max = {std::max(patch.max.x, at.x), std::max(patch.max.z, at.z)};
            for (int z = std::max(at.z - 1, 0); z <= std::min(at.z + 1, cells.height - 1); ++z)
                for (int x = std::max(at.x - 1, 0); x <= std::min(at.x + 1, cells.width - 1); ++x) {
                    if (!isUnclaimed({x, z})) continue;
                    // Marked when pushed and not when popped, so that no cell enters the stack
                    // twice.
                    labels[indexOf({x, z})] = patch.label;
                    open.push_back({x, z});
                }
        }
        return patch;
    }

    std::vector<Candidate> candidatesOf(const Patch& patch) const {
        std::vector<Candidate> found;
        // Footprints may start before the patch but must end on the map. For a patch from x = 5 to
        // 6 and a width of 3, the first cells run from 3 to 6. A footprint larger than the map
        // leaves the range empty.
        const Cell last{std::min(patch.max.x, cells.width - width),
                        std::min(patch.max.z, cells.height - depth)};
        for (int z = std::max(patch.min.z - depth + 1, 0); z <= last.z; ++z)
            for (int x = std::max(patch.min.x - width + 1, 0); x <= last.x; ++x) {
                Candidate candidate{.first = {x, z}};
                bool onPatch = false;
                sim::eachCell({x, z, width, depth}, cells.width, cells.height, [&](std::size_t i) {
                    // Each covered cell adds to the score, also ordinary ground and cells of other
                    // patches.
                    candidate.score += cells.data[i] + 1;
                    onPatch |= labels[i] == patch.label;
                });
                // The range comes from the patch's bounding box, so a footprint in it can miss an
                // irregular patch entirely.
                if (!onPatch || (fits && !fits({x, z}))) continue;
                // Compares doubled centres. The patch from 5 to 6 has 12; a width of 3 gives 11 at
                // x = 4 and 13 at x = 5, both off by 1.
                candidate.offCentre = std::abs(width + 2 * x - (patch.min.x + patch.max.x + 1)) +
                                      std::abs(depth + 2 * z - (patch.min.z + patch.max.z + 1));
                found.push_back(candidate);
            }
        return found;
    }

    void choose(const Patch& patch) {
        std::vector<Candidate> candidates = candidatesOf(patch);
        // The highest score comes first, then the most central place. Full ties keep their scan
        // order, so the result is repeatable.
        std::ranges::stable_sort(candidates, {}, [](const Candidate& c) {
            return std::pair{-c.score, c.offCentre};
        });
        for (const auto& [first, score, offCentre] : candidates) {
            // With a best score of 100, a candidate of 59 ends the loop; the sorting makes all
            // later ones no better.
            if (static_cast<float>(score) < leastShareOfBest * static_cast<float>(candidates.front().score))
                break;
            // Only spots of the same patch block each other. Labels of earlier patches may be
            // overwritten, since those are finished.
            if (takenBy[indexOf(first)] == patch.label) continue;
            spots.push_back(spotAt(first, width, depth, score));
            // A footprint 3 wide at x = 10 blocks the first cells 8 to 12; 7 and 13 lie right
            // beside it and stay free.
            const CellRect overlapping{first.x - width + 1, first.z - depth + 1, 2 * width - 1,
                                       2 * depth - 1};
            sim::eachCell(overlapping, cells.width, cells.height,
                          [&](std::size_t i) { takenBy[i] = patch.label; });
        }
    }

    const Cells& cells;
    int width, depth;
    const std::function<bool(Cell)>& fits;
    std::vector<std::int32_t> labels;
    // First cells at which a footprint would overlap a spot of that patch. A plane, because a map may be one
    // patch with a hundred thousand spots.
    std::vector<std::int32_t> takenBy;
    std::int32_t lastLabel = 0;
    std::vector<Spot> spots;
};

}  // namespace

Spot spotAt(Cell first, int footprintX, int footprintZ, std::int32_t metal) {
    return {first, metal, sim::centreOf(first.x, footprintX).toFloat(),
            sim::centreOf(first.z, footprintZ).toFloat()};
}

bool hasDeposits(const Cells& cells) {
    return cells.surface <= richestOrdinaryGround &&
           std::ranges::any_of(cells.data, [&](std::uint8_t metal) { return metal > cells.surface; });
}

std::vector<Spot> find(const Cells& cells, int footprintX, int footprintZ,
                       const std::function<bool(Cell)>& fits) {
    const bool isWhole = cells.width > 0 && cells.height > 0 &&
                         cells.data.size() == static_cast<std::size_t>(cells.width * cells.height);
    // Search indexes the plane without further checks, so its size must match width times height.
    if (!isWhole || footprintX <= 0 || footprintZ <= 0 || !hasDeposits(cells)) return {};
    return Search(cells, footprintX, footprintZ, fits).run();
}

}  // namespace vh::client::metalspots
