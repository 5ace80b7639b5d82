#pragma once

#include "net/link/messages.h"
#include "net/packages/package.h"
#include "net/wire/message.h"

#include <optional>

namespace vh::net {
class Conn;
}

// How a package of either kind travels in either direction: its holder offers it, whoever lacks it sends a
// request, and the holder answers with chunks for as long as the connection keeps up.
namespace vh::net::maps {

constexpr std::size_t chunkBytes = 65536;
constexpr std::string_view modsName = "mods";

// MapOffer and ModOffer
struct Offer {
    std::uint32_t id = 0;  // of the room
    std::string name;      // the map as the room calls it, or `modsName`
    std::string digest;
    std::uint32_t size = 0;

    static void fields(auto& m, auto& visit) { visit(m.id, m.name, m.digest, m.size); }
};

// MapRequest and ModRequest
struct Request {
    std::uint32_t id = 0;
    std::string digest;
    std::uint32_t serial = 0;  // Chunks repeat it, so that those of an abandoned request can be told apart.

    static void fields(auto& m, auto& visit) { visit(m.id, m.digest, m.serial); }
};

// MapChunk and ModChunk. The rest of the payload is a part of the package.
struct ChunkHead {
    std::uint32_t id = 0, serial = 0, offset = 0;

    static void fields(auto& m, auto& visit) { visit(m.id, m.serial, m.offset); }
};

// MapAccepted and ModsAccepted: the sender holds the package.
struct Confirmation {
    std::uint32_t id = 0;
    std::string digest;

    static void fields(auto& m, auto& visit) { visit(m.id, m.digest); }
};

// MapRefused and ModRefused
struct Refusal {
    std::uint32_t id = 0;
    std::string reason;

    static void fields(auto& m, auto& visit) { visit(m.id, m.reason); }
};

Bytes offer(std::uint32_t id, std::string_view name, const Package& package);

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
