#include "server/rooms/memory.h"

#include "base/report.h"

#include <algorithm>
#include <tuple>

namespace vh::srv {

namespace {

struct Holding {
    Room& room;
    std::uint64_t bytes;
    std::uint64_t ofParty = 0;
    int gamesOfParty = 0;

    // Whoever ranks highest goes first. Nobody keeps others from playing with several games that take more
    // than half. Then goes what costs nobody a battle: a game that is over, or has not begun. Then the
    // largest, so that a game of no more than an equal share is safe from all strangers.
    auto rank(std::uint64_t limit) const {
        const bool hoards = gamesOfParty > 1 && ofParty > limit / 2;
        return std::tuple(hoards, room.start || room.isOver(), bytes);
    }
};

// Without those that have been told to go.
std::vector<Holding> holdingsOf(Rooms& rooms) {
    std::vector<Holding> holdings;
    for (auto& [id, room] : rooms.all)
        if (room.hasStarted() && room.memory->most() > 0) holdings.push_back({room, room.memory->bytes()});
    for (Holding& one : holdings) {
        for (const Holding& other : holdings) {
            if (!sameParty(one.room.party, other.room.party)) continue;
            one.ofParty += other.bytes;
            ++one.gamesOfParty;
        }
    }
    return holdings;
}

}  // namespace

std::uint64_t mostMemory(const Options& options) {
    const Limits& limits = options.limits;
    if (options.isAmongFriends()) return UINT64_MAX;
    // One game that had it all would let no other start.
    const std::uint64_t forOthers = limits.runningGames > 1 ? limits.jointMatchMemory / 4 : 0;
    return std::min(limits.matchMemory, limits.jointMatchMemory - forOthers);
}

void easeMemory(Rooms& rooms) {
    const std::uint64_t limit = rooms.options.limits.jointMatchMemory;
    if (rooms.options.isAmongFriends()) return;
    std::vector<Holding> holdings = holdingsOf(rooms);
    std::uint64_t sum = 0;
    for (const Holding& holding : holdings) sum += holding.bytes;
    if (sum <= limit) return;

    const auto rankOf = [&](const Holding& holding) { return holding.rank(limit); };
    const Holding& first = *std::ranges::max_element(holdings, {}, rankOf);
    logLine("game %u: the running games take %llu MiB, and this one gives way", first.room.id,
            static_cast<unsigned long long>(sum / mib));
    first.room.memory->refuseAll();
    if (first.room.game)
        first.room.game->breakdown = {"the server has no memory left for this game", "game stopped",
                                      "server memory"};
}

void giveUp(Rooms& rooms, Room& room, std::function<bool()> hasEnded) {
    room.memory->refuseAll();
    rooms.givenUp.push_back({room.party, std::move(hasEnded)});
}

}  // namespace vh::srv
