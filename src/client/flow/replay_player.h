#pragma once

#include "client/flow/due.h"
#include "client/flow/keyframes.h"
#include "net/replays/replay_file.h"

namespace vh {
class WallClock;
}

namespace vh::client {

class SimDriver;
class Snapshots;
struct Control;
struct Messages;

// Plays a recorded match again from its commands, on the main thread, and checks it against the recorded
// digests. A jump goes back to a keyframe and runs forward from there over several frames, unseen and
// unheard, while the picture stands still.
class ReplayPlayer {
  public:
    struct Parts {
        SimDriver& driver;  // Its World stands before the first tick of the match.
        Snapshots& snapshots;
        Viewer& viewer;
        Messages& messages;
        const WallClock& clock;
    };

    // A quarter of the machine's memory, and at most 4 GiB.
    static std::uint64_t usualKeyframeBudget();

    ReplayPlayer(const Parts& parts, net::StoredBundles recorded,
                 std::vector<net::ReplayCheck> recordedChecks,
                 std::uint64_t keyframeBudget = usualKeyframeBudget());

    Due step(float dt, const Control& control);

    void jumpTo(std::uint64_t tick);
    // Forward by at most five minutes from what has been reached; backward to a keyframe if one is near,
    // which takes no time. Nudges during a jump add up.
    void nudge(std::int64_t ticks);
    void togglePause();  // Pausing ends a jump where it is.
    void changeSpeed(int levels);

    std::uint32_t tick() const { return played; }
    std::uint32_t length() const { return static_cast<std::uint32_t>(bundles.size()); }
    std::optional<std::uint32_t> seekTarget() const { return target; }
    float measuredSpeed() const { return measured; }  // A multiple of real time; 0 while it stands.
    bool halted() const { return outOfMemory; }
    bool diverged() const { return hasDiverged; }
    const Keyframes& keyframes() const { return keys; }
    // Whether the end is on the screen, and a team has won a contest there.
    bool replayResult() const;

  private:
    enum class Shown : bool { No, Yes };

    void seek();
    void play(float dt);
    void tickOnce(Shown shown);
    void check();
    void restore(const Keyframes::Keyframe& key);
    void measure(float dt, int ticks);

    SimDriver& driver;
    Snapshots& snapshots;
    Viewer& viewer;
    Messages& messages;
    const WallClock& clock;
    net::StoredBundles bundles;
    std::vector<net::ReplayCheck> checks;
    Keyframes keys;

    std::uint32_t played = 0;
    std::optional<std::uint32_t> target;
    float owedSeconds = 0;
    float measured = 0, measuredSeconds = 0;
    int measuredTicks = 0;
    bool hasDiverged = false, outOfMemory = false;
};

}  // namespace vh::client
