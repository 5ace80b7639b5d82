#pragma once

#include "client/orders/order_issuer.h"
#include "client/view/control.h"
#include "ui/gfx/cursor_id.h"

#include <span>
#include <vector>

// Orders given by dragging a box: attack all in it, load all in it, or clear it.
namespace vh::client {

// Whether a drag from `start` to `pointer` is a box and not a click with an unsteady hand.
bool areaBoxAt(const Moment& m, const DragStart& start, ViewPoint pointer);
// The rectangle of that drag in the view. Its first corner stays on the map while the camera moves.
Rect dragBox(const Moment& m, const DragStart& start, ViewPoint pointer);

constexpr bool allowsBox(ArmedOrder armed) {
    return armed == ArmedOrder::Attack || armed == ArmedOrder::Load || armed == ArmedOrder::Reclaim;
}

// It points into the frame that it was made from.
struct BoxPlan {
    std::vector<const UnitR*> attackers, attackTargets;  // The targets nearest to the attackers come first.
    const UnitR* transport = nullptr;
    std::vector<const UnitR*> loadTargets;  // The nearest to the transport come first.
    std::vector<const UnitR*> reclaimers;
    CursorId cursor = CursorId::Normal;  // Stays normal when nobody has anything to do.
};

// With no order armed, each unit does what it can. `inBox` holds the units drawn in the box, in frame order.
BoxPlan planBox(const Moment& m, UnitIds selection, ArmedOrder armed, std::span<const UnitR* const> inBox);

// `from` and `to` are two opposite corners of the box on the ground.
Reply issueBoxPlan(OrderIssuer& orders, const Moment& m, const BoxPlan& plan, WorldPoint from, WorldPoint to,
                   std::uint8_t queue);

}  // namespace vh::client
