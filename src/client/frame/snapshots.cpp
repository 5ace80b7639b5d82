#include "client/frame/snapshots.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

Snapshots::Capture Snapshots::beginCapture() {
    const std::lock_guard lock(frameMutex);
    captureSlot = noSlot;
    for (std::size_t slot = 0; slot < slotCount; ++slot) {
        if (slot == latestSlot || slot == presentedSlot) continue;
        if (captureSlot == noSlot || frames[slot].stamp < frames[captureSlot].stamp) captureSlot = slot;
    }
    Frame& frame = frames[captureSlot];
    frame.stamp = ++stamps;
    frame.epoch = epoch;
    return {frame, frames[latestSlot]};
}

void Snapshots::publish() {
    const std::lock_guard lock(frameMutex);
    latestSlot = captureSlot;
    captureSlot = noSlot;
}

void Snapshots::presentNewest(std::uint64_t nowNs) {
    const std::lock_guard lock(frameMutex);
    presentation = {};
    presentedSlot = latestSlot;
    const Frame& shown = frame();
    const double sinceMs =
        nowNs > shown.capturedNs ? static_cast<double>(nowNs - shown.capturedNs) * 1e-6 : 0;
    interpAlpha = static_cast<float>(std::min(sinceMs / shown.tickMs, 1.0));
}

// Of two captures of one tick, the later.
std::size_t Snapshots::slotOfTick(std::uint32_t tick) const {
    std::size_t best = noSlot;
    for (std::size_t slot = 0; slot < slotCount; ++slot)
        if (readable(slot) && frames[slot].tick == tick &&
            (best == noSlot || frames[slot].stamp > frames[best].stamp))
            best = slot;
    return best;
}

void Snapshots::noteArrivals(std::uint32_t after, std::uint32_t newest) {
    constexpr std::uint32_t held = slotCount;
    for (std::uint32_t tick = std::max(after, std::max(newest, held) - held) + 1; tick <= newest; ++tick) {
        const std::size_t before = slotOfTick(tick - 1), slot = slotOfTick(tick);
        if (before == noSlot || slot == noSlot || frames[before].capturedNs >= frames[slot].capturedNs)
            continue;
        presentation.addInterval(static_cast<double>(frames[slot].capturedNs - frames[before].capturedNs) *
                                 1e-9);
    }
}

std::uint32_t Snapshots::oldestTickFrom(std::uint32_t tick) const {
    std::uint32_t oldest = frames[latestSlot].tick;
    for (std::size_t slot = 0; slot < slotCount; ++slot)
        if (readable(slot) && frames[slot].tick >= tick) oldest = std::min(oldest, frames[slot].tick);
    return oldest;
}

void Snapshots::presentByClock(std::uint64_t nowNs, float animSpeed) {
    const std::lock_guard lock(frameMutex);
    const std::uint32_t newest = frames[latestSlot].tick, newestBefore = presentation.newest();
    interpAlpha = 1;
    // No match yet, or the World has jumped.
    if (newest == 0 || frames[latestSlot].epoch != frame().epoch) {
        presentation = {};
        presentedSlot = latestSlot;
        return;
    }
    presentation.observe(newest, nowNs, ticksPerSecond * std::max(animSpeed, 0.1f));
    noteArrivals(newestBefore, newest);
    presentation.advance();

    const auto wanted = static_cast<std::uint32_t>(std::max(std::ceil(presentation.tick() - 1e-9), 1.0));
    const std::uint32_t shown = oldestTickFrom(wanted);
    presentedSlot = slotOfTick(shown);
    if (!presentation.started()) return;
    presentation.skipTo(shown - 1.0);
    interpAlpha = static_cast<float>(std::clamp(presentation.tick() - (shown - 1.0), 0.0, 1.0));
}

void Snapshots::clear() {
    for (Frame& frame : frames) frame = {};
    latestSlot = presentedSlot = 0;
    captureSlot = noSlot;
    presentation = {};
    events.clear();
    facts = {};
    ++epoch;
}

}  // namespace vh::client
