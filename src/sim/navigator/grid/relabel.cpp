#include "sim/navigator/grid/relabel.h"

#include "sim/navigator/grid/disjoint_sets.h"
#include "sim/navigator/grid/labels.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <map>
#include <set>
#include <span>
#include <utility>

namespace vh::sim::nav {

namespace {

// Most changes leave a way round themselves within this many cells, which settles that nothing was cut off.
constexpr std::int32_t windowMargin = 8;
constexpr std::uint64_t windowCellWork = 8;

// Diagonal steps join nothing that straight ones do not, for they need both cells beside them.
constexpr std::span<const Cell> straightSteps{neighbourSteps.data(), 4};

// Breadth-first floods over the passable cells of a box, which see each other's marks.
class Floods {
  public:
    static constexpr std::size_t nobody = std::numeric_limits<std::size_t>::max();

    Floods(const Plane& p, const Box& within, FloodMarks& m, std::size_t count)
        : plane(p), bounds(within), marks(m), floods(count) {
        const std::uint64_t end = std::uint64_t{marks.base} + marks.floods + count;
        if (marks.marks.size() != plane.fits.size() || end > std::numeric_limits<std::uint32_t>::max()) {
            marks = FloodMarks();
            marks.marks.assign(plane.fits.size(), 0);
        }
        marks.base += std::exchange(marks.floods, static_cast<std::uint32_t>(count));
    }

    std::size_t ownerOf(Cell cell) const {
        const std::uint32_t mark = marks.marks[at(plane.indexOf(cell))];
        return mark >= marks.base ? mark - marks.base : nobody;
    }
    const std::vector<Cell>& cellsOf(std::size_t flood) const { return floods[flood].cells; }
    bool isSpent(std::size_t flood) const { return floods[flood].next == floods[flood].cells.size(); }

    void reach(std::size_t flood, Cell cell) {
        marks.marks[at(plane.indexOf(cell))] = marks.base + static_cast<std::uint32_t>(flood);
        floods[flood].cells.push_back(cell);
    }

    // Spreads from one more cell, and calls met(other) for every other flood that it runs into.
    template <class Met>
    void advance(std::size_t flood, Met&& met) {
        const Cell from = floods[flood].cells[floods[flood].next++];
        for (const Cell by : straightSteps) {
            const Cell cell{from.x + by.x, from.z + by.z};
            if (!bounds.contains(cell) || !plane.fitsAt(cell)) continue;
            const std::size_t owner = ownerOf(cell);
            if (owner == nobody) reach(flood, cell);
            else if (owner != flood) met(owner);
        }
    }

  private:
    struct Flood {
        std::vector<Cell> cells;
        std::size_t next = 0;
    };
    const Plane& plane;
    Box bounds;
    FloodMarks& marks;
    std::vector<Flood> floods;
};

// Every piece that a change cuts off, and every component that it joins to another, holds a passable cell on
// or beside a changed one. These cells are the seeds, and all that follows looks only at their labels.
class Relabelling {
  public:
    Relabelling(Plane& p, const FitChanges& c, FloodMarks& m)
        : plane(p), changes(c), marks(m), labels(p.labels.edit()) {}

    std::uint64_t run() {
        for (const CellIndex cell : changes.closed) setLabel(plane.cellOf(cell), noLabel);
        const std::vector<Patch> patches = findPatches();
        for (const auto& [label, seeds] : seedsByLabel(patches))
            if (seeds.size() > 1) splitOff(seeds);
        for (const Patch& patch : patches) merge(patch);
        for (const std::int32_t label : shrunk) tighten(label);
        return work;
    }

  private:
    // Seeds that are joined within the window round the change.
    using Patch = std::vector<Cell>;

    std::int32_t& labelOf(Cell cell) const { return labels[plane.indexOf(cell)]; }
    Component& component(std::int32_t label) const { return plane.components[at(label)]; }

    std::int32_t newLabel() {
        plane.components.emplace_back();
        return static_cast<std::int32_t>(plane.components.size()) - 1;
    }

    // Keeps the counts exact. Boxes only grow here; those that may be too large are noted for `tighten`.
    void setLabel(Cell cell, std::int32_t label) {
        if (const std::int32_t old = std::exchange(labelOf(cell), label); old != noLabel) {
            if (--component(old).cells == 0) --plane.labelCount;
            shrunk.insert(old);
        }
        if (label == noLabel) return;
        if (component(label).cells++ == 0) ++plane.labelCount;
        component(label).box.include(cell);
    }

    std::vector<CellIndex> findSeeds() const {
        std::vector<CellIndex> seeds = changes.opened;
        for (const std::vector<CellIndex>* changed : {&changes.opened, &changes.closed})
            for (const CellIndex index : *changed) {
                const Cell cell = plane.cellOf(index);
                for (const Cell by : straightSteps)
                    if (const Cell beside{cell.x + by.x, cell.z + by.z}; plane.fitsAt(beside))
                        seeds.push_back(plane.indexOf(beside));
            }
        std::ranges::sort(seeds);
        seeds.erase(std::unique(seeds.begin(), seeds.end()), seeds.end());
        return seeds;
    }

    std::vector<Patch> findPatches() {
        const std::vector<CellIndex> seeds = findSeeds();
        Floods floods(plane, changes.box.grown(windowMargin), marks, seeds.size());
        std::vector<Patch> patches;
        for (const CellIndex index : seeds) {
            const Cell seed = plane.cellOf(index);
            if (floods.ownerOf(seed) == Floods::nobody) {
                const std::size_t patch = patches.size();
                patches.emplace_back();
                for (floods.reach(patch, seed); !floods.isSpent(patch); work += windowCellWork)
                    floods.advance(patch, [](std::size_t) {});
            }
            patches[floods.ownerOf(seed)].push_back(seed);
        }
        return patches;
    }

    // Returns for each label one seed of every patch in which it appears.
    std::map<std::int32_t, std::vector<Cell>> seedsByLabel(const std::vector<Patch>& patches) const {
        std::map<std::int32_t, std::vector<Cell>> found;
        for (const Patch& patch : patches) {
            std::set<std::int32_t> seen{noLabel};
            for (const Cell seed : patch)
                if (seen.insert(labelOf(seed)).second) found[labelOf(seed)].push_back(seed);
        }
        return found;
    }

    // Floods from all seeds at the same pace. Floods that meet become a party, and a party that runs dry has
    // walked a whole component, which gets a new label. The last party keeps the old one without finishing
    // its walk, so the largest piece is never paid for.
    void splitOff(const std::vector<Cell>& seeds) {
        Floods floods(plane, plane.bounds(), marks, seeds.size());
        DisjointSets parties(seeds.size());
        std::vector<std::size_t> running;
        for (std::size_t flood = 0; flood < seeds.size(); ++flood) {
            floods.reach(flood, seeds[flood]);
            running.push_back(flood);
        }
        const auto isLast = [&](std::size_t flood) { return parties.find(flood) == running.front(); };
        while (!std::ranges::all_of(running, isLast)) {
            bool anySpent = false;
            for (const std::size_t flood : running) {
                if (floods.isSpent(flood)) continue;
                floods.advance(flood, [&](std::size_t other) { parties.join(flood, other); });
                anySpent |= floods.isSpent(flood);
                ++work;
            }
            if (anySpent) labelSpentParties(floods, parties, running);
        }
    }

    void labelSpentParties(const Floods& floods, DisjointSets& parties, std::vector<std::size_t>& running) {
        std::set<std::size_t> going;
        for (const std::size_t flood : running)
            if (!floods.isSpent(flood)) going.insert(parties.find(flood));
        const auto isDone = [&](std::size_t flood) { return !going.contains(parties.find(flood)); };

        std::map<std::size_t, std::int32_t> partyLabels;
        for (const std::size_t flood : running) {
            if (!isDone(flood)) continue;
            const auto [entry, isNew] = partyLabels.try_emplace(parties.find(flood));
            if (isNew) entry->second = newLabel();
            for (const Cell cell : floods.cellsOf(flood)) setLabel(cell, entry->second);
            work += floods.cellsOf(flood).size();
        }
        std::erase_if(running, isDone);
    }

    // Gives one label to all that the patch joins: that with the most cells, so that the fewest are written.
    void merge(const Patch& patch) {
        std::set<std::int32_t> joined;
        for (const Cell seed : patch)
            if (labelOf(seed) != noLabel) joined.insert(labelOf(seed));
        const auto sizeOf = [&](std::int32_t label) { return component(label).cells; };
        const std::int32_t keeper = joined.empty() ? newLabel() : std::ranges::max(joined, {}, sizeOf);

        for (const std::int32_t label : joined)
            if (label != keeper) absorb(keeper, label);
        for (const Cell seed : patch)
            if (labelOf(seed) == noLabel) setLabel(seed, keeper);
    }

    void absorb(std::int32_t keeper, std::int32_t label) {
        const Component gone = std::exchange(component(label), Component());
        for (std::int32_t z = gone.box.minZ; z <= gone.box.maxZ; ++z) {
            std::int32_t* const row = &labelOf({gone.box.minX, z});
            std::replace(row, row + gone.box.width(), label, keeper);
        }
        work += at(gone.box.width() * gone.box.height());
        component(keeper).cells += gone.cells;
        component(keeper).box.include(gone.box);
        --plane.labelCount;
        if (shrunk.erase(label) != 0) shrunk.insert(keeper);
    }

    void tighten(std::int32_t label) {
        Box& box = component(label).box;
        if (component(label).cells == 0) {
            box = {};
            return;
        }
        const auto lacks = [&](const Box& line) {
            for (std::int32_t z = line.minZ; z <= line.maxZ; ++z)
                for (std::int32_t x = line.minX; x <= line.maxX; ++x, ++work)
                    if (labelOf({x, z}) == label) return false;
            return true;
        };
        while (lacks({box.minX, box.minZ, box.maxX, box.minZ})) ++box.minZ;
        while (lacks({box.minX, box.maxZ, box.maxX, box.maxZ})) --box.maxZ;
        while (lacks({box.minX, box.minZ, box.minX, box.maxZ})) ++box.minX;
        while (lacks({box.maxX, box.minZ, box.maxX, box.maxZ})) --box.maxX;
    }

    Plane& plane;
    const FitChanges& changes;
    FloodMarks& marks;
    std::int32_t* labels;
    std::set<std::int32_t> shrunk;
    std::uint64_t work = 0;
};

// A yard that opens and shuts all match long uses up a label each time.
bool mostLabelsAreDead(const Plane& plane) {
    constexpr std::size_t tolerated = 1024;
    return plane.components.size() > 4 * at(std::max(plane.labelCount, 1)) + tolerated;
}

}  // namespace

std::uint64_t relabel(Plane& plane, const FitChanges& changes, FloodMarks& marks) {
    const std::uint64_t work = Relabelling(plane, changes, marks).run();
    if (!mostLabelsAreDead(plane)) return work;
    labelPlane(plane);
    return work + 2 * plane.fits.size();
}

}  // namespace vh::sim::nav
