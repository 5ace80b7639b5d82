#include "client/flow/keyframes.h"

#include "base/report.h"
#include "platform/alloc_count.h"
#include "sim/world/world.h"

#include <algorithm>
#include <numeric>

namespace vh::client {

namespace {

struct Mark {
    std::uint64_t tick = 0;
    std::optional<std::size_t> keyframe;  // None for the one that is about to be made.
};

bool evenlySpread(const std::vector<Mark>& marks) {
    const std::uint64_t widest = std::max<std::uint64_t>(
        ticksBetweenKeyframes, 2 * (marks.back().tick - marks.front().tick) / (marks.size() - 1));
    return std::ranges::adjacent_find(
               marks, [&](const Mark& a, const Mark& b) { return b.tick - a.tick > widest; }) == marks.end();
}

// The one that leaves the smallest gap for its distance from the focus, unless that gap would be more than
// twice the mean. 0 when there is none.
std::size_t leastMissed(const std::vector<Mark>& marks, std::uint64_t focus) {
    std::size_t best = 0;
    std::uint64_t bestGap = 0, bestDistance = 0;
    for (std::size_t i = 1; i + 1 < marks.size(); ++i) {
        const std::uint64_t gap = marks[i + 1].tick - marks[i - 1].tick;
        if (gap * (marks.size() - 2) > 2 * (marks.back().tick - marks.front().tick)) continue;
        const std::uint64_t distance =
            std::max<std::uint64_t>(std::max(focus, marks[i].tick) - std::min(focus, marks[i].tick), 1);
        if (best == 0 || gap * bestDistance < bestGap * distance)
            best = i, bestGap = gap, bestDistance = distance;
    }
    return best;
}

}  // namespace

std::optional<std::vector<std::size_t>> thinPlan(std::span<const std::uint32_t> ticks,
                                                 std::span<const std::uint64_t> costs, std::uint64_t budget,
                                                 std::uint64_t extraBytes, std::uint32_t now,
                                                 std::uint32_t focus) {
    std::vector<Mark> marks;
    for (std::size_t i = 0; i < ticks.size(); ++i) marks.push_back({ticks[i], i});
    if (const auto place = std::ranges::lower_bound(marks, now, {}, &Mark::tick);
        place == marks.end() || place->tick != now)
        marks.insert(place, {now, std::nullopt});

    std::vector<std::size_t> dropped;
    std::uint64_t total = std::accumulate(costs.begin(), costs.end(), extraBytes);
    while (total > budget || (marks.size() > 2 && !evenlySpread(marks))) {
        const std::size_t chosen = leastMissed(marks, focus);
        if (chosen == 0 || !marks[chosen].keyframe) return std::nullopt;
        dropped.push_back(*marks[chosen].keyframe);
        total -= costs[dropped.back()];
        marks.erase(marks.begin() + static_cast<std::ptrdiff_t>(chosen));
    }
    return dropped;
}

Keyframes::Keyframes(std::uint64_t budgetBytes) : budget(budgetBytes) {}
Keyframes::~Keyframes() = default;

std::vector<std::uint32_t> Keyframes::ticks() const {
    std::vector<std::uint32_t> all;
    for (const Keyframe& key : keys) all.push_back(key.tick);
    return all;
}

std::uint64_t Keyframes::bytes() const {
    std::uint64_t sum = 0;
    for (const Keyframe& key : keys) sum += key.cost;
    return sum;
}

const Keyframes::Keyframe* Keyframes::bestFor(std::uint32_t tick) const {
    if (keys.empty()) return nullptr;
    const auto after = std::ranges::upper_bound(keys, tick, {}, &Keyframe::tick);
    return &*(after == keys.begin() ? after : std::prev(after));
}

bool Keyframes::thin(std::uint64_t extraBytes, std::uint32_t now) {
    std::vector<std::uint64_t> costs;
    for (const Keyframe& key : keys) costs.push_back(key.cost);
    const auto plan = thinPlan(ticks(), costs, budget, extraBytes, now, now);
    if (!plan) return false;
    for (const std::size_t index : *plan) keys[index].world.reset();
    std::erase_if(keys, [](const Keyframe& key) { return !key.world; });
    return true;
}

void Keyframes::add(const sim::World& world, std::uint32_t tick, const BySeat<bool>& seatIsComputer) {
    Keyframe key{tick, world.stateHash(), 0, seatIsComputer, nullptr};
    {
        platform::AllocCount allocated;
        const platform::AllocCount::Scope counting(&allocated);
        key.world = world.keyframe();
        key.cost = allocated.bytes();
    }
    // Planes that the copy shares with the World become its own cost as soon as the World writes them.
    lastCost = key.cost += key.world->copyOnWriteBytes();
    const auto added = keys.insert(std::ranges::upper_bound(keys, tick, {}, &Keyframe::tick), std::move(key));
    const bool first = added == keys.begin();
    if (!thin(0, tick) && !first) keys.erase(added);
}

void Keyframes::capture(const sim::World& world, std::uint32_t tick, const BySeat<bool>& seatIsComputer) {
    if (std::ranges::binary_search(keys, tick, {}, &Keyframe::tick) || !thin(lastCost, tick)) return;
    try {
        add(world, tick, seatIsComputer);
    } catch (const std::bad_alloc&) {
        logLine("replay: out of memory at tick %u: keyframe budget halved", tick);
        budget /= 2;
        if (!thin(0, tick) && !keys.empty()) keys.resize(1);
    }
}

}  // namespace vh::client
