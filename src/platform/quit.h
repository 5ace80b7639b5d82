#pragma once

#include <cstdint>
#include <functional>
#include <memory>

// The ways in which a program is told from outside to end.
namespace vh::platform {

// From now on an interrupt or termination signal only raises the quit flag and calls `wake`, which may be
// null. `wake` runs inside the signal handler, so it may do only what is safe there.
void catchQuitSignals(void (*wake)() = nullptr);

// The quit flag of this process. Any thread may read or raise it, and it never falls again.
bool quitRequested();
void requestQuit();

// Calls `gone` once, from a thread of its own, as soon as the process with this id has ended or does not
// exist. A process that has died but was not yet collected counts as ended.
class ParentWatch {
  public:
    ParentWatch(std::uint32_t processId, std::function<void()> gone);
    ~ParentWatch();

  private:
    struct Impl;
    std::unique_ptr<Impl> impl;
};

}  // namespace vh::platform
