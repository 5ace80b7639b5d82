/*
 * Builds the models and scripts of towers. makeTower makes the pieces first, lets the table pick a
 * shape function by unit code and side, then splits off the live faces and writes a script that
 * finds the pieces again by name. The shape functions only fill pieces that are already there and
 * set their offsets, so the script needs to know nothing of the design. Heights grow with y and
 * ahead is negative z. The turret hangs from the base and not from the shaft, so its offset has to
 * follow the top of the shaft by hand.
 */
#include "demo/models/gun.h"
#include "demo/models/live_faces.h"
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

// The members are built in the order they stand here, and shaft and gun both hang from base, so
// base must stay first. shaft is a reference into base: a copied Tower would still point at the
// pieces of the old one.
struct Tower {
    Piece base;
    Piece& shaft = addPiece(base, "shaft", {});
    Gun gun{base};
};

// A bird on three long legs.
void stork(Tower& t, const Style& s) {
    addSolid(t.base, Up, cutBox(26, 26, 8), {{0}, {4}, {5, 1}}, s.hull);
    for (int i = 0; i < 3; ++i) {
        // Each leg is made in a piece of its own, because turning a shared one would take the
        // earlier legs along. The three are turned to 60, 180 and 300 degrees and then join the
        // shaft. A leg of 33 that leans by 14 degrees rises about 32; lifted by 3 it ends near 35,
        // just past the turret's seat at 34.
        Piece leg;
        addLeaning(leg, {14}, Up, box(2.6, 2.6), {{0}, {33}}, s.frame, {0, 0, -11});
        turnShape(leg, 0, 60 + 120 * i, 0);
        addShape(t.shaft, leg, {0, 3, 0});
    }
    t.gun.turret.offset = {0, 34, 0};
    addSolid(t.gun.turret, Up, punt(12, 20, 5, 4, 5, 9), {{-2, 2}, {3}, {6, 2}}, s.trim, {0, 0, 3});
    addSolid(t.gun.turret, Up, box(6, 8), {{6}, {8, 1}}, s.roof, {0, 0, 2});
    t.gun.sleeve.offset = {0, 3, -6};
    addSolid(t.gun.barrel, Ahead, ring(6, 2.4), {{0}, {16, 1.4}}, s.cloth);
    addFlare(t.gun, 17, 2);
}

// Stones piled up by hand, with an eye in the topmost.
void cairn(Tower& t, const Style& s) {
    addSolid(t.shaft, Up, box(28, 28), {{0}, {9}, {10, 1}}, s.hull);
    addSolid(t.shaft, Up, cutBox(22, 24, 4), {{10}, {17}, {18, 1}}, s.cloth, {1, 0, 0});
    addSolid(t.shaft, Up, box(19, 17), {{18}, {24}, {25, 1}}, s.hull, {-1, 0, 1});
    // The stones end at 10, 18 and 25, each starting where the one below ends, so a new height for
    // one must be carried on to all above it, this offset included.
    t.gun.turret.offset = {0, 25, 0};
    addSolid(t.gun.turret, Up, cutBox(20, 18, 5), {{0}, {8}, {9, 1}}, s.trim);
    addSolid(t.gun.turret, Up, box(9, 8), {{9}, {13, 1}}, s.roof, {0, 0, 2});
    t.gun.sleeve.offset = {0, 4, -8};
    addSolid(t.gun.barrel, Ahead, box(9, 6), {{0}, {4}}, s.dark);
    addSolid(t.gun.barrel, Ahead, box(6, 4), {{4}, {6}}, s.lamp);
    addFlare(t.gun, 7, 3);
}

// Three lances under a net between two masts.
void netMast(Tower& t, const Style& s) {
    addSolid(t.base, Up, cutBox(24, 24, 7), {{0}, {4}, {5, 1}}, s.hull);
    addSolid(t.shaft, Up, box(5, 5), {{4}, {28, 1}}, s.frame);
    t.gun.turret.offset = {0, 28, 0};
    addSolid(t.gun.turret, Up, ring(6, 4.5), {{0}, {4, 0.6}}, s.roof);
    t.gun.sleeve.offset = {0, 6, 0};
    addSolid(t.gun.sleeve, Ahead, box(24, 2), {{-1}, {1}}, s.trim);
    addSolid(t.gun.sleeve, Up, box(22, 9), {{-0.6}, {0.6}}, s.cloth, {0, 0, 7});
    for (const double x : {-10.0, 0.0, 10.0})
        addSolid(t.gun.barrel, Ahead, ring(6, 1.8), {{-6}, {7}, {12, 1.4}}, s.roof, {x, 2.5, 0});
    addFlare(t.gun, 13, 2.5);
}

// Rows of holes in a slab, and in each hole a rocket.
void pigeonLoft(Tower& t, const Style& s) {
    addSolid(t.shaft, Up, box(26, 24), {{0}, {8}, {9, 1}}, s.hull);
    addSolid(t.shaft, Up, box(12, 12), {{9}, {20}}, s.cloth);
    t.gun.turret.offset = {0, 20, 0};
    addSolid(t.gun.turret, Up, box(16, 10), {{0}, {3}}, s.trim);
    t.gun.sleeve.offset = {0, 9, 0};
    addSolid(t.gun.sleeve, Ahead, box(25, 13), {{-8}, {8}}, s.hull);
    addSolid(t.gun.sleeve, Up, box(9, 9), {{6.5}, {9, 1}}, s.roof);
    // Three columns and two rows make six tubes. They start at 8, where the slab on the sleeve
    // ends, so they stand out of its front.
    for (const double x : {-8.0, 0.0, 8.0})
        for (const double y : {-3.0, 3.0})
            addSolid(t.gun.barrel, Ahead, box(4.4, 4), {{8}, {10, 1}}, s.trim, {x, y, 0});
    addFlare(t.gun, 12, 3);
}

// A sluice gate with a gun in its middle.
void weirGun(Tower& t, const Style& s) {
    addSolid(t.shaft, Up, cutBox(44, 44, 11), {{0}, {8}, {10, 2}}, s.hull);
    t.gun.turret.offset = {0, 10, 2};
    addSolid(t.gun.turret, Up, punt(30, 32, 16, 18, 9, 7), {{0}, {10}, {14, 3}}, s.trim);
    addSolid(t.gun.turret, Up, box(13, 12), {{14}, {17, 1}}, s.roof, {0, 0, 3});
    addSolid(t.gun.turret, Up, box(1.6, 1.6), {{14}, {36}}, s.frame, {9, 0, 9});
    t.gun.sleeve.offset = {0, 7, -11};
    addSolid(t.gun.sleeve, Ahead, box(18, 9), {{0}, {5, 1}}, s.hull);
    for (const double x : {-4.5, 4.5}) {
        addSolid(t.gun.barrel, Ahead, ring(6, 2.6), {{5}, {22, 0.4}}, s.dark, {x, 0, 0});
        addSolid(t.gun.barrel, Ahead, ring(6, 3.2), {{22}, {26}}, s.trim, {x, 0, 0});
    }
    addFlare(t.gun, 27, 5);
}

// Two posts, a beam across, and a furnace mouth between them.
void lintel(Tower& t, const Style& s) {
    addSolid(t.shaft, Up, box(46, 44), {{0}, {9}, {10, 1}}, s.hull);
    t.gun.turret.offset = {0, 10, 2};
    addSolid(t.gun.turret, Up, box(38, 30), {{0}, {5}, {6, 1}}, s.hull);
    for (const double x : {-14.0, 14.0})
        addSolid(t.gun.turret, Up, box(10, 20), {{6}, {19}}, s.hull, {x, 0, 0});
    addSolid(t.gun.turret, Up, box(42, 13), {{19}, {26}, {27, 1}}, s.cloth, {0, 0, 3});
    addSolid(t.gun.turret, Up, box(14, 9), {{27}, {30, 1}}, s.roof, {0, 0, 3});
    t.gun.sleeve.offset = {0, 12, -2};
    addSolid(t.gun.sleeve, Ahead, ring(8, 7), {{-4}, {8}}, s.dark);
    addSolid(t.gun.barrel, Ahead, ring(8, 6), {{8}, {20}}, s.trim);
    addSolid(t.gun.barrel, Ahead, ring(8, 7.5), {{20}, {25}}, s.trim);
    addFlare(t.gun, 26, 7);
}

// A barrel as long as its island, on a turning bridge.
void farWeir(Tower& t, const Style& s) {
    addSolid(t.shaft, Up, cutBox(76, 76, 22), {{0}, {8}, {10, 2}, {10, 12, &s.frame}, {10.1, 12}}, s.hull);
    t.gun.turret.offset = {0, 10, 6};
    addSolid(t.gun.turret, Up, punt(40, 54, 16, 20, 20, 12), {{0}, {9}, {13, 3}}, s.trim);
    addSolid(t.gun.turret, Up, box(14, 16), {{13}, {19, 1}}, s.mark, {0, 0, 10});
    for (const double x : {-15.0, 15.0})
        addSolid(t.gun.turret, Up, box(2.4, 2.4), {{10}, {44}}, s.frame, {x, 0, 6});
    // A Side outline is given in z and height. The cloth lies at z 5 to 7, around the masts at z
    // 6, hangs from their top at 44 down to 34, and spans the x from one mast to the other.
    addSolid(t.gun.turret, Side, {{5, 34}, {7, 34}, {7, 44}, {5, 44}}, {{-15}, {15}}, s.cloth);
    t.gun.sleeve.offset = {0, 14, -8};
    addSolid(t.gun.sleeve, Ahead, box(14, 11), {{-8}, {8, 1}}, s.hull);
    addSolid(t.gun.barrel, Ahead, ring(6, 4.5), {{8}, {26}, {44, 1}}, s.cloth);
    addSolid(t.gun.barrel, Ahead, ring(6, 5), {{44}, {50}}, s.trim);
    addFlare(t.gun, 51, 8);
}

// A cliff of slabs that leans on its own gun.
void scarp(Tower& t, const Style& s) {
    addSolid(t.shaft, Up, box(78, 76), {{0}, {8}, {9, 1}}, s.hull);
    t.gun.turret.offset = {0, 9, 6};
    addSolid(t.gun.turret, Up, cutBox(58, 50, 8), {{0}, {9}, {10, 1}}, s.cloth);
    addSolid(t.gun.turret, Up, box(46, 28), {{10}, {19}, {20, 1}}, s.hull, {0, 0, 9});
    addSolid(t.gun.turret, Up, box(18, 18), {{20}, {24, 1}}, s.mark, {0, 0, 10});
    for (const double x : {-18.0, 18.0})
        addSolid(t.gun.turret, Up, box(7, 7), {{19}, {38, 1}}, s.trim, {x, 0, 16});
    t.gun.sleeve.offset = {0, 15, -5};
    addSolid(t.gun.sleeve, Ahead, box(24, 14), {{0}, {10, 1}}, s.trim);
    addSolid(t.gun.barrel, Ahead, ring(8, 6.5), {{10}, {36}}, s.dark);
    addSolid(t.gun.barrel, Ahead, ring(8, 8.5), {{20}, {24}}, s.trim);
    addSolid(t.gun.barrel, Ahead, ring(8, 8.5), {{36}, {44}}, s.trim);
    addFlare(t.gun, 45, 9);
}

// The first shape is for side 0, the second for side 1. shape throws a logic_error when a unit's
// code has no row here, and it indexes the pair without a check, so side must be 0 or 1.
constexpr Design<Tower> towerDesigns[] = {{"lit", {stork, cairn}},
                                          {"aat", {netMast, pigeonLoft}},
                                          {"hvy", {weirGun, lintel}},
                                          {"gun", {farWeir, scarp}}};

}  // namespace

Machine makeTower(const Unit& unit, std::size_t side) {
    Tower tower{makeBase(unit.footX, unit.footZ)};
    // Tower is spelt out because a span parameter cannot be deduced from an array.
    shape<Tower>(tower, towerDesigns, unit, side);
    // This has to come after shape, since before it the design has put no faces on the pieces.
    const std::vector<std::string> live = splitOffLiveFaces(tower.base);

    Script script;
    const PieceId turret = script.piece("turret"), flare = script.piece("flare");
    script.function("Create", [&] {
        script.hide(flare);
        keepLive(script, live);
    });
    addWeapons(script, {{0, turret, script.piece("sleeve"), script.piece("barrel"), flare, 90}});
    addLife(script, script.piece("shaft"), {turret, script.piece("base")});
    // After the move shaft and gun must not be used, as they refer to pieces inside base. A ruin
    // keeps string_views, so its names must outlive the Machine, as literals do.
    return {std::move(tower.base), std::move(script), {"turret", 24, {"sleeve", "barrel"}}};
}

}  // namespace vh::demo
