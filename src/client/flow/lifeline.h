#pragma once

#include "net/link/conn.h"

#include <cstdint>
#include <future>
#include <string>

namespace vh::net {
class MpClient;
}

namespace vh::client {

// Keeps the session alive, and when its line drops in a match that others go on playing, gets the seat back.
class Lifeline {
  public:
    enum class State {
        Up,
        Resuming,
        Resumed,  // Up again since this call; the session says how far the server is ahead.
        Lost,
    };
    enum class Stake { Seat, Nothing };  // Whether there is a seat in an undecided match to come back to.

    explicit Lifeline(net::MpClient& client) : session(client) {}

    State poll(Stake stake, std::uint64_t nowMs);

    bool resuming() const { return deadlineMs != 0; }
    std::uint64_t resumeDeadlineMs() const { return deadlineMs; }
    // Why it is lost, for the player.
    std::string failure() const;

    // This is a guest in somebody's game on the LAN, whose server ends when that player leaves.
    bool lanGuest = false;

  private:
    bool lanLineClosed() const;
    bool othersPlayOn() const;
    State giveUp();
    State resumeStep(std::uint64_t nowMs);

    net::MpClient& session;
    std::future<net::Conn> call;  // While an attempt is under way.
    std::uint64_t deadlineMs = 0, nextAttemptMs = 0;
    bool doubtsHost = false;  // One call that nobody answers shows that the LAN game is over.
    bool givenUp = false;
};

}  // namespace vh::client
