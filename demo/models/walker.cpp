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
Leg addLeg(Piece& pelvis, std::string_view name, Point hip, double thighLength, double shinLength) {
    const std::string prefix(name);
    Piece& thigh = addPiece(pelvis, prefix + "thigh", hip);
    Piece& shin = addPiece(thigh, prefix + "shin", {0, -thighLength, 0});
    return {thigh, shin, addPiece(shin, prefix + "foot", {0, -shinLength, 0})};
}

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

// One leg over a whole step, in eight poses: how far the thigh swings forwards and how much the knee bends.
// The other leg is half a step behind.
struct Pose {
    int thigh, knee;
};
constexpr std::array<Pose, 8> step{
    {{28, 2}, {20, 6}, {6, 6}, {-10, 6}, {-22, 14}, {-12, 46}, {8, 54}, {24, 22}}};

void addWalk(Script& script, PieceId pelvis) {
    constexpr int poseTime = 110;
    const std::array<std::array<PieceId, 3>, 2> legs{
        {{script.piece("lthigh"), script.piece("lshin"), script.piece("lfoot")},
         {script.piece("rthigh"), script.piece("rshin"), script.piece("rfoot")}}};

    script.function("Walk", [&] {
        script.markThread(threads::walk);
        script.forever([&] {
            for (std::size_t pose = 0; pose < step.size(); ++pose) {
                for (std::size_t leg = 0; leg < 2; ++leg) {
                    const Pose to = step[(pose + 4 * leg) % 8], from = step[(pose + 4 * leg + 7) % 8];
                    const auto turn = [&](PieceId joint, int angle, int before) {
                        script.turn(joint, Axis::X, degrees(angle),
                                    degrees(1000.0 * std::abs(angle - before) / poseTime));
                    };
                    turn(legs[leg][0], -to.thigh, -from.thigh);
                    turn(legs[leg][1], to.knee, from.knee);
                    turn(legs[leg][2], to.thigh - to.knee, from.thigh - from.knee);
                }
                script.move(pelvis, Axis::Y, pose % 4 < 2 ? -length(1) : 0, length(5));
                script.sleep(poseTime);
            }
        });
    });
    script.function("StartMoving", [&] {
        script.signal(threads::walk);
        script.start("Walk");
    });
    script.function("StopMoving", [&] {
        script.signal(threads::walk);
        for (const auto& leg : legs)
            for (const PieceId joint : leg) script.turn(joint, Axis::X, 0, degrees(200));
        script.move(pelvis, Axis::Y, 0, length(5));
    });
}

}  // namespace

Machine makeWalker(const Unit& unit, std::size_t side) {
    const Style& s = styleOf(side, true);
    Walker walker{makeBase(unit.footX, unit.footZ)};
    (side == tarn ? reeve : gaffer)(walker, s);

    Script script;
    const PieceId pelvis = script.piece("pelvis"), torso = script.piece("torso"), gun = script.piece("gun"),
                  arm = script.piece("rarm"), flare = script.piece("flare");
    script.function("Create", [&] { script.hide(flare); });
    addWalk(script, pelvis);
    std::vector<WeaponRig> weapons;
    for (int slot = 0; slot < 3; ++slot)
        if (!weaponOf(unit, side, static_cast<std::size_t>(slot)).empty())
            weapons.push_back({slot, torso, arm, gun, flare, 200});
    addWeapons(script, weapons);
    if (has(unit, "builder")) addBuilder(script, torso, script.piece("nano"), script.piece("larm"));
    addLife(script, torso, {arm, script.piece("larm"), script.piece("head"), script.piece("lthigh"), pelvis});
    return {std::move(walker.base), std::move(script), {"pelvis", 62, {"larm", "rshin"}}};
}

}  // namespace vh::demo
