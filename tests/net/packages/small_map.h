/*
 * Builds the files of a tiny map, 2 by 2 cells, in memory and packs them for tests. The package
 * has gone through both `encode` and `decode`, so callers hold the result of a whole round trip.
 */
#pragma once

#include "data/maps/tnt.h"
#include "net/packages/map_package.h"

namespace vh::test {

inline Bytes bytesOf(std::string_view text) { return {text.begin(), text.end()}; }

// The files of "maps/dune.tnt", whose tree leaves a stump when it dies. Each tile adds 1 KiB.
inline hpi::FileMap smallMapFiles(int tiles = 1) {
    tnt::Map map;
    map.width = map.height = 2;
    map.tilesWide = map.tilesHigh = 1;
    map.heights = map.cellExtra = Bytes(4);
    map.featureAt.assign(4, tnt::noFeature);
    map.tileMap = {0};
    map.tileCount = tiles;
    // The map's one tile entry is 0, so with 3 tiles the other two go unused and just make the map
    // file larger.
    map.tileGfx.resize(static_cast<std::size_t>(tiles) * tnt::tilePixels);
    map.featureNames = {"Tree"};
    return {{"maps/dune.tnt", map.save()},
            {"maps/dune.txt", {}},
            {"features/trees.tdf", bytesOf("[TREE]{featuredead=stump;}")},
            {"features/stumps.tdf", bytesOf("[stump]{filename=Stumps;featuredead=tree;}")},
            {"anims/stumps.gaf", bytesOf("art")}};
}

inline net::maps::PackagePtr smallMapPackage(int tiles = 1) {
    return net::maps::decode(net::maps::encode("maps/dune.tnt", smallMapFiles(tiles)), {});
}

}  // namespace vh::test
