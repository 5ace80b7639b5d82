/*
 * Holds the waiting reports sorted by priority, the highest first. Each turn removes the front
 * one, and it gets a voice only if a second's worth of ticks has passed since the last voiced
 * turn. Cool-downs are kept apart from the queue, and the caller checks and starts them.
 */
#include "client/sound/speech.h"

#include "client/frame/world_point.h"

#include <algorithm>

namespace vh::client {

std::optional<SpeechQueue::Turn> SpeechQueue::request(SpeechEntry entry) {
    constexpr std::size_t mostWaiting = 8;
    if (std::ranges::count(entries, entry.kind, &SpeechEntry::kind) != 0) return std::nullopt;
    std::optional<Turn> pushedOut;
    // The last one gives way even if the newcomer ranks lower.
    if (entries.size() == mostWaiting) {
        pushedOut = Turn{std::move(entries.back())};
        entries.pop_back();
    }
    // Equals keep their order of arrival: a new 4 joins 9, 4, 3 behind the old 4.
    const auto lesser = std::ranges::find_if(
        entries, [&](const SpeechEntry& waiting) { return waiting.row().priority < entry.row().priority; });
    entries.insert(lesser, std::move(entry));
    return pushedOut;
}

std::optional<SpeechQueue::Turn> SpeechQueue::takeTurn(std::uint32_t tick) {
    if (entries.empty()) return std::nullopt;
    Turn turn{std::move(entries.front()), tick >= lastVoiced + ticksPerSecond};
    entries.erase(entries.begin());
    if (turn.voiced) lastVoiced = tick;
    return turn;
}

bool SpeechQueue::mayRequest(std::uint32_t kind, std::uint32_t tick) const {
    // The range check comes first, as it protects the lookup.
    return kind < coolUntil.size() && tick >= coolUntil[kind];
}

void SpeechQueue::startCooldown(std::uint32_t kind, std::uint32_t tick) {
    coolUntil[kind] = tick + unitSpeechRows[kind].cooldown * ticksPerSecond;
}

}  // namespace vh::client
