#include "client/bodies/shadow_tiles.h"

#include "client/bodies/memory_pressure.h"

#include <algorithm>
#include <bit>

namespace vh::client {
namespace {

constexpr FrameTime tileIdle{31, 2001}, basePageIdle{60, 2000}, extraPageIdle{240, 8000};
constexpr FrameTime shrinkAfter{120, 5000}, migrateAfter{60, 2000}, pressureLasts{300, 10000};
constexpr std::size_t mostSpares = 4, fewRequests = 15, migrationsAFrame = 64;
constexpr std::uint64_t framesBetweenRepacks = 60;

std::int64_t areaOf(PixelSize size) { return std::int64_t{size.w} * size.h; }

std::int64_t paddedArea(std::span<const ShadowTileRequest> requests) {
    std::int64_t area = 0;
    for (const ShadowTileRequest& request : requests)
        area += areaOf({request.pixels.w + 2, request.pixels.h + 2});
    return area;
}

// The smallest page on which each tile fits and three quarters of which hold `area`, as far as the renderer
// allows.
PixelSize pageSizeFor(std::span<const ShadowTileRequest> requests, std::int64_t area, PixelSize largest) {
    PixelSize size{std::min(largest.w, 256), std::min(largest.h, 256)};
    for (const ShadowTileRequest& request : requests) {
        while (size.w < request.pixels.w + 2) size.w = std::min(2 * size.w, largest.w);
        while (size.h < request.pixels.h + 2) size.h = std::min(2 * size.h, largest.h);
    }
    while (3 * areaOf(size) / 4 < area && size != largest)
        size = {std::min(2 * size.w, largest.w), std::min(2 * size.h, largest.h)};
    return size;
}

}  // namespace

void ShadowTiles::releaseTiles(auto&& shouldGo) {
    for (std::size_t index = 0; index < allocator.handles().size(); ++index)
        if (const render::RenderHandle handle = allocator.handles().at(index); handle && shouldGo(handle))
            allocator.release(handle);
}

void ShadowTiles::beginFrame(std::uint64_t nowMs) {
    now = {now.frames + 1, nowMs};
    if (memoryIsShort(gpu.budget)) {
        spares.clear();
        if (pages.size() > basePages) {
            reset();
            pressureEnds = {now.frames + pressureLasts.frames, now.ms + pressureLasts.ms};
        }
    }
    releaseTiles([&](render::RenderHandle handle) { return now.isAtLeast(tileIdle, tile(handle).lastUsed); });
    for (std::size_t page = 0; page < pages.size(); ++page)
        if (allocator.usage(page).allocations > 0) pages[page].lastUsed = now;
    while (!pages.empty() &&
           now.isAtLeast(pages.size() > basePages ? extraPageIdle : basePageIdle, pages.back().lastUsed))
        retireLastPage();
}

const char* ShadowTiles::place(Requests requests, PixelSize largestPage) {
    fitPageSize(requests, largestPage);
    const std::int64_t area = paddedArea(requests);
    if (area > areaOf(size) * static_cast<std::int64_t>(pageLimit())) return "tile area exceeds page limit";

    // When nearly all tiles have to be drawn again anyway, moving them costs nothing.
    budgetRefused = false;
    const std::size_t unchanged = keepFittingTiles(requests);
    const std::size_t changed = requests.size() > fewRequests ? requests.size() - unchanged : 0;
    const bool allChanged = changed == requests.size();
    const bool worthRepacking = allChanged || (10 * changed >= 9 * requests.size() && isWasteful(area));
    if (!worthRepacking && placeHomeless(requests)) {
        emptyLastPage(requests);
        return nullptr;
    }
    if ((!allChanged && repack(requests, Heights::InClasses)) || repack(requests, Heights::Exact))
        return nullptr;
    allocator.releaseAll();
    return budgetRefused ? "VRAM budget reached" : "page limit reached";
}

void ShadowTiles::reset() { resize({}); }

void ShadowTiles::setScaleMode(SDL_ScaleMode mode) {
    if (std::exchange(scaleMode, mode) == mode) return;
    for (const Page& page : pages) SDL_SetTextureScaleMode(page.texture.get(), mode);
}

void ShadowTiles::fitPageSize(Requests requests, PixelSize largest) {
    const std::int64_t area = paddedArea(requests);
    const PixelSize needed = pageSizeFor(requests, area, largest),
                    ample = pageSizeFor(requests, 2 * area, largest);
    if (needed.w > size.w || needed.h > size.h)
        resize({std::max(size.w, needed.w), std::max(size.h, needed.h)});
    else if (size.w <= ample.w && size.h <= ample.h) lastWellSized = now;
    else if (now.isAtLeast(shrinkAfter, lastWellSized))
        resize({std::min(size.w, ample.w), std::min(size.h, ample.h)});
}

void ShadowTiles::resize(PixelSize newSize) {
    size = newSize;
    pages.clear();
    spares.clear();
    allocator.reset(size.w, size.h);
    lastWellSized = lastWellFilled = now;
}

// Pages beyond the first few are a luxury, and leave a quarter of the memory to others.
bool ShadowTiles::addPage() {
    if (pages.size() >= pageLimit()) return false;
    Texture texture;
    if (!spares.empty()) {
        texture = std::move(spares.back());
        spares.pop_back();
    } else {
        const auto bytes = static_cast<std::uint64_t>(4 * areaOf(size));
        if (gpu.budget.admits(bytes) &&
            (pages.size() < basePages || gpu.budget.bytes() + bytes <= gpu.budget.cap() / 4 * 3)) {
            texture = gpu.create(size.w, size.h, SDL_TEXTUREACCESS_TARGET);
            if (!texture) gpu.budget.noteFail();
        }
    }
    budgetRefused |= !texture;
    if (!texture) return false;
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), scaleMode);
    pages.push_back({std::move(texture), now});
    allocator.addPage();
    return true;
}

void ShadowTiles::retireLastPage() {
    if (spares.size() < mostSpares) spares.push_back(std::move(pages.back().texture));
    pages.pop_back();
    allocator.dropLastPage();
}

std::size_t ShadowTiles::pageLimit() {
    return gpu.budget.underStress() || !now.isAtLeast({}, pressureEnds) ? basePages : mostPages;
}

// Lists the requests that need a new tile. Returns the number of those whose tile holds the right picture
// already.
std::size_t ShadowTiles::keepFittingTiles(Requests requests) {
    std::size_t unchanged = 0;
    homeless.clear();
    for (std::size_t i = 0; i < requests.size(); ++i) {
        const ShadowTileRequest& request = requests[i];
        const render::RenderHandle handle = request.geom->shadowTile;
        if (allocator.handles().valid(handle)) {
            const SDL_Rect own = allocator.at(handle).rect;
            const int width = request.pixels.w + 2;
            if (own.w >= width && own.h >= request.pixels.h + 2 &&
                3 * width * heightClass(request) >= 2 * own.w * own.h) {
                tile(handle).lastUsed = now;
                unchanged += tile(handle).content == request.stamp;
                continue;
            }
            allocator.release(handle);
        }
        homeless.push_back(i);
    }
    return unchanged;
}

bool ShadowTiles::isWasteful(std::int64_t neededArea) const {
    std::int64_t pagesInUse = 0, shelfArea = 0, usedArea = 0;
    for (std::size_t page = 0; page < pages.size(); ++page) {
        pagesInUse += allocator.usage(page).allocations > 0;
        shelfArea += allocator.usage(page).shelfArea;
        usedArea += allocator.usage(page).usedArea;
    }
    return 5 * neededArea / 4 <= (pagesInUse - 1) * areaOf(size) || 4 * usedArea < 3 * shelfArea;
}

// Returns false when everything should be packed anew.
bool ShadowTiles::placeHomeless(Requests requests) {
    sortHomeless(requests);
    bool evicted = false;
    for (const std::uint64_t word : homeless) {
        const ShadowTileRequest& request = requests[static_cast<std::uint32_t>(word)];
        const auto tryToPlace = [&] { return assign(request, heightClass(request), Rule::BestFit); };
        if (tryToPlace()) continue;
        if (!std::exchange(evicted, true)) {
            releaseTiles(
                [&](render::RenderHandle handle) { return tile(handle).lastUsed.frames != now.frames; });
            if (tryToPlace()) continue;
        }
        const bool crowded = 4 * paddedArea(requests) > 3 * areaOf(size) * std::ssize(pages);
        const bool mayRepack = now.frames - lastForcedRepack >= framesBetweenRepacks;
        if ((crowded || !mayRepack) && addPage() && tryToPlace()) continue;
        lastForcedRepack = now.frames;
        return false;
    }
    return true;
}

bool ShadowTiles::repack(Requests requests, Heights heights) {
    allocator.releaseAll();
    homeless.resize(requests.size());
    for (std::size_t i = 0; i < requests.size(); ++i) homeless[i] = i;
    sortHomeless(requests);
    return std::ranges::all_of(homeless, [&](std::uint64_t word) {
        const ShadowTileRequest& request = requests[static_cast<std::uint32_t>(word)];
        const int height = heights == Heights::InClasses ? heightClass(request) : request.pixels.h + 2;
        return assign(request, height, Rule::Sequential) ||
               (addPage() && assign(request, height, Rule::Sequential));
    });
}

// When the other pages could take everything twice over, the tiles of the last move there, a few in each
// frame.
void ShadowTiles::emptyLastPage(Requests requests) {
    const std::size_t last = pages.size() - 1;
    std::int64_t usedArea = 0;
    for (std::size_t page = 0; page <= last; ++page) usedArea += allocator.usage(page).usedArea;
    if (allocator.usage(last).allocations == 0 ||
        static_cast<std::int64_t>(last) * areaOf(size) < 2 * usedArea)
        lastWellFilled = now;
    if (!now.isAtLeast(migrateAfter, lastWellFilled)) return;

    std::size_t moved = 0;
    for (const ShadowTileRequest& request : requests) {
        const render::RenderHandle old = request.geom->shadowTile;
        if (allocator.at(old).page != last) continue;
        if (!assign(request, heightClass(request), Rule::BestFit, last)) {
            lastWellFilled = now;
            return;
        }
        allocator.release(old);
        if (++moved == migrationsAFrame) return;
    }
}

bool ShadowTiles::assign(const ShadowTileRequest& request, int height, Rule rule, std::size_t limit) {
    const render::RenderHandle handle = allocator.allocate(request.pixels.w + 2, height, rule, limit);
    if (!handle) return false;
    if (tiles.size() <= handle.index) tiles.resize(handle.index + 1);
    tile(handle) = {{}, now};
    request.geom->shadowTile = handle;
    return true;
}

// Tallest first, then widest.
void ShadowTiles::sortHomeless(Requests requests) {
    for (std::uint64_t& word : homeless) {
        const SDL_Rect pixels = requests[word].pixels;
        word |= static_cast<std::uint64_t>(0xFFFF - pixels.h) << 48 |
                static_cast<std::uint64_t>(0xFFFF - pixels.w) << 32;
    }
    std::ranges::sort(homeless);
}

// Heights are rounded up by an eighth at most, so that similar tiles share shelves and a shadow can grow a
// little.
int ShadowTiles::heightClass(const ShadowTileRequest& request) const {
    const int step =
        std::max(2, static_cast<int>(std::bit_floor(static_cast<unsigned>(request.pixels.h) + 1) / 8));
    return std::min((request.pixels.h + 2 + step - 1) / step * step, size.h);
}

}  // namespace vh::client
