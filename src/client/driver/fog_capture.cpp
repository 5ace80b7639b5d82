#include "client/driver/fog_capture.h"

#include "sim/sight/sight_footprint.h"
#include "sim/sight/views.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr std::int32_t blockCells = 16;

bool hasBit(std::uint16_t mask, int player) { return player >= 0 && player < 16 && (mask >> player & 1); }

}  // namespace

FogCapture::Key FogCapture::keyOf(const sim::World& world, int viewer, std::int32_t epoch) {
    const sim::Rules& rules = world.rules;
    return {
        .epoch = epoch,
        .width = world.terrain.mapWidth / 2,
        .height = world.terrain.mapHeight / 2,
        .viewer = viewer,
        .counted = !world.sight.viewCounts.empty(),
        .allExplored = (rules.mapExplored && !rules.powerCodes) || hasBit(rules.mapExploredPlayers, viewer),
        .exploredIsVisible = rules.fullVision || hasBit(rules.exploredViewPlayers, viewer)};
}

// A player's counts hold the views of its allies too, and those that linger where its units have died.
FogCapture::Source FogCapture::sourceOf(const sim::World& world) const {
    Source source;
    if (key.viewer < 0 || key.viewer >= 16) return source;
    const std::size_t first = static_cast<std::size_t>(key.viewer) * fog.size();
    if (first + fog.size() <= world.sight.viewCounts.size())
        source.counts = world.sight.viewCounts.data() + first;
    if (world.sight.exploredPlane.size() == fog.size()) source.explored = world.sight.exploredPlane.data();
    return source;
}

// The first picture of a match, and a briefing's backdrop, come before the World has looked around.
FogCapture::Source FogCapture::lookBeforeFirstTick(const sim::World& world) {
    firstCounts.assign(fog.size(), 0);
    firstExplored.assign(fog.size(), 0);
    const sim::SightPlane plane(world.terrain);
    for (const sim::Unit& unit : world.roster.units) {
        if (!unit.type || !unit.alive() || unit.carrierId != 0 || !plane.heights) continue;
        if (!hasBit(sim::viewShareMask(world, unit.owner), key.viewer)) continue;
        auto view = sim::freshFootprint(unit, world.rules.trueLineOfSight, world.rules.doubleSight);
        sim::moveTo(view, sim::sightPlace(view, unit, static_cast<std::uint8_t>(world.terrain.seaLevel)),
                    plane);
        if (!view.applied) continue;
        sim::visitSight(*world.sight.sightTables, view, plane, [&](std::int32_t column, std::int32_t row) {
            const auto cell = static_cast<std::size_t>(row * plane.width + column);
            firstCounts[cell] = 1;
            firstExplored[cell] = 0xFFFF;
        });
    }
    return {firstCounts.data(), firstExplored.data()};
}

bool FogCapture::redo(const Source& source, const sim::CellRect& cells) {
    // Copies, because a store through a byte pointer could change any member as far as the compiler knows.
    std::uint8_t* const fogOf = fog.data();
    const Key rule = key;
    const Source from = source;
    unsigned changed = 0;
    sim::eachCell(cells, rule.width, rule.height, [=, &changed](std::size_t cell) {
        const bool seen = from.counts && from.counts[cell] > 0;
        const bool explored = rule.allExplored || (from.explored && (from.explored[cell] >> rule.viewer & 1));
        const std::uint8_t value = !explored                        ? fog_cell::unseen
                                   : seen || rule.exploredIsVisible ? fog_cell::inSight
                                                                    : fog_cell::explored;
        changed |= fogOf[cell] ^ value;
        fogOf[cell] = value;
    });
    return changed != 0;
}

bool FogCapture::redoMarked(const Source& source, const sim::World& world) {
    const sim::Sight& sight = world.sight;
    bool changed = false;
    for (std::int32_t block = 0; block < std::ssize(sight.dirtyBlocks); ++block) {
        if (!sight.dirtyBlocks[static_cast<std::size_t>(block)]) continue;
        changed |= redo(source, {block % sight.dirtyBlocksWide * blockCells,
                                 block / sight.dirtyBlocksWide * blockCells, blockCells, blockCells});
    }
    return changed;
}

void FogCapture::capture(sim::World& world, const ViewerFacts& viewerFacts, Frame& frame) {
    const Key wanted = keyOf(world, viewerFacts.viewer(), frame.epoch);
    if (viewerFacts.revealAll || wanted.width < 1 || wanted.height < 1) {
        frame.fog.clear();
        frame.fogWidth = frame.fogHeight = 0;
        return;
    }

    if (wanted == key && key.counted && world.sight.dirtyBlocksWide > 0) {
        if (redoMarked(sourceOf(world), world)) ++version;
    } else {
        key = wanted;
        fog.resize(static_cast<std::size_t>(key.width) * static_cast<std::size_t>(key.height));
        redo(key.counted || !hasBit(0xFFFF, key.viewer) ? sourceOf(world) : lookBeforeFirstTick(world),
             {0, 0, key.width, key.height});
        ++version;
    }
    std::ranges::fill(world.sight.dirtyBlocks, std::uint8_t{0});

    if (frame.fogKey == version && frame.fog.size() == fog.size()) return;
    frame.fog = fog;
    frame.fogKey = version;
    frame.fogWidth = key.width;
    frame.fogHeight = key.height;
}

}  // namespace vh::client
