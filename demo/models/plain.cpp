/*
 * Builds simple structures, such as platforms, vents and wall blocks, out of stacked solids. A
 * table holds two drawing functions for each key, and the one picked by unit and side fills the
 * base and the top piece. Where one solid stands on another, its first section repeats the height
 * at which the lower one ends. The script of an air base names the pieces land1 to land4, so its
 * design has to call addPads.
 */
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

struct Plain {
    Piece base;
    Piece& top = addPiece(base, "top", {});
};

// Four landing places, each the middle of its own platform.
void addPads(Plain& p, double height, double thickness, const Skin& board, const Skin& rim) {
    // In x and z, land1 is at (22, 22), land2 at (-22, 22), land3 at (22, -22) and land4 at (-22,
    // -22). Being 40 wide, the platforms leave a gap of 4 between them.
    for (int i = 0; i < 4; ++i) {
        const double x = i % 2 ? -22 : 22, z = i / 2 ? -22 : 22;
        Piece& land = addPiece(p.base, "land" + std::to_string(i + 1), {x, height, z});
        // The deck is at 0, so the origin of the piece marks the landing place. The two sections
        // at 0 make a flat rim 5 wide, and the board begins at the inner one. The section at 0.1
        // is needed because an end takes the skin of the stretch before it; without it the deck
        // would look like the rim.
        addSolid(land, Up, cutBox(40, 40, 10), {{-thickness}, {0}, {0, 5, &board}, {0.1, 5}}, rim);
    }
}

void perch(Plain& p, const Style& s) {
    // The posts end at 17, the underside of platforms that are 3 thick at height 20.
    for (const double x : {-22.0, 22.0})
        for (const double z : {-22.0, 22.0}) addSolid(p.base, Up, box(7, 7), {{0}, {17}}, s.frame, {x, 0, z});
    addPads(p, 20, 3, s.cloth, s.hull);
    addSolid(p.top, Up, box(3, 3), {{0}, {48}}, s.frame);
    addSolid(p.top, Up, ring(6, 5), {{44}, {50, 2}}, s.roof);
}

void roost(Plain& p, const Style& s) {
    // As thick as they are high, these platforms reach down to the ground.
    addPads(p, 14, 14, s.dark, s.trim);
    addSolid(p.top, Up, box(17, 17), {{0}, {24}, {25, 1}}, s.hull);
    addSolid(p.top, Up, box(9, 9), {{25}, {29, 1}}, s.roof);
}

// A bell of brass over the vent, and a pipe that leads away from it.
void steamBell(Plain& p, const Style& s) {
    addSolid(p.base, Up, cutBox(60, 60, 18), {{0}, {5}, {7, 2}}, s.hull);
    addSolid(p.top, Up, ring(8, 21), {{7}, {20, 2}, {30, 8}, {34, 14}}, s.trim);
    addSolid(p.top, Up, ring(6, 5), {{34}, {40, 1}}, s.roof);
    // Part of the base and not of the top, so in a wreck the pipe stays upright while the bell
    // falls over.
    addSolid(p.base, Up, ring(6, 5), {{7}, {30}}, s.frame, {22, 0, -16});
}

void ventCap(Plain& p, const Style& s) {
    addSolid(p.base, Up, box(62, 62), {{0}, {8}, {9, 1}}, s.hull);
    addSolid(p.top, Up, box(44, 40), {{9}, {20}, {22, 2}}, s.hull);
    addSolid(p.top, Up, box(16, 14), {{22}, {29, 1}}, s.mark, {0, 0, -4});
    for (const double x : {-14.0, 14.0})
        addSolid(p.top, Up, box(11, 11), {{22}, {42, 1.5}}, s.trim, {x, 0, 9});
}

// A copper still with its worm.
void still(Plain& p, const Style& s) {
    addSolid(p.base, Up, cutBox(44, 42, 12), {{0}, {5}, {6, 1}}, s.hull);
    addSolid(p.top, Up, ring(8, 11), {{6}, {18}, {25, 6}}, s.trim, {-7, 0, 3});
    addSolid(p.top, Up, ring(6, 3), {{25}, {33}}, s.roof, {-7, 0, 3});
    addSolid(p.top, Up, ring(6, 6), {{6}, {20, 1}}, s.glass, {13, 0, 3});
    // The tube runs from x -6, inside the neck at -7, to x 14, above the glass vessel at 13.
    addSolid(p.top, Side, {{1, 29}, {5, 29}, {5, 32}, {1, 32}}, {{-6}, {14}}, s.trim);
}

void retort(Plain& p, const Style& s) {
    addSolid(p.base, Up, box(44, 42), {{0}, {7}, {8, 1}}, s.hull);
    addSolid(p.top, Up, box(22, 24), {{8}, {20}, {22, 2}}, s.hull, {-8, 0, 3});
    addSolid(p.top, Up, box(9, 9), {{22}, {25, 1}}, s.roof, {-8, 0, 3});
    addSolid(p.top, Up, box(10, 10), {{8}, {36, 1.5}}, s.trim, {13, 0, 8});
    addSolid(p.top, Up, box(10, 14), {{8}, {14, 1}}, s.trim, {13, 0, -10});
}

// Round tanks in a row; or barns with steep roofs.
void cistern(Plain& p, const Style& s) {
    addSolid(p.base, Up, cutBox(60, 58, 16), {{0}, {5}, {6, 1}}, s.hull);
    for (const double x : {-14.0, 14.0}) {
        addSolid(p.top, Up, ring(8, 13), {{6}, {26}, {31, 5}}, s.trim, {x, 0, 8});
        addSolid(p.top, Up, box(6, 6), {{31}, {33, 0.6}}, s.roof, {x, 0, 8});
    }
    addSolid(p.top, Up, ring(8, 10), {{6}, {16}, {17, 1}}, s.glass, {0, 0, -17});
}

void siloBarn(Plain& p, const Style& s) {
    addSolid(p.base, Up, box(60, 58), {{0}, {6}, {7, 1}}, s.hull);
    // The sections at -8 and 8 do not change the outline. They split a length of 47 into 17, 16
    // and 14, because shorter faces sort better by depth.
    for (const double x : {-17.0, 0.0, 17.0})
        addSolid(p.top, Ahead, {{x - 8, 7}, {x + 8, 7}, {x + 8, 20}, {x + 2, 28}, {x - 2, 28}, {x - 8, 20}},
                 {{-25}, {-8}, {8}, {22}}, x == 0 ? s.trim : s.hull);
    addSolid(p.top, Up, box(7, 9), {{27}, {33, 1}}, s.roof, {0, 0, 6});
}

// No file has this texture, as happens to old add-ons: the game has to show something all the same.
const Skin lost{{"moss", 0}, {"moss", 0}, {"moss", 0}, {}};

void dyke(Plain& p, const Style& s) {
    addSolid(p.top, Up, box(15, 15), {{0}, {9, 2}}, s.frame);
    addSolid(p.top, Up, box(12, 12), {{9}, {12, 1}}, s.hull);
    addSolid(p.top, Up, box(3, 3), {{12}, {13}}, lost, {-2, 0, 2});
}

void drystone(Plain& p, const Style& s) {
    addSolid(p.top, Up, box(15, 15), {{0}, {7}, {8, 1}}, s.cloth);
    addSolid(p.top, Up, box(12, 11), {{8}, {13}, {14, 1}}, s.hull, {1, 0, 0});
    addSolid(p.top, Up, box(3, 3), {{14}, {15}}, lost, {2, 0, 1});
}

constexpr Design<Plain> plainDesigns[] = {{"pad", {perch, roost}},
                                          {"geo", {steamBell, ventCap}},
                                          {"mak", {still, retort}},
                                          {"sto", {cistern, siloBarn}},
                                          {"wal", {dyke, drystone}}};

}  // namespace

Machine makePlain(const Unit& unit, std::size_t side) {
    Plain plain{makeBase(unit.footX, unit.footZ)};
    shape<Plain>(plain, plainDesigns, unit, side);
    Script script;
    const PieceId top = script.piece("top");
    script.function("Create", [] {});
    if (has(unit, "isairbase")) {
        script.function("QueryLandingPad", [&] {
            std::vector<Variable> answers;
            // The answers go back through the function's first locals, so all four are made before
            // anything else.
            for (int i = 0; i < 4; ++i) answers.push_back(script.local());
            for (int i = 0; i < 4; ++i)
                script.set(answers[static_cast<std::size_t>(i)],
                           static_cast<std::int32_t>(script.piece("land" + std::to_string(i + 1))));
        });
        addBuilder(script, top, top, script.piece("base"));
    }
    addLife(script, top, {script.piece("base")});
    // Designs without platforms have no land2 or land3; there these names match nothing when the
    // wreck is made.
    return {std::move(plain.base), std::move(script), {"top", 14, {"land2", "land3"}}};
}

}  // namespace vh::demo
