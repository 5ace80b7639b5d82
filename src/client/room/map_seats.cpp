/*
 * Works out how many seats a map offers, what a change of map does to the seated players, and
 * which start each seat gets. The counts come from the map's files, either in the data set or in a
 * downloaded package. RoomMap keeps the results for the room's current package, and its step has
 * to run for them to follow a new one.
 */
#include "client/room/map_seats.h"

#include "client/view/game_data.h"
#include "data/archives/vfs.h"
#include "sim/setup/room_match.h"
#include "sim/setup/schemas.h"

#include <algorithm>
#include <bit>

namespace vh::client {

namespace {

constexpr int fewestSeats = 2;

std::string counted(std::size_t count, const std::string& noun) {
    return std::to_string(count) + " " + noun + (count == 1 ? "" : "S");
}

sim::MatchConfig configOf(const net::RoomState& room) {
    return net::matchConfigFor(room.options, room.slots, 0, false);
}

}  // namespace

int startCountOf(const hpi::Vfs& data, const std::string& mapPath) {
    return static_cast<int>(sim::parseStartPositions(data, mapPath, -1, -1).size());
}

sim::ScenarioInfo mapScenarioInfo(const hpi::Vfs& data, const std::string& mapPath,
                                  const sim::TypeRegistry* registry) try {
    const auto cached = data.cachedMap(mapPath, hpi::Vfs::Terrain::LeftOut);
    if (!cached) return sim::inspectScenario(data, mapPath, registry);
    // Lays the downloaded package over the data set for this one inspection.
    hpi::Vfs withPackage;
    withPackage.base = &data;
    withPackage.packageOverlay = cached->second;
    return sim::inspectScenario(withPackage, cached->first, registry);
} catch (const std::exception&) {
    return {};
}

int seatsFor(int starts, const sim::ScenarioInfo& scenario, bool playScenario) {
    // The needed seats are a bit mask, and its width reaches up to the highest one: seats 0 and 3
    // give binary 1001, so 4 seats, though only two are needed.
    const int needed = scenario.isPlayed(playScenario) ? std::bit_width(scenario.neededSeats()) : 0;
    // A map without start positions still gets 2 seats.
    return std::clamp<int>(std::max(starts, needed), fewestSeats, net::seatCount);
}

int capacityFor(const hpi::Vfs& data, const std::string& mapPath, bool playScenario) {
    return seatsFor(startCountOf(data, mapPath), mapScenarioInfo(data, mapPath, nullptr), playScenario);
}

// Removing seats 3 and 4 and moving one player reads "REMOVES 2 AI PLAYERS (SEATS 4, 5) AND MOVES
// 1 PLAYER". Seats count from 0 inside and from 1 on the screen.
std::string seatPlanText(const net::SeatPlan& plan) {
    const std::string moves = plan.moves.empty() ? "" : "MOVES " + counted(plan.moves.size(), "PLAYER");
    if (plan.removals.empty()) return moves;
    std::string seats;
    for (const int seat : plan.removals) seats += (seats.empty() ? "" : ", ") + std::to_string(seat + 1);
    return "REMOVES " + counted(plan.removals.size(), "AI PLAYER") +
           (plan.removals.size() == 1 ? " (SEAT " : " (SEATS ") + seats + ")" +
           (moves.empty() ? "" : " AND " + moves);
}

int schemaPlayers(const net::RoomState& room) {
    const int players = sim::otaPlayerCount(configOf(room).slots);
    return players > 0 ? players : -1;
}

std::vector<int> startsOfSeats(const net::RoomState& room, int startCount) {
    const sim::MatchConfig config = configOf(room);
    if (config.startMode == sim::StartMode::Random || room.options.benchmark != 0) return {};
    return sim::startSpotsFor(config.slots, static_cast<std::size_t>(startCount), config.startMode);
}

hpi::Vfs dataOf(const net::maps::Package& package) {
    hpi::Vfs data;
    data.packageOverlay = package.files;
    return data;
}

void RoomMap::step() {
    const net::maps::PackagePtr& package = links.session.map.package;
    if (!package) {
        // Forgetting the digest makes the same package count as new if it comes back.
        digest.clear();
        starts.reset();
        info = {};
    } else if (package->digest != digest) {
        // Stored first, so the package is not read again on each step.
        digest = package->digest;
        starts = startCountOf(dataOf(*package), package->name);
        info = sim::inspectScenario(dataOf(*package), package->name, &links.data.registry);
    }
}

}  // namespace vh::client
