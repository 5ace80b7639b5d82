#include "net/link/server_address.h"

#include "base/strings.h"

#include <charconv>

namespace vh::net {

namespace {

constexpr auto none = std::string_view::npos;

std::optional<std::uint16_t> portOf(std::string_view afterHost) {
    if (afterHost.empty()) return gamePort;
    std::uint16_t port = 0;
    const char* const end = afterHost.data() + afterHost.size();
    const auto [stop, fault] = std::from_chars(afterHost.data() + 1, end, port);
    if (afterHost[0] != ':' || fault != std::errc() || stop != end || port == 0) return std::nullopt;
    return port;
}

}  // namespace

std::optional<ServerAddress> parseServerAddress(std::string_view text) {
    text = withoutBlanks(text);
    ServerAddress address;
    if (text.starts_with("tls://") || text.starts_with("tcp://")) {
        address.tls = text.starts_with("tls");
        address.schemeImplied = false;
        text.remove_prefix(6);
    }
    if (text.find_first_of(" \t\r\n/") != none) return std::nullopt;

    // Several colons without brackets are an IPv6 address without a port.
    std::string_view host = text, rest;
    if (const std::size_t bracket = text.find(']'); text.starts_with('[') && bracket != none) {
        host = text.substr(1, bracket - 1), rest = text.substr(bracket + 1);
    } else if (const std::size_t colon = text.find(':'); colon != none && colon == text.rfind(':')) {
        host = text.substr(0, colon), rest = text.substr(colon);
    }
    const std::optional<std::uint16_t> port = portOf(rest);
    if (host.empty() || host.find_first_of("[]") != none || !port) return std::nullopt;
    address.name = host;
    address.port = *port;
    return address;
}

}  // namespace vh::net
