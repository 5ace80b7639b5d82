/*
 * Paints the model textures in code and keeps them grouped by the file they belong to. Small
 * painters return one canvas each, and those for riveted, ribbed or burnt faces start from a plate
 * and draw over it in steps of a ramp. A ramp holds steps beyond its ends at its ends, so the
 * painters add and subtract without checking. The canvases become sequences of one frame, of an
 * animation or of ten seats. modelTextures gathers them once, and findModelTexture searches that
 * one collection by name.
 */
#include "demo/art/model_textures.h"

#include "demo/art/palette.h"

#include <algorithm>
#include <functional>

namespace vh::demo {
namespace {

constexpr int size = 16;

// All frames here pass through this, so they share the raw coding; only the lamp asks for a
// duration other than 2 ticks.
GafFrame frameOf(Canvas picture, std::uint32_t ticks = 2) {
    GafFrame frame;
    frame.picture = std::move(picture);
    frame.coding = GafCoding::Raw;
    frame.duration = ticks;
    return frame;
}

GafSequence still(std::string name, Canvas picture) {
    return {std::move(name), {frameOf(std::move(picture))}};
}

// One step of a ramp with a light upper and left edge and a dark lower and right one.
Canvas plate(Ramp ramp, int step, int width = size, int height = size) {
    Canvas picture(width, height, ramp[step]);
    for (int x = 0; x < width; ++x)
        picture.at(x, 0) = ramp[step + 1], picture.at(x, height - 1) = ramp[step - 2];
    // The columns come after the rows and start below the top one, so the upper right and lower
    // left corners both end up light.
    for (int y = 1; y < height; ++y)
        picture.at(0, y) = ramp[step + 1], picture.at(width - 1, y) = ramp[step - 2];
    return picture;
}

Canvas riveted(Ramp ramp, int step) {
    Canvas picture = plate(ramp, step);
    for (const int x : {3, size - 4})
        for (const int y : {3, size - 4}) {
            // Rivets sit at 3 and 12 both ways, each a light pixel with a dark one under it, as if
            // lit from above.
            picture.at(x, y) = ramp[step + 2];
            picture.at(x, y + 1) = ramp[step - 2];
        }
    return picture;
}

// Lines across the picture: planks, ribs, slats.
Canvas ribbed(Ramp ramp, int step, int every, int depth = 2) {
    Canvas picture = plate(ramp, step);
    // With every = 4 the dark lines fall on rows 3, 7 and 11, each with a light one below.
    // Stopping before the last row keeps y + 1 inside the picture.
    for (int y = every - 1; y < size - 1; y += every)
        for (int x = 0; x < size; ++x) {
            picture.at(x, y) = ramp[step - depth];
            picture.at(x, y + 1) = ramp[step + 1];
        }
    return picture;
}

// Slabs laid in rows, the joints of each row beside those of the next. For faces as large as a yard.
Canvas paved(Ramp ramp, int step) {
    constexpr int slab = 16, wide = 64, deep = 64;
    Canvas picture = plate(ramp, step, wide, deep);
    for (int y = 1; y < deep - 1; ++y)
        for (int x = 1; x < wide - 1; ++x) {
            // Odd rows of slabs are shifted by half a slab: at y = 20 the term adds 8, so a joint
            // falls on x = 8, while at y = 4 it falls on x = 16.
            const int across = (x + y / slab % 2 * slab / 2) % slab, down = y % slab;
            if (across == 0 || down == 0) picture.at(x, y) = ramp[step - 1];
            // Tested second, so where a light line meets a dark joint the light one wins.
            if (across == 1 || down == 1) picture.at(x, y) = ramp[step + 1];
        }
    return picture;
}

// A band of one material across another.
Canvas banded(Ramp ramp, int step, Ramp band, int bandStep) {
    Canvas picture = plate(ramp, step);
    // The band fills rows 5 to 10 from side to side, its first row lighter and its last darker, so
    // that it seems raised.
    for (int y = 5; y < 11; ++y)
        for (int x = 0; x < size; ++x)
            picture.at(x, y) = band[y == 5 ? bandStep + 1 : y == 10 ? bandStep - 2 : bandStep];
    return picture;
}

// Light runs across it in two slanting bands.
Canvas polished(Ramp ramp, int step) {
    Canvas picture = plate(ramp, step);
    for (int y = 1; y < size - 1; ++y)
        for (int x = 1; x < size - 1; ++x) {
            // The sum x + y stays the same along a slant. Sums of 16 to 18 get the brightest step,
            // 19 to 21 the middle one, and 22 to 28 stay plain.
            const int band = (x + y) % size;
            picture.at(x, y) = ramp[band < 3 ? step + 4 : band < 6 ? step + 2 : step];
        }
    return picture;
}

// Burnt in spots, the worst in one corner.
Canvas charred(Ramp ramp, int step) {
    Canvas picture = plate(ramp, step);
    for (int y = 1; y < size - 1; ++y)
        for (int x = 1; x < size - 1; ++x) {
            // The first term grows from 0 at the upper left to 6 at the lower right, and the
            // second scatters 0 to 4 over it. At (14, 14) that makes 6 + 3 = 9, three steps
            // darker; at (1, 1) it makes 0 + 4, which leaves the plate as it is.
            const int burn = (x * x + y * y) / 64 + (x * 7 + y * 11 + x * y) % 5;
            if (burn > 4) picture.at(x, y) = ramp[step - (burn > 6 ? 3 : 1)];
        }
    return picture;
}

// Bars in a frame, with nothing between them.
Canvas grating(Ramp ramp, int step) {
    Canvas picture = plate(ramp, step);
    // Bars are two pixels wide and holes three, at 2 to 4, 7 to 9 and 12 to 14. The holes take the
    // key index, whose pixels a model texture loses.
    for (int y = 1; y < size - 1; ++y)
        for (int x = 1; x < size - 1; ++x)
            if (x % 5 > 1 && y % 5 > 1) picture.at(x, y) = colors::key;
    return picture;
}

// The 5 stands on both sides of the 2, so the light fades and returns without a jump when the
// sequence starts over. One round takes 48 ticks.
GafSequence lamp() {
    GafSequence blink{"lampblink", {}};
    for (const int light : {7, 5, 2, 5}) blink.frames.push_back(frameOf(plate(colors::lava, light), 12));
    return blink;
}

GafSequence fan() {
    GafSequence turning{"fanblades", {}};
    // Each frame moves the pattern on by 3 and it repeats after 9, so the first frame follows the
    // last smoothly.
    for (int frame = 0; frame < 3; ++frame) {
        Canvas picture(size, size, colors::steel[1]);
        for (int y = 1; y < size - 1; ++y)
            for (int x = 1; x < size - 1; ++x) {
                // Doubled distances from the middle, which lies between two pixels: they run from
                // -15 to 15, are odd and never 0. The limit of 200 below is thus a radius of about
                // 7 pixels.
                const int u = 2 * x - size + 1, v = 2 * y - size + 1;
                // Four blades: sectors told apart without an angle, moved on by a third of one each frame.
                const int along =
                    u * v > 0 ? std::min(std::abs(u), std::abs(v)) : std::max(std::abs(u), std::abs(v)) / 2;
                if (u * u + v * v < 200 && (along + 3 * frame) % 9 < 4) picture.at(x, y) = colors::steel[7];
            }
        turning.frames.push_back(frameOf(std::move(picture)));
    }
    return turning;
}

// The frames must stand in seat order, since findModelTexture uses the seat as an index.
GafSequence forEachSeat(std::string name, const std::function<Canvas(Ramp)>& draw) {
    GafSequence sequence{std::move(name), {}};
    for (int seat = 0; seat < 10; ++seat) sequence.frames.push_back(frameOf(draw(colors::player(seat))));
    return sequence;
}

// White and tan are the colours of sails and of brass, too. On those nobody would see whose a unit is, but
// for a dark hem.
GafSequence hemmed(GafSequence seats) {
    // The loops go by size, so this fits the 16 x 16 plates of roof and band but not the larger
    // logo.
    constexpr int hem = 2;
    for (const int seat : {colors::whiteSeat, colors::tanSeat}) {
        Canvas& picture = seats.frames[static_cast<std::size_t>(seat)].picture;
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                if (std::min({x, y, size - 1 - x, size - 1 - y}) < hem) picture.at(x, y) = colors::basalt[0];
    }
    return seats;
}

// The mark of a seat: a drop between two banks.
Canvas logo(Ramp team) {
    Canvas picture = plate(team, 2, 32, 32);
    for (int y = 5; y < 27; ++y)
        for (int x = 5; x < 27; ++x) {
            // Here u is twice the distance from the middle column and v counts rows from 18. Above
            // that row the sides open from a point, u = 1 at v = -11; from it downwards they close
            // in a half circle of about 6.5 pixels.
            const int u = std::abs(2 * x - 31), v = y - 18;
            const bool drop = v < 0 ? u < 13 + v : u * u + 4 * v * v < 170;
            if (drop) picture.at(x, y) = team[u + v < 2 ? 3 : 0];
        }
    return picture;
}

std::vector<TextureFile> draw() {
    using namespace colors;
    const auto roof = [](Ramp team) { return plate(team, 2); };
    const auto band = [](Ramp team) { return plate(team, 1); };
    std::vector<TextureFile> files;
    files.push_back({"textures/Tarn.gaf",
                     {still("tarndeck", ribbed(cream, 5, 4, 1)), still("tarnhull", plate(brass, 4)),
                      still("tarnside", plate(brass, 2)), still("tarnsail", ribbed(cream, 6, 8, 1)),
                      still("tarnrim", plate(brass, 5)), still("tarnwood", ribbed(earth, 4, 4)),
                      still("tarnburnt", charred(earth, 6)), still("tarngrate", ribbed(basalt, 3, 3))}});
    files.push_back({"textures/Scree.gaf",
                     {still("screeslab", riveted(steel, 7)), still("screefloor", paved(steel, 7)),
                      still("screeslope", plate(steel, 5)), still("screewall", plate(steel, 3)),
                      still("screepane", polished(steel, 2)), still("screerust", plate(rust, 5)),
                      still("screeburnt", charred(basalt, 7)), still("screeband", plate(rust, 3)),
                      still("screerock", riveted(grey, 14)), still("screegrate", ribbed(basalt, 3, 3))}});
    files.push_back({"textures/Common.gaf",
                     {still("track", ribbed(steel, 3, 3, 2)), still("glass", polished(ice, 2)),
                      still("door", ribbed(steel, 6, 5)), lamp(), fan(), still("grating", grating(cream, 5)),
                      still("soot", ribbed(basalt, 3, 4, 1)), still("embers", banded(basalt, 3, rust, 3))}});
    files.push_back(
        {"textures/Logos.gaf",
         {forEachSeat("32xlogos", logo), forEachSeat("teamroof", roof), forEachSeat("teamband", band),
          hemmed(forEachSeat("teamsail", roof)), hemmed(forEachSeat("teamsash", band))}});
    return files;
}

}  // namespace

// Painted on the first call and kept until the program ends, so the pointers that findModelTexture
// hands out stay valid.
const std::vector<TextureFile>& modelTextures() {
    static const std::vector<TextureFile> files = draw();
    return files;
}

const Canvas* findModelTexture(std::string_view name, int seat) {
    for (const TextureFile& file : modelTextures()) {
        const auto found = std::ranges::find(file.textures, name, &GafSequence::name);
        if (found == file.textures.end()) continue;
        // Ten frames mean one for each seat, and seat must then be 0 to 9. With another count the
        // seat is ignored and the first frame returned, as for the lamp and the fan. An animation
        // of ten frames would be mistaken for seats.
        const bool bySeat = found->frames.size() == 10;
        return &found->frames[bySeat ? static_cast<std::size_t>(seat) : 0].picture;
    }
    return nullptr;
}

}  // namespace vh::demo
