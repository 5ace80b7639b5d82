/*
 * Keeps loose bodies in one list by id and as copies under the blocks they touch, so a query by
 * place reads few of them. Changes pass through `list`, which updates both; the binary searches
 * need every list sorted by id.
 */
#include "sim/world/loose_bodies.h"

#include <algorithm>

namespace vh::sim {

void listBody(std::vector<LooseBody>& bodies, const LooseBody& body, bool listed) {
    const auto place = std::ranges::lower_bound(bodies, body.id, {}, &LooseBody::id);
    const bool present = place != bodies.end() && place->id == body.id;
    if (listed && !present) bodies.insert(place, body);
    if (listed && present) place->cells = body.cells;
    if (!listed && present) bodies.erase(place);
}

void LooseBodies::list(const LooseBody& body, bool listed) {
    const auto file = [&](const LooseBody& one, bool filed) {
        anyBlock(one.cells, [&](std::size_t block) {
            listBody(blocks[block], one, filed);
            return false;
        });
    };
    const auto before = std::ranges::lower_bound(byId, body.id, {}, &LooseBody::id);
    const bool present = before != byId.end() && before->id == body.id;
    if (present ? listed && before->cells == body.cells : !listed) return;  // as it was
    // The old copies must go first, because `listBody` overwrites or erases the entry that holds
    // the old cells.
    if (present) file(*before, false);
    listBody(byId, body, listed);
    blocks.resize(blocksASide * blocksASide);
    if (listed) file(body, true);
}

std::vector<std::int32_t> LooseBodies::on(const CellRect& cells) const {
    std::vector<std::int32_t> ids;
    anyOn(cells, [&](std::int32_t id) {
        ids.push_back(id);
        return false;
    });
    // A body on columns 6 to 9 is filed under block columns 0 and 1, so a query over both meets it
    // twice.
    if (ids.size() < 2) return ids;
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

std::span<const LooseBody> LooseBodies::around(Cell cell) const {
    std::span<const LooseBody> found;
    if (!empty())
        anyBlock({cell.x, cell.z, 1, 1}, [&](std::size_t block) {
            // The span views the block's own vector, so a later change through `list` can
            // invalidate it.
            found = blocks[block];
            return true;
        });
    return found;
}

}  // namespace vh::sim
