/*
 * Builds silos: a shaft under two hinged lids with a missile's nose inside. makeSilo makes the
 * base, has shape run one of the four builders on it, and then writes a script that finds the
 * pieces by name. The builders stack solids from the ground up and hand the height of the shaft's
 * top to addLids and addMissile. Aiming shows the missile and opens the lids; firing hides it,
 * waits, and shuts them again.
 */
#include "demo/models/gun.h"
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

// base has to stay first: members are initialised in order, and the references bind to children
// hung on it. In a copy they would still name the first silo's pieces.
struct Silo {
    Piece base;
    Piece& lidLeft = addPiece(base, "lidl", {});
    Piece& lidRight = addPiece(base, "lidr", {});
    Piece& missile = addPiece(base, "missile", {});
    Piece& flare = addPiece(base, "flare", {0, 20, 0});
};

// A lid's origin is its hinge at the outer edge, and the plate reaches inwards from there. With
// width 26 the hinges are at x 13 and -13, and each plate covers 0.2 to 12.8 from the middle. The
// skin is closed because an open lid shows its underside.
void addLids(Silo& silo, double width, double height, const Skin& skin) {
    for (const double side : {-1.0, 1.0}) {
        Piece& lid = side > 0 ? silo.lidLeft : silo.lidRight;
        lid.offset = {side * width / 2, height, 0};
        addSolid(lid, Up, box(width / 2 - 0.4, width), {{0}, {5}, {6, 1}}, closed(skin),
                 {-side * width / 4, 0, 0});
    }
}

// Only the nose: the rest would show through the floor of the shaft.
void addMissile(Silo& silo, double floor, double radius, const Skin& nose) {
    silo.missile.offset.y = floor;
    addSolid(silo.missile, Up, ring(6, radius), {{0}, {2}, {5, radius * 0.7}}, nose);
}

// Ribs of a parasol round a well.
void parasol(Silo& silo, const Style& s) {
    // Solids have no holes, so a dark plate stands for the shaft: at height 12 the inset jumps to
    // 13, and the plate rises by 0.1. It is 58 - 2 * 13 = 32 wide, more than the 26 of the lids.
    addSolid(silo.base, Up, cutBox(58, 58, 17), {{0}, {10}, {12, 2}, {12, 13, &s.dark}, {12.1, 13}}, s.hull);
    addLids(silo, 26, 12, s.cloth);
    addMissile(silo, 12.2, 5, s.roof);
    for (int i = 0; i < 4; ++i) {
        // Built apart, since turnShape would turn everything already in the base. The ribs end up
        // at 45, 135, 225 and 315 degrees, over the cut corners.
        Piece rib;
        addLeaning(rib, {-28}, Up, box(3, 2), {{0}, {26}}, s.trim, {0, 0, -23});
        addLeaning(rib, {-62}, Up, box(16, 1.4), {{0}, {13}}, s.cloth, {0, 20, -33});
        turnShape(rib, 0, 45 + 90 * i, 0);
        addShape(silo.base, rib, {0, 10, 0});
    }
    addSolid(silo.base, Up, box(10, 8), {{12}, {15, 0.6}}, s.roof, {0, 0, 20});
}

// Four posts that hold a roof of slate over the shaft's mouth.
void awning(Silo& silo, const Style& s) {
    addSolid(silo.base, Up, box(60, 60), {{0}, {9}, {10, 1}, {10, 16, &s.dark}, {10.1, 16}}, s.hull);
    addLids(silo, 27, 10, s.trim);
    addMissile(silo, 10.2, 6, s.roof);
    for (const double x : {-22.0, 22.0}) {
        addSolid(silo.base, Side, {{-26, 10}, {26, 10}, {26, 26}, {-26, 17}}, {{x - 4}, {x + 4}}, s.hull);
        addSolid(silo.base, Up, box(6, 12), {{22}, {30, 0.6}}, s.roof, {x, 0, 18});
    }
}

// A tall gantry beside a well of brass.
void springTide(Silo& silo, const Style& s) {
    addSolid(silo.base, Up, cutBox(76, 76, 24), {{0}, {8}, {10, 2}}, s.hull);
    addSolid(silo.base, Up, cutBox(50, 50, 15), {{10}, {18}, {20, 2}, {20, 8, &s.dark}, {20.1, 8}}, s.trim);
    addLids(silo, 32, 20, s.door);
    addSolid(silo.base, Up, box(14, 11), {{10}, {14, 0.5}}, s.mark, {0, 0, -30});
    addMissile(silo, 20.2, 8, s.roof);
    for (const double x : {-5.0, 5.0}) addSolid(silo.base, Up, box(3, 3), {{10}, {62}}, s.frame, {x, 0, 32});
    for (const double y : {28.0, 42.0, 56.0})
        addSolid(silo.base, Up, box(15, 4), {{y}, {y + 3}}, s.trim, {0, 0, 32});
}

// Rubble piled against a shaft.
void landslide(Silo& silo, const Style& s) {
    addSolid(silo.base, Up, box(78, 78), {{0}, {8}, {9, 1}}, s.hull);
    addSolid(silo.base, Up, box(56, 54), {{9}, {19}, {20, 1}, {20, 10, &s.dark}, {20.1, 10}}, s.cloth);
    addLids(silo, 33, 20, s.door);
    addSolid(silo.base, Up, box(16, 10), {{9}, {13, 0.5}}, s.mark, {0, 0, -32});
    addMissile(silo, 20.2, 9, s.roof);
    for (const double x : {-31.0, 31.0}) {
        addSolid(silo.base, Up, box(12, 14), {{9}, {30, 1}}, s.trim, {x, 0, 26});
        addSolid(silo.base, Up, box(12, 26), {{9}, {16, 1}}, s.hull, {x, 0, -10});
    }
}

constexpr Design<Silo> siloDesigns[] = {{"ant", {parasol, awning}}, {"nuk", {springTide, landslide}}};

}  // namespace

Machine makeSilo(const Unit& unit, std::size_t side) {
    Silo silo{makeBase(unit.footX, unit.footZ)};
    shape<Silo>(silo, siloDesigns, unit, side);
    Script script;
    const PieceId left = script.piece("lidl"), right = script.piece("lidr"),
                  missile = script.piece("missile"), flare = script.piece("flare");
    // The signs differ because the lids reach from their hinges in opposite directions. Angle and
    // speed are the same for both, so it is enough to wait for the left one.
    const auto turnLids = [&](double angle) {
        script.turn(left, Axis::Z, degrees(angle), degrees(70));
        script.turn(right, Axis::Z, -degrees(angle), degrees(70));
        script.waitForTurn(left, Axis::Z);
    };
    script.function("Create", [&] {
        script.hide(flare);
        script.hide(missile);
    });
    for (const char* query : {"QueryPrimary", "AimFromPrimary"})
        script.function(query, [&] {
            const Variable answer = script.local();
            script.set(answer, static_cast<std::int32_t>(flare));
        });
    script.function("AimPrimary", [&] {
        // The signal goes out before this thread takes the mark, so it is meant for earlier aiming
        // threads and not for this one.
        script.signal(threads::aim);
        script.markThread(threads::aim);
        script.show(missile);
        turnLids(110);
        script.giveBack(1);
    });
    script.function("FirePrimary", [&] {
        script.hide(missile);
        script.sleep(4000);
        turnLids(0);
    });
    addLife(script, script.piece("base"), {left, right, missile});
    return {std::move(silo.base), std::move(script), {"lidl", 24, {"missile", "lidr"}}};
}

}  // namespace vh::demo
