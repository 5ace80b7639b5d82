#include "server/limits/thread_runner.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace vh::srv {

// One mutex guards the counts and every worker's queue: it is held only to hand a job over.
struct ThreadRunner::Crew {
    std::function<void()> wake;
    std::mutex mutex;
    std::condition_variable changed;
    int jobs = 0, threads = 0;
};

class ThreadRunner::Thread final : public Worker {
  public:
    explicit Thread(std::shared_ptr<Crew> shared) : crew(std::move(shared)) {
        const std::lock_guard lock(crew->mutex);
        std::thread(work, crew, queue).detach();
        ++crew->threads;
    }

    ~Thread() override {
        const std::lock_guard lock(crew->mutex);
        queue->closed = true;
        queue->filled.notify_one();
    }

    void run(std::function<void()> job) override {
        {
            const std::lock_guard lock(crew->mutex);
            queue->jobs.push_back(std::move(job));
            ++crew->jobs;
        }
        queue->filled.notify_one();
    }

  private:
    struct Queue {
        std::deque<std::function<void()>> jobs;
        std::condition_variable filled;
        bool closed = false;
    };
    std::shared_ptr<Crew> crew;
    std::shared_ptr<Queue> queue = std::make_shared<Queue>();

    static void work(const std::shared_ptr<Crew>& crew, const std::shared_ptr<Queue>& queue) {
        std::unique_lock lock(crew->mutex);
        for (;;) {
            queue->filled.wait(lock, [&] { return queue->closed || !queue->jobs.empty(); });
            if (queue->jobs.empty()) break;
            std::function<void()> job = std::move(queue->jobs.front());
            queue->jobs.pop_front();
            lock.unlock();
            job();
            job = nullptr;
            crew->wake();
            lock.lock();
            --crew->jobs;
            crew->changed.notify_all();
        }
        --crew->threads;
        crew->changed.notify_all();
    }
};

ThreadRunner::ThreadRunner(std::function<void()> wake) : crew(std::make_shared<Crew>()) {
    crew->wake = std::move(wake);
}

ThreadRunner::~ThreadRunner() {
    std::unique_lock lock(crew->mutex);
    crew->changed.wait(lock, [&] { return crew->threads == 0; });
}

std::unique_ptr<Worker> ThreadRunner::hire() { return std::make_unique<Thread>(crew); }

bool ThreadRunner::awaitIdle(Millis patience) {
    std::unique_lock lock(crew->mutex);
    return crew->changed.wait_for(lock, patience, [&] { return crew->jobs == 0; });
}

}  // namespace vh::srv
