#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <optional>
#include <string>

namespace vh::net {

// What a server on the local network says about its room, once a second, in one datagram.
struct LanAnnounce {
    std::uint32_t protocol = 0;  // listeners pass over those of other versions
    std::uint64_t serverId = 0;  // random, one for each running server
    std::uint16_t port = 0;
    std::string name;
    std::string host;
    std::string map;
    std::uint8_t players = 0;
    std::uint8_t capacity = 0;
    bool hasPassword = false;
    bool started = false;
    bool allowSpectators = true;
    bool operator==(const LanAnnounce&) const = default;
};

Bytes encodeAnnounce(const LanAnnounce& announce);  // long names are cut
std::optional<LanAnnounce> decodeAnnounce(ByteView datagram);

}  // namespace vh::net
