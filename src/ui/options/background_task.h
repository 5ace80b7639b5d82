#pragma once

#include "base/stop_token.h"

#include <future>
#include <optional>
#include <thread>

namespace vh::options {

// Work on a thread of its own whose result the main thread polls for. The work may outlive the task, so it
// must own all that it touches, and it must not throw.
template <class Result>
class BackgroundTask {
  public:
    template <class Work>
    explicit BackgroundTask(Work work) {
        std::packaged_task<Result(StopToken)> job(std::move(work));
        result = job.get_future();
        thread = std::thread(std::move(job), stop);
    }

    // Tells the work to stop, and gives it a moment to take its dialog away. Waiting longer would stall a
    // match, so work that goes on is left to end by itself.
    ~BackgroundTask() {
        *stop = true;
        if (!result.valid() || endsWithin(std::chrono::milliseconds(200))) thread.join();
        else thread.detach();
    }

    // Returns the result once the work is done. The task is spent after that.
    std::optional<Result> take() {
        if (!endsWithin({})) return std::nullopt;
        return result.get();
    }

  private:
    bool endsWithin(std::chrono::milliseconds time) {
        return result.wait_for(time) == std::future_status::ready;
    }

    std::shared_ptr<std::atomic<bool>> stop = std::make_shared<std::atomic<bool>>(false);
    std::future<Result> result;
    std::thread thread;
};

}  // namespace vh::options
