#include "demo/content/donors.h"

#include "demo/art/noise.h"
#include "demo/content/section_shapes.h"

#include <algorithm>
#include <array>

// The generator cuts squares of 32 cells at every sixteenth cell. So these maps are laid out in such blocks:
// shores cross the borders between them where those of the sections do, and woods and dry patches keep off
// the lines along which it cuts. Then any two of their pieces meet without a seam. Between those lines
// everything may wander, and does.
namespace vh::demo {

namespace {

constexpr int blocks = 10, frame = 16, side = blocks * blockSide + 2 * frame;

struct Layout {
    // The corners of the blocks, '#' for land.
    std::array<std::string_view, blocks + 1> corners;
    // What rises in the blocks of the upper half: 'h' walls of rock, 'i' islets. The lower half is the same,
    // turned round.
    std::array<std::string_view, blocks / 2> rises;
    double seaFloor, sea, land;
};

// A place, and where it lies in its block. The frame round the blocks repeats their outermost cells.
class Place {
  public:
    Place(const Layout& whole, Spot spot) : layout(whole), at(spot) {
        const auto locate = [](double cell, int& block, double& within) {
            const double inside = clamped(cell - frame, 0, blocks * blockSide - 1);
            block = static_cast<int>(inside) / blockSide;
            within = inside - block * blockSide;
        };
        locate(at.x, col, here.x);
        locate(at.z, row, here.z);
        rise = row < blocks / 2 ? layout.rises[row][col] : layout.rises[blocks - 1 - row][blocks - 1 - col];
    }

    double height() const {
        const double free = freedomAt(here.x, here.z);
        const int dry = cornersDry();
        const double wander = dry == 0 || dry == 15 ? 0 : 14 * wobble(15, 1) + 3 * wobble(7, 6);
        // The sea floor has banks and hollows. Of two equal pieces the generator would keep only one.
        const double bed = wobble(14, 5);
        const double floor =
            mixed(layout.seaFloor, layout.sea - 20, eased(bed, 0.1, 0.5)) + 5 * std::min(bed, 0.0);
        const double ground = clamped(layout.sea + 4 * (inlandAt(dry, here.x, here.z) + wander * free),
                                      mixed(layout.seaFloor, floor, free), layout.land);
        if (rise == '.') return ground;
        const double off = awayFromRise() + 2.5 * wobble(6, 2);
        if (rise == 'h') return ground + 40 * (1 - eased(off, 0, 3)) * eased(free, 0, 0.2);
        const double top = layout.sea + 9 + 14 * eased(-off, 2, 5);
        return mixed(std::max(top, ground), ground, eased(off, -1, 6));
    }

    // Other blocks are also cut through their middles. A block with a rise is not: such a piece would fit no
    // other.
    double variety() const {
        if (rise != '.') return 1 - eased(awayFromRise(), 2, 8);
        const auto fromMiddle = [](double cell) { return std::abs(cell + 0.5 - blockSide / 2.0); };
        if (!hasCopse()) return 0;
        const double x = fromMiddle(here.x) - 8, z = fromMiddle(here.z) - 8;
        return 1 - eased(std::sqrt(x * x + z * z) + 2.5 * std::abs(wobble(5, 4)), 3.5, 7.5);
    }

  private:
    int cornersDry() const {
        int land = 0;
        for (int corner = 0; corner < 4; ++corner)
            if (layout.corners[row + corner / 2][col + corner % 2] == '#') land |= 1 << corner;
        return land;
    }
    // From the edge of what rises here: a line through three places of the block, more or less broad.
    double awayFromRise() const {
        const bool turned = row >= blocks / 2;
        const int block = row * blocks + col;
        Chance chance(static_cast<std::uint32_t>(turned ? blocks * blocks - 1 - block : block) + 77);
        const double radius = rise == 'h' ? chance.between(1, 3.5) : chance.between(1.5, 5.5);
        const double room = radius + (rise == 'h' ? 4 : 5), wide = blockSide - room;
        const Spot middle{chance.between(room, wide), chance.between(room, wide)};
        std::array<Spot, 3> course;
        for (Spot& spot : course)
            spot = {clamped(middle.x + chance.between(-11, 11), room, wide),
                    clamped(middle.z + chance.between(-11, 11), room, wide)};
        const Spot place = turned ? Spot{blockSide - 1 - here.x, blockSide - 1 - here.z} : here;
        return distanceTo(course, place) - radius;
    }
    // If every quarter of a block had one, they would stand in rows like an orchard.
    bool hasCopse() const {
        const int quarter =
            (2 * row + (here.z >= blockSide / 2)) * 2 * blocks + 2 * col + (here.x >= blockSide / 2);
        return hash(static_cast<std::uint32_t>(std::min(quarter, 4 * blocks * blocks - 1 - quarter))) % 5 ==
               0;
    }
    // The same for both halves of the map.
    double wobble(double wavelength, std::uint32_t seed) const {
        return 0.7 * (noise(at.x / wavelength, at.z / wavelength, seed) +
                      noise((side - 1 - at.x) / wavelength, (side - 1 - at.z) / wavelength, seed));
    }

    const Layout& layout;
    Spot at, here;
    int col = 0, row = 0;
    char rise = '.';
};

Plan laidOut(const Layout& layout, Plan plan) {
    plan.relief.change([&](Spot spot, double) { return Place(layout, spot).height(); });
    plan.relief.crumble(12);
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
    // Every pattern that a block's corners can show comes up: the generator floods what it has no piece for.
    // clang-format off
    constexpr Layout layout{{"###########",
                             ".##########",
                             ".##########",
                             "#...#####.#",
                             "#....###.##",
                             "#....#....#",
                             "##.###....#",
                             "#.#####...#",
                             "##########.",
                             "##########.",
                             "###########"},
                            {"...hh.h...",
                             "...h.hh...",
                             "....h.h...",
                             "..i...h...",
                             ".i......i."},
                            20, 48, 50};
    // clang-format on
    return laidOut(
        layout,
        {.file = "fernmeres",
         .title = "Fern Meres",
         .description = "Two meres, a neck of land between them, and a way round each. For 2 or 4 players.",
         .planet = "Lush",
         .relief = Relief(side, side, 2, 0),
         .starts = {},
         .deposits = {{112, 48}, {144, 80}, {208, 48}, {240, 80}, {208, 144}, {312, 144}},
         .woods = 0.5,
         .leastWind = 1000,
         .mostWind = 2000,
         .tides = 20});
}

Plan pearlBanks() {
    // clang-format off
    constexpr Layout layout{{"...........",
                             ".##.....##.",
                             ".###...###.",
                             "...##.##...",
                             "....###....",
                             "....###....",
                             "....###....",
                             "...##.##...",
                             ".###...###.",
                             ".##.....##.",
                             "..........."},
                            {"...i.ii...",
                             "....i.....",
                             "..........",
                             "ii......i.",
                             "ii..hh..ii"},
                            47, 75, 85};
    // clang-format on
    return laidOut(layout,
                   {.file = "pearlbanks",
                    .title = "Pearl Banks",
                    .description = "Four capes on narrow necks, and islets all round. For 2 or 4 players.",
                    .planet = "Water World",
                    .relief = Relief(side, side, 2, 0),
                    .starts = {},
                    .deposits = {{112, 112}, {240, 112}, {144, 144}, {176, 146}, {16, 80}, {336, 80}},
                    .woods = 0.45,
                    .leastWind = 1000,
                    .mostWind = 4000,
                    .tides = 26});
}

}  // namespace vh::demo
