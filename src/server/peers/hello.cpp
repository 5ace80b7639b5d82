#include "server/peers/hello.h"

#include "base/ascii.h"
#include "base/report.h"

#include <cinttypes>

namespace vh::srv {

namespace {

std::string cleanName(std::string name) {
    constexpr std::size_t longest = 32;
    std::erase_if(name, [](char c) { return !isPrintable(c); });
    name.erase(0, name.find_first_not_of(' '));
    name = name.substr(0, longest);
    name.erase(name.find_last_not_of(' ') + 1);
    return name;
}

void refuseData(Peer& peer, std::uint64_t ours, std::uint64_t theirs) {
    rejectAndClose(peer,
                   formatted("retail game data mismatch (server %016" PRIx64 ", you %016" PRIx64
                             ") -- your base game files differ",
                             ours, theirs),
                   "datahash");
    logBy(peer,
          formatted("client %u rejected: data hash %016" PRIx64 " != %016" PRIx64, peer.id, theirs, ours));
}

}  // namespace

void handshake(Peer& peer, const net::Frame& frame, const Options& options, std::uint64_t dataHash) {
    if (frame.type != net::Msg::Hello) return rejectAndClose(peer, "expected Hello", "no hello");
    const auto hello = net::readWhole<net::Hello>(frame.payload);
    if (!hello) return rejectAndClose(peer, "malformed hello", "bad hello");
    if (hello->protocol != net::protocolNumber)
        return rejectAndClose(
            peer,
            formatted("protocol version mismatch (server %u, client %u) -- update your build",
                      net::protocolNumber, hello->protocol),
            "version");
    if (hello->dataHash != dataHash) return refuseData(peer, dataHash, hello->dataHash);

    if (options.requireAuth) {
        peer.state = PeerState::SigningIn;
        return peer.send(net::Msg::SignInRequired);
    }
    peer.name = peer.ownName = cleanName(hello->name);
    if (peer.name.empty() || isReservedName(peer.name)) peer.name = "player" + std::to_string(peer.id);
    welcome(peer, options);
}

void welcome(Peer& peer, const Options& options) {
    peer.state = PeerState::Lobby;
    peer.send(net::Msg::Welcome, written(net::Welcome{peer.id, peer.name, options.lan}));
    logBy(peer, formatted("client %u '%s' joined lobby", peer.id, peer.name.c_str()));
}

}  // namespace vh::srv
