#include "sim/navigator/steering/foresight/look_ahead.h"

#include "sim/membership/field_store.h"
#include "sim/membership/kinds.h"
#include "sim/membership/listing.h"
#include "sim/navigator/arrival/frame.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/ground/proximity.h"
#include "sim/navigator/steering/foresight/crowds.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr Tick sweepPeriod = 30, sweepPhase = 15;

constexpr std::size_t pathCells = 49;
constexpr std::uint32_t pathMargin = 100 * diagonalCost;  // How far the field must have grown past the group.
constexpr std::int64_t sampleTicks = 15;
constexpr std::size_t samples = foresightSeconds * ticksPerSecond / sampleTicks + 1;
constexpr std::size_t firstAvoidableSample = 3;  // A crowd that is met sooner cannot be gone round any more.

// In map units.
constexpr std::int64_t clearance = 2 * cellSize;
constexpr std::int64_t waveDistance = 512;
// Orders that one player gives within so many ticks, to goals within `waveDistance`, make one wave.
constexpr std::uint32_t waveTicks = 90;

constexpr Tick bandLifetime = 90;           // A band is not drawn anew more often.
constexpr std::int64_t capsuleSeconds = 3;  // How far ahead of an oncoming crowd the ground is shunned.
constexpr std::int32_t leastMeetingMembers = 16;

// A crowd that is in a group's way.
struct Find {
    AwareEntry entry;
    AvoidZone zone;
    bool isRedrawn = false;  // Its band has moved enough to be worth a new field.
};

// A command id is the tick of the order, unless the command brought one of its own.
bool isTick(std::uint32_t commandId) { return commandId < 0x80000000 || commandId == 0xFFFFFFFF; }

bool seeksFight(const Group& group) {
    return group.missionKind >= MissionKind::Fight && group.missionKind <= MissionKind::Guard;
}

// Where one group will be in the next seconds, and whom it will meet there.
class Outlook {
  public:
    Outlook(World& w, Group& g, const AwareAcc& sums, std::uint64_t& spent)
        : world(w),
          group(g),
          aware(w.navigator->arrival.aware),
          work(spent),
          middle(Vec{sums.sumX, sums.sumZ} / sums.count),
          radius(crowdRadius(sums.sumSq / sums.count - lengthSq(middle))),
          sight(sums.reach),
          pace(sums.pace > 0 ? sums.pace : Fixed::fromInt(1).raw()),
          goal(Vec{g.seedRect.minX + g.seedRect.maxX, g.seedRect.minZ + g.seedRect.maxZ} * (cellSize / 2)) {}

    std::vector<Find> finds(const Field& field) {
        const std::vector<Cell> path = pathDown(field);
        if (path.empty()) return {};
        predict(path);
        heading = Vec{path.back().x, path.back().z} * cellSize - middle;
        std::vector<Find> found;
        for (const std::uint32_t index : candidates(path)) {
            const AwareCrowd& crowd = aware.crowds[index];
            if (const std::optional<Find> find = minds(crowd) ? examine(crowd) : std::nullopt)
                found.push_back(*find);
        }
        return found;
    }

  private:
    // Returns the first cells of the way from the group's middle, or none while the field cannot tell.
    std::vector<Cell> pathDown(const Field& field) {
        Navigator& nav = *world.navigator;
        const Plane& ground = plane(world, group.plane);
        const CellIndex start = nearestLegal(ground, cellUnder(middle), noLabel, nav.work.nearestWork);
        if (start == noCell) return {};
        if (!field.ahead(start, pathMargin)) {
            if (!field.complete && !provenUnreached(nav, field, ground, groupComp(group, ground), start))
                need(world, group, start, pathMargin, RouteNeed::Scan);
            return {};
        }
        std::vector<Cell> path;
        bool offRoute = false;
        for (CellIndex cell = start; cell != noCell && path.size() < pathCells;) {
            path.push_back(ground.cellOf(cell));
            cell = descendStrictly(ground, field, path.back(), cell, Lanes::Ignore, offRoute);
        }
        if (!offRoute) return path;
        runOnRoute(world, group, RouteNeed::Scan);
        return {};
    }

    void predict(std::span<const Cell> path) {
        const auto centreOn = [&](std::size_t index) { return Footprint().centreAt(path[index]); };
        const auto lengthAfter = [&](std::size_t index) {
            constexpr std::int64_t diagonal = 23;
            return path[index].x != path[index + 1].x && path[index].z != path[index + 1].z ? diagonal
                                                                                            : cellSize;
        };
        std::size_t index = 0;
        std::int64_t behind = 0;
        for (std::size_t sample = 0; sample < samples; ++sample) {
            const std::int64_t gone = static_cast<std::int64_t>(sample) * sampleTicks * pace >> 16;
            for (; index + 1 < path.size() && behind + lengthAfter(index) <= gone; ++index)
                behind += lengthAfter(index);
            track[sample] = centreOn(index);
            if (index + 1 < path.size())
                track[sample] +=
                    (centreOn(index + 1) - centreOn(index)) * (gone - behind) / lengthAfter(index);
        }
    }

    // Returns, ascending, the crowds that come near the path and those that the group knows already.
    std::vector<std::uint32_t> candidates(std::span<const Cell> path) {
        Box box;
        for (const Cell cell : path) box.include(cell);
        std::vector<std::uint32_t> crowds;
        forCells(bucketsOf(aware, Footprint().centreAt({box.minX, box.minZ}),
                           Footprint().centreAt({box.maxX, box.maxZ}), 2 * radius),
                 [&](Cell bucket) {
                     const std::vector<std::uint32_t>& listed =
                         aware.buckets[at(indexOf(bucket, aware.columns))];
                     crowds.insert(crowds.end(), listed.begin(), listed.end());
                 });
        for (const AwareEntry& known : group.aware)
            for (const auto& [key, index] : std::ranges::equal_range(
                     aware.byKey, known.key, {}, [](const auto& entry) { return entry.first; }))
                crowds.push_back(index);
        std::ranges::sort(crowds);
        crowds.erase(std::ranges::unique(crowds).begin(), crowds.end());
        work += path.size() + crowds.size();
        return crowds;
    }

    // A group makes way for friends that are not part of its wave, and for enemies that it sees and is not
    // out to fight.
    bool minds(const AwareCrowd& crowd) const {
        const CommandKey& key = crowd.pointKey;
        if (crowd.key == group.softKey) return false;
        if (key.issuer != group.player)
            return world.allied(group.player, key.issuer) ||
                   (!seeksFight(group) && lengthSq(middleOf(crowd) - middle) <= square(crowd.radius + sight));
        const Vec apart = goalOf(key) - goal;
        return !isTick(key.commandId) || !isTick(group.commandId) ||
               std::max(key.commandId, group.commandId) - std::min(key.commandId, group.commandId) >
                   waveTicks ||
               std::max(std::abs(apart.x), std::abs(apart.z)) > waveDistance;
    }

    std::optional<Find> examine(const AwareCrowd& crowd) {
        const auto known = std::ranges::find(group.aware, crowd.key, &AwareEntry::key);
        const bool isNew = known == group.aware.end();
        if (!isNew && known->kind == AwareEntry::Kind::Crossing)
            return stillCrossing(crowd, *known, group.avoidZones[at(known - group.aware.begin())]);
        const std::optional<std::size_t> sample = firstConflict(crowd);
        if (!sample) return std::nullopt;
        if (!isNew) return headOn(crowd);
        if (*sample < firstAvoidableSample) return std::nullopt;

        // Within 45 degrees of each other two ways run alongside, or against each other.
        const Vec ours = goal != middle ? goal - middle : heading;
        const Vec theirs = goalOf(crowd.pointKey) != middleOf(crowd)
                               ? goalOf(crowd.pointKey) - middleOf(crowd)
                               : velocityOf(crowd);
        if (std::abs(dot(ours, theirs)) >= std::abs(cross(ours, theirs)))
            return dot(ours, theirs) < 0 ? std::optional(headOn(crowd)) : std::nullopt;
        // Of two that cross only one makes way.
        if (group.softKey < crowd.key) return std::nullopt;
        const std::int8_t side = Frame(velocityOf(crowd)).across(middle - middleOf(crowd)) < 0 ? -1 : 1;
        return Find{{crowd.key, 0, AwareEntry::Kind::Crossing, side, aware.roundTick}, bandOf(crowd), true};
    }

    // Returns the first sample at which the group would touch the crowd.
    std::optional<std::size_t> firstConflict(const AwareCrowd& crowd) {
        const Vec velocity = velocityOf(crowd);
        const auto reach = [&](std::int64_t extent) {
            return (extent + radius + clearance + 1) * crowd.speed;
        };
        for (std::size_t sample = 0; sample < samples; ++sample) {
            ++work;
            const Vec apart = track[sample] - middleOf(crowd) -
                              velocity * (static_cast<std::int64_t>(sample) * sampleTicks) / ticksPerSecond;
            const std::int64_t ahead = dot(apart, velocity);
            if (std::abs(cross(apart, velocity)) < reach(crowd.side) && ahead > -reach(crowd.back) &&
                ahead < reach(crowd.front))
                return sample;
        }
        return std::nullopt;
    }

    AvoidZone bandOf(const AwareCrowd& crowd) const {
        const Vec rear = middleOf(crowd) - velocityOf(crowd) * crowd.back / crowd.speed;
        return {.ax = rear.x,
                .az = rear.z,
                .bx = middle.x,
                .bz = middle.z,
                .radius = crowd.side + cellSize,
                .moving = true,
                .dirX = crowd.vx,
                .dirZ = crowd.vz,
                .dirLen = crowd.speed,
                .span = crowd.front + crowd.back + foresightSeconds * crowd.speed,
                .speed = pace,
                .lead = 2 * radius};
    }

    // A band lasts until the group has crossed the crowd's line or the crowd has gone by.
    std::optional<Find> stillCrossing(const AwareCrowd& crowd, const AwareEntry& known,
                                      const AvoidZone& old) const {
        const Frame frame(velocityOf(crowd));
        const Vec offset = middle - middleOf(crowd);
        if (known.side * frame.across(offset) <= 0 ||
            frame.along(offset) < -(crowd.back + radius + clearance))
            return std::nullopt;

        const AvoidZone band = bandOf(crowd);
        const Tick age = aware.roundTick - known.tick;
        const Vec drift =
            Vec{band.ax - old.ax, band.az - old.az} - Vec{old.dirX, old.dirZ} * age / ticksPerSecond;
        if (age < bandLifetime ||
            std::max(std::abs(drift.x), std::abs(drift.z)) <= std::max(crowd.side / 2, clearance))
            return Find{known, old};
        Find redrawn{known, band, true};
        redrawn.entry.tick = aware.roundTick;
        return redrawn;
    }

    // The capsule lies a little to one side, so that two groups which see each other part to opposite sides.
    Find headOn(const AwareCrowd& crowd) const {
        if (group.memberCount() >= leastMeetingMembers && !seeksFight(group))
            world.navigator->arrival.meetRequests.push_back({group.softKey, crowd.pointKey});
        const Vec from = middleOf(crowd) + Vec{heading.z, -heading.x} * crowd.radius /
                                               (2 * std::max<std::int64_t>(lengthOf(heading), 1));
        const Vec to = from + velocityOf(crowd) * capsuleSeconds;
        return {{.key = crowd.key},
                {.ax = from.x, .az = from.z, .bx = to.x, .bz = to.z, .radius = crowd.radius}};
    }

    World& world;
    Group& group;
    const Aware& aware;
    std::uint64_t& work;
    const Vec middle;
    const std::int64_t radius, sight, pace;
    const Vec goal;
    Vec heading;                     // From the middle to the end of the path.
    std::array<Vec, samples> track;  // Where the middle will be.
};

// The ground under an enemy, and that from which a member would touch it. It is as dear as the path of a
// crossing crowd, and stays where it is.
AvoidZone zoneOf(const Unit& enemy, const Plane& ground) {
    const std::int64_t reach = (bodyOf(*enemy.type).span() + bodyOf(ground).span()) / 2 - 1;
    const Vec middle = positionOf(enemy);
    return {.ax = middle.x - reach,
            .az = middle.z,
            .bx = middle.x,
            .bz = middle.z,
            .radius = reach,
            .moving = true,
            .dirX = 1,
            .span = 2 * reach,
            .speed = Fixed::fromInt(1).raw() * 1024};
}

// Returns the enemies that stand in the way of members and do not leave. The group goes round them, if there
// is a way, for as long as they stay.
std::vector<Find> enemiesInTheWay(const World& world, const Group& group, const Plane& ground) {
    constexpr std::size_t most = 4;
    constexpr Tick patience = 300;
    std::vector<Find> found;
    const auto note = [&](const Unit& enemy) {
        const std::uint64_t key = ~static_cast<std::uint64_t>(enemy.id);  // No command has such a key.
        if (found.size() < most &&
            std::ranges::none_of(found, [&](const Find& find) { return find.entry.key == key; }))
            found.push_back({{.key = key, .kind = AwareEntry::Kind::Crossing}, zoneOf(enemy, ground)});
    };
    for (std::size_t i = 0; i < group.aware.size(); ++i) {
        const std::uint64_t id = ~group.aware[i].key;
        const Unit* const enemy =
            id < at(world.roster.nextUnitId) ? world.unit(static_cast<std::int32_t>(id)) : nullptr;
        if (enemy && enemy->alive() && zoneOf(*enemy, ground) == group.avoidZones[i]) note(*enemy);
    }
    for (const std::int32_t id : group.members) {
        const Member& member = world.navigator->core.members[id];
        const Standstill* const stands = world.navigator->steering.standstills.find(id);
        if (member.state != MemberState::Held || member.admitMark == noCell || !stands ||
            world.clock.tick - stands->since < patience)
            continue;
        eachBody(world, bodyOf(ground).at(ground.cellOf(member.admitMark)), id, [&](std::int32_t other) {
            const Unit* const enemy = world.unit(other);
            if (enemy && enemy->alive() && !world.allied(enemy->owner, group.player) &&
                enemy->speed == Fixed())
                note(*enemy);
        });
    }
    return found;
}

// Brings the group's list of crowds up to date. Returns true when it has changed enough for a new field; only
// then do the zones that stay move with their crowds.
bool merge(Group& group, std::span<const Find> finds) {
    const auto keyOf = [](const Find& find) { return find.entry.key; };
    std::vector<AwareEntry> entries;
    std::vector<AvoidZone> kept, moved;
    bool changed = false;
    const auto list = [&](AwareEntry entry, std::uint8_t age, const AvoidZone& before, const AvoidZone& now) {
        entry.age = age;
        entries.push_back(entry);
        kept.push_back(before);
        moved.push_back(now);
    };
    for (std::size_t i = 0; i < group.aware.size(); ++i) {
        const AwareEntry& known = group.aware[i];
        const AvoidZone& zone = group.avoidZones[i];
        const auto find = std::ranges::find(finds, known.key, keyOf);
        if (find != finds.end()) {
            list(find->entry, 0, zone, find->zone);
            changed = changed || find->isRedrawn;
        } else if (known.age == 0) {
            list(known, 1, zone, zone);
        } else {
            changed = true;
        }
    }
    for (const Find& find : finds) {
        if (std::ranges::find(entries, find.entry.key, &AwareEntry::key) != entries.end()) continue;
        list(find.entry, 0, find.zone, find.zone);
        changed = true;
    }
    group.aware = std::move(entries);
    group.avoidZones = std::move(changed ? moved : kept);
    return changed;
}

void lookAhead(World& world, Group& group, std::uint64_t& work) {
    Navigator& nav = *world.navigator;
    const Field* const field = fieldOf(world, group);
    const bool hasRoute = field && field->readable();
    const auto sums = nav.arrival.aware.sums.find(group.id);
    const bool isCrowd = sums != nav.arrival.aware.sums.end() && sums->second.count >= leastCrowd;
    std::vector<Find> finds =
        hasRoute && isCrowd ? Outlook(world, group, sums->second, work).finds(*field) : std::vector<Find>();
    if (hasRoute && !seeksFight(group))
        std::ranges::copy(enemiesInTheWay(world, group, plane(world, group.plane)),
                          std::back_inserter(finds));
    if (!merge(group, finds) || !hasRoute) return;

    if (group.awareSince == 0) group.awareSince = world.clock.tick;
    releaseField(nav.routes, group.nextField);
    group.refreshWanted = group.reseeded = group.fieldUrgent = group.replanMark = true;
    listGroup(world, group);
}

}  // namespace

void awareScan(World& world) {
    Navigator& nav = *world.navigator;
    Aware& aware = nav.arrival.aware;
    if (nav.tuning.awareOff) return;
    std::uint64_t work = 0;
    if (aware.cursor < 0) {
        if (world.clock.tick % sweepPeriod != sweepPhase) return;
        aware.cursor = 0;
        aware.roundTick = world.clock.tick;
        work = measureCrowds(world);
    }

    IdMap<Group>& groups = nav.core.groups;
    bool isFirst = true;
    for (std::int32_t id = groups.firstFrom(aware.cursor + 1); id != groups.noId;
         id = groups.firstFrom(id + 1)) {
        if (!std::exchange(isFirst, false) && work >= nav.tuning.divided(budget::lookAhead)) return;
        aware.cursor = id;
        lookAhead(world, groups[id], work);
    }
    aware = Aware();
}

}  // namespace vh::sim::nav
