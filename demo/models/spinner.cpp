/*
 * Builds the machines with one part that keeps turning, and the script that drives it. A builder
 * shapes the base, the mast and the rotor; makeSpinner then picks the axis that fits the blades
 * and writes the script. The script keeps the rate in the shared variable speed: Create sets it,
 * SetSpeed changes it where there is one, and Activate spins the rotor with it. The mast turns
 * separately, to face the wind or to look about.
 */
#include "demo/models/live_faces.h"
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

// The rotor hangs on the mast, so its offset counts from there, and turning the mast takes the
// rotor along.
struct Spinner {
    Piece base;
    Piece& mast = addPiece(base, "mast", {});
    Piece& rotor = addPiece(mast, "rotor", {});
};

// Blades about an axis through the rotor's origin, each the same shape turned on.
void addBlades(Piece& rotor, int blades, const Piece& blade, Axis axis) {
    for (int i = 0; i < blades; ++i) {
        // A fresh copy each time, so that angles count from the unturned shape: three blades stand
        // at 0, 120 and 240 degrees. They become part of the rotor's own shape and not child
        // pieces, so one spin moves them together.
        Piece turned = blade;
        const double angle = 360.0 * i / blades;
        turnShape(turned, axis == Axis::X ? angle : 0, axis == Axis::Y ? angle : 0,
                  axis == Axis::Z ? angle : 0);
        addShape(rotor, turned, {});
    }
}

// A round basin with a beam that goes round and round over it, lifting the sump's ore.
void sumpPump(Spinner& m, const Style& s) {
    addSolid(m.base, Up, cutBox(44, 44, 13), {{0}, {6}, {8, 2}, {8, 8, &s.dark}, {8.1, 8}}, s.hull);
    m.mast.offset = {0, 8, 0};
    addSolid(m.mast, Up, ring(6, 5), {{0}, {14, 2}}, s.trim);
    m.rotor.offset = {0, 15, 0};
    Piece arm;
    addSolid(arm, Ahead, box(4, 3), {{0}, {17}}, s.trim);
    // The head reaches 20 out, inside the basin's half width of 22. Its lower end is at 8 + 15 - 6
    // = 17, clear of the basin's top at 8.1.
    addSolid(arm, Up, cutBox(8, 8, 2), {{-6, 1}, {3}}, s.cloth, {0, 0, -16});
    addBlades(m.rotor, 3, arm, Axis::Y);
    addSolid(m.rotor, Up, ring(6, 4.5), {{1}, {5, 1.5}}, s.roof);
}

// Three steps of slate round a screw that pulls ore out of the ground.
void oreScrew(Spinner& m, const Style& s) {
    addSolid(m.base, Up, box(46, 20), {{0}, {6}, {7, 1}}, s.hull, {0, 0, 4});
    addSolid(m.base, Up, box(20, 40), {{0}, {9}, {10, 1}}, s.hull, {0, 0, 2});
    for (const double side : {-17.0, 17.0})
        addSolid(m.base, Up, box(8, 12), {{7}, {11, 1}}, s.roof, {side, 0, 4});
    addSolid(m.base, Side, {{-24, 2}, {-24, 5}, {-8, 14}, {-8, 10}}, {{-5}, {5}}, s.trim);
    m.mast.offset = {0, 10, 2};
    addSolid(m.mast, Up, cutBox(26, 26, 7), {{0}, {5}, {6, 1}}, s.cloth);
    m.rotor.offset = {0, 6, 0};
    addSolid(m.rotor, Up, ring(6, 9), {{0}, {5, 1}}, s.trim);
    addSolid(m.rotor, Up, ring(6, 7), {{5}, {10, 1}}, s.dark);
    addSolid(m.rotor, Up, ring(6, 6), {{10}, {15, 1}}, s.trim);
    addSolid(m.rotor, Up, ring(6, 4), {{15}, {23, 3}}, s.dark);
}

// Four cloth sails before a tall mast.
void vane(Spinner& m, const Style& s) {
    addSolid(m.base, Up, cutBox(24, 24, 7), {{0}, {5}, {6, 1.5}}, s.hull);
    m.mast.offset = {0, 6, 0};
    addSolid(m.mast, Up, box(6, 6), {{0}, {34, 1.6}}, s.frame);
    addSolid(m.mast, Ahead, punt(7, 7, 3, 3, 2, 2), {{-6, 1}, {4}}, s.roof, {0, 33, 0});
    // Two units ahead of the roof's front end at z -4, so that the sails pass before it. The axis
    // is 6 + 33 = 39 up and a sail is 21 long, so the tips come down to about 18.
    m.rotor.offset = {0, 33, -6};
    Piece sail;
    addSolid(sail, Ahead, {{1, 3}, {1, 21}, {8, 19}, {6, 3}}, {{0}, {1}}, s.cloth);
    addSolid(sail, Ahead, box(1.6, 21), {{0}, {1.6}}, s.trim, {0, 10.5, 0});
    addBlades(m.rotor, 4, sail, Axis::Z);
}

// Rust paddles that go round lying flat, on a block of slate.
void whirligig(Spinner& m, const Style& s) {
    addSolid(m.base, Up, box(28, 28), {{0}, {8}, {9, 1}}, s.hull);
    m.mast.offset = {0, 9, 0};
    addSolid(m.mast, Up, box(14, 14), {{0}, {12}, {13, 1}}, s.hull);
    m.rotor.offset = {0, 14, 0};
    Piece paddle;
    addSolid(paddle, Up, {{-2, 2}, {2, 2}, {7, -15}, {-3, -17}}, {{0}, {3}}, s.trim);
    addBlades(m.rotor, 4, paddle, Axis::Y);
    addSolid(m.rotor, Up, box(7, 7), {{2}, {6, 1}}, s.roof);
}

// A glass lamp under a brass hat, and a dish that sweeps round it.
void lantern(Spinner& m, const Style& s) {
    addSolid(m.base, Up, cutBox(22, 22, 6), {{0}, {4}, {5, 1}}, s.hull);
    m.mast.offset = {0, 5, 0};
    addSolid(m.mast, Up, box(5, 5), {{0}, {24, 1.2}}, s.frame);
    addSolid(m.mast, Up, ring(6, 5.5), {{24}, {36}}, s.lamp);
    addSolid(m.mast, Up, ring(6, 6), {{36}, {39, 2}}, s.trim);
    addSolid(m.mast, Up, box(4, 4), {{39}, {43, 1}}, s.roof);
    m.rotor.offset = {0, 24, 0};
    addSolid(m.rotor, Up, box(2, 12), {{0}, {2}}, s.trim, {0, 0, 8});
    // The dish stays 13 or more from the axis, outside the lamp and its hat. The rotor starts at
    // 24, as the lamp does, so the two are level.
    addSolid(m.rotor, Side, {{13, 0}, {14.5, 0}, {18, 14}, {16.5, 14}}, {{-11}, {11}}, s.mesh);
}

// A horn wider than the hut under it.
void earHorn(Spinner& m, const Style& s) {
    addSolid(m.base, Up, box(28, 26), {{0}, {9}, {10, 1}}, s.hull);
    m.mast.offset = {0, 10, 0};
    addSolid(m.mast, Up, box(12, 12), {{0}, {6, 1}}, s.roof);
    m.rotor.offset = {0, 7, 0};
    // The outline is the mouth at the front end. The inset grows from 0 there to 11.5 at the back,
    // which narrows the horn.
    addSolid(m.rotor, Ahead, ring(6, 15), {{-12, 11.5}, {-2, 10}, {8, 4}, {15}}, s.trim, {0, 9, 0});
    addSolid(m.rotor, Ahead, ring(6, 13), {{15}, {15.5}}, s.dark, {0, 9, 0});
}

// A wheel between two floats.
void paddle(Spinner& m, const Style& s) {
    for (const double side : {-17.0, 17.0})
        addSolid(m.base, Up, punt(9, 44, 3, 5, 12, 8), {{-3, 1}, {4}, {6, 1}}, s.hull, {side, 0, 0});
    addSolid(m.base, Up, box(30, 6), {{3}, {6}}, s.trim, {0, 0, 17});
    m.mast.offset = {0, 10, -2};
    for (const double side : {-12.5, 12.5})
        addSolid(m.mast, Up, box(3, 6), {{-5}, {4, 0.5}}, s.roof, {side, 0, 0});
    Piece blade;
    addSolid(blade, Up, box(20, 3), {{3}, {14}}, s.cloth);
    // The blades reach x 10 on either side and the posts begin at 11, so the wheel turns between
    // them. Its axis is 10 up and the blades end 14 from it, so they dip to -4.
    addBlades(m.rotor, 6, blade, Axis::X);
    addSolid(m.rotor, Side, ring(6, 3), {{-14}, {14}}, s.trim);
}

// A raft of slabs with its mill in the middle.
void floatMill(Spinner& m, const Style& s) {
    for (const double z : {-17.0, 17.0})
        addSolid(m.base, Up, box(46, 11), {{-4}, {4}, {5, 1}}, s.hull, {0, 0, z});
    addSolid(m.base, Up, box(9, 26), {{0}, {7}, {8, 1}}, s.hull, {-17, 0, 0});
    addSolid(m.base, Up, box(9, 11), {{8}, {14, 1}}, s.roof, {-17, 0, 2});
    m.mast.offset = {4, 9, 0};
    Piece blade;
    addSolid(blade, Up, box(22, 4), {{2}, {13}}, s.trim);
    addBlades(m.rotor, 6, blade, Axis::X);
    addSolid(m.rotor, Side, ring(6, 4), {{-15}, {15}}, s.cloth);
}

constexpr Design<Spinner> spinnerDesigns[] = {{"mex", {sumpPump, oreScrew}},
                                              {"wnd", {vane, whirligig}},
                                              {"rad", {lantern, earHorn}},
                                              {"tid", {paddle, floatMill}}};

}  // namespace

Machine makeSpinner(const Unit& unit, std::size_t side) {
    Spinner spinner{makeBase(unit.footX, unit.footZ)};
    shape<Spinner>(spinner, spinnerDesigns, unit, side);
    // Has to follow shape, because it works on the finished faces of the base.
    const std::vector<std::string> live = splitOffLiveFaces(spinner.base);

    Script script;
    const PieceId mast = script.piece("mast"), rotor = script.piece("rotor");
    const bool wind = has(unit, "windgenerator"), ore = has(unit, "extractsmetal");
    // This must be the axis round which the builder laid its blades: X for both wheels of tid, Z
    // for vane, Y for the others, whirligig included. Round another axis the blades would tumble
    // instead of staying in their plane.
    const Axis axis = unit.code == "tid" ? Axis::X : wind && side == tarn ? Axis::Z : Axis::Y;
    const Variable speed = script.shared();
    const auto spin = [&] { script.spin(rotor, axis, speed, degrees(40)); };

    if (unit.code == "rad") {
        // Waits for its own completion and then never ends: every few seconds it looks elsewhere.
        script.function("Create", [&] {
            keepLive(script, live);
            script.set(speed, degrees(50));
            script.repeatWhile(script.get(Fact::LeftToBuild), [&] { script.sleep(400); });
            // Nothing waits for the turn to end. Six seconds at 20 degrees a second make 120
            // degrees, so on a longer way the mast gets its next heading before it has arrived.
            script.forever([&] {
                script.turn(mast, Axis::Y, script.random(0, 65535), degrees(20));
                script.sleep(6000);
            });
        });
    } else {
        // Without a SetSpeed, as for a unit with neither wind nor ore, this rate stays.
        script.function("Create", [&] { script.set(speed, degrees(60)); });
    }
    script.function("Activate", spin);
    script.function("Deactivate", [&] { script.stopSpin(rotor, axis, degrees(40)); });
    if (wind || ore) {
        // The wind in sixteenths, or the metal of all cells under the unit.
        script.function("SetSpeed", [&] {
            const Variable measure = script.local();
            // The factor is settled while the script is being built, and wind decides it if a unit
            // has both properties.
            script.set(speed, measure * (wind ? 1 : 8));
            // A running rotor needs a new spin to take up the changed speed. One at rest just has
            // the value stored for its next Activate.
            script.when(script.get(Fact::Active), spin);
        });
    }
    if (wind) {
        script.function("SetDirection", [&] {
            const Variable angle = script.local();
            script.turn(mast, Axis::Y, angle, degrees(30));
        });
    }
    addLife(script, mast, {rotor, script.piece("base")});
    return {std::move(spinner.base), std::move(script), {"rotor", 25, {}}};
}

}  // namespace vh::demo
