#include "net/link/lan.h"

#include "net/wire/serializer.h"

#include <algorithm>

namespace vh::net {

namespace {

using platform::SocketAddress;

constexpr std::size_t mostGames = 64;
constexpr std::ptrdiff_t mostOfOneAddress = 8;
constexpr std::uint64_t silenceMs = 3500;
constexpr int datagramsPerPoll = 256;
constexpr std::size_t largestDatagram = 512;

bool isLoopback(const std::string& address) { return address.starts_with("127."); }

}  // namespace

void LanBeacon::send(const LanAnnounce& announce) {
    if (!socket) socket = platform::datagramSender();
    if (!socket) return;
    const Bytes datagram = encodeAnnounce(announce);
    // The address of all networks reaches one of them, and none where no router is.
    for (const platform::Network& network : platform::networks(port))
        socket.sendTo(datagram, network.everybody);
    socket.sendTo(datagram, SocketAddress::ipv4({255, 255, 255, 255}, port));
    socket.sendTo(datagram, SocketAddress::loopback(port));
}

bool LanListener::open(std::uint16_t port) {
    if (socket) return true;
    socket = platform::datagramReceiver(SocketAddress::ipv4({}, port), platform::PortUse::Shared);
    networks = platform::networks(port);
    return static_cast<bool>(socket);
}

void LanListener::poll(std::uint64_t nowMs) {
    expire(nowMs);
    std::array<std::uint8_t, largestDatagram> block;
    for (int i = 0; socket && i < datagramsPerPoll; ++i) {
        SocketAddress sender;
        const platform::Transfer got = socket.receiveFrom(block, sender);
        if (got.status != platform::Transfer::Moved) break;
        if (const auto announce = decodeAnnounce(ByteView(block).first(got.bytes)))
            heard(*announce, sender.host(), nowMs);
    }
}

bool LanListener::isThisMachine(const std::string& address) const {
    return isLoopback(address) || std::ranges::any_of(networks, [&](const platform::Network& network) {
               return network.own.host() == address;
           });
}

// A server that shares two networks with us is heard over both. Two that claim its number on one network are
// two, and only the player can tell which is his friend's.
bool LanListener::isHeardElsewhere(const LanAnnounce& announce, const std::string& address) const {
    const auto networkOf = [&](const std::string& host) {
        return std::ranges::find_if(networks, [&](const auto& network) { return network.holds(host); });
    };
    const auto here = networkOf(address);
    return here != networks.end() && std::ranges::any_of(games, [&](const LanGame& game) {
               const auto there = networkOf(game.address);
               return game.serverId == announce.serverId && game.port == announce.port &&
                      there != networks.end() && there != here;
           });
}

// Anybody on the network can repeat a server's number, so what decides is where the announcement comes from.
// A server on this machine is heard from each of its addresses.
bool LanListener::isFrom(const LanGame& game, const LanAnnounce& announce, const std::string& address) const {
    return game.serverId == announce.serverId && game.port == announce.port &&
           (game.address == address || isThisMachine(game.address) || isThisMachine(address));
}

void LanListener::heard(const LanAnnounce& announce, const std::string& address, std::uint64_t nowMs) {
    if (announce.protocol != protocolNumber) return;
    const auto known =
        std::ranges::find_if(games, [&](const LanGame& game) { return isFrom(game, announce, address); });
    if (known != games.end()) {
        // The network address is the one that friends can use too.
        *known = {announce, isLoopback(known->address) ? address : known->address, nowMs};
    } else if (games.size() < mostGames &&
               std::ranges::count(games, address, &LanGame::address) < mostOfOneAddress &&
               !isHeardElsewhere(announce, address)) {
        games.push_back({announce, address, nowMs});
    }
}

void LanListener::expire(std::uint64_t nowMs) {
    std::erase_if(games, [nowMs](const LanGame& game) { return nowMs - game.heardMs > silenceMs; });
}

}  // namespace vh::net
