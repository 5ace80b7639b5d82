/*
 * Grows a field in slices of work and stops as soon as the cells that its users need are final.
 * growAsNeeded alternates between Coverage, which checks demands, crowds, ring and members, and
 * advance, which expands the field. Coverage holds references and cursors into the group and the
 * field, so it is made anew for each call. wantsWholeField singles out the groups for which such
 * an early stop is not enough.
 */
#include "sim/navigator/service/lazy_growth.h"

#include "sim/membership/kinds.h"
#include "sim/membership/listing.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/expansion.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/fields/seeds.h"

#include <algorithm>
#include <cstddef>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr std::uint64_t sliceWork = 4096;  // Between two looks at whether it is enough.

// A cell outside the field counts as met, as waiting for it would keep the field growing until it
// was complete.
bool isMet(const Field& field, CellIndex cell, std::uint32_t margin) {
    return !field.inside(cell) || field.ahead(cell, margin);
}

// Tells whether a growing field is far enough. What is final stays so, so each look goes on where the last
// one stopped.
class Coverage {
  public:
    Coverage(const World& w, const Group& served, Field& grown)
        : world(w),
          nav(*w.navigator),
          group(served),
          field(grown),
          plane(nav.ground.planes[at(served.plane)]),
          nextCrowd(served.areaSizes.begin()) {}

    // Demands count on each call, but crowds, ring and members only until the field first becomes
    // usable.
    bool suffices() { return demandsMet() && (field.usable || (crowdsMet() && ringMet() && membersMet())); }

  private:
    bool demandsMet() {
        for (; nextDemand < field.demands.size(); ++nextDemand)
            if (!isMet(field, field.demands[nextDemand].cell, field.demands[nextDemand].margin)) return false;
        field.clearDemands();
        return true;
    }

    bool crowdsMet() {
        if (!policy(group.missionKind).shares || group.cutOff) return true;
        for (; nextCrowd != group.areaSizes.end(); ++nextCrowd) {
            const auto [seed, units] = *nextCrowd;
            // A cell behind the goal comes up only when the bound has grown by twice its distance.
            const auto margin = 2 * diagonalCost * static_cast<std::uint32_t>(crowdRadius(plane, units) + 4);
            // With a crowd radius of 6 the margin is 2 * (6 + 4) = 20 diagonal steps. A seed with
            // a single unit needs no such room.
            if (units > 1 && !isMet(field, seed, margin)) return false;
        }
        return true;
    }

    bool ringMet() {
        for (; nextPlace < group.ring.cells.size(); ++nextPlace) {
            const CellIndex cell = group.ring.cells[nextPlace];
            // A place that is proven unreached passes too, or one walled-off place would hold the
            // group up until the field was complete.
            if (!field.settled(cell) && !provenUnreached(nav, field, plane, groupComp(group, plane), cell))
                return false;
        }
        return true;
    }

    bool membersMet() {
        const std::int32_t size = std::max(plane.footprintX, plane.footprintZ);
        for (; nextMember < group.members.size(); ++nextMember) {
            const Member& member = nav.core.members[group.members[nextMember]];
            const Unit* const unit = world.unit(member.unit);
            if (!unit || member.goalCell == noCell || member.state == MemberState::Done ||
                member.state == MemberState::Trapped)
                continue;
            const Cell cell = cellOf(*unit);
            if (field.inside(cell) &&
                !field.ahead(cell, memberMargin(&nav.core.points[member.point], member.missionKind, size)))
                return false;
        }
        return true;
    }

    const World& world;
    const Navigator& nav;
    const Group& group;
    Field& field;
    const Plane& plane;
    decltype(Group::areaSizes)::const_iterator nextCrowd;
    std::size_t nextDemand = 0, nextPlace = 0, nextMember = 0;
};

// Unlike demandsMet, which stops at the first unmet demand, this takes met ones out from anywhere
// in the list. Erasing shifts the rest, so the index by cell is rebuilt: when the second of three
// goes, the third moves from 2 to 1.
void dropMetDemands(Field& field) {
    const auto met = [&](const Field::Demand& demand) { return isMet(field, demand.cell, demand.margin); };
    if (std::erase_if(field.demands, met) == 0) return;
    field.demandIndex.clear();
    for (std::size_t i = 0; i < field.demands.size(); ++i) field.demandIndex[field.demands[i].cell] = i;
}

}  // namespace

bool wantsWholeField(const Navigator& nav, const Group& group, const Field& field) {
    if (field.onRoute || field.mode == FieldMode::Chain) return true;
    // The order matters: a field that is on route or a chain is wanted whole even while pauseAll
    // is set, whereas pauseAll overrules the policies below.
    if (nav.tuning.pauseAll) return false;
    const Policy& rules = policy(group.missionKind);
    // A few attackers need no more than their own way and their ring.
    if (rules.follows) return group.memberCount() >= crowdSize;
    if (!rules.shares || group.cutOff) return false;
    const auto inCrowd = [&](std::int32_t id) { return partRefs(nav, nav.core.members[id]) >= crowdSize; };
    return group.members.size() > group.targetCounts.size() || std::ranges::any_of(group.members, inCrowd);
}

std::uint64_t growAsNeeded(World& world, Group& group, Field& field, std::uint64_t allowance) {
    Coverage coverage(world, group, field);
    std::uint64_t work = 0;
    while (!field.complete) {
        // Coverage is looked at before the allowance, so a field that is already far enough
        // becomes usable even with an allowance of 0.
        if (coverage.suffices()) {
            field.usable = true;
            group.listedSerial = field.serial;
            listGroup(world, group);
            break;
        }
        if (work >= allowance) {
            dropMetDemands(field);
            break;
        }
        // The check above keeps the subtraction from wrapping. An allowance of 10000 gives slices
        // of 4096, 4096 and 1808 when each is used up exactly.
        work += advance(world, field, std::min(allowance - work, sliceWork));
    }
    return work;
}

}  // namespace vh::sim::nav
