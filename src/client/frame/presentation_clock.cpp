#include "client/frame/presentation_clock.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

void PresentationClock::observe(std::uint32_t newestTick, std::uint64_t nowNs, double ticksPerSecond) {
    frameSeconds = lastNs ? std::min(static_cast<double>(nowNs - lastNs) * 1e-9, 0.25) : 0;
    lastNs = nowNs;
    promisedRate = ticksPerSecond;
    if (arrivalRate <= 0) arrivalRate = promisedRate;
    if (primed && frameSeconds > 0)
        arrivalRate +=
            ((newestTick - newestSeen) / frameSeconds - arrivalRate) * std::min(4 * frameSeconds, 1.0);
    rate = std::clamp(arrivalRate, 0.02 * promisedRate, promisedRate);
    newestSeen = newestTick;
    moved = 0;
}

void PresentationClock::addInterval(double seconds) {
    intervals[intervalsSeen++ % intervals.size()] = static_cast<float>(seconds * rate);
}

// Far enough behind for 98 in 100 ticks to come in time.
void PresentationClock::adaptDelay() {
    const std::size_t count = std::min(intervalsSeen, intervals.size());
    if (count == 0) return;
    auto sorted = intervals;
    float* const percentile = sorted.data() + count * 98 / 100;
    std::nth_element(sorted.data(), percentile, sorted.data() + count);
    wantedLag = std::clamp(*percentile + 0.25, 1.0, 4.0);
}

void PresentationClock::advance() {
    adaptDelay();
    const double newestTick = newestSeen;
    if (!primed) {
        primed = true;
        startTick = newestSeen;
        position = newestTick;
    }
    if (!running) {
        if (newestTick < startTick + std::max(3.0, std::round(promisedRate / 16))) return;
        running = true;
        position = std::max<double>(newestTick - wantedLag, startTick);
        lag = newestTick - position;
        return;
    }
    const double haste = std::clamp(1 + (lag - wantedLag) / (0.25 * rate), 0.85, 1.25);
    double next = std::min(position + haste * rate * frameSeconds, newestTick);
    if (newestTick - next > 24) next = newestTick - wantedLag;
    moved = next - position;
    position = next;
    lag += std::min(frameSeconds / 0.1, 1.0) * (newestTick - position - lag);
}

void PresentationClock::skipTo(double laterTick) {
    if (laterTick <= position) return;
    moved += laterTick - position;
    position = laterTick;
}

}  // namespace vh::client
