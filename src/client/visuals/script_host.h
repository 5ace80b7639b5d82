#pragma once

#include "client/visuals/effects.h"

#include <atomic>
#include <span>

namespace vh::client {

struct Anim;
class GameSound;
class Ground;

// What the shown units' scripts see of the match and do to it. A script may run on a worker, so all it asks
// for waits in its own record until the main thread delivers it. Only explosions happen at once: whoever runs
// a script that may reach one has to be the main thread.
class ScriptHost {
  public:
    // Scripts may run only while one of these lives: it lends the host the moment that they ask about.
    class Session {
      public:
        Session(ScriptHost& lentTo, const Moment& m) : host(lentTo) { host.moment = &m; }
        Session(const Session&) = delete;
        ~Session() { host.moment = nullptr; }

      private:
        ScriptHost& host;
    };

    ScriptHost(GameArt& gameArt, Effects& matchEffects, GameSound& gameSound)
        : art(gameArt), effects(matchEffects), sound(gameSound) {}

    // Gives the machine its hooks.
    void attach(Anim& anim);

    // Whether some script has asked for something since the last call.
    bool takePending() { return outputPending.exchange(false); }
    // Shows and plays what the script has asked for, as far as the viewer may know of it.
    void deliver(Anim& anim, std::span<const std::int32_t> selection);

  private:
    std::int32_t get(const Anim& anim, std::int32_t value, std::span<const std::int32_t> arguments) const;
    void queueSfx(Anim& anim, std::int32_t piece, std::int32_t type);
    bool explode(const Anim& anim, std::int32_t piece, std::int32_t flags);
    void emitSfx(Anim& anim, std::int32_t piece, std::int32_t type);

    GameArt& art;
    Effects& effects;
    GameSound& sound;
    const Moment* moment = nullptr;
    std::atomic<bool> outputPending = false;
};

// The height as the simulation finds it at that very point: -1 off the map.
std::int32_t exactGroundHeight(const Ground& ground, sim::Fixed x, sim::Fixed z);

}  // namespace vh::client
