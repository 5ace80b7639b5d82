#include "tests/support/server/player.h"

#include "data/archives/gameplay_digest.h"
#include "data/archives/installation.h"
#include "sim/commands/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/setup/room_match.h"

#include <utility>

namespace vh::test {

void playTick(sim::World& world, const sim::TypeRegistry& types, const net::Bundle& bundle) {
    for (const net::Command& command : bundle.commands) sim::applyCommand(world, types, command);
    for (const net::Event& event : bundle.events) sim::applyEvent(world, event);
    world.tick();
}

Player::Player(const std::filesystem::path& installation, const std::filesystem::path& cache) {
    static const std::uint64_t dataHash = hpi::gameplayHash(hpi::mountRetailRoot(installation, {}, {}));
    session.folders = {installation, cache};
    session.line.dataHash = dataHash;
}

void Player::getReady() {
    const net::RoomView& room = session.room();
    if (session.state() != net::SessionState::InRoom || room.mySeat < 0) return;
    net::SlotInfo seat = room.slots[room.mySeat];
    if (seat.ready ||
        std::exchange(readyAskedAt, session.lobby.roomStateCount) == session.lobby.roomStateCount)
        return;
    seat.ready = 1;
    session.lobby.setSlot(room.mySeat, seat);
}

void Player::load() {
    files = session.mods.roomDataVfs();
    sim::setupRegistry(types, files);
    matchHash = hpi::gameplayHash(files);
    const net::maps::PackagePtr& package = session.map.package;  // A generated map has none.
    if (package) files.packageOverlay = package->files;
    sim::MatchConfig config =
        net::matchConfigFor(session.room().options, session.game.seatsAtStart, session.game.seed, false);
    config.dataSet = &files;
    config.mapName = package ? package->name : session.room().map;
    world.emplace().runtime.wantedWorkers = 0;
    sim::setupMatch(*world, types, config);
    session.game.reportLoaded(matchHash, world->rules.mapDigest);
}

void Player::step(std::uint64_t nowMs) {
    session.poll(nowMs);
    getReady();
    if (session.line.isInGame() && !world) load();
    const std::uint32_t first = tick;
    for (net::Bundle bundle; world && session.game.takeBundle(tick, bundle); ++tick) {
        playTick(*world, types, bundle);
        if (tick % 30 == 0)
            session.game.sendHash(tick, world->stateHash(), tick % 300 == 0 ? world->posDigest() : 0);
    }
    if (tick > first) session.game.sendProgress(tick - 1);
}

void Player::giveOrder(std::mt19937& random) {
    std::vector<std::int32_t> own;
    for (const sim::Unit& unit : world->roster.units)
        if (unit.owner == session.room().mySeat) own.push_back(unit.id);
    if (own.empty()) return;
    net::Command move;
    move.x = static_cast<float>(100 + random() % 800);
    move.z = static_cast<float>(100 + random() % 800);
    if (session.room().options.pathfindingMode != 0)
        return session.game.sendOrder({++lastOrder, move, net::OrderShape::Formation, own, 0});
    move.unit = own[random() % own.size()];
    session.game.sendCommands({&move, 1});
}

}  // namespace vh::test
