#include "demo/land/ground.h"

#include "demo/art/noise.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <unordered_map>

// Seen from above at a slant: ground of height h at (x, z) appears on picture row z - h / 2, and hides what
// lies behind it. So the painter first finds out which ground each place of the picture shows, and asks that
// ground for its nature at the knots of a net of 16 x 16 pixels. A tile is painted from its nine knots alone.
// Equal knots make equal tiles, which are stored once, and neighbours share the knots between them, so that
// no seam can show.
namespace vh::demo {

double heightAt(const std::vector<std::uint8_t>& heights, int width, int height, double x, double z) {
    const double column = clamped(x / 16, 0, width - 1.001), row = clamped(z / 16, 0, height - 1.001);
    const int left = static_cast<int>(column), top = static_cast<int>(row);
    const std::uint8_t* const corner = heights.data() + static_cast<std::size_t>(top) * width + left;
    return mixed(mixed(corner[0], corner[1], column - left),
                 mixed(corner[width], corner[width + 1], column - left), row - top);
}

namespace {

constexpr int tileSize = TileMap::tileSize;
constexpr int knotGap = 16;   // pixels; also the size of a cell
constexpr int sampleGap = 4;  // pixels between the columns and rows that look for the shore
constexpr int phases = 8;     // tiles after which the grain of the ground repeats

struct Knot {
    std::int8_t shore = 0;  // pixels to the water's edge, halved; negative = in the water
    std::int8_t depth = 0;  // of the water, halved
    std::int8_t light = 0;  // quarters of a step on a ramp
    std::int8_t rock = 0;   // 0 to 4
    std::int8_t woods = 0;  // 0 to 4
    std::int8_t track = 0;  // 0 to 4
    std::int8_t layer = 0;  // height in cliffs, halved
};
constexpr int shoreReach = 15;  // beyond it land is just land

struct Eye {
    const Terrain& terrain;
    int columns, rows;        // of samples
    std::vector<float> seen;  // the z that each of them shows

    explicit Eye(const Terrain& t)
        : terrain(t),
          columns(t.width * 16 / sampleGap + 1),
          rows(t.height * 16 / sampleGap + 1),
          seen(static_cast<std::size_t>(columns) * rows) {
        for (int column = 0; column < columns; ++column) look(column);
    }

    double heightAt(double x, double z) const {
        return demo::heightAt(terrain.heights, terrain.width, terrain.height, x, z);
    }

    // From the near edge to the far one: each step shows on the rows above all that came before.
    void look(int column) {
        constexpr int step = 2;  // pixels; nobody sees a shore that is one pixel off
        int open = rows - 1;
        for (int z = terrain.height * 16 + 128; z >= -step && open >= 0; z -= step) {
            const double top = std::max<double>(heightAt(column * sampleGap, z), terrain.seaLevel);
            for (; open >= 0 && open * sampleGap >= z - top / 2; --open)
                seen[static_cast<std::size_t>(open) * columns + column] = static_cast<float>(z);
        }
        for (; open >= 0; --open) seen[static_cast<std::size_t>(open) * columns + column] = 0;
    }

    double zAt(int x, int y) const {
        return seen[static_cast<std::size_t>(y / sampleGap) * columns + x / sampleGap];
    }
};

// Pixels to the water's edge at every sample of the picture, negative in the water.
std::vector<float> shoreline(const Eye& eye) {
    const int wide = eye.columns, high = eye.rows;
    std::vector<float> rise(static_cast<std::size_t>(wide) * high), distance(rise.size(), 1e4F);
    for (int y = 0; y < high; ++y)
        for (int x = 0; x < wide; ++x) {
            const double z = eye.zAt(x * sampleGap, y * sampleGap);
            rise[static_cast<std::size_t>(y) * wide + x] =
                static_cast<float>(eye.heightAt(x * sampleGap, z) - eye.terrain.seaLevel) + 0.01F;
        }
    auto cross = [&](std::size_t a, std::size_t b) {
        if ((rise[a] < 0) == (rise[b] < 0)) return;
        const float part = rise[a] / (rise[a] - rise[b]) * sampleGap;
        distance[a] = std::min(distance[a], part);
        distance[b] = std::min(distance[b], sampleGap - part);
    };
    for (int y = 0; y < high; ++y)
        for (int x = 0; x < wide; ++x) {
            const std::size_t at = static_cast<std::size_t>(y) * wide + x;
            if (x + 1 < wide) cross(at, at + 1);
            if (y + 1 < high) cross(at, at + wide);
        }
    // Spread the distance over the plane, down and right, then up and left.
    const float side = sampleGap, corner = sampleGap * 1.414F;
    for (int pass = 0; pass < 2; ++pass)
        for (std::size_t i = 0; i < distance.size(); ++i) {
            const std::size_t at = pass == 0 ? i : distance.size() - 1 - i;
            const int x = static_cast<int>(at) % wide, y = static_cast<int>(at) / wide,
                      d = pass == 0 ? -1 : 1;
            auto from = [&](int dx, int dy, float step) {
                if (x + dx < 0 || x + dx >= wide || y + dy < 0 || y + dy >= high) return;
                distance[at] = std::min(distance[at], distance[at + dx + dy * wide] + step);
            };
            from(d, 0, side), from(0, d, side), from(d, d, corner), from(-d, d, corner);
        }
    for (std::size_t i = 0; i < rise.size(); ++i)
        if (rise[i] < 0) distance[i] = -distance[i];
    return distance;
}

std::int8_t rounded(double value, int low, int high) {
    return static_cast<std::int8_t>(clamped(std::floor(value + 0.5), low, high));
}

// Highest less lowest of the corners around a cell, as those who drive there see it.
int steepness(const Terrain& t, double x, double z) {
    const int col = static_cast<int>(x / 16), row = static_cast<int>(z / 16);
    int low = 255, high = 0;
    for (int r = row - 1; r <= row + 1; ++r)
        for (int c = col - 1; c <= col + 1; ++c) {
            const int h = t.heights[static_cast<std::size_t>(std::clamp(r, 0, t.height - 1)) * t.width +
                                    std::clamp(c, 0, t.width - 1)];
            low = std::min(low, h), high = std::max(high, h);
        }
    return high - low;
}

// 1, but for pieces of land that must fit others: there it rises from 0 with the distance from the border.
double dryness(const Terrain& terrain, int column, int row) {
    if (!terrain.variety.empty())
        return terrain.variety[static_cast<std::size_t>(std::min(row, terrain.height - 1)) * terrain.width +
                               std::min(column, terrain.width - 1)];
    if (terrain.margin == 0) return 1;
    const int border = std::min({column, row, terrain.width - column, terrain.height - row}) - terrain.margin;
    return eased(border, 3, 9);
}

std::vector<Knot> tie(const Terrain& terrain, int wide, int high) {
    const Eye eye(terrain);
    const std::vector<float> shore = shoreline(eye);
    std::vector<Knot> knots(static_cast<std::size_t>(wide) * high);
    for (int j = 0; j < high; ++j)
        for (int i = 0; i < wide; ++i) {
            const double x = i * knotGap, z = eye.zAt(i * knotGap, j * knotGap);
            Knot& knot = knots[static_cast<std::size_t>(j) * wide + i];
            knot.shore = rounded(shore[static_cast<std::size_t>(j) * knotGap / sampleGap * eye.columns +
                                       i * knotGap / sampleGap] /
                                     2,
                                 -shoreReach, shoreReach);
            knot.depth = rounded((terrain.seaLevel - eye.heightAt(x, z)) / 2, 0, 14);
            if (knot.shore == -shoreReach) continue;

            const double east = (eye.heightAt(x + 14, z) - eye.heightAt(x - 14, z)) / 28;
            const double south = (eye.heightAt(x, z + 14) - eye.heightAt(x, z - 14)) / 28;
            const double lit =
                (0.46 * east + 0.35 * south + 0.81) / std::sqrt(1 + east * east + south * south);
            knot.rock = rounded((steepness(terrain, x, z) - 12) / 4.5, 0, 4);
            const std::size_t cell =
                static_cast<std::size_t>(std::min<int>(static_cast<int>(z / 16), terrain.height - 1)) *
                    terrain.width +
                std::min(i, terrain.width - 1);
            if (!terrain.woods.empty()) knot.woods = rounded(terrain.woods[cell] * 4, 0, 4);
            if (!terrain.tracks.empty()) knot.track = rounded(terrain.tracks[cell] * 4, 0, 4);
            // High ground is paler, which tells the eye what is up and what is down.
            const double above = clamped(eye.heightAt(x, z) - terrain.seaLevel - 14, -10, 60) / 40;
            const double dry = noise(x / 210, z / 210, terrain.seed) * dryness(terrain, i, j);
            knot.light = rounded(4 * (clamped((lit - 0.81) * 9, -2.4, 2.4) + above + dry), -12, 14);
        }
    // Layers of rock show in cliffs alone. Knots beside a cliff need them too, or the layers would bend down
    // to nothing there.
    for (int j = 1; j + 1 < high; ++j)
        for (int i = 1; i + 1 < wide; ++i) {
            const Knot* at = &knots[static_cast<std::size_t>(j) * wide + i];
            bool cliff = false;
            for (int row = -1; row <= 1; ++row)
                for (int col = -1; col <= 1; ++col) cliff = cliff || at[row * wide + col].rock > 0;
            if (cliff)
                knots[static_cast<std::size_t>(j) * wide + i].layer =
                    rounded(eye.heightAt(i * knotGap, eye.zAt(i * knotGap, j * knotGap)) / 2, 0, 127);
        }
    return knots;
}

// Noise that wraps where the grain repeats.
struct Grain {
    static constexpr int size = phases * tileSize;
    std::vector<float> values;
    Grain(int across, int down, std::uint32_t seed) : values(size * size) {
        const int period = std::min(size / across, size / down);
        // Two lattices, half a step apart: one alone is always 0 along its lines, and the eye finds them.
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                const double u = static_cast<double>(x) / across, v = static_cast<double>(y) / down;
                values[static_cast<std::size_t>(y) * size + x] = static_cast<float>(
                    0.75 * (noise(u, v, seed, period) + noise(u + 0.5, v + 0.5, seed + 100, period)));
            }
    }
    float at(int x, int y) const { return values[static_cast<std::size_t>(y) * size + x]; }
};

struct Grains {
    Grain fine{4, 4, 11}, small{8, 8, 16}, middle{16, 16, 12}, broad{64, 64, 13}, swells{32, 4, 14},
        blocks{8, 16, 15};
    static const Grains& all() {
        static const Grains made;
        return made;
    }
};

// The nature of the ground at one pixel, between the knots around it. In the order of the members of Knot.
struct Nature {
    float shore, depth, light, rock, woods, track, layer, unused;
};
static_assert(sizeof(Nature) == 8 * sizeof(float));

Nature natureOf(const Knot& knot) {
    auto real = [](std::int8_t value, float unit) { return static_cast<float>(value) * unit; };
    return {real(knot.shore, 2), real(knot.depth, 2), real(knot.light, 0.25F), real(knot.rock, 1),
            real(knot.woods, 1), real(knot.track, 1), real(knot.layer, 2),     0};
}

Nature between(const Nature& a, const Nature& b, float part) {
    std::array<float, 8> from, to;
    std::memcpy(&from, &a, sizeof a), std::memcpy(&to, &b, sizeof b);
    for (std::size_t i = 0; i < 8; ++i) from[i] += (to[i] - from[i]) * part;
    Nature result;
    std::memcpy(&result, &from, sizeof result);
    return result;
}

int nearestStep(float value) { return static_cast<int>(value + 64.5F) - 64; }

struct Painter {
    const Materials& look;
    const Knot* plain = nullptr;  // level ground, where a piece is painted that must fit any other
    const Grains& grains = Grains::all();

    using Knots = std::array<Knot, 9>;

    // Tiles of nearly level ground are strewn over the plains of random maps, each beside any other. Their
    // patches are small and fade towards the edges, or the plains would be a mosaic. Large ones would only
    // fit into the middle of the tiles, and stand there in rows.
    bool isStrewn(const Knots& knots) const {
        constexpr int faint = 1;
        return plain && std::ranges::all_of(knots, [&](const Knot& knot) {
                   return knot.shore == plain->shore && knot.rock == 0 && knot.woods == 0 &&
                          knot.track == 0 && std::abs(knot.light - plain->light) <= faint;
               });
    }
    static float shareOfPatches(int x, int y) {
        constexpr float fades = 3;
        const int edge = std::min({x, y, tileSize - 1 - x, tileSize - 1 - y});
        return std::min(1.0F, (static_cast<float>(edge) + 0.5F) / fades);
    }

    std::uint8_t pixel(const Nature& here, int px, int py, float patches, bool strewn) const {
        const float rough = strewn ? grains.small.at(px, py) * patches : grains.middle.at(px, py),
                    grain = grains.fine.at(px, py);
        const float shore = here.shore + rough * 3;
        if (shore < 0) return water(shore, here.depth, px, py);

        const float rock = here.rock + rough * 0.8F + grain * 0.5F;
        if (rock > 2) {
            // Blocks with a crack at every few feet of height; the foot and the rim crumble.
            const float layer = here.layer / 13 + rough * 0.35F + 1;
            const int number = static_cast<int>(layer);
            const bool crack = layer - static_cast<float>(number) < 0.2F && grain > -0.6F;
            const float block = grains.blocks.at(px, (py + number * 37) % Grain::size);
            return look.rock[nearestStep(3.9F + 0.75F * here.light + block * 1.1F + grain * 0.5F -
                                         (crack ? 1.3F : 0) - (rock < 2.3F ? 1 : 0))];
        }
        if (shore < static_cast<float>(look.beach) * (1 + rough * 0.4F))
            return look.shore[shore < 2 ? 1 : nearestStep(3 + here.light + grain * 0.6F)];
        if (here.track + rough * 0.9F + grain * 0.7F > 2.2F)
            return look.track[nearestStep(4.6F + here.light + rough * 0.5F + grain * 0.5F)];
        const float tone = std::max(here.light, -1.6F) + (strewn ? 0 : grains.broad.at(px, py) * 0.25F);
        if (here.woods + rough * 1.2F + grain * 0.5F > 2)
            return look.thicket[nearestStep(3.6F + tone + rough * 0.4F + grain * 0.5F)];
        return look.meadow[nearestStep(3.9F + tone + rough * 0.45F + grain * 0.4F)];
    }

    std::uint8_t water(float shore, float depth, int px, int py) const {
        if (shore > -2.5F && grains.middle.at(py, px) > -0.35F) return look.foam;
        float shallow =
            10.4F - depth * 0.34F + grains.broad.at(px, py) * 0.4F + grains.swells.at(px, py) * 0.35F;
        if (look.molten) {
            // The crust breaks into plates of about a house's size.
            const float crack = std::abs(grains.broad.at(px, py) + 0.18F * grains.middle.at(px, py));
            shallow = std::min(shallow - 3, 7.0F) + (crack < 0.012F ? 4.5F : crack < 0.04F ? 2 : 0);
        }
        return look.water[static_cast<int>(std::clamp(shallow, 1.0F, 10.0F)) * look.water.steps / 12];
    }

    void paint(const Knots& knots, int phaseX, int phaseY, std::uint8_t* tile) const {
        const bool strewn = isStrewn(knots);
        const float level = plain ? natureOf(*plain).light : 0;
        std::array<Nature, 9> natures;
        std::ranges::transform(knots, natures.begin(), natureOf);
        for (int y = 0; y < tileSize; ++y)
            for (int half = 0; half < 2; ++half) {
                const Nature* corner = natures.data() + y / knotGap * 3 + half;
                const float down = (static_cast<float>(y % knotGap) + 0.5F) / knotGap;
                const Nature left = between(corner[0], corner[3], down),
                             right = between(corner[1], corner[4], down);
                for (int x = 0; x < knotGap; ++x) {
                    Nature here = between(left, right, (static_cast<float>(x) + 0.5F) / knotGap);
                    const int col = half * knotGap + x;
                    const float patches = strewn ? shareOfPatches(col, y) : 1;
                    if (strewn) here.light = level + (here.light - level) * patches;
                    tile[y * tileSize + col] =
                        pixel(here, phaseX * tileSize + col, phaseY * tileSize + y, patches, strewn);
                }
            }
        Chance chance(static_cast<std::uint32_t>(phaseY * phases + phaseX));
        for (int count = 2 + chance.below(4); count > 0; --count) tuft(tile, chance);
    }

    // A few blades, lit from the upper left. Far enough from the tile's edge to stay in it.
    void tuft(std::uint8_t* tile, Chance& chance) const {
        const int x = 4 + chance.below(tileSize - 8), y = 4 + chance.below(tileSize - 8);
        auto shift = [&](int dx, int dy, int by) {
            std::uint8_t& index = tile[(y + dy) * tileSize + x + dx];
            const int step = index - look.meadow.first;
            if (step >= 1 && step < look.meadow.steps - 1) index = static_cast<std::uint8_t>(index + by);
        };
        shift(0, 0, 1), shift(-1, -1, 1), shift(1, -1, 1), shift(1, 0, -1), shift(0, 1, -1), shift(2, 1, -1);
    }
};

}  // namespace

TileMap paintGround(const Terrain& terrain, const Materials& look) {
    TileMap ground;
    ground.tilesWide = terrain.width / 2 - terrain.margin;
    ground.tilesHigh = terrain.height / 2 - terrain.margin;
    const int wide = terrain.width / 2 * 2 + 1, high = terrain.height / 2 * 2 + 1;
    const std::vector<Knot> knots = tie(terrain, wide, high);

    // The plains between such pieces are a mosaic anyway, and every tile of them is read for every map.
    const int repeat = terrain.margin > 0 ? phases / 2 : phases;
    // The border of a piece is level all round.
    const Painter painter{look, terrain.margin > 0 ? &knots.front() : nullptr};
    ground.tiles.reserve(static_cast<std::size_t>(ground.tilesWide) * ground.tilesHigh * tileSize * tileSize);
    std::unordered_map<std::string, std::uint16_t> known;
    for (int row = 0; row < ground.tilesHigh; ++row)
        for (int col = 0; col < ground.tilesWide; ++col) {
            Painter::Knots nine;
            for (int j = 0; j < 3; ++j)
                for (int i = 0; i < 3; ++i)
                    nine[j * 3 + i] = knots[static_cast<std::size_t>(terrain.margin + row * 2 + j) * wide +
                                            terrain.margin + col * 2 + i];
            std::string key(sizeof nine + 2, '\0');
            std::memcpy(key.data(), nine.data(), sizeof nine);
            key[sizeof nine] = static_cast<char>(col % repeat);
            key[sizeof nine + 1] = static_cast<char>(row % repeat);
            const auto [entry, fresh] = known.try_emplace(key, static_cast<std::uint16_t>(known.size()));
            if (fresh) {
                ground.tiles.resize(ground.tiles.size() + tileSize * tileSize);
                painter.paint(nine, col % repeat, row % repeat,
                              ground.tiles.data() + ground.tiles.size() - tileSize * tileSize);
            }
            ground.places.push_back(entry->second);
        }
    return ground;
}

}  // namespace vh::demo
