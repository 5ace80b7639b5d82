#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <type_traits>

namespace vh::sim {
class World;
}

namespace vh::client {

// The one way from the main thread to the World, for what no Frame holds. A question is a function of
// `const sim::World&` and answers with a value: no pointer into the World may leave it.
class WorldDoor {
  public:
    explicit WorldDoor(const sim::World& behind) : world(&behind) {}

    // Waits for the end of the tick that runs, and gets in before the next.
    template <class Question>
    auto ask(Question&& question) const {
        const std::unique_lock lock = enter();
        return question(*world);
    }

    // Never waits: the answer is empty while a tick runs.
    template <class Question>
    auto tryAsk(Question&& question) const
        -> std::optional<std::invoke_result_t<Question, const sim::World&>> {
        const std::unique_lock lock(mutex, std::try_to_lock);
        if (!lock) return std::nullopt;
        return question(*world);
    }

    // Another number whenever a feature has changed. Takes no lock.
    std::uint32_t featureChanges() const { return featureRevision; }

  private:
    friend class SimDriver;

    // A plain mutex is not fair: a thread that ticks without a pause would take it again and again. Whoever
    // waits for the door holds the turnstile, and so the other has to queue behind.
    std::unique_lock<std::mutex> enter() const {
        const std::lock_guard next(turnstile);
        return std::unique_lock(mutex);
    }

    const sim::World* world;  // Guarded by the mutex: during a pause it is one that knows the player's plans.
    mutable std::mutex mutex, turnstile;
    std::atomic<std::uint32_t> featureRevision = 0;
};

}  // namespace vh::client
