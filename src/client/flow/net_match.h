#pragma once

#include "client/driver/sim_driver.h"
#include "client/flow/auto_room.h"
#include "client/flow/command_sender.h"
#include "client/flow/due.h"
#include "client/flow/intake.h"
#include "client/flow/lifeline.h"
#include "client/flow/replay_recorder.h"
#include "client/flow/result_pause.h"
#include "client/flow/stall_watch.h"

namespace vh::client {

struct Messages;
struct Viewer;

// The words for a game speed, given in tenths above normal: "NORMAL", "+5", "-3", "MAX".
std::string speedLevelText(int level);

// The client's side of the lockstep. Once a frame it sends what the player has ordered, hands the ticks that
// have arrived to the simulation thread, and reports back how far that is. It never touches the World and
// never waits for it. Whatever ends the match before its time becomes Messages::failureText.
class NetMatch {
  public:
    struct Parts {
        net::MpClient& session;
        SimDriver& driver;
        const Snapshots& snapshots;
        Viewer& viewer;
        Messages& messages;
        Outbox& outbox;
        Requests& requests;
    };

    NetMatch(const Parts& parts, const std::filesystem::path& replayFolder);

    std::optional<AutoRoom> autoRoom;  // Without one, rooms come from the lobby's screens.
    Lifeline lifeline;
    bool carriesServer = false;  // Guests play on a server that this client has started.
    bool leaveWarned = false;    // The loading screen says what leaving does to them.

    Due step(std::uint64_t nowMs);

    // The match that was due has been set up on data with this digest. The first begins its recording; the
    // second tells the server that we are ready for its ticks.
    void beginRecording(std::uint64_t gameplayDigest, std::uint64_t nowMs);
    void started(std::uint64_t nowMs);

    bool matchStarted() const { return match.started; }
    bool inLobbyPhase() const;
    std::uint32_t played() const { return match.played; }  // Ticks handed to the simulation.
    std::uint32_t ticksBehind() const;                     // Received, and not simulated yet.
    std::uint32_t catchUpTarget() const { return match.catchUpTarget; }
    // The players whose match would end with ours.
    int guests() const;
    // The player gives up. He leaves, or stays and watches for the sake of his guests.
    void surrender();
    // The match that we watch is over, and its last tick is on the screen.
    bool watchEnded() const { return match.watchEnded; }

  private:
    // The orders that a pause shows although no tick has taken them: how many, and of which moment. Once
    // another tick was played or some have been lost, all of it is told anew.
    struct Plan {
        std::uint32_t played = 0, losses = 0;
        std::size_t orders = 0;
        bool operator==(const Plan&) const = default;
    };

    // All that begins anew when a spectator starts over.
    struct Match {
        bool started = false;
        std::uint32_t played = 0;
        std::uint32_t catchUpTarget = 0;  // Until so many are played, the player's commands wait.
        CommandSender sender;
        Plan plan;
        Intake intake;
        SpeedMeter meter;
        StallWatch stalls;
        std::optional<std::uint32_t> reportedTick;
        std::optional<std::uint8_t> shownSpeed;
        std::uint64_t spectatorPingMs = 0, lagSinceMs = 0;
        ResultPause resultPause;
        bool watchEnded = false;
        bool isHost = false;
    };

    bool keepLine(std::uint64_t nowMs);
    Due play(std::uint64_t nowMs);
    bool catchingUp() const { return match.played < match.catchUpTarget; }
    void showSpeed();
    void showChat();
    void followHost();
    int othersInMatch(bool people) const;
    void lookOn();
    void followFate();
    void watchForTheEnd(std::uint64_t nowMs);
    bool seenToTheEnd() const;
    bool isDecided() const;
    bool stoppedByFault();
    std::optional<int> takeTicks(std::uint64_t nowMs);
    void queueTick(net::Bundle bundle);
    void showPlan();
    void report(std::uint64_t nowMs);
    void watchPace(std::uint64_t nowMs);
    void fail(std::string text);

    net::MpClient& session;
    SimDriver& driver;
    const Snapshots& snapshots;
    Viewer& viewer;
    Messages& messages;
    Outbox& outbox;
    Requests& requests;
    std::filesystem::path folder;
    ReplayRecorder recorder;
    std::uint64_t dataDigest = 0;
    Match match;
    std::vector<HashJob> hashes;
};

}  // namespace vh::client
