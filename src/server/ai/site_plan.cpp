#include "server/ai/site_plan.h"

#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

std::int32_t longerSide(const UnitType& type) { return std::max(type.footprintX, type.footprintZ); }

// Returns whether it is a factory.
bool addBuilding(Turn& turn, SitePlan& plan, const UnitType& type, Point at) {
    const KnownType& known = turn.brain.types.of(type);
    plan.bodies.push_back(boxOf(at, type));
    if (!isFactory(known)) {
        plan.keepOut.push_back(plan.bodies.back());
        return false;
    }
    for (const SiteBox& box : zoneOf(turn, at, known)) plan.keepOut.push_back(box);
    return true;
}

bool isOnItsWayToBuild(const Unit* builder, const UnitType* type) {
    return builder && builder->work.buildTarget == 0 &&
           std::ranges::find(builder->orders, type, &sim::Order::buildType) != builder->orders.end();
}

}  // namespace

SiteBox boxOf(Point at, const UnitType& type) {
    const Point half = centreOf({0, 0, type.footprintX, type.footprintZ});
    return {at.x - half.x, at.z - half.z, at.x + half.x, at.z + half.z};
}

std::vector<SiteBox> zoneOf(const Turn& turn, Point at, const KnownType& factory) {
    constexpr float laneLength = 160;
    constexpr std::int32_t marginCells = 2;
    const SiteBox body = boxOf(at, *factory.type);
    if (!isWaterBound(*factory.type)) {
        const SiteBox margin = body.grown(marginCells * cellSize);
        return {margin, {margin.minX, at.z, margin.maxX, margin.maxZ + laneLength}};
    }
    std::int32_t longestShip = 0;
    for (const UnitType* const product : exitOutputs(turn, factory))
        longestShip = std::max(longestShip, longerSide(*product));
    return {body.grown(static_cast<float>((longestShip + marginCells) * cellSize))};
}

std::vector<const UnitType*> exitOutputs(const Turn& turn, const KnownType& factory) {
    const auto gridOf = [&](const UnitType* type) { return &navFor(turn.world.terrain, type); };
    // Transports are hardly ever built, so any other product goes before them.
    const auto rank = [](const UnitType& type) {
        return std::pair(type.transportCapacity == 0, longerSide(type));
    };
    std::vector<const UnitType*> kept;
    for (const KnownType* const product : factory.menu) {
        const UnitType* const type = product->type;
        if (!isMobile(*type) || type->canFly) continue;
        const auto rival = std::ranges::find(kept, gridOf(type), gridOf);
        if (rival == kept.end()) kept.push_back(type);
        else if (rank(*type) > rank(**rival)) *rival = type;
    }
    return kept;
}

SitePlan& sitePlanOf(Turn& turn) {
    if (turn.sitePlan) return *turn.sitePlan;
    SitePlan& plan = turn.sitePlan.emplace();
    if (!turn.temper.smart) return plan;
    for (const Unit& unit : turn.world.roster.units) {
        if (!unit.alive() || !unit.type || isMobile(*unit.type)) continue;
        if (addBuilding(turn, plan, *unit.type, positionOf(unit)) && unit.owner == turn.brain.player)
            plan.factories.push_back({unit.type, positionOf(unit), !unit.underConstruction});
    }
    for (const auto& [builder, issued] : turn.brain.builders.issued)
        if (isOnItsWayToBuild(turn.living(builder), issued.type)) noteSite(turn, *issued.type, issued.site);
    return plan;
}

void noteSite(Turn& turn, const UnitType& type, Point at) {
    SitePlan& plan = sitePlanOf(turn);
    const SiteBox body = boxOf(at, type);
    plan.notedSites.push_back(body);
    for (FactorySlot& factory : plan.factories)
        for (auto& [product, ways] : factory.waysOut)
            std::erase_if(ways, [&](const WayOut& way) { return body.overlapsAny(way); });
    if (addBuilding(turn, plan, type, at)) plan.factories.push_back({&type, at});
}

bool nearFactory(Turn& turn, Point at, float margin) {
    constexpr float forecourt = 320;
    return std::ranges::any_of(sitePlanOf(turn).factories, [&](const FactorySlot& factory) {
        return distance(at, factory.at) <
               static_cast<float>(longerSide(*factory.type) * cellSize / 2) + forecourt + margin;
    });
}

}  // namespace vh::ai
