/*
 * Supplies the coordinates, rectangles and planes that the generator computes with. A Place
 * carries its scale in its type, so a cell cannot be passed where a tile is wanted, and the
 * conversion functions are the way from one scale to another. An Area spans places of one scale
 * and can be looped over; a Grid stores one value for each place of an area that begins at zero.
 * Grids do not check bounds, so callers clip areas first.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// The generator works at three scales. A cell has a height and a feature, a tile of 2 x 2 cells has a
// picture, and a block of 16 x 16 tiles is filled with one piece of terrain. Each scale has its own type of
// place.
namespace vh::mapgen {

// A block is therefore 16 * 2 = 32 cells wide.
constexpr int tileCells = 2, blockTiles = 16, blockCells = blockTiles * tileCells;

// An offset without a scale: the same step moves a cell by one cell and a block by one block.
struct Step {
    int x = 0, y = 0;
    constexpr Step operator*(int times) const { return {x * times, y * times}; }
};
constexpr Step east{1, 0}, south{0, 1};

// Scale is a mere tag that is never defined or stored. Adding two places does not compile, and
// subtracting them gives a Step.
template <class Scale>
struct Place {
    int x = 0, y = 0;
    constexpr Place operator+(Step step) const { return {x + step.x, y + step.y}; }
    constexpr Place operator-(Step step) const { return {x - step.x, y - step.y}; }
    constexpr Step operator-(Place from) const { return {x - from.x, y - from.y}; }
    bool operator==(const Place&) const = default;
};
using Cell = Place<struct CellScale>;
using Tile = Place<struct TileScale>;
using Block = Place<struct BlockScale>;
using Corner = Block;  // The top left corner of the block with the same numbers.

constexpr Cell firstCell(Tile tile) { return {tile.x * tileCells, tile.y * tileCells}; }
constexpr Cell firstCell(Block block) { return {block.x * blockCells, block.y * blockCells}; }
constexpr Tile firstTile(Block block) { return {block.x * blockTiles, block.y * blockTiles}; }
// This and the two below divide towards zero, so a cell at -1 would land in tile 0. They suit
// places that are not negative.
constexpr Tile tileOf(Cell cell) { return {cell.x / tileCells, cell.y / tileCells}; }
constexpr Block blockOf(Tile tile) { return {tile.x / blockTiles, tile.y / blockTiles}; }
constexpr Block blockOf(Cell cell) { return {cell.x / blockCells, cell.y / blockCells}; }
// Half a block is added before the division rounds down: x = 15 gives 31 / 32 = 0, and x = 16
// gives 32 / 32 = 1.
constexpr Corner nearestCorner(Cell cell) { return blockOf(cell + Step{blockCells / 2, blockCells / 2}); }

// The order matters: opposite flips the lowest bit, which pairs 0 with 1 and 2 with 3, and towards
// uses the value as an index into its table.
enum Side : std::uint8_t { Top, Bottom, Left, Right };
inline constexpr std::array sides{Top, Bottom, Left, Right};
constexpr Side opposite(Side side) { return static_cast<Side>(side ^ 1); }
constexpr Step towards(Side side) { return std::array<Step, 4>{{{0, -1}, south, {-1, 0}, east}}[side]; }

// A rectangle. A loop over it visits its places row by row; that order is part of every map.
template <class At>
struct Area {
    At origin;
    int width = 0, height = 0;

    // A reach of 4 gives a square of 9 x 9 with `middle` in its centre.
    static constexpr Area around(At middle, int reach) {
        return {middle - Step{reach, reach}, 2 * reach + 1, 2 * reach + 1};
    }
    // Right and bottom lie one past the last place, so they are not part of the area.
    constexpr int right() const { return origin.x + width; }
    constexpr int bottom() const { return origin.y + height; }
    constexpr int count() const { return width * height; }
    constexpr bool holds(At at) const {
        return at.x >= origin.x && at.y >= origin.y && at.x < right() && at.y < bottom();
    }
    constexpr bool holds(const Area& inner) const {
        return holds(inner.origin) && inner.right() <= right() && inner.bottom() <= bottom();
    }
    // The result may stick out of the map or start below zero. Use within to clip it.
    constexpr Area grown(int by) const { return {origin - Step{by, by}, width + 2 * by, height + 2 * by}; }
    // Areas that do not meet give a width or height of 0, not a negative one: columns 0 to 3
    // against a frame from column 6 give min(4, ...) - 6, which is raised to 0.
    constexpr Area within(const Area& frame) const {
        const At first{std::max(origin.x, frame.origin.x), std::max(origin.y, frame.origin.y)};
        return {first, std::max(0, std::min(right(), frame.right()) - first.x),
                std::max(0, std::min(bottom(), frame.bottom()) - first.y)};
    }
    // Returns the outermost row or column on that side.
    constexpr Area edge(Side side) const {
        if (side == Top || side == Bottom)
            return {{origin.x, side == Top ? origin.y : bottom() - 1}, width, 1};
        return {{side == Left ? origin.x : right() - 1, origin.y}, 1, height};
    }

    struct Iterator {
        using value_type = At;
        using difference_type = std::ptrdiff_t;
        At at;
        int left = 0, right = 0;

        At operator*() const { return at; }
        Iterator& operator++() {
            // Wraps to the start of the next row after the last column, so the walk ends at {left,
            // bottom}.
            if (++at.x == right) at = {left, at.y + 1};
            return *this;
        }
        // Advances a copy, stores it here and returns the old value.
        Iterator operator++(int) { return std::exchange(*this, ++Iterator(*this)); }
        bool operator==(const Iterator& other) const { return at.y == other.at.y && at.x == other.at.x; }
    };
    Iterator begin() const { return {origin, origin.x, right()}; }
    // An area without columns ends where it begins. Otherwise the iterator would step past `right`
    // without ever meeting it. The missing left and right do no harm, as the comparison looks at
    // the place alone.
    Iterator end() const { return {{origin.x, width > 0 ? bottom() : origin.y}}; }
};

constexpr Area<Cell> cellsOf(Tile tile) { return {firstCell(tile), tileCells, tileCells}; }
constexpr Area<Cell> cellsOf(Block block) { return {firstCell(block), blockCells, blockCells}; }
constexpr Area<Tile> tilesOf(Block block) { return {firstTile(block), blockTiles, blockTiles}; }
// The four corners of a block are those with its own number and the next ones east, south and
// both.
constexpr Area<Corner> cornersOf(Block block) { return {block, 2, 2}; }

// Returns where a place lies in a plane that is stored row by row.
template <class At>
constexpr std::size_t indexOf(At at, int width) {
    return static_cast<std::size_t>(at.y * width + at.x);
}

// `values` holds width * height entries, row by row. Changing the width without the values would
// shift every row after the first.
template <class At, class T>
struct Grid {
    int width = 0, height = 0;
    std::vector<T> values;

    Grid() = default;
    // Takes just the size of the area. Its origin is dropped, and places in the grid count from
    // {0, 0}.
    explicit Grid(const Area<At>& size, T value = {})
        : width(size.width), height(size.height), values(static_cast<std::size_t>(size.count()), value) {}
    // The caller must hand over exactly columns * rows values, in row order.
    Grid(int columns, int rows, std::vector<T> all) : width(columns), height(rows), values(std::move(all)) {}

    Area<At> area() const { return {{}, width, height}; }
    T& operator[](At at) { return values[indexOf(at, width)]; }
    const T& operator[](At at) const { return values[indexOf(at, width)]; }

    // The part must lie inside the grid. The test of the width avoids taking the address of a
    // place for a part without columns.
    void fill(const Area<At>& part, T value) {
        for (int y = part.origin.y; y < part.bottom() && part.width > 0; ++y)
            std::fill_n(&(*this)[{part.origin.x, y}], part.width, value);
    }
    // The whole part must fit at `origin`, since nothing is clipped.
    void paste(const Grid& part, At origin) {
        for (int y = 0; y < part.height; ++y)
            std::copy_n(&part[{0, y}], part.width, &(*this)[origin + south * y]);
    }
    // Stops at the first value that fails. An empty part passes.
    bool all(const Area<At>& part, auto test) const {
        for (int y = part.origin.y; y < part.bottom(); ++y)
            for (int x = part.origin.x; x < part.right(); ++x)
                if (!test((*this)[{x, y}])) return false;
        return true;
    }
    bool allAre(const Area<At>& part, T value) const {
        return all(part, [value](T other) { return other == value; });
    }
};

template <class At>
using Marks = Grid<At, std::uint8_t>;
using Heights = Grid<Cell, std::uint8_t>;

struct HeightRange {
    // Starts inside out, so that the first height sets both ends. An area without cells keeps
    // these values and has a relief of -255.
    int low = 255, high = 0;
    int relief() const { return high - low; }
};

inline HeightRange rangeOf(const Heights& heights, const Area<Cell>& part) {
    HeightRange range;
    for (int y = part.origin.y; y < part.bottom(); ++y)
        for (int x = part.origin.x; x < part.right(); ++x) {
            const int height = heights[{x, y}];
            range = {std::min(range.low, height), std::max(range.high, height)};
        }
    return range;
}

// Returns the upper one of the two middle values, or 0 when there are none.
template <class T>
T medianOf(std::vector<T> values) {
    if (values.empty()) return {};
    // Four values 5, 1, 9, 3 give index 2, which is 5 in sorted order. The vector is taken by
    // value because the selection reorders it.
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

}  // namespace vh::mapgen
