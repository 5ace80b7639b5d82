#pragma once

#include "client/view/requests.h"
#include "net/wire/bundle.h"

#include <cstdint>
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
    void forgetUnanswered(std::uint32_t played) {
        *this = {};
        creditTick = played;
    }

  private:
    static constexpr std::size_t commandsPerTick = 64, mostUnanswered = 512;
    static constexpr std::size_t mostOrders = 64, mostOrderBytes = 393216;

    struct OrderInFlight {
        std::uint32_t number = 0;
        std::size_t bytes = 0;
    };

    std::size_t sendRun(std::span<const net::Command> waiting, net::GameTraffic& traffic);
    std::size_t sendOrder(const net::SelectionOrder& order, Outbox& outbox, net::GameTraffic& traffic);
    void orderAnswered(std::uint32_t number);

    std::size_t credit = commandsPerTick, unanswered = 0;
    std::uint32_t creditTick = 0;
    std::vector<OrderInFlight> ordersInFlight;
};

}  // namespace vh::client
