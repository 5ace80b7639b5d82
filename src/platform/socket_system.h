#pragma once

// What differs between the socket interfaces of the two systems. Only src/platform includes this.

#include "platform/socket.h"

#ifdef _WIN32
#ifndef NOMINMAX
#define NOMINMAX
#endif
#include <winsock2.h>
#include <ws2tcpip.h>
#else
#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#endif

namespace vh::platform::sockets {

#ifdef _WIN32
using Native = SOCKET;
using Length = int;
constexpr int sendFlags = 0;
constexpr int wholeDatagram = 0;  // One that does not fit is an error by itself.
#else
using Native = int;
using Length = std::size_t;
constexpr int sendFlags = MSG_NOSIGNAL;
constexpr int wholeDatagram = MSG_TRUNC;
#endif

enum class Fault : std::uint8_t {
    WouldBlock,
    Interrupted,
    Exhausted,
    NetworkReset,
    Aborted,
    Reset,
    NoBuffers,
    ShutDown,
    TimedOut,
    Taken,      // of a port
    Forbidden,  // the same
    Other,
};

inline Native native(const Socket& socket) { return static_cast<Native>(socket.handle()); }

// Starts the socket library, once for the process.
void startUp();
Socket open(int family, int type);
Socket accept(const Socket& listener, sockaddr* peer, socklen_t* size);
void close(Waitable socket);

// Keeps other programs off the listener's port, yet lets this one take it again right after a restart.
void claimPort(const Socket& listener);

int lastFault();
Fault classify(int fault);
std::string nameOfOther(int fault);

// Like poll(), with a timeout as fine as the system allows.
int poll(pollfd* entries, std::size_t count, std::chrono::nanoseconds timeout);

inline void setOption(const Socket& socket, int level, int option, int value) {
    ::setsockopt(native(socket), level, option, reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace vh::platform::sockets
