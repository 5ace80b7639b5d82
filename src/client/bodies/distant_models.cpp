#include "client/bodies/distant_models.h"

#include "client/art/palette_sheets.h"
#include "client/bodies/geometry_builder.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vh::client {
namespace {

constexpr float nearestZoom = 0.6F, largestBody = 28;
constexpr std::size_t fewestVertices = 96, mostBakes = 128;
constexpr std::uint64_t freshMs = 66, sweepEvery = 60, idleFrames = 120;
// A picture lies this far inside its tile, and its quad shows one pixel of that margin.
constexpr int margin = 2;

bool takesPages(const Gpu& gpu) {
    const auto fits = [](int limit) { return limit == 0 || limit >= DistantPages::side; };
    return gpu.accelerated() && SDL_RenderTargetSupported(gpu.renderer()) && fits(gpu.largestTexture().w) &&
           fits(gpu.largestTexture().h);
}

}  // namespace

int DistantPages::takeSlot(Gpu& gpu) {
    auto page =
        std::ranges::find_if(pages, [](const Page& each) { return each.texture && !each.used.all(); });
    if (page == pages.end()) {
        page = std::ranges::find_if(pages, [](const Page& each) { return !each.texture; });
        if (page == pages.end() || !create(gpu, *page)) return -1;
    }
    int tile = 0;
    while (page->used[tile]) ++tile;
    page->used.set(tile);
    return static_cast<int>(page - pages.begin()) * tiles + tile;
}

bool DistantPages::create(Gpu& gpu, Page& page) {
    if (blendRefused || !gpu.budget.admits(4 * side * side)) return false;
    Texture texture = gpu.create(side, side, SDL_TEXTUREACCESS_TARGET);
    if (!texture) {
        gpu.budget.noteFail();
        return false;
    }
    blendRefused = SDL_SetTextureBlendMode(texture.get(), premultipliedBlendMode()) != 0;
    if (blendRefused) return false;
    SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeLinear);
    page.texture = std::move(texture);
    return true;
}

void DistantPages::releaseEmptyPages() {
    for (Page& page : pages)
        if (page.used.none()) page.texture.reset();
}

int DistantPages::sparsePage() const {
    int last = mostPages - 1;
    while (last > 0 && !pages[last].texture) --last;
    std::size_t room = 0;
    for (int i = 0; i < last; ++i) room += pages[i].texture ? tiles - pages[i].used.count() : 0;
    return last > 0 && pages[last].used.count() <= std::min<std::size_t>(room, tiles / 4) ? last : -1;
}

void DistantModels::beginFrame(float zoom, std::uint64_t nowMs) {
    now = {now.frames + 1, nowMs};
    view[0] = zoom;
    SDL_RenderGetScale(gpu.renderer(), &view[1], &view[2]);
    possible = zoom <= nearestZoom && view[1] > 0 && view[2] > 0 && !pages.unsupported() && takesPages(gpu);
    counted = {};
    if (now.frames % sweepEvery == 0) sweep();
}

bool DistantModels::holds(const UnitGeom& geom) const {
    if (!isCandidate(geom) || geom.handle.index >= entries.size()) return false;
    const Entry& entry = entries[geom.handle.index];
    return entry.owner == geom.handle && entry.valid && entry.view == view && isYoung(entry);
}

void DistantModels::prepare(std::span<const GeometryPool::Claim> claims, GeometryBuilder& builder,
                            const BuildContext& inFull) {
    bakes.clear();
    for (const GeometryPool::Claim& claim : claims) {
        UnitGeom& geom = *claim.geom;
        geom.impostor.texture = nullptr;
        if (!isCandidate(geom)) continue;
        Entry& entry = entryOf(geom);
        entry.valid &= entry.view == view && (entry.bakedStamp == geom.stamp || isYoung(entry));
        if (entry.valid) {
            ++(entry.bakedStamp == geom.stamp ? counted.hits : counted.staleReuses);
            continue;
        }
        if (geom.distant()) builder.buildUnitGeom(inFull, *claim.unit, geom);
        if (bakes.size() < mostBakes && entry.refusedStamp != geom.stamp) requestBake(entry, geom);
    }
    if (!possible) return;
    bakeAll();
    for (const GeometryPool::Claim& claim : claims)
        if (isCandidate(*claim.geom)) show(entryOf(*claim.geom), *claim.geom, builder);
}

void DistantModels::clear() {
    entries.clear();
    pages = {};
}

bool DistantModels::isCandidate(const UnitGeom& geom) const {
    return possible && geom.mayBeDistant && geom.vertices.size() >= fewestVertices;
}

bool DistantModels::isYoung(const Entry& entry) const { return now.ms - entry.bakedAtMs <= freshMs; }

DistantModels::Entry& DistantModels::entryOf(const UnitGeom& geom) {
    if (geom.handle.index >= entries.size()) entries.resize(geom.handle.index + 1);
    Entry& entry = entries[geom.handle.index];
    if (entry.owner != geom.handle) forget(entry);
    entry.owner = geom.handle;
    entry.lastSeen = now.frames;
    return entry;
}

void DistantModels::requestBake(Entry& entry, const UnitGeom& geom) {
    constexpr float largestPicture = DistantPages::tileSide - 2 * margin;
    const Extent body = geom.bounds();
    const float width = std::ceil(body.width() * view[1]), height = std::ceil(body.height() * view[2]);
    const bool fits = body.width() <= largestBody && body.height() <= largestBody && width >= 1 &&
                      height >= 1 && width <= largestPicture && height <= largestPicture;
    if (!fits || geom.look.reveal < 1 || geom.look.alpha < 255) {
        entry.refusedStamp = geom.stamp;
        return;
    }
    if (entry.slot < 0) entry.slot = pages.takeSlot(gpu);
    if (entry.slot < 0) return;

    entry.view = view;
    entry.bakedAtMs = now.ms;
    entry.bakedStamp = geom.stamp;
    entry.offset = {body.left - geom.anchor.x - 1 / view[1], body.top - geom.anchor.y - 1 / view[2]};
    entry.size = {static_cast<int>(width) + 2, static_cast<int>(height) + 2};
    bakes.push_back({entry.slot, &geom, {body.left, body.top}});
}

void DistantModels::bakeAll() {
    if (bakes.empty()) return;
    std::ranges::sort(bakes, {}, &Bake::slot);
    const RenderState kept(gpu);
    for (const Bake& request : bakes) entries[request.geom->handle.index].valid = bake(request);
    counted.bakes = bakes.size();
}

bool DistantModels::bake(const Bake& request) {
    SDL_Renderer* renderer = gpu.renderer();
    const SDL_Rect tile = DistantPages::tileOf(request.slot);
    SDL_Texture* page = pages.textureOf(request.slot);
    if (SDL_GetRenderTarget(renderer) != page && SDL_SetRenderTarget(renderer, page) != 0) return false;
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0);
    bool drawn = SDL_RenderFillRect(renderer, &tile) == 0;

    moved = request.geom->vertices;
    for (SDL_Vertex& vertex : moved)
        vertex.position = {
            (vertex.position.x - request.corner.x) * view[1] + static_cast<float>(tile.x + margin),
            (vertex.position.y - request.corner.y) * view[2] + static_cast<float>(tile.y + margin)};
    forEachRun(request.geom->runs, moved, [&](SDL_Texture* texture, std::span<const SDL_Vertex> run) {
        if (texture) drawn = drawn && sheets.drawModelRun(texture, run);
    });
    return drawn;
}

void DistantModels::show(const Entry& entry, UnitGeom& geom, GeometryBuilder& builder) const {
    if (!entry.valid) return;
    constexpr float side = DistantPages::side;
    const SDL_Rect tile = DistantPages::tileOf(entry.slot);
    const auto quad = texturedQuad({geom.anchor.x + entry.offset.x, geom.anchor.y + entry.offset.y,
                                    entry.size.w / view[1], entry.size.h / view[2]},
                                   {(tile.x + margin - 1) / side, (tile.y + margin - 1) / side,
                                    entry.size.w / side, entry.size.h / side},
                                   pureWhite);
    const bool same = std::memcmp(quad.data(), geom.impostor.quad.data(), sizeof(quad)) == 0;
    geom.impostor = {pages.textureOf(entry.slot), quad, same ? geom.impostor.stamp : builder.nextStamp()};
}

// The few pictures on a page that is hardly needed are simply baked again elsewhere.
void DistantModels::sweep() {
    for (Entry& entry : entries)
        if (now.frames - entry.lastSeen > idleFrames) forget(entry);
    pages.releaseEmptyPages();
    const int sparse = pages.sparsePage();
    for (Entry& entry : entries)
        if (entry.slot >= 0 && entry.slot / DistantPages::tiles == sparse) forget(entry);
    pages.releaseEmptyPages();
}

void DistantModels::forget(Entry& entry) {
    if (entry.slot >= 0) pages.releaseSlot(entry.slot);
    entry = {};
}

}  // namespace vh::client
