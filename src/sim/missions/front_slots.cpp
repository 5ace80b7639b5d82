/*
 * Gives each member a place in rows along a front and keeps the ways there short. Rows turns
 * points and members into coordinates along and across the front's direction, queues the members
 * by how they stand to the front, and fills the rows from that queue. best() compares layouts with
 * neighbouring numbers of columns by their cost. Positions are in 1/65536 map units, costs in
 * squares of whole ones.
 */
#include "sim/missions/front_slots.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <tuple>

namespace vh::sim::missions {
namespace {

// A point as the front sees it, from its middle.
struct Local {
    std::int64_t forward = 0, lateral = 0;
};

struct Candidate {
    std::int64_t nearness = 0, lateral = 0;  // The lower the first, the earlier its row.
    std::size_t member = 0;
    // The member comes last, so that two at the same spot are always sorted the same way.
    auto operator<=>(const Candidate&) const = default;
};

struct Layout {
    std::vector<WideVector> slots;
    std::int64_t cost = 0;  // The squares of the ways to the slots, in map units.
};

class Rows {
  public:
    Rows(const Front& f, std::span<const WideVector> m) : front(f), members(m) {
        for (const WideVector& point : front.points) middle += point;
        // The middle has to be final before localOf() is used, as it measures from there.
        middle = middle / std::ssize(front.points);
        for (const WideVector& point : front.points) outline.push_back(localOf(point));
        const auto [low, high] = std::ranges::minmax(outline, {}, &Local::lateral);
        left = low.lateral;
        width = high.lateral - left;
        // A block is at least half as wide as it is deep, also over a single unit.
        while (2 * leastColumns * leastColumns < count) ++leastColumns;
        // 9 members need at least 3 columns, since 2 * 2 * 2 is below 9, so a front less than two
        // pitches wide is narrow. frontAt() reads this, so it is set before the queue is filled.
        isNarrow = width < (leastColumns - 1) * pitch;

        for (std::size_t member = 0; member < members.size(); ++member) {
            const Local at = localOf(members[member]);
            const std::int64_t ahead = at.forward - frontAt(at.lateral);
            // Rows before the front are added outwards, so whoever is least far ahead gets the
            // first. Rows behind it are added backwards, so whoever is farthest ahead does.
            queue.push_back({front.offset > 0 ? ahead : -ahead, at.lateral, member});
        }
        std::ranges::sort(queue);
    }

    // Where the front is just about wide enough for one more column, the flyers keep the number that they
    // have, or they would change places again and again.
    std::vector<WideVector> best() const {
        const std::int64_t fitting = width / pitch + 1, spare = width % pitch;
        const std::int64_t columns = std::max(leastColumns, std::min(count, fitting));
        Layout chosen = layOut(columns);
        const auto consider = [&](std::int64_t other) {
            if (other < leastColumns || other > count || std::min(count, fitting) < leastColumns) return;
            Layout layout = layOut(other);
            // A change of columns has to save more than this: with 4 members at a spacing of 40,
            // 1600.
            layout.cost += count * front.spacing * front.spacing / 4;
            if (layout.cost < chosen.cost) chosen = std::move(layout);
        };
        // At a spacing of 40, a front 165 wide has 5 columns and 5 units to spare, so 4 are tried
        // too. One 155 wide has 4 and 35 to spare, so 5 are tried, given enough members.
        if (columns >= fitting && 4 * spare < pitch) consider(columns - 1);
        if (4 * spare > 3 * pitch) consider(columns + 1);
        return std::move(chosen.slots);
    }

  private:
    Local localOf(WideVector point) const {
        const WideVector d = point - middle, ahead = front.direction;
        return {(d.x * ahead.x + d.z * ahead.z) >> 16, (d.z * ahead.x - d.x * ahead.z) >> 16};
    }
    WideVector pointOf(Local at) const {
        const WideVector ahead = front.direction;
        return middle + WideVector{(at.forward * ahead.x - at.lateral * ahead.z) >> 16,
                                   (at.forward * ahead.z + at.lateral * ahead.x) >> 16};
    }

    // Each point holds the front for half a spacing to either side; beyond that the front falls back.
    std::int64_t frontAt(std::int64_t lateral) const {
        // Rows over a narrow front stick out past its ends. Clamped, those places stand level with
        // the end and do not fall back.
        if (isNarrow) lateral = std::clamp(lateral, left, left + width);
        // At a spacing of 40, a place 50 units to the side of a lone point lies 50 - 20 = 30 units
        // behind it.
        std::int64_t forward = std::numeric_limits<std::int64_t>::min();
        for (const Local& point : outline)
            forward = std::max(
                forward,
                point.forward - std::max<std::int64_t>(0, std::abs(lateral - point.lateral) - pitch / 2));
        return forward;
    }

    Layout layOut(std::int64_t columns) const {
        const std::int64_t centre = left + width / 2, span = isNarrow ? (columns - 1) * pitch : width;
        const std::int64_t first = isNarrow ? centre - span / 2 : left;
        Layout layout{std::vector<WideVector>(members.size())};
        for (std::int64_t begin = 0; begin < count; begin += columns) {
            std::vector<Candidate> row(queue.begin() + begin,
                                       queue.begin() + std::min(count, begin + columns));
            // Members keep their order from side to side, so their ways within a row hardly cross.
            std::ranges::sort(row, {},
                              [](const Candidate& one) { return std::tuple(one.lateral, one.member); });
            const std::int64_t depth = begin / columns * pitch;
            const std::int64_t ahead = front.offset > 0 ? (std::int64_t{front.offset} << 16) + depth : -depth;
            for (std::int64_t column = 0; const Candidate& one : row) {
                // A short last row is spread over the whole span as well: with a span of 120, four
                // stand at 0, 40, 80 and 120, two at 0 and 120. A single one needs its own case,
                // or the divisor would be zero.
                const std::int64_t lateral =
                    row.size() == 1 ? centre : first + column++ * span / (std::ssize(row) - 1);
                const WideVector slot = pointOf({frontAt(lateral) + ahead, lateral}),
                                 way = slot - members[one.member];
                layout.slots[one.member] = slot;
                // Shifted down to whole map units before squaring, which keeps the sums far
                // smaller.
                layout.cost += (way.x >> 16) * (way.x >> 16) + (way.z >> 16) * (way.z >> 16);
            }
        }
        return layout;
    }

    const Front& front;
    const std::span<const WideVector> members;
    // These initialisers read front and members, which therefore have to be declared before them.
    const std::int64_t count = std::ssize(members), pitch = std::int64_t{front.spacing} << 16;
    WideVector middle;
    std::vector<Local> outline;
    std::int64_t left = 0, width = 0, leastColumns = 1;
    bool isNarrow = false;
    std::vector<Candidate> queue;
};

}  // namespace

// The places come in the order of the members, and without members the result is empty.
std::vector<WideVector> rirozoFrontSlots(const Front& front, std::span<const WideVector> members) {
    return Rows(front, members).best();
}

}  // namespace vh::sim::missions
