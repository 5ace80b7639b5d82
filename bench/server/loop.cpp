/*
 * Measures the server's loop in two ways. The first four benchmarks drive a Rig, whose time is set
 * by hand, and two of them report only the processor time of chosen steps. The last runs the real
 * loop on a thread of its own in LiveServer, while Crowd plays the clients over TLS from the
 * benchmark's thread. The two threads share the measuring flag; the other figures are read once
 * the loop's thread has been joined.
 */
#include "base/files.h"
#include "server/dispatch.h"
#include "server/limits/thread_runner.h"
#include "server/rooms/ticks.h"
#include "tests/support/server/rig.h"
#include "tests/support/server/server_program.h"

#include <benchmark/benchmark.h>
#include <thread>

namespace vh::srv {
namespace {

using namespace test;
using net::Msg;

Time readClock() { return std::chrono::time_point_cast<Micros>(std::chrono::steady_clock::now()); }

// Counts the calling thread alone, and not the time it sleeps.
double threadSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// One whole round of the loop without its sleep. Returns its processor time.
double timedTurn(Rig& rig) {
    // Both outlive the call, so the turns share them and their setup is not paid for in each one.
    static const platform::Waker waker;
    static Watch watch;
    const double start = threadSeconds();
    // The result is not needed, since the rig sets its own time, but the real loop makes this call
    // in each round and so its cost belongs here.
    nextDeadline(*rig.house, rig.now);
    // A wait of 0 ms looks at the sockets and returns at once.
    turn(*rig.house, watch.wait(*rig.house, waker, rig.now, 0ms), rig.now);
    return threadSeconds() - start;
}

// What a tick costs the network thread: the turn that closes it and the turn that sends it.
void tickBesideIdleConnections(benchmark::State& state) {
    // The idle guests never speak, and the rig's time moves on with each tick. The long limit
    // keeps them connected.
    Rig rig([](Options& o) { o.timeouts.silence = 1h; });
    const auto players = rig.game(2);
    for (int i = 0; i < 100; ++i) rig.guest("Idle");
    for (auto _ : state) {
        // Jumps to the moment when the tick is due, so that the next turn closes it.
        rig.now = nextTickDeadline(rig.roomOf(*players[0]));
        const double closing = timedTurn(rig);
        // Runs the jobs that the first turn left to the runner. This lies between the two timed
        // turns and is not counted.
        rig.runner.runAll();
        state.SetIterationTime(closing + timedTurn(rig));
        // The bots read what was sent to them, outside the measured time, so that it does not pile
        // up in their connections.
        for (Bot& bot : rig.bots) bot.listen();
    }
    state.counters["ticks"] = static_cast<double>(players[0]->ticks.size());
}
BENCHMARK(tickBesideIdleConnections)->UseManualTime()->Iterations(1000)->Unit(benchmark::kMillisecond);

// Both ends of the line, with two commands in every tick.
void lateJoinerGetsAnHour(benchmark::State& state) {
    Rig rig;
    Bot& host = *rig.game(2)[0];
    TickLog& log = rig.roomOf(host).game->log;
    // Fills the log directly instead of playing the hour. Each bundle takes the log's length as
    // its number, so the ticks follow on without a gap.
    while (log.ticks() < 108000) {
        net::Writer bundle;
        net::putBundle(bundle, log.ticks(), {{}, {}}, {});
        log.append(bundle.payload);
    }
    // Each pass adds a new watcher. The counter shows how many ticks the latest one received.
    for (auto _ : state) state.counters["ticks"] = static_cast<double>(rig.watch(host).ticks.size());
}
BENCHMARK(lateJoinerGetsAnHour)->Iterations(3)->Unit(benchmark::kMillisecond);

// Both ends of the line and the server's check, from the offer until the room has the map.
void uploadOfTheLargestMap(benchmark::State& state) {
    Rig rig([](Options& o) { o.local = true; });
    Bot& host = rig.host();
    host.say(Msg::SetRoomMap, U32{1}, "broadlevels", U8{4}, false, U8{0});
    const PackagePtr package = demoPackage("broadlevels");
    for (auto _ : state) {
        host.offer(Msg::MapOffer, "broadlevels", package);
        rig.settle();
    }
    // Stays 0 when the host has not heard that the map is ready, which shows a failed upload.
    state.counters["MB"] = host.room.mapReady ? static_cast<double>(package->bytes.size()) / 1e6 : 0;
}
BENCHMARK(uploadOfTheLargestMap)->Iterations(1)->Unit(benchmark::kMillisecond);

// The network thread's part of one sign-in, without the sockets.
void signInAmongTenThousand(benchmark::State& state) {
    // One derivation serves all the accounts, so the setup does not have to repeat it ten thousand
    // times.
    const auth::Keys keys = auth::deriveKeys("secret", {}, 1);
    const Bytes salt(16), nonce(32);
    AccountMap accounts;
    for (int i = 0; i < 10000; ++i) {
        const std::string name = "player" + std::to_string(i);
        accounts[name] = {name, auth::makeCredential(keys, salt, 1)};
    }
    const TempFolder folder;
    Rig rig([&](Options& o) {
        o.requireAuth = true;
        o.accountsFile = utf8(folder.write("accounts", accountsText(accounts)));
    });
    for (auto _ : state) {
        Bot& bot = rig.guest("");
        Peer& peer = *rig.house->peers.find(bot.id);
        // Passes the message straight to dispatch() and waits for the account store's writes, so
        // what this thread spends on them is counted.
        const auto timed = [&](Msg type, const Bytes& bytes) {
            const double start = threadSeconds();
            dispatch(*rig.house, peer, {type, bytes}, rig.now);
            rig.house->accounts->store.finishWrites();
            return threadSeconds() - start;
        };
        // The order matters: AuthBegin makes the peer's challenge, and the proof is computed over
        // the server nonce in it. The client's own part lies between the two timed calls and is
        // left out.
        const double challenge = timed(Msg::AuthBegin, payload("player5000", nonce));
        const Bytes message = auth::authMessage("player5000", nonce, peer.challenge->serverNonce, salt, 1);
        state.SetIterationTime(challenge + timed(Msg::AuthProof, payload(auth::clientProof(keys, message))));
        // Adds one for each peer that reached the lobby, so 50 means that all the sign-ins
        // succeeded.
        state.counters["signed in"] += peer.state == PeerState::Lobby;
        rig.jump(100ms);
    }
}
BENCHMARK(signInAmongTenThousand)->UseManualTime()->Iterations(50)->Unit(benchmark::kMillisecond);

// The real loop on a thread of its own, with its clock, its workers and TLS. It notes what the loop costs.
class LiveServer {
  public:
    TempFolder folder;
    U16 port = 0;
    // Set by the benchmark's thread and read by the loop's, hence atomic.
    std::atomic<bool> measuring = false;
    std::vector<double> lateMs;  // of every bundle, from its due time until it has been written to all
    // Like lateMs, written by the loop's thread without a lock. Read them only after stop().
    double busySeconds = 0, longestTurn = 0;

    LiveServer() {
        makeCertificate(folder.path);
        options.requireAuth = false;
        // Room for the four games that run and the fifth that starts during the measurement.
        options.limits.runningGames = 5;
        options.mapCacheDir = utf8(folder.path);
        house.emplace(options, demoData(), runner);
        std::string error;
        // Port 0 lets the system choose a free one, which localPort() then reports to the clients.
        house->listener.socket = platform::listenOn(0, error, platform::Reach::ThisMachine);
        house->listener.tls =
            net::TlsContext::server(utf8(folder.path / "cert.pem"), utf8(folder.path / "key.pem"));
        port = house->listener.socket.localPort();
        // Started last, because round() uses the house, its listener and the options at once.
        thread = std::jthread([this](const std::stop_token& stop) {
            while (!stop.stop_requested()) round();
        });
    }
    // Assigning an empty jthread asks the old one to stop and joins it. The round under way is
    // finished first.
    void stop() { thread = {}; }

  private:
    Options options;
    platform::Waker waker;
    // Calls the waker from its workers, so the waker is declared before it and destroyed after it.
    ThreadRunner runner{[this] { waker.wake(); }};
    // Optional, because it can be made only after the constructor has filled in the options.
    std::optional<House> house;
    Watch watch;
    std::map<RoomId, std::pair<U32, Time>> due;  // the next tick of each game
    int renamed = 0;
    // Declared last and so destroyed first: the loop has ended before the members it uses go away.
    std::jthread thread;

    void round() {
        const double start = threadSeconds();
        const Time now = readClock();
        // Sleeps until a socket is ready, the waker is called or the next deadline comes. The turn
        // below reads the clock again, since time has passed.
        const Ready ready = watch.wait(*house, waker, now, nextDeadline(*house, now) - now);
        turn(*house, ready, readClock());
        // One address may have only 64 connections.
        for (auto& [id, peer] : house->peers.all)
            if (ready.listener && isLoopback(peer.address))
                peer.address = "10.0.0." + std::to_string(++renamed);
        // Processor time, so the sleep inside wait() does not count as work.
        if (measuring) busySeconds += threadSeconds() - start;
        if (measuring) longestTurn = std::max(longestTurn, threadSeconds() - start);
        for (const auto& [id, room] : house->rooms.all) {
            if (!room.game) continue;
            auto& [tick, time] = due[id];
            // due still holds what the last round noted. A higher tick means that this round sent
            // a bundle, and its lateness is the time since that note's due time: due at 1,000 ms
            // and seen at 1,003 ms gives 3.
            if (measuring && room.game->tick() > tick) lateMs.push_back(1000 * inSeconds(readClock() - time));
            due[id] = {room.game->tick(), room.game->pacer.due()};
        }
    }
};

// Bots sit in a list because callers keep pointers to them while more arrive.
struct Crowd {
    U16 port;
    std::list<Bot> bots = {};

    // Lets each bot listen between two looks at the condition, so that no connection is left
    // unread while one is waited for. There is no time limit: a condition that never comes true
    // waits for ever.
    void await(const std::function<bool()>& done) {
        for (; !done(); std::this_thread::sleep_for(5ms))
            for (Bot& bot : bots) bot.listen();
    }

    Bot& arrive() {
        // 35 ms apart makes at most 28 connections a second, below the limit of 32.
        await([next = readClock() + 35ms] {
            return readClock() > next;
        });  // An address may connect 32 times a second.
        Bot& bot = bots.emplace_back();
        if (!bot.conn.connect("tls://127.0.0.1", port, 60000)) throw std::runtime_error(bot.conn.error);
        bot.say(Msg::Hello, net::protocolNumber, "", demoData()->hash, "Bot");
        return bot;
    }

    // The first bot creates the room and takes seat 0; the others join one at a time, each waiting
    // until it is in the room before it sits down. Returns once the map is there and the last seat
    // is ready, so players must be at least 1.
    std::vector<Bot*> fillRoom(const std::string& map, int players) {
        std::vector<Bot*> seated = {&arrive()};
        Bot& host = *seated[0];
        host.say(Msg::CreateGame, "", "", map, "", net::GameOptions(), U8{10}, false, false);
        await([&] { return host.room.gameId != 0; });
        host.offer(Msg::MapOffer, map, demoPackage(map));
        for (int seat = 0; seat < players; ++seat) {
            if (seat > 0) seated.emplace_back(&arrive())->say(Msg::JoinGame, host.room.gameId, "");
            await([&] { return seated.back()->room.gameId != 0; });
            seated.back()->setSeat(seat, net::SeatKind::Human);
        }
        await([&] { return host.room.mapReady && host.room.slots[players - 1].ready; });
        return seated;
    }

    void start(const std::vector<Bot*>& seated) {
        seated[0]->say(Msg::StartGame);
        await([&] { return seated[0]->count(Msg::GameStarting) > 0; });
    }
};

// Four games of ten players and fifteen watchers, while a fifth on the largest map is being built.
void fullHouse(benchmark::State& state) {
    constexpr Millis length = 10s;
    LiveServer server;
    Crowd crowd{server.port};
    // Filled before the others, but started only inside the measured time, so that its building
    // falls into it.
    const std::vector<Bot*> fifth = crowd.fillRoom("broadlevels", 2);
    for (int game = 0; game < 4; ++game) {
        const std::vector<Bot*> seated = crowd.fillRoom("plainfield", 10);
        crowd.start(seated);
        // The players report that they have loaded without loading anything, as the game waits for
        // this before it runs.
        for (Bot* const player : seated) player->say(Msg::Loaded);
        // With the watchers each game has 25 connections, and the whole house 102.
        for (int i = 0; i < 15; ++i) crowd.arrive().say(Msg::Spectate, seated[0]->room.gameId, "");
    }
    for (auto _ : state) {
        server.measuring = true;
        const Time end = readClock() + length;
        crowd.start(fifth);
        // The bots go on reading until the ten seconds are over, counted from before the fifth
        // game's start.
        crowd.await([&] { return readClock() > end; });
        server.measuring = false;
    }
    // Joins the loop's thread, after which its figures can be read without a lock.
    server.stop();
    std::ranges::sort(server.lateMs);
    state.counters["bundles"] = static_cast<double>(server.lateMs.size());
    // Divided by the length of one window, which is right only because the benchmark makes a
    // single pass.
    state.counters["% of a core"] = 100 * server.busySeconds / inSeconds(length);
    state.counters["longest turn ms"] = 1000 * server.longestTurn;
    state.counters["late ms median"] = server.lateMs.at(server.lateMs.size() / 2);
    // Of 1,200 sorted values this takes number 1,188, counted from 0. Without a single bundle,
    // at() throws.
    state.counters["late ms 99%"] = server.lateMs.at(server.lateMs.size() * 99 / 100);
}
BENCHMARK(fullHouse)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace vh::srv

BENCHMARK_MAIN();
