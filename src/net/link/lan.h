#pragma once

#include "net/wire/lan_announce.h"
#include "platform/socket.h"

namespace vh::net {

constexpr std::uint16_t lanPort = 7678;

// Tells the local network, and this machine, about a server's room. An announcement that is lost is not
// missed: the next follows in a second.
class LanBeacon {
  public:
    explicit LanBeacon(std::uint16_t listenersPort = lanPort) : port(listenersPort) {}

    void send(const LanAnnounce& announce);

  private:
    std::uint16_t port;
    platform::Socket socket;
};

struct LanGame : LanAnnounce {
    std::string address;
    std::uint64_t heardMs = 0;
};

// Collects the servers that announce themselves, and forgets those that have been silent for 3.5 seconds.
// Times are milliseconds of any clock that never goes back.
class LanListener {
  public:
    // In the order in which they were first heard: at most 64, and 8 of one address.
    std::vector<LanGame> games;
    std::vector<platform::Network> networks;  // that this machine is in

    // False when the port cannot be had. Several listeners on one machine share it.
    bool open(std::uint16_t port = lanPort);
    void poll(std::uint64_t nowMs);

    void heard(const LanAnnounce& announce, const std::string& address, std::uint64_t nowMs);
    void expire(std::uint64_t nowMs);

  private:
    bool isThisMachine(const std::string& address) const;
    bool isHeardElsewhere(const LanAnnounce& announce, const std::string& address) const;
    bool isFrom(const LanGame& game, const LanAnnounce& announce, const std::string& address) const;

    platform::Socket socket;
};

}  // namespace vh::net
