#pragma once

#include "sim/core/trig.h"
#include "sim/world/tick_output.h"

#include <algorithm>
#include <array>
#include <cstdint>

// What unit scripts read with GET. The simulation and the client answer from their own views of a unit, by
// the same rules.
namespace vh::sim {

// The numbers by which scripts name what they get and set.
namespace script_value {
enum : std::int32_t {
    Activation = 1,
    MoveOrder,
    FireOrder,
    Health,
    InBuildStance,
    Busy,
    PieceXZ,
    PieceY,
    UnitXZ,
    UnitY,
    UnitHeight,
    XZAngle,
    XZLength,
    Angle,
    Length,
    GroundHeight,
    BuildPercentLeft,
    YardOpen,
    BuggerOff,
    Armored,
    FinishedDying = 26,
    Vanished = 31
};
}

// What a script can learn of its own unit.
struct RetailGetUnit {
    bool activated = false, inBuildStance = false, busy = false, yardOpen = false, buggerOff = false,
         armored = false;
    std::int32_t moveOrder = 0, fireOrder = 0;
    std::int32_t health = 0, maxHealth = 1;
    float buildLeft = 0;  // 0 = complete
    Bam heading = 0;      // of the script: half a turn from the unit's
};

// A ground point in one word: whole map units of x above those of z.
constexpr std::int32_t packPoint(const Point3& p) {
    return static_cast<std::int32_t>((static_cast<std::uint32_t>(p[0].raw()) & 0xFFFF0000U) +
                                     static_cast<std::uint32_t>(static_cast<std::int16_t>(p[2].floorInt())));
}
struct PackedPoint {
    std::int32_t x, z;
};
constexpr PackedPoint unpackPoint(std::int32_t packed) {
    const auto bits = static_cast<std::uint32_t>(packed);
    // A negative z has borrowed one from x.
    return {static_cast<std::int32_t>((bits & 0xFFFF0000U) + (bits & 0x8000U ? 0x10000U : 0U)),
            static_cast<std::int32_t>(bits << 16)};
}

// `others` answers for the rest of the world:
//   Point3 piece(int piece)           the piece in the world
//   const Point3* unit(int id)        null when there is no such living unit
//   int32 modelTop(int id)            0 likewise
//   int32 groundHeight(Fixed, Fixed)  whole map units, -1 off the map
template <class Others>
std::int32_t retailScriptGet(const RetailGetUnit& self, std::int32_t value,
                             const std::array<std::int32_t, 4>& a, Others&& others) {
    const auto length = [](std::int64_t x, std::int64_t z) {
        return static_cast<std::int32_t>(isqrt64(static_cast<std::uint64_t>(x * x + z * z)));
    };
    switch (value) {
        case script_value::Activation:
            return self.activated;
        case script_value::MoveOrder:
            return self.moveOrder;
        case script_value::FireOrder:
            return self.fireOrder;
        case script_value::Health:
            return static_cast<std::int16_t>(self.health) * 100 / std::max(self.maxHealth, 1);
        case script_value::InBuildStance:
            return self.inBuildStance;
        case script_value::Busy:
            return self.busy;
        case script_value::PieceXZ:
            return packPoint(others.piece(a[0]));
        case script_value::PieceY:
            return others.piece(a[0])[1].raw();
        case script_value::UnitXZ:
            if (const Point3* at = others.unit(a[0])) return packPoint(*at);
            return 0;
        case script_value::UnitY:
            if (const Point3* at = others.unit(a[0])) return (*at)[1].raw();
            return 0;
        case script_value::UnitHeight:
            return others.modelTop(a[0]);
        case script_value::XZAngle: {
            const PackedPoint p = unpackPoint(a[0]);
            return static_cast<Bam>(retailDirection(p.x, p.z) - self.heading);
        }
        case script_value::XZLength: {
            const PackedPoint p = unpackPoint(a[0]);
            return length(p.x, p.z);
        }
        case script_value::Angle:
            return retailDirection(a[0], a[1]);
        case script_value::Length:
            return length(a[0], a[1]);
        case script_value::GroundHeight: {
            const PackedPoint p = unpackPoint(a[0]);
            return others.groundHeight(Fixed::fromRaw(p.x), Fixed::fromRaw(p.z)) * 65536;
        }
        case script_value::BuildPercentLeft:
            return self.buildLeft == 0 ? 0 : 1 - toInt32(static_cast<double>(self.buildLeft) * -99.0);
        case script_value::YardOpen:
            return self.yardOpen;
        case script_value::BuggerOff:
            return self.buggerOff;
        case script_value::Armored:
            return self.armored;
        default:
            return 0;
    }
}

// What a script hears when its unit changes its pace: 0 stands, 1 to 3 are a third of the top speed each.
template <class Start>
void retailMovementCallins(int before, int now, Start&& start) {
    if (now == before) return;
    if (now == 0) return start("StopMoving");
    if (before == 0) start("StartMoving");
    constexpr const char* rates[] = {"MoveRate1", "MoveRate2", "MoveRate3"};
    if (now <= 3) start(rates[now - 1]);
}

}  // namespace vh::sim
