#include "sim/navigator/service/field_service.h"

#include "sim/core/prefetch.h"
#include "sim/membership/listing.h"
#include "sim/navigator/fields/chain.h"
#include "sim/navigator/fields/expansion.h"
#include "sim/navigator/fields/prefetch.h"
#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/grid/round_robin.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/service/field_limits.h"
#include "sim/navigator/service/field_start.h"
#include "sim/navigator/service/lazy_growth.h"
#include "sim/navigator/service/shared_fields.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstddef>
#include <limits>
#include <map>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

// All work of one class is done before any of the next. Whatever waits rises by a class in `agingTicks`.
enum NavClass : std::uint8_t {
    Awaited,   // A member stands and waits for it.
    Needed,    // It is some group's only field.
    Foreseen,  // The look-ahead wants a better field.
    Idle,      // Any other better field.
};
constexpr Tick agingTicks = 150;

struct ClassRules {
    std::size_t width;         // How many fields grow at a time.
    std::int32_t maxRefusals;  // After so many refusals for memory, the class only shares fields.
    bool spare;                // It is paid from the spare budget.
};
constexpr std::array<ClassRules, serviceClasses> classRules{
    {{12, 256, false}, {12, 8, false}, {3, 8, true}, {3, 8, true}}};

constexpr std::uint64_t spareBudget = budget::fields / 4;

// A tick has to end in time, so the fields get less the more members there are to move. They are then ready a
// little later, but as many members get on.
std::uint64_t budgetBeside(std::size_t members) {
    constexpr std::uint64_t freeMembers = 2048, workOfMember = 64;
    const std::uint64_t taken = workOfMember * (std::max<std::uint64_t>(members, freeMembers) - freeMembers);
    return std::max(budget::fields - std::min(taken, budget::fields), budget::fields / 4);
}
constexpr std::int32_t maxForeseenStarts = 8;
// While memory is scarce, no more fields are started than these can finish.
constexpr std::size_t maxScarceRefreshes = 5, maxScarceFirstFields = 23;

NavClass aged(NavClass base, Tick waited) {
    return static_cast<NavClass>(base - std::min<Tick>(base, waited / agingTicks));
}

// A field that is to grow in this tick, with the groups that asked for it.
struct Job {
    std::vector<Group*> groups;
    NavClass asked = Idle, served = Idle;
};

// A group that waits for a field to be started. The oldest comes first.
struct Request {
    Tick since = 0;
    std::int32_t group = 0;
    // What tells, without a look at the group, that nothing would come of the request.
    std::optional<std::uint32_t> hint;  // Its seedsHint, unless it may get a ring or has a field.
    bool refused = false;               // It has been refused memory, and may be starving.

    bool operator<(const Request& other) const {
        return std::pair(since, group) < std::pair(other.since, other.group);
    }
};

// How many fields are growing: in the class being served, as replacements, and as first fields.
struct Load {
    std::size_t inClass = 0, refreshes = 0, firstFields = 0;
};

// One tick of the service. Groups are not removed meanwhile, but fields are, so jobs know theirs by serial.
class FieldService {
  public:
    // Some of the budget may have been spent already.
    FieldService(World& w, std::uint64_t whole, std::uint64_t left)
        : world(w),
          nav(*w.navigator),
          routes(nav.routes),
          now(w.clock.tick),
          wholeBudget(whole),
          budget(left) {}

    // Returns the work done, without the debt that it has paid.
    std::uint64_t run() {
        payDebt();
        enlistDemands();
        enlistNeeds();
        enlistUnfinished();
        for (auto& [serial, job] : jobs)
            if (const Field* const field = routes.field(serial))
                job.served = aged(job.asked, now - field->servedTick);
        collectRequests();
        for (const NavClass rank : {Awaited, Needed, Foreseen, Idle}) {
            serveRequests(rank);
            growFields(rank);
        }
        return wholeBudget - budget - debtPaid;
    }

  private:
    bool recent(Tick tick, Tick ticks = 1) const { return now - tick <= ticks; }
    NavClass firstFieldClass(const Group& group) const { return recent(group.demandTick) ? Awaited : Needed; }
    NavClass refreshClass(const Group& group) const {
        if (recent(group.urgeTick)) return Awaited;
        return group.fieldUrgent ? Foreseen : Idle;
    }

    void payDebt() {
        const std::uint64_t amount = std::min({nav.ground.planeDebt, budget, maxPlaneDebt - debtPaid});
        nav.ground.planeDebt -= amount;
        budget -= amount;
        debtPaid += amount;
    }

    void spend(std::uint64_t work, bool fromSpare) {
        budget -= std::min(work, budget);
        if (fromSpare) spare -= std::min(work, spare);
    }

    // What is there to do.

    Job& enlist(Group& group, FieldId field, NavClass rank) {
        Job& job = jobs[field];
        if (std::ranges::count(job.groups, &group) == 0) job.groups.push_back(&group);
        job.asked = std::min(job.asked, rank);
        return job;
    }

    void enlistDemands() {
        for (const std::int32_t id : routes.demandGroups) {
            Group& group = nav.core.groups[id];
            if (!recent(group.demandTick)) routes.demandGroups.erase(id);
            else if (group.nextField == noField && group.field != noField &&
                     !routes.field(group.field)->complete)
                enlist(group, group.field, Awaited);
        }
    }

    void enlistNeeds() {
        for (const std::int32_t id : routes.needGroups) {
            Group& group = nav.core.groups[id];
            const Field* const field = routes.field(group.field);
            if (group.nextField == noField && field && field->usable && !field->demands.empty())
                enlist(group, group.field, Needed);
            else routes.needGroups.erase(id);
        }
    }

    void enlistUnfinished() {
        for (const std::int32_t id : routes.fieldWork) {
            Group& group = nav.core.groups[id];
            const Field *const field = routes.field(group.field), *const next = routes.field(group.nextField);
            if (next && next->complete) {
                finishField(world, group, *next);
                continue;
            }
            const bool growing = field && !field->complete && group.listedSerial != group.field;
            if (growing && field != next) enlist(group, group.field, firstFieldClass(group));
            if (next) enlist(group, group.nextField, refreshClass(group));
            if (!growing && !next) listGroup(world, group);
        }
    }

    // After one order to thousands of units most of them wait for many ticks, so each must cost next to
    // nothing.
    void collectRequests() {
        constexpr std::int32_t lookAhead = 12;
        const auto request = [&](Group& group, NavClass base, std::optional<std::uint32_t> hint) {
            if (group.requestSince == never) group.requestSince = now;
            requests[aged(base, now - group.requestSince)].push_back(
                {group.requestSince, group.id, hint, group.memoryRefusedSince != never});
        };
        for (const std::int32_t id : routes.fieldless) {
            prefetch(nav.core.groups.find(id + lookAhead));
            Group& group = nav.core.groups[id];
            const bool plain = group.missionKind != MissionKind::Attack;
            request(group, firstFieldClass(group),
                    plain ? std::optional(seedsHint(group.plane, group.seedRect)) : std::nullopt);
        }
        for (const std::int32_t id : routes.refreshGroups) {
            Group& group = nav.core.groups[id];
            if (routes.field(group.field)->readable()) request(group, refreshClass(group), std::nullopt);
        }
    }

    // Returns false when no field with such seeds is fresh enough to be shared.
    bool mayShare(std::uint32_t hint) {
        for (; knownFresh < routes.freshFields.size(); ++knownFresh)
            freshHints.set(routes.freshFields[knownFresh].seedsHint % freshHints.size());
        return freshHints[hint % freshHints.size()];
    }

    // In a battle thousands of groups ask for a better field in every tick, and a few get one.
    bool mayGainBySharing(const Group& group) {
        if (group.missionKind != MissionKind::Attack) return mayShare(seedsHint(group.plane, group.seedRect));
        // It may get its ring on the way, and `seedRect` may be larger than the box of a ring.
        return (group.field == noField && !group.ring.built) ||
               mayShare(seedsHint(group.plane, seedBox(group, nav.ground.planes[at(group.plane)])));
    }

    bool wantedWhole(const Job& job, const Field& field) const {
        bool held = false;
        for (const Group* const group : job.groups) {
            if (group->nextField == field.serial) return true;
            if (group->field != field.serial) continue;
            if (wantsWholeField(nav, *group, field)) return true;
            held = true;
        }
        return !held;
    }

    bool hasWork(const Job& job, const Field& field) const {
        return !field.complete && (!field.usable || !field.demands.empty() || wantedWhole(job, field));
    }

    // Starting fields.

    Load loadAt(NavClass rank) const {
        Load load;
        for (const auto& [serial, job] : jobs) {
            const Field* const field = routes.field(serial);
            if (!field || !hasWork(job, *field)) continue;
            load.inClass += job.served == rank;
            const bool isNext = std::ranges::count(job.groups, serial, &Group::nextField) > 0;
            ++(isNext ? load.refreshes : load.firstFields);
        }
        return load;
    }

    // A group that stands, as in a fight, can wait for its better field until it moves again.
    bool refreshPays(const Group& group) const {
        return recent(group.stepTick, 2) || recent(group.boundTick, 2) || group.reseeded ||
               (!routes.field(group.field)->complete && recent(group.demandTick, 2));
    }

    bool stillAsks(Group& group) const {
        if (group.nextField != noField) return false;
        if (group.field == noField) return true;
        if (!group.refreshWanted) return false;
        if (refreshPays(group)) return true;
        group.requestSince = now;
        return false;
    }

    void serveRequests(NavClass rank) {
        if (requests[rank].empty() || budget == 0) return;
        if (!std::is_sorted(requests[rank].begin(), requests[rank].end()))
            std::stable_sort(requests[rank].begin(), requests[rank].end());
        Load load = loadAt(rank);
        onlyShared = escalated;
        refusals = 0;
        std::int32_t starts = 0;
        for (const Request& request : requests[rank]) {
            if (budget == 0) return;
            const bool full = onlyShared || (load.inClass >= classRules[rank].width && !request.refused);
            if (full && request.hint && !mayShare(*request.hint)) continue;
            Group& group = nav.core.groups[request.group];
            if (!stillAsks(group)) continue;
            if (rank == Foreseen && !onlyShared && ++starts > maxForeseenStarts)
                requests[Idle].push_back(request);
            else serveRequest(group, rank, load);
        }
    }

    void serveRequest(Group& group, NavClass rank, Load& load) {
        const Plane& ground = plane(world, group.plane);
        payDebt();
        if (budget == 0) return;

        const bool refresh = group.field != noField, fromSpare = refresh && classRules[rank].spare;
        const bool tooMany =
            refresh ? load.refreshes > maxScarceRefreshes : load.firstFields > maxScarceFirstFields;
        const bool busy = load.inClass >= classRules[rank].width || (tooMany && memoryIsScarce(nav, ground));
        // The first start of a tick is allowed whatever it costs, or a huge field would never get one.
        const bool untouched = budget + debtPaid == wholeBudget;
        std::uint64_t offer = untouched ? std::numeric_limits<std::uint64_t>::max() : budget;
        if (fromSpare) offer = std::min(offer, spare);
        const bool mayStart = !onlyShared && !busy && offer > 0;

        const Start start =
            mayStart || mayGainBySharing(group)
                ? startField(world, group, mayStart ? StartMode::Any : StartMode::OnlyShared, offer)
                : Start{.outcome = Start::NothingToShare};
        spend(start.cost, fromSpare);
        if (start.outcome == Start::Started || start.outcome == Start::Adopted)
            enlistStarted(group, rank, load);
        else if (start.outcome == Start::MemoryFull) noteRefusal(group, rank);
        else if (start.outcome == Start::NothingToShare && busy && !onlyShared) escalateIfStarving(group);
    }

    void enlistStarted(Group& group, NavClass rank, Load& load) {
        group.memoryRefusedSince = never;
        const bool refresh = group.nextField != noField;
        const FieldId field = refresh ? group.nextField : group.field;
        if (routes.field(field)->complete) return;
        const bool known = jobs.contains(field);
        Job& job = enlist(group, field, rank);
        if (known) return;
        job.served = rank;
        ++load.inClass;
        ++(refresh ? load.refreshes : load.firstFields);
    }

    void noteRefusal(Group& group, NavClass rank) {
        if (escalateIfStarving(group)) return;
        if (group.memoryRefusedSince == never) group.memoryRefusedSince = now;
        if (++refusals >= classRules[rank].maxRefusals) onlyShared = true;
    }

    // Once a group has been refused memory for long, no later request may take what becomes free.
    bool escalateIfStarving(const Group& group) {
        if (group.memoryRefusedSince == never || now - group.memoryRefusedSince < agingTicks) return false;
        onlyShared = escalated = true;
        return true;
    }

    // Growing them.

    void growFields(NavClass rank) {
        std::vector<Turn> turns;
        for (const auto& [serial, job] : jobs) {
            Field* const field = routes.field(serial);
            if (!field || job.served != rank) continue;
            if (hasWork(job, *field)) turns.push_back({serial, field->deficit});
            else field->servedTick = now;
        }
        if (turns.empty()) return;
        payDebt();

        const ClassRules& rules = classRules[rank];
        const std::uint64_t offer = rules.spare ? std::min(budget, spare) : budget;
        std::vector<FieldId> first;
        for (std::size_t i = 0; i < std::min(turns.size(), 2 * rules.width); ++i)
            first.push_back(turns[i].serial);
        tilePrefetch(world, first, offer);

        const auto step = [&](FieldId serial, std::uint64_t allowance) { return stepJob(serial, allowance); };
        spend(offer - navDrr(turns, rules.width, routes.cursors[rank], offer, step), rules.spare);
        for (const Turn& turn : turns)
            if (Field* const field = routes.field(turn.serial)) field->deficit = turn.deficit;
    }

    TurnResult stepJob(FieldId serial, std::uint64_t allowance) {
        const Job& job = jobs.at(serial);
        auto holder = std::ranges::find(job.groups, serial, &Group::field);
        if (holder == job.groups.end()) holder = std::ranges::find(job.groups, serial, &Group::nextField);
        if (holder == job.groups.end()) return {};
        Field& field = *routes.field(serial);
        plane(world, field.plane);

        const bool whole = wantedWhole(job, field);
        const std::uint64_t work =
            whole ? advance(world, field, allowance) : growAsNeeded(world, **holder, field, allowance);
        if (work != 0) field.servedTick = now;
        if (!field.complete) return {work, whole || !field.usable || !field.demands.empty()};
        for (Group* const group : job.groups)
            if (group->field == serial || group->nextField == serial) finishField(world, *group, field);
        return {work, false};
    }

    World& world;
    Navigator& nav;
    Routes& routes;
    const Tick now;
    const std::uint64_t wholeBudget;
    std::uint64_t budget, spare = spareBudget, debtPaid = 0;
    std::map<FieldId, Job> jobs;
    std::array<std::vector<Request>, serviceClasses> requests;
    std::bitset<1 << 16> freshHints;
    std::size_t knownFresh = 0;
    bool onlyShared = false;  // No more fields are started in this class.
    bool escalated = false;   // Nor in any later one.
    std::int32_t refusals = 0;
};

}  // namespace

void serveFields(World& world) {
    Navigator& nav = *world.navigator;
    ageFreshFields(nav.routes, world.clock.tick);
    const std::uint64_t whole = budgetBeside(nav.core.members.size());
    const std::uint64_t work = FieldService(world, whole, serveRepairs(world, whole)).run();
    dropStaged(nav.routes, world.clock.tick);
    nav.stats.routes.fieldWork += work;
    nav.stats.routes.peakFieldWork = std::max(nav.stats.routes.peakFieldWork, work);
}

}  // namespace vh::sim::nav
