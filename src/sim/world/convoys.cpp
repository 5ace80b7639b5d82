/*
 * Groups orders given close together in place and time into convoys and answers with the identity
 * an order is to carry. stampIdentity lets a member join on its own, or gives the members of a
 * grouped command one shared identity. join takes the nearest open convoy and otherwise makes one.
 * The convoys live in a map by key, and places lists the same ones by map block for the search, so
 * the two must change together. Stale convoys are pruned before a join searches.
 */
#include "sim/world/convoys.h"

#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {

namespace {

constexpr std::int64_t units(std::int64_t mapUnits) { return mapUnits * 65536; }

// Two raw values can lie further apart than 32 bits hold, so the difference is taken in 64.
std::int64_t apart(Fixed a, Fixed b) { return std::abs(std::int64_t{a.raw()} - b.raw()); }

// The larger of the distances along the axes.
std::int64_t distanceTo(const ConvoyTable::Convoy& convoy, Fixed x, Fixed z) {
    return convoy.fine ? std::max(apart(x, convoy.fineX), apart(z, convoy.fineZ))
                       : std::max(apart(x, convoy.firstX), apart(z, convoy.firstZ));
}

bool accepts(const ConvoyTable::Convoy& convoy, Fixed x, Fixed z, bool fine) {
    // Precise to precise allows 16 map units, a mixed pair 76 and two loose ones 136.
    if (convoy.fine) return distanceTo(convoy, x, z) <= units(fine ? 16 : 76);
    // Near enough to every point that has joined.
    const std::int64_t reach = units(fine ? 76 : 136);
    // Both ends are tested: with x from 100 to 180 joined, a loose point at 230 is 130 from the
    // far end and fits, one at 240 does not.
    return std::max({apart(x, convoy.minX), apart(x, convoy.maxX), apart(z, convoy.minZ),
                     apart(z, convoy.maxZ)}) <= reach;
}

bool isStale(std::uint32_t created, std::uint32_t lastJoin, std::uint32_t tick) {
    // A convoy made in tick 100 stays open to tick 132 at the latest, and a join in tick 100 holds
    // it open to 109.
    return lastJoin + 9 < tick || created + 32 < tick;
}

}  // namespace

ConvoyTable::Place ConvoyTable::placeOf(const Key& key, const Convoy& convoy) {
    const auto& [player, kind, created, serial] = key;
    const Fixed x = convoy.fine ? convoy.fineX : convoy.firstX,
                z = convoy.fine ? convoy.fineZ : convoy.firstZ;
    return {player, kind, z.raw() >> 24, x.raw() >> 24, created, serial};
}

std::uint32_t ConvoyTable::join(std::int32_t player, ConvoyClass kind, Fixed x, Fixed z, bool fine,
                                std::uint32_t tick, std::uint32_t identity) {
    prune(tick);

    // A convoy never takes a point more than one block away from its own.
    using Rank = std::tuple<std::int64_t, std::uint32_t, std::uint32_t>;  // distance, then age
    std::optional<Rank> nearest;
    auto chosen = convoys.end();
    const std::int32_t blockX = x.raw() >> 24, blockZ = z.raw() >> 24;
    // The longest reach, 136, is less than a block of 256, so the neighbouring blocks are enough.
    for (std::int32_t row = blockZ - 1; row <= blockZ + 1; ++row) {
        // Places are sorted by row before column, so one range covers the three blocks of a row.
        const Place last{player, kind, row, blockX + 1, UINT32_MAX, UINT32_MAX};
        for (auto place = places.lower_bound({player, kind, row, blockX - 1, 0, 0});
             place != places.end() && *place <= last; ++place) {
            const std::uint32_t created = std::get<4>(*place), serial = std::get<5>(*place);
            const auto candidate = convoys.find({player, kind, created, serial});
            const Convoy& convoy = candidate->second;
            if (isStale(created, convoy.lastJoinTick, tick) || !accepts(convoy, x, z, fine)) continue;
            const Rank rank{distanceTo(convoy, x, z), created, serial};
            // At equal distance the older convoy wins, then the lower serial, so the choice does
            // not hang on the order of the search.
            if (nearest && *nearest < rank) continue;
            nearest = rank;
            chosen = candidate;
        }
    }

    if (chosen == convoys.end()) {
        // The serial keeps apart convoys made in the same tick.
        const Key key{player, kind, tick, nextSerial++};
        Convoy convoy;
        convoy.lastJoinTick = tick;
        convoy.identity = identity == noIdentity ? tick : identity;
        convoy.fine = fine;
        if (fine) convoy.fineX = x, convoy.fineZ = z;
        convoy.firstX = convoy.minX = convoy.maxX = x;
        convoy.firstZ = convoy.minZ = convoy.maxZ = z;
        places.insert(placeOf(key, convoy));
        return convoys.emplace(key, convoy).first->second.identity;
    }

    Convoy& convoy = chosen->second;
    convoy.lastJoinTick = tick;
    convoy.minX = std::min(convoy.minX, x), convoy.maxX = std::max(convoy.maxX, x);
    convoy.minZ = std::min(convoy.minZ, z), convoy.maxZ = std::max(convoy.maxZ, z);
    if (fine && !convoy.fine) {
        // The place depends on the point the convoy is measured from, so the old entry must go
        // before fine changes; afterwards it could not be found.
        places.erase(placeOf(chosen->first, convoy));
        convoy.fine = true;
        convoy.fineX = x, convoy.fineZ = z;
        places.insert(placeOf(chosen->first, convoy));
    }
    return convoy.identity;
}

bool ConvoyTable::isOpen(std::int32_t player, std::uint32_t identity, std::uint32_t tick) const {
    for (auto entry = convoys.lower_bound({player, ConvoyClass::Move, 0, 0});
         entry != convoys.end() && std::get<0>(entry->first) == player; ++entry) {
        const Convoy& convoy = entry->second;
        if (convoy.identity == identity && !isStale(std::get<2>(entry->first), convoy.lastJoinTick, tick))
            return true;
    }
    return false;
}

void ConvoyTable::prune(std::uint32_t tick) {
    if (tick == lastPruneTick) return;
    lastPruneTick = tick;
    std::erase_if(convoys, [&](const auto& entry) {
        const auto& [key, convoy] = entry;
        if (!isStale(std::get<2>(key), convoy.lastJoinTick, tick)) return false;
        places.erase(placeOf(key, convoy));
        return true;
    });
}

std::uint64_t ConvoyTable::checksum() const {
    std::uint64_t hash = 0x14650FB0739D0383;
    const auto fold = [&](std::uint32_t value) {
        for (int i = 0; i < 8; ++i) {
            // A value is hashed as 8 bytes, lowest first, the upper four being zero.
            hash ^= i < 4 ? value >> 8 * i & 0xFF : 0;
            hash *= 0x100000001B3;
        }
    };
    const auto foldAt = [&](Fixed x, Fixed z) {
        fold(static_cast<std::uint32_t>(x.raw()));
        fold(static_cast<std::uint32_t>(z.raw()));
    };
    fold(static_cast<std::uint32_t>(convoys.size()));
    for (const auto& [key, convoy] : convoys) {
        const auto& [player, kind, created, serial] = key;
        fold(static_cast<std::uint32_t>(player));
        fold(static_cast<std::uint32_t>(kind));
        fold(created);
        fold(serial);
        fold(convoy.lastJoinTick);
        fold(convoy.fine);
        if (convoy.fine) foldAt(convoy.fineX, convoy.fineZ);
        foldAt(convoy.firstX, convoy.firstZ);
        foldAt(convoy.minX, convoy.maxX);
        foldAt(convoy.minZ, convoy.maxZ);
        // An identity equal to the creation tick is already in the hash.
        if (convoy.identity != created) fold(0x41524541), fold(convoy.identity);
    }
    fold(nextSerial);
    return hash;
}

OrderIdentity stampIdentity(ConvoyTable& convoys, std::optional<OrderContext>& command,
                            const ConvoyMember& member, ConvoyClass kind, Fixed x, Fixed z,
                            std::uint32_t tick) {
    if (!command || !command->grouped || command->memberId != member.unit || command->player != member.player)
        return {convoys.join(member.player, kind, x, z, member.fine, tick), 0};
    // The top bit keeps these apart from the ticks that other convoys are named by.
    std::uint32_t& shared = command->classConvoyIds[static_cast<std::size_t>(kind)];
    // Only the first member of a class joins, at the command's point and not its own. Order 5 asks
    // for identity 0x80000005, but gets that of an open convoy if one takes the point.
    if (shared == ConvoyTable::noIdentity)
        shared = convoys.join(member.player, kind, command->pointX, command->pointZ, true, tick,
                              command->orderNumber | 0x80000000);
    return {shared, command->orderNumber};
}

}  // namespace vh::sim
