#pragma once

#include "server/limits/runner.h"
#include "server/limits/time.h"

namespace vh::srv {

// Gives each worker a thread, which ends once the worker is destroyed and its jobs are done.
class ThreadRunner final : public Runner {
  public:
    // `wake` is called on the worker's thread after every job, to end the loop's wait.
    explicit ThreadRunner(std::function<void()> wake);
    // Waits for all threads, so every worker must have been destroyed before.
    ~ThreadRunner() override;

    std::unique_ptr<Worker> hire() override;

    // Waits until no job is left, at most for `patience`. False when one still runs.
    bool awaitIdle(Millis patience);

  private:
    struct Crew;
    class Thread;
    std::shared_ptr<Crew> crew;
};

}  // namespace vh::srv
