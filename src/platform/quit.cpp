/*
 * Turns SIGINT, SIGTERM or a call from inside the program into one lasting flag, then wakes
 * whoever waits for it.
 */
#include "platform/quit.h"

#include <atomic>
#include <csignal>

namespace vh::platform {

namespace {

std::atomic<bool> quit = false;
std::atomic<void (*)()> wakeOnQuit = nullptr;

void onSignal(int number) {
    std::signal(number, onSignal);  // Windows forgets a handler once it has run.
    requestQuit();
}

}  // namespace

void catchQuitSignals(void (*wake)()) {
    // Stored before the handlers go in, so that the first signal already finds it.
    wakeOnQuit = wake;
    std::signal(SIGINT, onSignal);
    std::signal(SIGTERM, onSignal);
}

bool quitRequested() { return quit; }

void requestQuit() {
    quit = true;
    if (const auto wake = wakeOnQuit.load()) wake();
}

}  // namespace vh::platform
