/*
 * Checks what a player sends and queues it until a tick takes it. Plain commands are parsed as a
 * whole message and then added; a selection order is built up in a single stage by beginOrder and
 * addMembers, and enters the same queue in commitOrder. The counts of queued orders and of their
 * bytes must change together with the queue, as the tests for room rely on them. take moves
 * commands out from the front and stops at the first that does not fit, so that their sequence is
 * kept.
 */
#include "server/game/inbox.h"

#include "net/wire/bundle.h"
#include "net/wire/command_rows.h"
#include "net/wire/game_messages.h"
#include "net/wire/power_code.h"
#include "server/peers/peer.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

namespace {

using net::Cmd;

constexpr std::size_t mostQueuedCommands = 512, mostCommandsPerTick = 64;
constexpr std::size_t mostQueuedOrders = 64, mostQueuedOrderBytes = 4 * net::maxOrderBytes;

// NaN fails both comparisons and is refused too.
bool isOnAnyMap(float coordinate) { return coordinate >= -32768.0F && coordinate < 32768.0F; }

bool isPowerCode(const net::Command& command) {
    return net::changesMatch(static_cast<net::PowerCode>(command.param)) && command.flags <= 3;
}

bool playerMaySend(const net::Command& command) {
    const net::Sent sent = net::rowOf(command.type).sent;
    return net::isSound(command) && (sent == net::Sent::Alone || sent == net::Sent::Either) &&
           std::ranges::all_of(std::array{command.x, command.z, command.x2, command.z2}, isOnAnyMap) &&
           (command.type != Cmd::ApplyPowerCode || isPowerCode(command));
}

// A selection order inside a message would be decoded whole before anybody has charged for it.
bool beginsWithSelection(const net::Reader& reader) {
    return reader.left() > 0 && static_cast<Cmd>(reader.unread()[0]) == Cmd::Selection;
}

}  // namespace

std::optional<std::uint32_t> claimedCommands(ByteView payload) {
    net::Reader reader(payload);
    const std::uint32_t count = reader.u32();
    // This bound comes before parsePlayerCommands sizes its vector by the count, so a short
    // message cannot make it allocate for billions of commands.
    if (!reader.ok || count > payload.size() / net::smallestCommandBytes) return {};
    return count;
}

std::optional<std::vector<net::Command>> parsePlayerCommands(ByteView payload) {
    if (!claimedCommands(payload)) return {};
    net::Reader reader(payload);
    std::vector<net::Command> commands(reader.u32());
    for (net::Command& command : commands) {
        if (beginsWithSelection(reader)) return {};
        command = reader.cmd();
        command.player = 0;  // Whose it is, is not the sender's to say.
        if (!reader.ok || !playerMaySend(command)) return {};
    }
    if (!isReadWhole(reader)) return {};
    return commands;
}

// Orders share the queue but have limits of their own: with 100 entries, 10 of them orders, 422
// more plain commands fit.
bool Inbox::hasRoomFor(std::size_t plainCommands) const {
    return queue.size() - queuedOrders + plainCommands <= mostQueuedCommands;
}

bool Inbox::hasRoomForOrder(std::size_t recordBytes) const {
    return queuedOrders < mostQueuedOrders && queuedOrderBytes + recordBytes <= mostQueuedOrderBytes;
}

Inbox::Step Inbox::beginOrder(ByteView payload, std::uint32_t floor, const MaySpend& bytes) {
    net::Reader reader(payload);
    Stage begun;
    net::SelectionOrder& order = begun.order;
    order.number = reader.u32();
    if (stage || beginsWithSelection(reader)) return Step::Violation;
    const auto head = net::read<net::OrderHead>(reader);
    order.templateCommand = head.templateCommand;
    order.shape = head.shape;
    begun.declared = head.members;
    // Numbers must rise: after lastBegun 5 and floor 8, the lowest that is accepted is 9. A
    // dropped order uses up its number as well.
    if (!isReadWhole(reader) || order.number <= std::max(lastBegun, floor) ||
        order.number > net::maxOrderNumber || begun.declared == 0 || begun.declared > net::maxOrderMembers ||
        !net::validOrderTemplate(order.templateCommand, order.shape))
        return Step::Violation;

    lastBegun = order.number;
    begun.recordBytes = net::emptyOrderBytes;
    // bytes charges when it agrees, so it is asked last and only for an order that is still
    // wanted.
    begun.dropped = queuedOrders >= mostQueuedOrders || !bytes(payload.size());
    stage = std::move(begun);
    return Step::Taken;
}

Inbox::Step Inbox::addMembers(ByteView payload, const MaySpend& bytes) {
    net::Reader reader(payload);
    const std::uint32_t number = reader.u32();
    const std::uint32_t count = reader.u32();
    const std::size_t idBytes = reader.left();
    // received never exceeds declared, which keeps the subtraction from wrapping: with 1000
    // declared and 900 received, 100 more are the most.
    if (!reader.ok || !stage || number != stage->order.number || count == 0 ||
        count > net::membersPerMessage || count > stage->declared - stage->received)
        return Step::Violation;
    std::vector<std::int32_t> ids;
    if (!net::getMembers(reader, count, stage->lastMember, ids) || !isReadWhole(reader))
        return Step::Violation;

    stage->received += count;
    stage->recordBytes += idBytes;
    stage->dropped = stage->dropped || !hasRoomForOrder(stage->recordBytes) || !bytes(payload.size());
    std::vector<std::int32_t>& members = stage->order.members;
    // A new vector gives the memory back, which clear() would not have to.
    if (stage->dropped) members = std::vector<std::int32_t>();
    else members.insert(members.end(), ids.begin(), ids.end());
    return Step::Taken;
}

Inbox::Step Inbox::commitOrder(ByteView payload, std::uint8_t seat) {
    net::Reader reader(payload);
    const std::uint32_t number = reader.u32();
    const auto [count, digest] = net::read<net::OrderEnd>(reader);
    if (!isReadWhole(reader) || !stage || number != stage->order.number || count != stage->declared ||
        count != stage->received)
        return Step::Violation;

    // From here the stage is free for another order, whatever becomes of this one.
    Stage whole = *std::exchange(stage, std::nullopt);
    // Tested before the digest, which could not match members that have been thrown away.
    if (whole.dropped) return Step::Dropped;
    if (digest != net::orderDigest(whole.order.members) || !net::validOrder(whole.order))
        return Step::Violation;
    // The stage kept a running sum; the queue counts with the size of the finished order, and take
    // subtracts the same number.
    whole.order.recordBytes = static_cast<std::uint32_t>(net::orderRecordBytes(whole.order));
    if (!hasRoomForOrder(whole.order.recordBytes)) return Step::Dropped;

    ++queuedOrders;
    queuedOrderBytes += whole.order.recordBytes;
    net::Command& command = queue.emplace_back();
    command.type = Cmd::Selection;
    command.player = seat;
    command.order = std::make_shared<const net::SelectionOrder>(std::move(whole.order));
    return Step::Taken;
}

Inbox::Step Inbox::cancelOrder(ByteView payload) {
    net::Reader reader(payload);
    const std::uint32_t number = reader.u32();
    if (!isReadWhole(reader) || !stage || number != stage->order.number) return Step::Violation;
    stage.reset();
    return Step::Taken;
}

void Inbox::take(std::vector<net::Command>& commands, std::size_t& orderBytes, const MaySpend& work) {
    for (std::size_t plain = 0; !queue.empty(); queue.pop_front()) {
        if (const net::SelectionOrder* const order = queue.front().order.get()) {
            // The size is tested first, so that an order that must wait for a later tick is not
            // charged for work.
            if (orderBytes + order->recordBytes > net::maxOrderBytes || !work(order->members.size())) return;
            orderBytes += order->recordBytes;
            queuedOrderBytes -= order->recordBytes;
            --queuedOrders;
        } else if (++plain > mostCommandsPerTick) {
            // The 65th plain command of a tick stays at the front, and all behind it waits too,
            // orders included.
            return;
        }
        commands.push_back(std::move(queue.front()));
    }
}

}  // namespace vh::srv
