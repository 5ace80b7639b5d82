#include "tests/soak/relay.h"

#include <algorithm>

namespace vh::soak {

using platform::Transfer;

Relay::Relay(std::uint16_t serverPort) : target(serverPort) {
    std::string error;
    listener = platform::listenOn(0, error, platform::Reach::ThisMachine);
    if (!listener) throw std::runtime_error(error);
}

// False when the connection is over.
bool Relay::carry(const platform::Socket& from, const platform::Socket& to, Bytes& held) {
    for (std::array<std::uint8_t, 1 << 16> part; cutAfter != 0U || !held.empty();) {
        if (held.empty()) {
            const Transfer read =
                from.receive(std::span(part).first(std::min(part.size(), cutAfter.value_or(SIZE_MAX))));
            if (read.status != Transfer::Moved) return read.status == Transfer::WouldBlock;
            held.assign(part.begin(), part.begin() + read.bytes);
            if (cutAfter) *cutAfter -= read.bytes;
        }
        const Transfer sent = to.send(held);
        if (sent.status != Transfer::Moved) return sent.status == Transfer::WouldBlock;
        held.erase(held.begin(), held.begin() + sent.bytes);
    }
    cutAfter.reset();
    return false;
}

void Relay::pump() {
    if (stalled) return;
    if (platform::Accepted caller = platform::acceptFrom(listener); caller.socket) {
        client = std::move(caller.socket);
        server = platform::connectTo(platform::SocketAddress::loopback(target),
                                     std::chrono::steady_clock::now() + std::chrono::seconds(1));
        up.clear();
        down.clear();
    }
    if (client && server && carry(client, server, up) && carry(server, client, down)) return;
    client = {};
    server = {};
}

}  // namespace vh::soak
