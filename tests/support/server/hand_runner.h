#pragma once

#include "server/limits/runner.h"

#include <deque>
#include <system_error>
#include <utility>

namespace vh::test {

// Keeps every job until it is told to run them, on the caller's thread.
class HandRunner final : public srv::Runner {
  public:
    bool hasThreads = true;  // Else the system refuses them.

    std::unique_ptr<srv::Worker> hire() override {
        if (!hasThreads)
            throw std::system_error(std::make_error_code(std::errc::resource_unavailable_try_again));
        return std::make_unique<Hand>(*this);
    }

    bool isIdle() const { return jobs.empty(); }
    void runAll() {
        for (; !jobs.empty(); jobs.pop_front()) jobs.front()();
    }

  private:
    struct Hand final : srv::Worker {
        HandRunner& runner;

        explicit Hand(HandRunner& owner) : runner(owner) {}
        void run(std::function<void()> job) override { runner.jobs.push_back(std::move(job)); }
    };
    std::deque<std::function<void()>> jobs;
};

}  // namespace vh::test
