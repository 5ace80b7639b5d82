#include "net/packages/transfer.h"

#include "net/link/conn.h"
#include "platform/large_results.h"

#include <algorithm>

namespace vh::net::maps {

namespace {

constexpr std::size_t queueLimit = 128 * 1024;

}  // namespace

Bytes offer(std::uint32_t id, std::string_view name, const Package& package) {
    Writer writer;
    writer.u32(id);
    writer.str(name);
    writer.str(package.digest);
    writer.u32(static_cast<std::uint32_t>(package.bytes.size()));
    return std::move(writer.payload);
}

Bytes request(const Request& wanted) {
    Writer writer;
    writer.u32(wanted.id);
    writer.str(wanted.digest);
    writer.u32(wanted.serial);
    return std::move(writer.payload);
}

std::optional<Offer> readOffer(ByteView payload) {
    Reader reader(payload);
    Offer read{reader.u32(), reader.str(), reader.str(), reader.u32()};
    return reader.ok && reader.left() == 0 ? std::optional(std::move(read)) : std::nullopt;
}

std::optional<Request> readRequest(ByteView payload) {
    Reader reader(payload);
    Request read{reader.u32(), reader.str(), reader.u32()};
    return reader.ok && reader.left() == 0 ? std::optional(std::move(read)) : std::nullopt;
}

void Receiver::begin(std::uint32_t transferId, std::uint32_t requestSerial, std::uint32_t packageSize,
                     std::string packageDigest) {
    if (transferId == 0 || packageSize == 0 || packageSize > maxPackageBytes || !validDigest(packageDigest))
        throw std::runtime_error("invalid map offer");
    *this = {transferId, requestSerial, packageSize, std::move(packageDigest), {}};
}

Receiver::Progress Receiver::append(Reader& chunk) {
    const std::uint32_t chunkId = chunk.u32(), chunkSerial = chunk.u32(), offset = chunk.u32();
    if (!chunk.ok) throw std::runtime_error("invalid map chunk");
    if (!isActive() || chunkId != id || chunkSerial != serial) return Ignored;
    const ByteView content = chunk.raw(chunk.left());
    if (offset != data.size() || content.empty() || content.size() > std::min(chunkBytes, size - data.size()))
        throw std::runtime_error("invalid map chunk");
    if (data.empty()) platform::reserveLarge(data, size);
    data.insert(data.end(), content.begin(), content.end());
    return data.size() == size ? Complete : More;
}

void Sender::pump(Conn& conn, Msg type) {
    while (package && conn.unsent() < queueLimit && conn.error.empty()) {
        const ByteView rest = ByteView(package->bytes).subspan(offset);
        const ByteView content = rest.first(std::min(rest.size(), chunkBytes));
        Writer chunk;
        chunk.u32(id);
        chunk.u32(serial);
        chunk.u32(static_cast<std::uint32_t>(offset));
        chunk.raw(content);
        conn.send(type, chunk.payload);
        offset += content.size();
        if (content.size() == rest.size()) *this = {};
    }
}

}  // namespace vh::net::maps
