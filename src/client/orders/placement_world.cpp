/*
 * Answers where the selected builder can build, which spots a type snaps to and which units can be
 * given away. Questions about the World's state go through the door: previews use tryAsk and fall
 * back on what they last knew, while clicks and the first search for spots use ask. The answers
 * are kept in three places: previews by type, point and builder, spots by type, and the last build
 * line, from whose end the next one is planned while its orders are still under way.
 */
#include "client/driver/world_door.h"
#include "client/orders/build_line.h"
#include "client/orders/line_walk.h"
#include "client/orders/placement.h"
#include "client/orders/unit_roles.h"
#include "client/view/control.h"
#include "client/view/moment.h"
#include "sim/build/build_orders.h"
#include "sim/build/ownership.h"
#include "sim/planes/build_site.h"
#include "sim/planes/features.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace vh::client {
namespace {

using metalspots::Spot;
using sim::Cell;
using sim::CellRect;
using sim::UnitType;
using sim::World;

// A building that a player's builder is to put up.
struct Site {
    const UnitType& type;
    WorldPoint at;
    int player;
    std::int32_t builder;

    bool isReachable(const World& world) const {
        // Without a builder there is nobody to find a way for, so the site counts as reachable.
        return builder == 0 || sim::build::buildSiteReachable(world, builder, type, at.x, at.z);
    }
    bool isFree(const World& world) const {
        return sim::canPlaceOrder(world, &type, at.x, at.z, player, builder);
    }
    std::size_t featuresInTheWay(const World& world) const {
        // No result and an empty list both become 0, so callers test for more than 0.
        const auto features = sim::clearableForPlacement(world, &type, at.x, at.z, player);
        return features ? features->size() : 0;
    }
};

bool isGeothermal(const UnitType& type) {
    return !isMobile(type) && type.yardMap.find('G') != std::string::npos;
}

metalspots::Cells metalOf(const MatchFacts& facts) {
    return {facts.metalPlane, facts.metalPlaneWidth, facts.metalPlaneHeight, facts.defaultMetal};
}

// Compares first cells, as all spots in the list belong to buildings of this same size. With a
// footprint of 3, first cells at x 10 and 12 overlap on that axis, while 10 and 13 only touch.
bool overlaps(const UnitType& type, Cell first, const std::vector<Spot>& spots) {
    return std::ranges::any_of(spots, [&](const Spot& spot) {
        return std::abs(first.x - spot.first.x) < type.footprintX &&
               std::abs(first.z - spot.first.z) < type.footprintZ;
    });
}

// The cells of each vent, in the order of their first cells.
std::vector<std::vector<Cell>> ventsOf(const sim::Terrain& terrain) {
    std::vector<std::vector<Cell>> vents;
    std::map<std::pair<int, int>, std::size_t> byAnchor;
    for (const Cell cell : sim::features::geothermalCells(terrain)) {
        // A cell without an anchor counts as its own.
        const Cell anchor = sim::features::anchorAt(terrain, cell).value_or(cell);
        // The index is stored before the vector is added, so it names the one that the next line
        // appends.
        const auto [entry, isNew] = byAnchor.try_emplace({anchor.x, anchor.z}, vents.size());
        if (isNew) vents.emplace_back();
        vents[entry->second].push_back(cell);
    }
    return vents;
}

// For each vent the place at which the plant stands most squarely on it.
std::vector<Spot> ventSpots(const sim::Terrain& terrain, const UnitType& type) {
    std::vector<Spot> spots;
    for (const std::vector<Cell>& vent : ventsOf(terrain)) {
        const auto [west, east] = std::ranges::minmax(vent, {}, &Cell::x);
        // Doubled, so that a centre between two cells stays a whole number. A vent on cells 4 to 6
        // gives 11, and a plant of width 3 that starts at 4 gives 3 + 8 = 11, a distance of 0. The
        // z extent is read from the first and last cell, so the cells must come row by row.
        const Cell twiceCentre{west.x + east.x + 1, vent.front().z + vent.back().z + 1};
        std::optional<Cell> best;
        int bestDistance = std::numeric_limits<int>::max();
        for (const Cell cell : vent)
            for (const Cell first : sim::geothermalOrigins(terrain, type, cell)) {
                const int distance = std::abs(type.footprintX + 2 * first.x - twiceCentre.x) +
                                     std::abs(type.footprintZ + 2 * first.z - twiceCentre.z);
                // Of equally good places the first stays. A vent whose places all clash with spots
                // already chosen gets none.
                if (distance >= bestDistance || overlaps(type, first, spots)) continue;
                best = first;
                bestDistance = distance;
            }
        if (best) spots.push_back(metalspots::spotAt(*best, type.footprintX, type.footprintZ, 0));
    }
    return spots;
}

// Where the builder will stand after all its orders, and which buildings it will have put up by then.
struct Outlook {
    Cell cell;
    std::vector<CellRect> reserved;
};

Outlook outlookOf(const World& world, const sim::Unit& builder, const Placement::LastLine& last) {
    constexpr std::uint32_t longestRoundTrip = 89;  // ticks
    // The cell where the builder's footprint starts, not its centre. planLine hands it to LineWalk
    // together with the footprint's size.
    const auto cellAt = [&](sim::Fixed x, sim::Fixed z) {
        const CellRect body = sim::footprintOf(*builder.type, x, z);
        return Cell{body.x, body.z};
    };
    Outlook outlook{cellAt(builder.x, builder.z), {}};
    // Starts at the current order, which is looked up only if there are orders. Each round
    // overwrites the cell, so the last order decides where the builder ends up.
    for (std::size_t i = builder.orders.empty() ? 0 : sim::currentIndex(builder); i < builder.orders.size();
         ++i) {
        const sim::Order& order = builder.orders[i];
        outlook.cell = order.rectGoal
                           ? Cell{(order.rectGoal->x0 + order.rectGoal->x1) / 2, order.rectGoal->z1}
                           : cellAt(order.x, order.z);
        // Mobile units reserve no ground, as they do not stay where they are built.
        if (order.buildType && !isMobile(*order.buildType))
            outlook.reserved.push_back(sim::footprintOf(*order.buildType, order.siteX, order.siteZ));
    }
    // The last line counts as under way for up to 89 ticks, or until its final site shows up among
    // the builder's orders. A line planned at tick 1000 is thus considered until tick 1089.
    // `back()` is valid because planLine stores no line without sites, and the builder's id is
    // compared first.
    const bool stillOnItsWay =
        last.builder == builder.id && world.clock.tick - last.tick <= longestRoundTrip &&
        std::ranges::find(outlook.reserved, last.sites.back()) == outlook.reserved.end();
    if (stillOnItsWay) {
        outlook.cell = last.cell;
        outlook.reserved.insert(outlook.reserved.end(), last.sites.begin(), last.sites.end());
    }
    return outlook;
}

// Takes the sites in the order of the line and skips those that cannot be built. Each accepted
// site is reserved at once, so later ones in the same line cannot overlap it.
std::vector<net::Command> planLine(const World& world, const sim::Unit& builder, const UnitType& type,
                                   const std::vector<CellRect>& line, Placement::LastLine& last) {
    const UnitType& body = *builder.type;
    Outlook outlook = outlookOf(world, builder, last);
    const auto isOpen = [&](Cell cell) { return sim::navFor(world.terrain, &body).open(cell); };
    LineWalk walk({outlook.cell, body.footprintX, body.footprintZ, isOpen}, line, outlook.reserved);

    std::vector<net::Command> commands;
    std::vector<CellRect> ordered;
    for (const CellRect& cells : line) {
        const Site site{type, centreOf(cells), builder.owner, builder.id};
        const bool clashes = std::ranges::any_of(
            outlook.reserved, [&](const CellRect& other) { return overlap(other, cells); });
        // The reach is tested last, so it is asked only for sites that pass the other tests.
        // Features in the way do not rule a site out.
        if (clashes || !(site.isFree(world) || site.featuresInTheWay(world) > 0) || !site.isReachable(world))
            continue;
        // Flying builders and single buildings need no moves in between.
        if (!body.canFly && line.size() > 1)
            for (const Cell cell : walk.approach(cells)) {
                const WorldPoint to = centreOf(CellRect{cell.x, cell.z, body.footprintX, body.footprintZ});
                // Moves and buildings are all appended, so the builder carries them out in the
                // order in which they are listed here.
                commands.push_back({.type = net::Cmd::Move,
                                    .unit = builder.id,
                                    .x = to.x,
                                    .z = to.z,
                                    .flags = net::queueAppend});
            }
        commands.push_back(buildCommand(builder.id, type, site.at, net::queueAppend));
        outlook.reserved.push_back(cells);
        ordered.push_back(cells);
    }
    // A line of which nothing could be ordered leaves the memory of the previous one as it was.
    if (!ordered.empty()) last = {builder.id, walk.plannedCell(), world.clock.tick, std::move(ordered)};
    return commands;
}

}  // namespace

Placement::Placement(const WorldDoor& toWorld, const Control& state) : door(toWorld), control(state) {}

std::int32_t Placement::placementBuilderId() const {
    return control.selection.empty() ? 0 : control.selection.front();
}

bool Placement::builderCanClear(const Moment& m) const {
    const UnitR* const builder = selectedBuilder(m, control.selection);
    return builder && builder->type->canReclamate != 0;
}

// Keeps one entry for each type, point and builder, and asks the World only if the entry is not of
// the current tick. This lets several callers use the same verdict within a tick.
Placement::Verdict Placement::preview(const Moment& m, const UnitType& type, WorldPoint at) {
    constexpr std::size_t mostPreviews = 256;
    const Site site{type, at, m.viewer.localPlayer, placementBuilderId()};
    auto entry = std::ranges::find_if(placePreviews, [&](const PlacePreview& known) {
        return known.type == &type && known.at == at && known.builder == site.builder;
    });
    if (entry == placePreviews.end()) {
        // A full list is dropped as a whole, and the entries still needed are asked for again.
        // This must come before the insertion, as it invalidates all iterators.
        if (placePreviews.size() == mostPreviews) placePreviews.clear();
        entry = placePreviews.insert(placePreviews.end(), {&type, at, site.builder, {}, {}});
    }
    // A new entry has no tick, which compares unequal to any tick, so it is asked for at once.
    if (entry->tick != m.frame.tick && !worldBusyThisFrame) {
        const std::optional<Verdict> verdict = door.tryAsk([&](const World& world) {
            const bool isFree = site.isFree(world);
            // Features are counted only if the site is not free. A verdict is therefore placeable
            // or clearable, but never both.
            const bool possible = isFree || (builderCanClear(m) && site.featuresInTheWay(world) > 0);
            return possible && site.isReachable(world) ? Verdict{isFree, !isFree} : Verdict{};
        });
        // One failed attempt stops all further ones until newFrame.
        worldBusyThisFrame = !verdict;
        if (verdict) *entry = {&type, at, site.builder, m.frame.tick, *verdict};
    }
    // A ghost that is moved while the World is busy keeps its colour and does not flicker.
    if (!entry->tick) return {lastPlaceable, false};
    // An entry from an earlier tick is still returned if the World was busy.
    lastPlaceable = entry->verdict.placeable;
    return entry->verdict;
}

bool Placement::canPlacePreview(const Moment& m, const UnitType& type, WorldPoint at) {
    return preview(m, type, at).placeable;
}

bool Placement::placePreviewClearable(const Moment& m, const UnitType& type, WorldPoint at) {
    return preview(m, type, at).clearable;
}

bool Placement::ghostFits(const Moment& m, const UnitType& type, WorldPoint at) {
    const Verdict verdict = preview(m, type, at);
    // The lesser extractor is looked up in the frame alone. Whether the ground suits the new one
    // is tested by upgradableExtractorAt.
    return verdict.placeable || verdict.clearable || lesserExtractorAt(m, type, at) != 0;
}

bool Placement::minimapPlaceOk(const Moment& m, const UnitType& type, WorldPoint at) {
    const std::optional<WorldPoint> snapped = snapToMetal(m, type, at);
    // No spot within reach means no building, even if the ground there is free.
    if (!snapped || control.selection.empty()) return false;
    const Verdict verdict = preview(m, type, *snapped);
    return verdict.placeable || verdict.clearable;
}

std::array<bool, seatCount> Placement::eligibleGiftRecipients(const Moment& m) {
    const auto answer = door.tryAsk([&](const World& world) {
        std::array<bool, seatCount> eligible{};
        for (int seat = 0; seat < seatCount; ++seat)
            eligible[static_cast<std::size_t>(seat)] =
                std::ranges::any_of(control.selection, [&](std::int32_t id) {
                    return sim::build::canGiveUnit(world, id, m.viewer.localPlayer, seat);
                });
        return eligible;
    });
    // If the World is busy, the last answer stands, which is all false at the start.
    return giftRecipientsCache = answer.value_or(giftRecipientsCache);
}

bool Placement::snapsToMetal(const Moment& m, const UnitType& type) {
    if (isGeothermal(type)) return true;
    if (type.extractsMetal <= 0) return false;
    // Looked up once and then kept. On a map without deposits extractors do not snap and may be
    // placed at any point.
    if (!mapHasDeposits) mapHasDeposits = metalspots::hasDeposits(metalOf(m.facts));
    return *mapHasDeposits;
}

const std::vector<Spot>& Placement::metalSpots(const Moment& m, const UnitType& type) {
    // A type that does not snap gets an empty list, which is cached too. The returned reference
    // stays valid when other types are added, since a map does not move its elements.
    const auto [entry, isNew] = spotCache.try_emplace(&type);
    if (isNew && snapsToMetal(m, type))
        entry->second = door.ask([&](const World& world) {
            if (isGeothermal(type)) return ventSpots(world.terrain, type);
            return metalspots::find(metalOf(m.facts), type.footprintX, type.footprintZ, [&](Cell first) {
                const WorldPoint at = centreOf(CellRect{first.x, first.z, type.footprintX, type.footprintZ});
                // Only the terrain is consulted, so units on a deposit do not keep its spot out of
                // the cached list.
                return sim::yardTerrainFits(world.terrain, &type, at.x, at.z);
            });
        });
    return entry->second;
}

std::optional<WorldPoint> Placement::snapToMetal(const Moment& m, const UnitType& type, WorldPoint at) {
    constexpr float reach = 128;
    if (!snapsToMetal(m, type)) return at;
    std::optional<WorldPoint> nearest;
    float nearestSq = reach * reach;
    for (const Spot& spot : metalSpots(m, type)) {
        const WorldPoint centre{spot.x, spot.z};
        // The limit shrinks with each nearer spot. One at exactly 128 units still counts, and of
        // equally near spots the later one wins.
        if (distanceSq(centre, at) > nearestSq) continue;
        nearest = centre;
        nearestSq = distanceSq(centre, at);
    }
    return nearest;
}

std::vector<Spot> Placement::metalBoxSpots(const Moment& m, const UnitType& type, WorldPoint from,
                                           WorldPoint to) {
    if (control.selection.empty()) return {};
    const auto between = [](float value, float a, float b) {
        return std::min(a, b) <= value && value <= std::max(a, b);
    };
    std::vector<Spot> left, chain;
    for (const Spot& spot : metalSpots(m, type))
        if (between(spot.x, from.x, to.x) && between(spot.z, from.z, to.z)) left.push_back(spot);

    const UnitR* const builder = m.frame.unit(placementBuilderId());
    // A builder that is not in the frame is replaced by the middle of the box as the starting
    // point.
    WorldPoint at = builder ? builder->point() : WorldPoint{(from.x + to.x) / 2, (from.z + to.z) / 2};
    while (!left.empty()) {
        const auto next = std::ranges::min_element(left, {}, [&](const Spot& spot) {
            return distanceSq({spot.x, spot.z}, at);
        });
        // The position moves on even if the spot is then rejected, so the next one is the nearest
        // to the last spot examined.
        at = {next->x, next->z};
        if (!overlaps(type, next->first, chain) && ghostFits(m, type, at)) chain.push_back(*next);
        // Removed whether accepted or not, which is what ends the loop.
        left.erase(next);
    }
    return chain;
}

bool Placement::canPlaceLocked(const Moment& m, const UnitType& type, WorldPoint at) const {
    const Site site{type, at, m.viewer.localPlayer, placementBuilderId()};
    return door.ask([&](const World& world) { return site.isFree(world) && site.isReachable(world); });
}

std::size_t Placement::clearableAt(const Moment& m, const UnitType& type, WorldPoint at) const {
    // Answered without waiting for the World, as a builder that cannot reclaim clears nothing.
    if (!builderCanClear(m)) return 0;
    const Site site{type, at, m.viewer.localPlayer, placementBuilderId()};
    return door.ask(
        [&](const World& world) { return site.isReachable(world) ? site.featuresInTheWay(world) : 0; });
}

std::int32_t Placement::lesserExtractorAt(const Moment& m, const UnitType& type, WorldPoint at) const {
    const UnitR* const builder = m.frame.unit(placementBuilderId());
    // The builder must be able to come to the old extractor and reclaim it, so an immobile one
    // finds none.
    if (type.extractsMetal <= 0 || !builder || !isReclaimer(*builder->type) || !isMobile(*builder->type))
        return 0;
    const CellRect site = siteOf(type, at);
    const auto old = std::ranges::find_if(m.frame.liveUnits, [&](const UnitR* unit) {
        // Only a finished extractor of the builder's own player counts, and it must extract
        // strictly less: an equal one is not replaced. If several overlap the site, the first in
        // the frame's list is returned.
        return unit->owner == builder->owner && unit->type->extractsMetal > 0 &&
               unit->type->extractsMetal < type.extractsMetal && isReady(*unit) &&
               overlap(site, siteOf(*unit->type, unit->point()));
    });
    return old == m.frame.liveUnits.end() ? 0 : (*old)->id;
}

std::int32_t Placement::upgradableExtractorAt(const Moment& m, const UnitType& type, WorldPoint at) const {
    const std::int32_t old = lesserExtractorAt(m, type, at);
    const auto groundFits = [&](const World& world) {
        return sim::yardTerrainFits(world.terrain, &type, at.x, at.z);
    };
    // The World is asked only when there is an extractor to replace.
    return old != 0 && door.ask(groundFits) ? old : 0;
}

std::vector<net::Command> Placement::planBuildLine(const UnitType& type, WorldPoint from, WorldPoint to) {
    // The positions are worked out before the World is asked, so that the question covers only the
    // planning itself.
    std::vector<CellRect> line;
    for (const WorldPoint at : buildLinePositions(type, control.lineSpacing, from, to))
        line.push_back(siteOf(type, at));
    return door.ask([&](const World& world) {
        const sim::Unit* const builder = world.unit(placementBuilderId());
        // Without a builder the result is empty and lastLine stays as it was.
        return builder && builder->type ? planLine(world, *builder, type, line, lastLine)
                                        : std::vector<net::Command>();
    });
}

// Tests each unit afresh, since eligibleGiftRecipients may have shown an older answer. The ids
// keep the order of the selection.
std::vector<std::int32_t> Placement::givableUnits(const Moment& m, int recipient) const {
    return door.ask([&](const World& world) {
        std::vector<std::int32_t> ids;
        for (const std::int32_t id : control.selection)
            if (sim::build::canGiveUnit(world, id, m.viewer.localPlayer, recipient)) ids.push_back(id);
        return ids;
    });
}

net::Command buildCommand(std::int32_t builder, const UnitType& type, WorldPoint at, std::uint8_t queue) {
    net::Command command{.type = net::Cmd::Build, .unit = builder, .x = at.x, .z = at.z, .flags = queue};
    command.setTypeName(type.name);
    return command;
}

}  // namespace vh::client
