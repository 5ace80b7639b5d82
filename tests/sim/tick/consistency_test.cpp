/*
 * Damages a sound world in one place at a time and checks that firstInconsistency names the damage
 * and the unit it belongs to. Town builds a small world with a loaded transport, a plane and a
 * building, and the table pairs a way to break it with the expected words. The ids in the table
 * rely on the order in which Town adds its units.
 */
#include "sim/tick/consistency.h"

#include "sim/orders/queue.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/nav_classes.h"
#include "sim/units/cargo.h"
#include "sim/units/units.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// Ids are given out from 1 in the order of the add calls in Town, so a unit added there in between
// would shift the later names.
enum Id : std::int32_t { Tank = 1, Truck, Cargo, Plane, House };

// A bit of everything that the records of a World say twice.
struct Town : test::FlatWorld {
    Town() {
        type("truck").canLoad = true;
        UnitType& house = type("house");
        house.maxVelocity = Fixed();
        house.footprintX = house.footprintZ = 3;
        type("plane").canFly = true;
        // This comes after the types are complete, because it is built from them.
        buildNavClasses(world.terrain, types);
        add(type("tank"), 100, 100).weapons.reloadLeft[0] = 5;
        add(type("truck"), 200, 100);
        add(type("tank"), 230, 100);
        add(type("plane"), 300, 100);
        add(house, 400, 400);
        embarkInto(world, Cargo, Truck);
        run(2);
    }
    Unit& at(Id id) { return *world.unit(id); }
};

struct Break {
    const char* named;
    Id id;
    void (*how)(Town&);
};

// The id is the unit that gets reported, which need not be the one that was changed: emptying the
// cargo list of Truck is reported for Cargo, as 3.
const Break breaks[] = {
    {"the index does not find a unit", Tank, [](Town& t) { t.world.roster.unitIndex[Tank] = 1; }},
    {"a body has no stamp where it is", Tank, [](Town& t) { t.at(Tank).x += Fixed::fromInt(16); }},
    {"a body stands on cells that it neither holds nor waits for", Tank,
     [](Town& t) { std::ranges::replace(t.world.movement.groundCells, Id::Tank, 0); }},
    {"a cell of the ground is held by somebody who does not stand there", Truck,
     [](Town& t) { t.world.movement.groundCells[0] = Truck; }},
    {"a unit is dead or on board and has a stamp", Truck, [](Town& t) { t.at(Truck).carrierId = Tank; }},
    {"a unit is on board of a transport that does not know it", Cargo,
     [](Town& t) { t.at(Truck).transport.attached.clear(); }},
    {"a transport lists its cargo twice", Truck,
     [](Town& t) { t.at(Truck).transport.attached.push_back(Cargo); }},
    {"a flyer does not hold the air under it", Plane,
     [](Town& t) { t.at(Plane).flightState = flight_state::airborne; }},
    {"units could drive through a building", House,
     [](Town& t) { blockFoot(t.world, *t.at(House).type, 400, 400, false); }},
    {"a dead unit has orders", Tank,
     [](Town& t) {
         // Without this the dead tank would still have its stamp, which is an inconsistency of its
         // own and could be reported instead of the orders.
         groundRemove(t.world, t.at(Tank));
         t.at(Tank).deathAge = 1;
         t.at(Tank).orders.push_back(orderAt(t.world, {}, {}));
     }},
    {"a leg leads to no order", Tank, [](Town& t) { t.at(Tank).orders.emplace_back(); }},
    {"a weapon slot without a weapon has a target", Tank,
     [](Town& t) { t.at(Tank).weapons.slotTarget[2] = Truck; }},
    {"a unit lies in the yard of a factory that has forgotten it", Tank,
     [](Town& t) { t.at(Tank).site.yardHostId = House; }},
};

TEST(Consistency, NamesWhatIsBrokenAndWhoseItIs) {
    EXPECT_EQ(firstInconsistency(Town().world), "");
    for (const auto& [named, id, how] : breaks) {
        // Damage stays in a world, so a break gets a new Town and cannot be hidden by the one
        // before.
        Town town;
        how(town);
        // The brackets make a string first, as two plain character pointers cannot be added.
        EXPECT_EQ(firstInconsistency(town.world), named + (": " + std::to_string(id)));
    }
}

}  // namespace
}  // namespace vh::sim
