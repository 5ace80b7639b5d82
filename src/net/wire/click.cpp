/*
 * Turns runs of like commands, one for each unit, into single Selection commands that name the
 * units once. packClick() takes the first command of a run as the lead and adds followers while
 * they differ from it only in unit, or also in position when the shape allows that. The order of
 * the runs is kept.
 */
#include "net/wire/click.h"

#include <algorithm>
#include <unordered_set>

namespace vh::net {

namespace {

OrderShape shapeFor(Cmd type, const ClickShape& click) {
    // Formation wins over spread for a move when both are set.
    if (click.formation && type == Cmd::Move) return OrderShape::Formation;
    const bool isMoveLike = type == Cmd::Move || type == Cmd::AttackMove || type == Cmd::Patrol;
    return click.spread && isMoveLike ? OrderShape::Spread : OrderShape::Exact;
}

bool saySame(const Command& a, const Command& b, OrderShape shape) {
    return a.type == b.type && a.player == b.player && a.param == b.param && a.flags == b.flags &&
           a.typeName == b.typeName && a.x2 == b.x2 && a.z2 == b.z2 &&
           (shape != OrderShape::Exact || (a.x == b.x && a.z == b.z));
}

}  // namespace

std::vector<Command> packClick(const std::vector<Command>& commands, const ClickShape& shape,
                               std::uint32_t& orderCounter) {
    std::vector<Command> packed;
    for (std::size_t i = 0; i < commands.size();) {
        const Command& lead = commands[i];
        // A counter of 0 or beyond the largest number turns folding off, and the commands pass
        // through as they came.
        const bool canFold = orderVerb(lead.type) && lead.unit >= 0 && !lead.order && orderCounter >= 1 &&
                             orderCounter <= maxOrderNumber;
        if (!canFold) {
            packed.push_back(lead);
            ++i;
            continue;
        }

        auto order = std::make_shared<SelectionOrder>();
        order->shape = shapeFor(lead.type, shape);
        std::unordered_set<std::int32_t> seen;
        // A unit that comes up again ends the run, so units 5, 7, 5 give two orders, {5, 7} and
        // {5}, and the second command to unit 5 is not lost.
        do {
            seen.insert(commands[i].unit);
            order->members.push_back(commands[i].unit);
            ++i;
        } while (i < commands.size() && order->members.size() < maxOrderMembers && !commands[i].order &&
                 commands[i].unit >= 0 && saySame(lead, commands[i], order->shape) &&
                 !seen.contains(commands[i].unit));
        // Members are stored as gaps to the one before, and validOrder() wants them strictly
        // ascending.
        std::ranges::sort(order->members);

        order->number = orderCounter++;
        order->templateCommand = lead;
        // A valid template has unit 0. The player goes on the outer command.
        order->templateCommand.unit = 0;
        order->templateCommand.player = 0;
        if (order->shape != OrderShape::Exact) {
            order->templateCommand.x = shape.x;
            order->templateCommand.z = shape.z;
        }
        // Measured last, as later changes to the members would leave the stored size wrong.
        order->recordBytes = static_cast<std::uint32_t>(orderRecordBytes(*order));

        Command& command = packed.emplace_back();
        command.type = Cmd::Selection;
        command.player = lead.player;
        command.order = std::move(order);
    }
    return packed;
}

}  // namespace vh::net
