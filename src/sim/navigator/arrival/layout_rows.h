#pragma once

#include "sim/navigator/arrival/frame.h"
#include "sim/navigator/arrival/layout_ground.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// The geometry of an arrival layout. All lengths are map units along and across the approach.
namespace vh::sim::nav {

struct Spot {
    std::int64_t along = 0, across = 0;
};

// Members of one class may take each other's slots.
struct BodyClass {
    std::int32_t rank = 0;  // The fastest have rank 0.
    std::int64_t size = 0;  // Their footprint and one free cell.
    auto operator<=>(const BodyClass&) const = default;
};

struct LaidBody {
    std::int32_t id = 0;
    BodyClass kind;
    Spot now;   // From the middle of the crowd.
    Spot slot;  // From the goal.
};

// What the whole of a crowd measures.
struct CrowdMeasures {
    CrowdMeasures(std::span<const LaidBody> bodies, std::int64_t spread);

    std::int64_t maxSize = 0;
    std::int64_t radius = 0;  // Of the circle within which the rows lie.
    std::int64_t area = 0;
    Extent frontage;
};

// A block of rows that is given its shape step by step, in the order of these functions.
class RowBlock {
  public:
    // Cuts the bodies, which stand in the order of their rows, into rows that suit the ground. The first row
    // lies on the goal or before it, and the fastest lie no farther ahead than `leadersAlong` on average.
    RowBlock(std::span<LaidBody> bodies, const CrowdMeasures& measures, const LayoutGround& ground,
             std::int64_t leadersAlong);

    // Returns by how much the block was moved back from the middle of its circle.
    std::int64_t setBack() const { return shift; }
    std::int64_t rearEdge() const { return rows.back().front - rows.back().depth - shift; }

    // Gives each body a slot in its row, as nearly ahead of where it stands as its neighbours allow.
    void placeAcross();
    // Moves the rows sideways so that bodies of one class stand behind each other.
    void alignColumns();
    // Opens a lane through the slower rows for faster units that come late. Returns by how much that widens
    // the block on each side: 0 when there is no room for it.
    std::int64_t openLane();
    // True when nothing wider than a body lies across any row.
    bool isWalkable(std::uint64_t& work) const;

  private:
    struct Row {
        std::span<LaidBody> bodies;
        std::int64_t width = 0, depth = 0, front = 0;
        Extent run;    // What the ground leaves of it.
        Extent slack;  // How far it can move to either side.

        std::int64_t line() const { return front - depth / 2; }
    };

    Extent runOn(std::int64_t line, std::int64_t radius) const;
    Extent wideRunOf(const Row& row) const;
    Row rowFrom(std::span<LaidBody> rest, std::int64_t front) const;
    std::int64_t cutRows(std::int64_t start);
    void placeRow(Row& row) const;

    std::span<LaidBody> all;
    const CrowdMeasures& crowd;
    const LayoutGround& terrain;
    std::vector<Row> rows;
    std::int64_t shift = 0;
};

// Trades slots within each class so that members keep their order, left to right and front to back, and
// straightens the columns. Returns for each body's slot the id of the member that gets it. `distance` is that
// from the middle of the crowd to the goal.
std::vector<std::int32_t> matchSlots(std::span<LaidBody> bodies, std::int64_t distance);

}  // namespace vh::sim::nav
