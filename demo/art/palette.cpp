/*
 * Builds the 256 colours at compile time and finds the closest index for a given colour. make
 * fills the table in ramps, each painted from a few stops, and sets single entries between them.
 * The result is a constant, so the assertions below it stop the build when a changed stop breaks a
 * rule that the art relies on. palette and nearest then only read that constant.
 */
#include "demo/art/palette.h"

#include <initializer_list>

namespace vh::demo {

namespace {

using Palette = std::array<Rgb, 256>;

// Lightness as the eye weighs it, in thousandths.
constexpr int lightness(Rgb c) { return 299 * c.r + 587 * c.g + 114 * c.b; }

// Whole numbers throughout, with fractions cut off: 42 of 100 from 0 to 255 gives 107. whole must
// not be 0, so two neighbouring stops in paint may not be equally light where a step falls between
// them.
constexpr Rgb blend(Rgb from, Rgb to, int part, int whole) {
    auto mix = [&](int a, int b) { return static_cast<std::uint8_t>(a + (b - a) * part / whole); };
    return {mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b)};
}

// Walks from the darkest stop to the lightest in even steps of lightness, wherever the stops lie between.
constexpr void paint(Palette& colors, Ramp ramp, std::initializer_list<Rgb> stops) {
    // Needs at least two stops, ordered from dark to light, and a ramp of at least two steps, as
    // the division below is by steps - 1.
    const int dark = lightness(*stops.begin());
    const int light = lightness(*(stops.end() - 1));
    for (int step = 0; step < ramp.steps; ++step) {
        // For earth the stops weigh 46740, 92276 and 149420. Step 4 of 0 to 7 wants 105414, which
        // lies between the second and third, 13138 of 57144 along, and becomes {120, 103, 77}.
        const int wanted = dark + (light - dark) * step / (ramp.steps - 1);
        const Rgb* to = stops.begin() + 1;
        while (to + 1 != stops.end() && lightness(*to) < wanted) ++to;
        const Rgb* from = to - 1;
        colors[ramp[step]] = blend(*from, *to, wanted - lightness(*from), lightness(*to) - lightness(*from));
    }
}

// Indexed by seat. The white and black entries only keep the others in their places, since make
// skips those two seats.
constexpr Rgb teams[10] = {{0, 64, 255},  {255, 0, 0},   {255, 255, 255}, {0, 192, 0},     {0, 0, 128},
                           {128, 0, 255}, {255, 255, 0}, {32, 32, 32},    {128, 192, 255}, {192, 160, 128}};

constexpr Palette make() {
    Palette colors{};
    // The sixteen that interface code knows by number.
    constexpr Rgb fixed[16] = {{0, 0, 0},     {0, 0, 170},    {0, 170, 0},    {0, 170, 170},
                               {170, 0, 0},   {170, 0, 170},  {170, 85, 0},   {170, 170, 170},
                               {85, 85, 85},  {85, 85, 255},  {85, 255, 85},  {85, 255, 255},
                               {255, 85, 85}, {255, 85, 255}, {255, 255, 85}, {255, 255, 255}};
    // These come first and no ramp reaches below 16, so they keep their numbers and colours.
    for (int i = 0; i < 16; ++i) colors[i] = fixed[i];

    // Shadows lean to blue, lights to yellow: the sun is warm and the sky is not. Ground keeps to a narrow
    // range of lightness, so that whatever stands on it is easy to see.
    paint(colors, colors::grey, {{14, 15, 20}, {126, 128, 130}, {246, 245, 240}});
    paint(colors, colors::earth, {{50, 46, 42}, {106, 90, 68}, {168, 148, 108}});
    paint(colors, colors::sand, {{94, 84, 72}, {158, 140, 102}, {214, 196, 148}});
    paint(colors, colors::grass, {{44, 60, 50}, {88, 104, 58}, {138, 146, 82}});
    paint(colors, colors::wood, {{20, 36, 36}, {50, 80, 46}, {118, 138, 66}});
    paint(colors, colors::redRock, {{56, 38, 40}, {122, 82, 64}, {190, 146, 108}});
    paint(colors, colors::basalt, {{26, 27, 34}, {66, 66, 70}, {122, 118, 112}});
    paint(colors, colors::water, {{20, 48, 72}, {42, 92, 110}, {116, 168, 156}});
    colors[colors::mapVoid] = {0, 0, 0};
    paint(colors, colors::foam, {{104, 94, 74}, {170, 168, 146}, {232, 240, 230}});
    paint(colors, colors::lava, {{60, 18, 20}, {196, 58, 20}, {255, 170, 50}, {255, 236, 150}});
    paint(colors, colors::ice, {{74, 96, 124}, {156, 184, 200}, {240, 248, 248}});
    paint(colors, colors::crystal, {{26, 54, 50}, {76, 150, 96}, {200, 236, 140}});
    paint(colors, colors::brass, {{58, 42, 36}, {158, 116, 52}, {246, 214, 124}});
    paint(colors, colors::rust, {{48, 28, 30}, {138, 68, 42}, {222, 148, 92}});
    paint(colors, colors::steel, {{24, 27, 36}, {104, 112, 120}, {222, 224, 218}});
    for (int seat = 0; seat < 10; ++seat) {
        // Their ramps are slices of the greys, so painting them would overwrite greys that are
        // already set.
        if (seat == colors::whiteSeat || seat == colors::blackSeat) continue;
        const Rgb team = teams[seat];
        paint(colors, colors::player(seat),
              {blend({0, 0, 0}, team, 42, 100), team, blend(team, {255, 255, 255}, 26, 100)});
    }
    // A building site shimmers through all sixteen, there and back: from the spray's colours into deep green.
    colors[colors::nanoframe[0]] = {52, 160, 128};
    // Entries 1 to 7 of this ramp are the same indexes as nano, 161 to 167, and are set below.
    // Here only 8 to 15 are filled, starting from the spray's own darkest colour.
    for (int i = 8; i < 16; ++i) colors[colors::nanoframe[i]] = blend({70, 190, 150}, {22, 96, 84}, i - 8, 7);
    // Up and down again, because the spray runs through it in a circle.
    constexpr int swell[7] = {0, 1, 2, 3, 3, 2, 1};
    // Third and fourth entry share the peak only in part: the swell reaches 3 at entries 3 and 4,
    // counted from 0, and the closing 1 leads back to the opening 0.
    for (int i = 0; i < 7; ++i) colors[colors::nano[i]] = blend({70, 190, 150}, {214, 255, 232}, swell[i], 3);
    colors[colors::glow] = {255, 252, 236};
    colors[colors::missing] = {128, 128, 128};
    paint(colors, colors::fire,
          {{38, 36, 40}, {92, 76, 72}, {176, 62, 24}, {240, 132, 30}, {255, 214, 90}, {255, 252, 222}});
    paint(colors, colors::cream, {{112, 98, 88}, {196, 178, 146}, {248, 238, 210}});
    paint(colors, colors::panel,
          {{16, 13, 14}, {76, 58, 44}, {150, 118, 74}, {250, 220, 90}, {255, 250, 226}});
    return colors;
}

// Asks only that each step be lighter than the one before, not by how much. Two equal steps fail
// as well.
constexpr bool risesEvenly(const Palette& colors, Ramp ramp) {
    for (int step = 1; step < ramp.steps; ++step)
        if (lightness(colors[ramp[step]]) <= lightness(colors[ramp[step - 1]])) return false;
    return true;
}

constexpr bool same(Rgb a, Rgb b) { return a.r == b.r && a.g == b.g && a.b == b.b; }

// Other colours may occur twice, as black does at 0 and at mapVoid; only the key has to stand
// alone.
constexpr bool keyIsUnique(const Palette& colors) {
    for (int i = 0; i < 256; ++i)
        if (i != colors::key && same(colors[i], colors[colors::key])) return false;
    return true;
}

// nanoframe and nano are left out because they do not rise from end to end. A new ramp used for
// shading has to be added to this list by hand.
constexpr bool rampsRise(const Palette& colors) {
    using namespace colors;
    for (Ramp ramp : {grey, earth, sand, grass, wood, redRock, basalt, water, foam, lava, ice, crystal, brass,
                      rust, steel, fire, cream, panel})
        if (!risesEvenly(colors, ramp)) return false;
    for (int seat = 0; seat < 10; ++seat)
        if (!risesEvenly(colors, player(seat))) return false;
    return true;
}

constexpr Palette shared = make();

static_assert(keyIsUnique(shared), "model textures lose every pixel of the key's colour");
static_assert(shared[0].r != 10, "a palette file that begins with 10 looks like a picture");
static_assert(rampsRise(shared), "shading steps along the ramps and needs them to rise");

}  // namespace

const std::array<Rgb, 256>& palette() { return shared; }

// Goes through the whole table on each call. On a tie the lowest index wins, because only a
// smaller distance replaces the best: black gives 0.
std::uint8_t nearest(Rgb color) {
    int best = 0;
    int bestDistance = INT32_MAX;
    for (int i = 0; i < 256; ++i) {
        // The key's own colour therefore comes back as some other index, and black cannot turn
        // into mapVoid, which looks the same.
        if (i == colors::key || i == colors::spriteKey || i == colors::mapVoid) continue;
        const int r = shared[i].r - color.r, g = shared[i].g - color.g, b = shared[i].b - color.b;
        // Green counts most and blue least, roughly as the eye sees differences. The largest sum,
        // 11 * 255 * 255, fits an int easily.
        const int distance = 3 * r * r + 6 * g * g + 2 * b * b;
        if (distance < bestDistance) best = i, bestDistance = distance;
    }
    return static_cast<std::uint8_t>(best);
}

}  // namespace vh::demo
