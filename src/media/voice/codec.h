#pragma once

#include "base/bytes.h"

#include <array>
#include <memory>

struct OpusEncoder;
struct OpusDecoder;

// Speech travels as Opus packets, each of which holds one frame: 20 ms of mono sound.
namespace vh::voice {

constexpr int rate = 48000;
constexpr std::size_t frameSamples = 960;
constexpr std::size_t largestPacket = 400;

// One frame. Full scale is -1 to 1.
using Samples = std::array<float, frameSamples>;

struct FreeCodec {
    void operator()(OpusEncoder* encoder) const;
    void operator()(OpusDecoder* decoder) const;
};

class Encoder {
  public:
    Encoder();

    // Returns the packet of one frame, which is empty when encoding fails.
    Bytes encode(const Samples& samples);
    // The next packet will not depend on earlier sound.
    void reset();

  private:
    std::unique_ptr<OpusEncoder, FreeCodec> handle;
};

// A decoder carries state from packet to packet, so each talker needs one. A call that fails returns false
// and leaves silence in `out`.
class Decoder {
  public:
    Decoder();

    bool decode(ByteView packet, Samples& out);
    // Rebuilds a lost frame from the coarse copy that the following packet carries of it.
    bool decodeFec(ByteView nextPacket, Samples& out);
    // Invents a frame that continues the last ones.
    bool conceal(Samples& out) { return run({}, Source::OwnFrame, out); }
    void reset();

  private:
    enum class Source { OwnFrame, FrameBefore };
    bool run(ByteView packet, Source source, Samples& out);

    std::unique_ptr<OpusDecoder, FreeCodec> handle;
};

}  // namespace vh::voice
