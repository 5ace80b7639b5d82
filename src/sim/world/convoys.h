#pragma once

#include "sim/core/fixed.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <tuple>

// Which orders belong together. Units that one player sends the same way within a second or so form a convoy,
// and the group navigator moves a convoy as one body.
namespace vh::sim {

enum class ConvoyClass : std::uint8_t { Move, AttackMove, Patrol };

class ConvoyTable {
  public:
    static constexpr std::uint32_t noIdentity = 0xFFFFFFFF;

    struct Convoy {
        std::uint32_t lastJoinTick = 0;
        std::uint32_t identity = 0;  // what its orders carry
        // A precise convoy goes to one place; any other gathers round the point that made it.
        bool fine = false;
        Fixed fineX, fineZ;
        Fixed firstX, firstZ;
        Fixed minX, maxX, minZ, maxZ;  // of all points that joined
    };

    // The identity of the nearest convoy that takes the point, or of a new one. Without an identity of its
    // own a new convoy gets the tick's.
    std::uint32_t join(std::int32_t player, ConvoyClass kind, Fixed x, Fixed z, bool fine, std::uint32_t tick,
                       std::uint32_t identity = noIdentity);
    // True while more orders can join a convoy of this identity.
    bool isOpen(std::int32_t player, std::uint32_t identity, std::uint32_t tick) const;
    void prune(std::uint32_t tick);
    void clear() { *this = ConvoyTable(); }

    bool empty() const { return convoys.empty(); }
    std::uint64_t checksum() const;

  private:
    using Key =
        std::tuple<std::int32_t, ConvoyClass, std::uint32_t, std::uint32_t>;  // player, class, tick, serial
    using Place =
        std::tuple<std::int32_t, ConvoyClass, std::int32_t, std::int32_t, std::uint32_t, std::uint32_t>;

    static Place placeOf(const Key& key, const Convoy& convoy);

    std::map<Key, Convoy> convoys;
    std::set<Place> places;  // the same by blocks of 256 map units: player, class, z, x, tick, serial
    std::uint32_t nextSerial = 1;
    std::uint32_t lastPruneTick = 0xFFFFFFFF;
};

// What a new order carries: its convoy and the command that gave it, 0 for an order of its own.
struct OrderIdentity {
    std::uint32_t convoyId = 0;
    std::uint32_t orderNumber = 0;
    bool operator==(const OrderIdentity&) const = default;
};

// A command to several units while it is carried out. Its members share one convoy for each class, however
// far apart the spots are that they are sent to.
struct OrderContext {
    std::uint32_t orderNumber = 0;
    std::int32_t player = 0;
    bool grouped = false;
    Fixed pointX, pointZ;
    std::int32_t memberId = -1;  // the unit whose turn it is
    std::array<std::uint32_t, 3> classConvoyIds = {ConvoyTable::noIdentity, ConvoyTable::noIdentity,
                                                   ConvoyTable::noIdentity};
};

struct ConvoyMember {
    std::int32_t unit = 0, player = 0;
    bool fine = false;  // a ground unit that the navigator can move keeps precisely to its place
};
OrderIdentity stampIdentity(ConvoyTable& convoys, std::optional<OrderContext>& command,
                            const ConvoyMember& member, ConvoyClass kind, Fixed x, Fixed z,
                            std::uint32_t tick);

}  // namespace vh::sim
