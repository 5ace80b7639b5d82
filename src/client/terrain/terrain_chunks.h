#pragma once

#include "client/terrain/chunk_focus.h"
#include "client/terrain/chunk_store.h"
#include "client/terrain/chunk_worker.h"
#include "client/terrain/upload_budget.h"

namespace vh {
class WallClock;
}

namespace vh::terrain {

// The fast road of the terrain: a few large textures at the resolution that the zoom needs. Each frame it
// asks its worker for the chunks that the view misses, uploads what has come back, and draws what it has.
class TerrainChunks {
  public:
    enum class StandIns : std::uint8_t { Draw, LeaveOut };

    TerrainChunks(Gpu& gpu, const WallClock& clock, Compositor& compositor, UploadBudget& uploads);

    void prepare(const tnt::Map& map, const MapWindow& window, SDL_ScaleMode filter);
    // True when the next draw leaves nothing to be seen of what lies under it.
    bool hideAll() const;
    // Returns true when every visible chunk was drawn at its own mip, so that nothing else is needed.
    bool draw(const MapWindow& window, StandIns standIns);
    // The places that the last draw has covered, in ascending order and with the mip set to 0.
    const std::vector<ChunkKey>& covered() const { return drawn; }
    // While the view has holes, sections get the budget first. This uploads what had to wait for them.
    void uploadDeferred();

    std::uint64_t shed(std::uint64_t bytes) { return store.shed(bytes); }
    // Forgets the chunks that show any of these blocks, be it only in their border.
    void invalidate(const GridRange& blocks);
    void clear();
    // Also waits for the worker and drops the reduced tiles. It must precede any change of the map's
    // graphics.
    void resetSource();

    ChunkTuning& tuning() { return focus.tuning; }
    std::uint64_t requests() const { return requested; }

  private:
    struct Pending {
        std::shared_ptr<Ticket> ticket;
        bool prefetch = false;
    };
    struct Wish {
        std::uint32_t priority;
        ChunkKey key;
        auto operator<=>(const Wish&) const = default;
    };
    enum class Pass : std::uint8_t { Holes, All };

    void releaseIdleMips();
    int chooseMip(const MapWindow& window, const GridRange& all) const;
    Urgency urgencyOf(ChunkKey key) const;
    void rankPending();
    void cancelIf(const auto& useless);
    void uploadReady(Pass pass);
    bool finish(const ChunkJob& job, Pass pass);
    void listWishes(const GridRange& range, const auto& wanted);
    void requestVisible(const tnt::Map& map);
    bool cancelLeastUrgent();
    void requestAhead(const tnt::Map& map);
    void request(const tnt::Map& map, Wish wish);

    Gpu& gpu;
    const WallClock& clock;
    UploadBudget& budget;
    ChunkStore store;
    ChunkFocus focus;
    std::map<ChunkKey, Pending> pending;  // from the request to the upload
    std::vector<ChunkJob> ready;
    std::vector<ChunkKey> visible, drawn;
    std::vector<Wish> wishes;
    bool uploadsDeferred = false;
    std::uint64_t requested = 0;
    struct Activity {
        std::uint64_t count = 0, sinceMs = 0, quietFrames = 0;
    } activity;
    ChunkWorker worker;
};

}  // namespace vh::terrain
