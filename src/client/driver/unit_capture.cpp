/*
 * Translates one unit of the World into the record from which it is drawn. A record can still hold
 * what an earlier use left in it, so the helpers overwrite or clear their fields even where there
 * is nothing to show. write() copies state, work and orders first, then has the motion captured
 * against the record of the previous frame, and treats the wreck last. That order matters, because
 * a wreck corrects the height and bank that the motion has just written.
 */
#include "client/driver/unit_capture.h"

#include "client/driver/motion_capture.h"
#include "sim/economy/stockpile.h"
#include "sim/navigator/navigator.h"
#include "sim/planes/terrain.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>

namespace vh::client {

namespace {

using sim::Unit;
using sim::World;

constexpr std::int32_t fadeTicks = 60;  // A wreck that rots away fades and sinks for so long.

float seconds(std::int32_t ticks) { return static_cast<float>(ticks) * tickSeconds; }

void copyState(const World& world, const Unit& unit, UnitR& r) {
    r.health = unit.health.toFloat();
    // -1 marks the living, so 0 can mean a unit that has died in this very tick.
    r.deadSeconds = unit.alive() ? -1 : seconds(unit.deathAge);
    r.carrierId = unit.carrierId;
    r.carrierPiece = unit.carrierPiece;
    r.commandable = unit.selectable;
    r.cloaked = unit.cloaked;
    r.cloakWanted = unit.sight.cloakWanted;
    r.active = sim::isOn(world, unit);
    r.autoRepair = unit.flight.autoRepair;
    r.script = sim::scriptGetWords(world, unit.id);
    r.yardOpen = r.script.yardOpen;

    r.kills = unit.hits.kills;
    r.energyMade = unit.account.lastEnergyMade, r.energyUsed = unit.account.lastEnergyUsed;
    r.metalMade = unit.account.lastMetalMade, r.metalUsed = unit.account.lastMetalUsed;
    r.squad = unit.squad;
    r.stance = unit.standing.stance;
    r.moveOrders = unit.standing.moveOrder;
    r.fireOrders = unit.standing.fireOrder;
    r.waitSeconds = seconds(unit.paralysisTicks);
    const std::int32_t countdown = unit.hits.selfDestructTimer;
    // Only -1 means that no countdown runs. Other negative values become 0 seconds, or they could
    // be taken for that mark.
    r.selfDestructSeconds = countdown == -1 ? -1 : seconds(std::max(countdown, 0));
    // Compared first, so that a name that has not changed is not copied for each frame.
    if (r.displayName != unit.scenarioName) r.displayName = unit.scenarioName;

    r.passengers.clear();
    // The list alone is not proof: an id may belong to a unit that is gone or has another carrier
    // by now. Only those that name this unit as their carrier are taken.
    for (const std::int32_t id : unit.transport.attached)
        if (const Unit* const aboard = world.unit(id); aboard && aboard->carrierId == unit.id)
            r.passengers.push_back(id);
}

// Only the first weapon's stockpile goes into the record.
void copyStock(const Unit& unit, UnitR& r) {
    r.stock = unit.weapons.stockpile[0];
    r.stockQueued = sim::stockpile::queuedStock(unit, 0);
    r.stockProgress = sim::stockpile::stockProgress(unit, 0);
}

void copyDance(const World& world, const Unit& unit, UnitR& r) {
    r.disco = r.headbang = false;
    // A negative owner becomes a huge number in the cast and fails the same test as one that is
    // too large.
    if (!unit.alive() || static_cast<std::size_t>(unit.owner) >= world.roster.players.size()) return;
    const sim::PlayerStats& stats = world.roster.players[static_cast<std::size_t>(unit.owner)].stats;
    // The search halves the list, so the dancers must be sorted by id. One flag at most is set, as
    // the kind of dance picks between the two.
    if (std::ranges::binary_search(stats.dancers, unit.id)) (stats.danceKind ? r.disco : r.headbang) = true;
}

// Until somebody has worked on it, a site says nothing of its progress but by its health, which begins at 5
// %.
float buildLeftOf(const Unit& unit) {
    if (unit.site.buildStarted) return std::clamp(unit.site.buildLeft, 0.0f, 1.0f);
    // With a maximum of 1000, a health of 50 gives 1, nothing built, and 525 gives (0.525 - 0.05)
    // / 0.95 = 0.5, half left. A maximum of 0 counts as 1, which avoids a division by zero.
    const float health = unit.health.toFloat() / static_cast<float>(std::max(unit.type->maxDamage, 1));
    return 1 - std::clamp((health - 0.05f) / 0.95f, 0.0f, 1.0f);
}

void copyWork(const World& world, const Unit& unit, UnitR& r) {
    r.underConstruction = unit.underConstruction;
    r.building = unit.site.siteWorked;
    r.buildStarted = unit.site.buildStarted;
    r.buildLeft = unit.underConstruction ? buildLeftOf(unit) : 0;
    r.yardId = unit.underConstruction && unit.site.buildPiece >= 0 ? unit.site.yardHostId : 0;

    const sim::UnitWork& work = unit.work;
    r.helpTarget = work.buildTarget;
    r.reclaimTarget = work.reclaimTarget;
    r.repairTarget = work.repairTarget;
    r.nanoTarget = work.abilityTarget;
    // For aircraft the work done in this tick decides, for all others the state of their work
    // animation.
    r.working = unit.type->canFly ? work.workedThisTick : work.workAnimOn;
    r.emitCount = work.sprayPulses;
    // Only builders and what they build have such orders, and a queue is many cache lines away.
    r.orderUnit =
        unit.type->builder && !unit.orders.empty() ? std::max(sim::currentOf(unit).workTarget, 0) : 0;

    const sim::UnitFactory& factory = unit.factory;
    r.buildTarget = factory.childId;
    r.producing = factory.repeatType;
    // The counter holds parts of a tick in 65536ths: 30 ticks and a counter of 32768 make 30.5
    // ticks, then turned into seconds.
    r.workSeconds = seconds(factory.productionTicks) + factory.yardCounter / 65536.0f * tickSeconds;

    // A site that the unit helps with goes before the one it produces itself. An id of 0 names
    // none, and a site that has vanished gives null, so the flag becomes false.
    const std::int32_t siteId = r.helpTarget ? r.helpTarget : r.buildTarget;
    const Unit* const site = siteId ? world.unit(siteId) : nullptr;
    r.targetBuilding = site && site->underConstruction && site->site.siteWorked;
}

// The names in the initializer must stay in the order in which RenderOrder declares its fields, or
// it does not compile. Positions are passed on as raw fixed-point numbers, without rounding.
RenderOrder renderOrderOf(const sim::Order& order) {
    RenderOrder r{.x = order.x.raw(),
                  .z = order.z.raw(),
                  .requestX = order.moveGoalX.raw(),
                  .requestZ = order.moveGoalZ.raw(),
                  .x2 = order.siteX.raw(),
                  .z2 = order.siteZ.raw(),
                  .buildType = order.buildType,
                  .targetId = order.targetId,
                  .reclaimTarget = order.reclaimTarget,
                  .repairTarget = order.repairTarget,
                  .issueTick = order.issueTick,
                  .shown = order.base,
                  .load = order.load,
                  .unload = order.unload,
                  .fight = order.fight,
                  .patrol = order.patrol,
                  .guard = order.guard,
                  .resurrect = order.resurrect,
                  .capture = order.capture,
                  .dgun = order.dgun,
                  .suppress = order.suppress,
                  .autoAttack = order.autoAttack,
                  .scripted = keepsStill(order),
                  .hasSpot = static_cast<bool>(order.reclaimArea),
                  .hasSite = order.buildType != nullptr};
    // An order for an area uses the same four fields for its two corners, and so replaces the
    // place and the site that were set above. The requested goal stays.
    if (order.reclaimArea) {
        const sim::ReclaimArea& area = *order.reclaimArea;
        r.x = area.x0.raw(), r.z = area.z0.raw();
        r.x2 = area.x1.raw(), r.z2 = area.z1.raw();
        r.inArea = static_cast<int>(area.areaState) > 1;
    }
    return r;
}

// Appends only; the caller has to empty the target first.
void convert(const std::vector<sim::Order>& orders, std::vector<RenderOrder>& out) {
    for (const sim::Order& order : orders) out.push_back(renderOrderOf(order));
}

// The order of a navigated unit names the middle of its crowd; only the navigator knows the unit's own place.
std::optional<sim::nav::Position> destinationOf(const World& world, const Unit& unit) {
    // For a navigated unit this answer is final, even when it is empty. Others use the first order
    // marked as base, and only if they live and that order leads somewhere.
    if (sim::nav::supports(world, unit)) return sim::nav::destinationOf(world, unit.id);
    const auto current = std::ranges::find(unit.orders, true, &sim::Order::base);
    if (!unit.alive() || current == unit.orders.end() || !hasDestination(*current)) return std::nullopt;
    return sim::nav::Position{current->x, current->z};
}

void copyOrders(const World& world, const ViewerFacts& viewerFacts, const Unit& unit, UnitR& r) {
    const bool own = unit.owner == viewerFacts.localPlayer;
    r.buildQueue.clear();
    // Allies may see what a factory has queued, but not the orders below, which are for the owner
    // and for those who watch.
    if (!unit.factory.productionQueue.empty() &&
        (own || viewerFacts.watches() || world.allied(unit.owner, viewerFacts.viewer())))
        r.buildQueue = unit.factory.productionQueue;

    // Cleared before the return, so that a viewer without the right to these orders finds empty
    // lists and not those of an earlier use.
    r.orders.clear();
    r.rallyOrders.clear();
    r.hasDestination = false;
    if (!own && (!viewerFacts.watches() || viewerFacts.benchmarkMode)) return;
    convert(unit.orders, r.orders);
    convert(unit.standing.rallyOrders, r.rallyOrders);

    const std::optional<sim::nav::Position> destination = destinationOf(world, unit);
    if (!destination) return;
    r.hasDestination = true;
    r.destX = destination->x.toFloat();
    r.destZ = destination->z.toFloat();
}

// The World leaves who dies in the air at the height and in the bank of its last flight. Its wreck has
// fallen.
void layDown(const World& world, const Unit& unit, UnitR& r) {
    // The surface is the higher of ground and sea. With ground at 30 and sea at 75, a wreck at 200
    // comes down to 75, while one at 40 stays there: the minimum never lifts it.
    const std::int32_t surface =
        std::max(sim::groundHeightAt(world.terrain, unit.x, unit.z), world.terrain.seaLevel);
    r.fixY = std::min(r.fixY, sim::Fixed::fromInt(surface).raw());
    // Wrecks of ground units and ships keep the tilt that the motion gave them.
    if (!unit.type->canFly) return;
    r.altitude = sim::Fixed::fromRaw(r.fixY).toFloat();
    r.layer = unit_layer::surface;
    r.pitch = r.roll = 0;
}

// Gives the values of a unit without a wreck, where 255 is fully opaque. Living units need this
// too, as their record may have held a dead one.
void clearWreck(UnitR& r) {
    r.corpseShown = r.hasSink = false;
    r.corpseCellX = r.corpseCellZ = r.corpseFootX = r.corpseFootZ = 0;
    r.sinkAlpha = r.fadeAlpha = 255;
    r.sinkDepth = r.fadeSink = 0;
}

void copyWreck(const World& world, const Unit& unit, UnitR& r) {
    const sim::UnitDeath& death = unit.death;
    r.corpseDef = death.corpseFeature;
    // The end is not included: with a script that ends at 30 and a corpse tick of 300, the wreck
    // is shown at ages 30 to 299.
    r.corpseShown = unit.deathAge >= death.deathScriptEnd && unit.deathAge < death.corpseTick;
    if (r.corpseShown) layDown(world, unit, r);

    if (const auto found = world.combat.corpseSinks.find(unit.id); found != world.combat.corpseSinks.end()) {
        const sim::CorpseSink& sink = found->second;
        r.hasSink = true;
        r.sinkDepth = sink.height.toFloat();
        // Clamped before the cast, because a float outside the range of the byte would be
        // undefined there.
        if (sink.sinking) r.sinkAlpha = static_cast<std::uint8_t>(std::clamp(sink.fade, 0.0f, 1.0f) * 255);
    }
    const std::int32_t left = std::max(death.corpseTick - unit.deathAge, 0);
    // With a corpse tick of 300 and an age of 285, 15 ticks are left: the alpha is 15 * 255 / 60 =
    // 63 and the wreck has sunk by 45 * 0.125 = 5.625. A wreck that never rots is left out, as is
    // one that is gone already.
    if (death.corpseTick != sim::neverTick && !death.corpseGone && left < fadeTicks) {
        r.fadeAlpha = static_cast<std::uint8_t>(left * 255 / fadeTicks);
        r.fadeSink = static_cast<float>(fadeTicks - left) * 0.125f;
    }
    // A corpse of -1 becomes a huge index and ends here, with the cells still 0 from clearWreck().
    if (static_cast<std::size_t>(r.corpseDef) >= world.terrain.featTypes.size()) return;
    const sim::FeatType& wreck = world.terrain.featTypes[static_cast<std::size_t>(r.corpseDef)];
    // The first cell follows from the footprint of the unit, but the size comes from the wreck,
    // which may differ.
    r.corpseCellX = sim::firstCell(unit.x, unit.type->footprintX) + unit.type->corpseOffsetX;
    r.corpseCellZ = sim::firstCell(unit.z, unit.type->footprintZ) + unit.type->corpseOffsetZ;
    r.corpseFootX = wreck.footprintX;
    r.corpseFootZ = wreck.footprintZ;
}

}  // namespace

void UnitCapture::write(const Unit& unit, UnitR& record) const {
    record.type = unit.type;
    record.id = unit.id;
    record.owner = unit.owner;
    record.stamp = frame.stamp;
    // Without a type only the four fields above are current. Readers must look at the type before
    // they use the rest.
    if (!unit.type) return;

    copyState(world, unit, record);
    copyStock(unit, record);
    copyDance(world, unit, record);
    copyWork(world, unit, record);
    copyOrders(world, viewerFacts, unit, record);

    const UnitR* const before = previous ? previous->unit(unit.id) : nullptr;
    // An id may have passed to a unit of another type. Its motion then starts afresh, and is not
    // compared with that of a stranger.
    const bool continues = before && before->type == unit.type;
    captureMotion(world, unit, {continues ? before : nullptr, continues ? previous->tick : 0}, record);

    record.corpseFrom = unit.death.deathScriptEnd;
    record.corpseGone = unit.death.corpseGone;
    record.deathKind = static_cast<std::uint8_t>(unit.death.deathCause);
    record.deathSeverity = unit.death.wreckSeverity;
    // What the type would leave behind; for a dead unit copyWreck() replaces it with what this
    // death really left. A type beyond the table gets -1, no corpse.
    record.corpseDef = unit.type->index < corpseOfType.size() ? corpseOfType[unit.type->index] : -1;
    clearWreck(record);
    if (!unit.alive()) copyWreck(world, unit, record);
}

}  // namespace vh::client
