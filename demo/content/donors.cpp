#include "demo/content/donors.h"

#include "demo/art/noise.h"

#include <algorithm>
#include <array>

// The generator cuts squares of 32 cells at every sixteenth cell. So these maps are laid out in such blocks:
// every shore crosses a block's border in the middle and at a right angle, and woods and dry patches keep off
// the lines along which it cuts. Then any two of their pieces meet without a seam.
namespace vh::demo {

namespace {

constexpr int blocks = 10, blockSide = 32, frame = 16, side = blocks * blockSide + 2 * frame;

struct Layout {
    // The corners of the blocks, '#' for land. Every pattern that a block's corners can show comes up twice
    // or more.
    std::array<std::string_view, blocks + 1> corners;
    // What rises in the blocks of the upper half: 'k' a knoll, 'i' an isle, 's' a shoal. The lower half is
    // the same, turned round.
    std::array<std::string_view, blocks / 2> rises;
    double seaFloor, sea, land;
};

double lengthOf(double x, double z) { return std::sqrt(x * x + z * z); }

// A place, and where it lies in its block. The frame round the blocks repeats their outermost cells.
class Place {
  public:
    Place(const Layout& whole, Spot spot) : layout(whole), at(spot) {
        const auto locate = [](double cell, int& block, double& part) {
            const double inBlocks = clamped((cell + 0.5 - frame) / blockSide, 0, blocks - 1e-9);
            block = static_cast<int>(inBlocks);
            part = inBlocks - block;
        };
        locate(at.x, col, u);
        locate(at.z, row, v);
    }

    double height() const {
        const auto corner = [&](int dx, int dz) {
            return layout.corners[row + dz][col + dx] == '#' ? 1.0 : 0.0;
        };
        const double across = eased(u, 0.1, 0.9), down = eased(v, 0.1, 0.9);
        const double dry = mixed(mixed(corner(0, 0), corner(1, 0), across),
                                 mixed(corner(0, 1), corner(1, 1), across), down) +
                           0.42 * wobble(15, 1) * inside();
        // Of two equal pieces the generator would keep only one, so the sea floor is not quite level.
        const double floor = layout.seaFloor - 6 * std::abs(wobble(9, 5)) * inside();
        const double ground = clamped(layout.sea + (dry - 0.5) * 95, floor, layout.land);
        const double off = lengthOf(u - 0.5, v - 0.5) + 0.2 * wobble(13, 2) * inside();
        switch (rise()) {
            case 'k':
                return ground + (38 + 6 * wobble(40, 3)) * (1 - eased(off, 0.05, 0.42));
            case 'i':
                return mixed(layout.sea + 8, ground, eased(off, 0.14, 0.42));
            case 's':
                return mixed(layout.sea - 9, ground, eased(off, 0.1, 0.42));
            default:
                return ground;
        }
    }

    // Other blocks are also cut through their middles. A block with a rise is not: such a piece would fit no
    // other.
    double variety() const {
        if (rise() != '.') return 1 - eased(lengthOf(u - 0.5, v - 0.5), 0.2, 0.42);
        if (!hasCopse()) return 0;
        const auto fromMiddle = [](double part) { return (std::abs(part - 0.5) - 0.25) * blockSide; };
        return 1 - eased(lengthOf(fromMiddle(u), fromMiddle(v)) + 2.5 * std::abs(wobble(5, 4)), 3.5, 7.5);
    }

  private:
    char rise() const {
        return row < blocks / 2 ? layout.rises[row][col] : layout.rises[blocks - 1 - row][blocks - 1 - col];
    }
    // If every quarter of a block had one, they would stand in rows like an orchard.
    bool hasCopse() const {
        const int quarter = (2 * row + (v >= 0.5)) * 2 * blocks + 2 * col + (u >= 0.5);
        return hash(static_cast<std::uint32_t>(std::min(quarter, 4 * blocks * blocks - 1 - quarter))) % 5 ==
               0;
    }
    double inside() const { return eased(std::min({u, v, 1 - u, 1 - v}), 0.1, 0.28); }
    // The same for both halves of the map.
    double wobble(double wavelength, std::uint32_t seed) const {
        return 0.7 * (noise(at.x / wavelength, at.z / wavelength, seed) +
                      noise((side - 1 - at.x) / wavelength, (side - 1 - at.z) / wavelength, seed));
    }

    const Layout& layout;
    Spot at;
    int col = 0, row = 0;
    double u = 0, v = 0;
};

Plan laidOut(const Layout& layout, Plan plan) {
    plan.relief.mould([&](Spot spot) { return Place(layout, spot).height(); });
    for (int z = 0; z < side; ++z)
        for (int x = 0; x < side; ++x)
            plan.variety.push_back(Place(layout, {double(x), double(z)}).variety());
    plan.seaLevel = static_cast<int>(layout.sea);
    plan.starts = {{63.5, 63.5}, {287.5, 63.5}};
    plan.seats = {2, 4};
    plan.vents = {{64, 52}, {287, 52}};
    plan.deposits.insert(plan.deposits.begin(),
                         {{53, 60}, {74, 58}, {66, 75}, {298, 60}, {277, 58}, {285, 75}});
    return plan;
}

}  // namespace

Plan fernMeres() {
    // clang-format off
    constexpr Layout layout{{"###########",
                             ".##########",
                             ".##########",
                             "#...####..#",
                             ".#..###....",
                             "....###....",
                             "....###..#.",
                             "#..####...#",
                             "##########.",
                             "##########.",
                             "###########"},
                            {"..k...k..k",
                             "...k...k..",
                             ".....k....",
                             "..i.......",
                             ".......i.."},
                            20, 48, 50};
    // clang-format on
    return laidOut(
        layout, {.file = "fernmeres",
                 .title = "Fern Meres",
                 .description = "Two meres, and a neck of land between them. For 2 or 4 players.",
                 .planet = "Lush",
                 .relief = Relief(side, side, 2, 0),
                 .starts = {},
                 .deposits = {{112, 48}, {144, 80}, {208, 48}, {240, 80}, {176, 144}, {48, 144}, {304, 144}},
                 .woods = 0.75,
                 .leastWind = 1000,
                 .mostWind = 2000,
                 .tides = 20});
}

Plan pearlBanks() {
    // clang-format off
    constexpr Layout layout{{"...........",
                             ".##.....##.",
                             ".#########.",
                             "..#######..",
                             "...#####...",
                             "..#.###.#..",
                             "...#####...",
                             "..#######..",
                             ".#########.",
                             ".##.....##.",
                             "..........."},
                            {"....i.s...",
                             "..........",
                             "....k.....",
                             ".........i",
                             "..........",},
                            47, 75, 85};
    // clang-format on
    return laidOut(
        layout, {.file = "pearlbanks",
                 .title = "Pearl Banks",
                 .description = "One great island with four capes, and reefs all round. For 2 or 4 players.",
                 .planet = "Water World",
                 .relief = Relief(side, side, 2, 0),
                 .starts = {},
                 .deposits = {{112, 112}, {176, 112}, {240, 112}, {144, 144}, {80, 176}, {16, 80}, {336, 80}},
                 .woods = 0.55,
                 .leastWind = 1000,
                 .mostWind = 4000,
                 .tides = 26});
}

}  // namespace vh::demo
