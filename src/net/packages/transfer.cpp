/*
 * Moves a package over a connection in chunks of at most 64 KiB. Sender cuts them from the shared
 * bytes and keeps its place between calls of pump; Receiver accepts them strictly in order and
 * appends them until the announced size is reached. The id and serial in each chunk tie it to one
 * request.
 */
#include "net/packages/transfer.h"

#include "net/link/conn.h"
#include "platform/large_results.h"

#include <algorithm>

namespace vh::net::maps {

namespace {

constexpr std::size_t queueLimit = 128 * 1024;

}  // namespace

Bytes offer(std::uint32_t id, std::string_view name, const Package& package) {
    return written(
        Offer{id, std::string(name), package.digest, static_cast<std::uint32_t>(package.bytes.size())});
}

void Receiver::begin(std::uint32_t transferId, std::uint32_t requestSerial, std::uint32_t packageSize,
                     std::string packageDigest) {
    if (transferId == 0 || packageSize == 0 || packageSize > maxPackageBytes || !validDigest(packageDigest))
        throw std::runtime_error("invalid map offer");
    *this = {transferId, requestSerial, packageSize, std::move(packageDigest), {}};
}

Receiver::Progress Receiver::append(Reader& chunk) {
    const auto head = read<ChunkHead>(chunk);
    if (!chunk.ok) throw std::runtime_error("invalid map chunk");
    if (!isActive() || head.id != id || head.serial != serial) return Ignored;
    const ByteView content = chunk.raw(chunk.left());
    // No gap, overlap or surplus is accepted. For a size of 100000, a first chunk of 65536 bytes
    // must be followed by one at offset 65536 with at most 34464.
    if (head.offset != data.size() || content.empty() ||
        content.size() > std::min(chunkBytes, size - data.size()))
        throw std::runtime_error("invalid map chunk");
    // Memory is taken with the first matching chunk, not already in begin.
    if (data.empty()) platform::reserveLarge(data, size);
    data.insert(data.end(), content.begin(), content.end());
    return data.size() == size ? Complete : More;
}

void Sender::pump(Conn& conn, Msg type) {
    // The queue is measured before each chunk, so the last one may carry it past the limit by less
    // than a chunk.
    while (package && conn.unsent() < queueLimit && conn.error.empty()) {
        const ByteView rest = ByteView(package->bytes).subspan(offset);
        const ByteView content = rest.first(std::min(rest.size(), chunkBytes));
        Writer chunk;
        put(chunk, ChunkHead{id, serial, static_cast<std::uint32_t>(offset)});
        chunk.raw(content);
        conn.send(type, chunk.payload);
        offset += content.size();
        // The last chunk makes the sender idle, which releases the package and ends the loop.
        if (content.size() == rest.size()) *this = {};
    }
}

}  // namespace vh::net::maps
