/*
 * Paints the landscapes behind the front end and the machines that stand in them. `paintVista`
 * works from back to front on a single picture: sky, three chains of mountains, lake, then two
 * shores, where each layer covers or reads what came before. A mood supplies the colours and the
 * seed, and the seed fixes the shapes, so the same mood gives the same view again. Figures are
 * added afterwards at given places, tinted by the same mood and lit from the same sun. `paintArmy`
 * places a whole group of them, and `paintVignette` darkens the rim of whatever painting it is
 * given.
 */
#include "demo/screens/vista.h"

#include "demo/art/model_picture.h"
#include "demo/models/templates.h"

namespace vh::demo {

// The five colours of the sky run from the top of the picture down to the horizon.
const Mood greenDusk{{{{14, 22, 52}, {38, 52, 96}, {112, 88, 122}, {226, 128, 92}, {255, 196, 116}}},
                     {255, 206, 130},
                     {30, 36, 62},
                     {30, 42, 34},
                     {12, 26, 42},
                     0.8,
                     true,
                     11};
// Shares the seed of `greenDusk`, so clouds, mountains, shores and firs have the same shapes and
// only the colours differ. Change one seed and the two no longer show the same place.
const Mood greenNight{{{{8, 12, 30}, {14, 26, 56}, {26, 52, 88}, {52, 92, 120}, {112, 150, 160}}},
                      {176, 206, 220},
                      {14, 22, 42},
                      {16, 28, 32},
                      {6, 14, 28},
                      0.8,
                      true,
                      11};
const Mood redNoon{{{{58, 34, 48}, {112, 58, 56}, {176, 98, 68}, {222, 150, 96}, {244, 204, 146}}},
                   {255, 228, 180},
                   {74, 36, 36},
                   {70, 38, 30},
                   {44, 30, 34},
                   0.7,
                   false,
                   29};
// With a mirror below 0.5, `paintLake` breaks up the lake's own colour into bright and dark
// patches instead of keeping it even.
const Mood lavaNight{{{{12, 8, 14}, {30, 14, 22}, {66, 22, 26}, {140, 44, 26}, {226, 104, 36}}},
                     {255, 130, 50},
                     {22, 14, 20},
                     {24, 20, 24},
                     {250, 96, 20},
                     0.35,
                     false,
                     47};

namespace {

// Sky and mountains fill the rows above this one, and the lake begins on it.
constexpr int horizon = 296;
// The sun's column also serves as the middle of the picture, from which mountains and shores are
// measured.
constexpr double sunX = 320, sunY = 232;

double billows(double x, double y, std::uint32_t seed, int octaves) {
    double sum = 0, weight = 0.5;
    // Each octave has about twice the detail and half the weight of the one before, and its own
    // seed. The weights add up to less than 1: five octaves give 0.97.
    for (int i = 0; i < octaves; ++i, x *= 2.07, y *= 2.07, weight *= 0.5)
        sum += weight * noise(x, y, seed + i);
    return sum;
}

// Like billows, but with sharp crests. About 0 to 1.
double crags(double x, double y, std::uint32_t seed, int octaves) {
    double sum = 0, weight = 0.55;
    // Folding the noise at zero with `abs` is what makes the crests sharp: the value peaks where
    // the noise changes sign.
    for (int i = 0; i < octaves; ++i, x *= 2.13, y *= 2.13, weight *= 0.48)
        sum += weight * (1 - 1.6 * std::abs(noise(x, y, seed + i)));
    return sum;
}

// 1 at the sun, a half at this distance from it.
double glowAt(double x, double y, double reach) {
    // Dividing by 1.5 stretches the glow sideways, so the half is reached at `reach` above or
    // below the sun but at 1.5 times that beside it.
    const double dx = (x - sunX) / 1.5, dy = y - sunY;
    return 1 / (1 + (dx * dx + dy * dy) / (reach * reach));
}

void paintSky(Painting& painting, const Mood& mood) {
    for (int y = 0; y < horizon; ++y)
        for (int x = 0; x < screenWidth; ++x) {
            // Near the sun the gradient runs ahead, by a factor of up to 1.1 against 0.8 far away,
            // so the warm colours of the horizon climb higher around it.
            Tint tint = along(mood.sky, y / 285.0 * (0.8 + 0.3 * glowAt(x, y, 150))) +
                        mood.sun * (0.45 * glowAt(x, y, 42));
            // About one pixel in 600 is a star. The top eight bits of the same number set its
            // brightness, at most 0.85, and stars fade out between rows 10 and 130.
            if (const std::uint32_t star = hash(x, y, mood.seed); star % 600 == 0)
                tint = mixed(tint, Tint{230, 236, 255}, (star >> 24) / 300.0 * (1 - eased(y, 10, 130)));
            // The disc is solid to 19 pixels and soft to 22. Its tint goes above 255, which a
            // painting allows until it is written.
            tint = mixed(tint, Tint{370, 330, 262},
                         1 - eased(std::sqrt((x - sunX) * (x - sunX) + (y - sunY) * (y - sunY)), 19, 22));
            // The clouds are one flat sheet, which perspective squeezes towards the horizon.
            const double distance = 300.0 / (horizon + 40 - y), u = (x - sunX) * distance / 330,
                         v = distance * 3.4;
            // The second sample lies slightly nearer the horizon. Where the cloud is thinner
            // there, the difference is positive and marks a lower edge, which the low sun lights.
            const double cloud = billows(u, v, mood.seed, 5),
                         underside = cloud - billows(u, v + 0.09, mood.seed, 5);
            const Tint shade = mixed(along(mood.sky, y / 520.0), mood.rock, 0.3);
            const Tint lit = mixed(mood.sky[3], mood.sun, glowAt(x, y, 90));
            const Tint body = mixed(shade, lit, clamped((0.3 + 5 * underside) * (0.25 + y / 230.0), 0, 1));
            // Clouds thin out between rows 190 and 250, so the band just above the mountains stays
            // clear.
            painting.at(x, y) = mixed(tint, body, 0.85 * eased(cloud, 0, 0.3) * (1 - eased(y, 190, 250)));
        }
}

// One chain of mountains; `nearness` goes from 0 to 1. All chains dip in the middle and leave room for the
// sun.
void paintRange(Painting& painting, const Mood& mood, double nearness, double height, std::uint32_t seed) {
    for (int x = 0; x < screenWidth; ++x) {
        // 0 near the sun's column and 1 far out. The dip widens with nearness: it ends 230 pixels
        // from the sun for the farthest chain and about 324 for a nearness of 0.85.
        const double flank = eased(std::abs(x - sunX), 10 + 60 * nearness, 230 + 110 * nearness);
        // In the middle a chain keeps 0.36 of its height at nearness 0, but less than a hundredth
        // at 0.85, so the near chains part and show the far one.
        const double rise = height * mixed(0.36 * (1 - nearness) * (1 - nearness), 1, flank) *
                            (0.35 + 0.85 * crags(x / 150.0, 0.37, seed, 6));
        const double crest = horizon - rise, toSun = x < sunX ? 1 : -1;
        for (int y = floored(crest); y < horizon; ++y) {
            const double u = (x + toSun * (crest - y) * 0.35) / 46, v = y / 70.0;
            // Compares the rock with a point slightly closer to the sun. A positive value means
            // that the ground falls away towards the sun, so that face is lit.
            const double slope = crags(u, v, seed + 9, 4) - crags(u + toSun * 0.04, v, seed + 9, 4);
            const double high = 1 - eased(y - crest, 0, 0.75 * height);
            const Tint rock = mood.rock * (1.05 - 0.45 * nearness) +
                              mood.sky[3] * (0.3 * (1.15 - nearness) * high * eased(slope, -0.01, 0.06));
            const Tint air = mixed(mood.sky[2], mood.sky[4], glowAt(x, y, 75));
            // Three layers of air: one for distance, one that thickens towards the foot of the
            // chain, and one around the sun. They can add up to more than 1, hence the clamp
            // below.
            const double haze = 0.55 * (1 - nearness) +
                                0.32 * (1.2 - nearness) * eased(y, horizon - 0.5 * height, horizon) +
                                0.3 * glowAt(x, y, 55);
            // The crest is a fraction of a row, and the cover smooths it: with a crest at 200.3,
            // row 200 gets 0.7 and row 201 is solid.
            painting.blend(x, y, mixed(rock, air, clamped(haze, 0, 1)), y + 1 - crest);
        }
    }
}

// Reads its reflections from the rows above the horizon in the same painting, so sky and mountains
// have to be finished first. What is painted later is not mirrored here.
void paintLake(Painting& painting, const Mood& mood) {
    for (int y = horizon; y < screenHeight; ++y)
        for (int x = 0; x < screenWidth; ++x) {
            // Perspective for the waves: about 4.3 at the horizon and shrinking towards the
            // viewer, so ripples are fine far away and broad up close.
            const double out = y - horizon, distance = 60 / (out + 14);
            const double ripple = billows((x - sunX) * distance / 30, distance * 46, mood.seed + 40, 3);
            const int fromX = std::clamp(floored(x + ripple * (2 + out * 0.16)), 0, screenWidth - 1);
            // Forty rows below the horizon shows the row 50 above its edge, 295 - 50 = 245, before
            // the ripple shifts it. The upper limit of `horizon - 1` keeps the lake from reading
            // rows that it is itself painting.
            const int fromY =
                std::clamp(floored(horizon - 1 - out * 1.25 + ripple * out * 0.7), 0, horizon - 1);
            const Tint own = mood.lake * (mood.mirror < 0.5 ? 0.25 + eased(ripple, -0.15, 0.3) * 0.8 : 1);
            // The sun's path on the water, 16 pixels to each side at the horizon and 46 a hundred
            // rows down. The fourth power below keeps its middle even and lets the sides drop
            // quickly.
            const double aside = (x - sunX) / (16 + out * 0.3);
            const double glitter =
                eased(ripple, 0.05, 0.3) / (1 + aside * aside * aside * aside) * (1 - eased(out, 30, 150));
            painting.at(x, y) =
                mixed(own, painting.at(fromX, fromY), mood.mirror * (1 - 0.6 * eased(out, 20, 170))) +
                mood.sun * (0.5 * glitter);
        }
}

void paintFir(Painting& painting, double x, double foot, double height, Tint tint) {
    for (int y = floored(foot - height); y <= foot; ++y) {
        const double down = (y - foot + height) / height, tiers = down * 6;
        // The width grows downwards and jumps back at each of six tiers, where the factor falls
        // from nearly 1 to 0.6. That gives the saw-toothed outline.
        const double half = height * 0.2 * down * (0.6 + 0.4 * (tiers - floored(tiers)));
        for (int column = floored(x - half); column <= x + half; ++column)
            painting.blend(column, y, tint, half + 0.5 - std::abs(column + 0.5 - x));
    }
}

// A tongue of land from each side, with its tip `gap` from the middle.
struct Shore {
    double top, tip, foot;  // rows: its crest at the picture's edge, its tip, and its waterline at the edge
    double gap, haze;
    // Also goes into the seed for their places, so another number of firs moves them all.
    int firs;

    // 0 at the tip, 1 at the picture's edge and negative towards the middle. With a gap of 62,
    // column 258 gives 0 and column 0 gives 1.
    double outwards(double x) const { return (std::abs(x - sunX) - gap) / (sunX - gap); }
    // Rows count downwards, so `top` is the smaller number. The bumps scale with the rise: a shore
    // that rises 16 rows gets far lower ones than a shore that rises 74.
    double crestAt(double x, std::uint32_t seed) const {
        return mixed(tip, top, eased(outwards(x), -0.12, 0.5)) +
               (tip - top) * 0.16 * billows(x / 38, top, seed, 5);
    }
};

void paintShore(Painting& painting, const Mood& mood, const Shore& shore) {
    const Tint dark = mixed(mood.ground * 0.55, mood.sky[2], shore.haze);
    for (int x = 0; x < screenWidth; ++x) {
        // The curves for crest and waterline begin at about this point. Here the water stands
        // above the crest, so the land starts from nothing and shows no cut edge.
        if (shore.outwards(x) < -0.15) continue;
        const double crest = shore.crestAt(x, mood.seed);
        const double water = mixed(shore.tip - 2, shore.foot, eased(shore.outwards(x), -0.15, 0.45)) +
                             2 * noise(x / 17.0, 0.4, 5);
        // Runs past the waterline to the mirror image of the crest: with a crest at 320 and water
        // at 340 it stops at 360. The rows below the water get only a fading dark reflection.
        for (int y = floored(crest); y < std::min<double>(screenHeight, 2 * water - crest); ++y) {
            const double lumps = billows(x / 26.0, y / 7.0, mood.seed + 60, 4) -
                                 billows(x / 26.0, (y - 1.5) / 7.0, mood.seed + 60, 4);
            const double light = 0.3 * (1 - eased(y - crest, 0, 3)) +
                                 0.16 * eased(lumps, -0.02, 0.2) * (1 - eased(y - crest, 0, 70));
            const Tint land = mixed(dark, mood.ground, 0.7 * (1 - eased(y - crest, 0, 50))) +
                              mood.sun * (light * (0.35 + glowAt(x, y, 150)));
            if (y < water) painting.blend(x, y, land, y + 1 - crest);
            else painting.blend(x, y, dark, 0.6 * (1 - eased(y, water, 2 * water - crest)));
        }
    }
    Chance chance(mood.seed + shore.firs);
    for (int i = 0; mood.wooded && i < shore.firs; ++i) {
        // The product of two random numbers is mostly small, so firs crowd towards the picture's
        // edge and none stands nearer the tip than 0.4 of the way out. Odd and even ones take
        // opposite sides.
        const double out = 1 - chance.unit() * chance.unit() * 0.6,
                     x = sunX + (i % 2 ? 1 : -1) * mixed(shore.gap, sunX, out);
        // Trees shrink towards the tip along with `out`. The foot is set three rows below the
        // crest so that they do not float on uneven ground.
        paintFir(painting, x, shore.crestAt(x, mood.seed) + 3,
                 (shore.top - horizon + 14) * chance.between(0.35, 0.9) * out, dark);
    }
}

// The sun is behind the scene, so it lights the edges that are turned to it.
double rimAt(const Picture& picture, int x, int y) {
    // Outside the left, right and upper border counts as empty. There is no check below, because
    // only this row and the one above are asked for.
    const auto cover = [&](int column, int row) {
        return column < 0 || column >= picture.width || row < 0 ? 0 : picture.at(column, row).a;
    };
    // 0 when the neighbours to the left and above are solid, 1 when they are empty. If only the
    // nearest one on the left is empty, the result is 0.5. Left is the sunny side here, since
    // `paintFigure` mirrors the picture where needed.
    return 1 - (2 * cover(x - 1, y) + cover(x - 2, y) + cover(x, y - 1)) / (4 * 255.0);
}

// The game looks down on a commander, so its model has no waist. From the side it needs one.
void paintWaist(Painting& painting, const Figure& figure, int toSun) {
    // A figure 200 high gets a waist 22 wide, from 100 to 56 rows above its feet and shifted two
    // pixels towards the sun.
    const double half = 0.055 * figure.height, middle = figure.x + toSun * 0.01 * figure.height;
    for (int y = floored(figure.y - 0.5 * figure.height); y < figure.y - 0.28 * figure.height; ++y)
        for (int x = floored(middle - half); x <= middle + half; ++x) {
            const double lit = eased(toSun * (x - middle) / half, -0.6, 1), rib = y % 5 == 0 ? 0.55 : 1;
            painting.blend(x, y, mixed(Tint{30, 26, 28}, Tint{122, 96, 72}, lit) * rib,
                           half + 0.5 - std::abs(x - middle));
        }
}

}  // namespace

// The order matters: the lake mirrors what is already above the horizon, and each shore brings its
// own reflection. The seeds of the chains lie a hundred apart, so their octaves, which count up
// from the seed, do not share noise.
Painting paintVista(const Mood& mood) {
    Painting painting(screenWidth, screenHeight);
    paintSky(painting, mood);
    paintRange(painting, mood, 0, 128, mood.seed + 100);
    paintRange(painting, mood, 0.45, 98, mood.seed + 200);
    paintRange(painting, mood, 0.85, 56, mood.seed + 300);
    paintLake(painting, mood);
    paintShore(painting, mood, {318, 334, 344, 62, 0.16, 70});
    paintShore(painting, mood, {388, 462, 560, 70, 0, 0});
    return painting;
}

void paintFigure(Painting& painting, const Mood& mood, const Figure& figure) {
    const auto [unit, side] = unitNamed(figure.unit);
    const Piece model = makeUnit(unit, side).model;
    // Models are lit from the left. One on the left shore is drawn mirrored, so that its light comes from the
    // sun too.
    const int toSun = figure.x < sunX ? 1 : -1;
    Look look{.heading = -toSun * figure.heading,
              .seat = static_cast<int>(side),
              .layered = false,
              .elevation = 17};
    // The model is drawn twice, first only to measure it. If that picture is 52 high, a figure of
    // 100 gets a scale of 100 / 50 = 2.
    look.scale = figure.height / (drawModel(model, look).height - 2);
    const Picture picture = drawModel(model, look);
    // A soft shadow on the ground. Figures whose feet are not below the horizon, such as aircraft
    // in the sky, get none.
    for (int y = -8; figure.y > horizon && y <= 12; ++y)
        for (int x = -picture.width; x <= picture.width; ++x) {
            const double u = x / (0.55 * picture.width), v = (y - 1) / (1 + 0.055 * figure.height);
            painting.blend(figure.x + x, figure.y + y, {4, 5, 8},
                           0.7 * (1 - figure.haze) * (1 - eased(u * u + v * v, 0.3, 1)));
        }
    // Goes before the model, which then covers it except where it leaves a gap.
    if (unit.code == "cmd") paintWaist(painting, figure, toSun);
    const Tint light = mixed(Tint{150, 150, 176}, mood.sun, 0.5) * (1 / 255.0);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const Pixel& paint = picture.at(x, y);
            // Brightest at the head, with a factor of 1.45, and falling towards 0.85 at the feet.
            const Tint lit = Tint{paint.r * light.r, paint.g * light.g, paint.b * light.b} *
                             (1.45 - 0.6 * y / picture.height);
            // The lit rim is weaker on small figures, half as strong at a height of 45 as at 90,
            // because there it would take up much of the body.
            const Tint tint =
                mixed(lit, mood.sun, 0.75 * rimAt(picture, x, y) * std::min(1.0, figure.height / 90));
            // On the left shore the columns run backwards, which mirrors the model about its
            // origin. In both cases the origin lands on the figure's own x and y.
            painting.blend(figure.x + toSun * (picture.originX - x), figure.y - picture.originY + y,
                           mixed(tint, mixed(mood.rock, mood.sky[2], 0.35), figure.haze), paint.a / 255.0);
        }
}

void paintArmy(Painting& painting, const Mood& mood, std::size_t side) {
    // As they stand on the left shore, from far to near.
    constexpr Figure army[] = {
        {"ftr", 182, 178, 7, 70, 0.6},   {"ftr", 148, 164, 9, 70, 0.55}, {"bmr", 206, 156, 12, 70, 0.5},
        {"wnd", 150, 322, 34, 30, 0.6},  {"lit", 182, 324, 28, 70, 0.6}, {"wlk", 208, 328, 19, 75, 0.55},
        {"wlk", 226, 331, 18, 75, 0.55}, {"shp", 236, 358, 22, 70, 0.4}, {"wlk", 30, 398, 66, 62, 0.2},
        {"cmd", 108, 420, 200, 42, 0},   {"tnk", 176, 432, 48, 60, 0.05}};
    // Works on a copy, because the entry is changed for each side. For SCREE both the place and
    // the heading are mirrored; `paintFigure` turns the heading back, so both sides are drawn from
    // the same angle.
    for (Figure figure : army) {
        const std::string name = std::string(sides[side].prefix).append(figure.unit);
        // The machines of SCREE are as wide as those of TARN are tall.
        if (side == scree)
            figure = {{},         screenWidth - figure.x, figure.y, figure.height * 0.76, -figure.heading,
                      figure.haze};
        // Set last, as the branch above leaves the unit blank. `name` has to live until the figure
        // is painted.
        figure.unit = name;
        paintFigure(painting, mood, figure);
    }
}

void paintVignette(Painting& painting) {
    for (int y = 0; y < painting.height; ++y)
        for (int x = 0; x < painting.width; ++x) {
            // Both run from -1 to 1, so the sum is 0 in the middle, 1 halfway along an edge and 2
            // in a corner. Up to 0.6 nothing is darkened, and the corners come close to the full
            // 0.6 cover.
            const double u = 2.0 * x / painting.width - 1, v = 2.0 * y / painting.height - 1;
            painting.blend(x, y, {4, 5, 10}, 0.6 * eased(u * u + v * v, 0.6, 2.1));
        }
}

}  // namespace vh::demo
