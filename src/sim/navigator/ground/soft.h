#pragma once

#include "sim/membership/stamps.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

namespace vh::sim::nav {

// Returns the key with which a group asks for the soft occupancy.
inline std::uint64_t softKeyOf(const Group& group) { return group.hasSoftKey ? group.softKey : softOff; }

// True when a unit stands still on this cell of the map and will not make way for the command with this key.
inline bool isInTheWay(const World& world, CellIndex cell, std::uint64_t key) {
    const Soft& soft = world.navigator->soft;
    switch (soft.softKind[at(cell)]) {
        case SoftKind::Free:
            return false;
        case SoftKind::Keyed:
            return soft.shownAt(cell).key != key;
        case SoftKind::Liftable: {
            const Unit* const flyer = world.unit(soft.softOwner[at(cell)]);
            return !flyer || !world.allied(flyer->owner, playerOfSoftKey(key));
        }
        case SoftKind::Solid:
            break;
    }
    return true;
}

// The soft occupancy as bodies of one size and one command see it. Make one for a step or a walk and keep it
// no longer than the tick.
class SoftView {
  public:
    // Sees no stamps.
    SoftView() = default;
    SoftView(World& w, const PlaneKey& size, std::uint64_t softKey) {
        Soft& soft = w.navigator->soft;
        if (soft.softCells == 0 || softKey == softOff) return;
        world = &w;
        words = softCountsFor(soft, size.footprintX, size.footprintZ).counts.data();
        key = softKey;
        width = soft.width;
        height = soft.height;
        footprintX = size.footprintX;
        footprintZ = size.footprintZ;
    }
    SoftView(World& w, const PlaneKey& size, const Group& group) : SoftView(w, size, softKeyOf(group)) {}

    // False when `blocks` is false everywhere.
    bool active() const { return words != nullptr; }

    // True when a unit that stands still is in the way of the footprint whose low corner is this cell. An
    // allied flyer counts as in the way unless a keyed stamp lies near by.
    bool blocks(Cell cell) const {
        if (!words) return false;
        if (cell.x >= 0 && cell.z >= 0 && cell.x < width && cell.z < height) {
            const std::uint32_t word = words[indexOf(cell, width)];
            if (soft_count::of(word, soft_count::under) == 0) return false;
            if (soft_count::of(word, soft_count::keyedAround) == 0) return true;
        }
        return anyCellBlocks(cell);
    }

  private:
    bool anyCellBlocks(Cell corner) const;

    const World* world = nullptr;
    const std::uint32_t* words = nullptr;
    std::uint64_t key = softOff;
    std::int32_t width = 0, height = 0, footprintX = 0, footprintZ = 0;
};

}  // namespace vh::sim::nav
