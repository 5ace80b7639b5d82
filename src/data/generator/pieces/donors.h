#pragma once

#include "data/generator/draft.h"
#include "data/generator/harvest/library.h"

#include <cstdlib>
#include <memory>
#include <optional>

namespace vh::mapgen {

// Where a tile of the map comes from.
struct Source {
    int donor = -1;  // Negative when it comes from nowhere in particular.
    Tile tile;

    bool exists() const { return donor >= 0; }
    Source operator+(Step step) const { return {donor, tile + step}; }
    bool operator==(const Source&) const = default;
};

// Eight samples of red, green and blue along one side of a tile. The padding lets the compiler compare two of
// them in a few vector instructions.
using EdgeColours = std::array<std::uint8_t, 32>;

template <std::size_t size>
int difference(const std::array<std::uint8_t, size>& a, const std::array<std::uint8_t, size>& b) {
    int sum = 0;
    for (std::size_t i = 0; i < size; ++i) sum += std::abs(a[i] - b[i]);
    return sum;
}

// The maps that one random map takes its pieces from: few enough for their tiles to fit into it, and enough
// to give every kind of piece. What is worked out about a tile is kept for the next who asks.
class Donors {
  public:
    Donors(const Draft& draft, const GameFiles& files, const Colours& palette);

    const harvest::Library& library() const { return *cut; }
    int count() const { return static_cast<int>(loaded.size()); }  // Of the library, chosen or not.
    bool isChosen(int donor) const { return of(donor).map != nullptr; }
    const tnt::Map& mapOf(int donor) const { return *of(donor).map; }

    std::uint16_t tileAt(Source source) const {
        const tnt::Map& map = mapOf(source.donor);
        return map.tileMap[indexOf(source.tile, map.tilesWide)];
    }
    // Returns a height of the donor on the scale of the new map.
    std::uint8_t heightAt(int donor, Cell cell) const {
        return of(donor).heightScale[mapOf(donor).heights[indexOf(cell, mapOf(donor).width)]];
    }
    std::uint16_t featureAt(int donor, Cell cell) const {
        return mapOf(donor).featureAt[indexOf(cell, mapOf(donor).width)];
    }

    // Returns the number that the tile has in the new map, and adds its picture at first use.
    std::uint16_t intern(Source source, TileGraphics& graphics);
    const EdgeColours& edgeSignature(Source source, Side side);
    // Returns how plain the line would be between a tile and its neighbour on that side.
    int contrast(Source tile, Side side, Source neighbour) {
        if (!tile.exists() || !neighbour.exists()) return 0;
        return difference(edgeSignature(tile, side), edgeSignature(neighbour, opposite(side)));
    }

    // Maps of cities have parks, whose lawns a piece would cut in half. Newer recipes keep clear of them.
    bool avoidsGreen() const { return greenIsAvoided; }
    bool isGreenTile(Source source);

  private:
    struct TileFacts {
        std::optional<std::uint16_t> number;
        std::optional<bool> green;
        std::optional<std::array<EdgeColours, 4>> edges;
    };
    struct Loaded {
        std::shared_ptr<const tnt::Map> map;
        std::array<std::uint8_t, 256> heightScale;
        std::vector<TileFacts> tiles;
    };

    const Loaded& of(int donor) const { return loaded[static_cast<std::size_t>(donor)]; }
    TileFacts& factsOf(Source source) {
        return loaded[static_cast<std::size_t>(source.donor)].tiles[tileAt(source)];
    }
    ByteView pictureOf(Source source) const;

    const Colours& colours;
    const bool greenIsAvoided;
    std::shared_ptr<const harvest::Library> cut;
    std::vector<Loaded> loaded;
};

}  // namespace vh::mapgen
