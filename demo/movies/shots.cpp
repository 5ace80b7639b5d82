#include "demo/movies/shots.h"

#include "demo/art/angles.h"
#include "demo/art/model_picture.h"
#include "demo/content/units.h"
#include "demo/models/style.h"
#include "demo/models/templates.h"

#include <algorithm>
#include <vector>

namespace vh::demo {
namespace {

constexpr int middle = movieWidth / 2;
constexpr Tint brass[] = {{96, 56, 26}, {178, 120, 48}, {240, 196, 104}, {255, 246, 206}};
constexpr Tint slate[] = {{34, 38, 50}, {78, 88, 108}, {132, 146, 168}, {220, 230, 244}};
constexpr Tint sideTints[] = {{250, 204, 104}, {226, 92, 60}};

double lengthOf(double x, double y) { return std::sqrt(x * x + y * y); }

// Calls `paint` with each pixel within `reach` of a point, and with where it lies from that point.
void around(double x, double y, int reach, const auto& paint) {
    for (int row = floored(y) - reach; row <= y + reach; ++row)
        for (int column = floored(x) - reach; column <= x + reach; ++column)
            paint(column, row, column + 0.5 - x, row + 0.5 - y);
}

// A dark hall with a pool of light.
Painting stage(Tint light) {
    Painting painting(movieWidth, movieHeight);
    for (int y = 0; y < movieHeight; ++y)
        for (int x = 0; x < movieWidth; ++x)
            painting.at(x, y) =
                mixed(light, {5, 6, 10}, eased(lengthOf((x - middle) / 1.8, y - 140), -60, 175));
    return painting;
}

// Casts a shape in metal. `depth` tells how far a point lies inside it; a glint crosses it as `glint` grows.
void cast(Painting& painting, int x, int y, std::span<const Tint> metal, double glint, const auto& depth) {
    around(x, y, 60, [&](int column, int row, double u, double v) {
        const double inside = depth(u, v);
        if (inside < -0.5) return;
        const double bevel = inside < 3.5 ? depth(u + 0.6, v + 0.8) - inside : 0;
        const double shine = 0.45 * (1 - eased(std::abs(u + 0.6 * v - glint), 0, 22));
        painting.blend(column, row, along(metal, 0.48 - v / 260 + 0.42 * bevel + shine), inside + 0.5);
    });
}

void paintWheel(Painting& painting, int x, int y, double turn, double glint) {
    cast(painting, x, y, brass, glint, [c = cosine(turn), s = sine(turn)](double across, double down) {
        // The wheel is the same in all its eighths, so one is enough.
        const double a = std::abs(c * across + s * down), b = std::abs(c * down - s * across);
        const double u = std::max(a, b), v = std::min(a, b), radius = lengthOf(u, v);
        const double offTooth = std::min(v, (u - v) * 0.7071);
        const double rim = std::max(43 - radius, std::min(55 - radius, 14 - 0.14 * radius - offTooth));
        const double window = std::min({31 - radius, radius - 15, v - 4.5});
        return std::min({rim, -window, radius - 6});
    });
}

void paintSlate(Painting& painting, int x, int y, double glint) {
    cast(painting, x, y, slate, glint, [](double u, double v) {
        const double outline = (57 - std::abs(u) * 1.1 - std::abs(v)) * 0.67;
        const double cleft =
            std::min(std::abs(v + 12 - 0.9 * std::abs(u)), std::abs(v - 16 - 0.9 * std::abs(u)));
        return std::min(outline, 0.74 * cleft - 1.8);
    });
}

constexpr int chartWidth = 600, chartHeight = 340;

double landAt(double x, double y) {
    double height = 0.42 - 0.55 * eased(lengthOf(x / chartWidth - 0.5, y / chartHeight - 0.5), 0.3, 0.62);
    for (const double scale : {110.0, 47.0, 21.0, 9.0})
        height += noise(x / scale, y / scale, 11) * scale / 240;
    return height;
}

Painting chart() {
    constexpr Tint sea[] = {{16, 36, 62}, {28, 66, 98}, {70, 122, 140}};
    constexpr Tint land[] = {{186, 168, 116}, {88, 122, 62},   {62, 96, 52},
                             {112, 104, 72},  {140, 132, 124}, {232, 232, 226}};
    constexpr double seaLevel = 0.2;
    Painting painting(chartWidth, chartHeight);
    for (int y = 0; y < chartHeight; ++y)
        for (int x = 0; x < chartWidth; ++x) {
            const double height = landAt(x, y) - seaLevel,
                         light = 1 + 16 * (landAt(x + 1, y + 1) - seaLevel - height);
            painting.at(x, y) =
                mixed(along(sea, 1 + 3 * height), along(land, 1.5 * height) * clamped(light, 0.5, 1.4),
                      eased(height, -0.008, 0.008));
            if (x % 50 == 25 || y % 50 == 25) painting.blend(x, y, {8, 10, 16}, 0.16);
        }
    paintVignette(painting);
    return painting;
}

void paintSpot(Painting& painting, double x, double y, double radius, Tint tint) {
    around(x, y, floored(radius) + 3, [&](int column, int row, double u, double v) {
        painting.blend(column, row, {10, 8, 10}, 0.8 * clamped(radius + 1.7 - lengthOf(u, v), 0, 1));
        painting.blend(column, row, tint, radius + 0.5 - lengthOf(u, v));
    });
}

void paintModel(Painting& painting, const Piece& model, const Look& look, int x, int y, double light) {
    const Picture picture = drawModel(model, look);
    for (int row = 0; row < picture.height; ++row)
        for (int column = 0; column < picture.width; ++column) {
            const Pixel paint = picture.at(column, row);
            painting.blend(x - picture.originX + column, y - picture.originY + row,
                           Tint{1.0 * paint.r, 1.0 * paint.g, 1.0 * paint.b} * light, paint.a / 255.0);
        }
}

// A unit from the side, at the scale that makes it so many pixels long or tall.
struct Actor {
    Piece model;
    Look look;

    Actor(std::size_t side, std::string_view code, double size, double elevation)
        : model(makeUnit(unitNamed(std::string(sides[side].prefix).append(code)).unit, side).model),
          look{.heading = 60, .seat = static_cast<int>(side), .layered = false, .elevation = elevation} {
        const Picture unscaled = drawModel(model, look);
        look.scale = size / std::max(unscaled.width, unscaled.height);
    }

    void paint(Painting& painting, int x, int y, double heading, double light) const {
        Look turned = look;
        turned.heading = heading;
        paintModel(painting, model, turned, x, y, light);
    }
};

void paintStand(Painting& painting, int x, int y, Tint edge) {
    around(x, y, 70, [&](int column, int row, double u, double v) {
        painting.blend(column, row, {14, 15, 20}, 64 - lengthOf(u, (v - 5) * 2.4));
        const double inside = 64 - lengthOf(u, v * 2.4);
        painting.blend(column, row, edge, inside);
        painting.blend(column, row, mixed(Tint{62, 68, 82}, {20, 22, 28}, eased(inside, 10, 48)),
                       inside - 2.5);
    });
}

}  // namespace

Shot guildMarks(double seconds) {
    constexpr int left = middle - 96, right = middle + 96, y = 108;
    Painting set = stage({44, 46, 60});
    paintHeading(set, sides[tarn].name, left, 182, 2.6);
    paintHeading(set, sides[scree].name, right, 182, 2.6);
    return {seconds, std::move(set), [](Painting& picture, Box, double time) {
                paintWheel(picture, left, y, 24 * time, 150 * (time - 0.9));
                paintSlate(picture, right, y, 150 * (time - 1.9));
                paintFaintly(picture, eased(time, 1.9, 2.5), [](Painting& words) {
                    paintCentredCaption(words, "T H E   T W O   G U I L D S   P R E S E N T", middle, 232);
                });
            }};
}

Shot marchOverTheChart(double seconds) {
    const auto march = [seconds](Painting& picture, Box view, double time) {
        constexpr int steps = 17;
        for (const std::size_t side : {tarn, scree})
            for (int step = 0; step < steps * eased(time, 0, 0.9 * seconds); ++step) {
                const double left = (side == tarn ? -1 : 1) * (1 - 1.0 * step / steps);
                paintSpot(picture, chartWidth / 2 + 190 * left - view.x,
                          chartHeight / 2 + 60 * left + 26 * sine(300 * left) - view.y, step == 0 ? 7 : 2.4,
                          sideTints[side]);
            }
        picture.wash({0, 238, movieWidth, 21}, {6, 7, 12}, 0.7);
        paintCentredCaption(picture, "One land is left with metal in it. Two guilds are on their way.",
                            middle, 244);
    };
    return {seconds, chart(), march, 0, 0, chartWidth - movieWidth, chartHeight - movieHeight};
}

Shot parade(double seconds, std::size_t side) {
    constexpr int y = 184, apart = 148;
    Painting set = stage(side == tarn ? Tint{84, 66, 40} : Tint{76, 48, 48});
    paintHeading(set, sides[side].name, middle, 24, 3.6);
    std::vector<Actor> actors;
    for (int x = middle - apart; const std::string_view code : {"tnk", "wlk", "ftr"}) {
        paintStand(set, x, y, sideTints[side] * 0.7);
        paintCentredCaption(set, unitNamed(std::string(sides[side].prefix).append(code)).unit.names[side], x,
                            228);
        actors.emplace_back(side, code, 104, 24);
        x += apart;
    }
    return {seconds, std::move(set), [actors](Painting& picture, Box, double time) {
                for (int i = 0; i < std::ssize(actors); ++i)
                    actors[i].paint(picture, middle + (i - 1) * apart, y, 60 * time - 70 + 25 * i, 1.15);
            }};
}

Shot tableau(double seconds, const Tableau& scene) {
    Painting vista = paintVista(scene.mood);
    for (const std::size_t side : scene.armies) paintArmy(vista, scene.mood, side);
    // Three quarters of its size bring both shores into the picture.
    constexpr double step = 1.0 * screenWidth / movieWidth, top = 86;
    Painting set(movieWidth, movieHeight);
    for (int y = 0; y < movieHeight; ++y)
        for (int x = 0; x < movieWidth; ++x)
            for (const double v : {0.25, 0.75})
                for (const double u : {0.25, 0.75})
                    set.at(x, y) = set.at(x, y) +
                                   vista.at(floored((x + u) * step), floored(top + (y + v) * step)) * 0.25;
    paintVignette(set);

    Painting titled = set;
    paintHeading(titled, scene.heading, middle, 22, 4.2);
    titled.wash({0, 245, movieWidth, 20}, {6, 7, 12}, 0.6);
    paintCentredCaption(titled, scene.caption, middle, 250);
    const std::size_t side = scene.armies.front();
    return {seconds, set,
            [seconds, titled, way = side == tarn ? 1 : -1, flyer = Actor(side, "ftr", 30, 12)](
                Painting& picture, Box, double time) {
                paintFaintly(picture, eased(time, 0.6, 1.5), [&](Painting& whole) { whole = titled; });
                for (const int place : {-1, 0, 1}) {
                    const double x = (time / seconds - 0.5) * 620 - 38 * std::abs(place) + 9 * place;
                    flyer.paint(picture, middle + way * floored(x), floored(116 + 11 * place - x / 30),
                                way * 80, 0.7);
                }
            }};
}

}  // namespace vh::demo
