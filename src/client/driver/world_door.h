#pragma once

#include <atomic>
#include <cstdint>
#include <future>
#include <mutex>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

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

    // Never waits. A question that finds a tick running is answered at its end, by the thread that ticks. For
    // what must also be heard where one tick follows the other without a rest: tryAsk hardly ever gets in
    // there.
    template <class Question>
    auto askLater(Question question) const -> std::future<std::invoke_result_t<Question, const sim::World&>> {
        std::packaged_task<std::invoke_result_t<Question, const sim::World&>(const sim::World&)> task(
            std::move(question));
        auto answer = task.get_future();
        {
            const std::lock_guard lock(leftMutex);
            left.emplace_back(std::move(task));
        }
        answerLeft(std::unique_lock(mutex, std::try_to_lock));
        return answer;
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

    void answerLeft(const std::unique_lock<std::mutex>& inside) const {
        if (!inside) return;
        std::vector<std::packaged_task<void(const sim::World&)>> questions;
        {
            const std::lock_guard lock(leftMutex);
            questions.swap(left);
        }
        for (auto& question : questions) question(*world);
    }
    // The thread that ticks calls this after each tick. Whoever leaves a question tries the door after it,
    // and here the questions are looked for once more after the door has been opened: one of the two finds
    // it.
    void answerAllLeft() const {
        const auto isAnyLeft = [&] {
            const std::lock_guard lock(leftMutex);
            return !left.empty();
        };
        do answerLeft(enter());
        while (isAnyLeft());
    }

    const sim::World* world;  // Guarded by the mutex: during a pause it is one that knows the player's plans.
    mutable std::mutex mutex, turnstile;
    mutable std::mutex leftMutex;  // Guards the questions that wait for the end of a tick.
    mutable std::vector<std::packaged_task<void(const sim::World&)>> left;
    std::atomic<std::uint32_t> featureRevision = 0;
};

}  // namespace vh::client
