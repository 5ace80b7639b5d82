#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The shapes of the pieces of land that the map generator lays side by side, in any order and at any place.
// So no piece may show its border: all of them meet on level ground, on the sea floor, or along one of four
// shores. And nothing in them is too steep to walk on, because a player may have to start anywhere.
namespace vh::demo {

struct LandPiece {
    std::string name;        // of its file
    int wide = 0, high = 0;  // cells
    std::vector<std::uint8_t> heights;
};

constexpr int pieceGround = 40, pieceSeaFloor = 6;
constexpr int blockSide = 32;  // cells; the generator decides on land and water block by block

// How far inland a place of a block lies, in cells, with the shores as plain as can be; negative in the
// water. Bits of `land` are the corners that lie dry: 1 north-west, 2 north-east, 4 south-west, 8 south-east.
double inlandAt(int land, double x, double z);
// 0 along a block's border and 1 from some cells inwards: what wanders has to come home there.
double freedomAt(double x, double z);

const std::vector<LandPiece>& landPieces();

}  // namespace vh::demo
