/*
 * Builds the models and scripts of wheeled units. A Truck starts with a body and four wheels; a
 * shape function places and fills these and, for some units, hangs a Gun or a Crane from the base.
 * Those two are local handles: they end with the shape function while their pieces stay in the
 * model. makeTruck then finds the pieces by name, so what a design adds must agree with the branch
 * its unit takes there: weapons, building or neither.
 */
#include "demo/models/gun.h"
#include "demo/models/templates.h"

#include <array>

namespace vh::demo {
namespace {

using enum Along;

// The wheels stand in the order front left, front right, rear left, rear right, and addWheels
// counts on it. They are pointers into base, so base has to be built first, and the pieces must
// keep their addresses while others are added.
struct Truck {
    Piece base;
    Piece& body = addPiece(base, "body", {});
    std::array<Piece*, 4> wheels{&addPiece(base, "wheelfl", {}), &addPiece(base, "wheelfr", {}),
                                 &addPiece(base, "wheelrl", {}), &addPiece(base, "wheelrr", {})};
};

// The caller makes the crane piece; the boom hangs from it and both nanos from the boom, so
// turning the crane takes them all along. Each member is made from one above it, which fixes their
// order.
struct Crane {
    Piece& crane;  // turns towards the site
    Piece& boom = addPiece(crane, "boom", {});
    Piece& nano = addPiece(boom, "nano", {});
    Piece& nano2 = addPiece(boom, "nano2", {});
};

struct Wheels {
    double out, ahead, radius, width;
};
// Wheels 0 and 1 take the front axle, 2 and 3 the rear one; even numbers go to positive x, the
// left. The height is the radius, so each wheel just touches the ground. With ditcher's front axle
// {10, 9, 4.5, 4} wheel 1 lands at {-10, 4.5, -9} and reaches from -2 to 2 around that point, so
// it spins about its own middle.
void addWheels(Truck& truck, Wheels front, Wheels rear, const Skin& skin) {
    for (std::size_t i = 0; i < 4; ++i) {
        const Wheels& w = i < 2 ? front : rear;
        Piece& wheel = *truck.wheels[i];
        wheel.offset = {i % 2 ? -w.out : w.out, w.radius, -w.ahead};
        addSolid(wheel, Side, ring(8, w.radius), {{-w.width / 2}, {w.width / 2}}, skin);
    }
}

// A long punt that lifts its boom over the bow.
void ditcher(Truck& truck, const Style& s) {
    addWheels(truck, {10, 9, 4.5, 4}, {10, -9, 5.5, 4}, s.frame);
    addSolid(truck.body, Up, punt(14, 31, 7, 10, 8, 4), {{4}, {8}, {10, 1.5}}, s.hull);
    addSolid(truck.body, Up, box(9, 6), {{10}, {14, 0.5}}, s.roof, {0, 0, 10});
    Crane c{addPiece(truck.base, "crane", {0, 10, 3})};
    addSolid(c.crane, Up, ring(6, 4), {{0}, {3, 0.5}}, s.trim);
    c.boom.offset = {0, 3, 0};
    addLeaning(c.boom, {24}, Ahead, box(3, 3), {{-7}, {26, 0.7}}, s.trim);
    addSolid(c.boom, Up, box(6, 5), {{-5}, {0}}, s.frame, {0, 0, 7});
    // A boom of 26 at 24 degrees ends about 24 ahead and 11 up, and the nanos sit just short of
    // that. nano2 gets no shape: it is only a place for the builder script, which asks for both
    // names.
    c.nano.offset = {0, 9, -23}, c.nano2.offset = {0, 7, -22};
    addSolid(c.nano, Up, box(5, 5), {{-5, 1.5}, {-1}, {1, 1}}, s.glass);
}

// Pushes a blade as wide as itself and works over it with a short arm.
void quarrier(Truck& truck, const Style& s) {
    addWheels(truck, {11, 6, 5, 7}, {11, -8, 5, 7}, s.track);
    addSolid(truck.body, Up, box(16, 24), {{4}, {9}, {11, 1.5}}, s.hull, {0, 0, 2});
    addSolid(truck.body, Up, box(12, 9), {{11}, {16, 1}}, s.roof, {0, 0, 8});
    // The outer faces of the wheels lie at 11 + 7 / 2 = 14.5, so a blade from -15 to 15 just
    // covers them.
    addSolid(truck.body, Side, {{-19, 1}, {-15, 0}, {-12, 5}, {-15, 10}}, {{-15}, {15}}, s.trim);
    Crane c{addPiece(truck.base, "crane", {0, 11, 0})};
    addSolid(c.crane, Up, box(9, 8), {{0}, {4, 1}}, s.hull);
    c.boom.offset = {0, 4, 0};
    addSolid(c.boom, Side, {{-14, 1}, {-13, 4}, {2, 6}, {3, 0}}, {{-2}, {2}}, s.frame);
    c.nano.offset = {2, 1, -14}, c.nano2.offset = {-2, 1, -14};
    addSolid(c.nano, Up, box(4, 4), {{-4, 1}, {1}}, s.glass);
    addSolid(c.nano2, Up, box(4, 4), {{-4, 1}, {1}}, s.glass);
}

// A needle on three points.
void dipper(Truck& truck, const Style& s) {
    // The front wheels are 2 wide and stand 2 from the middle line, which leaves a gap of only 2,
    // so the pair serves as one point.
    addWheels(truck, {2, 11, 3, 2}, {9, -8, 5, 3}, s.frame);
    addSolid(truck.body, Up, punt(8, 28, 2, 5, 14, 5), {{3}, {6}, {8, 1}}, s.hull);
    addSolid(truck.body, Up, box(17, 3), {{4}, {5.5}}, s.trim, {0, 0, 8});
    Gun gun{truck.base};
    gun.turret.offset = {0, 8, 3};
    addSolid(gun.turret, Up, ring(6, 3.2), {{0}, {3, 0.8}}, s.roof);
    addSolid(gun.turret, Up, box(1, 1), {{2}, {17}}, s.frame, {0, 0, 2.5});
    gun.sleeve.offset = {0, 1.5, -2};
    addSolid(gun.barrel, Ahead, box(1.4, 1.4), {{0}, {8}}, s.trim);
    addFlare(gun, 9, 1.2);
}

// A wedge between four fat wheels, with its ears up.
void pika(Truck& truck, const Style& s) {
    addWheels(truck, {9, 6, 4, 5}, {9, -6, 4.5, 5}, s.track);
    addSolid(truck.body, Side, {{-13, 3}, {10, 3}, {10, 9}, {0, 11}}, {{-6.5}, {6.5}}, s.hull);
    addSolid(truck.body, Up, box(15, 3), {{3}, {7}}, s.trim, {0, 0, -11});
    for (const double side : {-4.5, 4.5})
        addSolid(truck.body, Up, box(3.4, 3.4), {{9}, {18, 0.6}}, s.trim, {side, 0, 8});
    Gun gun{truck.base};
    gun.turret.offset = {0, 11, 2};
    addSolid(gun.turret, Up, box(7, 6), {{0}, {3, 0.8}}, s.roof);
    gun.sleeve.offset = {0, 1.5, -3};
    addSolid(gun.barrel, Ahead, box(2.4, 2.4), {{0}, {6}}, s.dark);
    addFlare(gun, 7, 1.6);
}

// Two booms on a longer punt, and a sail against the sun.
void sluicewright(Truck& truck, const Style& s) {
    addWheels(truck, {12, 9, 5, 4}, {12, -9, 6, 4}, s.frame);
    addSolid(truck.body, Up, punt(18, 35, 9, 12, 8, 5), {{4}, {9}, {11, 1.5}}, s.hull);
    addSolid(truck.body, Up, box(11, 4), {{11}, {12.5}}, s.band, {0, 0, -9});
    for (const double x : {-8.0, 8.0})
        addSolid(truck.body, Up, box(1.4, 1.4), {{10}, {24}}, s.frame, {x, 0, 11});
    addLeaning(truck.body, {-14}, Up, box(20, 14), {{0}, {1.2}}, s.cloth, {0, 24, 10});
    Crane c{addPiece(truck.base, "crane", {0, 11, -1})};
    addSolid(c.crane, Up, box(13, 6), {{0}, {4, 0.5}}, s.trim);
    c.boom.offset = {0, 4, 0};
    for (const double side : {-1.0, 1.0}) {
        // The minus sign turns each boom outwards. A boom of 22 from x 4, raised by 24 degrees and
        // turned by 9, ends about 7 across, 9 up and 20 ahead, close to where its nano is put
        // below.
        addLeaning(c.boom, {24, -9 * side, 0}, Ahead, box(2.6, 2.6), {{-2}, {22, 0.6}}, s.trim,
                   {side * 4, 0, 0});
        Piece& nano = side > 0 ? c.nano : c.nano2;
        nano.offset = {side * 7.5, 8, -20};
        addSolid(nano, Up, box(4.5, 4.5), {{-5, 1.2}, {0}}, s.glass);
    }
}

// Carries its own mill wheel, and a hall with two chimneys behind it.
void millwright(Truck& truck, const Style& s) {
    addWheels(truck, {13, 8, 6, 8}, {13, -9, 6, 8}, s.track);
    addSolid(truck.body, Up, box(18, 33), {{4}, {11}, {12, 1}}, s.hull);
    addSolid(truck.body, Up, box(24, 12), {{11}, {18}, {19, 1}}, s.hull, {0, 0, 9});
    addSolid(truck.body, Up, box(10, 8), {{19}, {22, 1}}, s.roof, {0, 0, 9});
    for (const double x : {-9.0, 9.0})
        addSolid(truck.body, Up, box(4, 4), {{17}, {28, 0.6}}, s.trim, {x, 0, 12});
    Crane c{addPiece(truck.base, "crane", {0, 12, -5})};
    addSolid(c.crane, Up, box(12, 9), {{0}, {3}}, s.dark);
    c.boom.offset = {0, 5, -7};
    addSolid(c.boom, Side, ring(8, 7), {{-4}, {4}}, s.trim);
    addSolid(c.boom, Side, ring(6, 3), {{-8}, {8}}, s.dark);
    // Each nano is 4 wide, so at 6 it fills the room from 4, where the wheel ends, to 8, where the
    // hub ends.
    c.nano.offset = {6, 0, -6}, c.nano2.offset = {-6, 0, -6};
    for (Piece* nano : {&c.nano, &c.nano2}) addSolid(*nano, Up, box(4, 4), {{-3, 1}, {2}}, s.glass);
}

// Hides under a parasol.
void haze(Truck& truck, const Style& s) {
    addWheels(truck, {8, 9, 4, 3}, {8, -8, 4, 3}, s.frame);
    addSolid(truck.body, Up, punt(11, 28, 5, 7, 8, 5), {{3}, {7}, {9, 1}}, s.hull);
    Gun gun{truck.base};
    gun.turret.offset = {0, 9, 2};
    addSolid(gun.turret, Up, box(2, 2), {{0}, {14}}, s.frame);
    // The parasol belongs to the turret and not to the body, so it turns along with the gun.
    addSolid(gun.turret, Up, ring(8, 14), {{12}, {13}, {18, 9}}, s.cloth);
    addSolid(gun.turret, Up, ring(6, 4), {{18}, {20, 1}}, s.roof);
    gun.sleeve.offset = {0, 3, -3};
    addSolid(gun.barrel, Ahead, ring(6, 1.6), {{0}, {10, 0.4}}, s.glass);
    addFlare(gun, 11, 2);
}

// Pushes a pan in front of itself and sweeps up what it hears.
void dustpan(Truck& truck, const Style& s) {
    addWheels(truck, {9, -1, 5, 6}, {9, -10, 5, 6}, s.track);
    addSolid(truck.body, Up, box(13, 20), {{3}, {10}, {11, 1}}, s.hull, {0, 0, 6});
    addSolid(truck.body, Up, box(8, 7), {{11}, {15, 1}}, s.roof, {0, 0, 9});
    Gun gun{truck.base};
    gun.turret.offset = {0, 8, 0};
    gun.sleeve.offset = {0, 2, -3};
    addSolid(gun.sleeve, Up, {{-5, 0}, {5, 0}, {14, -14}, {-14, -14}}, {{-2}, {0}}, s.trim);
    for (const double side : {-1.0, 1.0})
        addSolid(gun.sleeve, Up, {{side * 5, 0}, {side * 7, 0}, {side * 16, -14}, {side * 14, -14}},
                 {{-2}, {6}}, s.hull);
    addSolid(gun.barrel, Ahead, box(4, 4), {{0}, {6, 1}}, s.glass, {0, 3, 0});
    addFlare(gun, 9, 2.5);
}

// A flask on four castors.
void fizz(Truck& truck, const Style& s) {
    addWheels(truck, {5, 4, 2, 2}, {5, -4, 2, 2}, s.frame);
    addSolid(truck.body, Up, ring(6, 6), {{2}, {10}, {13, 3.5}}, s.trim);
    addSolid(truck.body, Up, ring(6, 1.8), {{13}, {19}}, s.glass);
    addSolid(truck.body, Up, ring(6, 2.6), {{19}, {21}}, s.roof);
}

// A keg with its lid on.
void blastcap(Truck& truck, const Style& s) {
    addWheels(truck, {5, 4, 2.5, 4}, {5, -4, 2.5, 4}, s.track);
    // The drum lies along the truck. Its axis is lifted to 8, so with a radius of 6 it reaches 14
    // at the most, and the lid starts at 13 to leave no gap.
    addSolid(truck.body, Ahead, shifted(ring(8, 6), 0, 8), {{-8, 1}, {-5}, {5}, {8, 1}}, s.trim);
    addSolid(truck.body, Up, box(6, 6), {{13}, {16, 1}}, s.roof);
}

// eng and wri build a Crane, sct and jam a Gun, kam neither. Both sides of a row must keep to the
// same kind, because makeTruck chooses its branch by the unit and never looks at the side.
constexpr Design<Truck> truckDesigns[] = {{"eng", {ditcher, quarrier}},
                                          {"sct", {dipper, pika}},
                                          {"wri", {sluicewright, millwright}},
                                          {"jam", {haze, dustpan}},
                                          {"kam", {fizz, blastcap}}};

}  // namespace

Machine makeTruck(const Unit& unit, std::size_t side) {
    Truck truck{makeBase(unit.footX, unit.footZ)};
    shape<Truck>(truck, truckDesigns, unit, side);

    Script script;
    const PieceId body = script.piece("body");
    std::vector<PieceId> wheels;
    for (const Piece* wheel : truck.wheels) wheels.push_back(script.piece(wheel->name));

    // The game slows down what happens in functions of such a name to the pace of the unit.
    script.function("wheel_turn", [&] {
        for (const PieceId wheel : wheels) script.spin(wheel, Axis::X, degrees(360), degrees(720));
    });
    // The spins stay out of StartMoving, because there they would not run at the unit's pace. They
    // are the same for all four wheels, whatever the radius.
    script.function("StartMoving", [&] { script.start("wheel_turn"); });
    script.function("StopMoving", [&] {
        for (const PieceId wheel : wheels) script.stopSpin(wheel, Axis::X, degrees(720));
    });

    // Weapons are tested first, so a unit with both weapons and the builder key gets only the
    // weapon script. Each of the three branches defines Create once, if only an empty one.
    std::vector<PieceId> loose = wheels;
    if (isArmed(unit)) {
        const PieceId turret = script.piece("turret"), flare = script.piece("flare");
        script.function("Create", [&] { script.hide(flare); });
        addWeapons(script, {{0, turret, script.piece("sleeve"), script.piece("barrel"), flare, 240}});
        loose.insert(loose.begin(), turret);
    } else if (has(unit, "builder")) {
        const PieceId crane = script.piece("crane");
        script.function("Create", [] {});
        addBuilder(script, crane, script.piece("nano"), script.piece("nano2"));
        loose.insert(loose.begin(), crane);
    } else {
        script.function("Create", [] {});
    }
    addLife(script, body, loose);
    // truck.wheels points into base, so it must not be used after this move; the names of the
    // wheels were read before it.
    return {std::move(truck.base),
            std::move(script),
            {isArmed(unit) ? "turret" : "crane", 20, {"wheelfl", "wheelrr"}}};
}

}  // namespace vh::demo
