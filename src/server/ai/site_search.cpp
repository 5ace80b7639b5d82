#include "server/ai/site_search.h"

#include "server/ai/defence.h"
#include "server/ai/flood.h"
#include "server/ai/neighbours.h"
#include "server/ai/site_plan.h"
#include "sim/build/build_orders.h"
#include "sim/economy/metal.h"
#include "sim/planes/build_site.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/world/world.h"

#include <functional>

namespace vh::ai {
namespace {

using sim::Cell;

constexpr float widening = 160, widestRing = 4096;

// Hands out cells by their distance from a builder. Most searches end after a few, so they are not sorted.
class NearestFirst {
  public:
    struct Entry {
        std::int64_t awaySq = 0;  // cells
        std::size_t index = 0;
        auto operator<=>(const Entry&) const = default;
    };

    // The cells must lie row by row. They are taken four times as far out as other sites.
    NearestFirst(std::span<const Cell> cells, Point builder, float searchRadius) {
        const Cell from = cellAt(builder);
        const std::int64_t radius = toInt32(searchRadius / 4);
        const auto first = std::ranges::lower_bound(cells, from.z - radius, {}, &Cell::z);
        for (auto cell = first; cell != cells.end() && cell->z <= from.z + radius; ++cell) {
            const std::int64_t dx = cell->x - from.x, dz = cell->z - from.z;
            if (dx * dx + dz * dz <= radius * radius)
                heap.push_back({dx * dx + dz * dz, static_cast<std::size_t>(cell - cells.begin())});
        }
        std::ranges::make_heap(heap, std::greater());
    }

    std::optional<Entry> next() {
        if (heap.empty()) return std::nullopt;
        std::ranges::pop_heap(heap, std::greater());
        const Entry entry = heap.back();
        heap.pop_back();
        return entry;
    }

  private:
    std::vector<Entry> heap;
};

}  // namespace

SiteSearch::SiteSearch(Turn& t, const Unit& b, const KnownType& k, float radius)
    : turn(t), builder(b), known(k), type(*k.type), reach(radius) {}

std::optional<Point> SiteSearch::findSite() {
    std::optional<Point> site;
    for (int attempts = turn.temper.smart ? 5 : 1; attempts > 0 && !site; --attempts) site = attempt();
    return site;
}

std::optional<Point> SiteSearch::attempt() {
    if (reach < std::max(turn.mapSize().x, turn.mapSize().z)) reach += widening;
    const Point own = positionOf(builder), base = turn.brain.base.centre.value_or(own);
    const Point middle = distance(own, base) <= reach ? base : toward(own, base, reach);
    if (std::exchange(centre, middle) != middle) nextRing = 0;

    const bool extracts = type.extractsMetal != 0;
    if (!turn.temper.smart)
        return extracts && turn.brain.dice.below(255) > turn.world.economy.defaultMetal ? onOre()
                                                                                        : onLattice();
    if (needsVent(type)) return onVent();
    if (extracts && !turn.brain.survey->oreCells.empty()) return onOre();
    return isWaterBound(type) ? inRings() : onLattice();
}

std::optional<Point> SiteSearch::onVent() {
    const std::vector<Cell>& vents = turn.brain.survey->ventCells;
    NearestFirst candidates(vents, positionOf(builder), reach);
    while (const auto vent = candidates.next())
        for (const Cell first : geothermalOrigins(turn.world.terrain, type, vents[vent->index]))
            if (accepts(siteAt(first))) return siteAt(first);
    return std::nullopt;
}

// Takes the richest site among those that are hardly farther than the nearest.
std::optional<Point> SiteSearch::onOre() {
    constexpr std::int64_t hardlyFartherSq = 160;
    constexpr std::int32_t depositSide = 3;
    const std::vector<Cell>& ore = turn.brain.survey->oreCells;
    NearestFirst candidates(ore, positionOf(builder), reach);
    std::optional<Point> best;
    std::int32_t mostMetal = -1;
    std::int64_t farthestSq = std::numeric_limits<std::int64_t>::max();
    for (auto next = candidates.next(); next && next->awaySq <= farthestSq; next = candidates.next()) {
        const Cell cell = ore[next->index];
        const Cell first{cell.x - (type.footprintX - depositSide) / 2,
                         cell.z - (type.footprintZ - depositSide) / 2};
        const std::int32_t metal = metalUnder(first);
        if (metal <= mostMetal || !accepts(siteAt(first))) continue;
        if (!best) {
            // From the south-east its last cell is the nearest, and an extractor there would miss the rest.
            const double wholeDeposit = std::sqrt(static_cast<double>(next->awaySq)) + 1.5 * depositSide;
            farthestSq = std::max(next->awaySq + hardlyFartherSq,
                                  static_cast<std::int64_t>(wholeDeposit * wholeDeposit));
        }
        best = siteAt(first);
        mostMetal = metal;
    }
    return best;
}

std::optional<Point> SiteSearch::onLattice() {
    constexpr int tries = 30;
    Dice& dice = turn.brain.dice;
    const Lattice& lattice =
        type.minWaterDepth < 0 ? turn.brain.builders.landLattice : turn.brain.builders.waterLattice;
    const auto snap = [&](std::int32_t cell, std::int32_t pitch, std::int32_t offset, std::int32_t side) {
        return cell - cell % pitch + offset + dice.below(pitch - side);
    };
    // Richer ground is left to extractors.
    const std::int32_t mostMetal = 2 * type.footprintX * type.footprintZ * turn.world.economy.defaultMetal;
    for (int i = 0; i < tries; ++i) {
        const auto away = static_cast<float>(dice.below(toInt32(reach)));
        Cell first = firstCellNear(dice.around(centre, away));
        first.x = snap(first.x, lattice.pitchX, lattice.offsetX, type.footprintX);
        first.z = snap(first.z, lattice.pitchZ, lattice.offsetZ, type.footprintZ);
        if (metalUnder(first) <= mostMetal && accepts(siteAt(first))) return siteAt(first);
    }
    return std::nullopt;
}

std::optional<Point> SiteSearch::inRings() {
    constexpr float spacing = 48, lane = 48;
    const SiteBox map{0, 0, turn.mapSize().x, turn.mapSize().z};
    // On land the lattice does that. Without it a commander on the sea floor would wall himself in.
    const auto leavesLane = [&](Point site) {
        return !boxOf(site, type).grown(lane).overlapsAny(sitePlanOf(turn).bodies);
    };
    for (; nextRing <= std::min(reach, widestRing); nextRing += spacing) {
        const std::int32_t count = std::max(8, toInt32(nextRing * fullTurn / spacing));
        for (std::int32_t i = 0; i < count; ++i) {
            const float angle = static_cast<float>(i) * fullTurn / static_cast<float>(count);
            const Cell first =
                firstCellNear(centre + Point{detmath::cos(angle), detmath::sin(angle)} * nextRing);
            if (map.contains(siteAt(first)) && mayBeDeepEnough(first) && leavesLane(siteAt(first)) &&
                accepts(siteAt(first)))
                return siteAt(first);
        }
    }
    return std::nullopt;
}

Cell SiteSearch::firstCellNear(Point at) const {
    const auto first = [](float middle, std::int32_t side) {
        return (toInt32(middle) - (side - 1) * cellSize / 2) >> 4;
    };
    return {first(at.x, type.footprintX), first(at.z, type.footprintZ)};
}

std::int32_t SiteSearch::metalUnder(Cell first) const {
    std::int32_t sum = 0;
    for (std::int32_t z = first.z; z < first.z + type.footprintZ; ++z)
        for (std::int32_t x = first.x; x < first.x + type.footprintX; ++x)
            sum += cellMetal(turn.world, {x, z});
    return sum;
}

// A look at one cell rules out dry land, which is most of every ring.
bool SiteSearch::mayBeDeepEnough(Cell first) const {
    const sim::Terrain& terrain = turn.world.terrain;
    const std::size_t letter = type.yardMap.empty() ? 0 : type.yardMap.find_first_not_of('.');
    if (isMobile(type) || letter == std::string::npos || terrain.heights.empty()) return true;
    const auto offset = static_cast<std::int32_t>(letter);
    const Cell probe{first.x + offset % type.footprintX, first.z + offset / type.footprintX};
    return !terrain.landNav.contains(probe) ||
           terrain.heights[terrain.landNav.indexOf(probe)] <= terrain.seaLevel - type.minWaterDepth;
}

// The cheap tests come first.
bool SiteSearch::accepts(Point site) {
    constexpr float avoidedRadius = 96;
    if (!canPlace(turn.world, &type, site.x, site.z) || reachesOverRim(site)) return false;
    if (!turn.temper.smart) return true;
    if (!turn.temper.aggressive && !isPeaceful(turn, site)) return false;
    // He would be on his way there and back for as long as the enemy stays.
    if (turn.temper.wary && builder.type->commander && duellistNear(turn, site)) return false;
    const auto isNear = [&](const Builders::AvoidedSite& avoided) {
        return turn.now < avoided.until && distance(avoided.site, site) < avoidedRadius;
    };
    const SiteBox body = boxOf(site, type);
    return std::ranges::none_of(turn.brain.builders.avoidSites, isNear) &&
           !body.overlapsAny(sitePlanOf(turn).keepOut) &&
           sim::build::buildSiteReachable(turn.world, builder.id, type, site.x, site.z) &&
           (!isFactory(known) || factoryHasRoom(site)) && leavesExitsOpen(body);
}

// Buildings may stand where the rim of the map lets no unit begin. A factory would never make anything there.
bool SiteSearch::reachesOverRim(Point site) const {
    return isFactory(known) && std::ranges::any_of(known.menu, [&](const KnownType* product) {
               const UnitType& made = *product->type;
               return isMobile(made) &&
                      isOffLimits(turn.world.terrain, cellsAround(site, made.footprintX, made.footprintZ));
           });
}

bool SiteSearch::factoryHasRoom(Point site) {
    constexpr std::int32_t smallPond = 300;  // cells; it has to do once no wider water has been found
    for (const SiteBox& box : zoneOf(turn, site, known))
        if (box.overlapsAny(sitePlanOf(turn).bodies)) return false;
    return std::ranges::all_of(exitOutputs(turn, known), [&](const UnitType* product) {
        FloodQuery query{.walker = *product, .at = site, .factory = &type};
        if (known.sites.failuresAtSea != 0) query.limit = smallPond;
        return !(isWaterBound(type) && liesInPond(*product, site)) && leadsOut(turn, query);
    });
}

// The rings cross a pond in hundreds of sites, and one flood answers for all of them.
bool SiteSearch::liesInPond(const UnitType& ship, Point site) {
    const sim::NavGrid& grid = navFor(turn.world.terrain, &ship);
    const std::int32_t region = grid.empty() ? -1 : grid.components(bodySize(ship)).componentAt(cellAt(site));
    if (region < 0) return false;
    const auto [answer, isNew] = ponds.try_emplace({&ship, region});
    if (isNew) answer->second = !roomBeyond(turn, {.walker = ship, .at = site}, cellAt(site));
    return answer->second;
}

bool SiteSearch::leavesExitsOpen(const SiteBox& body) {
    constexpr float neighbourhood = 384;
    constexpr std::int32_t forecourtCells = 150;
    const auto letsOut = [&](FactorySlot& factory, std::optional<SiteBox> planned) {
        return std::ranges::all_of(
            exitOutputs(turn, turn.brain.types.of(*factory.type)), [&](const UnitType* product) {
                std::vector<WayOut>& ways = factory.waysOut[product];
                if (std::ranges::any_of(
                        ways, [&](const WayOut& way) { return !planned || !planned->overlapsAny(way); }))
                    return true;
                WayOut way;
                const bool isOpen = leadsOut(turn,
                                             {.walker = *product,
                                              .at = factory.at,
                                              .factory = factory.type,
                                              .planned = planned,
                                              .limit = forecourtCells},
                                             &way);
                if (isOpen && !way.empty()) ways.push_back(std::move(way));
                return isOpen;
            });
    };
    for (FactorySlot& factory : sitePlanOf(turn).factories) {
        if (!boxOf(factory.at, *factory.type).grown(neighbourhood).overlaps(body) ||
            factory.hasExit == false || letsOut(factory, body))
            continue;
        // A factory that is walled in already has nothing to lose.
        if (!factory.hasExit) factory.hasExit = letsOut(factory, std::nullopt);
        if (*factory.hasExit) return false;
    }
    return true;
}

Lattice drawLattice(Dice& dice, std::int32_t pitchChoices) {
    Lattice made;
    made.pitchX += dice.below(pitchChoices);
    made.pitchZ += dice.below(3);
    made.offsetX = dice.below(made.pitchX) - made.pitchX / 2;
    made.offsetZ = dice.below(made.pitchZ) - made.pitchZ / 2;
    return made;
}

}  // namespace vh::ai
