/*
 * Stamps the local player's commands and passes them to the outbox, either at once or through a
 * buffer that fills while a batch is open. When the outermost batch ends, the buffer is packed if
 * the receiver and the pathfinding mode call for it, then appended to the outbox. Moves also leave
 * an entry for the overlay's destination flash.
 */
#include "client/orders/order_issuer.h"

#include "client/view/control.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "client/view/requests.h"
#include "sim/world/world_state.h"

#include <algorithm>
#include <utility>

namespace vh::client {

OrderIssuer::Batch::Batch(OrderIssuer& owner) : issuer(owner) { ++issuer.openBatches; }

OrderIssuer::Batch::~Batch() {
    // Batches nest: issuePerUnit inside an outer batch counts 1, 2, 1 and sends nothing by itself.
    if (--issuer.openBatches == 0) issuer.flushClick();
}

OrderIssuer::OrderIssuer(Receiver to, Outbox& out, Messages& notices, const WorldDoor& door,
                         const Control& state)
    : placement(door, state), receiver(to), outbox(out), messages(notices), control(state) {}

void OrderIssuer::issue(const Moment& m, net::Command command) {
    using enum net::Cmd;
    if (m.viewer.watches()) return;
    command.player = static_cast<std::uint8_t>(m.viewer.localPlayer);
    if (command.type == Move || command.type == AttackMove || command.type == Patrol)
        noteSpotFlash(m, command.unit);
    // Set again by each command that gets this far, so the flush goes by the last one.
    foldsOrders = receiver == Receiver::Server && m.facts.pathfindingMode == sim::PathfindingMode::Rirozo;
    (openBatches > 0 ? clickCommands : outbox.pendingCommands).push_back(std::move(command));
}

void OrderIssuer::issuePerUnit(const Moment& m, net::Cmd kind, std::int32_t param, std::uint8_t flags) {
    const Batch batch = openBatch();
    for (const std::int32_t id : control.selection)
        if (ownLivingUnit(m, id)) issue(m, {.type = kind, .unit = id, .param = param, .flags = flags});
}

std::int32_t OrderIssuer::ackUnit(UnitIds ids) {
    if (ids.empty()) return 0;
    // The unsigned product wraps. The low byte is dropped below because the low bits of such a
    // generator repeat quickly.
    ackSeed = ackSeed * 1664525 + 1013904223;
    return ids[(ackSeed >> 8) % ids.size()];
}

void OrderIssuer::postNotice(std::string_view text) { messages.postNotice(std::string(text), 2); }

void OrderIssuer::flushClick() {
    std::vector<net::Command> commands = std::exchange(clickCommands, {});
    // An order gets its final number when it is sent.
    std::uint32_t provisionalNumber = outbox.nextOrderId;
    if (foldsOrders) commands = net::packClick(commands, shape, provisionalNumber);
    // Cleared only after packing has used it, so that the next click does not inherit this one's
    // shape.
    shape = {};
    outbox.pendingCommands.insert(outbox.pendingCommands.end(), commands.begin(), commands.end());
}

void OrderIssuer::noteSpotFlash(const Moment& m, std::int32_t unit) {
    constexpr std::size_t mostFlashes = 512;
    if (unit <= 0) return;
    const SpotFlash flash{unit, m.frame.tick, m.nowMs};
    // A unit has at most one entry. A new order overwrites it in place, which also sets
    // firstShownMs back to 0.
    if (const auto earlier = std::ranges::find(spotFlashes, unit, &SpotFlash::unit);
        earlier != spotFlashes.end()) {
        *earlier = flash;
        return;
    }
    if (spotFlashes.size() == mostFlashes) spotFlashes.erase(spotFlashes.begin());
    spotFlashes.push_back(flash);
}

}  // namespace vh::client
