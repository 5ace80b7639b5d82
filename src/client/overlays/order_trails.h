#pragma once

#include "client/orders/order_trail.h"

#include <array>
#include <optional>

namespace vh {
class CursorSet;
class Gpu;
}  // namespace vh

namespace vh::client {

struct Control;
class Features;
struct Moment;

// What units are going to do: the cursor of each order at its point, with footprints marching from one to the
// next.
class OrderTrails {
  public:
    OrderTrails(Gpu& target, const CursorSet& icons, const Control& hand, const Features& onTheMap)
        : gpu(target), cursors(icons), control(hand), features(onTheMap) {}

    void draw(const Moment& m, std::span<const std::int32_t> unitIds);

  private:
    // Only the first three units get footprints and a way through their areas: it is costly, and more is
    // clutter.
    struct Expansion {
        std::int32_t unit = 0;
        std::uint64_t orders = 0, targets = 0;  // signatures
        std::uint32_t tick = 0;
        std::vector<RenderOrder> trail;
    };
    enum class Detail : std::uint8_t { Icons, IconsAndFootprints };

    void refreshTargets(const Moment& m);
    std::span<const RenderOrder> expanded(const Moment& m, const UnitR& unit,
                                          std::span<const RenderOrder> orders, Expansion& kept);
    void drawArea(const Moment& m, const RenderOrder& order);
    void drawTrail(const Moment& m, const UnitR& unit, std::span<const RenderOrder> trail, Detail detail);
    void drawFootprints(const Moment& m, WorldPoint from, WorldPoint to, std::uint32_t issueTick);

    Gpu& gpu;
    const CursorSet& cursors;
    const Control& control;
    const Features& features;
    std::array<Expansion, 3> expansions;
    std::vector<OrderTrailTarget> targets;
    std::uint64_t targetSignature = 0;
    std::optional<std::uint32_t> targetsStamp;  // of the frame for which they were listed
};

}  // namespace vh::client
