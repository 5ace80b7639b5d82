#pragma once

#include <atomic>
#include <exception>
#include <functional>
#include <memory>
#include <optional>

// All that takes long is a job for a worker: ticks, starts, validations and writes to the disk. A job owns or
// shares whatever it touches, so the network thread never waits for one and can free nothing under it.
namespace vh::srv {

// Runs its jobs one after the other, in the order given. Destroying it does not wait: its jobs still run.
class Worker {
  public:
    virtual ~Worker() = default;
    virtual void run(std::function<void()> job) = 0;
};

// Hands out workers: threads in the program, and lists that are run by hand in tests.
class Runner {
  public:
    virtual ~Runner() = default;
    virtual std::unique_ptr<Worker> hire() = 0;
};

// The result to come of one job.
template <class Result>
class Task {
  public:
    template <class Job>
    Task(Worker& worker, Job job) : state(std::make_shared<State>()) {
        // A std::function must be copyable, and a job need not be.
        worker.run([result = state, owned = std::make_shared<Job>(std::move(job))]() mutable {
            try {
                result->value.emplace((*owned)());
            } catch (...) {
                result->failure = std::current_exception();
            }
            owned.reset();
            result->done = true;
        });
    }

    bool ready() const { return state->done; }

    // Asks whether the job has ended, for somebody who has given it up and keeps no result alive.
    std::function<bool()> watch() const {
        return [watched = std::weak_ptr(state)] {
            const auto job = watched.lock();
            return !job || job->done;
        };
    }

    // Call it only once, and only when the job is ready. Throws what the job threw.
    Result take() {
        if (state->failure) std::rethrow_exception(state->failure);
        return std::move(*state->value);
    }

  private:
    struct State {
        std::atomic<bool> done = false;
        std::optional<Result> value;
        std::exception_ptr failure;
    };
    std::shared_ptr<State> state;
};

}  // namespace vh::srv
