/*
 * Arranges a crowd in rows across its approach and decides who stands where. The constructor cuts
 * the sorted bodies into consecutive rows that fit the ground; the rows are views into the
 * caller's list, so later steps write the slots straight into it. Placing across comes first, as
 * it sets the slots and the slack that aligning columns needs; opening the lane then parts the
 * aligned rows. At the end the slots of each class are dealt out among the bodies of that class,
 * which need not keep the slot they were laid out with.
 */
#include "sim/navigator/arrival/layout_rows.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <utility>

namespace vh::sim::nav {

namespace {

constexpr int centringRounds = 3;

std::int64_t leftEdge(const LaidBody& body) { return body.slot.across - body.kind.size / 2; }
std::int64_t rightEdge(const LaidBody& body) { return body.slot.across + body.kind.size / 2; }

void moveAcross(std::span<LaidBody> bodies, std::int64_t by) {
    for (LaidBody& body : bodies) body.slot.across += by;
}

// Returns the class of which there are most, the first of equals.
BodyClass dominantClass(std::span<const LaidBody> bodies) {
    std::map<BodyClass, std::int32_t> counts;
    for (const LaidBody& body : bodies) ++counts[body.kind];
    // The map is ordered by class, so equal counts are settled the same way in each run.
    return std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; })->first;
}

std::int64_t firstAcross(std::span<const LaidBody> bodies, BodyClass kind) {
    // The class must occur in the list, since the result of the search is used unchecked.
    return std::ranges::find(bodies, kind, &LaidBody::kind)->slot.across;
}

// Pushes the two halves of a row apart until `half` is free on each side of the approach line.
void part(std::span<LaidBody> bodies, std::int64_t half) {
    // The split needs the row ordered across, as placeRow leaves it.
    const auto middle =
        std::ranges::find_if(bodies, [](const LaidBody& body) { return body.slot.across >= 0; });
    const std::span left(bodies.begin(), middle), right(middle, bodies.end());
    // With `half` at 40 and the inner edge at -10, the left part moves by -30; with the edge
    // already at -50 it stays.
    if (!left.empty()) moveAcross(left, -std::max<std::int64_t>(half + rightEdge(left.back()), 0));
    if (!right.empty()) moveAcross(right, std::max<std::int64_t>(half - leftEdge(right.front()), 0));
}

// Calls visit(first, count) for the runs of a list, ordered across, that lie within a cell of their first.
template <class Visit>
void forColumns(std::span<LaidBody* const> bodies, Spot LaidBody::*spot, Visit&& visit) {
    for (std::size_t first = 0, end = 0; first < bodies.size(); first = end) {
        while (end < bodies.size() && (bodies[end]->*spot).across - (bodies[first]->*spot).across <= cellSize)
            ++end;
        visit(first, end - first);
    }
}

}  // namespace

CrowdMeasures::CrowdMeasures(std::span<const LaidBody> bodies, std::int64_t spread) {
    for (const LaidBody& body : bodies) {
        maxSize = std::max(maxSize, body.kind.size);
        area += square(body.kind.size);
        // The frontage runs between the middles of the outermost bodies, so the full width of the
        // crowd takes one more body size.
        frontage.include(body.now.across);
    }
    radius = std::max(spread - maxSize / 2, maxSize);
}

RowBlock::RowBlock(std::span<LaidBody> bodies, const CrowdMeasures& measures, const LayoutGround& ground,
                   std::int64_t leadersAlong)
    : all(bodies), crowd(measures), terrain(ground) {
    // Rows are longest through the middle of the circle, so the block is moved there until its depth settles.
    std::int64_t start = crowd.radius, depth = cutRows(start);
    // A new start can change the cut and so the depth again, hence the limit on rounds. `start` is
    // the one used for the last cut.
    for (int round = 0; round < centringRounds; ++round) {
        const std::int64_t centred = std::min(crowd.radius, (depth + 1) / 2);
        if (centred == start) break;
        start = centred;
        depth = cutRows(start);
    }
    // A front row ahead of the goal is drawn back by the shift. The rows are cut again because the
    // ground is now sampled elsewhere.
    if (rows.front().line() > 0) {
        shift = rows.front().line();
        cutRows(start);
    }

    std::int64_t sum = 0, leaders = 0;
    for (const Row& row : rows) {
        const std::int64_t count =
            std::ranges::count(row.bodies, 0, [](const LaidBody& body) { return body.kind.rank; });
        sum += count * (row.line() - shift);
        leaders += count;
    }
    // The block only moves back, never forward: if its leaders average -20 and shrinking alone
    // would put them at -70, the shift grows by 50. The crowd must hold a body of rank 0, or the
    // division has no divisor.
    if (leadersAlong >= sum / leaders) return;
    shift += sum / leaders - leadersAlong;
    cutRows(start);
}

Extent RowBlock::runOn(std::int64_t line, std::int64_t radius) const {
    const std::int64_t halfChord = std::abs(line) < radius ? rootOf(square(radius) - square(line)) : 0;
    const Extent middles =
        terrain.runAt(line - shift, std::max<std::int64_t>(halfChord - crowd.maxSize / 2, 0) / cellSize);
    // The ground is tested for the middles of bodies, so half a body on each side turns the run
    // into one from edge to edge.
    return middles.empty() ? middles
                           : Extent{middles.low - crowd.maxSize / 2, middles.high + crowd.maxSize / 2};
}

Extent RowBlock::wideRunOf(const Row& row) const {
    return runOn(row.line(), crowd.radius + crowd.maxSize / 2);
}

// The first body is always taken. The others follow while the row is no wider than the ground, nor than the
// crowd is now or would be as a square.
RowBlock::Row RowBlock::rowFrom(std::span<LaidBody> rest, std::int64_t front) const {
    const std::int64_t widest = std::max(crowd.maxSize + crowd.frontage.width(), rootOf(crowd.area));
    Row row{rest.first(1), rest.front().kind.size, rest.front().kind.size, front, {}, {}};
    row.run = runOn(row.line(), crowd.radius);
    while (!row.run.empty() && row.bodies.size() < rest.size()) {
        // The longer row is tried on a copy, so a body that does not fit leaves the row as it was.
        Row longer = row;
        longer.bodies = rest.first(row.bodies.size() + 1);
        longer.width += longer.bodies.back().kind.size;
        longer.depth = std::max(row.depth, longer.bodies.back().kind.size);
        // A deeper row has its line elsewhere, so its ground must be measured again.
        if (longer.depth != row.depth) longer.run = runOn(longer.line(), crowd.radius);
        if (longer.width > std::min(widest, longer.run.width())) break;
        row = longer;
    }
    return row;
}

// Returns the depth of the block.
std::int64_t RowBlock::cutRows(std::int64_t start) {
    rows.clear();
    std::int64_t front = start;
    for (std::span<LaidBody> rest = all; !rest.empty();) {
        Row row = rowFrom(rest, front);
        // Where there is no ground the front steps back a cell at a time. These gaps count in the
        // returned depth.
        if (row.run.empty() && start - front <= 4 * crowd.radius) {
            front -= cellSize;
            continue;
        }
        // After four radii without ground the row is taken at its bare width round the approach
        // line. This ends the search and leaves no body without a row.
        if (row.run.empty()) row.run = {-row.width / 2, row.width / 2};
        rows.push_back(row);
        front -= row.depth;
        rest = rest.subspan(row.bodies.size());
    }
    return start - front;
}

void RowBlock::placeRow(Row& row) const {
    const std::span<LaidBody> bodies = row.bodies;
    // This reorders the caller's list within the row, so the order by speed that cutRows relies on
    // may be lost from here on.
    std::ranges::sort(bodies, {}, [](const LaidBody& body) { return std::pair(body.now.across, body.id); });
    // Ground narrower than the row is widened to the row's width, so that the two passes below
    // have room for all its bodies.
    const std::int64_t low = std::min(row.run.low, -row.width / 2),
                       high = std::max(low + row.width, row.run.high);
    const std::int64_t wide =
        2 * std::min(std::max(discRadius(crowd.area), crowd.maxSize / 2), (high - low) / 2);
    const std::int64_t wideNow = crowd.frontage.width() + crowd.maxSize;

    // Each is put where it wishes to be and pushed on by its neighbour, first from the left and then from the
    // right. Then the row moves back by what that has cost on average.
    std::int64_t missed = 0, edge = low;
    for (LaidBody& body : bodies) {
        // Positions only shrink: with a crowd 400 wide now and 200 to be had, a body 120 right of
        // the middle wishes for 60; with more than 400 to be had it keeps its 120.
        const std::int64_t wish =
            (body.now.across - crowd.frontage.middle()) * std::min(wide, wideNow) / wideNow;
        body.slot = {row.line() - shift, std::max(wish, edge + body.kind.size / 2)};
        edge = rightEdge(body);
        missed += wish;
    }
    edge = high;
    for (auto body = bodies.rbegin(); body != bodies.rend(); ++body) {
        body->slot.across = std::min(body->slot.across, edge - body->kind.size / 2);
        edge = leftEdge(*body);
        missed -= body->slot.across;
    }
    // Two bodies of size 20 that both wish for 0 are pushed to 0 and 20, which misses by -20 in
    // all; moving by -10 puts them at -10 and 10. The limits keep the outer edges within the row's
    // ground.
    moveAcross(bodies, std::max(std::min(missed / std::ssize(bodies), high - rightEdge(bodies.back())),
                                low - leftEdge(bodies.front())));

    Extent room = wideRunOf(row);
    room.include(low);
    room.include(high);
    // The slack is how far the row may still move to the left, at most 0, and to the right, at
    // least 0.
    row.slack = {std::min<std::int64_t>(room.low - leftEdge(bodies.front()), 0),
                 std::max<std::int64_t>(room.high - rightEdge(bodies.back()), 0)};
}

void RowBlock::placeAcross() {
    for (Row& row : rows) placeRow(row);
}

void RowBlock::alignColumns() {
    for (Row& row : rows) {
        const BodyClass kind = dominantClass(row.bodies);
        // The row with the most bodies of this class sets the columns. A row that is its own model
        // stays where it is.
        const Row& model = *std::ranges::max_element(rows, {}, [&](const Row& other) {
            return std::ranges::count(other.bodies, kind, &LaidBody::kind);
        });
        const std::int64_t apart = firstAcross(model.bodies, kind) - firstAcross(row.bodies, kind);
        std::int64_t by = (apart % kind.size + kind.size) % kind.size;
        // The nearer column is preferred: with a size of 40 and a distance of 70 the remainder is
        // 30, so the row moves by -10. If the slack forbids one side the other is tried, and the
        // clamp gives up the alignment rather than the ground.
        if (2 * by >= kind.size || by > row.slack.high) by -= kind.size;
        if (by < row.slack.low) by += kind.size;
        moveAcross(row.bodies, std::clamp(by, row.slack.low, row.slack.high));
    }
}

std::int64_t RowBlock::openLane() {
    // Parting a row overwrites its slots, so they are kept in case the lane fails.
    const std::vector<LaidBody> before(all.begin(), all.end());
    std::int64_t widest = 0;
    bool fits = true;
    for (const Row& row : rows) {
        const std::int32_t rank = std::ranges::min(row.bodies, {}, &LaidBody::kind).kind.rank;
        std::int64_t passing = 0;  // The largest that are faster than the whole row.
        for (const LaidBody& body : all)
            if (body.kind.rank < rank) passing = std::max(passing, body.kind.size);
        // A row that holds some of the fastest has nobody to let through and stays closed.
        if (passing == 0) continue;
        widest = std::max(widest, passing);
        part(row.bodies, (passing + cellSize) / 2);
        const Extent run = wideRunOf(row);
        fits = fits && run.low <= leftEdge(row.bodies.front()) && rightEdge(row.bodies.back()) <= run.high;
    }
    // It is all or nothing: one parted row off its ground, or a crowd narrower than its largest
    // passer, restores the slots of all rows.
    if (fits && crowd.frontage.width() >= widest) return widest / 2;
    std::ranges::copy(before, all.begin());
    return 0;
}

bool RowBlock::isWalkable(std::uint64_t& work) const {
    for (const Row& row : rows) {
        const std::int64_t end = rightEdge(row.bodies.back()) + crowd.maxSize;
        std::int64_t closed = 0;
        // The scan runs on past the end while a closed stretch is open-ended, so that its full
        // length is known. It stops there at the next usable place or once the stretch is as long
        // as the largest body.
        for (std::int64_t across = leftEdge(row.bodies.front()) - crowd.maxSize; across <= end || closed > 0;
             across += cellSize) {
            ++work;
            closed = terrain.isUsable(row.line() - shift, across) ? 0 : closed + cellSize;
            if (closed >= crowd.maxSize) return false;
        }
    }
    return true;
}

std::vector<std::int32_t> matchSlots(std::span<LaidBody> bodies, std::int64_t distance) {
    std::map<BodyClass, std::vector<LaidBody*>> classes;
    for (LaidBody& body : bodies) classes[body.kind].push_back(&body);

    std::vector<std::int32_t> holders(bodies.size());
    for (auto& [kind, members] : classes) {
        std::vector<LaidBody*> slots = members;
        // `slots` and `members` hold the same bodies, once by where they were laid out and once by
        // where they stand now. Being equally long, they can be cut at the same indices.
        std::ranges::stable_sort(
            slots, {}, [](const LaidBody* body) { return std::pair(body->slot.across, -body->slot.along); });
        std::ranges::sort(members, {},
                          [](const LaidBody* body) { return std::pair(body->now.across, body->id); });
        const std::span<LaidBody*> queue = members;
        forColumns(queue, &LaidBody::now, [&](std::size_t first, std::size_t count) {
            std::ranges::sort(queue.subspan(first, count), {},
                              [](const LaidBody* body) { return std::pair(-body->now.along, body->id); });
        });

        forColumns(slots, &LaidBody::slot, [&](std::size_t first, std::size_t count) {
            const std::span column = std::span(slots).subspan(first, count),
                            takers = queue.subspan(first, count);
            // The front slot comes first, to be paired below with the taker nearest to it.
            std::ranges::sort(column, {}, [&](const LaidBody* body) {
                return std::pair(-body->slot.along, body - bodies.data());
            });
            const Spot head = column.front()->slot;
            std::ranges::sort(takers, {}, [&](const LaidBody* body) {
                // Slots are measured from the goal and present positions from the crowd's centre;
                // adding `distance` brings both to one origin.
                return std::pair(
                    square(head.along + distance - body->now.along) + square(head.across - body->now.across),
                    body->id);
            });
            std::int64_t sum = 0;
            for (const LaidBody* const body : column) sum += body->slot.across;
            for (std::size_t i = 0; i < count; ++i) {
                // The column is straightened to its mean: slots at 10, 12 and 17 all go to 13.
                column[i]->slot.across = sum / std::ssize(column);
                // Holders are indexed by the slot's position in `bodies`, so the list must not be
                // reordered before they are used.
                holders[at(column[i] - bodies.data())] = takers[i]->id;
            }
        });
    }
    return holders;
}

}  // namespace vh::sim::nav
