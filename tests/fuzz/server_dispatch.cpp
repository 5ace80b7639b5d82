/*
 * Drives the server's dispatcher with frames taken from the input and checks after each one that
 * peers and rooms still agree. A Scene is built for each input: its constructor sends messages
 * through say() until the peers have reached the chosen stage, and the loop at the end sends the
 * fuzzed frames the same way. Time is a number that moves on only in pass(), which also turns the
 * server loop and runs the queued jobs.
 */
#include "base/files.h"
#include "net/packages/map_building.h"
#include "server/dispatch.h"
#include "server/loop.h"
#include "tests/support/server/bot.h"
#include "tests/support/server/hand_runner.h"
#include "tests/support/temp_folder.h"

#include <cstdlib>

// The first byte of the input chooses how far four connections have come. The rest is their frames, each as
// sender and pause, type, length and payload. It needs VH_TEST_INSTALLATION; -close_fd_mask=2 silences the
// log.
namespace {

using namespace vh;
using namespace vh::srv;
using namespace vh::test;
using net::Msg;

// The order counts: the constructor compares stages with > and >=, so a later stage also takes the
// steps of the earlier ones. SigningIn is the exception, as requireAuth is set for it alone.
enum Stage : U8 { Connected, SigningIn, InLobby, InRoom, Loading, Playing, PlayingWithOrders, stageCount };
constexpr PeerId peerCount = 4;

struct Scene {
    // Shared by all scenes of the process, so the constructor has to remove the accounts file that
    // an earlier input may have left.
    static inline const TempFolder folder;

    Options options;
    HandRunner runner;
    // Optional because the options must be filled in before the house is built from them.
    std::optional<House> house;
    // Kept open for the life of the scene, so that the near ends do not see a hang-up.
    std::vector<platform::Socket> farEnds;
    Time now = Time(1h);

    explicit Scene(Stage stage) {
        static const auto data = loadInstallation(std::getenv("VH_TEST_INSTALLATION"));
        options.requireAuth = stage == SigningIn;
        options.accountsFile = utf8(folder.path / "accounts");
        options.mapCacheDir = utf8(folder.path / "cache");
        options.timeouts.dropWait = 2s;
        std::filesystem::remove(options.accountsFile);
        house.emplace(options, data, runner);
        for (PeerId id = 1; id <= peerCount; ++id) {
            auto [near, far] = platform::socketPair();
            addPeer(house->peers, net::Conn(std::move(near)), "10.0.0.1", now);
            farEnds.push_back(std::move(far));
            if (stage > Connected) say(id, Msg::Hello, payload(net::protocolNumber, "", data->hash, "Ann"));
        }
        if (stage >= InRoom) openRoom();
        if (stage >= Loading) start(stage);
    }
    // Runs what is still queued while the house and the options exist; members are destroyed only
    // after this body.
    ~Scene() { runner.runAll(); }

    void openRoom() {
        static const auto map = net::maps::build(house->rooms.data->files, "plainfield");
        say(1, Msg::CreateGame, payload("", "", "plainfield", "", net::GameOptions(), U8{4}, false, false));
        say(2, Msg::JoinGame, payload(U32{1}, ""));
        house->rooms.all.at(1).packages.map = map;
        // Seat 0 goes to peer 1 and seat 1 to peer 2.
        for (const U8 seat : {0, 1}) {
            say(seat + 1, Msg::MapAccepted, payload(U32{1}, map->digest));
            say(seat + 1, Msg::SetSlot,
                payload(seat, net::SeatKind::Human, seat, seat, seat, true, U8{2}, U32{1}));
        }
    }

    void start(Stage stage) {
        say(1, Msg::StartGame, {});
        pass(0ms);
        // Peer 3 comes in as a watcher, and peer 4 stays outside the room.
        say(3, Msg::Spectate, payload(U32{1}, ""));
        if (stage == Loading) return;
        Room& room = house->rooms.all.at(1);
        room.game->tokens[1].renew(1);  // One that the fuzzer can guess.
        if (stage == PlayingWithOrders) room.options.pathfindingMode = net::PathfindingMode::Rirozo;
        for (const PeerId id : {1, 2}) say(id, Msg::Loaded, {});
        pass(100ms);
    }

    void say(PeerId id, Msg type, Bytes bytes) {
        Peer* const peer = house->peers.find(id);
        // A frame for a peer that is gone, has failed or is on hold is dropped, so the input may
        // go on naming all four.
        if (peer && !peer->hasFailed() && !peer->onHold)
            dispatch(*house, *peer, {type, std::move(bytes)}, now);
    }

    // The jobs run between two turns, so that the second turn can take up what they finished.
    void pass(Millis time) {
        now += time;
        turn(*house, {}, now);
        runner.runAll();
        turn(*house, {}, now);
        nextDeadline(*house, now);
    }

    // Every peer is in the room that it names, and alone in its seat.
    void requireSound() {
        // May wrap below zero on the way if the counts disagree, which is well defined for an
        // unsigned type. Only equal totals end at zero.
        std::size_t inRooms = 0;
        for (auto& [id, peer] : house->peers.all) inRooms += peer.state == PeerState::InRoom;
        for (auto& [id, room] : house->rooms.all) {
            inRooms -= room.members.size();
            if (!room.game && !room.member(room.host)) __builtin_trap();
            for (const Member& member : room.members) {
                if (member.peer.room != id) __builtin_trap();
                if (member.isWatcher()) continue;
                if (room.seated(member.seat) != &member ||
                    room.seats[member.seat].kind != net::SeatKind::Human)
                    __builtin_trap();
            }
        }
        if (inRooms != 0) __builtin_trap();
    }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The head holds both sender and pause: 22 gives peer 1 + 22 % 4 = 3 and pause 22 / 4 % 8 = 5,
    // which is 40 ms. Four of the eight entries are zero and skip pass(), so that frames can
    // arrive without a turn between them.
    constexpr std::array<Millis, 8> pauses = {0ms, 0ms, 0ms, 0ms, 1ms, 40ms, 1100ms, 9s};
    net::Reader input(ByteView(data, size));
    Scene scene(static_cast<Stage>(input.u8() % stageCount));
    while (input.left() >= 3) {
        const U8 head = input.u8();
        const auto type = static_cast<Msg>(input.u8() % 69);
        const std::size_t length = input.u8();
        const ByteView bytes = input.raw(std::min(length, input.left()));
        scene.say(1 + head % peerCount, type, Bytes(bytes.begin(), bytes.end()));
        if (const Millis pause = pauses[head / peerCount % pauses.size()]; pause > 0ms) scene.pass(pause);
        scene.requireSound();
    }
    scene.pass(40ms);
    scene.requireSound();
    return 0;
}
