/*
 * Moves commands from the outbox to the server within its limits, and keeps a copy of each in
 * `sent` until it is answered, dropped or lost. There are two kinds: orders, limited by number and
 * bytes in flight and answered by their number, and plain commands, limited by credit and by how
 * many are unanswered, and answered by count. Answers make room in `sent`, and the next send()
 * uses it.
 */
#include "client/flow/command_sender.h"

#include "net/session/game_traffic.h"

#include <algorithm>
#include <utility>

namespace vh::client {

namespace {

bool isOrder(const net::Command& command) { return command.type == net::Cmd::Selection && command.order; }

}  // namespace

void CommandSender::orderAnswered(std::uint32_t number) {
    std::erase_if(sent, [number](const net::Command& c) { return isOrder(c) && c.order->number == number; });
}

// Plain commands are answered in the order in which they left.
void CommandSender::commandsAnswered(std::size_t count) {
    // Takes the oldest `count` plain commands and passes over the orders between them. The first
    // test keeps a count of 0 from wrapping round, which would erase all the plain ones that
    // follow.
    std::erase_if(sent, [&count](const net::Command& c) { return !isOrder(c) && count > 0 && count-- > 0; });
}

void CommandSender::noteAnswers(const net::Bundle& bundle, int seat) {
    std::size_t plain = 0;
    for (const net::Command& command : bundle.commands) {
        if (command.player != seat) continue;
        if (isOrder(command)) orderAnswered(command.order->number);
        else ++plain;
    }
    commandsAnswered(plain);
}

void CommandSender::forgetUnanswered(std::uint32_t played) {
    sent.clear();
    credit = commandsPerTick;
    // Credit is earned from here on; the ticks before the loss count for nothing.
    creditTick = played;
    ++timesLost;
}

// Both return how many commands have left.
std::size_t CommandSender::sendRun(std::span<const net::Command> waiting, net::GameTraffic& traffic) {
    const auto unanswered = sent.size() - static_cast<std::size_t>(std::ranges::count_if(sent, isOrder));
    // With 600 waiting, a credit of 64 and 500 unanswered, 12 may go. The run also ends before the
    // first order, which must not be overtaken.
    const auto allowed = waiting.first(std::min({waiting.size(), credit, mostUnanswered - unanswered}));
    const std::span run(allowed.begin(), std::ranges::find_if(allowed, isOrder));
    if (!run.empty()) traffic.sendCommands(run);
    credit -= run.size();
    sent.insert(sent.end(), run.begin(), run.end());
    return run.size();
}

std::size_t CommandSender::sendOrder(const net::Command& carrier, Outbox& outbox, net::GameTraffic& traffic) {
    std::size_t orders = 1, bytes = net::orderRecordBytes(*carrier.order);
    for (const net::Command& earlier : sent)
        if (isOrder(earlier)) ++orders, bytes += net::orderRecordBytes(*earlier.order);
    // Checked before a number is drawn, so that an order which has to wait uses none up.
    if (orders > mostOrders || bytes > mostOrderBytes) return 0;

    // The number goes into a copy, and the copy in `sent` has to carry it, because the answer is
    // matched by it.
    const auto numbered = std::make_shared<net::SelectionOrder>(*carrier.order);
    numbered->number = outbox.nextOrderId++;
    traffic.sendOrder(*numbered);
    sent.push_back(carrier);
    sent.back().order = numbered;
    return 1;
}

void CommandSender::send(Outbox& outbox, net::GameTraffic& traffic, std::uint32_t played) {
    // With 10 left, three new ticks make 202. Idle time saves up no more than 512.
    credit =
        std::min(credit + (played - std::exchange(creditTick, played)) * commandsPerTick, mostUnanswered);
    // Drops are settled before anything is sent, since they free room; taking the list out counts
    // each of them once.
    for (const net::DroppedInput& dropped : std::exchange(traffic.droppedInputs, {})) {
        commandsAnswered(dropped.commands);
        orderAnswered(dropped.orderNumber);
        ++timesLost;
    }

    std::span<const net::Command> waiting = outbox.pendingCommands;
    while (!waiting.empty()) {
        const std::size_t left =
            isOrder(waiting[0]) ? sendOrder(waiting[0], outbox, traffic) : sendRun(waiting, traffic);
        // Whatever cannot go holds up all behind it, even what would fit, or the order would be
        // lost.
        if (left == 0) break;
        waiting = waiting.subspan(left);
    }
    // `waiting` is now the unsent tail, so all before it is erased. It points into this vector,
    // which must not change until here.
    outbox.pendingCommands.erase(outbox.pendingCommands.begin(),
                                 outbox.pendingCommands.end() - std::ssize(waiting));
}

}  // namespace vh::client
