#include "tests/support/server/rig.h"

#include "base/files.h"
#include "net/packages/map_building.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>
#include <utility>

namespace vh::test {

using net::Msg;

std::shared_ptr<const srv::DataSet> demoData() {
    static const auto data = srv::loadInstallation(demoInstallation());
    return data;
}

net::maps::PackagePtr demoPackage(const std::string& map) {
    static std::map<std::string, net::maps::PackagePtr> built;
    if (!built[map]) built[map] = net::maps::build(demoData()->files, map);
    return built[map];
}

Rig::Rig(const std::function<void(srv::Options&)>& adjust) {
    options.requireAuth = false;
    options.accountsFile = utf8(folder.path / "accounts.conf");
    options.mapCacheDir = utf8(folder.path / "cache");
    options.replayDir = utf8(folder.path / "replays");
    std::filesystem::create_directory(folder.path / "replays");
    if (adjust) adjust(options);
    house.emplace(options, demoData(), runner);
    testing::internal::CaptureStderr();
}

Rig::~Rig() {
    log += testing::internal::GetCapturedStderr();
    if (testing::Test::HasFailure() || std::uncaught_exceptions() > 0) std::fputs(log.c_str(), stderr);
}

void Rig::settle() {
    static const platform::Waker waker;
    srv::Watch sockets;
    for (int turns = 0; turns < 10000; ++turns) {
        const srv::Ready ready = sockets.wait(*house, waker, now, {});
        srv::turn(*house, ready, now);
        bool busy = ready.listener || !ready.peers.empty() || (!holdsJobs && !runner.isIdle());
        if (!holdsJobs) runner.runAll();
        for (Bot& bot : bots) busy |= bot.listen();
        if (!busy && srv::nextDeadline(*house, now) > now) return;
    }
    throw std::runtime_error("the server does not come to rest");
}

void Rig::pass(srv::Micros time) {
    const srv::Time end = now + time;
    for (settle(); now < end; settle()) now = std::min(end, srv::nextDeadline(*house, now));
}

void Rig::jump(srv::Micros time) {
    now += time;
    settle();
}

Bot& Rig::connect(const std::string& address) {
    auto [near, far] = platform::socketPair();
    Bot& bot = bots.emplace_back();
    bot.conn = net::Conn(std::move(near));
    bot.id = srv::addPeer(house->peers, net::Conn(std::move(far)), address, now).id;
    return bot;
}

Bot& Rig::guest(const std::string& name, const std::string& address) {
    Bot& bot = connect(address);
    bot.say(Msg::Hello, net::protocolNumber, "", demoData()->hash, name);
    settle();
    return bot;
}

Bot& Rig::host(const net::GameOptions& rules, int seats, bool watching) {
    Bot& bot = guest("Host");
    bot.say(Msg::CreateGame, "", "", "plainfield", "", rules, static_cast<U8>(seats), watching, false);
    settle();
    return bot;
}

Bot& Rig::join(const Bot& member) {
    Bot& bot = guest("Guest" + std::to_string(bots.size()));
    bot.say(Msg::JoinGame, member.room.gameId, "");
    settle();
    return bot;
}

Bot& Rig::watch(const Bot& member) {
    Bot& bot = guest("Watcher");
    bot.say(Msg::Spectate, member.room.gameId, "");
    settle();
    return bot;
}

Bot& Rig::resume(const Bot& former, U64 token) {
    Bot& bot = guest("Back");
    bot.ticks = former.ticks;
    bot.say(Msg::ResumeSeat, former.room.gameId, token, static_cast<U32>(bot.ticks.size()));
    settle();
    return bot;
}

void Rig::askToStart(Bot& host) {
    const bool held = std::exchange(holdsJobs, false);
    host.offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
    settle();
    for (Bot& bot : bots)
        if (const srv::Member* const member = roomOf(host).member(bot.id); member && !member->isWatcher())
            bot.setSeat(member->seat, net::SeatKind::Human);
    settle();
    holdsJobs = held;
    host.say(Msg::StartGame);
    settle();
}

std::vector<Bot*> Rig::game(int humans, int ais, const net::GameOptions& rules) {
    std::vector<Bot*> players = {&host(rules, humans + ais)};
    while (std::ssize(players) < humans) players.push_back(&join(*players[0]));
    for (int seat = humans; seat < humans + ais; ++seat)
        players[0]->setSeat(seat, net::SeatKind::Ai, true, net::AiLevel::Passive);
    askToStart(*players[0]);
    for (Bot* const player : players) player->say(Msg::Loaded);
    jump(std::chrono::milliseconds(100));
    if (players[0]->ticks.size() != 1) throw std::runtime_error("the game has not started");
    return players;
}

const std::string& Rig::readLog() {
    log += testing::internal::GetCapturedStderr();
    testing::internal::CaptureStderr();
    return log;
}

std::string Rig::dropReason(U32 id) {
    const std::string head = "client " + std::to_string(id) + " dropped (";
    const std::size_t found = readLog().find(head);
    if (found == std::string::npos) return {};
    const std::size_t start = found + head.size();
    return log.substr(start, log.find(")\n", start) - start);
}

}  // namespace vh::test
