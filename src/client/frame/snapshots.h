#pragma once

#include "client/frame/event_queue.h"
#include "client/frame/frame.h"
#include "client/frame/match_facts.h"
#include "client/frame/presentation_clock.h"

#include <array>
#include <atomic>
#include <mutex>

namespace vh::client {

// Where the thread that ticks and the thread that draws meet: a ring of twelve Frames. The lock is held only
// to choose a slot, never while one is written or read, so neither thread waits for the other's work.
class Snapshots {
  public:
    // ---- The thread that ticks.

    struct Capture {
        Frame& frame;  // The oldest that nobody reads, stamped anew.
        const Frame& previous;
    };
    Capture beginCapture();
    void publish();

    // ---- The main thread, once at the top of each drawn frame.

    // Presents the newest Frame, with the share of a tick that has passed since it was captured.
    void presentNewest(std::uint64_t nowNs);
    // Presents by the presentation clock, which evens out the ticks of a networked match.
    void presentByClock(std::uint64_t nowNs, float animSpeed);

    // The presented Frame stays as it is until the next is presented.
    const Frame& frame() const { return frames[presentedSlot]; }
    // How far the picture is on the way from the Frame's earlier poses to its own, 0 to 1.
    float alpha() const { return interpAlpha; }
    const PresentationClock& clock() const { return presentation; }

    // Forgets all frames, events and facts, which point into the types of a match. Nobody may tick meanwhile.
    void clear();

    EventQueue events;
    MatchFacts facts;
    std::atomic<std::int32_t> epoch = 1;  // Raised whenever the World jumps.

  private:
    static constexpr std::size_t slotCount = 12, noSlot = slotCount;

    bool readable(std::size_t slot) const { return slot != captureSlot && frames[slot].stamp != 0; }
    std::size_t slotOfTick(std::uint32_t tick) const;
    void noteArrivals(std::uint32_t after, std::uint32_t newest);
    std::uint32_t oldestTickFrom(std::uint32_t tick) const;

    std::array<Frame, slotCount> frames;
    std::mutex frameMutex;  // Guards the three slot numbers.
    std::size_t latestSlot = 0, presentedSlot = 0, captureSlot = noSlot;
    std::uint32_t stamps = 0;
    PresentationClock presentation;
    float interpAlpha = 1;
};

}  // namespace vh::client
