/*
 * Tells units that are merely slow from units that are stuck. On every 30th tick look() asks of
 * each finished, living unit whether it has something to do and whether it has got on since its
 * record was last renewed. A unit that stays busy without progress for longer than its kind of
 * stall allows is counted and, unless it is merely jammed, printed. The records belong to one
 * match, so each match needs its own watch, while the totals belong to the caller and add up over
 * many.
 */
#pragma once

#include "sim/navigator/steering/step.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <array>
#include <cstdio>
#include <map>
#include <string>

namespace vh::bench {

// Finds units that have something to do and get nowhere with it. Each is reported once.
class StallWatch {
  public:
    // The values index names, the counts and patience, so their order must agree. Jam has no
    // patience of its own: report() turns an endless order into it.
    enum Stall { BlockedFactory, UnfinishedBuilding, EndlessOrder, Jam, Kinds };
    static constexpr const char* names[] = {"blocked factory", "builder that never finishes",
                                            "order that never ends", "unit jammed in a crowd"};
    using Counts = std::array<int, Kinds>;

    // Keeps a reference to the totals, which must outlive the watch.
    StallWatch(std::string matchName, Counts& totals) : match(std::move(matchName)), counts(totals) {}

    void look(const sim::World& world) {
        if (world.clock.tick % 30 != 0) return;
        for (const sim::Unit& unit : world.roster.units) {
            if (!unit.alive() || unit.underConstruction) continue;
            Record& record = records[unit.id];
            const std::optional<Stall> stall = suspicionOf(world, unit);
            // getsOn() stands first because it also updates the record, and must do so even for a
            // unit with nothing to do. The flag is exchanged only once patience has run out. A
            // motionless order last renewed at tick 0 is reported at tick 5430, the first look
            // after more than 5400 ticks.
            if (getsOn(world, unit, record) || !stall) record.since = world.clock.tick;
            else if (world.clock.tick - record.since > patience[*stall] &&
                     !std::exchange(record.reported, true))
                report(world, unit, *stall);
        }
    }

  private:
    // A builder is given less than the brain gives it, or the brain would hide the fault.
    static constexpr std::uint32_t patience[] = {3600, 2400, 5400};

    struct Record {
        sim::Fixed x, z;
        float buildLeft = 0;
        std::uint32_t since = 0;
        bool reported = false;
    };

    // A waiting production queue goes before any order. A factory whose owner may not own another
    // unit is not blocked by that queue, and a patrol is left out because it has no end to reach.
    static std::optional<Stall> suspicionOf(const sim::World& world, const sim::Unit& unit) {
        if (!unit.factory.productionQueue.empty() && sim::units::mayOwnAnother(world, unit.owner))
            return BlockedFactory;
        const sim::Order* const order = currentOrder(unit);
        if (!order || order->patrol) return std::nullopt;
        return order->buildType ? UnfinishedBuilding : EndlessOrder;
    }

    // Waiting for metal or energy counts as work.
    static bool getsOn(const sim::World& world, const sim::Unit& unit, Record& record) {
        constexpr std::int64_t samePlace = 64;
        // The stored place moves only after more than 64 units, so slow progress adds up: at 10
        // units a look, the seventh look counts as getting on.
        if (distanceSq(unit.x, unit.z, record.x, record.z) > samePlace * samePlace) {
            record.x = unit.x;
            record.z = unit.z;
            return true;
        }
        const sim::Unit* const work =
            world.unit(unit.factory.childId != 0 ? unit.factory.childId : unit.work.buildTarget);
        const float left = work ? work->site.buildLeft : 0;
        // The exchange comes first so that the build progress is stored whatever the other tests
        // say. Any change of it counts, including a switch to another piece of work with a
        // different remainder.
        return std::exchange(record.buildLeft, left) != left || unit.account.metalShortfall > 0 ||
               unit.account.energyShortfall > 0 || unit.work.reclaimTarget != 0 ||
               unit.work.repairTarget != 0 || std::ranges::max(unit.weapons.reloadLeft) > 0;
    }

    // Without the group navigator, an order in a crowd may wait for as long as the neighbours stay.
    static bool standsInCrowd(const sim::World& world, const sim::Unit& unit) {
        constexpr std::int64_t near = 72;
        return std::ranges::any_of(world.roster.units, [&](const sim::Unit& other) {
            return &other != &unit && other.alive() && other.type->maxVelocity > sim::Fixed() &&
                   distanceSq(unit.x, unit.z, other.x, other.z) < near * near;
        });
    }

    void report(const sim::World& world, const sim::Unit& unit, Stall stall) {
        // Jams are counted without a line of their own. look() has already marked the unit as
        // reported, so it is counted just once.
        if (stall == EndlessOrder && !world.navigator && standsInCrowd(world, unit)) {
            ++counts[Jam];
            return;
        }
        ++counts[stall];
        std::printf("  %s, tick %u: %s: %s %d at %d,%d", match.c_str(), world.clock.tick, names[stall],
                    unit.type->name.c_str(), unit.id, unit.x.floorInt(), unit.z.floorInt());
        if (const sim::Order* const order = currentOrder(unit)) {
            const sim::Unit* const target = world.unit(order->targetId);
            std::printf(", order of kind %d from tick %u to %d,%d%s%s, %d steps refused",
                        static_cast<int>(queuedKind(*order)), order->issueTick, order->x.floorInt(),
                        order->z.floorInt(),
                        target            ? " on "
                        : order->goalArea ? " to park"
                                          : "",
                        target ? target->type->name.c_str() : "", unit.motion.blockedSteps);
        }
        // Only a world with the group navigator has members, and a unit may be missing among them.
        if (const sim::nav::Member* const member =
                world.navigator ? world.navigator->core.members.find(unit.id) : nullptr)
            std::printf(", %s since tick %u%s", whyName(member->why), member->progressTick,
                        member->cutOff ? ", cut off" : "");
        // Ends the line that the calls above have built up, even when there is nothing to add.
        std::puts(unit.paralysisTicks > 0 ? ", paralysed" : "");
    }

    std::string match;
    Counts& counts;
    std::map<std::int32_t, Record> records;
};

}  // namespace vh::bench
