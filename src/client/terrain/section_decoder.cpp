/*
 * Has the compositor build sections on a thread of its own, so that they are in its cache when the
 * view looks for them. `mutex` guards both queues and both flags, and one condition variable wakes
 * the worker for new tiles and `quiesce` when the tile in hand is done.
 */
#include "client/terrain/section_decoder.h"

namespace vh::terrain {

SectionDecoder::~SectionDecoder() {
    {
        const std::lock_guard lock(mutex);
        stop = true;
    }
    changed.notify_all();
    thread.join();
}

void SectionDecoder::prefetch(std::span<const std::uint16_t> tiles) {
    const std::lock_guard lock(mutex);
    ahead.insert(ahead.end(), tiles.begin(), tiles.end());
    changed.notify_all();
}

void SectionDecoder::want(std::span<const std::uint16_t> tiles) {
    const std::lock_guard lock(mutex);
    wanted.assign(tiles.begin(), tiles.end());
    changed.notify_all();
}

void SectionDecoder::quiesce() {
    std::unique_lock lock(mutex);
    wanted.clear();
    ahead.clear();
    changed.wait(lock, [this] { return !busy; });
}

void SectionDecoder::work() {
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return stop || hasWork(); });
        if (stop) return;
        const bool urgent = !wanted.empty();
        // Wanted tiles are taken from the back, so the last in the list comes first; prefetched
        // ones keep their order.
        const std::uint16_t tile = urgent ? wanted.back() : ahead.front();
        urgent ? wanted.pop_back() : ahead.pop_front();
        busy = true;
        // Composing runs unlocked so that callers can queue meanwhile; `busy` tells `quiesce` that
        // a tile is still in hand.
        lock.unlock();

        try {
            if (compositor.hasGraphics(tile) && (urgent || compositor.admitsPrefetch(0)))
                compositor.sectionImage(tile);
        } catch (const std::exception&) {
            // Out of memory. The view asks again as long as it misses the section.
        }

        lock.lock();
        busy = false;
        changed.notify_all();
    }
}

}  // namespace vh::terrain
