/*
 * Supplies the Windows side of the sockets:: calls and those parts of the socket interface that
 * need Winsock itself. Sockets come into being through open() and accept(), which both pass the
 * new handle to prepared() to make it non-blocking and private to this process. open() also starts
 * the library first. Where Windows lacks a call, the result is worked out instead: unacknowledged
 * bytes from TCP statistics, and a joined pair from a loopback connection.
 */
#include "platform/poll_set.h"
#include "platform/socket_system.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <stdexcept>

namespace vh::platform {

namespace {

// Version 0 of the TCP statistics, which older development kits do not declare.
constexpr DWORD tcpStatisticsRequest = _WSAIORW(IOC_VENDOR, 39);
constexpr std::size_t tcpStatisticsSize = 88;
// Offsets into the record. The sent bytes take eight bytes, the other two counters four each.
constexpr std::size_t bytesInFlightAt = 28, bytesOutAt = 48, bytesResentAt = 68;

Socket prepared(SOCKET opened) {
    if (opened == INVALID_SOCKET) return {};
    // Takes ownership first, so that the handle is closed if the next steps fail.
    Socket socket(static_cast<Waitable>(opened));
    SetHandleInformation(reinterpret_cast<HANDLE>(opened), HANDLE_FLAG_INHERIT, 0);
    u_long on = 1;
    return ioctlsocket(opened, FIONBIO, &on) == 0 ? std::move(socket) : Socket();
}

}  // namespace

namespace sockets {

void startUp() {
    // Several threads may open their first socket together. The others wait here until the library
    // has started.
    static std::once_flag once;
    std::call_once(once, [] {
        WSADATA library;
        WSAStartup(MAKEWORD(2, 2), &library);
    });
}

Socket open(int family, int type) {
    startUp();
    return prepared(::socket(family, type, 0));
}

Socket accept(const Socket& listener, sockaddr* peer, socklen_t* size) {
    return prepared(::accept(native(listener), peer, size));
}

void close(Waitable socket) { ::closesocket(static_cast<SOCKET>(socket)); }

// SO_REUSEADDR, which Linux uses here, would on Windows let another program bind the same port.
void claimPort(const Socket& listener) { setOption(listener, SOL_SOCKET, SO_EXCLUSIVEADDRUSE, 1); }

int lastFault() { return WSAGetLastError(); }

Fault classify(int fault) {
    switch (fault) {
        // Also what a non-blocking connect reports on Windows while it is under way.
        case WSAEWOULDBLOCK:
        case WSAEINPROGRESS:
            return Fault::WouldBlock;
        case WSAEINTR:
            return Fault::Interrupted;
        case WSAEMFILE:
            return Fault::Exhausted;
        case WSAENETRESET:
            return Fault::NetworkReset;
        case WSAECONNABORTED:
            return Fault::Aborted;
        case WSAECONNRESET:
            return Fault::Reset;
        case WSAENOBUFS:
            return Fault::NoBuffers;
        case WSAESHUTDOWN:
            return Fault::ShutDown;
        case WSAETIMEDOUT:
            return Fault::TimedOut;
        case WSAEADDRINUSE:
        case WSAEACCES:  // Another program holds the port for itself alone.
            return Fault::Taken;
        default:
            return Fault::Other;
    }
}

std::string nameOfOther(int fault) { return "winsock error " + std::to_string(fault); }

int poll(pollfd* entries, std::size_t count, std::chrono::nanoseconds timeout) {
    // Rounded up, because 0.2 ms cut to 0 would make a caller that waits for a deadline spin until
    // it comes. The cap keeps a very long wait from overflowing the int.
    const auto whole = std::chrono::ceil<std::chrono::milliseconds>(timeout).count();
    return ::WSAPoll(entries, static_cast<ULONG>(count),
                     static_cast<INT>(std::min<long long>(whole, INT_MAX)));
}

}  // namespace sockets

// Works out what the peer has acknowledged and subtracts it from `written`. The sent bytes include
// repeated ones, so those go off along with the bytes in flight. With 900 sent, 200 in flight and
// 50 repeated, 650 are acknowledged, and of 1000 written 350 are still queued. A system that
// refuses the request or fills too little of the record gives -1.
int Socket::kernelQueued(std::uint64_t written) const {
    DWORD version = 0, got = 0;
    alignas(8) std::array<std::uint8_t, tcpStatisticsSize> record = {};
    if (WSAIoctl(sockets::native(*this), tcpStatisticsRequest, &version, sizeof version, record.data(),
                 tcpStatisticsSize, &got, nullptr, nullptr) != 0 ||
        got < tcpStatisticsSize)
        return -1;
    const std::uint64_t out = u32At(record, bytesOutAt) | std::uint64_t{u32At(record, bytesOutAt + 4)} << 32;
    const std::uint64_t acknowledged = out - u32At(record, bytesInFlightAt) - u32At(record, bytesResentAt);
    // The comparison keeps the unsigned subtraction from wrapping, and the cap keeps the result
    // within an int.
    return written > acknowledged ? static_cast<int>(std::min<std::uint64_t>(written - acknowledged, 1 << 30))
                                  : 0;
}

std::vector<Network> networks(std::uint16_t port) {
    // The list can only be asked for through a socket, whichever it is. This one closes on return.
    const Socket any = sockets::open(AF_INET, SOCK_DGRAM);
    std::array<INTERFACE_INFO, 64> cards = {};
    DWORD got = 0;
    if (!any || WSAIoctl(sockets::native(any), SIO_GET_INTERFACE_LIST, nullptr, 0, cards.data(), sizeof cards,
                         &got, nullptr, nullptr) != 0)
        return {};
    std::vector<Network> found;
    // `got` is in bytes, so the division gives the number of records filled.
    for (const INTERFACE_INFO& card : std::span(cards).first(got / sizeof(INTERFACE_INFO))) {
        if (!(card.iiFlags & IFF_UP) || !(card.iiFlags & IFF_BROADCAST)) continue;
        // The broadcast address in the record is that of all networks.
        const u_long own = card.iiAddress.AddressIn.sin_addr.s_addr;
        const u_long mask = card.iiNetmask.AddressIn.sin_addr.s_addr;
        const auto bytesOf = [](u_long host) { return std::bit_cast<std::array<std::uint8_t, 4>>(host); };
        found.push_back({SocketAddress::ipv4(bytesOf(own), port),
                         SocketAddress::ipv4(bytesOf(own | ~mask), port), bytesOf(mask)});
    }
    return found;
}

// Joins two streams by connecting to a listener of its own on a free loopback port. The connection
// completes in the listener's queue, so one thread can connect first and accept afterwards.
std::pair<Socket, Socket> socketPair() {
    const Deadline deadline = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    std::string error;
    const Socket listener = listenOn(0, error, Reach::ThisMachine);
    Socket first = listener ? connectTo(SocketAddress::loopback(listener.localPort()), deadline) : Socket();
    // The listener does not block, so accepting before it is readable could find nobody.
    Socket second =
        first && waitFor(listener, Interest::Read, deadline) ? acceptFrom(listener).socket : Socket();
    if (!second) throw std::runtime_error("socket failed");
    return {std::move(first), std::move(second)};
}

}  // namespace vh::platform
