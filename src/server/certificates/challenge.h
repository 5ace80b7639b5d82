#pragma once

#include "platform/socket.h"

#include <string_view>
#include <thread>

// The HTTP-01 challenge: we prove that a name is ours by serving a text that the authority then fetches from
// it.
namespace vh::srv::acme {

struct Proof {
    std::string token;  // The authority chose it, and it ends the path.
    std::string keyAuthorization;
};

// One caller's request and its answer, as bytes. Every request but the one for the proof is answered with
// 404.
class Exchange {
  public:
    static constexpr std::size_t largestRequest = 8192;

    // Takes more of the request. Returns false when that has grown too large to deserve an answer.
    bool hear(std::string_view bytes, const Proof& proof);
    // This is empty until the request is complete.
    const std::string& answer() const { return response; }

  private:
    std::string request, response;
};

// A web server for one proof, on a thread of its own, for as long as the object lives. Anybody can reach it,
// so it keeps at most 32 connections, 4 of them from one address, for 3 seconds each.
class Challenge {
  public:
    // Throws when the token is malformed or the port cannot be had.
    Challenge(std::uint16_t port, platform::Reach reach, Proof proof);
    ~Challenge();

  private:
    platform::Socket listener;
    std::jthread thread;
};

}  // namespace vh::srv::acme
