#include "server/game/tick_log.h"

#include "server/referee/tick.h"

#include <algorithm>

namespace vh::srv {

void TickLog::append(ByteView bundle) {
    constexpr std::size_t blockBytes = 256 << 10, lengthBytes = 4;
    const std::size_t needed = lengthBytes + bundle.size();
    if (stored.empty() || stored.back().capacity() - stored.back().size() < needed)
        stored.emplace_back().reserve(std::max(blockBytes, needed));

    Bytes& block = stored.back();
    const std::size_t start = block.size();
    block.resize(start + lengthBytes);
    setU32(block, start, static_cast<std::uint32_t>(bundle.size()));
    block.insert(block.end(), bundle.begin(), bundle.end());
    bundles.push_back(ByteView(block).last(bundle.size()));
    counted += logWeight(bundle);
}

}  // namespace vh::srv
