/*
 * Holds a local match from the simulation through to the frame that client code reads, with
 * nothing drawn. The constructor loads the demo data, sets up the driver's world and only then
 * begins the match. After that, add() and wipeOut() change the world directly, while the frame
 * stays as it was until run() captures and presents a new one.
 */
#include "tests/support/client/captured_match.h"

#include "data/archives/installation.h"
#include "sim/combat/death.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/units/units.h"
#include "sim/world/world.h"
#include "tests/support/data_set.h"

#include <stdexcept>

namespace vh::test {

sim::MatchConfig matchOf(int players) {
    sim::MatchConfig config;
    // Sides alternate: of three seats, 0 and 2 both play side 0, yet they are on different teams.
    for (int seat = 0; seat < players; ++seat)
        config.slots.push_back({.active = true, .side = seat % 2, .team = seat});
    config.seed = 1;
    config.unitCap = 2000;
    config.mapExplored = true;
    return config;
}

std::int32_t addUnit(sim::World& world, const sim::TypeRegistry& types, const std::string& type, float x,
                     float z, int owner, bool complete) {
    const sim::UnitType* const found = types.find(type);
    if (!found) throw std::invalid_argument("no unit type " + type);
    const std::int32_t id = sim::units::spawn(world, found, x, z, 0.0f, owner, complete);
    // A refused spawn throws as well, so a test does not go on with an id that stands for no unit.
    if (id <= 0) throw std::invalid_argument("player " + std::to_string(owner) + " cannot have a " + type);
    return id;
}

CapturedMatch::CapturedMatch(const std::string& map, sim::MatchConfig config)
    : driver(data.registry, snapshots, clock) {
    data.dataDir = demoInstallation();
    data.vfs = hpi::mountRetailRoot(data.dataDir, {}, {});
    data.mapPath = "maps/" + map + ".tnt";
    sim::setupRegistry(data.registry, data.vfs);
    // These two replace whatever the caller's config held.
    config.dataSet = &data.vfs;
    config.mapName = data.mapPath;
    sim::setupMatch(world(), data.registry, config);
    driver.beginMatch(viewer.facts());

    const sim::Terrain& terrain = world().terrain;
    ground = {{terrain.heights.begin(), terrain.heights.end()},
              terrain.mapWidth,
              terrain.mapHeight,
              terrain.seaLevel};
    camera.setMapSize(terrain.mapWidth * 16, terrain.mapHeight * 16);
    camera.zoom = 1;
}

std::int32_t CapturedMatch::add(const std::string& type, float x, float z, int owner, bool complete) {
    return addUnit(world(), data.registry, type, x, z, owner, complete);
}

void CapturedMatch::wipeOut(int player) {
    // No tick is played here, so the effect shows in the frame after a later run() at the
    // earliest.
    for (const sim::Unit& unit : world().roster.units)
        if (unit.owner == player) sim::combat::toggleSelfDestruct(world(), unit.id);
}

void CapturedMatch::run(int ticks) {
    // The exchange empties the outbox, so each command is applied once. This happens with 0 ticks
    // too.
    driver.applyLocal(std::exchange(outbox.pendingCommands, {}));
    for (int tick = 0; tick < ticks; ++tick) driver.tick({}, viewer.facts());
    // Turned into nanoseconds before the division, which would otherwise round down to whole
    // seconds: at 30 ticks a second, one tick is 33,333,333 ns instead of 0. The clock has to move
    // before the frame is captured and presented.
    clock.advance(std::chrono::nanoseconds(std::chrono::seconds(ticks)) / client::ticksPerSecond);
    driver.captureFrame(viewer.facts());
    snapshots.presentNewest(clock.ns());
    // Comes last, because it checks the selection against the frame just presented.
    client::pruneSelection(control, frame(), viewer);
}

const client::UnitR& CapturedMatch::unit(std::int32_t id) const {
    if (const client::UnitR* const found = frame().unit(id)) return *found;
    throw std::out_of_range("no unit " + std::to_string(id) + " in the frame");
}

client::Moment CapturedMatch::moment() const {
    return {frame(), 1, snapshots.facts, ground, viewer, prefs, camera, {prefs, window}, clock.ms()};
}

}  // namespace vh::test
