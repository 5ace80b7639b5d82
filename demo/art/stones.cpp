#include "demo/art/stones.h"

#include "demo/art/noise.h"

#include <algorithm>
#include <array>

namespace vh::demo {

namespace {

using colors::none;

GafFrame blank(int left, int up, int right, int down) {
    GafFrame frame;
    frame.picture = Canvas(left + right, up + down, none);
    frame.xOffset = left, frame.yOffset = up;
    return frame;
}

template <typename Draw>
void each(GafFrame& frame, Draw draw) {
    for (int y = 0; y < frame.picture.height; ++y)
        for (int x = 0; x < frame.picture.width; ++x) {
            const std::uint8_t index = draw(x - frame.xOffset + 0.5, y - frame.yOffset + 0.5);
            if (index != none) frame.picture.at(x, y) = index;
        }
}

}  // namespace

// A boulder is what remains when a ball is cut flat in a few places: each cut is one face with one light.
GafFrame drawBoulder(Ramp stone, double width, std::uint32_t seed) {
    Chance chance(seed);
    struct Cut {
        double x, y, up, depth;
    };
    std::array<Cut, 11> cuts;
    for (Cut& cut : cuts) {
        cut = {chance.between(-1, 1), chance.between(-1, 1), chance.between(0.1, 0.9),
               chance.between(0.68, 0.86)};
        const double length = std::sqrt(cut.x * cut.x + cut.y * cut.y + cut.up * cut.up);
        cut.x /= length, cut.y /= length, cut.up /= length;
    }
    const double radius = width / 2;
    const int side = floored(radius) + 2;
    GafFrame frame = blank(side, floored(radius * 1.3) + 2, side, floored(radius * 0.5) + 2);
    each(frame, [&](double x, double y) -> std::uint8_t {
        const double u = x / radius, v = (y + radius * 0.35) / (radius * 0.82);
        double up = 1 - u * u - v * v;
        if (up < 0) return none;
        up = std::sqrt(up);
        const Cut* face = nullptr;
        for (const Cut& cut : cuts) {
            const double surface = (cut.depth - cut.x * u - cut.y * v) / cut.up;
            if (surface < up) up = surface, face = &cut;
        }
        if (up < 0) return none;
        const double light =
            face ? -0.5 * face->x - 0.5 * face->y + 0.6 * face->up : -0.5 * u - 0.5 * v + 0.4;
        const double wear = noise(x / 3, y / 3, seed) * 0.35;
        return stone[floored((light * 0.72 + 0.36) * (stone.steps - 1) + wear)];
    });
    return frame;
}

std::vector<GafFrame> crumble(const GafFrame& boulder) {
    constexpr int frames = 8;
    std::vector<GafFrame> ruin(frames, boulder);
    for (int step = 0; step < frames; ++step) {
        const double time = (step + 1.0) / (frames + 1);
        Canvas& picture = ruin[static_cast<std::size_t>(step)].picture;
        for (int y = 0; y < picture.height; ++y)
            for (int x = 0; x < picture.width; ++x) {
                const int from = y - floored((picture.height - y) * time * 1.5);
                const bool stays = from >= 0 && noise(x / 2.5, y / 2.5, 13) > 1.3 * time - 0.8;
                picture.at(x, y) = stays ? boulder.picture.at(x, from) : none;
            }
    }
    return ruin;
}

GafFrame drawBoulderShadow(double width) {
    const int reach = floored(width) + 3;
    GafFrame frame = blank(reach, reach, reach, reach);
    each(frame, [&](double x, double y) -> std::uint8_t {
        const double u = (x - width * 0.2) / (width * 0.58), v = (y - width * 0.08) / (width * 0.34);
        return u * u + v * v < 1 ? colors::black : none;
    });
    return frame;
}

// A bundle of upright shards, each with a lit side and a dark one.
GafFrame drawSpires(Ramp stone, double width, double height, std::uint32_t seed) {
    Chance chance(seed);
    struct Shard {
        double foot, ground, half, tall, lean;
    };
    std::vector<Shard> shards;
    for (int i = 0; i < 5; ++i) {
        const double aside = (i * 2 % 5 - 2) / 2.0;  // the last one, in front, stands near the middle
        shards.push_back({aside * width * 0.34, i * 1.3 - 4, width * chance.between(0.12, 0.19),
                          height * (1 - 0.42 * std::abs(aside)) * chance.between(0.75, 1), aside * 0.22});
    }
    GafFrame frame = blank(floored(width) + 4, floored(height) + 8, floored(width) + 4, 6);
    each(frame, [&](double x, double y) -> std::uint8_t {
        for (auto shard = shards.rbegin(); shard != shards.rend(); ++shard) {
            const double up = (shard->ground - y) / shard->tall;
            if (up < 0 || up > 1) continue;
            const double off = x - shard->foot - shard->lean * up * shard->tall;
            const double half = shard->half * std::min(1.0, (1 - up) * 2.6);
            if (std::abs(off) > half) continue;
            const double side = off < -half * 0.2 ? 0.8 : 0.34;
            return stone[floored((side + 0.2 * up - 0.1) * (stone.steps - 1) + 0.6)];
        }
        return none;
    });
    return frame;
}

// A low crown of knobs with gaps between them, where the water shows.
GafFrame drawCoral(Ramp tones, double width, std::uint32_t seed) {
    const double radius = width * 0.6;
    const int reach = floored(radius) + 3;
    GafFrame frame = blank(reach, reach, reach, reach);
    each(frame, [&](double x, double y) -> std::uint8_t {
        const double rim = (x * x + y * y * 1.5) / (radius * radius) + 0.5 * noise(x / 5, y / 5, seed);
        const double knob = noise(x / 2.6 + 0.4, y / 2.6 + 0.4, seed + 1);
        if (rim > 1 || knob < -0.12) return none;
        const double light =
            knob - 0.4 * (x + y) / radius - noise((x + 1) / 2.6 + 0.4, (y + 1) / 2.6 + 0.4, seed + 1);
        return tones[floored(3.2 + 2.2 * light)];
    });
    return frame;
}

GafFrame drawRelic() {
    GafFrame frame = blank(17, 20, 17, 12);
    each(frame, [&](double x, double y) -> std::uint8_t {
        const double lid = x * x / 169 + (y + 8) * (y + 8) / 42, wall = x * x / 169;
        const double flakes = noise(x / 3, y / 3, 61);
        if (lid < 0.35) return colors::black;
        const double spoke = std::abs(std::abs(x) - std::abs(y + 8) * 1.9);
        if (lid < 1)
            return lid > 0.72 || spoke < 1.2 ? colors::rust[floored(5.5 - x / 7 + flakes)] : colors::steel[2];
        const double bottom = 6 + 5.5 * std::sqrt(std::max(0.0, 1 - wall));
        if (wall > 1 || y < -8 || y > bottom) return none;
        if (flakes > 0.55) return colors::steel[3];
        const bool hoop = std::abs(y - bottom + 7) < 1.2;
        return colors::rust[floored(3.6 - x / 6 + flakes - (hoop ? 1.5 : 0))];
    });
    return frame;
}

GafFrame drawOre(Ramp soil, Ramp metal, std::uint32_t seed) {
    Chance chance(seed);
    struct Lump {
        double x, y, radius;
    };
    std::vector<Lump> lumps;
    for (int i = 0; i < 60 && lumps.size() < 13; ++i) {
        const Lump lump{chance.between(-16, 16), chance.between(-15, 14), chance.between(2.2, 5)};
        const bool free = std::all_of(lumps.begin(), lumps.end(), [&](const Lump& other) {
            const double dx = other.x - lump.x, dy = other.y - lump.y, gap = other.radius + lump.radius;
            return dx * dx + dy * dy > gap * gap;
        });
        if (free && lump.x * lump.x + lump.y * lump.y < 230) lumps.push_back(lump);
    }
    GafFrame frame = blank(25, 24, 25, 24);
    each(frame, [&](double x, double y) -> std::uint8_t {
        for (const Lump& lump : lumps) {
            const double u = (x - lump.x) / lump.radius, v = (y - lump.y) / (lump.radius * 0.85);
            const double edge = u * u + v * v + 0.3 * noise(x / 2.2, y / 2.2, seed + 1);
            if (edge < 1) return metal[floored(4.6 - 2.6 * u - 2.6 * v + noise(x / 2, y / 2, seed) * 0.8)];
            if (edge < 2 && u + v > 0) return soil[0];
        }
        const double rim = std::sqrt(x * x + y * y) / 21 + 0.22 * noise(x / 6, y / 6, seed + 2);
        const double crumbs = noise(x / 2, y / 2, seed + 3);
        if (rim > 1 || (rim > 0.8 && crumbs > 0.1)) return none;
        return soil[floored(2.4 + 0.8 * noise(x / 5, y / 5, seed + 4) + 0.5 * crumbs)];
    });
    return frame;
}

std::vector<GafFrame> drawVent(Ramp soil) {
    constexpr int frames = 16;
    std::vector<GafFrame> steaming;
    for (int step = 0; step < frames; ++step) {
        GafFrame frame = blank(18, 46, 18, 17);
        each(frame, [&](double x, double y) -> std::uint8_t {
            // Puffs that are born in the crack, swell, drift off and dissolve; three on their way at any
            // time.
            for (int puff = 0; puff < 4; ++puff) {
                const double age = (step / static_cast<double>(frames) + puff) / 4;
                const double radius = 3 + 7 * age, dx = x - 7 * age * age - (puff % 2 ? 1.5 : -1.5),
                             dy = y + 3 + 36 * age;
                const double body = (dx * dx + dy * dy) / (radius * radius) +
                                    0.9 * noise(x / 4 + puff * 9, (y + 36 * age) / 4, 51) + 1.1 * age * age;
                if (body < 0.8)
                    return colors::grey[floored(20 - 4 * age - (dx + dy) / radius * -1.5 - body * 2)];
            }
            const double bend = 2.5 * noise(y / 6, 0.5, 52), width = 3.6 * (1 - y * y / 120);
            const double crack = std::abs(x - bend) - width + 0.8 * noise(x / 2, y / 2, 53);
            if (crack < 0) return crack > -1.2 && x > bend ? colors::lava[3] : colors::lava[0];
            if (crack < 1.6) return x > bend ? soil[6] : soil[0];
            const double rim = (x * x + y * y * 1.15) / 225 + 0.45 * noise(x / 5, y / 5, 54);
            return rim > 1 ? none : soil[floored(3.2 - x / 8 - y / 8 + 0.9 * noise(x / 3, y / 3, 55))];
        });
        frame.duration = 4;
        steaming.push_back(frame);
    }
    return steaming;
}

}  // namespace vh::demo
