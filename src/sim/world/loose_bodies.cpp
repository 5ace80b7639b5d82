#include "sim/world/loose_bodies.h"

#include <algorithm>

namespace vh::sim {
namespace {

constexpr std::int32_t blockShift = 3, blocksASide = 32;

template <class Visit>
void forBlocksUnder(const CellRect& cells, Visit&& visit) {
    const std::int32_t left = cells.x >> blockShift, top = cells.z >> blockShift;
    const std::int32_t right =
        std::clamp((cells.x + cells.width - 1) >> blockShift, left, left + blocksASide - 1);
    const std::int32_t bottom =
        std::clamp((cells.z + cells.height - 1) >> blockShift, top, top + blocksASide - 1);
    for (std::int32_t row = top; row <= bottom; ++row)
        for (std::int32_t column = left; column <= right; ++column)
            visit(static_cast<std::size_t>((row & (blocksASide - 1)) * blocksASide +
                                           (column & (blocksASide - 1))));
}

}  // namespace

void listBody(std::vector<LooseBody>& bodies, const LooseBody& body, bool listed) {
    const auto place = std::ranges::lower_bound(bodies, body.id, {}, &LooseBody::id);
    const bool present = place != bodies.end() && place->id == body.id;
    if (listed && !present) bodies.insert(place, body);
    if (listed && present) place->cells = body.cells;
    if (!listed && present) bodies.erase(place);
}

void LooseBodies::list(const LooseBody& body, bool listed) {
    const auto file = [&](const LooseBody& one, bool filed) {
        forBlocksUnder(one.cells, [&](std::size_t block) { listBody(blocks[block], one, filed); });
    };
    const auto before = std::ranges::lower_bound(byId, body.id, {}, &LooseBody::id);
    if (before != byId.end() && before->id == body.id) file(*before, false);
    else if (!listed) return;
    listBody(byId, body, listed);
    blocks.resize(blocksASide * blocksASide);
    if (listed) file(body, true);
}

std::vector<std::int32_t> LooseBodies::on(const CellRect& cells) const {
    std::vector<std::int32_t> ids;
    if (empty()) return ids;
    forBlocksUnder(cells, [&](std::size_t block) {
        for (const LooseBody& body : blocks[block])
            if (overlap(body.cells, cells)) ids.push_back(body.id);
    });
    if (ids.size() < 2) return ids;
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

}  // namespace vh::sim
