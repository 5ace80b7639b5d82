/*
 * Pushes packets from the input into a voice receiver and aborts if a mixed sample lies outside -1
 * to 1. For each packet the clock moves first, then old state expires, then the packet goes in and
 * up to three frames are mixed.
 */
#include "media/voice/receiver.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

// The input is a row of packets, each behind a head: sender, flags, sequence (2), length, and time to pass.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::voice;
    constexpr std::size_t headSize = 6;
    Stats stats;
    Receiver receiver(stats);
    std::uint64_t nowMs = 1;
    for (vh::ByteView rest(data, size); rest.size() >= headSize;) {
        const vh::ByteView head = rest.first(headSize);
        // A length byte of 100 asks for 200 bytes; the last body is cut to what is left.
        const vh::ByteView body =
            rest.subspan(headSize, std::min<std::size_t>(2 * head[4], rest.size() - headSize));
        rest = rest.subspan(headSize + body.size());
        // The square reaches from 0 to 65025 ms with one byte.
        nowMs += head[5] * head[5];
        receiver.expire(nowMs);
        receiver.push({.from = head[0],
                       .slot = head[0],
                       .seq = static_cast<std::uint16_t>(head[2] << 8 | head[3]),
                       .flags = head[1],
                       .data = {body.begin(), body.end()}},
                      nowMs);
        Samples mix;
        for (int frames = head[5] % 4; frames > 0 && receiver.mixFrame(mix, 100); --frames)
            if (!std::ranges::all_of(mix, [](float sample) { return std::abs(sample) <= 1; })) std::abort();
    }
    return 0;
}
