/*
 * Records a small pose of each living unit per tick and turns the recording into pictures. While
 * the world runs, record appends to the tracks and keeps a copy of the closed cells whenever they
 * change. Afterwards drawTracks and drawFrames choose a scale, lay one or more canvases over a
 * picture and let draw paint ground, trails and bodies in that order. Drawing needs at least one
 * recorded tick, since draw takes its ground from the recording.
 */
#include "tests/support/navigator/film.h"

#include "data/art/png.h"
#include "sim/types/unit_type.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <numbers>

namespace vh::test {

using namespace sim;
using nav::at;
using nav::Box;

namespace {

using Colour = std::array<std::uint8_t, 3>;

// By the state of the member, and last for a unit that is none.
constexpr std::array<Colour, nav::memberStates + 1> looks{{{90, 200, 255},
                                                           {70, 220, 90},
                                                           {255, 60, 50},
                                                           {255, 230, 40},
                                                           {200, 200, 200},
                                                           {210, 90, 255},
                                                           {255, 150, 30},
                                                           {245, 245, 245}}};
constexpr Colour ground{38, 42, 40}, sectorBorder{54, 58, 56}, closed{70, 90, 140}, nose{10, 10, 10};
// A cell is 16 map units and a pose counts eighths of a unit. Shifting a pose right by 7 therefore
// gives its cell.
constexpr double stepsInCell = 128;  // Of a pose.

struct Picture {
    int width = 0, height = 0;
    // Sized from the two members above, which must stay declared before it. Pixels that nothing
    // paints stay black, such as the margins between frames.
    Bytes rgb = Bytes(at(width * height) * 3);
};

}  // namespace

// A part of a picture that shows a box of cells. Coordinates are cells.
class Film::Canvas {
  public:
    Canvas(Picture& p, const Box& shown, int pixelsInCell, Cell firstPixel)
        : cells(shown), picture(p), scale(pixelsInCell), corner(firstPixel) {}

    void dot(double x, double z, Colour colour) { put(column(x), row(z), colour); }

    // The far edges are left out, so neighbouring cells meet without painting over each other.
    void fill(double x0, double z0, double x1, double z1, Colour colour) {
        for (int z = row(z0); z < row(z1); ++z)
            for (int x = column(x0); x < column(x1); ++x) put(x, z, colour);
    }

    double pixel() const { return 1.0 / scale; }

    const Box cells;

  private:
    // The small addend keeps an edge that should fall on a whole pixel from being floored to the
    // one before by rounding error.
    int column(double x) const { return static_cast<int>(std::floor((x - cells.minX) * scale + 1e-6)); }
    int row(double z) const { return static_cast<int>(std::floor((z - cells.minZ) * scale + 1e-6)); }

    void put(int x, int z, Colour colour) {
        // Clips to this canvas rather than to the picture, so a body at the edge of one frame
        // cannot spill into the next.
        if (x < 0 || z < 0 || x >= cells.width() * scale || z >= cells.height() * scale) return;
        std::ranges::copy(colour, &picture.rgb[at((corner.z + z) * picture.width + corner.x + x) * 3]);
    }

    Picture& picture;
    int scale;
    Cell corner;
};

void Film::record(const World& world) {
    const Terrain& terrain = world.terrain;
    width = terrain.mapWidth;
    height = terrain.mapHeight;
    lastTick = static_cast<std::int32_t>(world.clock.tick);
    // The test for an empty map stores the first ground even if its revision equals the initial
    // groundRevision of 0.
    if (grounds.empty() || groundRevision != terrain.blockingRevision)
        grounds[lastTick].assign(terrain.blockOverlay.begin(), terrain.blockOverlay.end());
    groundRevision = terrain.blockingRevision;

    tracks.resize(at(world.roster.nextUnitId));
    for (const Unit& unit : world.roster.units) {
        if (!unit.alive()) continue;
        Track& track = tracks[at(unit.id)];
        // A track starts when its unit is first seen alive, and pose i belongs to tick firstTick +
        // i. The index holds only if no tick is skipped, which is why record must run after each
        // one.
        if (track.poses.empty()) track = {lastTick, unit.type->footprintX, unit.type->footprintZ, {}};
        const nav::Member* const member =
            world.navigator ? world.navigator->core.members.find(unit.id) : nullptr;
        // Sixteen bits hold positions below 512 cells. The heading keeps its upper 8 bits, so a
        // whole turn has 256 steps.
        track.poses.push_back({.x = static_cast<std::uint16_t>(unit.x.raw() >> 13),
                               .z = static_cast<std::uint16_t>(unit.z.raw() >> 13),
                               .heading = static_cast<std::uint8_t>(unit.heading >> 8),
                               .look = static_cast<std::uint8_t>(
                                   member ? static_cast<std::size_t>(member->state) : looks.size() - 1)});
    }
}

// Poses are centres of bodies, so the margin of six cells also makes room for their halves.
Box Film::stage() const {
    Box box;
    for (const Track& track : tracks)
        for (const Pose& pose : track.poses) box.include(Cell{pose.x >> 7, pose.z >> 7});
    return box.grown(6).clipped(width, height);
}

void Film::draw(Canvas& canvas, std::int32_t tick, std::int32_t trailTicks) const {
    // Finds the last ground recorded at or before the tick. With grounds from ticks 1 and 600,
    // tick 599 shows the first and tick 600 the second. A tick before the first record falls back
    // to the first.
    const auto later = grounds.upper_bound(tick);
    const std::vector<std::uint8_t>& isClosed = (later == grounds.begin() ? later : std::prev(later))->second;
    // The clip keeps the index into isClosed inside the map when the box reaches beyond it.
    const Box cells = canvas.cells.clipped(width, height);
    for (std::int32_t z = cells.minZ; z <= cells.maxZ; ++z)
        for (std::int32_t x = cells.minX; x <= cells.maxX; ++x) {
            const bool onBorder = x % 32 == 0 || z % 32 == 0;
            canvas.fill(x, z, x + 1, z + 1,
                        isClosed[at(z * width + x)] ? closed
                        : onBorder                  ? sectorBorder
                                                    : ground);
        }

    for (std::size_t id = 0; id < tracks.size(); ++id) {
        const Track& track = tracks[id];
        // Gives each channel a value from 90 to 229, bright enough for the dark ground. Unit 5
        // gets {135, 165, 155}.
        const auto tint = [&](std::size_t factor) {
            return static_cast<std::uint8_t>(90 + id * factor % 140);
        };
        // The trail stops short of the tick itself, where the body goes. For a unit that appears
        // later the end is negative, and no dot is drawn.
        const auto end = std::min<std::int64_t>(tick - track.firstTick, std::ssize(track.poses));
        for (std::int64_t i = std::max(0, tick - trailTicks - track.firstTick); i < end; ++i)
            canvas.dot(track.poses[at(i)].x / stepsInCell, track.poses[at(i)].z / stepsInCell,
                       {tint(37), tint(71), tint(13)});
    }

    // A second pass, so that no trail runs across a body.
    for (const Track& track : tracks) {
        // A unit that died earlier has too few poses and gets no body, though its trail may still
        // show.
        if (at(tick - track.firstTick) >= track.poses.size()) continue;
        const Pose& pose = track.poses[at(tick - track.firstTick)];
        const double x = pose.x / stepsInCell, z = pose.z / stepsInCell;
        const double halfX = track.sizeX / 2.0, halfZ = track.sizeZ / 2.0, gap = canvas.pixel();
        // Leaving out one pixel at the far edges keeps bodies that touch apart to the eye.
        canvas.fill(x - halfX, z - halfZ, x + halfX - gap, z + halfZ - gap, looks[pose.look]);
        // 128 steps are half a turn. Heading 0 points along z and 64 along x.
        const double angle = pose.heading * std::numbers::pi / 128;
        // Steps of half a pixel leave no holes in the stroke.
        for (double out = 0; out < std::min(halfX, halfZ); out += gap / 2)
            canvas.dot(x + out * std::sin(angle), z + out * std::cos(angle), nose);
    }
}

void Film::drawTracks(const std::filesystem::path& file, const Box& cells) const {
    // A box of 100 by 60 cells gets 15 pixels a cell, so 1500 by 900. The minimum of 2 lets very
    // large boxes exceed 1500.
    const int scale = std::max(2, 1500 / std::max(cells.width(), cells.height()));
    Picture picture{cells.width() * scale, cells.height() * scale};
    Canvas canvas(picture, cells, scale, {0, 0});
    draw(canvas, lastTick, lastTick);
    png::writeRgb(file, picture.width, picture.height, picture.rgb);
}

void Film::drawFrames(const std::filesystem::path& file, const Box& cells, std::int32_t firstTick,
                      std::int32_t ticksApart) const {
    constexpr int frames = 12, margin = 4, longestTrail = 90;
    // Wide boxes go in 3 columns and 4 rows, others in 4 and 3, so twelve frames fill the sheet.
    // For 100 by 60 cells the scale is 1900 / 300, or 6.
    const int columns = cells.width() > cells.height() ? 3 : 4, rows = frames / columns;
    const int scale = std::max(2, 1900 / std::max(cells.width() * columns, cells.height() * rows));
    const int stepX = cells.width() * scale + margin, stepZ = cells.height() * scale + margin;
    Picture picture{columns * stepX, rows * stepZ};
    for (int frame = 0; frame < frames; ++frame) {
        Canvas canvas(picture, cells, scale, {frame % columns * stepX, frame / columns * stepZ});
        // Frames past the end repeat the last tick. A trail reaches back to the previous frame at
        // most, and never more than 90 ticks.
        draw(canvas, std::min(firstTick + frame * ticksApart, lastTick), std::min(ticksApart, longestTrail));
    }
    png::writeRgb(file, picture.width, picture.height, picture.rgb);
}

}  // namespace vh::test
