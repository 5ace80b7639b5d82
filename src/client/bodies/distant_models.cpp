#include "client/bodies/distant_models.h"

#include "client/art/palette_sheets.h"
#include "client/bodies/geometry_builder.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace vh::client {
namespace {

constexpr float nearestZoom = 0.6F, largestBody = 28;
constexpr std::size_t fewestVertices = 96, fewestBakes = 128;
constexpr std::uint64_t sweepEvery = 60, idleFrames = 120;
// A picture serves for four frames at sixty a second, however the clock rounds them. Each frame makes the
// share of pictures that its own time is of that, so that no frame has more to do than another and a crowd
// does not change its looks in step. A slow frame is not made slower still by more than three eighths.
constexpr std::uint64_t freshMs = 64, longestShareMs = 24;
// A picture lies this far inside its tile. Its quad shows half of that, all that the filter can spread it to.
constexpr int margin = 1;
constexpr float rim = 0.5F;

// A body that does not begin on a whole pixel reaches into one more.
int tileSideFor(float scale) {
    constexpr int small = DistantPages::smallestTile;
    return largestBody * scale + 1 + 2 * margin <= small ? small : 2 * small;
}

bool isSamePoint(SDL_FPoint a, SDL_FPoint b) { return a.x == b.x && a.y == b.y; }
bool isWhole(float pixels) { return std::abs(pixels - std::round(pixels)) < 0.02F; }

bool takesPages(const Gpu& gpu) {
    const auto fits = [](int limit) { return limit == 0 || limit >= DistantPages::side; };
    return gpu.accelerated() && SDL_RenderTargetSupported(gpu.renderer()) && fits(gpu.largestTexture().w) &&
           fits(gpu.largestTexture().h);
}

}  // namespace

int DistantPages::takeSlot(Gpu& gpu) {
    auto page = std::ranges::find_if(
        pages, [&](const Page& each) { return each.texture && each.count < tilesOfPage(); });
    if (page == pages.end()) {
        page = std::ranges::find_if(pages, [](const Page& each) { return !each.texture; });
        if (page == pages.end() || !create(gpu, *page)) return -1;
    }
    int& tile = page->firstFree;
    while (page->used[tile]) ++tile;
    page->used.set(tile);
    ++page->count;
    return static_cast<int>(page - pages.begin()) * mostTiles + tile;
}

void DistantPages::releaseSlot(int slot) {
    Page& page = pages[pageOf(slot)];
    page.used.reset(slot % mostTiles);
    page.firstFree = std::min(page.firstFree, slot % mostTiles);
    --page.count;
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
        if (page.count == 0) page.texture.reset();
}

int DistantPages::sparsePage() const {
    int last = mostPages - 1;
    while (last > 0 && !pages[last].texture) --last;
    int room = 0;
    for (int i = 0; i < last; ++i) room += pages[i].texture ? tilesOfPage() - pages[i].count : 0;
    return last > 0 && pages[last].count <= std::min(room, tilesOfPage() / 4) ? last : -1;
}

void DistantModels::beginFrame(float zoom, std::uint64_t nowMs) {
    sinceLastMs = nowMs - now.ms;
    now = {now.frames + 1, nowMs};
    const View before = std::exchange(view, {zoom});
    SDL_RenderGetScale(gpu.renderer(), &view[1], &view[2]);
    viewIsSteady = view == before;
    possible = zoom <= nearestZoom && view[1] > 0 && view[2] > 0 && !pages.unsupported() && takesPages(gpu);
    counted = {};
    if (const int side = tileSideFor(std::max(view[1], view[2])); side != pages.sideOfTile()) {
        entries.clear();
        pages = DistantPages(side);
    }
    if (now.frames % sweepEvery == 0) sweep();
}

bool DistantModels::holds(const UnitGeom& geom) const {
    return isCandidate(geom) && geom.handle.index < entries.size() &&
           entries[geom.handle.index].owner == geom.handle && isGood(entries[geom.handle.index], geom);
}

void DistantModels::prepare(std::span<const GeometryPool::Claim> claims, GeometryBuilder& builder,
                            const BuildContext& inFull) {
    const std::size_t share = candidates * std::min(sinceLastMs, longestShareMs) / freshMs + 1;
    const std::size_t mostBakes = viewIsSteady ? std::max(fewestBakes, share) : 0;  // else it serves once
    candidates = 0;
    bakes.clear();
    for (const GeometryPool::Claim& claim : claims) {
        UnitGeom& geom = *claim.geom;
        geom.impostor.texture = nullptr;
        if (!isCandidate(geom)) continue;
        ++candidates;
        Entry& entry = entryOf(geom);
        // Between a picture and its body one sees a difference, so a unit that has had one until now keeps
        // one.
        const bool hadPicture = entry.valid && now.ms - entry.bakedAtMs <= 2 * freshMs;
        const bool mayBake = viewIsSteady && (hadPicture || bakes.size() < mostBakes);
        entry.rests = isSamePoint(std::exchange(entry.anchor, geom.anchor), geom.anchor);
        entry.valid = isGood(entry, geom);
        if (entry.valid && !(mayBake && isBlurred(entry, geom))) {
            ++(entry.bakedStamp == geom.shapeStamp ? counted.hits : counted.staleReuses);
            show(entry, geom);
            continue;
        }
        if (geom.distant()) builder.buildUnitGeom(inFull, *claim.unit, geom);
        if (mayBake) requestBake(entry, geom);
    }
    bakeAll();
}

void DistantModels::clear() {
    entries.clear();
    pages = DistantPages(pages.sideOfTile());
}

void DistantModels::trim(render::RetainedLists& retained) {
    retained.trimToUse(moved, std::exchange(mostMoved, 0));
    retained.trim(bakes, tiles, pieces);
}

bool DistantModels::isCandidate(const UnitGeom& geom) const {
    return possible && geom.mayBeDistant && geom.vertices.size() >= fewestVertices;
}

bool DistantModels::isGood(const Entry& entry, const UnitGeom& geom) const {
    return entry.valid && entry.view == view &&
           (entry.bakedStamp == geom.shapeStamp || now.ms - entry.bakedAtMs <= freshMs);
}

// A unit that moves slides smoothly over the pixels of the screen. Between them, one that has stopped there
// would stay blurred.
bool DistantModels::isBlurred(const Entry& entry, const UnitGeom& geom) const {
    return entry.rests && entry.bakedStamp == geom.shapeStamp &&
           !(isWhole((geom.anchor.x + entry.offset.x) * view[1]) &&
             isWhole((geom.anchor.y + entry.offset.y) * view[2]));
}

DistantModels::Entry& DistantModels::entryOf(const UnitGeom& geom) {
    if (geom.handle.index >= entries.size()) entries.resize(geom.handle.index + 1);
    Entry& entry = entries[geom.handle.index];
    if (entry.owner != geom.handle) {
        forget(entry);
        entry.anchor = geom.anchor;
    }
    entry.owner = geom.handle;
    entry.lastSeen = now.frames;
    return entry;
}

void DistantModels::requestBake(Entry& entry, UnitGeom& geom) {
    if (entry.refusedStamp == geom.shapeStamp && entry.view == view) return;
    entry.view = view;
    const float largestPicture = static_cast<float>(pages.sideOfTile() - 2 * margin);
    const Extent body = geom.bounds();
    // A unit at rest lies on the pixels of the screen, so that its picture shows exactly what the body would.
    // The picture of one that moves begins at the body's edge, or each new one would be sharp for a moment.
    SDL_FPoint corner{body.left * view[1], body.top * view[2]};
    if (entry.rests) corner = {std::floor(corner.x), std::floor(corner.y)};
    const float width = std::ceil(body.right * view[1] - corner.x),
                height = std::ceil(body.bottom * view[2] - corner.y);
    const bool fits = body.width() <= largestBody && body.height() <= largestBody && width >= 1 &&
                      height >= 1 && width <= largestPicture && height <= largestPicture;
    if (!fits || geom.look.reveal < 1 || geom.look.alpha < 255) {
        entry.refusedStamp = geom.shapeStamp;
        return;
    }
    if (entry.slot < 0) entry.slot = pages.takeSlot(gpu);
    if (entry.slot < 0) return;

    corner = {corner.x / view[1], corner.y / view[2]};
    entry.bakedAtMs = now.ms;
    entry.bakedStamp = geom.shapeStamp;
    entry.offset = {corner.x - geom.anchor.x, corner.y - geom.anchor.y};
    entry.size = {static_cast<int>(width), static_cast<int>(height)};
    bakes.push_back({entry.slot, &geom, corner});
}

void DistantModels::bakeAll() {
    if (bakes.empty()) return;
    counted.bakes = bakes.size();
    std::ranges::sort(bakes, {}, &Bake::slot);
    const RenderState kept(gpu);
    for (auto first = bakes.begin(); first != bakes.end();) {
        const auto end = std::find_if(first, bakes.end(), [&](const Bake& bake) {
            return DistantPages::pageOf(bake.slot) != DistantPages::pageOf(first->slot);
        });
        const bool baked = bakePage({first, end});
        for (; first != end; ++first) {
            Entry& entry = entries[first->geom->handle.index];
            entry.valid = baked;
            if (baked) show(entry, *first->geom);
        }
    }
}

// Tiles do not touch each other, so runs of different bodies go out together where their texture is the same.
bool DistantModels::bakePage(std::span<const Bake> ofPage) {
    SDL_Renderer* renderer = gpu.renderer();
    SDL_Texture* page = pages.textureOf(ofPage.front().slot);
    tiles.clear();
    pieces.clear();
    for (const Bake& bake : ofPage) {
        tiles.push_back(pages.tileOf(bake.slot));
        std::size_t layer = 0;
        forEachRun(bake.geom->runs, bake.geom->vertices,
                   [&](SDL_Texture* texture, std::span<const SDL_Vertex> run) {
                       if (texture) pieces.push_back({layer++, texture, &bake, run});
                   });
    }
    std::ranges::sort(pieces, {}, [](const Piece& piece) { return std::tuple(piece.layer, piece.texture); });
    moveToTiles();

    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0);
    bool drawn = SDL_SetRenderTarget(renderer, page) == 0 &&
                 SDL_RenderFillRects(renderer, tiles.data(), static_cast<int>(tiles.size())) == 0;
    for (std::size_t i = 0; i < pieces.size() && drawn;) {
        const Piece& first = pieces[i];
        std::size_t count = 0;
        for (; i < pieces.size() && pieces[i].layer == first.layer && pieces[i].texture == first.texture; ++i)
            count += pieces[i].vertices.size();
        drawn = sheets.drawModelRun(first.texture, {moved.data() + first.to, count});
    }
    return drawn;
}

void DistantModels::moveToTiles() {
    std::size_t count = 0;
    for (Piece& piece : pieces) {
        piece.to = count;
        count += piece.vertices.size();
    }
    mostMoved = std::max(mostMoved, count);
    if (moved.size() < count) {
        moved = {};
        moved.resize(count + count / 16);
    }
    plan.run(
        pool, pieces.size(), [&](std::size_t i) { return 40 + 3 * pieces[i].vertices.size(); },
        [&](std::size_t first, std::size_t end) {
            for (const Piece& piece : std::span(pieces).subspan(first, end - first)) {
                const SDL_Rect tile = pages.tileOf(piece.bake->slot);
                const SDL_FPoint corner = piece.bake->corner;
                const float x = static_cast<float>(tile.x + margin), y = static_cast<float>(tile.y + margin);
                SDL_Vertex* to = moved.data() + piece.to;
                for (const SDL_Vertex& vertex : piece.vertices)
                    *to++ = {{(vertex.position.x - corner.x) * view[1] + x,
                              (vertex.position.y - corner.y) * view[2] + y},
                             vertex.color,
                             vertex.tex_coord};
            }
        });
}

void DistantModels::show(const Entry& entry, UnitGeom& geom) const {
    constexpr float side = DistantPages::side;
    const SDL_Rect tile = pages.tileOf(entry.slot);
    const SDL_FPoint corner{geom.anchor.x + entry.offset.x, geom.anchor.y + entry.offset.y};
    const float width = entry.size.w + 2 * rim, height = entry.size.h + 2 * rim;
    geom.impostor = {
        pages.textureOf(entry.slot),
        texturedQuad(
            {corner.x - rim / view[1], corner.y - rim / view[2], width / view[1], height / view[2]},
            {(tile.x + margin - rim) / side, (tile.y + margin - rim) / side, width / side, height / side},
            pureWhite)};
}

// The few pictures on a page that is hardly needed are simply baked again elsewhere.
void DistantModels::sweep() {
    for (Entry& entry : entries)
        if (now.frames - entry.lastSeen > idleFrames) forget(entry);
    pages.releaseEmptyPages();
    const int sparse = pages.sparsePage();
    for (Entry& entry : entries)
        if (entry.slot >= 0 && DistantPages::pageOf(entry.slot) == sparse) forget(entry);
    pages.releaseEmptyPages();
}

void DistantModels::forget(Entry& entry) {
    if (entry.slot >= 0) pages.releaseSlot(entry.slot);
    entry = {};
}

}  // namespace vh::client
