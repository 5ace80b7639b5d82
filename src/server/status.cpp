#include "server/status.h"

#include "base/report.h"
#include "platform/poll_set.h"
#include "server/rooms/room.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr std::string_view tag = "vhserver-status-v1\n";
constexpr std::uint64_t questionsPerSecond = 32;

// Empty when there is no answer within a second.
std::optional<StatusCounts> askOnce(const platform::Socket& socket) {
    const auto requireSound = [](const platform::Transfer& step) {
        if (step.status == platform::Transfer::Failed)
            throw std::runtime_error(platform::sockErrStr(step.fault) +
                                     "; is a vhserver running on this port?");
    };
    requireSound(socket.send(viewOf(tag)));
    if (!platform::waitFor(socket, platform::Interest::Read, std::chrono::steady_clock::now() + 1s))
        return {};
    std::array<std::uint8_t, 64> datagram = {};
    const platform::Transfer received = socket.receive(datagram);
    requireSound(received);
    if (received.status == platform::Transfer::WouldBlock) return {};

    net::Reader reader(ByteView(datagram).first(received.bytes));
    const bool tagged = std::ranges::equal(reader.raw(tag.size()), viewOf(tag));
    const StatusCounts counts{reader.u32(), reader.u32(), reader.u32()};
    if (!tagged || !isReadWhole(reader)) throw std::runtime_error("invalid status response");
    return counts;
}

}  // namespace

std::string StatusCounts::json() const {
    return formatted("{\n  \"running_games\": %u,\n  \"lobby_games\": %u,\n  \"connected_clients\": %u\n}\n",
                     runningGames, lobbyGames, connectedClients);
}

StatusCounts countStatus(const Rooms& rooms, const Peers& peers) {
    StatusCounts counts;
    for (const auto& [id, room] : rooms.all) {
        counts.runningGames += room.isRunning();
        counts.lobbyGames += !room.hasStarted();
    }
    for (const auto& [id, peer] : peers.all)
        counts.connectedClients +=
            peer.state >= PeerState::Lobby && !peer.hasFailed() && !peer.conn.peerClosed;
    return counts;
}

void StatusListener::open(std::uint16_t port) {
    std::string error;
    socket = platform::datagramReceiver(platform::SocketAddress::loopback(port), platform::PortUse::Exclusive,
                                        &error);
    if (!socket)
        throw std::runtime_error(formatted("cannot bind local status UDP port %u: %s", port, error.c_str()));
}

platform::Waitable StatusListener::handle(Time now) const {
    return questions.hasRoom(now, questionsPerSecond, 1) ? socket.handle() : platform::noWaitable;
}

void StatusListener::respond(const StatusCounts& counts, Time now) {
    constexpr int mostPerTurn = 8;
    net::Writer reply;
    reply.raw(viewOf(tag));
    for (const std::uint32_t count : {counts.runningGames, counts.lobbyGames, counts.connectedClients})
        reply.u32(count);

    for (int i = 0; i < mostPerTurn && handle(now) != platform::noWaitable; ++i) {
        std::array<std::uint8_t, tag.size()> question = {};
        platform::SocketAddress asker;
        const platform::Transfer received = socket.receiveFrom(question, asker);
        if (received.status == platform::Transfer::WouldBlock) return;
        questions.charge(now, 1);
        if (received.bytes == tag.size() && std::ranges::equal(question, viewOf(tag)) &&
            isLoopback(asker.host()))
            socket.sendTo(reply.payload, asker);
    }
}

StatusCounts queryStatus(std::uint16_t port) try {
    constexpr int attempts = 3;
    std::string error;
    const platform::Socket socket = platform::datagramLink(platform::SocketAddress::loopback(port), error);
    if (!socket) throw std::runtime_error(error);
    for (int attempt = 0; attempt < attempts; ++attempt)
        if (const std::optional<StatusCounts> counts = askOnce(socket)) return *counts;
    throw std::runtime_error("timed out; check that an updated vhserver is running on this port");
} catch (const std::runtime_error& fault) {
    throw std::runtime_error(formatted("status query to 127.0.0.1:%u: %s", port, fault.what()));
}

}  // namespace vh::srv
