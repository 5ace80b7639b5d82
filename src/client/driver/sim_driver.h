#pragma once

#include "client/driver/world_door.h"
#include "client/frame/match_facts.h"
#include "client/frame/viewer_facts.h"
#include "net/wire/bundle.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <thread>
#include <vector>

namespace vh {
class WallClock;
}
namespace vh::sim {
class TypeRegistry;
}

namespace vh::client {

class Capture;
class OutcomeWatch;
class Snapshots;

// One tick of a match, or orders that still wait for one.
struct SimJob {
    enum class Kind : std::uint8_t {
        Tick,
        Unseen,   // A tick that nobody will see or hear: a replay jumps.
        Plan,     // The bundle holds more orders that no tick has taken. The picture shows them as obeyed;
                  // without any, it shows the World as it stands.
        PlanAnew  // The same, and those of earlier plans are forgotten.
    };

    net::Bundle bundle;
    std::uint32_t tick = 0;
    ViewerFacts viewerFacts;
    bool wantHash = false;      // Report a HashJob for this tick.
    bool watchOnly = false;     // Nobody checks a spectator: report 0 and save the time.
    bool wantPosition = false;  // Report the digest of positions too.
    Kind kind = Kind::Tick;
    std::function<void(const sim::World&)> afterTick = {};  // Called on the thread that ticks.
};

struct HashJob {
    std::uint32_t tick = 0;
    std::uint64_t stateHash = 0, posDigest = 0;
};

// How many threads the World may use, and on which processors.
struct SimThreads {
    int requested = 0;  // 0: as many as suit this machine.
    bool shareWithLocalServer = false;
    bool pin = false;
};

// Owns the World, ticks it and captures every tick. A match and a replay tick on a thread of their own, fed
// with jobs; a local World, as tests play it, ticks on the main thread. All functions are for the main
// thread.
class SimDriver {
  public:
    enum class Stop { Drain, Discard };  // What becomes of the jobs that still wait.

    SimDriver(const sim::TypeRegistry& registry, Snapshots& snapshots, const WallClock& clock);
    ~SimDriver();

    // ---- Before the match

    void latchSimThreads(const SimThreads& wish);
    void logSimThreads() const;
    struct ThreadUse {
        unsigned total, own, server;
        bool automatic, pinned;
    };
    ThreadUse threadUse() const {
        return {totalThreads, ownThreads, serverThreads, threadWish.requested == 0, !simCpus.empty()};
    }

    // Lends the World for set-up and rewinding. Stops the program if the thread runs.
    sim::World& idleWorld();
    // The World has been set up: publishes its facts and a first Frame, and forgets the match before.
    void beginMatch(const ViewerFacts& viewerFacts);

    const WorldDoor& door() const { return worldDoor; }

    // ---- On the main thread's own time

    void applyLocal(std::span<const net::Command> commands);
    // Runs the whole ticks that fit into this much game time, at most 16, and carries the rest over.
    void update(float seconds, const ViewerFacts& viewerFacts);
    // One tick with its events queued for the picture; captureFrame() follows the last of a series.
    void tick(const net::Bundle& bundle, const ViewerFacts& viewerFacts);
    // One tick that nobody will see or hear.
    void skipTick(const net::Bundle& bundle);
    void captureFrame(const ViewerFacts& viewerFacts);

    // ---- On its own thread

    void startSimThread();
    void stopSimThread(Stop how);
    bool simThreadRunning() const { return thread.joinable(); }

    void queue(SimJob job);
    std::size_t waitingJobs() const;
    // Empty while the queue is locked: a report about a stuck thread must not wait for that thread.
    std::optional<std::size_t> tryWaitingJobs() const;
    // Replaces the content of `reports` with the digests that are ready, oldest first.
    void takeHashes(std::vector<HashJob>& reports);

    std::uint32_t lastSimTick() const { return finishedTick; }
    std::uint32_t tickInProgress() const { return workingTick; }
    std::uint64_t tickStartMs() const { return workingSinceMs; }  // 0 between ticks.
    // The text of the exception that ended the thread; empty while none has.
    std::string fault() const;

    // ---- The end

    int matchOutcome() const;  // 0 undecided, above 0 won, below 0 lost. It is decided once.
    void surrender();          // The local player has lost, unless the match is decided already.
    std::uint32_t outcomeTick() const;
    bool takeResultReached();  // True once, after the outcome was decided.

  private:
    void applyAndTick(const net::Bundle& bundle);
    void work();
    std::optional<SimJob> nextJob();
    void run(const SimJob& job);
    void plan(const SimJob& job);
    void forgetPlan();
    void recordSimFault(std::uint32_t tick, const char* message);

    const sim::TypeRegistry& registry;
    Snapshots& snapshots;
    const WallClock& clock;
    std::unique_ptr<sim::World> world;
    std::unique_ptr<sim::World> plannedWorld;  // A copy that has obeyed what no tick has taken yet.
    WorldDoor worldDoor;
    std::unique_ptr<Capture> capture;
    std::unique_ptr<OutcomeWatch> outcome;
    float owedSeconds = 0;

    SimThreads threadWish;
    unsigned totalThreads = 1, ownThreads = 1, serverThreads = 0;
    std::vector<int> simCpus;  // Empty unless threads are pinned; the first is the simulation thread's.

    mutable std::mutex mailMutex;  // Guards the next four. Never held together with the door.
    std::deque<SimJob> simJobs;
    std::vector<HashJob> hashJobs;
    std::string faultText;
    bool stopping = false;
    std::condition_variable jobReady;

    std::atomic<std::uint32_t> workingTick = 0, finishedTick = 0;
    std::atomic<std::uint64_t> workingSinceMs = 0;
    std::thread thread;
};

}  // namespace vh::client
