/*
 * Turns the packets of one sender, which may come late, twice or out of order, into an even run of
 * frames. `take` files each packet under its unwrapped number, and `nextFrame` plays them from
 * `next` upwards once enough of them wait. A packet missing at its turn is rebuilt from the one
 * after it or concealed. When nothing is left to play for too long, playing stops and must fill a
 * deeper buffer before it resumes.
 */
#include "media/voice/talker.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::voice {
namespace {

constexpr double frameMs = 20, jitterMemory = 0.95;
constexpr std::size_t mostPackets = 60;
constexpr int leastDepth = 2, mostDepth = 8;
constexpr int mostLag = 14;        // frames behind the newest packet before playing jumps ahead
constexpr int mostConcealed = 10;  // frames invented for a sender who has just stopped
constexpr int mostUnderruns = 6, framesToForgive = 500;

}  // namespace

void Talker::take(Incoming packet, std::uint64_t nowMs) {
    if (!packet.name.empty()) name = std::move(packet.name);
    slot = packet.slot;
    lastHeardMs = nowMs;
    const Seq seq = unwrap(packet.seq);
    if (packet.flags & talkStart) {
        decoder.reset();
        forgetSpurt();
        highest = floor = seq;
    }
    // Before playing starts, a late packet can still be sorted in; afterwards one below `next` has
    // missed its turn.
    if (seq < floor || (started && seq < next)) return;
    highest = std::max(highest, seq);
    seen = true;
    noteArrival(nowMs);
    if (packet.flags & talkEnd) {
        ended = true;
        endSeq = seq;
        if (packet.data.empty()) return;
    }
    packets[seq] = std::move(packet.data);
    if (packets.size() > mostPackets) packets.erase(packets.begin());
}

bool Talker::nextFrame(Samples& out, Stats& stats) {
    if (!readyToPlay()) return false;
    catchUp();
    if (const auto due = packets.extract(next)) {
        ++next;
        noteGoodFrame();
        ++stats.packetsDecoded;
        return decoder.decode(due.mapped(), out);
    }
    if (ended && (endSeq < next || packets.empty())) {
        forgetSpurt();
        return false;
    }
    return bridgeGap(out, stats);
}

Talker::Seq Talker::unwrap(std::uint16_t seq) const {
    // The signed 16-bit distance picks the nearest number: with `highest` at 65534, a wire number
    // of 1 is 3 ahead and becomes 65537.
    return seen ? highest + static_cast<std::int16_t>(seq - highest) : seq;
}

void Talker::forgetSpurt() {
    packets.clear();
    started = ended = false;
    misses = 0;
}

void Talker::noteArrival(std::uint64_t nowMs) {
    const std::uint64_t beforeMs = std::exchange(lastArrivalMs, nowMs);
    if (beforeMs == 0) return;
    jitterMs = jitterMemory * jitterMs + (1 - jitterMemory) * std::abs(double(nowMs - beforeMs) - frameMs);
    fitDepth();
}

void Talker::noteGoodFrame() {
    misses = 0;
    if (underruns == 0 || ++goodRun < framesToForgive) return;
    --underruns;
    goodRun = 0;
    fitDepth();
}

void Talker::noteUnderrun() {
    underruns = std::min(underruns + 1, mostUnderruns);
    targetDepth = std::min(targetDepth + 1, mostDepth);
    started = false;
    misses = goodRun = 0;
}

void Talker::fitDepth() {
    // A jitter of 30 ms and one underrun give 2 + 1 + 2 = 5 packets.
    const double wanted = leastDepth + underruns + std::round(jitterMs / frameMs);
    targetDepth = static_cast<int>(std::min<double>(wanted, mostDepth));
}

bool Talker::readyToPlay() {
    if (started) return true;
    if (packets.empty()) {
        forgetSpurt();
        return false;
    }
    // A short spurt may end before it has filled the buffer.
    if (std::ssize(packets) < targetDepth && !ended) return false;
    next = packets.begin()->first;
    return started = true;
}

void Talker::catchUp() {
    if (highest - next <= mostLag) return;
    // With `highest` 120, `next` 100 and a depth of 3, playing resumes at 118 and keeps three
    // numbers.
    next = highest - targetDepth + 1;
    packets.erase(packets.begin(), packets.lower_bound(next));
}

bool Talker::bridgeGap(Samples& out, Stats& stats) {
    if (!packets.empty()) {
        misses = 0;
        // `next` moves on even if the following packet is missing too. That packet stays in the
        // map, to be decoded normally at its own turn.
        if (const auto following = packets.find(++next); following != packets.end()) {
            ++stats.framesRebuilt;
            return decoder.decodeFec(following->second, out);
        }
    } else if (++misses > mostConcealed) {
        noteUnderrun();
        return false;
    }
    ++stats.framesConcealed;
    return decoder.conceal(out);
}

}  // namespace vh::voice
