/*
 * Turns the fog cells of a frame into the alpha of a streaming texture, and uploads only what
 * differs from `shown`, the copy of the cells last written. `sync` makes the texture anew when its
 * size changes, `update` picks rectangles of cells and `write` locks and fills them. An empty
 * `shown` forces a full write. `shown` and `revision` are stored only once the writes have
 * succeeded, so a failed lock leaves them as they were and the next `sync` tries again.
 */
#include "client/terrain/fog_texture.h"

#include "client/frame/frame.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr int blockCells = 32;

// In fifteenths. Cells outside the plane are like the nearest one inside.
int darkness(const FogPlane& plane, int x, int z) {
    const std::uint8_t cell =
        plane.cells[std::clamp(z, 0, plane.height - 1) * plane.width + std::clamp(x, 0, plane.width - 1)];
    return cell == fog_cell::inSight ? 0 : cell == fog_cell::explored ? 8 : 15;
}

// Each texel of a cell leans towards the three neighbours at its own corner.
gaf::Color softTexel(const FogPlane& plane, int column, int row) {
    // An even column is the left texel of its cell and looks to x - 1, an odd one looks to x + 1;
    // rows work alike. At the border this gives -1 or the width, which `darkness` clamps.
    const int x = column / 2, z = row / 2;
    const int besideX = column % 2 ? x + 1 : x - 1, besideZ = row % 2 ? z + 1 : z - 1;
    // The weights add up to 32, so a uniform area keeps its own darkness: 15 gives 480 / 32 * 17 =
    // 255. A cell in sight with one dark side neighbour gives 75 / 32 = 2, thus an opacity of 34.
    const int sum = 19 * darkness(plane, x, z) + 5 * darkness(plane, besideX, z) +
                    5 * darkness(plane, x, besideZ) + 3 * darkness(plane, besideX, besideZ);
    return {0, 0, 0, std::uint8_t(sum / 32 * 17)};
}

}  // namespace

FogPlane FogPlane::of(const Frame& frame) {
    return {frame.fog, frame.fogWidth, frame.fogHeight, frame.fogKey};
}

SDL_Texture* FogTexture::sync(const FogPlane& plane) {
    written = 0;
    if (!plane.valid()) return nullptr;
    const int width = plane.width * texelsPerCell(), height = plane.height * texelsPerCell();
    if (texture.width() != width || texture.height() != height) {
        // Must go along with the old texture: `markChangedBlocks` indexes `shown` by the new
        // plane's size.
        shown.clear();
        texture.reset();
        texture = gpu.create(width, height, SDL_TEXTUREACCESS_STREAMING);
        if (!texture) return nullptr;
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
        if (look == Look::Soft) SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeLinear);
    }
    if ((shown.empty() || revision != plane.revision) && update(plane)) {
        shown.assign(plane.cells.begin(), plane.cells.end());
        revision = plane.revision;
    }
    return texture.get();
}

void FogTexture::setExploredColours(std::vector<gaf::Color> colours) {
    explored = std::move(colours);
    // The cells and their revision may be unchanged, so without this `sync` would skip the write
    // and keep the old colours.
    shown.clear();
}

// Changed blocks that lie side by side are written with one lock.
bool FogTexture::update(const FogPlane& plane) {
    const SDL_Rect whole{0, 0, plane.width, plane.height};
    if (shown.empty()) return write(plane, whole);
    const int blocksWide = (plane.width + blockCells - 1) / blockCells;
    markChangedBlocks(plane, blocksWide);
    for (int first = 0; first < std::ssize(changed); ++first) {
        if (!changed[first]) continue;
        // A multiple of `blocksWide` starts the next row of blocks, so a run stops there. The same
        // test keeps `changed[end]` from being read past the end.
        int end = first + 1;
        while (end % blocksWide != 0 && changed[end]) ++end;
        const SDL_Rect blocks{first % blocksWide * blockCells, first / blocksWide * blockCells,
                              (end - first) * blockCells, blockCells};
        // The last block of a row or column may stick out. With 100 cells across, block 3 spans
        // cells 96 to 127 and is cut to 4 cells.
        SDL_Rect cells;
        if (SDL_IntersectRect(&blocks, &whole, &cells) && !write(plane, cells)) return false;
        first = end - 1;
    }
    return true;
}

void FogTexture::markChangedBlocks(const FogPlane& plane, int blocksWide) {
    changed.assign(blocksWide * ((plane.height + blockCells - 1) / blockCells), false);
    // Soft texels also read the cells next to their own, so a change at the edge of a block alters
    // texels in the adjoining one. Cell 32 marks block 0 through cell 31 and block 1 through cell
    // 33.
    const int reach = look == Look::Soft ? 1 : 0;
    const auto block = [](int cell, int size) { return std::clamp(cell, 0, size - 1) / blockCells; };
    for (int z = 0; z < plane.height; ++z) {
        const auto row = plane.cells.subspan(z * plane.width, plane.width);
        const std::uint8_t* const before = &shown[z * plane.width];
        if (std::equal(row.begin(), row.end(), before)) continue;
        for (int x = 0; x < plane.width; ++x) {
            if (row[x] == before[x]) continue;
            for (const int dz : {-reach, reach})
                for (const int dx : {-reach, reach})
                    changed[block(z + dz, plane.height) * blocksWide + block(x + dx, plane.width)] = true;
        }
    }
}

bool FogTexture::write(const FogPlane& plane, const SDL_Rect& cells) {
    const int scale = texelsPerCell();
    const SDL_Rect area{cells.x * scale, cells.y * scale, cells.w * scale, cells.h * scale};
    void* pixels = nullptr;
    int pitch = 0;
    // Locked memory need not hold the old texels, so the loops below fill the whole area. Its rows
    // lie `pitch` bytes apart, which may be more than the area's width.
    if (SDL_LockTexture(texture.get(), &area, &pixels, &pitch) != 0) return false;
    for (int row = area.y; row < area.y + area.h; ++row) {
        auto* texel = reinterpret_cast<gaf::Color*>(static_cast<std::byte*>(pixels) + (row - area.y) * pitch);
        for (int column = area.x; column < area.x + area.w; ++column)
            *texel++ = look == Look::Soft ? softTexel(plane, column, row)
                                          : plainTexel(plane, row * plane.width + column);
    }
    SDL_UnlockTexture(texture.get());
    written += sizeof(gaf::Color) * area.w * area.h;
    return true;
}

// The explored colours count only when there is one for each cell; a set of another size falls
// back to half black.
gaf::Color FogTexture::plainTexel(const FogPlane& plane, int cell) const {
    if (plane.cells[cell] == fog_cell::inSight) return {0, 0, 0, 0};
    if (plane.cells[cell] != fog_cell::explored) return {0, 0, 0, 255};
    return explored.size() == plane.cells.size() ? explored[cell] : gaf::Color{0, 0, 0, 128};
}

}  // namespace vh::client
