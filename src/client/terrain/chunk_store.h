#pragma once

#include "client/terrain/chunk_grid.h"
#include "ui/gfx/gpu.h"

#include <array>
#include <map>
#include <optional>
#include <vector>

namespace vh::terrain {

struct ChunkJob;

// The textures of the chunks, and the memory that they may take. The texture of an evicted chunk is kept as a
// spare for the next chunk of its mip, so that panning creates none. A chunk drawn in this frame is never
// evicted.
class ChunkStore {
  public:
    struct Chunk {
        ChunkKey key;
        Texture texture;
        int width = 0, height = 0;  // texels without the border
        bool opaque = false;
        std::uint64_t drawnFrame = 0;
        std::uint64_t stoodInFrame = 0;  // the last frame in which it took the place of another mip
    };

    explicit ChunkStore(Gpu& owner) : gpu(owner) {}

    void beginFrame(const GridRange& farRing, SDL_ScaleMode filter);
    // Protects the chunk, or else its stand-in, for this frame.
    void noteVisible(ChunkKey key);
    // Gives up what exceeds a cap that has been lowered.
    void keepToCaps();

    const Chunk* find(ChunkKey key) const;
    // The nearest other mip of the same place; of two equally near ones the finer.
    const Chunk* standIn(ChunkKey key) const;
    bool anyImage(ChunkKey key) const { return find(key) || standIn(key); }

    // All the memory that chunks could have if they had to be made anew.
    std::uint64_t room() const;
    // The memory that new chunks could take without touching anything near the view.
    std::uint64_t offviewRoom() const;
    // True when a visible chunk of this mip would find a place, if need be that of another.
    bool couldTake(int mip) const;

    enum class Purpose : std::uint8_t { Visible, Ahead };
    // Returns false when there is no room for the chunk or the driver refuses it.
    bool upload(const ChunkJob& job, Purpose purpose);
    // Frees memory until the texture cap admits `bytes` more. Returns how much it freed.
    std::uint64_t shed(std::uint64_t bytes);
    void evictIf(const auto& affected) {
        for (auto entry = chunks.begin(); entry != chunks.end();)
            entry = affected(entry->first) ? evict(entry) : std::next(entry);
    }
    void clear();

  private:
    using Chunks = std::map<ChunkKey, Chunk>;

    std::uint64_t ceiling() const;
    bool fits(std::uint64_t bytes) const;
    bool makeRoom(ChunkKey key, Purpose purpose);
    Chunks::iterator victim(std::optional<ChunkKey> replacedBy, Purpose purpose);
    Chunks::iterator evict(Chunks::iterator entry);
    bool dropSpare();
    Texture takeTexture(int mip);

    Gpu& gpu;
    Chunks chunks;
    std::array<std::vector<Texture>, coarsestMip + 1> spares;
    std::uint64_t chunkBytes = 0, spareBytes = 0;
    std::uint64_t frame = 0;
    GridRange keptRing;
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
};

}  // namespace vh::terrain
