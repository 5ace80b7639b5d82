#pragma once

#include "base/bytes.h"

#include <array>
#include <chrono>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace vh::platform {

using Deadline = std::chrono::steady_clock::time_point;

// What a PollSet can wait for: a socket, and on Linux any other descriptor.
using Waitable = std::intptr_t;
constexpr Waitable noWaitable = -1;

// An IPv4 or IPv6 address with its port, in the system's own layout.
struct SocketAddress {
    alignas(8) std::array<std::uint8_t, 128> storage = {};
    std::uint32_t size = 0;

    static SocketAddress ipv4(std::array<std::uint8_t, 4> host, std::uint16_t port);
    static SocketAddress loopback(std::uint16_t port) { return ipv4({127, 0, 0, 1}, port); }

    // The host as numbers, or "?". An IPv4 client of an IPv6 listener is named by its IPv4 address.
    std::string host() const;
    std::uint16_t port() const;
};

// The outcome of one read or write.
struct Transfer {
    enum Status : std::uint8_t { Moved, WouldBlock, Ended, Failed };

    Status status = Moved;
    std::size_t bytes = 0;
    int fault = 0;  // for sockErrStr
};

// An open socket, or none. Every socket is non-blocking and is not inherited by child processes; streams send
// small packets at once. No call raises a signal, and one that a signal interrupts is repeated.
class Socket {
  public:
    Socket() = default;
    explicit Socket(Waitable opened) : own(opened) {}
    Socket(Socket&& other) noexcept : own(std::exchange(other.own, noWaitable)) {}
    Socket& operator=(Socket&& other) noexcept;
    ~Socket();

    explicit operator bool() const { return own != noWaitable; }
    Waitable handle() const { return own; }

    Transfer send(ByteView bytes) const;
    Transfer receive(std::span<std::uint8_t> into) const;
    Transfer sendTo(ByteView datagram, const SocketAddress& to) const;
    // A datagram that does not fit is dropped and reported as Failed.
    Transfer receiveFrom(std::span<std::uint8_t> into, SocketAddress& from) const;

    // How many of the `written` bytes the peer has not acknowledged yet, or -1 when the system cannot tell.
    int kernelQueued(std::uint64_t written) const;

    std::uint16_t localPort() const;

  private:
    Waitable own = noWaitable;
};

std::string sockErrStr(int fault);

// The addresses of a host, best first. Empty when it has none or the name service misses the deadline.
std::vector<SocketAddress> resolve(const std::string& host, std::uint16_t port, Deadline deadline);

// A stream to that address, or no socket.
Socket connectTo(const SocketAddress& address, Deadline deadline);

enum class Reach : std::uint8_t { ThisMachine, Anywhere };

// A listener for IPv6 and IPv4, or no socket and the reason in `error`. Port 0 takes any free port.
Socket listenOn(std::uint16_t port, std::string& error, Reach reach);

// A port on which nobody listens, for a program that is about to start, or 0. Those that the system finds for
// port 0 also go to connections, and one of them could take the port before the program listens.
std::uint16_t portForProgram();

struct Accepted {
    Socket socket;           // none when nobody is waiting
    std::string address;     // of the peer, as SocketAddress::host gives it
    bool exhausted = false;  // The process is out of descriptors or memory: asking again at once would spin.
};
Accepted acceptFrom(const Socket& listener);

// Two streams that are joined to each other. Throws when the system has none to give.
std::pair<Socket, Socket> socketPair();

// An IPv4 network that this machine is in.
struct Network {
    SocketAddress own, everybody;
    std::array<std::uint8_t, 4> mask = {};

    bool holds(const std::string& host) const;  // Given as numbers.
};
std::vector<Network> networks(std::uint16_t port);

enum class PortUse : std::uint8_t { Exclusive, Shared };

// IPv4 datagram sockets, or none. The first one takes any port and may broadcast.
Socket datagramSender();
Socket datagramReceiver(const SocketAddress& address, PortUse use, std::string* error = nullptr);
// Returns a socket that exchanges datagrams with this address alone. Being connected, it also learns when
// nobody listens there.
Socket datagramLink(const SocketAddress& address, std::string& error);

}  // namespace vh::platform
