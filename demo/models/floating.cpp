/*
 * Builds the models and scripts of hovercraft and ships. A maker starts from a base piece, hangs
 * named pieces on it, has the solids added by a shaper for the unit and side, and then writes a
 * script that finds the pieces by name, so the names in both have to agree. In the models the bow
 * lies towards negative z. Wakes, weapons and loading each add script functions of their own. The
 * base is moved out last, because the references used for shaping point into it.
 */
#include "demo/models/gun.h"
#include "demo/models/templates.h"

// Hovercraft and ships: whatever leaves a wake.
namespace vh::demo {
namespace {

using enum Along;

// The first reference is taken before the second child is added, so children have to stay where
// they are in memory while their number grows.
struct Wake {
    Piece &left, &right;
};
// The game draws foam from a piece's first point to its second one.
Wake addWake(Piece& base, double out, double stern) {
    const Wake wake{addPiece(base, "wake1", {out, 0, stern}), addPiece(base, "wake2", {-out, 0, stern})};
    // Each line runs 12 back and 4 outward, so the two trails spread behind the stern.
    wake.left.points = {{0, 0, 0}, {4, 0, 12}};
    wake.right.points = {{0, 0, 0}, {-4, 0, 12}};
    return wake;
}

void addWakeScript(Script& script) {
    constexpr std::int32_t fromLeft = 2, fromRight = 3, land = 4;
    const PieceId left = script.piece("wake1"), right = script.piece("wake2");
    const Variable ground = script.shared();
    // Keeps what the game last said about the ground, for Foam to look at: kinds below 4 foam, 4
    // and above do not.
    script.function("setSFXoccupy", [&] {
        const Variable kind = script.local();
        script.set(ground, kind);
    });
    // The loop has no exit and relies on a signal to its mark. Over land it goes on without foam,
    // and so resumes by itself on the water. StartMoving signals first, so that two starts in a
    // row do not leave two loops.
    script.function("Foam", [&] {
        script.markThread(threads::walk);
        script.forever([&] {
            script.when(ground < land, [&] {
                script.emit(left, fromLeft);
                script.emit(right, fromRight);
            });
            script.sleep(250);
        });
    });
    script.function("StartMoving", [&] {
        script.signal(threads::walk);
        script.start("Foam");
    });
    script.function("StopMoving", [&] { script.signal(threads::walk); });
}

// `base` has to come first: the other members are initialised in order and hang their pieces on
// it. A copy would still refer to the pieces of the original.
struct Hover {
    Piece base;
    Piece& skirt = addPiece(base, "skirt", {});
    Piece& deck = addPiece(base, "deck", {});
    Gun gun{base};
    Wake wake = addWake(base, 14, 16);
};

// Two runners and a sail: it skates.
void skater(Hover& h, const Style& s) {
    for (const double side : {-1.0, 1.0})
        addSolid(h.skirt, Up, punt(7, 46, 2, 4, 14, 8), {{2, 1}, {6}, {7, 1}}, s.trim, {side * 17, 0, 0});
    addSolid(h.skirt, Up, box(36, 5), {{6}, {8}}, s.frame, {0, 0, -7});
    addSolid(h.skirt, Up, box(36, 5), {{6}, {8}}, s.frame, {0, 0, 11});
    addSolid(h.deck, Up, punt(17, 40, 6, 11, 14, 6), {{5, 1}, {10}, {12, 1.5}}, s.hull);
    addSolid(h.deck, Up, box(9, 4), {{12}, {13.5}}, s.band, {0, 0, -9});
    addSolid(h.deck, Ahead, ring(8, 7), {{-18}, {-15}}, s.dark, {0, 15, 0});
    h.gun.turret.offset = {0, 12, 3};
    addSolid(h.gun.turret, Up, punt(11, 14, 6, 7, 4, 3), {{0}, {4}, {6, 1.5}}, s.roof);
    h.gun.sleeve.offset = {0, 3, -5};
    addSolid(h.gun.barrel, Ahead, ring(6, 1.6), {{0}, {13}}, s.dark);
    addSolid(h.gun.barrel, Ahead, ring(6, 2.2), {{13}, {15}}, s.trim);
    // One ahead of the muzzle, which ends at 15.
    addFlare(h.gun, 16, 2.5);
}

// A flat stone that skips over the water.
void slipstone(Hover& h, const Style& s) {
    addSolid(h.skirt, Up, cutBox(46, 46, 14), {{1, 2}, {5}, {7, 1}}, s.dark);
    addSolid(h.deck, Up, cutBox(42, 42, 13), {{7}, {12}, {14, 3}}, s.hull);
    for (const double side : {-12.0, 12.0})
        addSolid(h.deck, Up, ring(8, 5), {{13}, {17}}, s.trim, {side, 0, 11});
    addSolid(h.deck, Up, box(18, 4), {{14}, {15.5}}, s.band, {0, 0, -13});
    // The deck's top lies at 14, and the turret stands on it.
    h.gun.turret.offset = {0, 14, -1};
    addSolid(h.gun.turret, Up, box(17, 14), {{0}, {5}, {6, 1}}, s.hull);
    addSolid(h.gun.turret, Up, box(8, 7), {{6}, {9, 1}}, s.roof, {0, 0, 2});
    h.gun.sleeve.offset = {0, 3, -6};
    addSolid(h.gun.barrel, Ahead, ring(6, 3), {{0}, {8}}, s.dark);
    addSolid(h.gun.barrel, Ahead, ring(6, 3.8), {{8}, {11}}, s.trim);
    addFlare(h.gun, 12, 3);
}

constexpr Design<Hover> hovers[] = {{"hov", {skater, slipstone}}};

// The arm that lifts cargo aboard.
constexpr std::int32_t boomLength = 30, boomReach = 130;  // map units; the second beyond the first
// A chain in which each piece carries the next: turning the root swings arm and hook, and sliding
// the arm takes the hook along. The root comes from the shaper and has to be called boom1, since
// the script asks for that name.
struct Boom {
    Piece& root;
    Piece& arm = addPiece(root, "boom2", {});
    Piece& hook = addPiece(arm, "hook", {});
};

// Guns are not members, because their number differs: a shaper makes them as locals, and their
// pieces live on in `base`.
struct Ship {
    Piece base;
    Piece& hull = addPiece(base, "hull", {});
    Piece& bridge = addPiece(base, "bridge", {});
    Wake wake = addWake(base, 10, 18);
};

// Low in the water, two guns ahead and lances behind a mast.
void grebe(Ship& ship, const Style& s) {
    addSolid(ship.hull, Up, punt(20, 60, 4, 12, 24, 8), {{-6, 2}, {5}, {7, 1}}, s.hull);
    addSolid(ship.hull, Up, box(11, 4), {{7}, {8.5}}, s.band, {0, 0, -17});
    addSolid(ship.bridge, Up, punt(12, 16, 5, 8, 5, 3), {{7}, {13}, {15, 1.5}}, s.trim, {0, 0, 5});
    addSolid(ship.bridge, Up, box(6, 7), {{15}, {17, 0.6}}, s.roof, {0, 0, 6});
    addSolid(ship.bridge, Up, box(1.6, 1.6), {{14}, {40}}, s.frame, {0, 0, 10});
    addSolid(ship.bridge, Side, {{10.6, 24}, {11.4, 24}, {11.4, 38}, {10.6, 38}}, {{-8}, {8}}, s.cloth);
    // The marks are the slot plus one, as `rigs` puts the names together: 1 for slot 0, 2 for slot
    // 1.
    Gun guns{ship.base, "1"}, lances{ship.base, "2"};
    guns.turret.offset = {0, 7, -8};
    addSolid(guns.turret, Up, ring(6, 5), {{0}, {4, 0.8}}, s.trim);
    guns.sleeve.offset = {0, 2.5, -4};
    for (const double x : {-1.8, 1.8})
        addSolid(guns.barrel, Ahead, box(1.8, 1.8), {{0}, {11}}, s.dark, {x, 0, 0});
    addFlare(guns, 12, 2.5);
    lances.turret.offset = {0, 7, 20};
    addSolid(lances.turret, Up, box(8, 7), {{0}, {3}}, s.trim);
    lances.sleeve.offset = {0, 5, 0};
    for (const double x : {-2.6, 2.6})
        addSolid(lances.barrel, Ahead, ring(6, 1.8), {{-5}, {5}, {8, 1.2}}, s.roof, {x, 0, 0});
    addFlare(lances, 9, 2);
}

// A box of slabs with everything heavy at the bow.
void lighter(Ship& ship, const Style& s) {
    addSolid(ship.hull, Up, cutBox(27, 54, 7), {{-6, 2}, {7}, {8, 1}}, s.hull);
    addSolid(ship.hull, Up, box(22, 4), {{8}, {10}}, s.trim, {0, 0, -22});
    addSolid(ship.bridge, Up, box(20, 14), {{8}, {16}, {17, 1}}, s.hull, {0, 0, 8});
    addSolid(ship.bridge, Up, box(10, 8), {{17}, {21, 1}}, s.roof, {0, 0, 9});
    addSolid(ship.bridge, Up, box(6, 5), {{16}, {30, 0.8}}, s.trim, {6, 0, 12});
    Gun guns{ship.base, "1"}, lances{ship.base, "2"};
    guns.turret.offset = {0, 8, -9};
    addSolid(guns.turret, Up, box(18, 15), {{0}, {6}, {7, 1}}, s.cloth);
    guns.sleeve.offset = {0, 3.5, -7};
    for (const double x : {-4.0, 4.0})
        addSolid(guns.barrel, Ahead, ring(6, 2.3), {{0}, {10}}, s.dark, {x, 0, 0});
    addFlare(guns, 11, 3);
    lances.turret.offset = {0, 8, 21};
    addSolid(lances.turret, Up, box(14, 7), {{0}, {2}}, s.dark);
    lances.sleeve.offset = {0, 5, 0};
    addSolid(lances.barrel, Ahead, box(12, 6), {{-4}, {4}}, s.trim);
    addFlare(lances, 6, 2);
}

// Long and round, with one thin fin.
void eel(Ship& ship, const Style& s) {
    addSolid(ship.hull, Ahead, shifted(cutBox(14, 12, 4), 0, 5),
             {{-30, 4}, {-20, 1}, {-12}, {-8, 0, &s.band}, {-4}, {18}, {28, 4}}, s.trim);
    addSolid(ship.hull, Up, box(24, 5), {{5}, {6.5}}, s.trim, {0, 0, 24});
    addSolid(ship.bridge, Up, punt(5, 14, 1, 2, 5, 5), {{10}, {17, 0.4}}, s.hull, {0, 0, -2});
    // Turret and sleeve get no solids here, but the pieces have to exist all the same, because the
    // weapon script turns both.
    Gun tubes{ship.base, "1"};
    tubes.turret.offset = {0, 5, -22};
    for (const double x : {-3.0, 3.0})
        addSolid(tubes.barrel, Ahead, ring(6, 1.7), {{0}, {8}}, s.dark, {x, 0, 0});
    addFlare(tubes, 9, 2);
}

// A sunken box with blunt jaws.
void sump(Ship& ship, const Style& s) {
    addSolid(ship.hull, Ahead, shifted(cutBox(22, 13, 4), 0, 5),
             {{-24, 4}, {-18}, {-6, 0, &s.band}, {-3}, {16}, {22, 3}}, s.hull);
    addSolid(ship.bridge, Up, box(12, 14), {{11}, {15}, {16, 1}}, s.hull, {0, 0, 3});
    addSolid(ship.bridge, Up, box(6, 6), {{16}, {18, 1}}, s.roof, {0, 0, 4});
    Gun tubes{ship.base, "1"};
    tubes.turret.offset = {0, 5, -19};
    for (const double x : {-7.0, 7.0})
        addSolid(tubes.barrel, Ahead, box(5, 6), {{0}, {8}}, s.trim, {x, 0, 0});
    addFlare(tubes, 9, 2.5);
}

// An open deck, and a long boom at the mast to fill it.
void scow(Ship& ship, const Style& s) {
    addSolid(ship.hull, Up, punt(34, 74, 18, 24, 18, 8), {{-6, 2}, {7}, {9, 1.5}, {9, 4, &s.frame}, {9.1, 4}},
             s.hull);
    addSolid(ship.bridge, Up, box(16, 8), {{9}, {17}, {18, 1}}, s.trim, {0, 0, 27});
    addSolid(ship.bridge, Up, box(9, 5), {{18}, {20, 0.6}}, s.roof, {0, 0, 27});
    Boom boom{addPiece(ship.base, "boom1", {0, 9, 17})};
    addSolid(boom.root, Up, box(4, 4), {{0}, {30, 1}}, s.frame);
    boom.arm.offset = {0, 26, 0};
    addSolid(boom.arm, Ahead, box(3, 3), {{-7}, {32, 0.7}}, s.trim);
    // With the arm drawn in, the hook hangs `boomLength` ahead of the boom's axis, which is what
    // BoomCalc takes off. Its height above the base is 9 + 26 - 16 = 19.
    boom.hook.offset = {0, -16, -boomLength};
    addSolid(boom.hook, Up, box(1, 1), {{4}, {16}}, s.dark);
    addSolid(boom.hook, Up, box(5, 5), {{0}, {4, 1}}, s.trim);
}

// Logs of slate lashed together under a derrick.
void raft(Ship& ship, const Style& s) {
    // The middle log reaches 38 ahead, the outer ones 32, which gives the raft a bow.
    for (const double x : {-14.0, 0.0, 14.0})
        addSolid(ship.hull, Ahead, box(13, 13), {{-32}, {-10}, {12}, {x == 0 ? 38.0 : 32.0}}, s.hull,
                 {x, 0.5, 0});
    for (const double z : {-20.0, 14.0}) addSolid(ship.hull, Up, box(44, 5), {{7}, {9}}, s.trim, {0, 0, z});
    addSolid(ship.bridge, Up, box(24, 10), {{7}, {16}, {17, 1}}, s.hull, {0, 0, 27});
    addSolid(ship.bridge, Up, box(11, 6), {{17}, {20, 1}}, s.roof, {0, 0, 27});
    Boom boom{addPiece(ship.base, "boom1", {0, 9, 15})};
    addSolid(boom.root, Up, box(11, 10), {{0}, {14, 1}}, s.cloth);
    boom.arm.offset = {0, 14, 0};
    addSolid(boom.arm, Ahead, box(7, 5), {{-8}, {32, 1}}, s.trim);
    // The same distance ahead as on the scow, so that one loading script serves both; only the
    // height differs, 9 + 14 - 9 = 14.
    boom.hook.offset = {0, -9, -boomLength};
    addSolid(boom.hook, Up, box(8, 8), {{0}, {5, 1}}, s.dark);
}

constexpr Design<Ship> ships[] = {{"shp", {grebe, lighter}}, {"sub", {eel, sump}}, {"bar", {scow, raft}}};

// The game starts Pickup and Drop before it knows whether the place is within reach. The boom turns there,
// its arm slides out, and the unit is busy until it is back.
void addLoading(Script& script) {
    const PieceId boom = script.piece("boom1"), arm = script.piece("boom2"), hook = script.piece("hook");
    const Variable beyond = script.shared();  // map units past the end of the arm
    // Relative to the boom and not to the middle of the unit, since distance and heading have to
    // be measured from the point about which the boom turns.
    const auto fromBoom = [&](const Value& place) {
        return place - script.get(Fact::PlaceOfPiece, static_cast<std::int32_t>(boom));
    };
    const auto slideTo = [&](const Value& reach) {
        script.move(arm, Axis::Z, reach, length(40));
        script.waitForMove(arm, Axis::Z);
    };
    const auto turnTo = [&](const Value& heading) {
        script.turn(boom, Axis::Y, heading, degrees(70));
        script.waitForTurn(boom, Axis::Y);
    };
    using Step = std::function<void()>;
    // Writes the whole course of a pickup or a drop. The three steps add script code of their own:
    // `before` once the unit is busy, `there` with the hook at the place, `after` with the boom
    // back home. BoomCalc has to run first, because it sets `beyond`. If the place is too far
    // away, nothing moves and the unit does not become busy.
    const auto reachFor = [&](const Value& place, const Step& before, const Step& there, const Step& after) {
        script.call("BoomCalc", {place});
        script.when(beyond < boomReach, [&] {
            script.set(Fact::Busy, 1);
            before();
            turnTo(script.get(Fact::HeadingTo, fromBoom(place)) + degrees(180));
            // Undoes the division by 65536 in BoomCalc. At a distance of 100 map units `beyond` is
            // 70, and the arm slides out by 70; at 20 it is -10, and the arm draws in by 10.
            slideTo(beyond * 65536);
            there();
            slideTo(0);
            turnTo(0);
            after();
            script.set(Fact::Busy, 0);
        });
    };
    const auto nothing = [] {};
    // The step runs after `hang` has returned, so it holds `cargo` by value; a reference to the
    // parameter would dangle by then.
    const auto hang = [&](Variable cargo) {
        return [&script, cargo, hook] { script.attach(cargo, static_cast<std::int32_t>(hook)); };
    };
    script.function("TransportPickup", [&] {
        const Variable cargo = script.local();
        // -1 takes the place of the hook's number, so that the cargo no longer hangs from the hook
        // once the boom is home.
        const auto stow = [&] { script.attach(cargo, -1); };
        reachFor(script.get(Fact::PlaceOfUnit, cargo), nothing, hang(cargo), stow);
    });
    // The cargo is the first argument and the place the second, so the locals must keep this
    // order. The cargo goes on the hook before the boom moves.
    script.function("TransportDrop", [&] {
        const Variable cargo = script.local(), place = script.local();
        reachFor(
            place, hang(cargo), [&] { script.drop(cargo); }, nothing);
    });
    // The game reads the reach out of this function without running it: what is taken off the distance, and
    // what the rest has to be less than.
    script.function("BoomCalc", [&] {
        const Variable place = script.local(), answer = script.local();
        // With 30 taken off and a limit of 130, a distance of 159 map units leaves 129 and is
        // within reach, while 160 leaves 130 and is not.
        script.set(beyond, script.get(Fact::DistanceTo, fromBoom(place)) / 65536 - boomLength);
        script.set(answer, beyond < boomReach);
    });
}

// A weapon keeps its slot number even if the slot before it is empty, so that piece names and
// script functions match. Pieces are asked for only where there is a weapon, since a ship without
// one may lack them.
std::vector<WeaponRig> rigs(Script& script, const Unit& unit, std::size_t side) {
    std::vector<WeaponRig> weapons;
    for (int slot = 0; slot < 2; ++slot) {
        if (weaponOf(unit, side, static_cast<std::size_t>(slot)).empty()) continue;
        const std::string mark = std::to_string(slot + 1);
        weapons.push_back({slot, script.piece("turret" + mark), script.piece("sleeve" + mark),
                           script.piece("barrel" + mark), script.piece("flare" + mark)});
    }
    return weapons;
}

}  // namespace

Machine makeHover(const Unit& unit, std::size_t side) {
    Hover hover{makeBase(unit.footX, unit.footZ)};
    shape<Hover>(hover, hovers, unit, side);
    Script script;
    const PieceId turret = script.piece("turret"), flare = script.piece("flare"), deck = script.piece("deck");
    script.function("Create", [&] { script.hide(flare); });
    addWakeScript(script);
    addWeapons(script, {{0, turret, script.piece("sleeve"), script.piece("barrel"), flare}});
    // The base rocks and takes everything on it along, while smoke and the last blast come from
    // the deck. The turret is the first piece to fly off, then the skirt.
    addRecoil(script, script.piece("base"));
    addLife(script, deck, {turret, script.piece("skirt")});
    return {std::move(hover.base), std::move(script), {"turret", 18, {"barrel"}}};
}

Machine makeShip(const Unit& unit, std::size_t side) {
    Ship ship{makeBase(unit.footX, unit.footZ)};
    shape<Ship>(ship, ships, unit, side);
    Script script;
    // Collected before Create is written, because Create hides the flare of each weapon.
    const std::vector<WeaponRig> weapons = rigs(script, unit, side);
    script.function("Create", [&] {
        for (const WeaponRig& weapon : weapons) script.hide(weapon.flare);
    });
    addWakeScript(script);
    // Without this condition an unarmed ship would get a TargetCleared with nothing in it.
    if (!weapons.empty()) addWeapons(script, weapons);
    if (has(unit, "canload")) addLoading(script);
    std::vector<PieceId> loose{script.piece("bridge")};
    for (const WeaponRig& weapon : weapons) loose.push_back(weapon.turret);
    addLife(script, script.piece("hull"), loose);
    // One list of names serves all ships, so it can hold pieces that a model lacks: the scow has
    // no turret1, the grebe no boom2.
    return {std::move(ship.base), std::move(script), {"bridge", 22, {"turret1", "boom2"}}};
}

}  // namespace vh::demo
