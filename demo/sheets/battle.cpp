#include "demo/art/model_picture.h"
#include "demo/content/effects.h"
#include "demo/content/growth.h"
#include "demo/content/maps.h"
#include "demo/models/templates.h"
#include "demo/sheets/units.h"

#include <algorithm>
#include <functional>

namespace vh::demo {
namespace {

// The part of Alder Brook round its northern ford, in map units.
constexpr int left = 1028, top = 190, width = 1020, height = 520;

struct Actor {
    std::string_view unit;
    int x, z, heading;  // degrees; 0 looks south, 90 east
};
constexpr Actor actors[] = {
    {"tarfac", 1190, 330, 0},   {"tarmex", 1157, 462, 0},   {"tarwnd", 1290, 290, 0},
    {"tarlit", 1440, 420, 0},   {"tarsol", 1100, 560, 0},   {"tarrad", 1330, 370, 0},
    {"tarcmd", 1380, 480, 100}, {"tareng", 1270, 470, 60},  {"tartnk", 1560, 400, 80},
    {"tartnk", 1540, 350, 95},  {"tartnk", 1600, 340, 85},  {"taraac", 1500, 440, 90},
    {"tarsct", 1660, 380, 110}, {"tarsct", 1640, 320, 100}, {"scrtnk", 1770, 430, 280},
    {"scrtnk", 1810, 470, 275}, {"scrtnk", 1850, 510, 300}, {"scrtnk", 1730, 470, 265},
    {"scrsct", 1700, 430, 270}, {"scraac", 1880, 570, 310}, {"scrcmd", 1930, 610, 320},
    {"screng", 1980, 640, 320},
};

}  // namespace

void drawBattle(const std::filesystem::path& file) {
    std::vector<Plan> plans = maps();
    const auto plan = std::ranges::find(plans, "alderbrook", &Plan::file);
    const MapFile map = buildMap(*plan);
    const auto heightAt = [&](int x, int z) {
        return map.heights[static_cast<std::size_t>(z / 16) * map.width + x / 16];
    };

    Board board(width, height, colors::black);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) board.at(x, y) = palette()[map.picture.at(left + x, top + y)];

    // Whatever stands farther south stands in front.
    struct Sprite {
        int z;
        std::function<void()> draw;
    };
    std::vector<Sprite> sprites;
    const auto place = [&](int x, int z, auto paint) {
        const int toX = x - left, toY = z - heightAt(x, z) / 2 - top;
        sprites.push_back({z, [=] { paint(toX, toY); }});
    };
    for (int cell = 0; cell < map.width * map.height; ++cell) {
        const std::uint16_t feature = map.features[static_cast<std::size_t>(cell)];
        if (feature == MapFile::noFeature) continue;
        const Growth& growth = growths().at(map.featureNames[feature]);
        const int x = cell % map.width * 16 + growth.footprint * 8,
                  z = cell / map.width * 16 + growth.footprint * 8;
        place(x, std::min(z, map.height * 16 - 1), [&](int toX, int toY) {
            board.shade(growth.shadow, toX, toY);
            board.draw(growth.picture, toX, toY);
        });
    }
    for (const Actor& actor : actors)
        for (const Unit& unit : units())
            for (std::size_t side = 0; side < sides.size(); ++side) {
                if (unitName(sides[side], unit) != actor.unit) continue;
                const Piece model = makeUnit(unit, side).model;
                const Look look{.heading = static_cast<double>(actor.heading),
                                .seat = static_cast<int>(side),
                                .lit = unit.speed == 0};
                place(actor.x, actor.z,
                      [&board, model, look](int x, int y) { drawOnGround(board, model, look, x, y); });
            }
    std::ranges::stable_sort(sprites, {}, &Sprite::z);
    for (const Sprite& sprite : sprites) sprite.draw();
    board.save(file);
}

}  // namespace vh::demo
