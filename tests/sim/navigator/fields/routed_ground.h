#pragma once

#include "sim/membership/field_store.h"
#include "sim/membership/listing.h"
#include "sim/membership/new_group.h"
#include "sim/membership/stamps.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/expansion.h"
#include "sim/navigator/service/field_service.h"
#include "sim/navigator/service/field_start.h"
#include "tests/sim/navigator/ground/still_ground.h"

#include <cstdint>
#include <vector>

namespace vh::test {

// Groups that are put together by hand and never move, and a clock that runs only the field service.
struct RoutedGround : StillGround {
    static constexpr std::uint64_t unlimited = ~std::uint64_t{0};

    explicit RoutedGround(int cells = 64) : StillGround(cells) {
        sim::nav::prepareSoft(nav.soft, cells, cells, nav.tuning.sectorShift);
        nav.core.points.pool.append();
        world.clock.tick = 100;
    }

    sim::nav::CellIndex index(sim::Cell cell) const {
        return sim::nav::indexOf(cell, world.terrain.mapWidth);
    }

    // A moving group with a member on each of the cells.
    sim::nav::Group& send(int size, const std::vector<sim::Cell>& from, sim::Cell goal) {
        const std::int32_t plane = planeOf(walker(size)).index;
        sim::nav::Group& group = sim::nav::newGroup(world);
        group.plane = plane;
        group.missionKind = sim::nav::MissionKind::Move;
        group.hasSoftKey = true;
        group.softKey = sim::nav::softKeyOf(0, static_cast<std::uint32_t>(group.id));
        for (const sim::Cell cell : from) {
            const std::int32_t id = place(walker(size), cell);
            sim::nav::Member& member = nav.core.members.obtain(id);
            member.unit = id;
            member.groupId = group.id;
            member.missionKind = group.missionKind;
            member.targetCell = member.goalCell = index(goal);
            group.members.push_back(id);
        }
        group.targetCounts[index(goal)] = group.areaSizes[index(goal)] = group.memberCount();
        moveGoal(group, goal);
        return group;
    }

    void moveGoal(sim::nav::Group& group, sim::Cell goal) {
        group.goalCell = index(goal);
        group.seeds = {group.goalCell};
        group.seedRect = {goal.x, goal.z, goal.x, goal.z};
        group.refreshWanted = group.reseeded = group.field != sim::nav::noField;
        sim::nav::listGroup(world, group);
    }

    // A unit that stands still and is in everybody's way.
    void park(const sim::CellRect& cells) { sim::nav::stamp(nav.soft, ++lastStamp, {.cells = cells}); }

    sim::nav::Field* fieldOf(const sim::nav::Group& group) { return nav.routes.field(group.field); }
    sim::nav::Plane& planeOf(const sim::nav::Group& group) { return sim::nav::plane(world, group.plane); }
    using StillGround::planeOf;

    // Returns the group's new field, which has not grown yet.
    sim::nav::Field& start(sim::nav::Group& group) {
        planeOf(group);
        sim::nav::startField(world, group, sim::nav::StartMode::Any, unlimited);
        return *nav.routes.field(group.nextField != sim::nav::noField ? group.nextField : group.field);
    }
    sim::nav::Field& grow(sim::nav::Group& group) {
        sim::nav::Field& field = start(group);
        if (!field.complete) sim::nav::advance(world, field, unlimited);
        sim::nav::finishField(world, group, field);
        return field;
    }

    void serve(int ticks = 1) {
        for (int i = 0; i < ticks; ++i) {
            ++world.clock.tick;
            sim::nav::syncStatic(world);
            sim::nav::serveFields(world);
        }
    }

    // Returns the cells down the group's field, the first one included.
    std::vector<sim::Cell> wayFrom(const sim::nav::Group& group, sim::Cell from) {
        std::vector<sim::Cell> way;
        for (sim::nav::CellIndex cell = index(from); cell != sim::nav::noCell;) {
            way.push_back(planeOf(group).cellOf(cell));
            cell = sim::nav::descend(planeOf(group), *fieldOf(group), way.back(), group.goalCell);
        }
        return way;
    }

    std::int32_t lastStamp = 5000;  // Beyond the ids of all units.
};

// Returns `count` cells in rows of `columns`, three cells apart.
inline std::vector<sim::Cell> block(sim::Cell corner, int columns, int count) {
    std::vector<sim::Cell> cells;
    for (int i = 0; i < count; ++i) cells.push_back({corner.x + i % columns * 3, corner.z + i / columns * 3});
    return cells;
}

}  // namespace vh::test
