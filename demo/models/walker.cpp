/*
 * Builds the models and scripts of units on two legs. Walker makes the trunk, arms, head, gun and
 * flare up front, so the script can name them even where a design leaves them bare. The legs alone
 * come from the shape functions, which must call addLeg once with "l" and once with "r".
 * makeWalker runs the shape and then writes the script around the same names. The walk is a thread
 * of its own, which StartMoving and StopMoving end by a signal.
 */
#include "demo/models/gun.h"
#include "demo/models/templates.h"

#include <array>
#include <cstdlib>

namespace vh::demo {
namespace {

using enum Along;

struct Leg {
    Piece &thigh, &shin, &foot;
};
// The foot hangs from the shin and the shin from the thigh, so turning a joint takes along all
// below it. The name goes in front: "l" gives lthigh, lshin and lfoot, which addWalk asks for. To
// stand on the ground a design sets the pelvis at thigh + shin + 1, as the foot's shape starts 1
// below its joint: in reeve 8 + 7 + 1 = 16.
Leg addLeg(Piece& pelvis, std::string_view name, Point hip, double thighLength, double shinLength) {
    const std::string prefix(name);
    Piece& thigh = addPiece(pelvis, prefix + "thigh", hip);
    Piece& shin = addPiece(thigh, prefix + "shin", {0, -thighLength, 0});
    return {thigh, shin, addPiece(shin, prefix + "foot", {0, -shinLength, 0})};
}

// Each member hangs from one made above it, so the order matters. The gun goes with the right arm
// and the nano with the left.
struct Walker {
    Piece base;
    Piece& pelvis = addPiece(base, "pelvis", {});
    Piece& torso = addPiece(pelvis, "torso", {});
    Piece& leftArm = addPiece(torso, "larm", {});
    Piece& nano = addPiece(leftArm, "nano", {});
    Piece& rightArm = addPiece(torso, "rarm", {});
    Piece& gun = addPiece(rightArm, "gun", {});
    Piece& flare = addPiece(gun, "flare", {});
    Piece& head = addPiece(torso, "head", {});
};

// Tall and upright, with the guild's sail on his back.
void reeve(Walker& w, const Style& s) {
    w.pelvis.offset = {0, 16, 0};
    addSolid(w.pelvis, Up, box(11, 8), {{-2, 1}, {3}}, s.trim);
    for (const bool left : {true, false}) {
        const Leg leg = addLeg(w.pelvis, left ? "l" : "r", {left ? 5.0 : -5.0, 0, 0}, 8, 7);
        addSolid(leg.thigh, Up, box(5, 6), {{-8, 0.8}, {1}}, s.hull);
        addSolid(leg.shin, Up, box(4, 5), {{-7}, {1}}, s.frame);
        addSolid(leg.foot, Up, box(6, 11), {{-1}, {2, 1}}, s.trim, {0, 0, -2});
    }
    w.torso.offset = {0, 4, 0};
    addSolid(w.torso, Up, cutBox(16, 11, 3), {{0, 2}, {9}, {13, 1.5}}, s.hull);
    addSolid(w.torso, Up, box(8, 3), {{12}, {13.5}}, s.band, {0, 0, -2.5});
    addSolid(w.torso, Up, box(1.4, 1.4), {{8}, {34}}, s.frame, {0, 0, 7});
    addSolid(w.torso, Side, {{6.4, 14}, {7.6, 14}, {7.6, 30}, {6.4, 30}}, {{-9}, {-3}, {3, 0, &s.roof}, {9}},
             s.cloth);
    w.head.offset = {0, 13, -1};
    addSolid(w.head, Up, ring(6, 3.4), {{0}, {4}, {7, 1.6}}, s.trim);
    addSolid(w.head, Up, box(4, 1.5), {{2}, {4}}, s.glass, {0, 0, -3});
    w.rightArm.offset = {-11, 10, 0}, w.leftArm.offset = {11, 10, 0};
    for (Piece* arm : {&w.rightArm, &w.leftArm}) {
        addSolid(*arm, Up, punt(7, 10, 4, 4, 3, 3), {{-4}, {2.5}}, s.trim);
        addSolid(*arm, Ahead, box(3.4, 3.4), {{-2}, {9}}, s.hull, {0, -5, 0});
    }
    w.gun.offset = {0, -5, -9};
    addSolid(w.gun, Ahead, ring(6, 1.8), {{0}, {9}}, s.dark);
    addSolid(w.gun, Ahead, ring(6, 2.4), {{9}, {11}}, s.trim);
    // The barrel ends 11 ahead of the gun piece, so the flare at -12 is just in front of it. It is
    // placed by hand here, and a longer barrel has to take it along.
    w.flare.offset = {0, 0, -12};
    w.nano.offset = {0, -5, -11};
    addSolid(w.nano, Ahead, box(5, 5), {{0}, {3, 1}}, s.glass);
}

// As wide as he is tall. One fist is a furnace, the other a hammer.
void gaffer(Walker& w, const Style& s) {
    w.pelvis.offset = {0, 11, 0};
    addSolid(w.pelvis, Up, box(13, 9), {{-3}, {2}}, s.dark);
    for (const bool left : {true, false}) {
        const Leg leg = addLeg(w.pelvis, left ? "l" : "r", {left ? 6.0 : -6.0, 0, 0}, 5, 5);
        addSolid(leg.thigh, Up, box(7, 7), {{-5}, {1}}, s.hull);
        addSolid(leg.shin, Up, box(6, 6), {{-5}, {1}}, s.frame);
        addSolid(leg.foot, Up, box(9, 13), {{-1}, {3, 1}}, s.hull, {0, 0, -2});
    }
    w.torso.offset = {0, 2, 0};
    addSolid(w.torso, Up, box(21, 14), {{0, 3}, {6}, {11}, {13, 1.5}}, s.hull);
    addSolid(w.torso, Up, box(14, 7), {{13}, {17, 1.5}}, s.roof, {0, 0, 2});
    for (const double side : {-6.0, 6.0})
        addSolid(w.torso, Up, box(4, 4), {{10}, {24, 0.6}}, s.trim, {side, 0, 8});
    w.head.offset = {0, 10, -7};
    addSolid(w.head, Up, box(7, 5), {{-2}, {4, 1}}, s.trim);
    addSolid(w.head, Up, box(5, 1), {{0}, {2}}, s.glass, {0, 0, -2.6});
    w.rightArm.offset = {-14, 9, 0}, w.leftArm.offset = {14, 9, 0};
    for (Piece* arm : {&w.rightArm, &w.leftArm})
        addSolid(*arm, Up, box(10, 12), {{-7, 1}, {0}, {4, 1.5}}, s.hull);
    w.gun.offset = {0, -3, -6};
    addSolid(w.gun, Ahead, ring(6, 4), {{0}, {7}}, s.dark);
    addSolid(w.gun, Ahead, ring(6, 5), {{7}, {11}}, s.trim);
    w.flare.offset = {0, 0, -12};
    w.nano.offset = {0, -3, -6};
    addSolid(w.nano, Ahead, box(9, 9), {{0}, {9}}, s.trim);
    addSolid(w.nano, Ahead, box(5, 5), {{9}, {10}}, s.glass);
}

// Stalks on two thin legs, bill first.
void heron(Walker& w, const Style& s) {
    w.pelvis.offset = {0, 20, 1};
    addSolid(w.pelvis, Up, box(7, 6), {{-2}, {2}}, s.frame);
    for (const bool left : {true, false}) {
        const Leg leg = addLeg(w.pelvis, left ? "l" : "r", {left ? 5.0 : -5.0, 0, 0}, 10, 9);
        addSolid(leg.thigh, Up, box(3.4, 4.5), {{-10, 0.6}, {2}}, s.trim);
        addSolid(leg.shin, Up, box(2.2, 2.2), {{-9}, {1}}, s.frame);
        addSolid(leg.foot, Up, punt(7, 11, 2, 3, 5, 3), {{-1}, {0.6}}, s.frame, {0, 0, -2});
    }
    w.torso.offset = {0, 2, 0};
    addSolid(w.torso, Up, punt(13, 24, 5, 3, 7, 12), {{0, 2}, {4}, {7, 2}}, s.hull, {0, 0, 3});
    addSolid(w.torso, Up, box(6, 6), {{7}, {9, 0.5}}, s.roof, {0, 0, 1});
    // The right arm serves as the neck. Its 10 at 38 degrees end about 8 ahead and 6 up, and the
    // gun, which is the bill, hangs near that point. The head piece stays bare.
    w.rightArm.offset = {0, 5, -8};
    addLeaning(w.rightArm, {38}, Ahead, box(3, 3), {{-2}, {10}}, s.trim);
    w.gun.offset = {0, 7, -8};
    addSolid(w.gun, Ahead, ring(6, 2.8), {{-3}, {3}}, s.hull);
    addSolid(w.gun, Ahead, ring(6, 1.4), {{3}, {12, 0.8}}, s.dark);
    w.flare.offset = {0, 0, -13};
}

// All chest, with its horns laid back and fire in its mouth.
void ibex(Walker& w, const Style& s) {
    w.pelvis.offset = {0, 11, 2};
    addSolid(w.pelvis, Up, box(9, 8), {{-2}, {2}}, s.dark);
    for (const bool left : {true, false}) {
        const Leg leg = addLeg(w.pelvis, left ? "l" : "r", {left ? 6.5 : -6.5, 0, 0}, 5, 5);
        addSolid(leg.thigh, Up, box(6, 8), {{-5}, {2}}, s.hull);
        addSolid(leg.shin, Up, box(4.5, 5), {{-5}, {1}}, s.frame);
        addSolid(leg.foot, Up, box(7, 10), {{-1}, {2, 0.8}}, s.trim, {0, 0, -1});
    }
    w.torso.offset = {0, 2, -1};
    addSolid(w.torso, Up, box(17, 17), {{0, 2}, {5}, {9}, {10, 1}}, s.hull);
    addSolid(w.torso, Up, box(8, 7), {{10}, {13, 1}}, s.roof, {0, 0, 3});
    for (const double side : {-1.0, 1.0}) {
        // The levels run back from 0 to -18, so the horns point to the rear, and the tilt of -30
        // lifts their far ends by 18 * sin 30 = 9.
        addLeaning(w.head, {-30, 34 * side, 0}, Ahead, box(3.4, 3.4), {{-18, 1}, {0}}, s.trim,
                   {side * 5, 1, 0});
    }
    w.head.offset = {0, 9, -7};
    w.rightArm.offset = {0, 5, -8};
    addSolid(w.rightArm, Ahead, box(9, 7), {{0}, {4, 0.8}}, s.hull);
    w.gun.offset = {0, 0, -4};
    addSolid(w.gun, Ahead, ring(6, 3), {{0}, {4}}, s.dark);
    addSolid(w.gun, Ahead, ring(6, 3.8), {{4}, {6}}, s.trim);
    w.flare.offset = {0, 0, -7};
}

// Fishes the fallen out of the mud with a net on a pole.
void wader(Walker& w, const Style& s) {
    w.pelvis.offset = {0, 16, 0};
    addSolid(w.pelvis, Up, box(8, 7), {{-2}, {2}}, s.trim);
    for (const bool left : {true, false}) {
        const Leg leg = addLeg(w.pelvis, left ? "l" : "r", {left ? 4.5 : -4.5, 0, 0}, 8, 7);
        addSolid(leg.thigh, Up, box(4, 5), {{-8}, {1}}, s.hull);
        addSolid(leg.shin, Up, box(5, 5), {{-7}, {-1, 0.6}}, s.frame);
        addSolid(leg.foot, Up, box(6, 10), {{-1}, {1.5, 0.8}}, s.frame, {0, 0, -2});
    }
    w.torso.offset = {0, 2, 0};
    addSolid(w.torso, Up, punt(13, 11, 7, 9, 3, 2), {{0, 2}, {7}, {10, 2}}, s.hull);
    w.head.offset = {0, 10, 0};
    addSolid(w.head, Up, ring(8, 7.5), {{0}, {1}, {5, 5}}, s.roof);  // a broad hat
    w.leftArm.offset = {8, 7, 0}, w.rightArm.offset = {-8, 7, 0};
    addSolid(w.leftArm, Ahead, box(3, 3), {{-2}, {8}}, s.trim);
    addSolid(w.rightArm, Ahead, box(3, 3), {{-2}, {8}}, s.trim);
    addLeaning(w.leftArm, {12}, Ahead, box(1.6, 1.6), {{-12}, {16}}, s.frame, {0, 0, -4});
    // The pole starts at z -4 and reaches 16 further at 12 degrees, so it ends about 20 ahead and
    // 3 up, where the net is hung.
    w.nano.offset = {0, 3, -20};
    addSolid(w.nano, Up, ring(6, 5), {{-3, 3}, {1}}, s.cloth);
    w.gun.offset = {0, 0, -9};
    addSolid(w.gun, Ahead, box(4, 4), {{0}, {3}}, s.glass);
}

// Bent under a basket of scrap.
void gleaner(Walker& w, const Style& s) {
    w.pelvis.offset = {0, 10, 1};
    addSolid(w.pelvis, Up, box(10, 8), {{-2}, {2}}, s.dark);
    for (const bool left : {true, false}) {
        const Leg leg = addLeg(w.pelvis, left ? "l" : "r", {left ? 5.5 : -5.5, 0, 0}, 5, 4);
        addSolid(leg.thigh, Up, box(5, 6), {{-5}, {1}}, s.hull);
        addSolid(leg.shin, Up, box(5, 5), {{-4}, {1}}, s.frame);
        addSolid(leg.foot, Up, box(7, 10), {{-1}, {2, 0.8}}, s.hull, {0, 0, -1});
    }
    w.torso.offset = {0, 2, 0};
    addSolid(w.torso, Up, box(15, 12), {{0, 2}, {7}, {9, 1}}, s.hull, {0, 0, -2});
    addSolid(w.torso, Up, box(18, 13), {{4, 2}, {17}}, s.trim, {0, 0, 8});
    addSolid(w.torso, Up, box(14, 9), {{17}, {19, 1.5}}, s.dark, {0, 0, 8});
    w.head.offset = {0, 7, -8};
    addSolid(w.head, Up, box(6, 5), {{-2}, {3, 1}}, s.roof);
    w.leftArm.offset = {10, 5, -3}, w.rightArm.offset = {-10, 5, -3};
    for (Piece* arm : {&w.leftArm, &w.rightArm}) addSolid(*arm, Ahead, box(5, 6), {{-3}, {9}}, s.hull);
    w.nano.offset = {0, 0, -10}, w.gun.offset = {0, 0, -10};
    addSolid(w.nano, Ahead, box(4, 4), {{0}, {2}}, s.glass);
    addSolid(w.gun, Up, box(7, 5), {{-4}, {-1}}, s.trim, {0, 0, -1});
}

constexpr Design<Walker> walkerDesigns[] = {
    {"cmd", {reeve, gaffer}}, {"wlk", {heron, ibex}}, {"rez", {wader, gleaner}}};

// One leg over a whole step, in eight poses: how far the thigh swings forwards and how much the knee bends.
// The other leg is half a step behind.
struct Pose {
    int thigh, knee;
};
// The table must keep its eight poses: addWalk has the half step of 4 and the wrap at 8 written
// out.
constexpr std::array<Pose, 8> step{
    {{28, 2}, {20, 6}, {6, 6}, {-10, 6}, {-22, 14}, {-12, 46}, {8, 54}, {24, 22}}};

// Writes one step as an endless loop of 8 * 110 = 880 ms. The C++ loops run while the script is
// being written, so the poses end up in it as fixed turns.
void addWalk(Script& script, PieceId pelvis) {
    constexpr int poseTime = 110;
    const std::array<std::array<PieceId, 3>, 2> legs{
        {{script.piece("lthigh"), script.piece("lshin"), script.piece("lfoot")},
         {script.piece("rthigh"), script.piece("rshin"), script.piece("rfoot")}}};

    script.function("Walk", [&] {
        // The signals in StartMoving and StopMoving reach this thread by its mark; without it
        // nothing would end the loop.
        script.markThread(threads::walk);
        script.forever([&] {
            for (std::size_t pose = 0; pose < step.size(); ++pose) {
                for (std::size_t leg = 0; leg < 2; ++leg) {
                    // The right leg runs four poses ahead, and + 7 means one pose back without
                    // falling below zero. At pose 0 the left leg goes from step[7] to step[0] and
                    // the right one from step[3] to step[4].
                    const Pose to = step[(pose + 4 * leg) % 8], from = step[(pose + 4 * leg + 7) % 8];
                    const auto turn = [&](PieceId joint, int angle, int before) {
                        // The speed spreads the way from the pose before over the time of one
                        // pose, so a joint arrives as the next turn is due: a thigh going from 28
                        // to 20 has 8 degrees in 110 ms, about 73 a second. It comes from the
                        // table, not from where the joint really stands.
                        script.turn(joint, Axis::X, degrees(angle),
                                    degrees(1000.0 * std::abs(angle - before) / poseTime));
                    };
                    turn(legs[leg][0], -to.thigh, -from.thigh);
                    turn(legs[leg][1], to.knee, from.knee);
                    // The foot undoes what thigh and knee add up to, so the sole stays level: at
                    // pose 0 the left leg has -28 + 2 + 26 = 0.
                    turn(legs[leg][2], to.thigh - to.knee, from.thigh - from.knee);
                }
                // Poses 0, 1, 4 and 5, where the legs are spread, lower the pelvis by 1, and the
                // others raise it again. At 5 a second that takes 200 ms of the 220 ms that two
                // poses last.
                script.move(pelvis, Axis::Y, pose % 4 < 2 ? -length(1) : 0, length(5));
                script.sleep(poseTime);
            }
        });
    });
    script.function("StartMoving", [&] {
        // Ends a Walk that may still be running, or two of them would pull at the same joints.
        script.signal(threads::walk);
        script.start("Walk");
    });
    script.function("StopMoving", [&] {
        // The signal comes first, or Walk would go on setting its poses over these turns. At 200
        // degrees a second even a knee bent by 54 is straight after 0.27 s.
        script.signal(threads::walk);
        for (const auto& leg : legs)
            for (const PieceId joint : leg) script.turn(joint, Axis::X, 0, degrees(200));
        script.move(pelvis, Axis::Y, 0, length(5));
    });
}

// Who hides ducks and draws in his head.
void addCloak(Script& script, PieceId torso, PieceId head) {
    // The head hangs from the torso, so at depth 3 it sinks by the torso's 3 and its own 3, 6 in
    // all. The depth is a target and not a step, so duck(0) brings both back to rest.
    const auto duck = [&](double depth) {
        script.move(torso, Axis::Y, length(-depth), length(8));
        script.move(head, Axis::Y, length(-depth), length(8));
    };
    script.function("StartCloaking", [&] { duck(3); });
    script.function("StopCloaking", [&] { duck(0); });
}

}  // namespace

Machine makeWalker(const Unit& unit, std::size_t side) {
    Walker walker{makeBase(unit.footX, unit.footZ)};
    shape<Walker>(walker, walkerDesigns, unit, side);

    Script script;
    const PieceId pelvis = script.piece("pelvis"), torso = script.piece("torso"), gun = script.piece("gun"),
                  arm = script.piece("rarm"), flare = script.piece("flare");
    script.function("Create", [&] {
        script.hide(flare);
        // This return ends only the writing of Create: for other codes the script hides the flare
        // there and does no more.
        if (unit.code != "wlk") return;
        // More threads than a unit may have: the last ones never start, and nobody minds. They wait until one
        // that walks out of the fog has started its legs.
        script.sleep(100);
        for (int i = 0; i < 10; ++i) script.start("Settle");
    });
    script.function("Settle", [&] {
        script.sleep(100);
        script.move(pelvis, Axis::Y, 0, length(5));
    });
    addWalk(script, pelvis);
    std::vector<WeaponRig> weapons;
    // The slot number is kept, so a unit with weapons in 0 and 2 gets entries 0 and 2. They all
    // share the same pieces: the torso stands where a truck has its turret, the arm where it has
    // the sleeve and the gun where it has the barrel. Without weapons the list stays empty.
    for (int slot = 0; slot < 3; ++slot)
        if (!weaponOf(unit, side, static_cast<std::size_t>(slot)).empty())
            weapons.push_back({slot, torso, arm, gun, flare, 200});
    addWeapons(script, weapons);
    // The left arm is passed where a truck passes nano2, as a walker has only one nano.
    if (has(unit, "builder")) addBuilder(script, torso, script.piece("nano"), script.piece("larm"));
    addLife(script, torso, {arm, script.piece("larm"), script.piece("head"), script.piece("lthigh"), pelvis});
    if (has(unit, "cloakcost")) addCloak(script, torso, script.piece("head"));
    // The pelvis carries all but the base, so the whole figure tips over by 62 degrees. The right
    // foot hangs from rshin and is lost with it.
    return {std::move(walker.base), std::move(script), {"pelvis", 62, {"larm", "rshin"}}};
}

}  // namespace vh::demo
