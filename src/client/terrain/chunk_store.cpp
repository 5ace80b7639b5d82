/*
 * Holds the textures of composed chunks and decides which of them give way. `beginFrame` must come
 * first in a frame, since `noteVisible` and `upload` stamp chunks with the frame number and
 * eviction spares those that carry the current one. A texture moves from `chunks` to `spares` when
 * evicted and back through `takeTexture`, with `chunkBytes` and `spareBytes` following it. Only
 * dropping a spare gives memory back.
 */
#include "client/terrain/chunk_store.h"

#include "client/terrain/chunk_composer.h"

namespace vh::terrain {

void ChunkStore::beginFrame(const GridRange& farRing, SDL_ScaleMode filter) {
    ++frame;
    keptRing = farRing;
    if (std::exchange(scaleMode, filter) == filter) return;
    // Spares are left out, as `upload` sets the mode again when one is reused.
    for (auto& [key, chunk] : chunks) SDL_SetTextureScaleMode(chunk.texture.get(), filter);
}

void ChunkStore::noteVisible(ChunkKey key) {
    if (const auto own = chunks.find(key); own != chunks.end()) own->second.drawnFrame = frame;
    else if (const Chunk* other = standIn(key)) chunks.at(other->key).stoodInFrame = frame;
}

void ChunkStore::keepToCaps() {
    shed(0);
    // Spares show nothing, so they can go without a visible change.
    while (chunkBytes + spareBytes > ceiling() && dropSpare()) {}
}

const ChunkStore::Chunk* ChunkStore::find(ChunkKey key) const {
    const auto found = chunks.find(key);
    return found == chunks.end() ? nullptr : &found->second;
}

const ChunkStore::Chunk* ChunkStore::standIn(ChunkKey key) const {
    // From mip 2 the order is 1, 3, 0, 4 and so on. Mips out of range are simply not found.
    for (int distance = 1; distance <= coarsestMip; ++distance)
        for (const int mip : {key.mip - distance, key.mip + distance})
            if (const Chunk* chunk = find({mip, key.column, key.row})) return chunk;
    return nullptr;
}

std::uint64_t ChunkStore::room() const {
    gpu.budget.relax();
    const std::uint64_t others = gpu.budget.bytes() - chunkBytes - spareBytes;
    // The values are unsigned, so the test keeps the difference from wrapping when the others
    // alone exceed the cap.
    return others < gpu.budget.cap() ? std::min(ceiling(), gpu.budget.cap() - others) : 0;
}

std::uint64_t ChunkStore::offviewRoom() const {
    // The maximum avoids the same wrap when the chunks already take more than `room` allows.
    std::uint64_t bytes = std::max(room(), chunkBytes) - chunkBytes;
    for (const auto& [key, chunk] : chunks)
        if (chunk.drawnFrame != frame && chunk.stoodInFrame != frame && !keptRing.holds(key))
            bytes += chunk.texture.bytes();
    return bytes;
}

bool ChunkStore::couldTake(int mip) const {
    const std::uint64_t bytes = chunkTextureBytes(mip);
    // A chunk that merely stands in counts as replaceable here, just as `victim` treats it for a
    // visible purpose.
    return chunkBytes + bytes <= room() ||
           std::ranges::any_of(chunks, [&](const auto& entry) { return entry.second.drawnFrame != frame; });
}

bool ChunkStore::upload(const ChunkJob& job, Purpose purpose) {
    if (gpu.budget.heldOff() || !makeRoom(job.key, purpose)) return false;
    // The texture has the full size of its mip even for a narrow chunk at the map's edge, which
    // lets any chunk of that mip reuse it. It counts in neither total until the upload has
    // succeeded.
    Texture texture = takeTexture(job.key.mip);
    const SDL_Rect area{0, 0, job.width + 2, job.height + 2};
    if (!texture || SDL_UpdateTexture(texture.get(), &area, job.texels.get(), job.pitch()) != 0) return false;
    SDL_SetTextureBlendMode(texture.get(), job.hasHoles ? SDL_BLENDMODE_BLEND : SDL_BLENDMODE_NONE);
    SDL_SetTextureScaleMode(texture.get(), scaleMode);
    chunkBytes += texture.bytes();
    // The stamp of a visible chunk keeps the next upload in this frame from evicting it. One
    // fetched ahead gets 0 and so ranks as the longest unused.
    chunks[job.key] = {job.key,    std::move(texture), job.width,
                       job.height, !job.hasHoles,      purpose == Purpose::Visible ? frame : 0};
    return true;
}

std::uint64_t ChunkStore::shed(std::uint64_t bytes) {
    const std::uint64_t before = chunkBytes + spareBytes;
    while (!gpu.budget.hasRoom(bytes)) {
        if (dropSpare()) continue;
        const auto next = victim(std::nullopt, Purpose::Visible);
        if (next == chunks.end()) break;
        // This only turns the chunk into a spare; the next turn of the loop frees it. The loop
        // gives up when every chunk left was drawn in this frame.
        evict(next);
    }
    return before - chunkBytes - spareBytes;
}

void ChunkStore::clear() {
    chunks.clear();
    spares = {};
    chunkBytes = spareBytes = 0;
}

// Two fifths of what the player allows for all textures.
std::uint64_t ChunkStore::ceiling() const {
    // A setting of 1000 MiB gives 400 MiB, while one of 500 MiB would give 200 and is raised to
    // 256.
    return std::clamp(gpu.budget.configuredCap() / 5 * 2, 256 * mib, 2048 * mib);
}

bool ChunkStore::fits(std::uint64_t bytes) const {
    return chunkBytes + spareBytes + bytes <= ceiling() && gpu.budget.hasRoom(bytes);
}

bool ChunkStore::makeRoom(ChunkKey key, Purpose purpose) {
    // A spare of the right mip is enough even over the limits, because reusing it takes no new
    // memory. Evicting a chunk of the same mip therefore ends the loop at once.
    while (spares[key.mip].empty() && !fits(chunkTextureBytes(key.mip))) {
        if (dropSpare()) continue;
        const auto next = victim(key, purpose);
        if (next == chunks.end()) return false;
        evict(next);
    }
    return true;
}

// Unused chunks go first, then the stand-in that the new chunk replaces, then other stand-ins. A chunk that
// is only fetched ahead may push out nothing near the view.
ChunkStore::Chunks::iterator ChunkStore::victim(std::optional<ChunkKey> replacedBy, Purpose purpose) {
    // The order of these values is the order of eviction, as the smallest is picked.
    enum Worth { Unused, Replaced, StandIn, Protected };
    const auto worth = [&](const Chunk& chunk) {
        const bool standsIn = chunk.stoodInFrame == frame;
        if (chunk.drawnFrame == frame) return Protected;
        if (purpose == Purpose::Ahead && (standsIn || keptRing.holds(chunk.key))) return Protected;
        if (!standsIn) return Unused;
        return replacedBy && replacedBy->column == chunk.key.column && replacedBy->row == chunk.key.row
                   ? Replaced
                   : StandIn;
    };
    const auto least = std::ranges::min_element(chunks, {}, [&](const auto& entry) {
        // Among chunks of equal worth, the one drawn longest ago goes first.
        return std::pair(worth(entry.second), entry.second.drawnFrame);
    });
    return least == chunks.end() || worth(least->second) == Protected ? chunks.end() : least;
}

// The sum of both totals stays the same. The iterator returned is what lets `evictIf` go on after
// an erase.
ChunkStore::Chunks::iterator ChunkStore::evict(Chunks::iterator entry) {
    Texture& texture = entry->second.texture;
    chunkBytes -= texture.bytes();
    spareBytes += texture.bytes();
    spares[entry->first.mip].push_back(std::move(texture));
    return chunks.erase(entry);
}

bool ChunkStore::dropSpare() {
    // Starts at the coarsest mip, so small textures go before large ones.
    for (int mip = coarsestMip; mip >= 0; --mip) {
        std::vector<Texture>& ofOneMip = spares[mip];
        if (ofOneMip.empty()) continue;
        spareBytes -= ofOneMip.back().bytes();
        ofOneMip.pop_back();
        return true;
    }
    return false;
}

Texture ChunkStore::takeTexture(int mip) {
    if (spares[mip].empty()) {
        Texture texture = gpu.create(chunkTextureSide(mip), chunkTextureSide(mip));
        if (!texture) gpu.budget.noteFail();
        return texture;
    }
    Texture texture = std::move(spares[mip].back());
    spares[mip].pop_back();
    spareBytes -= texture.bytes();
    return texture;
}

}  // namespace vh::terrain
