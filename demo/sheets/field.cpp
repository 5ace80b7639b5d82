/*
 * Gathers everything on a piece of land as sprites and paints it in one go. The constructor adds
 * what grows on the map, and callers add units and effects. draw then copies the ground, lays the
 * trails on it and runs the sprites' closures from north to south. Since it changes no member, it
 * can run again with other trails. The map is held by reference and must outlive the Field.
 */
#include "demo/sheets/field.h"

#include "demo/art/noise.h"
#include "demo/content/growth.h"
#include "demo/land/ground.h"

#include <algorithm>
#include <cmath>

namespace vh::demo {
namespace {

double apart(Spot a, Spot b) { return std::sqrt((a.x - b.x) * (a.x - b.x) + (a.z - b.z) * (a.z - b.z)); }

// How much of the trails' colour each pixel takes on. The more go there the more it is, but never all: the
// ground stays in sight.
class Wear {
  public:
    explicit Wear(Board& ground)
        : board(ground), depths(static_cast<std::size_t>(board.width) * board.height) {}

    // Adds a soft disc about the point: the full depth at its centre, 0.5625 of it two pixels
    // away, nothing from four pixels on. The loops are cut to the board, so a point just outside
    // still marks the edge.
    void add(double x, double y, double depth) {
        constexpr double radius = 4;
        constexpr int across = static_cast<int>(2 * radius) + 1;
        const int left = floored(x - radius), top = floored(y - radius);
        for (int row = std::max(top, 0); row <= std::min(top + across, board.height - 1); ++row)
            for (int col = std::max(left, 0); col <= std::min(left + across, board.width - 1); ++col) {
                const double away = ((col - x) * (col - x) + (row - y) * (row - y)) / (radius * radius);
                if (away < 1) depths[indexOf(col, row)] += depth * (1 - away) * (1 - away);
            }
    }

    // Runs once, after all depths are summed. A depth of 1 gives a share of 0.4 and a depth of 4
    // gives 0.64; the share nears 0.8 but doesn't reach it.
    void paint(Rgb color) const {
        constexpr double most = 0.8;
        for (int y = 0; y < board.height; ++y)
            for (int x = 0; x < board.width; ++x) {
                const double depth = depths[indexOf(x, y)], share = most * depth / (depth + 1);
                Rgb& pixel = board.at(x, y);
                const auto tinted = [&](int ground, int paint) {
                    return static_cast<std::uint8_t>(mixed(ground, paint, share));
                };
                pixel = {tinted(pixel.r, color.r), tinted(pixel.g, color.g), tinted(pixel.b, color.b)};
            }
    }

  private:
    std::size_t indexOf(int x, int y) const { return static_cast<std::size_t>(y) * board.width + x; }

    Board& board;
    std::vector<double> depths;
};

}  // namespace

Field::Field(const MapFile& land, Frame part) : map(land), frame(part) {
    for (int row = 0; row < map.height; ++row)
        for (int column = 0; column < map.width; ++column) {
            const std::uint16_t feature = map.features[static_cast<std::size_t>(row) * map.width + column];
            // Values below road are indices into featureNames; the others name no growth to draw.
            if (feature >= MapFile::road) continue;
            const Growth& growth = growths().at(map.featureNames[feature]);
            // Half the footprint in map units, as a cell is 16 across: a footprint of 2 at column
            // 3 is centred on x = 64.
            const double middle = growth.footprint * 8;
            // The -40 sorts larger growth as if it stood farther north, so that units close to its
            // middle come out in front. The closure refers to the growth without copying it, so
            // the entry must last until draw.
            stand({column * 16 + middle, row * 16 + middle}, growth.footprint > 1 ? -40 : 0,
                  [&growth](Board& board, int x, int y) {
                      board.shade(growth.shadow, x, y);
                      board.draw(growth.picture, x, y);
                  });
        }
}

void Field::stand(Spot at, int nearer, std::function<void(Board&, int, int)> draw) {
    sprites.push_back({at, nearer, std::move(draw)});
}

void Field::stand(Spot at, const Piece& model, const Look& look) {
    stand(at, 0, [model, look](Board& board, int x, int y) {
        drawShadow(board, model, look, x, y);
        // Needs the demo:: because Field::draw hides the free function in here.
        demo::draw(board, drawModel(model, look), x, y);
    });
}

// Adding the map's full height in units puts a flyer after everything that stands on the map with
// no shift of its own; flyers still sort by z among themselves. The shadow falls 24 pixels to the
// right at ground level, while the body is drawn 50 pixels higher.
void Field::fly(Spot at, const Piece& model, const Look& look) {
    stand(at, map.height * 16, [model, look](Board& board, int x, int y) {
        drawShadow(board, model, look, x + 24, y);
        demo::draw(board, drawModel(model, look), x, y - 50);
    });
}

Board Field::draw(const std::vector<Trails>& trails) const {
    Board board(frame.width, frame.height, colors::black);
    for (int y = 0; y < frame.height; ++y)
        for (int x = 0; x < frame.width; ++x)
            board.at(x, y) = palette()[map.picture.at(frame.left + x, frame.top + y)];
    for (const Trails& some : trails) draw(board, some);

    std::vector<const Sprite*> order;
    for (const Sprite& sprite : sprites) order.push_back(&sprite);
    // A stable sort keeps the order of adding at equal depth, so growth, added by the constructor,
    // lies beneath units there.
    std::ranges::stable_sort(order, {}, [](const Sprite* sprite) { return sprite->at.z + sprite->nearer; });
    for (const Sprite* sprite : order)
        sprite->draw(board, floored(sprite->at.x) - frame.left, floored(rowOf(sprite->at)));
    return board;
}

// Two units of height raise a place by one pixel. Below sea level the water's surface counts
// instead, so ships float: z 500, ground 20, sea 40 and top 380 give row 100.
double Field::rowOf(Spot at) const {
    const double height = heightAt(map.heights, map.width, map.height, at.x, at.z);
    return at.z - std::max<double>(height, map.seaLevel) / 2 - frame.top;
}

// Each line fades from where its unit is to where it came from.
void Field::draw(Board& board, const Trails& trails) const {
    constexpr double step = 2, oldest = 0.04, newest = 0.8;
    Wear wear(board);
    for (const std::vector<Spot>& way : trails.ways) {
        // The whole length is needed first, since freshness is the part of the way already
        // covered. Squaring it keeps the older half faint: at the middle the depth is 0.23, not
        // 0.42.
        double length = 0, gone = 0;
        for (std::size_t i = 1; i < way.size(); ++i) length += apart(way[i - 1], way[i]);
        for (std::size_t i = 1; i < way.size(); ++i) {
            const Spot from = way[i - 1], to = way[i];
            const double leg = apart(from, to);
            // Steps of 2 are shorter than the disc's radius of 4, so the discs merge into a line.
            // A leg of no length skips the loop, which also keeps both divisions from meeting a
            // zero.
            for (double at = 0; at < leg; at += step) {
                const Spot here{mixed(from.x, to.x, at / leg), mixed(from.z, to.z, at / leg)};
                const double fresh = (gone + at) / length;
                wear.add(here.x - frame.left, rowOf(here), mixed(oldest, newest, fresh * fresh));
            }
            gone += leg;
        }
    }
    wear.paint(trails.color);
}

}  // namespace vh::demo
