// Draws how units move. Whoever changes movement looks at the pictures: what jitters, pushes into walls or
// never settles passes many a test.
//
//     bench_sim_scenes FOLDER [SCENE...]

#include "data/art/png.h"
#include "sim/orders/entry.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "tests/support/demo_match.h"

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <map>
#include <string_view>

namespace {

using namespace vh;
using namespace vh::sim;

struct Colour {
    std::uint8_t red, green, blue;
};

// A match that remembers where its units have been. A scene adds units and orders, calls run once
// or several times, and then main has it report and draw; ticks, time and pushes add up over all
// runs.
class Scene : public test::DemoMatch {
  public:
    explicit Scene(const std::string& map) : DemoMatch(map) {}

    // Until everybody stands without an order, or the time is over.
    void run(int ticks) {
        // Tracks go by the unit's place in the roster, so units have to be added before the run
        // that is to record them.
        tracks.resize(world.roster.units.size());
        const auto begin = std::chrono::steady_clock::now();
        // Set to get the loop going; after each tick it is worked out afresh.
        busy = true;
        for (int done = 0; done < ticks && busy; ++done, ++played) {
            world.tick();
            busy = false;
            for (std::size_t i = 0; i < tracks.size(); ++i) {
                const Unit& unit = world.roster.units[i];
                const Point at{unit.x.floorInt(), unit.z.floorInt()};
                // A point is kept when the whole-number position changes, so a unit at rest adds
                // none.
                if (tracks[i].empty() || tracks[i].back() != at) tracks[i].push_back(at);
                // A unit without orders that still rolls keeps the scene busy.
                busy |= !unit.orders.empty() || unit.speed > Fixed();
                // Adds one for each unit that is blocked in this tick: 3 blocked units over 10
                // ticks make 30.
                pushes += unit.motion.blockedSteps > 0;
            }
        }
        // Includes the recording of the tracks, not the simulation alone.
        time += std::chrono::steady_clock::now() - begin;
    }

    void report() const {
        std::printf("  %s after %d ticks, %.2f ms each; pushed against something for %lld unit ticks\n",
                    busy ? "still busy" : "at rest", played, time.count() / played, pushes);
    }

    // Ground as the tanks know it: dark where they cannot go, brown where something stands. White units are
    // at rest, red ones have orders.
    void draw(const std::filesystem::path& file) const {
        constexpr std::int32_t scale = 2;  // map units a pixel
        // Eight pixels a cell. The picture is square and takes its side from the width of the map.
        const std::int32_t side = world.terrain.mapWidth * 16 / scale;
        // Filled with 255, which leaves the fourth byte of each pixel opaque, since put writes the
        // first three.
        Bytes picture(static_cast<std::size_t>(side * side) * 4, std::uint8_t{255});
        const auto put = [&](std::int32_t x, std::int32_t z, Colour colour) {
            // Tracks and bodies may reach over the edge; those pixels are dropped.
            if (x < 0 || z < 0 || x >= side || z >= side) return;
            std::uint8_t* const pixel = &picture[static_cast<std::size_t>(z * side + x) * 4];
            pixel[0] = colour.red;
            pixel[1] = colour.green;
            pixel[2] = colour.blue;
        };
        for (std::int32_t z = 0; z < side; ++z)
            for (std::int32_t x = 0; x < side; ++x) put(x, z, ground({x * scale / 16, z * scale / 16}));
        for (std::size_t i = 0; i < tracks.size(); ++i) {
            const auto tint = [&](std::size_t factor) {
                // Between 100 and 255, bright enough to stand out from the ground. Unit 5 gets 185
                // % 156 + 100 = 129 for red. The factors differ by channel, so neighbours in the
                // roster get different hues.
                return static_cast<std::uint8_t>(100 + i * factor % 156);
            };
            for (const auto& [x, z] : tracks[i]) put(x / scale, z / scale, {tint(37), tint(71), tint(13)});
        }
        // Drawn last, so that bodies lie on top of the tracks.
        for (const Unit& unit : world.roster.units) {
            const std::int32_t x = unit.x.floorInt() / scale, z = unit.z.floorInt() / scale;
            // Slightly smaller than the footprint: two cells are 16 pixels wide and 14 are drawn,
            // so tanks that stand side by side remain apart in the picture.
            const std::int32_t halfX = unit.type->footprintX * 8 / scale - 1,
                               halfZ = unit.type->footprintZ * 8 / scale - 1;
            for (std::int32_t dz = -halfZ; dz < halfZ; ++dz)
                for (std::int32_t dx = -halfX; dx < halfX; ++dx)
                    put(x + dx, z + dz, unit.orders.empty() ? Colour{255, 255, 255} : Colour{255, 0, 0});
        }
        png::write(file, side, side, picture);
    }

    int countIf(std::span<const std::int32_t> ids, const std::function<bool(const Unit&)>& holds) const {
        return static_cast<int>(
            std::ranges::count_if(ids, [&](std::int32_t id) { return holds(*world.unit(id)); }));
    }

  private:
    using Point = std::pair<std::int32_t, std::int32_t>;

    Colour ground(Cell cell) const {
        // The grid of one tank type decides, whatever units the scene uses; in the scenes with
        // planes it says nothing of where they can go.
        const NavGrid& grid = navFor(world.terrain, types.find("tartnk"));
        const std::size_t index = grid.indexOf(cell);
        const std::uint8_t height = world.terrain.heights[index];
        const bool wet = height < world.terrain.seaLevel;
        const auto light = static_cast<std::uint8_t>(60 + height / 2);
        // Impassable ground is told first, so a blocked cell shows brown only where a tank could
        // otherwise go.
        if (!grid.passable(index)) return wet ? Colour{40, 40, 110} : Colour{40, 40, 40};
        if (grid.blocked(index)) return {90, 60, 20};
        return wet ? Colour{40, light, 140} : Colour{light, light, static_cast<std::uint8_t>(light / 2)};
    }

    std::vector<std::vector<Point>> tracks;
    bool busy = false;
    int played = 0;  // ticks
    long long pushes = 0;
    std::chrono::duration<double, std::milli> time{};
};

// Low ones, which cost less than the way round.
void overHills(Scene& scene) {
    scene.send(scene.addRows("tartnk", 12, 4, 3150, 2450, 64), 3900, 1850);
    scene.run(4000);
}

// The only way through a wall.
void throughTheGate(Scene& scene) {
    scene.send(scene.addRows("tartnk", 30, 6, 560, 500, 64), 1400, 1400);
    scene.run(4000);
}

struct Crossing {
    float x = 0, z = 0;      // where the group is sent, on the far bank
    int patience = 0;        // ticks before the first are sent again
    int pause = 300;         // ticks between two clicks
    std::size_t atOnce = 0;  // of those who wait, the foremost
};

// Who is shut in by others gives up, as units do who see no way. The player sends everybody once more, a few
// at a time, so that the crowd has room to move.
void throughTheFord(Scene& scene, const std::vector<std::int32_t>& ids, const Crossing& crossing) {
    constexpr int ticks = 9000;
    const auto isAcross = [&](const Unit& unit) { return scene.onTheBankOf(1, unit); };
    // One spot for each id, in the same order; a unit that is sent again goes to the spot it was
    // first given.
    const std::vector<GroupSpot> spots = scene.send(ids, crossing.x, crossing.z);
    scene.run(crossing.patience);

    std::vector<bool> sentAgain(ids.size());
    // Counts the time allotted, not the ticks played: a run ends early once everybody rests.
    for (int tick = crossing.patience; tick < ticks; tick += crossing.pause) {
        std::vector<std::size_t> waiting;
        for (std::size_t i = 0; i < ids.size(); ++i) {
            const Unit& unit = *scene.world.unit(ids[i]);
            // Whoever still has orders is on the way and is not disturbed.
            if (!sentAgain[i] && unit.orders.empty() && !isAcross(unit)) waiting.push_back(i);
        }
        // Sorts the indices by x + z, largest first, since the far bank lies towards greater x and
        // z. A tank at (900, 700) goes before one at (800, 750), as 1600 is more than 1550.
        std::ranges::stable_sort(waiting, std::greater(), [&](std::size_t i) {
            const Unit& unit = *scene.world.unit(ids[i]);
            return unit.x.floorInt() + unit.z.floorInt();
        });
        // The minimum matters: resize alone would lengthen a short list with zeros, and unit 0
        // would be sent by mistake.
        waiting.resize(std::min(waiting.size(), crossing.atOnce));
        for (const std::size_t i : waiting) {
            orders::order(scene.world, ids[i], spots[i].x.toFloat(), spots[i].z.toFloat(), false);
            sentAgain[i] = true;
        }
        // The last run is cut short so that the total stays within the limit.
        scene.run(std::min(crossing.pause, ticks - tick));
    }
    std::printf("  %d of %zu are across, %td were sent twice\n", scene.countIf(ids, isAcross), ids.size(),
                std::ranges::count(sentAgain, true));
}

void company(Scene& scene) {
    // All fifty may be sent again at the first chance.
    throughTheFord(scene, scene.addRows("tartnk", 50, 10, 600, 300, 64),
                   {.x = 1500, .z = 1300, .patience = 4500, .atOnce = 50});
}

// In rows along the brook, as far as it is from corner to corner.
void army(Scene& scene) {
    constexpr float back = 800, front = 1660, gapX = 36, gapZ = 44;
    std::vector<std::int32_t> ids;
    for (float z = 130; ids.size() < 500; z += gapZ) {
        // The edges move left as z grows, so the rows form a slanting band. At z 130 it runs from
        // 670 to 1500, which gives room for 23 tanks.
        const float left = std::max(80.0f, back - z), right = std::min(1500.0f, front - z);
        const auto room = static_cast<std::size_t>((right - left) / gapX);
        const auto row =
            scene.addRows("tartnk", static_cast<int>(std::min(room, 500 - ids.size())), 100, left, z, gapX);
        ids.insert(ids.end(), row.begin(), row.end());
    }
    // From tick 4200 to 9000 there are 16 rounds of 20, so at most 320 tanks are sent a second
    // time.
    throughTheFord(scene, ids, {.x = 1520, .z = 1520, .patience = 4200, .atOnce = 20});
}

void crowd(Scene& scene) {
    // The group is sent as one, so its members get spots of their own; compare onePoint.
    scene.send(scene.addRows("tartnk", 100, 10, 250, 500, 48), 800, 500);
    scene.run(12000);
}

// As scripts may do it: everybody wants the same cell.
void onePoint(Scene& scene) {
    for (const std::int32_t id : scene.addRows("tartnk", 100, 10, 250, 500, 48))
        orders::order(scene.world, id, 800, 500, false);
    scene.run(15000);
}

// On the cliff in the north-west, and in the deep between the fords.
void outOfReach(Scene& scene) {
    scene.send(scene.addRows("tartnk", 4, 2, 500, 600, 48), 100, 60);
    scene.send(scene.addRows("tartnk", 4, 2, 500, 800, 48), 1016, 1016);
    scene.run(4000);
}

void headOn(Scene& scene) {
    const auto east = scene.addRows("tartnk", 20, 4, 260, 560, 48),
               west = scene.addRows("tartnk", 20, 4, 860, 560, 48);
    // The left group goes to the right and the right one to the left, along the same line. Both
    // are under orders before the first tick, so they meet on the way.
    scene.send(east, 900, 660);
    scene.send(west, 300, 660);
    scene.run(4000);
}

void patrol(Scene& scene) {
    for (const std::int32_t id : scene.addRows("tartnk", 10, 5, 300, 600, 48))
        orders::patrol(scene.world, id, 1000, 500);
    scene.run(5000);
}

// Forty planes for one place; the last wait for a gap.
void planes(Scene& scene) {
    for (const std::int32_t id : scene.addRows("tarftr", 40, 6, 600, 300, 48))
        orders::order(scene.world, id, 1500, 1300, false);
    scene.run(2000);
}

void airPatrol(Scene& scene) {
    for (const std::int32_t id : scene.addRows("tarftr", 6, 3, 300, 600, 48))
        orders::patrol(scene.world, id, 1500, 500);
    scene.run(1500);
}

}  // namespace

int main(int argc, char** argv) {
    struct Play {
        void (*scene)(Scene&);
        const char* map = "alderbrook";
    };
    // Sorted by name, so scenes play in alphabetical order, whatever order they are listed or
    // asked for in.
    const std::map<std::string_view, Play> scenes = {{"hills", {overHills, "broadlevels"}},
                                                     {"gate", {throughTheGate, "tollgate"}},
                                                     {"company", {company}},
                                                     {"army", {army}},
                                                     {"crowd", {crowd}},
                                                     {"one-point", {onePoint}},
                                                     {"reach", {outOfReach}},
                                                     {"head-on", {headOn}},
                                                     {"patrol", {patrol}},
                                                     {"planes", {planes}},
                                                     {"air-patrol", {airPatrol}}};
    // A first argument that starts with a dash is taken as a call for help, not as a folder.
    if (argc < 2 || argv[1][0] == '-') {
        std::fprintf(stderr, "usage: %s FOLDER [SCENE...]\n", argv[0]);
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    std::filesystem::create_directories(folder);
    // Names after the folder choose the scenes; without any, all are played.
    const std::vector<std::string_view> wanted(argv + 2, argv + argc);
    for (const auto& [name, play] : scenes) {
        if (!wanted.empty() && std::ranges::find(wanted, name) == wanted.end()) continue;
        std::printf("%s\n", std::string(name).c_str());
        // A new match for each scene, so nothing is carried over from the one before.
        Scene scene(play.map);
        play.scene(scene);
        scene.report();
        scene.draw(folder / (std::string(name) + ".png"));
    }
}
