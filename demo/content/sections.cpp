#include "demo/content/sections.h"

#include "demo/art/noise.h"
#include "demo/content/worlds.h"
#include "demo/land/ground.h"
#include "demo/writers/land.h"

#include <algorithm>

// Pieces of land that the map generator puts side by side in any order. So all borders follow three shared
// profiles: level ground, sea floor, and a coast that crosses in the middle at a right angle.
namespace vh::demo {

namespace {

constexpr double ground = 40, seaFloor = 6;
constexpr int margin = 4;

// Height at a place of a piece; both coordinates run from 0 to 1.
using Shape = std::function<double(double x, double z)>;

struct Piece {
    std::string name;
    int tiles;  // both ways
    Shape shape;
};

// 0 at the border, 1 from `depth` inwards.
double inside(double x, double z, double depth) {
    return eased(std::min({x, z, 1 - x, 1 - z}), 0.12, 0.12 + depth);
}

double away(double x, double z, double toX, double toZ) {
    return std::sqrt((x - toX) * (x - toX) + (z - toZ) * (z - toZ));
}

Shape flat(std::uint32_t seed) {
    return [=](double x, double z) { return ground + 2 * noise(x * 4, z * 4, seed) * inside(x, z, 0.2); };
}

Shape rise(double top, double wide, double long_, std::uint32_t seed) {
    return [=](double x, double z) {
        const double along = clamped((x + z - 1) / 2, -long_, long_);
        const double wobble = 0.05 * noise(x * 5, z * 5, seed) * inside(x, z, 0.15);
        const double off = away(x, z, 0.5 + along, 0.5 + along) + wobble;
        return mixed(ground, top, 1 - eased(off, wide, 0.46 - long_));
    };
}

// Bits of `land` are corners: 1 north-west, 2 north-east, 4 south-west, 8 south-east.
Shape coast(int land, std::uint32_t seed) {
    return [=](double x, double z) {
        auto corner = [&](int bit) { return land & bit ? 1.0 : 0.0; };
        // Straight for the first cells, so that both sides of a border see the same shore.
        const double u = eased(x, 0.1, 0.9), v = eased(z, 0.1, 0.9);
        const double dry = mixed(mixed(corner(1), corner(2), u), mixed(corner(4), corner(8), u), v) +
                           0.22 * noise(x * 3.5, z * 3.5, seed) * inside(x, z, 0.2);
        return mixed(seaFloor, ground, eased(dry, 0.3, 0.7));
    };
}

Shape isle(std::uint32_t seed) {
    return [=](double x, double z) {
        const double off = away(x, z, 0.5, 0.5) + 0.06 * noise(x * 4, z * 4, seed) * inside(x, z, 0.1);
        return mixed(seaFloor, 44, 1 - eased(off, 0.04, 0.46));
    };
}

std::vector<Piece> pieces() {
    auto numbered2 = [](std::string_view word, int number) {
        return std::string(word) + (number < 10 ? "0" : "") + std::to_string(number);
    };
    std::vector<Piece> all;
    for (int i = 1; i <= 6; ++i)
        all.push_back({numbered2("flat", i), 16, flat(static_cast<std::uint32_t>(i))});
    all.push_back({"rise01", 16, rise(90, 0.05, 0, 11)});
    all.push_back({"rise02", 16, rise(72, 0.06, 0.12, 12)});
    all.push_back({"rise03", 16, rise(62, 0.1, 0.05, 13)});
    all.push_back({"rise04", 8, rise(60, 0.04, 0, 14)});
    all.push_back({"rise05", 8, rise(54, 0.06, 0.06, 15)});
    for (int land = 1; land < 15; ++land) {
        all.push_back({numbered2("coast", land), 16, coast(land, 20 + static_cast<std::uint32_t>(land))});
        if (land == 3 || land == 5 || land == 10 || land == 12)
            all.push_back(
                {numbered2("coast", land) + "b", 16, coast(land, 40 + static_cast<std::uint32_t>(land))});
    }
    for (int i = 1; i <= 2; ++i)
        all.push_back({numbered2("deep", i), 16, [](double, double) { return seaFloor; }});
    for (int i = 1; i <= 3; ++i)
        all.push_back({numbered2("isle", i), 8, isle(60 + static_cast<std::uint32_t>(i))});
    return all;
}

std::vector<std::uint8_t> heightsOf(const Piece& piece, int around) {
    const int cells = piece.tiles * 2;
    std::vector<std::uint8_t> heights;
    for (int row = -around; row < cells + around; ++row)
        for (int col = -around; col < cells + around; ++col) {
            const double x = clamped(col, 0, cells - 1) / (cells - 1),
                         z = clamped(row, 0, cells - 1) / (cells - 1);
            heights.push_back(static_cast<std::uint8_t>(piece.shape(x, z) + 0.5));
        }
    return heights;
}

TileMap paintPiece(const World& world, const Piece& piece) {
    const int cells = piece.tiles * 2 + 2 * margin;
    return paintGround({.width = cells,
                        .height = cells,
                        .seaLevel = world.sectionSea,
                        .heights = heightsOf(piece, margin),
                        .margin = margin,
                        .seed = hash(static_cast<std::uint32_t>(piece.name.front()),
                                     static_cast<std::uint32_t>(piece.name.back()))},
                       world.ground);
}

}  // namespace

TileMap paintSection(const World& world, std::string_view name) {
    const std::vector<Piece> all = pieces();
    return paintPiece(world, *std::ranges::find(all, name, &Piece::name));
}

void addSectionJobs(std::vector<FileJob>& jobs) {
    for (const World& world : worlds())
        for (const Piece& piece : pieces()) {
            if (world.sections.empty()) continue;
            jobs.push_back([&world, piece] {
                // One of them is from an older tool, with wider cells.
                const int version = piece.name == "flat06" ? 2 : 3;
                Bytes file = writeSct(paintPiece(world, piece), heightsOf(piece, 0), version);
                if (version == 2) file.resize(file.size() + 3);  // which also left some bytes behind the end
                return std::pair("sections/" + std::string(world.sections) + "/" + piece.name + ".sct",
                                 std::move(file));
            });
        }
}

}  // namespace vh::demo
