#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <thread>
#include <vector>

namespace vh::video {

// Somebody else's pixels of four bytes each, top row first.
template <class Byte>
struct RgbaRows {
    Byte* pixels = nullptr;
    int width = 0, height = 0;
    std::ptrdiff_t stride = std::ptrdiff_t{4} * width;  // Bytes from one row to the next.

    Byte* at(int x, int y) const { return pixels + y * stride + 4 * x; }
    RgbaRows part(int x, int y, int w, int h) const { return {at(x, y), w, h, stride}; }
};
using RgbaSource = RgbaRows<const std::uint8_t>;
using RgbaTarget = RgbaRows<std::uint8_t>;

// Scales pictures in fixed point: by the average of the area when shrinking, linearly when enlarging. It
// allocates only when the sizes change. Large pictures are cut into bands for several threads, which changes
// no byte of the result.
class RgbaScaler {
  public:
    // The number of threads besides the caller's that suits this machine.
    static int usualHelpers();

    explicit RgbaScaler(int helperCount = usualHelpers());

    // Returns when all of `to` is written. One thread at a time may call it.
    void scale(const RgbaSource& from, const RgbaTarget& to);

  private:
    // The filter along one axis. Every position has the same even number of weights, the spare ones being 0,
    // because the processor multiplies and adds them in pairs.
    struct Axis {
        int source = 0, target = 0;
        int taps = 0;
        std::vector<int> first;             // For each position, the source pixel of its first weight.
        std::vector<std::int16_t> weights;  // Those of one position add up to 16384.

        void build(int sourceLength, int targetLength);
        const std::int16_t* weightsAt(int position) const { return &weights[std::size_t(position) * taps]; }
    };
    // What one band works in.
    struct Scratch {
        std::vector<std::int16_t> row;  // One row after the vertical filter, in 64ths.
        std::vector<const std::uint8_t*> sourceRows;
    };

    void band(int index, int bands);
    void helper(std::stop_token stop, int index);

    Axis across, down;
    RgbaSource source;
    RgbaTarget target;
    std::vector<Scratch> scratch;

    std::mutex mutex;
    std::condition_variable_any workGiven, workDone;
    std::uint64_t generation = 0;  // Counts the pictures that were given to the helpers.
    int working = 0;
    std::vector<std::jthread> helpers;  // Last, so that they end first.
};

}  // namespace vh::video
