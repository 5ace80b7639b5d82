/*
 * Covers the view with large chunk textures that a worker composes in the background. `prepare`
 * picks the mip and the visible chunks, drops or ranks anew what is pending, uploads finished jobs
 * and then asks for what is still missing; `draw` copies what the store holds and records the
 * places covered. A key stays in `pending` from its request until its job is finished or
 * cancelled, which keeps a chunk from being asked for twice. `draw` and `hideAll` go by the list
 * that the last `prepare` made, so `prepare` comes first in a frame.
 */
#include "client/terrain/terrain_chunks.h"

#include "data/maps/tnt.h"
#include "platform/wall_clock.h"

#include <functional>

namespace vh::terrain {
namespace {

constexpr std::uint64_t mipIdleMs = 30'000;
constexpr std::uint64_t mipIdleFrames = 120;
constexpr int uploadsInAPass = 64;

// At this zoom and below, the next coarser mip still has a texel for each screen pixel.
float lowestZoomOf(int mip) { return 0.5F / float(1 << mip); }

// The software renderer scales all that it is given before it clips, so it gets only the texels in view.
bool drawChunk(Gpu& gpu, const ChunkStore::Chunk& chunk, const MapWindow& window) {
    const int x = chunk.key.column * chunkSide, z = chunk.key.row * chunkSide, texel = 1 << chunk.key.mip;
    GridRange shown{0, 0, chunk.width - 1, chunk.height - 1};
    if (!gpu.accelerated()) {
        const MapWindow local{window.x - float(x), window.z - float(z), window.zoom, window.width,
                              window.height};
        // A margin of one texel lets a filter blend at the cut as it would within the whole chunk.
        shown = local.touched(texel, shown).grown(1, shown);
    }
    const float left = window.screenX(x + shown.left * texel), top = window.screenY(z + shown.top * texel);
    // The texture has a border of one texel, so the chunk's texel 0 lies at 1.
    const SDL_Rect content{1 + shown.left, 1 + shown.top, shown.columns(), shown.rows()};
    // The size is the distance to the far edge's own screen position, so two neighbours work out
    // their common edge in the same way and no seam opens.
    const SDL_FRect place{left, top, window.screenX(x + (shown.right + 1) * texel) - left,
                          window.screenY(z + (shown.bottom + 1) * texel) - top};
    return SDL_RenderCopyF(gpu.renderer(), chunk.texture.get(), &content, &place) == 0;
}

}  // namespace

TerrainChunks::TerrainChunks(Gpu& owner, const WallClock& wallClock, Compositor& compositor,
                             UploadBudget& uploads)
    : gpu(owner), clock(wallClock), budget(uploads), store(owner), worker(compositor) {}

// The tickets are marked first, because `ready` and the worker find their cancelled jobs by that
// mark. The worker is then told the new number of jobs that wait here.
void TerrainChunks::cancelIf(const auto& useless) {
    const auto cancelled = std::erase_if(pending, [&](const auto& entry) {
        if (!useless(entry.first)) return false;
        entry.second.ticket->cancelled = true;
        return true;
    });
    if (cancelled == 0) return;
    std::erase_if(ready, std::mem_fn(&ChunkJob::cancelled));
    worker.dropCancelled();
    worker.setWaiting(ready.size());
}

void TerrainChunks::listWishes(const GridRange& range, const auto& wanted) {
    wishes.clear();
    for (int row = range.top; row <= range.bottom; ++row)
        for (int column = range.left; column <= range.right; ++column)
            if (const ChunkKey key{focus.mip(), column, row};
                wanted(key) && !store.find(key) && !pending.contains(key))
                wishes.push_back({focus.priorityOf(key, urgencyOf(key)), key});
    // Sorts by priority and then by key, as the members of `Wish` are declared in that order. The
    // smallest number is the most urgent.
    std::ranges::sort(wishes);
}

void TerrainChunks::prepare(const tnt::Map& map, const MapWindow& window, SDL_ScaleMode filter) {
    // Cleared before the early return, so that an empty map or a zoom of zero or NaN leaves
    // nothing to draw.
    visible.clear();
    uploadsDeferred = false;
    releaseIdleMips();
    if (map.tilesWide <= 0 || map.tilesHigh <= 0 || !(window.zoom > 0)) return;

    const GridRange all{0, 0, (map.tilesWide - 1) / chunkBlocks, (map.tilesHigh - 1) / chunkBlocks};
    focus.follow(window, all, chooseMip(window, all), clock.ms());
    store.beginFrame(focus.farRing(), filter);
    for (int row = focus.visible().top; row <= focus.visible().bottom; ++row)
        for (int column = focus.visible().left; column <= focus.visible().right; ++column)
            store.noteVisible(visible.emplace_back(ChunkKey{focus.mip(), column, row}));
    store.keepToCaps();

    rankPending();
    worker.takeFinished(ready);
    uploadReady(Pass::Holes);
    // While some visible chunk has no image at any mip, the second pass is put off until
    // `uploadDeferred`. Uploads come before the requests below, since each finished job frees a
    // place in `pending`.
    uploadsDeferred = !std::ranges::all_of(visible, [&](ChunkKey key) { return store.anyImage(key); });
    if (!uploadsDeferred) uploadReady(Pass::All);

    if (focus.pausesRequests() || gpu.budget.heldOff()) return;
    requestVisible(map);
    if (focus.tuning.prefetchWhilePanning) requestAhead(map);
}

bool TerrainChunks::hideAll() const {
    return !visible.empty() && std::ranges::all_of(visible, [&](ChunkKey key) {
        const ChunkStore::Chunk* const chunk = store.find(key);
        return chunk && chunk->opaque;
    });
}

bool TerrainChunks::draw(const MapWindow& window, StandIns standIns) {
    drawn.clear();
    bool complete = !visible.empty();
    for (const ChunkKey key : visible) {
        const ChunkStore::Chunk* chunk = store.find(key);
        if (!chunk) complete = false;
        if (!chunk && standIns == StandIns::Draw) chunk = store.standIn(key);
        if (!chunk) continue;
        if (drawChunk(gpu, *chunk, window)) drawn.push_back({0, key.column, key.row});
        else complete = false;
    }
    // TileBatch looks these places up with a binary search.
    std::ranges::sort(drawn);
    return complete;
}

void TerrainChunks::uploadDeferred() {
    if (std::exchange(uploadsDeferred, false)) uploadReady(Pass::All);
}

void TerrainChunks::invalidate(const GridRange& blocks) {
    // The test reaches one block beyond the chunk on each side. A chunk that starts at block
    // `left` is hit by block `left - 1` and by `left + chunkBlocks`, whose texels can show in its
    // border.
    const auto affected = [&](ChunkKey key) {
        const int left = key.column * chunkBlocks, top = key.row * chunkBlocks;
        return left - 1 <= blocks.right && left + chunkBlocks >= blocks.left && top - 1 <= blocks.bottom &&
               top + chunkBlocks >= blocks.top;
    };
    // Jobs under way may hold the old texels, so they go as well as the stored chunks.
    cancelIf(affected);
    store.evictIf(affected);
}

void TerrainChunks::clear() {
    cancelIf([](ChunkKey) { return true; });
    visible.clear();
    drawn.clear();
    store.clear();
}

void TerrainChunks::resetSource() {
    clear();
    worker.reset();
}

// Reduced tiles are dropped after a spell in which nothing was requested or composed. Both limits
// must be met: at 60 frames a second the 120 frames pass in 2 seconds and the 30 seconds decide,
// while at one frame a second the frames decide, after 120 seconds. New work, or the end of a
// spell, starts the count again.
void TerrainChunks::releaseIdleMips() {
    const std::uint64_t count = requested + worker.composedJobs(), now = clock.ms();
    const bool idle = count == activity.count;
    if (idle && (++activity.quietFrames < mipIdleFrames || now - activity.sinceMs < mipIdleMs)) return;
    if (idle && worker.mipBytes() > 0) worker.askToDropMips();
    activity = {count, now, 0};
}

// About one texel for a pixel of the display. Where that takes too much memory, one for a pixel of the
// renderer.
int TerrainChunks::chooseMip(const MapWindow& window, const GridRange& all) const {
    float scaleX = 1, scaleY = 1;
    SDL_RenderGetScale(gpu.renderer(), &scaleX, &scaleY);
    const GridRange range = window.touched(chunkSide, all);
    const auto tooLarge = [&](int mip) {
        return chunkTextureBytes(mip) * range.columns() * range.rows() > store.room();
    };
    // The first loop goes by display pixels, the second by renderer pixels and memory. At zoom 0.2
    // and scale 1, 0.2 passes 0.5 and 0.25 but not 0.125, which gives mip 2. At scale 2 the
    // product 0.4 passes just 0.5 and gives mip 1, and the second loop goes on to mip 2 if the
    // chunks in view exceed the store's room.
    int mip = 0;
    while (mip < coarsestMip && window.zoom * std::max(scaleX, scaleY) <= lowestZoomOf(mip)) ++mip;
    while (mip < coarsestMip && window.zoom <= lowestZoomOf(mip) && tooLarge(mip)) ++mip;
    return mip;
}

// A visible chunk that has an image at another mip is no hole, so it yields to those that would
// show nothing.
Urgency TerrainChunks::urgencyOf(ChunkKey key) const {
    return focus.shows(key) && !store.anyImage(key) ? Urgency::Hole : focus.urgencyOf(key);
}

void TerrainChunks::rankPending() {
    if (pending.empty()) return;
    const std::uint64_t room = store.offviewRoom();
    cancelIf([&](ChunkKey key) {
        const Urgency urgency = urgencyOf(key);
        return urgency == Urgency::Useless || (urgency == Urgency::Far && room < chunkTextureBytes(key.mip));
    });
    // The ticket is shared with the job, so a job already handed to the worker takes the new rank
    // too.
    for (const auto& [key, request] : pending)
        request.ticket->priority.store(focus.priorityOf(key, urgencyOf(key)), std::memory_order_relaxed);
}

void TerrainChunks::uploadReady(Pass pass) {
    if (ready.empty()) return;
    // Ranked afresh, because uploads since the last pass may have filled holes. Among equals the
    // older request goes first.
    std::ranges::sort(ready, {}, [&](const ChunkJob& job) {
        return std::pair(focus.priorityOf(job.key, urgencyOf(job.key)), job.sequence);
    });
    int finished = 0;
    for (auto job = ready.begin(); job != ready.end() && finished < uploadsInAPass;) {
        // A job that has to wait does not stop the pass, as a later one may still be allowed.
        if (!finish(*job, pass)) {
            ++job;
            continue;
        }
        // The key is read before the job is erased from `ready`.
        pending.erase(job->key);
        job = ready.erase(job);
        ++finished;
    }
    worker.setWaiting(ready.size());
}

// Returns false when the job has to wait for a later pass. A chunk that fails is simply asked for again.
bool TerrainChunks::finish(const ChunkJob& job, Pass pass) {
    // A job without texels counts as finished, which frees its key so that `listWishes` can pick
    // it again.
    if (!job.texels) return true;
    const bool fillsHole = urgencyOf(job.key) == Urgency::Hole;
    if (pass == Pass::Holes && !fillsHole) return false;
    if (!budget.allowsChunk(job.bytes(),
                            fillsHole ? UploadBudget::Need::Urgent : UploadBudget::Need::Relaxed))
        return false;
    const std::uint64_t start = clock.ns();
    if (store.upload(job, focus.shows(job.key) ? ChunkStore::Purpose::Visible : ChunkStore::Purpose::Ahead))
        budget.spendOnChunk(job.bytes(), clock.ns() - start);
    return true;
}

void TerrainChunks::requestVisible(const tnt::Map& map) {
    listWishes(focus.visible(), [](ChunkKey) { return true; });
    if (wishes.empty() || !store.couldTake(focus.mip())) return;
    for (const Wish& wish : wishes) {
        // With `pending` full, each further wish must displace a request from outside the view.
        if (pending.size() >= focus.tuning.maxPending && !cancelLeastUrgent()) return;
        request(map, wish);
    }
}

// Only requests outside the view give way.
bool TerrainChunks::cancelLeastUrgent() {
    const auto priority = [](const auto& entry) { return entry.second.ticket->priority.load(); };
    // The largest number is the least urgent. Anything below the first priority of `Near` belongs
    // to a more urgent class and stays.
    const auto least = std::ranges::max_element(pending, {}, priority);
    if (least == pending.end() || priority(*least) < ChunkFocus::firstPriorityOf(Urgency::Near)) return false;
    // The key is captured by value, because `cancelIf` erases the entry that holds it and goes on
    // comparing.
    cancelIf([chosen = least->first](ChunkKey key) { return key == chosen; });
    return true;
}

void TerrainChunks::requestAhead(const tnt::Map& map) {
    listWishes(focus.nearRing(), [&](ChunkKey key) { return focus.liesAhead(key); });
    std::size_t ahead =
        std::ranges::count_if(pending, [](const auto& entry) { return entry.second.prefetch; });
    const ChunkTuning& limits = focus.tuning;
    for (const Wish& wish : wishes) {
        // `ahead` already counts this wish. With three prefetches pending, the fourth needs room
        // for four chunks outside the view, since none of them is in the store yet.
        // `visibleReserve` keeps places free for chunks that come into view.
        if (++ahead > limits.maxPendingPrefetch ||
            pending.size() + limits.visibleReserve >= limits.maxPending ||
            store.offviewRoom() < ahead * chunkTextureBytes(wish.key.mip))
            return;
        request(map, wish);
    }
}

void TerrainChunks::request(const tnt::Map& map, Wish wish) {
    ChunkJob job(map, wish.key);
    job.sequence = ++requested;
    // Priority and pending entry are set before `add`, which gives the job away.
    job.ticket->priority = wish.priority;
    pending[wish.key] = {job.ticket, !focus.shows(wish.key)};
    worker.add(std::move(job));
}

}  // namespace vh::terrain
