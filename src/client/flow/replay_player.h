#pragma once

#include "client/driver/sim_driver.h"
#include "client/flow/due.h"
#include "client/flow/keyframes.h"
#include "net/replays/replay_file.h"

namespace vh::client {

class Snapshots;
struct Control;
struct Messages;

// Plays a recorded match again from its commands and checks it against the recorded digests. As in any match
// the simulation thread ticks. A jump goes back to a keyframe and runs forward from there over several
// frames, unseen and unheard, while the picture stands still.
class ReplayPlayer {
  public:
    struct Parts {
        SimDriver& driver;  // Its World stands before the first tick of the match.
        Snapshots& snapshots;
        Viewer& viewer;
        Messages& messages;
    };

    // A quarter of the machine's memory, and at most 4 GiB.
    static std::uint64_t usualKeyframeBudget();

    ReplayPlayer(const Parts& parts, net::StoredBundles recorded,
                 std::vector<net::ReplayCheck> recordedChecks,
                 std::uint64_t keyframeBudget = usualKeyframeBudget());
    ~ReplayPlayer();

    // Throws when a tick has.
    Due step(float dt, const Control& control);

    void jumpTo(std::uint64_t tick);
    // Forward by at most five minutes from what has been reached; backward to a keyframe if one is near,
    // which takes no time. Nudges during a jump add up.
    void nudge(std::int64_t ticks);
    void togglePause();  // Pausing ends a jump where it is.
    void changeSpeed(int levels);

    std::uint32_t tick() const { return played; }  // So many are handed to the simulation.
    std::uint32_t length() const { return static_cast<std::uint32_t>(bundles.size()); }
    std::optional<std::uint32_t> seekTarget() const { return target; }
    float measuredSpeed() const { return measured; }  // A multiple of real time; 0 while it stands.
    bool halted() const { return outOfMemory; }
    bool diverged() const { return hasDiverged; }
    const Keyframes& keyframes() const { return keys; }  // Only while the simulation thread does not run.
    // Whether the end is on the screen, and a team has won a contest there.
    bool replayResult() const;

  private:
    void seek();
    void play(float dt);
    std::uint32_t roomInQueue();
    void queueTick(SimJob::Kind kind);
    const net::ReplayCheck* checkOf(std::uint32_t tick) const;
    void check();
    void restore(const Keyframes::Keyframe& key);
    void measure(float dt, std::uint32_t ticks);

    SimDriver& driver;
    Snapshots& snapshots;
    Viewer& viewer;
    Messages& messages;
    net::StoredBundles bundles;
    std::vector<net::ReplayCheck> checks;
    std::vector<HashJob> hashes;
    Keyframes keys;  // Belongs to the simulation thread while that runs.

    std::uint32_t played = 0, begunBefore = 0;
    std::optional<std::uint32_t> target;
    float owedSeconds = 0;
    float measured = 0, measuredSeconds = 0;
    std::uint32_t measuredTicks = 0;
    bool hasDiverged = false, outOfMemory = false;
};

}  // namespace vh::client
