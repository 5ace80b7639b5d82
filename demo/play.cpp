/*
 * Runs a match between two armies for 3600 ticks and reports its speed, its survivors and a
 * picture. For each tick the orders are packed into the bytes of a network bundle, read back and
 * applied, and then the world advances. Every tenth tick the places of the living units are added
 * to their stories, which outlast the units and give the picture its trails and wrecks. The
 * simulation reads its data from the installation, while the picture is drawn from the demo's own
 * map and models.
 */
#include "base/files.h"
#include "data/archives/installation.h"
#include "demo/content/maps.h"
#include "demo/models/remains.h"
#include "demo/models/templates.h"
#include "demo/sheets/field.h"
#include "net/wire/bundle.h"
#include "net/wire/click.h"
#include "sim/commands/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <map>
#include <stdexcept>

// Two minutes of a match without server, window or players. Two armies fight for the fords of a brook; a
// picture shows who is left, the wrecks, and the ways that all of them took.
namespace vh::demo {
namespace {

constexpr const char* mapFile = "alderbrook";
constexpr int ticksPerSecond = 30, ticks = 120 * ticksPerSecond;
// Armies of 81, nine of each kind.
constexpr int unitCap = 86;

// The place to which the units of one type are sent. The type's name alone selects them, whoever
// owns them.
struct Post {
    std::string_view unit;
    Spot at;  // map units
};
constexpr Post posts[] = {
    // TARN comes from the north-west, with its tanks for the northern ford.
    {"tartnk", {1440, 720}},
    {"tarwlk", {1400, 640}},
    {"tarart", {1180, 440}},
    {"tarjam", {1300, 600}},
    {"taraac", {1100, 560}},
    {"tarhov", {640, 1330}},
    {"tarsct", {700, 1400}},
    // SCREE comes from the south-east, with its tanks for the southern one.
    {"scrtnk", {608, 1328}},
    {"scrwlk", {648, 1408}},
    {"scrart", {868, 1608}},
    {"scrjam", {748, 1448}},
    {"scraac", {948, 1488}},
    {"scrhov", {1408, 718}},
    {"scrsct", {1348, 648}},
};

// What the players click in this tick, as the bytes that a server would send to every peer.
class Players {
  public:
    // Orders go out at ticks 0, 300, 600 and so on. In between the bundle has no commands but is
    // still written, because apply expects one that bears the number of the current tick.
    Bytes bundleFor(const sim::World& world) {
        constexpr std::uint32_t patience = 10 * ticksPerSecond;
        std::vector<net::Command> commands;
        const std::uint32_t tick = world.clock.tick;
        if (tick % patience == 0)
            for (const Post& post : posts) send(world, post, commands);
        net::Writer writer;
        net::putBundle(writer, tick, commands, {});
        // A member of a local is not moved by a plain return, so the move spares a copy of the
        // bytes.
        return std::move(writer.payload);
    }

  private:
    // Whoever found no way out of the crowd stands idle, and is told again.
    void send(const sim::World& world, const Post& post, std::vector<net::Command>& commands) {
        // Whoever stands closer than 160 map units counts as arrived. Squares are compared, so no
        // root is needed.
        constexpr double near = 160;
        std::vector<net::Command> click;
        for (const sim::Unit& unit : world.roster.units) {
            const double dx = unit.x.toDouble() - post.at.x, dz = unit.z.toDouble() - post.at.z;
            // Units that still have orders are left to finish them. An idle tank 140 west and 80
            // north of its post has 19600 + 6400 = 26000 against 25600, so it is sent again.
            if (unit.type->name != post.unit || !unit.orders.empty() || dx * dx + dz * dz < near * near)
                continue;
            net::Command& move = click.emplace_back();
            move.type = net::Cmd::AttackMove;
            move.player = static_cast<std::uint8_t>(unit.owner);
            move.unit = unit.id;
            move.x = static_cast<float>(post.at.x);
            move.z = static_cast<float>(post.at.z);
        }
        if (click.empty()) return;
        // The first command picks the counter for the whole click, so a click must hold units of
        // one player only. The return above makes sure that there is a first command.
        const std::vector<net::Command> packed = net::packClick(click, {}, orderCounters[click[0].player]);
        commands.insert(commands.end(), packed.begin(), packed.end());
    }

    // Indexed by the owner of the units and kept from tick to tick. A third side would start at 0
    // unless the list of ones grew with it.
    std::array<std::uint32_t, sides.size()> orderCounters{1, 1};
};

// Carries out the commands first, then the events. It throws if the bytes cannot be read or bear
// another tick than the world's clock, so a bundle must be applied before the clock moves on.
void apply(sim::World& world, const sim::TypeRegistry& types, ByteView bytes) {
    net::Reader reader(bytes);
    net::Bundle bundle;
    std::uint32_t tick = 0;
    if (!net::getBundle(reader, tick, bundle, true) || tick != world.clock.tick)
        throw std::logic_error("the orders of tick " + std::to_string(world.clock.tick) + " are damaged");
    for (const net::Command& command : bundle.commands) sim::applyCommand(world, types, command);
    for (const net::Event& event : bundle.events) sim::applyEvent(world, event);
}

// What the picture tells of a unit, also after its death.
struct Story {
    // Copied from the unit and not owned, so the type must outlive the story.
    const sim::UnitType* type = nullptr;
    std::int32_t owner = 0, heading = 0;
    // In order of time. follow adds a place whenever it makes a story, so draw may ask for the
    // last one without a check.
    std::vector<Spot> way;
};
using Stories = std::map<std::int32_t, Story>;  // by unit

// A dead unit is passed over, so its story keeps the place and heading of the last sample in which
// it lived. The first sample of a unit creates its story.
void follow(const sim::World& world, Stories& stories) {
    for (const sim::Unit& unit : world.roster.units) {
        if (!unit.alive()) continue;
        Story& story = stories[unit.id];
        story.type = unit.type;
        story.owner = unit.owner;
        story.heading = unit.heading;
        story.way.push_back({unit.x.toDouble(), unit.z.toDouble()});
    }
}

void draw(const sim::World& world, const Stories& stories, const Plan& plan,
          const std::filesystem::path& file) {
    const MapFile map = buildMap(plan);
    // The field covers the whole map, at 16 map units for each step of its width and height.
    Field field(map, {0, 0, map.width * 16, map.height * 16});
    // Brighter than the players' own colours, which drown in grass and water.
    std::vector<Trails> trails{{{120, 195, 255}, {}}, {{255, 125, 90}, {}}};
    for (const auto& [id, story] : stories) {
        // The owner is the index, so it must be 0 or 1. The way is added before the test for a
        // wreck, and a unit that left nothing behind still shows its trail.
        trails[static_cast<std::size_t>(story.owner)].ways.push_back(story.way);
        // A dead unit may be gone from the world or still be found there, and both count as dead.
        const sim::Unit* const unit = world.unit(id);
        const bool lives = unit && unit->alive();
        if (!lives && !world.combat.corpses.contains(id)) continue;
        const auto [kind, side] = unitNamed(story.type->name);
        const Machine machine = makeUnit(kind, side);
        // A full turn is 65536 in the simulation and 360 here, so 16384 becomes 90 degrees. Only
        // living units of a kind that cannot move are lit.
        const Look look{
            .heading = story.heading * 360.0 / 65536, .seat = story.owner, .lit = lives && kind.speed == 0};
        field.stand(story.way.back(), lives ? machine.model : makeWreck(machine), look);
    }
    field.draw(trails).halved().save(file);
}

// The order of the members matters: the files are mounted first, the types are read from them, and
// the world is set up last. They are destroyed in reverse, the world before what it was made from.
struct Match {
    hpi::Vfs data;
    sim::TypeRegistry types;
    sim::World world;

    explicit Match(const std::filesystem::path& installation)
        : data(hpi::mountRetailRoot(installation, {}, {})) {
        sim::setupRegistry(types, data);
        sim::MatchConfig config;
        config.dataSet = &data;
        config.mapName = "maps/" + std::string(mapFile) + ".tnt";
        // The seat serves as side and as team, so each side gets one player and the two are on
        // different teams.
        for (int seat = 0; seat < static_cast<int>(sides.size()); ++seat)
            config.slots.push_back({.active = true, .side = seat, .team = seat});
        config.startingArmy = config.startingArmyAtOnce = true;
        config.unitCap = unitCap;
        sim::setupMatch(world, types, config);
    }
};

void play(const std::filesystem::path& installation, const std::filesystem::path& picture) {
    if (std::string reason; !hpi::validInstall(installation, &reason))
        throw std::runtime_error(utf8(installation) + ": " + reason);
    using Clock = std::chrono::steady_clock;
    Match match(installation);
    Players players;
    Stories stories;
    Clock::duration total{}, longest{};
    for (int tick = 0; tick < ticks; ++tick) {
        // Three samples a second, 360 in the whole match.
        if (tick % 10 == 0) follow(match.world, stories);
        const Bytes bundle = players.bundleFor(match.world);
        // The clock starts after the bundle is made, so the time covers reading, applying and the
        // tick, but neither the packing of orders nor the stories.
        const Clock::time_point begin = Clock::now();
        apply(match.world, match.types, bundle);
        match.world.tick();
        const Clock::duration took = Clock::now() - begin;
        total += took;
        longest = std::max(longest, took);
    }
    // The last sample in the loop is from tick 3590; this one brings trails and headings up to the
    // end.
    follow(match.world, stories);

    const std::vector<Plan> plans = maps();
    // The search result is used at once, so mapFile must name one of the plans. The plans must
    // also stay alive as long as the reference.
    const Plan& plan = *std::ranges::find(plans, mapFile, &Plan::file);
    draw(match.world, stories, plan, picture);
    const auto ms = [](Clock::duration time) {
        return std::chrono::duration<double, std::milli>(time).count();
    };
    const auto left = [&](int seat) {
        return std::ranges::count_if(match.world.roster.units, [&](const sim::Unit& unit) {
            return unit.alive() && unit.owner == seat;
        });
    };
    std::printf("%s, %d ticks: %.2f ms each, %.1f ms the longest\n", plan.title.c_str(), ticks,
                ms(total) / ticks, ms(longest));
    // Stories are never removed, so their number counts the dead as well as the living.
    std::printf("Of %zu units %d of TARN and %d of SCREE are left\n", stories.size(),
                static_cast<int>(left(0)), static_cast<int>(left(1)));
    std::printf("The picture of it is %s\n", utf8(picture).c_str());
}

}  // namespace
}  // namespace vh::demo

int main(int count, char** words) {
    // The program's own name is the first of the three words.
    if (count != 3) {
        std::fputs("usage: vhplay <installation> <picture.png>\n", stderr);
        return 1;
    }
    try {
        vh::demo::play(words[1], words[2]);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "vhplay: %s\n", error.what());
        return 1;
    }
}
