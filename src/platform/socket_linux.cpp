/*
 * Supplies the Linux side of the sockets:: calls and those parts of the socket interface that need
 * Linux itself: the unacknowledged bytes, the list of networks and the joined pair. Faults are
 * errno values, which classify() reduces to the kinds that the shared code decides by.
 */
#include "platform/socket_system.h"

#include <cerrno>
#include <cstring>
#include <ifaddrs.h>
#include <linux/sockios.h>
#include <memory>
#include <net/if.h>
#include <stdexcept>
#include <sys/ioctl.h>
#include <unistd.h>

namespace vh::platform {

namespace {

// Given in the call that creates the socket. Set afterwards, a child started by another thread in
// between could inherit it.
constexpr int everySocket = SOCK_NONBLOCK | SOCK_CLOEXEC;

}  // namespace

namespace sockets {

void startUp() {}

// A failed call returns -1, which equals noWaitable, so the Socket is empty. The same holds for
// accept() below.
Socket open(int family, int type) { return Socket(::socket(family, type | everySocket, 0)); }

Socket accept(const Socket& listener, sockaddr* peer, socklen_t* size) {
    return Socket(::accept4(native(listener), peer, size, everySocket));
}

void close(Waitable socket) { ::close(static_cast<int>(socket)); }

// Old connections that linger after a restart no longer block the bind. Linux still refuses a
// second listener on the port.
void claimPort(const Socket& listener) { setOption(listener, SOL_SOCKET, SO_REUSEADDR, 1); }

int lastFault() { return errno; }

Fault classify(int fault) {
    switch (fault) {
        case EAGAIN:
        // What a non-blocking connect reports while it is under way.
        case EINPROGRESS:
            return Fault::WouldBlock;
        case EINTR:
            return Fault::Interrupted;
        case EMFILE:
        case ENFILE:
        case ENOMEM:
            return Fault::Exhausted;
        case ENETRESET:
            return Fault::NetworkReset;
        case ECONNABORTED:
            return Fault::Aborted;
        case ECONNRESET:
            return Fault::Reset;
        case ENOBUFS:
            return Fault::NoBuffers;
        case EPIPE:
        case ESHUTDOWN:
            return Fault::ShutDown;
        case ETIMEDOUT:
            return Fault::TimedOut;
        case EADDRINUSE:
            return Fault::Taken;
        case EACCES:
            return Fault::Forbidden;
        default:
            return Fault::Other;
    }
}

std::string nameOfOther(int fault) { return "socket error " + std::to_string(fault); }

int poll(pollfd* entries, std::size_t count, std::chrono::nanoseconds timeout) {
    // Splits the time for timespec: 1.5 s becomes 1 s and 500000000 ns. The timeout must not be
    // negative, since ppoll() rejects that.
    const auto seconds = std::chrono::floor<std::chrono::seconds>(timeout);
    const timespec limit{seconds.count(), (timeout - seconds).count()};
    return ::ppoll(entries, count, &limit, nullptr);
}

}  // namespace sockets

// The system counts the unacknowledged bytes itself, so the number written is not needed.
int Socket::kernelQueued(std::uint64_t) const {
    int queued = 0;
    return ::ioctl(sockets::native(*this), SIOCOUTQ, &queued) == 0 ? queued : -1;
}

std::vector<Network> networks(std::uint16_t port) {
    ifaddrs* list = nullptr;
    if (::getifaddrs(&list) != 0) return {};
    // Frees the list on each way out, also when push_back throws.
    const std::unique_ptr<ifaddrs, decltype(&::freeifaddrs)> owned(list, &::freeifaddrs);
    const auto bytesOf = [](const sockaddr* from) {
        std::array<std::uint8_t, 4> host = {};
        if (from)
            std::memcpy(host.data(), &reinterpret_cast<const sockaddr_in*>(from)->sin_addr, host.size());
        return host;
    };
    std::vector<Network> found;
    // An entry may come without an address, hence the null check. Loopback has no broadcast flag
    // and is left out.
    for (const ifaddrs* card = list; card; card = card->ifa_next)
        if (card->ifa_addr && card->ifa_addr->sa_family == AF_INET && card->ifa_flags & IFF_UP &&
            card->ifa_flags & IFF_BROADCAST && card->ifa_broadaddr)
            found.push_back({SocketAddress::ipv4(bytesOf(card->ifa_addr), port),
                             SocketAddress::ipv4(bytesOf(card->ifa_broadaddr), port),
                             bytesOf(card->ifa_netmask)});
    return found;
}

// Unix sockets need no port and no listener.
std::pair<Socket, Socket> socketPair() {
    int ends[2];
    if (::socketpair(AF_UNIX, SOCK_STREAM | everySocket, 0, ends) != 0)
        throw std::runtime_error("socket failed");
    return {Socket(ends[0]), Socket(ends[1])};
}

}  // namespace vh::platform
