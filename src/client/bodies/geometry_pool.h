#pragma once

#include "client/bodies/frame_time.h"
#include "client/bodies/unit_geom.h"
#include "client/work/retained.h"

#include <memory>

namespace vh::sim {
struct UnitType;
}

namespace vh::client {

class ThreadPool;
struct Frame;
struct UnitR;

// Holds the geometry of units. A unit keeps its entry while it is seen, and for a while after that within a
// budget. The entry of one that is gone keeps its storage for a while too, for the next unit. Entries never
// move.
class GeometryPool {
  public:
    struct Claim {
        const UnitR* unit;
        UnitGeom* geom;
    };

    // Makes entries ahead, with room for bodies of the usual size. An army that comes into view writes tens
    // of megabytes in one frame, and the first touch of fresh memory costs more than the bodies.
    void stockUp(ThreadPool& threads);

    void beginClaims(const Frame& frame, std::uint64_t nowMs);
    // A second claim of a unit in one frame does nothing.
    void claim(const Frame& frame, const UnitR& unit);
    // Ages the entries that nobody has claimed.
    void endClaims(const Frame& frame);

    std::span<const Claim> claims() const { return claimed; }
    // The entry that the unit has claimed in this frame, or null.
    UnitGeom* find(std::int32_t id) const;
    // Makes every unit be built anew.
    void clearEntries();
    void trim(render::RetainedLists& retained) { retained.trim(claimed); }
    std::size_t slotCount() const { return slots.size(); }

  private:
    struct Slot {
        std::unique_ptr<UnitGeom> geom;  // null once the storage of a free slot is given back
        std::int32_t id = -1;            // -1 while it is free
        std::int32_t epoch = 0;
        const sim::UnitType* type = nullptr;
        FrameTime touched;  // when it was last claimed, or released
    };

    std::unique_ptr<UnitGeom> takeEntry();
    std::uint32_t slotOf(std::int32_t id) const;
    void release(std::uint32_t index);
    void keepWithin(std::vector<std::uint32_t>& list, std::size_t mostBytes, std::size_t mostCount,
                    auto&& drop);

    FrameTime now;
    render::HandleSlots handles;
    std::vector<std::unique_ptr<UnitGeom>> stock;
    std::vector<Slot> slots;
    std::vector<std::uint32_t> slotById;  // never cleared: the slot's own id tells a stale entry
    std::vector<Claim> claimed;
    std::vector<std::uint32_t> idle, released;
};

}  // namespace vh::client
