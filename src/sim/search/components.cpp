/*
 * Works out which places a body of one size can reach from each other, so that a query is a short
 * lookup. follow brings this up to date: scan cuts each changed tile into runs of free cells and
 * unites them into parts, touchEast and touchSouth note which parts of neighbouring tiles meet,
 * and join merges parts into numbered components. componentAt and componentNear read the result,
 * so follow must come first after a change. `parents` and `found` are scratch space for these
 * steps.
 */
#include "sim/search/components.h"

#include "sim/search/nav_grid.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace vh::sim {

namespace {

// Each step points a member at its grandparent, which shortens the path for later calls: in the
// chain 4, 3, 2, 1, 0 a search from 4 goes by 2 to 0.
std::uint32_t rootOf(std::vector<std::uint32_t>& parents, std::uint32_t member) {
    while (parents[member] != member) member = parents[member] = parents[parents[member]];
    return member;
}

// The lowest member stands for a set: it is numbered before all others.
void unite(std::vector<std::uint32_t>& parents, std::uint32_t a, std::uint32_t b) {
    a = rootOf(parents, a);
    b = rootOf(parents, b);
    parents[std::max(a, b)] = std::min(a, b);
}

// Bit n is set where the n-th of up to 64 clearances is at least `size`.
std::uint64_t fitting(const std::uint8_t* clearances, std::size_t count, std::uint64_t size) {
    static_assert(std::endian::native == std::endian::little, "cells would come out in reverse");
    constexpr std::uint64_t ones = 0x0101010101010101;
    std::uint64_t bits = 0;
    std::size_t n = 0;
    // For size 2 each byte gets 126 added: a clearance of 1 gives 127 and leaves the top bit
    // clear, 2 gives 128 and sets it, and 15 gives 141, which still fits the byte.
    for (; n + 8 <= count; n += 8) {
        std::uint64_t eight;
        std::memcpy(&eight, clearances + n, 8);
        // Clearances are at most 15: the sum sets the top bit of a byte and never reaches the next. The
        // product gathers the eight bits in the top byte.
        const std::uint64_t fits = ((eight + ones * (0x80 - size)) >> 7) & ones;
        bits |= ((fits * 0x0102040810204080) >> 56) << n;
    }
    for (; n < count; ++n) bits |= std::uint64_t{clearances[n] >= size} << n;
    return bits;
}

// Calls `touch` for each two runs of neighbouring rows that have a column in common. Bodies may not cut
// corners, so runs that only meet diagonally are apart.
template <class Run, class Touch>
void eachContact(const Run* north, const Run* northEnd, const Run* south, const Run* southEnd, Touch touch) {
    // Both rows go from west to east, so the run that ends first can meet nothing further and is
    // left behind. North 0 to 5 meets south 1 to 2, then south 4 to 8.
    while (north != northEnd && south != southEnd) {
        if (north->first <= south->last && south->first <= north->last) touch(*north, *south);
        if (north->last < south->last) {
            ++north;
        } else {
            ++south;
        }
    }
}

}  // namespace

std::int32_t CompGrid::componentAt(Cell middle) const {
    // A clearance is looked up at the body's corner of lowest x and z, so the middle is moved
    // back: with size 3 a middle of 10 looks at 9, with size 4 at 8.
    const std::int32_t x = middle.x - bodySize / 2, z = middle.z - bodySize / 2;
    if (x < 0 || z < 0 || x >= width || z >= height) return -1;
    const Tile& tile =
        tiles[static_cast<std::size_t>(z / tileHeight) * tilesX + static_cast<std::size_t>(x / tileWidth)];
    const auto row = static_cast<std::size_t>(z % tileHeight);
    const std::int32_t column = x % tileWidth;
    for (const Run *run = tile.row(row), *end = tile.row(row + 1); run != end; ++run) {
        if (column > run->last) continue;
        return column < run->first ? -1 : static_cast<std::int32_t>(component[tile.firstPart + run->part]);
    }
    return -1;
}

std::int32_t CompGrid::componentNear(Cell middle) const {
    if (const std::int32_t here = componentAt(middle); here >= 0) return here;
    middle = {std::clamp(middle.x, 0, width - 1), std::clamp(middle.z, 0, height - 1)};
    // A nearer ring wins, but within a ring the first hit counts and not the closest. Ring 2 tries
    // five cells in its top and bottom rows and two in each of the three between.
    for (std::int32_t radius = 1; radius <= 23; ++radius) {
        for (std::int32_t dz = -radius; dz <= radius; ++dz) {
            // Whole rows at the top and the bottom of a ring, its two ends between them.
            const std::int32_t step = std::abs(dz) == radius ? 1 : 2 * radius;
            for (std::int32_t dx = -radius; dx <= radius; dx += step) {
                const std::int32_t there = componentAt({middle.x + dx, middle.z + dz});
                if (there >= 0) return there;
            }
        }
    }
    return -1;
}

void CompGrid::follow(const NavGrid& grid) {
    if (revision == grid.revision) return;
    // Revision 0 means never filled. The size is taken then and kept, so later calls need a grid
    // of the same size.
    const bool fresh = revision == 0;
    if (fresh) {
        width = grid.width;
        height = grid.height;
        tilesX = tilesAlong(width, tileWidth);
        tiles.resize(tilesX * tilesAlong(height, tileHeight));
    }

    const std::uint8_t* const clearances = grid.clearances();
    const auto changed = [&](std::size_t tile) { return fresh || grid.tileRevision(tile) > revision; };
    bool otherParts = fresh;
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        if (!changed(i)) continue;
        const Cell corner{static_cast<std::int32_t>(i % tilesX) * tileWidth,
                          static_cast<std::int32_t>(i / tilesX) * tileHeight};
        const std::uint16_t before = tiles[i].parts;
        scan(tiles[i], clearances + grid.indexOf(corner),
             static_cast<std::size_t>(std::min(tileWidth, width - corner.x)),
             static_cast<std::size_t>(std::min(tileHeight, height - corner.z)));
        // Contacts name parts by number, so while the counts and contacts stay as they were, the
        // components do too, and join can be left out.
        otherParts |= tiles[i].parts != before;
    }
    // This is a loop of its own because a contact compares the runs of two tiles, and both must
    // have been scanned.
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        const bool here = changed(i);
        const std::size_t south = i + tilesX;
        if ((i + 1) % tilesX != 0 && (here || changed(i + 1)))
            otherParts |= touchEast(tiles[i], tiles[i + 1]);
        if (south < tiles.size() && (here || changed(south)))
            otherParts |= touchSouth(tiles[i], tiles[south]);
    }
    if (otherParts) join();
    revision = grid.revision;
}

void CompGrid::scan(Tile& tile, const std::uint8_t* clearances, std::size_t columns, std::size_t rows) {
    tile.runs.clear();
    parents.clear();
    for (std::size_t z = 0; z < rows; ++z, clearances += width) {
        const std::size_t start = tile.runs.size();
        tile.rowStart[z] = static_cast<std::uint16_t>(start);
        std::uint64_t free = fitting(clearances, columns, static_cast<std::uint64_t>(bodySize));
        // Bits 01101110 give the run 1 to 3; adding the lowest bit carries to 01110000, and the
        // AND leaves 01100000 for the run 5 to 6.
        while (free) {
            const int first = std::countr_zero(free);
            const int length = std::countr_one(free >> first);
            const auto number = static_cast<std::uint16_t>(parents.size());
            tile.runs.push_back(
                {static_cast<std::uint8_t>(first), static_cast<std::uint8_t>(first + length - 1), number});
            parents.push_back(number);
            free &= free + (free & (0 - free));  // the carry runs through the lowest run and clears it
        }
        if (z == 0) continue;
        const Run* const here = tile.runs.data() + start;
        eachContact(tile.row(z - 1), here, here, tile.runs.data() + tile.runs.size(),
                    [&](const Run& north, const Run& south) { unite(parents, north.part, south.part); });
    }
    // Rows past the last one scanned start and end at the total, so they read as empty.
    std::fill(tile.rowStart.begin() + static_cast<std::ptrdiff_t>(rows), tile.rowStart.end(),
              static_cast<std::uint16_t>(tile.runs.size()));

    // Until here `part` was the run's own number.
    tile.parts = 0;
    // The root is the lowest run of its set, so it has its new number before the others copy it:
    // roots 0, 0, 2 give parts 0, 0, 1.
    for (std::uint32_t i = 0; i < tile.runs.size(); ++i) {
        const std::uint32_t root = rootOf(parents, i);
        tile.runs[i].part = root == i ? tile.parts++ : tile.runs[root].part;
    }
}

bool CompGrid::touchEast(Tile& tile, const Tile& east) {
    found.clear();
    for (std::size_t z = 0; z < tileHeight; ++z) {
        const Run *const hereEnd = tile.row(z + 1), *const there = east.row(z);
        // Without this test hereEnd[-1] could be a run of an earlier row.
        if (hereEnd == tile.row(z) || there == east.row(z + 1)) continue;
        const Run& here = hereEnd[-1];
        if (here.last == tileWidth - 1 && there->first == 0) found.emplace_back(here.part, there->part);
    }
    return replace(tile.east);
}

bool CompGrid::touchSouth(Tile& tile, const Tile& south) {
    found.clear();
    eachContact(tile.row(tileHeight - 1), tile.row(tileHeight), south.row(0), south.row(1),
                [&](const Run& a, const Run& b) { found.emplace_back(a.part, b.part); });
    return replace(tile.south);
}

// Keeps each contact once. True when they are others than before.
bool CompGrid::replace(Contacts& contacts) {
    // Sorted lists can be compared directly, whatever the order in which the contacts were found.
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    if (contacts == found) return false;
    contacts = found;
    return true;
}

void CompGrid::join() {
    std::uint32_t parts = 0;
    for (Tile& tile : tiles) {
        // Tiles with 3, 2 and 4 parts begin at 0, 3 and 5, so part 1 of the third is number 6 on
        // the whole grid.
        tile.firstPart = parts;
        parts += tile.parts;
    }
    parents.resize(parts);
    for (std::uint32_t i = 0; i < parts; ++i) parents[i] = i;
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        const std::uint32_t here = tiles[i].firstPart;
        for (const auto& [a, b] : tiles[i].east) unite(parents, here + a, tiles[i + 1].firstPart + b);
        for (const auto& [a, b] : tiles[i].south) unite(parents, here + a, tiles[i + tilesX].firstPart + b);
    }
    component.resize(parts);
    std::uint32_t regions = 0;
    for (std::uint32_t i = 0; i < parts; ++i) {
        const std::uint32_t root = rootOf(parents, i);
        // Each join numbers the components afresh, so a number kept from before may name another
        // one.
        component[i] = root == i ? regions++ : component[root];
    }
}

}  // namespace vh::sim
