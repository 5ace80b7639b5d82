#include "client/bodies/nanoframe.h"

#include "client/art/model_textures.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

constexpr int largestSide = 1024;
constexpr std::int64_t one = 1 << 16;
constexpr std::uint32_t bare = 0xAAAAB4FF;

// A model file may hold any number, also none at all.
std::int64_t floorOf(float value) {
    return std::abs(value) < 1e6F ? static_cast<std::int64_t>(std::floor(value)) : 0;
}

std::uint8_t byteOf(std::int64_t fixed) { return static_cast<std::uint8_t>(fixed >> 16); }

// Runs up and down the 16 palette entries that are set aside for nanoframes.
std::uint32_t shimmer(const GamePalette& palette, const NanoStyle& style, std::uint32_t salt,
                      std::uint64_t pace) {
    constexpr std::size_t firstStep = 160, lastStep = 175;
    const std::uint64_t step = (static_cast<std::uint32_t>(style.unitId) ^ salt) + pace * style.tick / 30;
    return palette.rgba[step & 16 ? lastStep - step % 16 : firstStep + step % 16];
}

// What becomes of the pixels below, in and above a band four heights thick.
struct Bands {
    enum Ink { Clear, Keep, Fill, Edge };

    int top;
    Ink below, within, above;

    Ink at(int height) const { return height >= top ? above : height >= top - 4 ? within : below; }
};

Bands bandsAt(float buildLeft) {
    const int left = static_cast<int>(255 * std::clamp(buildLeft, 0.0F, 1.0F));
    if (left > 235) return {(left - 235) * 255 / 20, Bands::Clear, Bands::Fill, Bands::Clear};
    if (left > 200) return {(left - 200) * 255 / 35, Bands::Clear, Bands::Fill, Bands::Clear};
    if (left > 115) return {600 - 3 * left, Bands::Fill, Bands::Edge, Bands::Clear};
    if (left > 30) return {345 - 3 * left, Bands::Keep, Bands::Edge, Bands::Fill};
    return {left * 255 / 30, Bands::Keep, Bands::Fill, Bands::Keep};
}

const ModelTextureFrame* indexedFrameOf(const MeshFace& face, const NanoStyle& style) {
    if (!face.texture) return nullptr;
    const ModelTexture& texture =
        style.building && face.texture->still ? *face.texture->still : *face.texture;
    const auto& frame = texture.frames[std::min(texture.frameIndex(style.colour), texture.frames.size() - 1)];
    return frame.indices.empty() ? nullptr : &frame;
}

}  // namespace

struct NanoRaster::Paint {
    const GamePalette& palette;
    const ShadeTable& shades;
    const ModelTextureFrame* frame;
    std::uint32_t flat;
    int shade;  // -1 for none

    std::uint32_t at(const Sample& sample) const {
        if (!frame) return flat;
        const auto texel = static_cast<std::size_t>(
            std::clamp<std::int64_t>(sample.v >> 16, 0, frame->height - 1) * frame->width +
            std::clamp<std::int64_t>(sample.u >> 16, 0, frame->width - 1));
        if (frame->pixels[4 * texel + 3] == 0) return 0;
        return palette.rgba[shade < 0 ? frame->indices[texel] : shades.shaded(frame->indices[texel], shade)];
    }
};

void NanoRaster::build(const Mesh& mesh, const PosedMesh& posed, const NanoStyle& style,
                       const GamePalette& palette, const ShadeTable& shades, NanoImage& image) {
    image.tick = style.tick;
    image.rect = project(mesh, posed, style.heightBias);
    image.pixels.assign(static_cast<std::size_t>(image.rect.w) * image.rect.h, 0);
    heights.assign(image.pixels.size(), 0);

    for (const Polygon& polygon : polygons) {
        const MeshFace& face = *polygon.face;
        Paint paint{palette, shades, indexedFrameOf(face, style), bare, -1};
        if (paint.frame && polygon.cornerCount != 4) continue;
        if (face.texture && face.texture->flatColour) paint.flat = palette.rgba[*face.texture->flatColour];
        if (style.building)
            paint.shade = polygon.shadedPiece
                              ? retailModelShadeLevel(normalOf(posed, mesh.triangles[face.firstTriangle]))
                              : unshaded;
        fill(polygon, paint, image);
    }

    const std::uint32_t edge = shimmer(palette, style, 9, 57), inner = shimmer(palette, style, 5, 33);
    const Bands bands = bandsAt(style.buildLeft);
    for (std::size_t i = 0; i < image.pixels.size(); ++i) {
        const std::array<std::uint32_t, 4> inks{0, image.pixels[i], inner, edge};
        if (image.pixels[i] != 0) image.pixels[i] = inks[bands.at(heights[i])];
    }
    for (const Polygon& polygon : polygons) outline(polygon, edge, image);
}

// Lists the polygons, those of the last piece first, with their corners in the image. Returns its rectangle.
SDL_Rect NanoRaster::project(const Mesh& mesh, const PosedMesh& posed, int heightBias) {
    corners.clear();
    polygons.clear();
    const auto addCorner = [&](std::uint32_t vertex) {
        const ModelPoint point = posed.points[vertex];
        const std::int64_t height = floorOf(point.y);
        corners.push_back({{floorOf(point.x), height + heightBias}, floorOf(-point.z) - (height >> 1)});
    };
    for (std::size_t piece = mesh.pieces.size(); piece-- > 0;) {
        if (!posed.pieces[piece].shown) continue;
        for (const MeshFace& face :
             std::span(mesh.faces).subspan(mesh.pieces[piece].firstFace, mesh.pieces[piece].faceCount)) {
            if (!face.whole) continue;
            polygons.push_back({&face, corners.size(), face.triangleCount + 2, posed.pieces[piece].shaded});
            const auto fan = std::span(mesh.triangles).subspan(face.firstTriangle, face.triangleCount);
            addCorner(fan[0].vertices[0]);
            addCorner(fan[0].vertices[1]);
            for (const MeshTriangle& triangle : fan) addCorner(triangle.vertices[2]);
        }
    }
    if (corners.empty()) return {};

    const auto [left, right] = std::ranges::minmax(corners, {}, &Corner::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &Corner::y);
    for (Corner& corner : corners) {
        corner.x -= left.x;
        corner.y -= top.y;
    }
    return {static_cast<int>(left.x), static_cast<int>(top.y),
            std::min(static_cast<int>(right.x - left.x) + 2, largestSide),
            std::min(static_cast<int>(bottom.y - top.y) + 2, largestSide)};
}

// Fills `rows` with the polygon's edges inside the image and returns the first of those rows. A polygon that
// faces away has its left edge on the right, and so no pixels.
int NanoRaster::traceRows(const Polygon& polygon, int imageHeight) {
    const auto ring = std::span(corners).subspan(polygon.firstCorner, polygon.cornerCount);
    const auto top = static_cast<std::size_t>(std::ranges::min_element(ring, {}, &Corner::y) - ring.begin());
    const std::int64_t first = ring[top].y, last = std::ranges::max(ring, {}, &Corner::y).y;
    const std::int64_t end = std::min<std::int64_t>(last, imageHeight);
    rows.assign(static_cast<std::size_t>(std::max<std::int64_t>(end - first, 0)), {});

    const auto trace = [&](std::size_t stride, Sample Row::*side) {
        for (std::size_t i = top; ring[i].y != last; i = (i + stride) % ring.size()) {
            const Corner &from = ring[i], &to = ring[(i + stride) % ring.size()];
            for (std::int64_t y = from.y; y < std::min(to.y, end); ++y) {
                const auto along = [&](std::int64_t a, std::int64_t b) {
                    return a * one + (y - from.y) * ((b - a) * one / (to.y - from.y));
                };
                rows[static_cast<std::size_t>(y - first)].*side = {(along(from.x, to.x) + one - 1) >> 16,
                                                                   along(from.height, to.height),
                                                                   along(from.u, to.u), along(from.v, to.v)};
            }
        }
    };
    trace(ring.size() - 1, &Row::left);
    trace(1, &Row::right);
    return static_cast<int>(first);
}

void NanoRaster::fill(const Polygon& polygon, const Paint& paint, NanoImage& image) {
    if (paint.frame) {
        Corner* quad = &corners[polygon.firstCorner];
        quad[1].u = quad[2].u = paint.frame->width - 1;
        quad[2].v = quad[3].v = paint.frame->height - 1;
    }
    std::int64_t rowStart = std::int64_t{traceRows(polygon, image.rect.h)} * image.rect.w;
    for (const auto& [left, right] : rows) {
        const std::int64_t length = std::max<std::int64_t>(right.x - left.x, 1);
        const Sample step{1, (right.height - left.height) / length, (right.u - left.u) / length,
                          (right.v - left.v) / length};
        for (Sample at = left; at.x < std::min<std::int64_t>(right.x, image.rect.w);
             at = {at.x + 1, at.height + step.height, at.u + step.u, at.v + step.v}) {
            const auto pixel = static_cast<std::size_t>(rowStart + at.x);
            const std::uint32_t colour = at.x < 0 || byteOf(at.height) < heights[pixel] ? 0 : paint.at(at);
            if (colour == 0) continue;
            image.pixels[pixel] = colour;
            heights[pixel] = byteOf(at.height);
        }
        rowStart += image.rect.w;
    }
}

void NanoRaster::outline(const Polygon& polygon, std::uint32_t colour, NanoImage& image) {
    std::int64_t rowStart = std::int64_t{traceRows(polygon, image.rect.h)} * image.rect.w;
    for (const auto& [left, right] : rows) {
        for (const Sample& end : {left, right}) {
            const auto pixel = static_cast<std::size_t>(rowStart + end.x);
            if (left.x >= right.x || end.x < 0 || end.x >= image.rect.w ||
                byteOf(end.height) < heights[pixel])
                continue;
            image.pixels[pixel] = colour;
            heights[pixel] = byteOf(end.height);
        }
        rowStart += image.rect.w;
    }
}

void NanoTextures::draw(Gpu& gpu, std::int32_t unitId, const NanoImage& image, ScreenPlace place) {
    if (image.pixels.empty()) return;
    auto& [texture, lastUsed] = entries[unitId];
    lastUsed = frame;
    const SDL_Rect used{0, 0, image.rect.w, image.rect.h};
    if (texture.width() < used.w || texture.height() < used.h) {
        texture = gpu.createUncounted(std::max(texture.width(), used.w), std::max(texture.height(), used.h),
                                      SDL_TEXTUREACCESS_STREAMING, SDL_PIXELFORMAT_RGBA8888);
        if (!texture) return;
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
        SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeNearest);
    }
    SDL_UpdateTexture(texture.get(), &used, image.pixels.data(), 4 * used.w);
    const SDL_FPoint corner = place({static_cast<float>(image.rect.x), static_cast<float>(image.rect.y)});
    const SDL_FRect target{corner.x, corner.y, used.w * place.scale, used.h * place.scale};
    SDL_RenderCopyF(gpu.renderer(), texture.get(), &used, &target);
}

void NanoTextures::endFrame() {
    constexpr std::uint64_t idleFrames = 256;
    if (++frame % idleFrames == 0)
        std::erase_if(entries, [&](const auto& entry) { return frame - entry.second.lastUsed > idleFrames; });
}

}  // namespace vh::client
