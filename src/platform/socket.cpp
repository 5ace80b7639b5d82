/*
 * Makes streams, listeners and datagram sockets, moves bytes through them and turns host names
 * into addresses. The differences between the systems stay behind the calls in sockets::. Reads
 * and writes pass through transfer(), which repeats interrupted calls and sorts the other outcomes
 * into a Transfer. Addresses are kept as raw bytes and viewed as a sockaddr just for the system
 * call. A function that cannot make its socket returns an empty one, and the destructor closes a
 * half-prepared one. The error code must therefore be read before that destructor runs.
 */
#include "platform/socket.h"

#include "platform/poll_set.h"
#include "platform/socket_system.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <future>
#include <random>
#include <thread>

namespace vh::platform {

namespace {

using sockets::Fault;
using sockets::native;

constexpr int listenBacklog = 64;
// The length is an int on Windows, so a larger buffer is cut to this size. The Transfer then
// reports fewer bytes than were offered, and the caller goes on from there.
constexpr std::size_t largestTransfer = 1 << 30;

const sockaddr* viewed(const SocketAddress& address) {
    return reinterpret_cast<const sockaddr*>(address.storage.data());
}

SocketAddress copied(const void* address, std::size_t size) {
    SocketAddress result;
    result.size = static_cast<std::uint32_t>(std::min(size, result.storage.size()));
    std::memcpy(result.storage.data(), address, result.size);
    return result;
}

// Lends `address` to a call that fills in an address and its size.
template <class Call>
auto filling(SocketAddress& address, Call call) {
    // Goes in as the room available and comes out as the length of the address.
    socklen_t size = sizeof address.storage;
    auto result = call(reinterpret_cast<sockaddr*>(address.storage.data()), &size);
    address.size = static_cast<std::uint32_t>(size);
    return result;
}

sockets::Length lengthOf(ByteView bytes) {
    return static_cast<sockets::Length>(std::min(bytes.size(), largestTransfer));
}

template <class Call>
Transfer transfer(Call call) {
    for (;;) {
        const auto moved = call();
        if (moved >= 0) return {Transfer::Moved, static_cast<std::size_t>(moved)};
        // Read at once, since a later system call may overwrite it.
        const int fault = sockets::lastFault();
        const Fault kind = sockets::classify(fault);
        if (kind == Fault::WouldBlock) return {Transfer::WouldBlock};
        if (kind != Fault::Interrupted) return {Transfer::Failed, 0, fault};
    }
}

bool bindTo(const Socket& socket, const SocketAddress& address) {
    return ::bind(native(socket), viewed(address), static_cast<socklen_t>(address.size)) == 0;
}

void sendAtOnce(const Socket& stream) { sockets::setOption(stream, IPPROTO_TCP, TCP_NODELAY, 1); }

// The result of a connection attempt that ended in the background, 0 if it succeeded. Asking also
// clears it in the system.
int pendingFault(const Socket& socket) {
    int fault = 0;
    socklen_t size = sizeof fault;
    const int asked =
        ::getsockopt(native(socket), SOL_SOCKET, SO_ERROR, reinterpret_cast<char*>(&fault), &size);
    return asked == 0 ? fault : sockets::lastFault();
}

std::vector<SocketAddress> lookUp(const std::string& host, std::uint16_t port, int flags) {
    addrinfo wanted{};
    // Without a type, getaddrinfo() may list the same address once for each kind of socket.
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = flags;
    addrinfo* first = nullptr;
    if (::getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &first) != 0) return {};
    std::vector<SocketAddress> found;
    for (const addrinfo* entry = first; entry; entry = entry->ai_next)
        found.push_back(copied(entry->ai_addr, entry->ai_addrlen));
    ::freeaddrinfo(first);
    return found;
}

// The host bytes stay zero, which stands for all addresses of this machine.
SocketAddress anyIpv6(std::uint16_t port) {
    sockaddr_in6 address{};
    address.sin6_family = AF_INET6;
    address.sin6_port = htons(port);
    return copied(&address, sizeof address);
}

}  // namespace

SocketAddress SocketAddress::ipv4(std::array<std::uint8_t, 4> host, std::uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    std::memcpy(&address.sin_addr, host.data(), host.size());
    return copied(&address, sizeof address);
}

bool Network::holds(const std::string& host) const {
    std::array<std::uint8_t, 4> asked = {}, mine = {};
    if (::inet_pton(AF_INET, host.c_str(), asked.data()) != 1 ||
        ::inet_pton(AF_INET, own.host().c_str(), mine.data()) != 1)
        return false;
    for (std::size_t i = 0; i < mask.size(); ++i)
        if ((asked[i] ^ mine[i]) & mask[i]) return false;
    return true;
}

std::string SocketAddress::host() const {
    const int family = viewed(*this)->sa_family;
    if (family != AF_INET && family != AF_INET6) return "?";
    sockets::startUp();
    std::array<char, 128> digits = {};
    if (::getnameinfo(viewed(*this), static_cast<socklen_t>(size), digits.data(), digits.size(), nullptr, 0,
                      NI_NUMERICHOST) != 0)
        return "?";
    constexpr std::string_view mapped = "::ffff:";
    const std::string_view text = digits.data();
    const bool isMapped = text.starts_with(mapped) && text.find('.') != text.npos;
    return std::string(isMapped ? text.substr(mapped.size()) : text);
}

std::uint16_t SocketAddress::port() const {
    // Both families keep the port in the same place, high byte first.
    constexpr std::size_t at = offsetof(sockaddr_in, sin_port);
    // Port 8080 is stored as 31 and 144, and 31 * 256 + 144 = 8080.
    return static_cast<std::uint16_t>(storage[at] << 8 | storage[at + 1]);
}

Socket& Socket::operator=(Socket&& other) noexcept {
    // `old` takes over the new socket, and the swap hands it the previous one, which closes when
    // `old` goes out of scope. Assigning a socket to itself leaves it open.
    Socket old(std::move(other));
    std::swap(own, old.own);
    return *this;
}

Socket::~Socket() {
    if (*this) sockets::close(own);
}

Transfer Socket::send(ByteView bytes) const {
    const char* const data = reinterpret_cast<const char*>(bytes.data());
    return transfer([&] { return ::send(native(*this), data, lengthOf(bytes), sockets::sendFlags); });
}

Transfer Socket::receive(std::span<std::uint8_t> into) const {
    char* const data = reinterpret_cast<char*>(into.data());
    const Transfer got = transfer([&] { return ::recv(native(*this), data, lengthOf(into), 0); });
    // A stream that moves no bytes has been closed by the peer. `into` needs room for at least one
    // byte, or a read of nothing would pass for the end.
    return got.status == Transfer::Moved && got.bytes == 0 ? Transfer{Transfer::Ended} : got;
}

Transfer Socket::sendTo(ByteView datagram, const SocketAddress& to) const {
    return transfer([&] {
        return ::sendto(native(*this), reinterpret_cast<const char*>(datagram.data()), lengthOf(datagram),
                        sockets::sendFlags, viewed(to), static_cast<socklen_t>(to.size));
    });
}

Transfer Socket::receiveFrom(std::span<std::uint8_t> into, SocketAddress& from) const {
    const auto receiveOne = [&](sockaddr* sender, socklen_t* size) {
        return ::recvfrom(native(*this), reinterpret_cast<char*>(into.data()), lengthOf(into),
                          sockets::wholeDatagram, sender, size);
    };
    const Transfer got = transfer([&] { return filling(from, receiveOne); });
    // On Linux wholeDatagram makes the call return the full length even if the rest was cut off:
    // 1500 bytes for a buffer of 1200 become Failed. On Windows the call itself has already
    // failed.
    return got.bytes > into.size() ? Transfer{Transfer::Failed} : got;
}

std::uint16_t Socket::localPort() const {
    SocketAddress local;
    // Finds the port that the system chose when the socket was bound to port 0.
    filling(local, [&](sockaddr* into, socklen_t* size) { return ::getsockname(native(*this), into, size); });
    return local.port();
}

std::string sockErrStr(int fault) {
    switch (sockets::classify(fault)) {
        case Fault::NetworkReset:
            return "network reset";
        case Fault::Aborted:
            return "connection aborted";
        case Fault::Reset:
            return "connection reset by peer";
        case Fault::NoBuffers:
            return "no buffer space";
        case Fault::ShutDown:
            return "socket shut down";
        case Fault::TimedOut:
            return "connection timed out";
        case Fault::Taken:
            return "another program has the port";
        case Fault::Forbidden:
            return "this user has no right to the port";
        case Fault::WouldBlock:
        case Fault::Interrupted:
        case Fault::Exhausted:
        // Listed one by one instead of with a default, so that a compiler can warn when a new
        // Fault has no case here.
        case Fault::Other:
            break;
    }
    return sockets::nameOfOther(fault);
}

std::vector<SocketAddress> resolve(const std::string& host, std::uint16_t port, Deadline deadline) {
    // A zero byte would end the name early in c_str(), and a different host would be looked up.
    if (host.empty() || host.find('\0') != host.npos) return {};
    sockets::startUp();
    // An address given as numbers needs no name service, so it is answered here without a thread.
    if (auto literal = lookUp(host, port, AI_NUMERICHOST); !literal.empty()) return literal;

    // The name service can neither be given a limit nor be cancelled, so a late one is left behind.
    std::packaged_task task([host, port] { return lookUp(host, port, 0); });
    auto answer = task.get_future();
    // The task holds copies of host and port because the thread may outlive this call. A future
    // from a packaged_task does not wait in its destructor, as one from std::async would, so the
    // return after a missed deadline is immediate.
    std::thread(std::move(task)).detach();
    if (answer.wait_until(deadline) != std::future_status::ready) return {};
    return answer.get();
}

Socket connectTo(const SocketAddress& address, Deadline deadline) {
    Socket stream = sockets::open(viewed(address)->sa_family, SOCK_STREAM);
    if (!stream) return {};
    if (::connect(native(stream), viewed(address), static_cast<socklen_t>(address.size)) != 0) {
        // A non-blocking connect normally reports that it is under way. The stream becomes
        // writable when the attempt ends, whether well or badly, so the pending fault has to
        // decide.
        const bool underWay = sockets::classify(sockets::lastFault()) == Fault::WouldBlock;
        if (!underWay || !waitFor(stream, Interest::Write, deadline) || pendingFault(stream) != 0) return {};
    }
    sendAtOnce(stream);
    return stream;
}

Socket listenOn(std::uint16_t port, std::string& error, Reach reach) {
    Socket listener = reach == Reach::Anywhere ? sockets::open(AF_INET6, SOCK_STREAM) : Socket();
    SocketAddress address = anyIpv6(port);
    if (listener) {
        // Lets the IPv6 listener take IPv4 clients too. The option must be set before the bind.
        sockets::setOption(listener, IPPROTO_IPV6, IPV6_V6ONLY, 0);
    } else {
        // Reached for ThisMachine, and for Anywhere on a system that gives no IPv6 socket.
        listener = sockets::open(AF_INET, SOCK_STREAM);
        address = reach == Reach::Anywhere ? SocketAddress::ipv4({}, port) : SocketAddress::loopback(port);
    }
    const auto failure = [&](const char* step) {
        // Runs while `listener` is still open, so closing it cannot replace the error code.
        error = step + (": " + sockErrStr(sockets::lastFault()));
        return Socket();
    };
    if (!listener) return failure("socket failed");
    sockets::claimPort(listener);
    if (!bindTo(listener, address)) return failure("bind failed");
    if (::listen(native(listener), listenBacklog) != 0) return failure("listen failed");
    return listener;
}

std::uint16_t portForProgram() {
    // Connections get ports from 32768 on, or from 49152 on with Windows. Beginning anywhere keeps programs
    // apart that look at the same time, and going on from there those of one of them.
    constexpr std::uint32_t first = 10000, count = 32768 - first;
    static std::atomic<std::uint32_t> next = std::random_device()();
    std::string error;
    for (std::uint32_t tried = 0; tried < count; ++tried) {
        // Stays within 10000 to 32767. A counter of 50000 leaves 4464 after division by 22768,
        // which gives port 14464.
        const auto port = static_cast<std::uint16_t>(first + next++ % count);
        // The listener is a temporary that closes again right after the test, so the port is free
        // but not reserved.
        if (listenOn(port, error, Reach::ThisMachine)) return port;
    }
    return 0;
}

Accepted acceptFrom(const Socket& listener) {
    SocketAddress peer;
    Socket stream =
        filling(peer, [&](sockaddr* into, socklen_t* size) { return sockets::accept(listener, into, size); });
    if (!stream) {
        const Fault fault = sockets::classify(sockets::lastFault());
        // Other faults, such as nobody waiting or a client that has already left, leave
        // `exhausted` false: the caller can simply wait for the listener again.
        return {{}, {}, fault == Fault::Exhausted || fault == Fault::NoBuffers};
    }
    sendAtOnce(stream);
    return {std::move(stream), peer.host()};
}

Socket datagramSender() {
    Socket sender = sockets::open(AF_INET, SOCK_DGRAM);
    // Without this option the system refuses to send to a broadcast address.
    if (sender) sockets::setOption(sender, SOL_SOCKET, SO_BROADCAST, 1);
    return sender;
}

Socket datagramReceiver(const SocketAddress& address, PortUse use, std::string* error) {
    const auto failure = [&] {
        if (error) *error = sockErrStr(sockets::lastFault());
        return Socket();
    };
    Socket receiver = sockets::open(AF_INET, SOCK_DGRAM);
    if (!receiver) return failure();
    if (use == PortUse::Shared) sockets::setOption(receiver, SOL_SOCKET, SO_REUSEADDR, 1);
#ifdef SO_EXCLUSIVEADDRUSE
    // Where the option is missing, as on Linux, a plain bind is already exclusive. claimPort()
    // would set SO_REUSEADDR there and so share the port.
    if (use == PortUse::Exclusive) sockets::claimPort(receiver);
#endif
    return bindTo(receiver, address) ? std::move(receiver) : failure();
}

Socket datagramLink(const SocketAddress& address, std::string& error) {
    Socket link = sockets::open(AF_INET, SOCK_DGRAM);
    // Connecting a datagram socket sends nothing. It fixes the peer, so that send() and receive()
    // work without an address.
    if (link && ::connect(native(link), viewed(address), static_cast<socklen_t>(address.size)) == 0)
        return link;
    error = sockErrStr(sockets::lastFault());
    return {};
}

}  // namespace vh::platform
