/*
 * Builds the texels of one chunk from the images of its tiles. The `ChunkJob` constructor copies
 * the tile numbers under the chunk and its border, so composing never reads the map. `compose`
 * then fetches an image for each tile at the mip of the job and copies them together line by line.
 * Reduced images come from `mip`, which halves the next finer level and caches the result within a
 * byte budget.
 */
#include "client/terrain/chunk_composer.h"

#include "data/maps/tnt.h"

#include <cstring>
#include <span>

namespace vh::terrain {
namespace {

// The rounded mean of four texels. Two channels at a time fit into a word with room for their sums.
Texel mean(Texel a, Texel b, Texel c, Texel d) {
    // Picks every other byte. Four values of at most 255 add up to 1020, which stays clear of the
    // neighbouring channel 16 bits higher.
    constexpr Texel mask = 0x00FF00FF;
    const auto meanOfTwoChannels = [&](int shift) {
        const Texel sum =
            (a >> shift & mask) + (b >> shift & mask) + (c >> shift & mask) + (d >> shift & mask);
        // Adding 2 to each sum rounds to the nearest: 1, 2, 2, 2 give (7 + 2) >> 2 = 2. The mask
        // then removes the bits that the shift pushes from the upper channel into the lower half.
        return ((sum + 0x00020002) >> 2 & mask) << shift;
    };
    return meanOfTwoChannels(0) | meanOfTwoChannels(8);
}

SharedTile halved(const TileImage& full) {
    const int side = full.side / 2;
    TileImage half{side, std::vector<Texel>(side * side)};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const Texel* const upper = &full.texels[2 * y * full.side + 2 * x];
            const Texel* const lower = upper + full.side;
            half.texels[y * side + x] = mean(upper[0], upper[1], lower[0], lower[1]);
        }
    return std::make_shared<const TileImage>(std::move(half));
}

// Fills one row of a chunk from line `line` of a row of tile images.
void composeRow(const ChunkJob& job, std::span<const SharedTile> tiles, int line, Texel* out) {
    const int side = blockSide >> job.key.mip;
    // The chunk's first texel column in the whole map at this mip: column 3 at mip 2 starts at 3 *
    // 256 = 768.
    const int first = job.key.column * (chunkSide >> job.key.mip);
    const auto lineAt = [&](int x) -> const Texel* {
        // As long as a tile line at mip 0, the longest that is ever copied from it.
        static constexpr std::array<Texel, blockSide> hole{};
        const SharedTile& tile = tiles[x / side - job.blocks.left];
        return tile ? &tile->texels[line * side] : hole.data();
    };
    const auto borderAt = [&](int x) {
        // Beyond the edge of the map the border repeats the outermost texel.
        x = std::clamp(x, 0, job.mapWidth - 1);
        return lineAt(x)[x % side];
    };
    out[0] = borderAt(first - 1);
    // Chunks start on a tile edge and `width` is a whole number of tiles even at the right edge of
    // the map, so whole lines can be copied without overrunning the row.
    for (int x = 0; x < job.width; x += side)
        std::memcpy(out + 1 + x, lineAt(first + x), side * sizeof(Texel));
    out[job.width + 1] = borderAt(first + job.width);
}

}  // namespace

// `width` and `height` use `mapWidth` and `mapHeight`, which must therefore stay declared before
// them. With a map 1280 texels wide at mip 1, column 2 keeps 1280 - 2 * 512 = 256 texels. The key
// must lie on the map, or the sizes drop to zero or below.
ChunkJob::ChunkJob(const tnt::Map& map, ChunkKey chunk)
    : key(chunk),
      mapWidth(map.tilesWide * (blockSide >> key.mip)),
      mapHeight(map.tilesHigh * (blockSide >> key.mip)),
      width(std::min(chunkSide >> key.mip, mapWidth - key.column * (chunkSide >> key.mip))),
      height(std::min(chunkSide >> key.mip, mapHeight - key.row * (chunkSide >> key.mip))) {
    const int left = key.column * chunkBlocks;
    const int top = key.row * chunkBlocks;
    // One block more on each side supplies the border, except where the map ends.
    blocks = GridRange{left, top, left + chunkBlocks - 1, top + chunkBlocks - 1}.grown(
        1, {0, 0, map.tilesWide - 1, map.tilesHigh - 1});
    tiles.reserve(blocks.columns() * blocks.rows());
    for (int row = blocks.top; row <= blocks.bottom; ++row) {
        const auto start = map.tileMap.begin() + row * map.tilesWide + blocks.left;
        tiles.insert(tiles.end(), start, start + blocks.columns());
    }
}

void ChunkComposer::compose(ChunkJob& job) {
    std::vector<SharedTile> images;
    images.reserve(job.tiles.size());
    for (const std::uint16_t tile : job.tiles) {
        if (job.cancelled()) return;
        images.push_back(compositor.hasGraphics(tile) ? mip(tile, job.key.mip) : nullptr);
    }

    // The texels start uninitialised, which is fine because the loop writes every row in full,
    // border included.
    auto texels = std::make_unique_for_overwrite<Texel[]>(job.bytes() / sizeof(Texel));
    const int side = blockSide >> job.key.mip;
    const int first = job.key.row * (chunkSide >> job.key.mip);
    const int columns = job.blocks.columns();
    for (int row = 0; row < job.height + 2; ++row) {
        if (job.cancelled()) return;
        const int z = std::clamp(first + row - 1, 0, job.mapHeight - 1);
        composeRow(job, std::span(images).subspan((z / side - job.blocks.top) * columns, columns), z % side,
                   &texels[row * (job.width + 2)]);
    }
    job.texels = std::move(texels);
    // This looks at the ring of border tiles too, so a hole just outside the chunk also turns
    // blending on.
    job.hasHoles = std::ranges::find(images, nullptr) != images.end();

    // The images must be let go first, because `trimMips` passes over those that are still held
    // elsewhere.
    images.clear();
    compositor.trim();
    trimMips();
}

void ChunkComposer::dropMips() {
    mips.clear();
    bytes = 0;
}

// Works down recursively to level 0, which the compositor supplies and which is not cached here.
// Call it only for tiles with graphics, since the finer image is dereferenced unchecked.
SharedTile ChunkComposer::mip(std::uint32_t tile, int level) {
    if (level == 0) return compositor.sectionImage(tile);
    // Gives each pair of tile and level its own number: tile 7 at level 2 becomes 7 * 6 + 2 = 44.
    const std::uint32_t key = tile * (coarsestMip + 1) + level;
    if (const SharedTile* cached = mips.use(key)) return *cached;
    SharedTile image = halved(*mip(tile, level - 1));
    mips.add(key, image);
    bytes += image->bytes();
    // `image` still shares the new entry, so this trim cannot drop it.
    trimMips();
    return image;
}

void ChunkComposer::trimMips() {
    if (bytes <= mipBudget) return;
    // Goes on down to the low mark, so that the next few additions do not each cause another trim.
    for (auto oldest = mips.begin(); oldest != mips.end() && bytes > mipLowMark;) {
        // Dropping an image that a running compose still holds would free no memory, so the total
        // can stay above the budget until that compose ends.
        if (oldest->second.use_count() > 1) {
            ++oldest;
            continue;
        }
        bytes -= oldest->second->bytes();
        oldest = mips.erase(oldest);
    }
}

}  // namespace vh::terrain
