#include "client/flow/command_sender.h"

#include "net/session/game_traffic.h"

#include <algorithm>
#include <utility>

namespace vh::client {

namespace {

bool isOrder(const net::Command& command) { return command.type == net::Cmd::Selection && command.order; }

}  // namespace

void CommandSender::orderAnswered(std::uint32_t number) {
    std::erase_if(ordersInFlight, [number](const OrderInFlight& order) { return order.number == number; });
}

void CommandSender::noteAnswers(const net::Bundle& bundle, int seat) {
    for (const net::Command& command : bundle.commands) {
        if (command.player != seat) continue;
        if (isOrder(command)) {
            orderAnswered(command.order->number);
        } else if (unanswered > 0) {
            --unanswered;
        }
    }
}

// Both return how many commands have left.
std::size_t CommandSender::sendRun(std::span<const net::Command> waiting, net::GameTraffic& traffic) {
    const auto allowed = waiting.first(std::min({waiting.size(), credit, mostUnanswered - unanswered}));
    const std::span run(allowed.begin(), std::ranges::find_if(allowed, isOrder));
    if (!run.empty()) traffic.sendCommands(run);
    credit -= run.size();
    unanswered += run.size();
    return run.size();
}

std::size_t CommandSender::sendOrder(const net::SelectionOrder& order, Outbox& outbox,
                                     net::GameTraffic& traffic) {
    const std::size_t size = net::orderRecordBytes(order);
    std::size_t bytes = size;
    for (const OrderInFlight& earlier : ordersInFlight) bytes += earlier.bytes;
    if (ordersInFlight.size() >= mostOrders || bytes > mostOrderBytes) return 0;

    net::SelectionOrder numbered = order;
    numbered.number = outbox.nextOrderId++;
    traffic.sendOrder(numbered);
    ordersInFlight.push_back({numbered.number, size});
    return 1;
}

void CommandSender::send(Outbox& outbox, net::GameTraffic& traffic, std::uint32_t played) {
    credit =
        std::min(credit + (played - std::exchange(creditTick, played)) * commandsPerTick, mostUnanswered);
    for (const net::DroppedInput& dropped : std::exchange(traffic.droppedInputs, {})) {
        unanswered -= std::min<std::size_t>(dropped.commands, unanswered);
        orderAnswered(dropped.orderNumber);
    }

    std::span<const net::Command> waiting = outbox.pendingCommands;
    while (!waiting.empty()) {
        const std::size_t sent =
            isOrder(waiting[0]) ? sendOrder(*waiting[0].order, outbox, traffic) : sendRun(waiting, traffic);
        if (sent == 0) break;
        waiting = waiting.subspan(sent);
    }
    outbox.pendingCommands.erase(outbox.pendingCommands.begin(),
                                 outbox.pendingCommands.end() - std::ssize(waiting));
}

}  // namespace vh::client
