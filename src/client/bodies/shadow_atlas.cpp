#include "client/bodies/shadow_atlas.h"

#include "client/art/shadow_masks.h"
#include "client/gl/geometry_submit.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

constexpr int widestPage = 2048, smallestPage = 16;
// A float holds the place of a shadow to a small part of a pixel only. Rounding it to these steps lets a move
// by whole pixels be recognised as one.
constexpr float stepsInAPixel = 64;

int pageSide(int rendererLimit) {
    return rendererLimit > 0 ? std::min(rendererLimit, widestPage) : widestPage;
}

// The pixels that a shadow covers along one axis of the output.
struct Stretch {
    double first, end, origin;

    Stretch(float least, float most, float scale, float at)
        : origin(std::floor(double{at} * stepsInAPixel + 0.5) / stepsInAPixel) {
        first = std::floor(origin + least * scale);
        end = std::max(std::ceil(origin + most * scale), first + 1);
    }
    bool isSane() const { return std::abs(first) < (1 << 30) && std::abs(end) < (1 << 30); }
};

}  // namespace

SDL_FPoint ShadowAtlas::Redraw::operator()(SDL_FPoint point) const {
    const ShadowTileStamp& stamp = request->stamp;
    return {point.x * stamp.scaleX + stamp.originX + static_cast<float>(corner.x),
            point.y * stamp.scaleY + stamp.originY + static_cast<float>(corner.y)};
}

void ShadowAtlas::pass(std::span<const GeometryPool::Claim> claims, std::uint64_t nowMs) {
    tiles.beginFrame(nowMs);
    drawn = mostPoints = 0;
    for (const GeometryPool::Claim& claim : claims) claim.geom->shadowPage = nullptr;
    const char* failure = update(claims);
    lastStatus = failure ? failure : "active";
}

void ShadowAtlas::trim(render::RetainedLists& retained) {
    retained.trimToUse(opaque, mostPoints);
    retained.trim(requests, redraws, toClear, masked);
    tiles.trim(retained);
}

const char* ShadowAtlas::update(std::span<const GeometryPool::Claim> claims) {
    if (!gpu.accelerated() || !SDL_RenderTargetSupported(gpu.renderer()))
        return "renderer has no accelerated targets";
    SDL_RenderGetScale(gpu.renderer(), &scale.x, &scale.y);
    if (!(scale.x > 0 && scale.y > 0)) return "invalid output scale";
    const PixelSize largest{pageSide(gpu.largestTexture().w), pageSide(gpu.largestTexture().h)};
    if (std::min(largest.w, largest.h) < smallestPage) return "renderer target size too small";

    requests.clear();
    for (const GeometryPool::Claim& claim : claims)
        if (const char* failure = request(*claim.geom, largest)) return failure;
    if (requests.empty()) return "no visible unit shadows";
    if (const char* failure = tiles.place(requests, largest)) return failure;

    for (std::size_t page = 0; page < tiles.layout().pageCount(); ++page) {
        if (drawPage(page)) continue;
        tiles.reset();
        return "target draw operation failed";
    }
    for (const ShadowTileRequest& placed : requests) publish(placed);
    return nullptr;
}

const char* ShadowAtlas::request(UnitGeom& geom, PixelSize largestPage) {
    if (geom.shadow.empty()) return nullptr;
    for (const TextureRun& run : geom.shadow.runs)
        if (!masks.coverageOf(run.texture)) return "coverage texture unavailable";

    const Extent& extent = geom.shadow.extent;
    const ScreenPlace place = geom.shadowPlace;
    const SDL_FPoint zoom{place.scale * scale.x, place.scale * scale.y};
    const Stretch across(extent.left, extent.right, zoom.x, place.origin.x * scale.x);
    const Stretch down(extent.top, extent.bottom, zoom.y, place.origin.y * scale.y);
    if (!across.isSane() || !down.isSane()) return "invalid projected bounds";
    const SDL_Rect pixels{static_cast<int>(across.first), static_cast<int>(down.first),
                          static_cast<int>(across.end - across.first),
                          static_cast<int>(down.end - down.first)};
    if (pixels.w > largestPage.w - 2 || pixels.h > largestPage.h - 2) return "shadow exceeds bounded page";

    requests.push_back({&geom,
                        pixels,
                        {geom.shadowStamp, zoom.x, zoom.y, static_cast<float>(across.origin - across.first),
                         static_cast<float>(down.origin - down.first)}});
    return nullptr;
}

bool ShadowAtlas::drawPage(std::size_t page) {
    redraws.clear();
    toClear.clear();
    std::size_t points = 0;
    for (const ShadowTileRequest& each : requests) {
        const render::RenderHandle handle = each.geom->shadowTile;
        const auto& [tilePage, rect] = tiles.layout().at(handle);
        if (tilePage != page || std::exchange(tiles.tile(handle).content, each.stamp) == each.stamp) continue;
        redraws.push_back({&each, {rect.x + 1, rect.y + 1}, points});
        toClear.push_back({rect.x, rect.y, each.pixels.w + 2, each.pixels.h + 2});
        points += each.geom->shadow.opaque.size();
    }
    if (redraws.empty()) return true;
    drawn += redraws.size();

    const RenderState kept(gpu);
    SDL_Renderer* renderer = gpu.renderer();
    if (SDL_SetRenderTarget(renderer, tiles.texture(page)) != 0) return false;
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0);
    const int failed = redraws.size() == tiles.layout().usage(page).allocations
                           ? SDL_RenderClear(renderer)
                           : SDL_RenderFillRects(renderer, toClear.data(), static_cast<int>(toClear.size()));
    return failed == 0 && drawOpaque(points) && drawMasked();
}

bool ShadowAtlas::drawOpaque(std::size_t pointCount) {
    mostPoints = std::max(mostPoints, pointCount);
    if (opaque.size() < pointCount) {
        opaque = {};
        opaque.resize(pointCount + pointCount / 4);
    }
    const auto pointsOf = [&](std::size_t i) -> const auto& {
        return redraws[i].request->geom->shadow.opaque;
    };
    plan.run(
        pool, redraws.size(), [&](std::size_t i) { return 1.6 * static_cast<double>(pointsOf(i).size()); },
        [&](std::size_t first, std::size_t end) {
            for (std::size_t i = first; i < end; ++i)
                std::ranges::transform(pointsOf(i), opaque.data() + redraws[i].firstPoint, redraws[i]);
        });
    return submit.drawBlack({opaque.data(), pointCount});
}

// Nearly always all masks lie on one page, and so go out in one call.
bool ShadowAtlas::drawMasked() {
    bool good = true;
    SDL_Texture* open = nullptr;
    const auto flush = [&] {
        good = good && submit.draw(masks.coverageOf(open), masked);
        masked.clear();
    };
    for (const Redraw& redraw : redraws) {
        const ShadowShape& shadow = redraw.request->geom->shadow;
        forEachRun(shadow.runs, shadow.masked, [&](SDL_Texture* mask, std::span<const SDL_Vertex> run) {
            if (mask != open) flush();
            open = mask;
            for (const SDL_Vertex& vertex : run)
                masked.push_back({redraw(vertex.position), vertex.color, vertex.tex_coord});
        });
    }
    flush();
    return good;
}

void ShadowAtlas::publish(const ShadowTileRequest& placed) const {
    UnitGeom& geom = *placed.geom;
    const auto& [page, rect] = tiles.layout().at(geom.shadowTile);
    const SDL_Rect pixels = placed.pixels;
    const float across = tiles.pageSize().w, down = tiles.pageSize().h;
    geom.shadowPage = tiles.texture(page);
    geom.shadowOnPage = {(rect.x + 1) / across, (rect.y + 1) / down, pixels.w / across, pixels.h / down};
    geom.shadowOnScreen = {pixels.x / scale.x, pixels.y / scale.y, pixels.w / scale.x, pixels.h / scale.y};
}

}  // namespace vh::client
