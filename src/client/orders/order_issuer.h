#pragma once

#include "client/orders/placement.h"
#include "client/orders/unit_roles.h"
#include "net/wire/click.h"
#include "ui/gfx/events.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace vh::client {

struct Messages;
struct Outbox;

// Who acknowledges an order, and with which word of his sound class. Unit 0 is nobody.
struct Reply {
    std::int32_t unit = 0;
    std::string_view word;
};

// A unit that has just been sent somewhere. The overlay shows its destination for a moment, and removes the
// entry.
struct SpotFlash {
    std::int32_t unit = 0;
    std::uint32_t tick = 0;  // The presented tick at which the order was given.
    std::uint64_t notedMs = 0;
    std::uint64_t firstShownMs = 0;  // 0 until the spot has been drawn.
};

// How an order stands to the unit's queue, by the keys held: Ctrl puts it in front, Shift appends it, and
// with either a second such order takes the first back.
constexpr std::uint8_t keyQueue(const Held& held) {
    if (held.ctrl) return net::queueFront | net::queueRemove;
    return held.shift ? net::queueAppend | net::queueRemove : net::queueReplace;
}

// The one entry of all that the local player orders. Commands leave through the Outbox.
class OrderIssuer {
  public:
    // While a batch lives, commands are collected. They leave together when the outermost one ends, so that a
    // click for a thousand units can travel as one order.
    class [[nodiscard]] Batch {
      public:
        Batch(const Batch&) = delete;
        Batch& operator=(const Batch&) = delete;
        ~Batch();

      private:
        friend class OrderIssuer;
        explicit Batch(OrderIssuer& owner);
        OrderIssuer& issuer;
    };

    // A server knows orders for whole selections; a World that the view runs itself gets single commands.
    enum class Receiver { Server, LocalWorld };

    OrderIssuer(Receiver receiver, Outbox& outbox, Messages& messages, const WorldDoor& door,
                const Control& control);

    Batch openBatch() { return Batch(*this); }

    // Stamps the command with the local player's seat. Drops it while he only watches.
    void issue(const Moment& m, net::Command command);
    // One command for each selected unit of the local player.
    void issuePerUnit(const Moment& m, net::Cmd kind, std::int32_t param = 0, std::uint8_t flags = 0);
    // Tells the open batch which point its moves were spread around.
    net::ClickShape& clickShape() { return shape; }

    // Draws the unit that answers for a group; 0 for an empty list.
    std::int32_t ackUnit(UnitIds ids);
    void postNotice(std::string_view text);

    Placement placement;
    std::vector<SpotFlash> spotFlashes;  // The oldest first.

  private:
    void flushClick();
    void noteSpotFlash(const Moment& m, std::int32_t unit);

    Receiver receiver;
    Outbox& outbox;
    Messages& messages;
    const Control& control;

    int openBatches = 0;
    bool foldsOrders = false;
    std::vector<net::Command> clickCommands;
    net::ClickShape shape;
    std::uint32_t ackSeed = 0x9E3779B9;
};

}  // namespace vh::client
