/*
 * Turns requests for buildings into commands issued through an `OrderIssuer`. Single placements
 * and metal boxes first settle their sites, then hand each one to `placeExactly`, which tries a
 * free site, an old extractor to replace and features to clear, in that order. A build line
 * instead issues its planned commands as they come. The reply tells the caller whether anything
 * was ordered.
 */
#include "client/orders/placing.h"

#include <algorithm>
#include <string>

namespace vh::client {
namespace {

bool goesInFront(std::uint8_t queue) { return (queue & net::queueModeMask) == net::queueFront; }

// The reclaim has to stand before the build in the queue, because the new building takes the old
// one's ground. Orders put in front stack up in reverse, so there the build is issued first.
void issueUpgradeBuild(OrderIssuer& orders, const Moment& m, net::Command build, std::int32_t oldExtractor) {
    net::Command reclaim{
        .type = net::Cmd::ReclaimUnit, .unit = build.unit, .param = oldExtractor, .flags = build.flags};
    if (goesInFront(build.flags)) {
        build.flags = reclaim.flags = net::queueFront;
        orders.issue(m, build);
        orders.issue(m, reclaim);
    } else {
        // Only the build is forced to append. The reclaim keeps the caller's mode, and the build
        // lines up behind it.
        build.flags = net::queueAppend;
        orders.issue(m, reclaim);
        orders.issue(m, build);
    }
    orders.postNotice("UPGRADING EXTRACTOR");
}

std::optional<Reply> placeExactly(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                  WorldPoint at, std::uint8_t queue, OldExtractor old) {
    const Placement& placement = orders.placement;
    const net::Command build = buildCommand(placement.placementBuilderId(), type, at, queue);
    if (build.unit == 0) return std::nullopt;
    if (placement.canPlaceLocked(m, type, at)) {
        orders.issue(m, build);
        return Reply{};
    }
    if (old == OldExtractor::Replace)
        if (const std::int32_t lesser = placement.upgradableExtractorAt(m, type, at)) {
            issueUpgradeBuild(orders, m, build, lesser);
            return Reply{};
        }
    const std::size_t features = placement.clearableAt(m, type, at);
    if (features == 0) return std::nullopt;
    orders.issue(m, build);  // The builder clears its site by itself.
    orders.postNotice("CLEARING " + std::to_string(features));
    return Reply{build.unit, "move"};
}

}  // namespace

std::optional<Reply> placeBuilding(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                   WorldPoint at, std::uint8_t queue, OldExtractor old) {
    const std::optional<WorldPoint> snapped = orders.placement.snapToMetal(m, type, at);
    return snapped ? placeExactly(orders, m, type, *snapped, queue, old) : std::nullopt;
}

std::optional<Reply> placeMetalBox(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                   WorldPoint from, WorldPoint to, std::uint8_t queue) {
    std::vector<metalspots::Spot> spots = orders.placement.metalBoxSpots(m, type, from, to);
    queue &= net::queueModeMask;  // A box never takes orders back.
    // Spots A, B, C go out as C, B, A, so that A ends up foremost.
    if (goesInFront(queue)) std::ranges::reverse(spots);
    std::optional<Reply> result;
    for (const metalspots::Spot& spot : spots) {
        const std::optional<Reply> reply =
            placeExactly(orders, m, type, {spot.x, spot.z}, queue, OldExtractor::Replace);
        if (!reply) continue;
        // A reply that names a unit displaces an earlier one, so one site to clear among free ones
        // still gets its answer.
        if (!result || reply->unit != 0) result = reply;
        // Only the first spot that yields an order uses the caller's mode. The later ones append,
        // or each could displace the one before.
        if (!goesInFront(queue)) queue = net::queueAppend;
    }
    return result;
}

std::optional<Reply> placeBuildLine(OrderIssuer& orders, const Moment& m, const sim::UnitType& type,
                                    WorldPoint from, WorldPoint to) {
    const std::vector<net::Command> commands = orders.placement.planBuildLine(type, from, to);
    for (const net::Command& command : commands) orders.issue(m, command);
    return commands.empty() ? std::nullopt : std::optional(Reply{});
}

}  // namespace vh::client
