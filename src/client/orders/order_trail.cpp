/*
 * Hashes the shown orders of a unit, so that a change can be noticed, and expands them into a
 * trail. The expansion carries a running position from order to order. For an area it builds a k-d
 * tree of the targets not yet used, takes the nearest again and again, and returns to the area
 * after each. The set of used ids is shared by all orders of one call, so their sequence decides
 * which area gets a target that lies in two.
 */
#include "client/orders/order_trail.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <tuple>
#include <unordered_set>

namespace vh::client {
namespace {

// A builder searches its area at points one cell apart, counted from the area's first corner.
constexpr std::int64_t latticeStep = 1 << 20;

struct Point {
    std::int64_t x = 0, z = 0;
    bool operator==(const Point&) const = default;
};

// Both ends belong to it.
struct Span {
    std::int64_t first = 0, last = 0;

    std::int64_t clamp(std::int64_t value) const { return std::max(first, std::min(value, last)); }
    Span operator|(const Span& other) const {
        return {std::min(first, other.first), std::max(last, other.last)};
    }
    // The lattice points on either side of the value.
    Span around(std::int64_t value) const {
        // Counts whole steps from `first`. With a step of 16 units and a span of 10 to 42, the
        // value 30 gives 26 and 42, while 50 is clamped and gives 42 twice.
        const std::int64_t before = first + (clamp(value) - first) / latticeStep * latticeStep;
        return {before, std::min(before + latticeStep, last)};
    }
};

struct Box {
    Span x, z;
    Point clamp(Point p) const { return {x.clamp(p.x), z.clamp(p.z)}; }
};

std::int64_t distanceSq(Point a, Point b) {
    // Points are 64 bits wide, so they are brought into the 32-bit range before they become Fixed.
    const auto fixed = [](std::int64_t raw) { return sim::Fixed::fromRaw(sim::saturate32(raw)); };
    return sim::distanceSq(fixed(a.x), fixed(a.z), fixed(b.x), fixed(b.z));
}

// The lattice points of the area that lie on some cells, along one axis.
std::optional<Span> latticeOn(const Span& area, std::int64_t firstCell, std::int64_t cells) {
    // Works with offsets from the area's first corner, rounding the start up and the end down.
    // With a step of 16 units and an area from 10 to 50, cell 1 covers 16 to 32, offsets 6 to just
    // under 22, and holds the single point 26. Cell 3 gives offsets 38 to 40, which hold no
    // multiple of 16, so there is no span.
    const std::int64_t from = std::max(firstCell * latticeStep, area.first) - area.first;
    const std::int64_t to = std::min((firstCell + cells) * latticeStep - 1, area.last) - area.first;
    const std::int64_t first = (from + latticeStep - 1) / latticeStep * latticeStep;
    if (to < first) return std::nullopt;
    return Span{area.first + first, area.first + to / latticeStep * latticeStep};
}

// A k-d tree over the targets of one area. The node of a range of the array is its middle element.
class AreaTargets {
  public:
    // The nodes point into `targets`, which must outlive the tree. `used` is read only here, so
    // ids added later do not remove nodes.
    AreaTargets(const Box& area, std::span<const OrderTrailTarget> targets,
                const std::unordered_set<std::int32_t>& used) {
        for (const OrderTrailTarget& target : targets) {
            const auto x = latticeOn(area.x, target.cells.x, target.cells.width);
            const auto z = latticeOn(area.z, target.cells.z, target.cells.height);
            if (x && z && target.id != 0 && !used.contains(target.id))
                nodes.push_back({{*x, *z}, {}, &target});
        }
        build(nodes, &Box::x);
    }

    // Null when all have been taken.
    const OrderTrailTarget* takeNearest(Point from) {
        Best best;
        search(nodes, from, best);
        if (!best.node) return nullptr;
        best.node->visited = true;
        // Goes down from the root to the taken node and lowers the count of each subtree on the
        // way, so that search can skip exhausted ones. All nodes lie in one array and a subtree is
        // a range of it, so comparing addresses tells which side to follow.
        for (Tree tree = nodes;; tree = best.node < &rootOf(tree) ? leftOf(tree) : rightOf(tree)) {
            --rootOf(tree).unvisited;
            if (best.node == &rootOf(tree)) return best.node->target;
        }
    }

  private:
    struct Node {
        // `own` spans the lattice points on this target, `subtree` everything in the node's range.
        Box own, subtree;
        const OrderTrailTarget* target = nullptr;
        std::size_t unvisited = 0;  // In the subtree.
        bool visited = false;
    };
    using Tree = std::span<Node>;
    struct Best {
        Node* node = nullptr;
        // Distance, then z, x and id: the order in which ties are broken.
        std::tuple<std::int64_t, std::int64_t, std::int64_t, std::int32_t> rank{
            std::numeric_limits<std::int64_t>::max(), 0, 0, 0};
    };

    static Node& rootOf(Tree tree) { return tree[tree.size() / 2]; }
    static Tree leftOf(Tree tree) { return tree.first(tree.size() / 2); }
    static Tree rightOf(Tree tree) { return tree.subspan(tree.size() / 2 + 1); }

    // Splits by the middle of each box, on x and z in turn. The sum of both ends sorts like the
    // middle, so it is not halved. A child must be built before its subtree box is joined to the
    // root's.
    static void build(Tree tree, Span Box::*axis) {
        if (tree.empty()) return;
        std::ranges::nth_element(tree, tree.begin() + std::ssize(tree) / 2, {}, [&](const Node& node) {
            return (node.own.*axis).first + (node.own.*axis).last;
        });
        Node& root = rootOf(tree);
        root.subtree = root.own;
        root.unvisited = tree.size();
        for (const Tree child : {leftOf(tree), rightOf(tree)}) {
            if (child.empty()) continue;
            build(child, axis == &Box::x ? &Box::z : &Box::x);
            root.subtree = {root.subtree.x | rootOf(child).subtree.x,
                            root.subtree.z | rootOf(child).subtree.z};
        }
    }

    // No point in the subtree is nearer than its box, so this is a lower bound for pruning.
    static std::int64_t distanceTo(Tree tree, Point from) {
        return tree.empty() ? 0 : distanceSq(from, rootOf(tree).subtree.clamp(from));
    }

    static void search(Tree tree, Point from, Best& best) {
        // An equal distance is still searched, since a tie may be won by z, x or id.
        if (tree.empty() || rootOf(tree).unvisited == 0 || distanceTo(tree, from) > std::get<0>(best.rank))
            return;
        if (Node& root = rootOf(tree); !root.visited) {
            // The lattice is a grid, so the nearest point of this target is among the four that
            // enclose the position.
            const Span xs = root.own.x.around(from.x), zs = root.own.z.around(from.z);
            for (const std::int64_t x : {xs.first, xs.last})
                for (const std::int64_t z : {zs.first, zs.last})
                    if (const Best here{&root, {distanceSq(from, {x, z}), z, x, root.target->id}};
                        here.rank < best.rank)
                        best = here;
        }
        // The nearer side goes first, because a good early result lets more of the other side be
        // skipped.
        const bool rightFirst = distanceTo(rightOf(tree), from) < distanceTo(leftOf(tree), from);
        search(rightFirst ? rightOf(tree) : leftOf(tree), from, best);
        search(rightFirst ? leftOf(tree) : rightOf(tree), from, best);
    }

    std::vector<Node> nodes;
};

}  // namespace

std::uint64_t orderTrailSignature(std::span<const RenderOrder> orders) {
    // The start value and prime of 64-bit FNV-1a, here folding whole values instead of single
    // bytes.
    std::uint64_t hash = 0xcbf29ce484222325;
    const auto fold = [&](std::uint64_t value) { hash = (hash ^ value) * 0x100000001b3; };
    for (const RenderOrder& o : orders) {
        if (!o.shown) continue;
        for (const std::int32_t value :
             {o.x, o.z, o.requestX, o.requestZ, o.x2, o.z2, o.targetId, o.reclaimTarget, o.repairTarget})
            fold(static_cast<std::uint32_t>(value));
        // Shifted by one, so that the type with index 0 differs from no type.
        fold(o.buildType ? o.buildType->index + 1u : 0u);
        fold(o.issueTick);
        for (const bool flag :
             {o.load, o.unload, o.fight, o.patrol, o.guard, o.hasSpot, o.hasSite, o.inArea, o.resurrect})
            fold(flag);
    }
    return hash;
}

void expandOrderTrail(std::span<const RenderOrder> orders, sim::Fixed x, sim::Fixed z,
                      std::span<const OrderTrailTarget> targets, std::vector<RenderOrder>& out) {
    out.clear();
    Point at{x.raw(), z.raw()};
    std::unordered_set<std::int32_t> used;
    for (const RenderOrder& order : orders) {
        if (!order.shown) continue;
        if (!order.hasSpot) {
            out.push_back(order);
            at = {order.x, order.z};
            // A later area must not lead to this object again. A 0 does no harm, as AreaTargets
            // leaves out id 0 anyway.
            used.insert(order.reclaimTarget);
            continue;
        }
        const Box area{{order.x, order.x2}, {order.z, order.z2}};
        const auto goTo = [&](Point to, std::int32_t target) {
            // A step of no length is dropped, unless it stands for a target: each object taken
            // appears in the trail.
            if (to == at && target == 0) return;
            out.push_back({.x = static_cast<std::int32_t>(to.x),
                           .z = static_cast<std::int32_t>(to.z),
                           .reclaimTarget = target,
                           .issueTick = order.issueTick,
                           .shown = true,
                           .segment = true});
            at = to;
        };
        AreaTargets inArea(area, targets, used);
        // A unit already at work in the area is not led to its edge first.
        if (!order.inArea) goTo(area.clamp(at), 0);
        while (const OrderTrailTarget* const next = inArea.takeNearest(at)) {
            used.insert(next->id);
            goTo({next->x, next->z}, next->id);
            // An object may reach into the area while its own position lies outside. The trail
            // then comes back to the edge, and the next search starts there. From a position
            // inside, the clamp changes nothing and no segment is added.
            goTo(area.clamp(at), 0);
        }
    }
}

}  // namespace vh::client
