#pragma once

#include "media/voice/codec.h"
#include "media/voice/records.h"

#include <cstdint>
#include <map>
#include <string>

namespace vh::voice {

// The jitter buffer and the decoder of one sender. Playing starts when enough packets wait, and the more
// unevenly they arrive, the more that is.
class Talker {
  public:
    std::string name;
    std::uint8_t slot = noSlot;
    std::uint64_t lastHeardMs = 0;

    void take(Incoming packet, std::uint64_t nowMs);
    // Produces the next frame, decoded, rebuilt or invented. Returns false when the talker is silent.
    bool nextFrame(Samples& out, Stats& stats);

    bool playing() const { return started; }
    // The number of packets that playing waits for: 2 to 8.
    int depth() const { return targetDepth; }

  private:
    // Sequence numbers go on counting here where those of the wire wrap.
    using Seq = std::int64_t;

    Seq unwrap(std::uint16_t seq) const;
    void forgetSpurt();
    void noteArrival(std::uint64_t nowMs);
    void noteGoodFrame();
    void noteUnderrun();
    void fitDepth();
    bool readyToPlay();
    void catchUp();
    bool bridgeGap(Samples& out, Stats& stats);

    std::map<Seq, Bytes> packets;
    Decoder decoder;
    Seq next = 0, highest = 0;
    Seq floor = INT64_MIN;  // what lies below belongs to an earlier spurt
    Seq endSeq = 0;
    bool seen = false, started = false, ended = false;
    int misses = 0;  // frames in a row for which nothing was buffered
    int targetDepth = 2;
    int underruns = 0, goodRun = 0;
    std::uint64_t lastArrivalMs = 0;
    double jitterMs = 0;
};

}  // namespace vh::voice
