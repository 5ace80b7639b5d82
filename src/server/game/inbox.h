#pragma once

#include "net/wire/command.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <vector>

namespace vh::srv {

// The count that a message of plain commands claims; empty when the message is too short for it.
std::optional<std::uint32_t> claimedCommands(ByteView payload);

// Decodes such a message. Empty when it holds anything that no player can command.
std::optional<std::vector<net::Command>> parsePlayerCommands(ByteView payload);

// Asks whether the sender may spend so many bytes or units of work now, and charges them if so.
using MaySpend = std::function<bool(std::uint64_t cost)>;

// What one player has commanded and no tick has taken yet, in the order in which it came. A selection order
// may name thousands of units, so it arrives in pieces and joins the queue once it is whole.
class Inbox {
  public:
    enum class Step : std::uint8_t { Taken, Dropped, Violation };

    bool hasRoomFor(std::size_t plainCommands) const;
    void add(const net::Command& command) { queue.push_back(command); }

    // The four messages of an order. An order over budget is still read to its end, and dropped there.
    // `floor` is the highest order number that a tick has taken from this seat, on any connection.
    Step beginOrder(ByteView payload, std::uint32_t floor, const MaySpend& bytes);
    Step addMembers(ByteView payload, const MaySpend& bytes);
    Step commitOrder(ByteView payload, std::uint8_t seat);
    Step cancelOrder(ByteView payload);
    std::uint32_t lastOrder() const { return lastBegun; }

    // Moves this player's part of a tick to `commands`. `orderBytes` is what the orders of all players
    // already take of the tick. What does not fit waits for the next one.
    void take(std::vector<net::Command>& commands, std::size_t& orderBytes, const MaySpend& work);

  private:
    struct Stage {
        net::SelectionOrder order;
        std::uint32_t declared = 0, received = 0;
        std::size_t recordBytes = 0;
        std::int32_t lastMember = -1;
        bool dropped = false;
    };

    std::deque<net::Command> queue;
    std::size_t queuedOrders = 0, queuedOrderBytes = 0;
    std::optional<Stage> stage;
    std::uint32_t lastBegun = 0;

    bool hasRoomForOrder(std::size_t recordBytes) const;
};

}  // namespace vh::srv
