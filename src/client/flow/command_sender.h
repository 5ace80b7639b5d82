#pragma once

#include "client/view/requests.h"
#include "net/wire/bundle.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::net {
class GameTraffic;
}

namespace vh::client {

// Sends the player's commands no faster than the server takes them, and strictly in their order. What the
// server would drop waits in the outbox instead, so that a click for thousands of units loses none of them.
class CommandSender {
  public:
    // Counts what the server has dropped as answered, and sends what fits now. `played` is the number of
    // ticks taken so far: each earns more commands.
    void send(Outbox& outbox, net::GameTraffic& traffic, std::uint32_t played);

    // Own commands in a bundle are answered.
    void noteAnswers(const net::Bundle& bundle, int seat);

    // What was on its way when the line dropped is lost, and nothing will answer it.
    void forgetUnanswered(std::uint32_t played);

    // What has been sent and not answered, the oldest first.
    std::span<const net::Command> unanswered() const { return sent; }
    // One up whenever some of that has been lost.
    std::uint32_t losses() const { return timesLost; }

  private:
    static constexpr std::size_t commandsPerTick = 64, mostUnanswered = 512;
    static constexpr std::size_t mostOrders = 64, mostOrderBytes = 393216;

    std::size_t sendRun(std::span<const net::Command> waiting, net::GameTraffic& traffic);
    std::size_t sendOrder(const net::Command& carrier, Outbox& outbox, net::GameTraffic& traffic);
    void orderAnswered(std::uint32_t number);
    void commandsAnswered(std::size_t count);

    std::size_t credit = commandsPerTick;
    std::uint32_t creditTick = 0, timesLost = 0;
    std::vector<net::Command> sent;  // A few hundred at most.
};

}  // namespace vh::client
