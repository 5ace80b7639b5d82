/*
 * Folds everything that tells one map from another into a single 64-bit number, so that peers can
 * compare maps cheaply. Each part is absorbed in a fixed order. Counts go in ahead of the names,
 * starts and rules, so that an entry cannot slip from one list into the next unnoticed.
 */
#include "sim/setup/map_digest.h"

#include "base/digest.h"
#include "sim/core/fixed.h"

#include <bit>

namespace vh::sim {
namespace {

ByteView bytesOf(const std::vector<std::uint16_t>& values) {
    static_assert(std::endian::native == std::endian::little, "peers would take it for another map");
    return {reinterpret_cast<const std::uint8_t*>(values.data()), values.size() * 2};
}

// The low half is made unsigned first, or a negative value would spread its sign over the high
// half: (1, -1) gives 0x00000001FFFFFFFF.
std::uint64_t pairOf(std::int32_t high, std::int32_t low) {
    return std::uint64_t{static_cast<std::uint32_t>(high)} << 32 | static_cast<std::uint32_t>(low);
}

}  // namespace

std::uint64_t mapDigest(const tnt::Map& map, ByteView scenario,
                        std::span<const std::pair<float, float>> starts,
                        std::span<const std::int32_t> rules) {
    Digest digest;
    digest.absorb(pairOf(map.width, map.height));
    digest.absorb(static_cast<std::uint32_t>(map.seaLevel));
    digest.absorbBytes(map.heights);
    digest.absorbBytes(bytesOf(map.featureAt));
    digest.absorb(map.featureNames.size());
    for (const std::string& name : map.featureNames) digest.absorbBytes(viewOf(name));
    digest.absorb(static_cast<std::uint32_t>(map.tileCount));
    digest.absorbBytes(bytesOf(map.tileMap));
    digest.absorbBytes(map.tileGfx);
    digest.absorbBytes(scenario);
    digest.absorb(starts.size());
    for (const auto& [x, z] : starts)
        digest.absorb(pairOf(toInt32(static_cast<double>(x)), toInt32(static_cast<double>(z))));
    digest.absorb(rules.size());
    for (const std::int32_t rule : rules) digest.absorb(static_cast<std::uint32_t>(rule));
    return digest.value() == 0 ? 1 : digest.value();
}

}  // namespace vh::sim
