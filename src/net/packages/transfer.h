#pragma once

#include "net/link/messages.h"
#include "net/packages/package.h"
#include "net/wire/serializer.h"

#include <optional>

namespace vh::net {
class Conn;
}

// How a package of either kind travels in either direction: its holder offers it, whoever lacks it sends a
// request, and the holder answers with chunks for as long as the connection keeps up.
namespace vh::net::maps {

constexpr std::size_t chunkBytes = 65536;

struct Offer {
    std::uint32_t id = 0;  // of the room
    std::string name;      // the map as the room calls it, or "mods"
    std::string digest;
    std::uint32_t size = 0;
};

struct Request {
    std::uint32_t id = 0;
    std::string digest;
    std::uint32_t serial = 0;  // Chunks repeat it, so that those of an abandoned request can be told apart.
};

Bytes offer(std::uint32_t id, std::string_view name, const Package& package);
Bytes request(const Request& wanted);
// Nothing unless the payload is exactly one such record.
std::optional<Offer> readOffer(ByteView payload);
std::optional<Request> readRequest(ByteView payload);

// Puts a package together from its chunks. Only a decoder checks the digest.
struct Receiver {
    enum Progress : std::uint8_t { Ignored, More, Complete };

    std::uint32_t id = 0;
    std::uint32_t serial = 0;
    std::uint32_t size = 0;  // 0 while it is idle
    std::string digest;
    Bytes data;

    bool isActive() const { return size != 0; }

    // Forgets any transfer under way. Throws "invalid map offer".
    void begin(std::uint32_t transferId, std::uint32_t requestSerial, std::uint32_t packageSize,
               std::string packageDigest);
    // Ignores a chunk of another transfer or request. Throws "invalid map chunk" for one that does not fit.
    Progress append(Reader& chunk);
};

struct Sender {
    std::uint32_t id = 0;
    std::uint32_t serial = 0;
    std::uint64_t offset = 0;
    PackagePtr package;  // none while it is idle

    // Queues chunks until 128 KiB wait on the connection, so that other frames never stand far behind.
    void pump(Conn& conn, Msg type);
};

}  // namespace vh::net::maps
