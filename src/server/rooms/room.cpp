/*
 * Answers questions about one room, such as who sits where and who is still in play, and about the
 * server's rooms as a whole, such as whether a party may open or start another. The lookups give a
 * null pointer when nothing fits, and the two capacity checks give an empty text when nothing
 * stands in the way. Those checks look at the server's limit first and then at the party's own
 * share.
 */
#include "server/rooms/room.h"

#include "net/link/crypto.h"

#include <algorithm>

namespace vh::srv {

namespace {

// Whether a party that holds so many of `limit` may have one more. The larger half of one is one.
bool isWithinShare(std::ptrdiff_t held, std::uint64_t limit, const Options& options) {
    // `held` does not include the one being asked for. With a limit of 5 the share is (5 + 1) / 2
    // = 3, so a party that holds 2 may have another and one that holds 3 may not.
    return options.isAmongFriends() || static_cast<std::uint64_t>(held) < (limit + 1) / 2;
}

}  // namespace

bool Room::hasWatchers() const { return std::ranges::any_of(members, &Member::isWatcher); }

int Room::count(net::SeatKind kind) const {
    return static_cast<int>(std::ranges::count(seats, kind, &net::SlotInfo::kind));
}

Member* Room::seated(int seat) {
    // Watchers all carry noSeat, so asking for noSeat finds the first of them and not nobody.
    const auto found = std::ranges::find(members, seat, &Member::seat);
    return found == members.end() ? nullptr : &*found;
}

Member* Room::member(PeerId peer) {
    const auto found = std::ranges::find_if(members, [&](const Member& one) { return one.peer.id == peer; });
    return found == members.end() ? nullptr : &*found;
}

bool Room::isInPlay(int seat) const {
    // noSeat has to be ruled out before it is used as an index. The seat of a player who is away
    // still counts, because its kind stays Human.
    return game && seat != noSeat && seats[seat].kind == net::SeatKind::Human &&
           !game->standing.defeated[seat];
}

Rooms::Rooms(const Options& serverOptions, std::shared_ptr<const DataSet> installation, Runner& jobs)
    : options(serverOptions), data(std::move(installation)), aiNames(readAiNames(*data)), runner(jobs) {}

Room* Rooms::find(RoomId id) {
    const auto found = all.find(id);
    return found == all.end() ? nullptr : &found->second;
}

std::size_t Rooms::running() const {
    return static_cast<std::size_t>(
        std::ranges::count_if(all, [](const auto& entry) { return entry.second.isRunning(); }));
}

std::string Rooms::whyNoRoom(const Party& party) const {
    const std::uint64_t limit = options.limits.games;
    if (all.size() >= limit) return "server game capacity reached";
    const auto isTheirs = [&](const auto& entry) { return sameParty(entry.second.party, party); };
    if (isWithinShare(std::ranges::count_if(all, isTheirs), limit, options)) return {};
    return "your share of the server's games is used up (one address or account may hold half)";
}

std::string Rooms::whyNoStart(const Party& party) const {
    const std::uint64_t limit = options.limits.runningGames;
    if (running() >= limit) return "server running-game capacity reached; retry later";
    const auto isTheirs = [&](const auto& entry) {
        return entry.second.isRunning() && sameParty(entry.second.party, party);
    };
    // A job that was given up stops counting as soon as it reports its end, even while its entry
    // is still in the list.
    const auto stillRuns = [&](const GivenUp& job) { return !job.hasEnded() && sameParty(job.party, party); };
    const auto held = std::ranges::count_if(all, isTheirs) + std::ranges::count_if(givenUp, stillRuns);
    if (isWithinShare(held, limit, options)) return {};
    return "your share of the running games is used up (one address or account may have half); retry later";
}

std::uint64_t randToken() {
    const Bytes random = crypto::randomVec(sizeof(std::uint64_t));
    // A drawn 0 becomes 1, which keeps 0 out of the results.
    return std::max<std::uint64_t>(net::Reader(random).u64(), 1);
}

}  // namespace vh::srv
