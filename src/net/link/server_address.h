#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vh::net {

constexpr std::uint16_t gamePort = 7677;

// Where a server is, as a player types it: "example.org", "tcp://10.0.0.2:7000", "[::1]:8000".
struct ServerAddress {
    std::string name;  // Of the host, without scheme and brackets.
    std::uint16_t port = gamePort;
    bool tls = true;
    bool schemeImplied = true;  // The player has asked for neither TLS nor plain TCP.

    // As a connection takes it: with "tls://" in front for TLS.
    std::string host() const { return tls ? "tls://" + name : name; }
    bool operator==(const ServerAddress&) const = default;
};

std::optional<ServerAddress> parseServerAddress(std::string_view text);

}  // namespace vh::net
