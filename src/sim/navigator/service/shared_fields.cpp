#include "sim/navigator/service/shared_fields.h"

#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/ground/soft.h"
#include "sim/navigator/service/group_search.h"
#include "sim/navigator/service/traffic.h"

#include <algorithm>
#include <cstddef>

namespace vh::sim::nav {
namespace {

constexpr Tick sharedTicks = 30;  // After that the standing units that it goes round are too old.

// What a group asks of another's field.
class Wish {
  public:
    Wish(const World& w, const Group& asker, const RoutePlan& wanted)
        : world(w), nav(*w.navigator), group(asker), plan(wanted) {}

    bool metBy(const Field& field) const {
        return field.staticEpoch == nav.ground.staticEpoch &&
               world.clock.tick - field.startTick <= sharedTicks && seesSameUnits(field) &&
               field.seeds == group.seeds && coversPlan(field) &&
               field.avoid == fieldAvoid(group, nav.ground.planes[at(group.plane)]) && hasSameTolls(field);
    }

  private:
    // The key matters only when some standing unit carries it.
    bool seesSameUnits(const Field& field) const {
        const std::uint64_t key = softKeyOf(group);
        const bool keyListed = nav.soft.goalKeySet.contains(key);
        return (field.softKey == softOff) == (key == softOff) && field.keyListed == keyListed &&
               (!keyListed || field.softKey == key);
    }

    bool coversPlan(const Field& field) const {
        switch (plan.mode) {
            case FieldMode::Window:
                return field.mode == FieldMode::Window && field.window.holds(plan.window);
            case FieldMode::Corridor:
                return field.mode == FieldMode::Corridor
                           ? coversCorridor(field)
                           : field.mode == FieldMode::Window && field.window.holds(plan.window);
            case FieldMode::Chain:
                break;
        }
        const auto hasValue = [&](const Traveller& one) { return field.cellAt(one.cell) != unreached; };
        return field.mode == FieldMode::Chain && field.complete &&
               std::ranges::all_of(travellersOf(world, group), hasValue);
    }

    bool coversCorridor(const Field& field) const {
        const std::int32_t shift = field.tileShift;
        std::size_t sector = 0;
        for (std::int32_t z = plan.window.minZ >> shift; z <= plan.window.maxZ >> shift; ++z) {
            for (std::int32_t x = plan.window.minX >> shift; x <= plan.window.maxX >> shift; ++x) {
                if (plan.sectorMask[sector++] == 0) continue;
                const Box cells = Box{x << shift, z << shift, ((x + 1) << shift) - 1, ((z + 1) << shift) - 1};
                const Box shared = cells.within(field.window);
                if (shared.empty() || !field.inside(Cell{shared.minX, shared.minZ})) return false;
            }
        }
        return true;
    }

    bool hasSameTolls(const Field& field) const {
        if (field.mode == FieldMode::Chain) return true;
        if (group.hasSoftKey && group.memberCount() >= smallestTrafficGroup && !field.chargeBoth)
            return false;
        return field.charges == openingCharges(nav.openings, group, plan.window);
    }

    const World& world;
    const Navigator& nav;
    const Group& group;
    const RoutePlan& plan;
};

}  // namespace

void ageFreshFields(Routes& routes, Tick now) {
    auto& fresh = routes.freshFields;
    while (!fresh.empty() && now - fresh.front().startTick > sharedTicks) fresh.pop_front();
}

const Field* sharedField(const World& world, const Group& group, const RoutePlan& plan) {
    const Navigator& nav = *world.navigator;
    const auto filed = nav.routes.fieldIndex.find({group.plane, seedsKey(group.seeds)});
    if (filed == nav.routes.fieldIndex.end()) return nullptr;
    const Wish wish(world, group, plan);
    const Field* unfinished = nullptr;
    for (const std::int32_t id : filed->second) {
        if (id == group.id) continue;
        const Group& other = nav.core.groups[id];
        for (const Field* field : {nav.routes.field(other.field), nav.routes.field(other.nextField)}) {
            if (!field || (unfinished && !field->readable()) || !wish.metBy(*field)) continue;
            if (field->readable()) return field;
            unfinished = field;
        }
    }
    return unfinished;
}

}  // namespace vh::sim::nav
