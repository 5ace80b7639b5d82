#include "demo/models/gun.h"
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

struct Tower {
    Piece base;
    Piece& shaft = addPiece(base, "shaft", {});
    Gun gun{addPiece(base, "turret", {})};
};

// A bird on three long legs.
void stork(Tower& t, const Style& s) {
    addSolid(t.base, Up, cutBox(26, 26, 8), {{0}, {4}, {5, 1}}, s.hull);
    for (int i = 0; i < 3; ++i) {
        Piece leg;
        addSolid(leg, Up, box(2.6, 2.6), {{0}, {33}}, s.frame);
        turnShape(leg, 14, 0, 0);
        for (Point& p : leg.points) p.z -= 11;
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
    t.gun.turret.offset = {0, 25, 0};
    addSolid(t.gun.turret, Up, cutBox(20, 18, 5), {{0}, {8}, {9, 1}}, s.trim);
    addSolid(t.gun.turret, Up, box(9, 8), {{9}, {13, 1}}, s.roof, {0, 0, 2});
    t.gun.sleeve.offset = {0, 4, -8};
    addSolid(t.gun.barrel, Ahead, box(9, 6), {{0}, {4}}, s.dark);
    addSolid(t.gun.barrel, Ahead, box(6, 4), {{4}, {6}}, s.glass);
    addFlare(t.gun, 7, 3);
}

}  // namespace

Machine makeTower(const Unit& unit, std::size_t side) {
    Tower tower{makeBase(unit.footX, unit.footZ)};
    (side == tarn ? stork : cairn)(tower, styleOf(side, false));

    Script script;
    const PieceId turret = script.piece("turret"), flare = script.piece("flare");
    script.function("Create", [&] { script.hide(flare); });
    addWeapons(script, {{0, turret, script.piece("sleeve"), script.piece("barrel"), flare, 90}});
    addLife(script, script.piece("shaft"), {turret, script.piece("base")});
    return {std::move(tower.base), std::move(script), {"turret", 24, {"sleeve", "barrel"}}};
}

}  // namespace vh::demo
