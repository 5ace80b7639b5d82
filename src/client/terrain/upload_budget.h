#pragma once

#include "client/terrain/compositor.h"

#include <algorithm>
#include <cstdint>

namespace vh::terrain {

// How much one frame may upload, so that new terrain never makes a frame late. It learns what a byte costs on
// this machine. The first upload of a frame is always allowed, so that there is always progress.
class UploadBudget {
  public:
    enum class Need : std::uint8_t { Urgent, Relaxed };

    // An unlimited frame lets all sections through. Chunks keep their limits.
    void beginFrame(bool withoutLimit) { frame = {.unlimited = withoutLimit}; }

    bool allowsSection(std::uint64_t bytes) const {
        return frame.unlimited ||
               (frame.sectionBytes + bytes <= maxSectionBytes && fits(bytes, sectionCost, urgentNs));
    }
    bool allowsChunk(std::uint64_t bytes, Need need) const {
        if (frame.chunkBytes != 0 && frame.chunkBytes + bytes > maxChunkBytes) return false;
        return fits(bytes, chunkCost, need == Need::Urgent ? urgentNs : relaxedNs);
    }

    void spendOnSection(std::uint64_t bytes, std::uint64_t tookNs) {
        frame.sectionBytes += bytes;
        spend(bytes, tookNs, sectionCost);
    }
    void spendOnChunk(std::uint64_t bytes, std::uint64_t tookNs) {
        frame.chunkBytes += bytes;
        spend(bytes, tookNs, chunkCost);
    }

  private:
    static constexpr std::uint64_t maxBytes = 32 * mib;
    // Whatever the clock says: a driver may take the textures at once and do the work later in the frame.
    static constexpr std::uint64_t maxSectionBytes = 4 * mib;  // a thousand textures
    static constexpr std::uint64_t maxChunkBytes = 8 * mib;
    static constexpr std::uint64_t smallestSample = 4096;
    static constexpr double urgentNs = 6e6;
    static constexpr double relaxedNs = 2e6;

    bool fits(std::uint64_t bytes, double cost, double limitNs) const {
        return frame.bytes == 0 ||
               (frame.bytes + bytes <= maxBytes && frame.estimatedNs + cost * double(bytes) <= limitNs);
    }
    void spend(std::uint64_t bytes, std::uint64_t tookNs, double& cost) {
        frame.bytes += bytes;
        frame.estimatedNs += cost * double(bytes);
        if (bytes >= smallestSample)
            cost += (std::clamp(double(tookNs) / double(bytes), 0.005, 50.0) - cost) / 8;
    }

    struct Spent {
        bool unlimited = false;
        std::uint64_t bytes = 0;
        std::uint64_t sectionBytes = 0;
        std::uint64_t chunkBytes = 0;
        double estimatedNs = 0;
    } frame;
    double chunkCost = 0.15;  // nanoseconds for a byte
    double sectionCost = 0.15;
};

}  // namespace vh::terrain
