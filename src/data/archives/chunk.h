#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <span>

namespace vh::hpi {

// Archives hold compressed contents as a row of chunks, each decoded by itself.
struct ChunkHeader {
    static constexpr std::size_t length = 19;

    std::uint8_t method = 0;
    bool scrambled = false;
    std::uint32_t packedSize = 0;  // of the payload behind the header
    std::uint32_t unpackedSize = 0;
};

// Throws unless a chunk begins here whose payload has `room` and that can honestly unpack to `limit` bytes at
// most: what a chunk claims is believed only as far as its method could deliver it.
ChunkHeader readChunkHeader(std::span<const std::uint8_t, ChunkHeader::length> bytes, std::uint64_t offset,
                            std::uint64_t room, std::uint64_t limit);

// Appends the contents to `out`. The payload is unscrambled in place.
void unpackChunk(const ChunkHeader& header, std::span<std::uint8_t> payload, Bytes& out);

}  // namespace vh::hpi
