/*
 * Builds a unit whose four hinged leaves open and shut, in a shape that depends on the side, and
 * writes the script that moves them. The leaves are modelled open with their offset as the hinge,
 * so a turn of 0 means open and the angles of the fold table mean shut. Activate, Deactivate and
 * Flinch signal the same thread mark, so the latest of them overrules a Flinch that still waits.
 */
#include "demo/models/templates.h"

#include <array>
#include <string>

namespace vh::demo {
namespace {

using enum Along;

struct Panel {
    Piece base;
    // These point into the children of base, so a copy of a Panel would still point at the leaves
    // of the first one.
    std::array<Piece*, 4> leaves{&addPiece(base, "leaf1", {}), &addPiece(base, "leaf2", {}),
                                 &addPiece(base, "leaf3", {}), &addPiece(base, "leaf4", {})};
};

// A flower of mirrors round a brass eye. The petals are hinged at the inner edge.
void mirrorPan(Panel& p, const Style& s) {
    addSolid(p.base, Up, cutBox(34, 34, 10), {{0}, {5}, {6, 1}}, s.hull);
    addSolid(p.base, Up, ring(6, 6), {{6}, {11, 1}, {14, 4}}, s.roof);
    for (int i = 0; i < 4; ++i) {
        Piece& leaf = *p.leaves[i];
        static constexpr Point hinges[4] = {{0, 8, -11}, {-11, 8, 0}, {0, 8, 11}, {11, 8, 0}};
        leaf.offset = hinges[i];
        Skin mirror = s.trim;
        mirror.top = s.pane.top;
        addSolid(leaf, Up, {{-8, 0}, {8, 0}, {13, -19}, {-13, -19}}, {{-1}, {1}}, closed(s.trim));
        addSolid(leaf, Up, {{-6, -2}, {6, -2}, {10.5, -17}, {-10.5, -17}}, {{1}, {1.6}}, mirror);
        // Petals are drawn towards -z. At 90 degrees the second one's tip goes from z -19 to x
        // -19, away from its hinge at x -11.
        turnShape(leaf, 0, 90.0 * i, 0);
    }
}

// Four roofs of slate that drink the sun.
void slateRoof(Panel& p, const Style& s) {
    addSolid(p.base, Up, box(60, 12), {{0}, {5}, {6, 1}}, s.hull);
    for (const double z : {-18.0, 18.0})
        addSolid(p.base, Up, box(12, 24), {{0}, {5}, {6, 1}}, s.hull, {0, 0, z});
    addSolid(p.base, Up, box(9, 9), {{6}, {20, 1}}, s.roof);
    for (int i = 0; i < 4; ++i) {
        Piece& leaf = *p.leaves[i];
        leaf.offset = {i % 2 ? -17.0 : 17.0, 6, i / 2 ? -17.0 : 17.0};
        // Along Side the corners are depth and height: the slab rises 6 over 24, which is the 14
        // degrees of the fold. The pane has the same slope and lies on it, as the slab's top at
        // -10 is 3 + 2 * 0.25 = 3.5.
        addSolid(leaf, Side, {{-12, 0}, {12, 6}, {12, 9}, {-12, 3}}, {{-12}, {12}}, s.trim);
        addSolid(leaf, Side, {{-10, 3.5}, {10, 8.5}, {10, 9.5}, {-10, 4.5}}, {{-10}, {10}}, s.pane);
    }
}

}  // namespace

Machine makePanel(const Unit& unit, std::size_t side) {
    Panel panel{makeBase(unit.footX, unit.footZ)};
    (side == tarn ? mirrorPan : slateRoof)(panel, styleOf(side, false));

    // Petals fold up round the eye, roofs lie down flat. The first two leaves of each kind mirror the others.
    struct Fold {
        Axis axis;
        double angle;
    };
    // Rows go by the number of the side, so their order has to match the choice of shape above.
    static constexpr std::array<std::array<Fold, 4>, 2> folds{
        {{{{Axis::X, -75}, {Axis::Z, 75}, {Axis::X, 75}, {Axis::Z, -75}}},
         {{{Axis::X, -14}, {Axis::X, -14}, {Axis::X, -14}, {Axis::X, -14}}}}};
    Script script;
    std::array<PieceId, 4> leaves;
    for (std::size_t i = 0; i < 4; ++i) leaves[i] = script.piece("leaf" + std::to_string(i + 1));
    const auto fold = [&](double share) {
        for (std::size_t i = 0; i < 4; ++i)
            script.turn(leaves[i], folds[side][i].axis, degrees(share * folds[side][i].angle), degrees(60));
    };
    script.function("Create", [&] {
        for (std::size_t i = 0; i < 4; ++i)
            script.turnNow(leaves[i], folds[side][i].axis, degrees(folds[side][i].angle));
    });
    script.function("Activate", [&] {
        script.signal(threads::yard);
        fold(0);
    });
    script.function("Deactivate", [&] {
        script.signal(threads::yard);
        fold(1);
    });
    // Shuts under fire and opens again when it has been quiet for a while.
    script.function("Flinch", [&] {
        // Ends an earlier Flinch before taking the mark, so the thread does not stop itself and a
        // new hit starts the wait again.
        script.signal(threads::yard);
        script.markThread(threads::yard);
        script.playSound("clang");
        fold(1);
        script.sleep(8000);
        script.when(script.get(Fact::Active), [&] { fold(0); });
    });
    addLife(script, script.piece("base"), {leaves.begin(), leaves.end()});
    return {std::move(panel.base), std::move(script), {"leaf1", 16, {"leaf2", "leaf3"}}};
}

}  // namespace vh::demo
