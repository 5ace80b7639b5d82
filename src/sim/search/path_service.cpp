/*
 * Runs one search at a time for all units and charges its work to the player who asked. A request
 * waits until tick() reaches its unit's seat; the unit then becomes active and is searched for,
 * over several ticks if need be. The single search object is shared, so the active unit must be
 * retired before another can start. Routes are gathered during the tick and delivered after the
 * searching.
 */
#include "sim/search/path_service.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace vh::sim {

void PathService::request(PathHost& host, std::int32_t unit, const PathRequest& wanted) {
    if (unit < 1 || wanted.player < 0 || wanted.player >= players)
        throw std::invalid_argument("invalid search owner");
    if (const auto old = requests.find(unit);
        old != requests.end() &&
        (old->second.orderKey != wanted.orderKey || old->second.player != wanted.player))
        cancel(host, unit);

    waiting.insert(unit);
    const auto [entry, isNew] = requests.try_emplace(unit, wanted);
    if (isNew) return;
    // With the same goal a running search goes on and only the target is renewed. A new goal ends
    // it, and the unit waits for its seat again.
    if (entry->second.task.goal == wanted.task.goal) {
        entry->second.targetX = wanted.targetX;
        entry->second.targetZ = wanted.targetZ;
        return;
    }
    if (unit == active) retire(host);
    entry->second = wanted;
}

void PathService::cancel(PathHost& host, std::int32_t unit) {
    std::erase_if(outcomeNotes, [&](const PathOutcomeNote& note) { return note.unit == unit; });
    if (unit == active) retire(host);
    forget(unit);
}

void PathService::forget(std::int32_t unit) {
    if (waiting.erase(unit)) requests.erase(unit);
}

void PathService::clear(PathHost& host) {
    retire(host);
    PathService fresh;
    fresh.workPerTick = workPerTick;
    *this = std::move(fresh);
}

void PathService::retire(PathHost& host) {
    // An active unit whose search has not begun was never prepared, so there is nothing to
    // release.
    if (running) host.release(active);
    active = 0;
    running = false;
    attempt.clear();
}

void PathService::tick(PathHost& host) {
    weighSearches();

    // Those who want nothing leave their share to the others.
    std::array<bool, players> wishes{};
    for (int player = 0; player < players; ++player)
        wishes[static_cast<std::size_t>(player)] =
            std::ranges::any_of(host.seats(player), [&](std::int32_t unit) { return waits(unit); });
    const auto sharers = static_cast<std::int32_t>(std::ranges::count(wishes, true));
    std::int32_t total = 0;
    for (std::size_t player = 0; player < pools.size(); ++player) {
        Pool& pool = pools[player];
        // With 1333 per tick and four sharers each gains 333. Who wants nothing saves up no credit
        // but keeps any debt. The division is reached only with at least one sharer.
        pool.credit = wishes[player] ? pool.credit + workPerTick / sharers : std::min(pool.credit, 0);
        if (!wishes[player]) pool.asked += workPerTick / players;  // It had the time to.
        total += pool.credit;
    }

    // `total` stays the sum of all credits, debts included. While it is above zero some player has
    // credit, so the search for one below must end.
    while (total > 0) {
        std::int32_t work = 0;
        if (active != 0) {
            turn = requests.at(active).player;
            work = search(host, total);
        } else {
            while (poolOf(turn).credit <= 0) turn = (turn + 1) % players;
            work = askNextSeat(host, turn);
        }
        poolOf(turn).credit -= work;
        total -= work;
    }

    for (const Delivery& one : std::exchange(found, {}))
        host.deliver(one.unit, one.route, one.targetX, one.targetZ);
}

// A player whose seats were not even asked twice in five seconds has more to search than its share allows.
// Its searches then go for the goal more greedily.
void PathService::weighSearches() {
    constexpr std::int32_t window = 150;
    if (++windowTicks < window) return;
    windowTicks = 0;
    for (Pool& pool : pools) {
        // With 250 seats to a round, 400 asked make one round and a weight of 4.5; none gives 9,
        // two or more 1.5. It applies to searches begun later.
        const std::int32_t rounds = pool.asked / std::max(1, poolSize);
        pool.weight = rounds == 0 ? 9 * 65536 : rounds == 1 ? 9 * 65536 / 2 : 3 * 65536 / 2;
        pool.asked = 0;
    }
}

std::int32_t PathService::askNextSeat(PathHost& host, int player) {
    Pool& pool = poolOf(player);
    const std::span<const std::int32_t> seats = host.seats(player);
    ++pool.asked;
    pool.seat = pool.seat + 1 < seats.size() ? pool.seat + 1 : 0;
    // Only players with credit get here, and credit above zero needs a waiting seat, so `seats` is
    // not empty.
    const std::int32_t unit = seats[pool.seat];
    if (waits(unit) && requests.at(unit).player == player && host.admits(unit)) active = unit;
    return 1;
}

std::int32_t PathService::search(PathHost& host, std::int32_t budget) {
    const PathRequest& wish = requests.at(active);
    const auto slice = running ? attempt.advance(host, active, budget)
                               : attempt.begin(host, active, wish.task, poolOf(wish.player).weight);
    running = true;
    if (slice.outcome != PathOutcome::None && wish.orderKey != 0)
        outcomeNotes.push_back({active, wish.orderKey, slice.outcome});
    if (slice.finished) {
        // A failed search is delivered too. `wish` points into `requests`, so it must be read
        // before forget(), and retire() comes last because it resets `active`.
        found.push_back({active, wish.targetX, wish.targetZ, std::move(attempt.route)});
        forget(active);
        retire(host);
    }
    return slice.work;
}

}  // namespace vh::sim
