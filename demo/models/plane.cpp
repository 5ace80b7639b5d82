/*
 * Builds aircraft and their script. A drawing function picked by unit and side fills pieces that
 * hang directly on the base, and the offset of a wing is its hinge. Animated faces are split off
 * once the drawing is done, and before the script is written, since Create needs the names of the
 * new pieces. The script shows the jets from BeginFlight to BeginLanding; wings fold on the
 * ground, except those of a carrier, which moves its claw instead.
 */
#include "demo/art/palette.h"
#include "demo/models/live_faces.h"
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

struct Plane {
    // Has to stay the first member, because the initializers below add their pieces to it.
    Piece base;
    Piece& body = addPiece(base, "body", {});
    Piece& wingLeft = addPiece(base, "wingl", {});
    Piece& wingRight = addPiece(base, "wingr", {});
    Piece& jetLeft = addPiece(base, "jet1", {});  // the flames, shown in flight
    Piece& jetRight = addPiece(base, "jet2", {});
    Piece& bay = addPiece(base, "bay", {});    // where shots leave
    Piece& claw = addPiece(base, "claw", {});  // where cargo hangs
};

// One wing, drawn for the left side: corners count outwards from the root, and back.
void addWings(Plane& p, Point root, const Outline& wing, double thickness, const Skin& skin,
              const Skin& tip) {
    for (const double side : {-1.0, 1.0}) {
        Piece& piece = side > 0 ? p.wingLeft : p.wingRight;
        piece.offset = {side * root.x, root.y, root.z};
        Outline outline = wing;
        // Mirroring reverses the direction of the outline. That does no harm, as inset reads the
        // direction from the area and addFace turns faces outwards.
        for (Corner& corner : outline) corner.u *= side;
        addSolid(piece, Up, outline, {{0}, {thickness}}, closed(skin));
        // Corner 2 has to be the rear corner of the wing's tip. The small box stands on the wing 3
        // inwards from it and 5 before it: a corner at (20, 12) puts it at (17, 7), or at (-17, 7)
        // on the other side.
        const Corner last = outline[2];
        addSolid(piece, Up, box(2.4, 8), {{thickness}, {thickness + 1.5}}, tip,
                 {last.u - side * 3, 0, last.v - 5});
    }
}

void addJets(Plane& p, Point at, double size) {
    const Paint flame{"", colors::fire[12]}, core{"", colors::fire[15]};
    for (const double side : {-1.0, 1.0}) {
        Piece& jet = side > 0 ? p.jetLeft : p.jetRight;
        jet.offset = {side * at.x, at.y, at.z};
        // Ahead counts against z, so the negative section lies behind the plane, and the flame
        // narrows towards it. At size 2 the sides are 2 * 0.707 = 1.41 from the middle, and the
        // inset of 1.2 leaves 0.21; an inset above 0.707 of the size would turn the shape inside
        // out. The empty last paint leaves out the underside.
        addSolid(jet, Ahead, ring(4, size), {{-size * 3.5, size * 0.6}, {0}}, {core, flame, flame, {}});
    }
}

// Swept back like its namesake, with a forked tail.
void tern(Plane& p, const Style& s) {
    // Sections run from tail to nose: the one at 17 ends up at z -17. The shift puts the middle of
    // the body at height 6.
    addSolid(p.body, Ahead, shifted(cutBox(6, 6, 2), 0, 6), {{-12, 1}, {-4}, {6}, {17, 2}}, s.hull);
    addSolid(p.body, Up, punt(3.6, 8, 2, 2, 2, 2), {{9}, {11, 0.6}}, s.glass, {0, 0, -6});
    for (const double side : {-1.0, 1.0})
        addSolid(p.body, Up, {{side, 8}, {side * 3, 8}, {side * 7, 20}, {side * 5, 20}}, {{6}, {7}}, s.trim);
    addWings(p, {3, 6, -2}, {{0, -4}, {8, -3}, {20, 12}, {0, 5}}, 1.2, s.cloth, s.roof);
    addJets(p, {1.6, 6, 13}, 1.5);
}

// A wedge with its wings cut short.
void dunlin(Plane& p, const Style& s) {
    // A profile seen from the side: the nose is at -14 with its upper edge at height 5, and the
    // back climbs to 11 at 0.
    addSolid(p.body, Side, {{-14, 5}, {12, 4}, {12, 10}, {0, 11}}, {{-5}, {5}}, s.hull);
    addSolid(p.body, Up, box(5, 5), {{10}, {13, 0.8}}, s.glass, {0, 0, -1});
    for (const double x : {-4.0, 4.0}) addSolid(p.body, Up, box(2, 6), {{9}, {15, 0.5}}, s.trim, {x, 0, 9});
    addWings(p, {5, 6, 1}, {{0, -7}, {11, -2}, {11, 7}, {0, 9}}, 2, s.hull, s.roof);
    addJets(p, {3, 7, 13}, 2);
}

// All wing, and a long neck before it.
void gannet(Plane& p, const Style& s) {
    addSolid(p.body, Ahead, shifted(cutBox(9, 8, 3), 0, 7), {{-16, 1.5}, {-6}, {10}, {24, 2}}, s.hull);
    addSolid(p.body, Up, box(5, 5), {{11}, {13, 0.6}}, s.glass, {0, 0, -11});
    addSolid(p.body, Up, box(5, 9), {{11}, {13, 0.6}}, s.roof, {0, 0, 1});
    addSolid(p.body, Up, punt(20, 6, 12, 16, 3, 1), {{8}, {9.4}}, s.trim, {0, 0, 16});
    addWings(p, {4, 7, -1}, {{0, -8}, {13, -9}, {28, 3}, {0, 7}}, 1.6, s.cloth, s.roof);
    addJets(p, {9, 8, 8}, 1.8);
    // Shots leave just above the belly, which is at 7 - 4 = 3. Designs that do not set the bay
    // leave it at the origin of the base.
    p.bay.offset = {0, 4, 0};
}

// A slab that flies because nobody told it not to.
void chough(Plane& p, const Style& s) {
    addSolid(p.body, Up, cutBox(18, 36, 6), {{4, 2}, {10}, {12, 1.5}}, s.hull);
    addSolid(p.body, Up, box(9, 7), {{12}, {15, 1}}, s.glass, {0, 0, -9});
    addSolid(p.body, Up, box(9, 8), {{12}, {14, 1}}, s.roof, {0, 0, 4});
    for (const double x : {-7.0, 7.0})
        addSolid(p.body, Up, box(2.4, 7), {{11}, {19, 0.6}}, s.trim, {x, 0, 14});
    addWings(p, {8, 7, 1}, {{0, -11}, {15, -6}, {15, 9}, {0, 11}}, 2.6, s.hull, s.roof);
    addJets(p, {5, 9, 18}, 2.6);
    p.bay.offset = {0, 4, 0};
}

// A frame under four cloths, open in the middle where the cargo hangs.
void godwit(Plane& p, const Style& s) {
    addSolid(p.body, Ahead, shifted(cutBox(7, 7, 2), 0, 13), {{-22, 2}, {-14}, {14}, {23, 2}}, s.hull);
    addSolid(p.body, Up, box(4, 5), {{16}, {18, 0.6}}, s.glass, {0, 0, -15});
    addSolid(p.body, Up, box(5, 9), {{16}, {18, 0.6}}, s.roof, {0, 0, 2});
    for (const double z : {-11.0, 12.0}) addSolid(p.body, Up, box(40, 3), {{12}, {14}}, s.frame, {0, 0, z});
    for (const double side : {-1.0, 1.0}) {
        Piece& wing = side > 0 ? p.wingLeft : p.wingRight;
        // The bars of the frame end at height 14, so the cloths lie right on them.
        wing.offset = {side * 18, 14, 0};
        for (const double z : {-11.0, 12.0}) addSolid(wing, Up, ring(8, 8), {{0}, {1.4}}, s.cloth, {0, 0, z});
    }
    addJets(p, {18, 12, 14}, 1.2);
    p.claw.offset = {0, 6, 0};
    addSolid(p.claw, Up, box(8, 8), {{0}, {5, 2}}, s.trim);
}

// Four drums round a hook.
void hoist(Plane& p, const Style& s) {
    addSolid(p.body, Up, box(14, 34), {{9}, {15}, {17, 1.5}}, s.hull);
    addSolid(p.body, Up, box(8, 7), {{17}, {20, 1}}, s.glass, {0, 0, -9});
    addSolid(p.body, Up, box(8, 8), {{17}, {19, 1}}, s.roof, {0, 0, 3});
    for (const double side : {-1.0, 1.0}) {
        Piece& wing = side > 0 ? p.wingLeft : p.wingRight;
        wing.offset = {side * 15, 10, 0};
        for (const double z : {-12.0, 12.0}) {
            // The top is 14 - 2 = 12 wide, which leaves a rim round the fan of 9.
            addSolid(wing, Up, cutBox(14, 14, 4), {{0}, {8, 1}}, s.trim, {0, 0, z});
            addSolid(wing, Up, cutBox(9, 9, 2.5), {{8}, {8.6}}, s.fan, {0, 0, z});
        }
    }
    addJets(p, {15, 9, 18}, 1.4);
    p.claw.offset = {0, 4, 0};
    addSolid(p.claw, Up, box(10, 10), {{0}, {5, 2}}, s.dark);
}

constexpr Design<Plane> planeDesigns[] = {
    {"ftr", {tern, dunlin}}, {"bmr", {gannet, chough}}, {"trn", {godwit, hoist}}};

// A plane aims with all of itself, so its guns are always ready.
void addFixedWeapon(Script& script, PieceId bay) {
    // Both questions get the bay as their answer, so aiming starts where the shot does.
    for (const char* query : {"QueryPrimary", "AimFromPrimary"})
        script.function(query, [&] {
            const Variable answer = script.local();
            script.set(answer, static_cast<std::int32_t>(bay));
        });
    script.function("AimPrimary", [&] { script.giveBack(1); });
}

}  // namespace

Machine makePlane(const Unit& unit, std::size_t side) {
    Plane plane{makeBase(unit.footX, unit.footZ)};
    shape<Plane>(plane, planeDesigns, unit, side);
    const std::vector<std::string> live = splitOffLiveFaces(plane.base);
    Script script;
    const PieceId left = script.piece("wingl"), right = script.piece("wingr"), claw = script.piece("claw");
    const bool carrier = has(unit, "canload");
    const auto fold = [&](double angle) {
        // A carrier gets no turns here, so its wings stay as they were modelled.
        if (carrier) return;
        // The signs differ because the wings mirror each other about the body.
        script.turn(left, Axis::Z, -degrees(angle), degrees(60));
        script.turn(right, Axis::Z, degrees(angle), degrees(60));
    };
    const auto burn = [&](bool on) {
        for (const char* jet : {"jet1", "jet2"})
            (script.*(on ? &Script::show : &Script::hide))(script.piece(jet));
    };
    script.function("Create", [&] {
        // Pieces are visible from the start, so the flames have to be hidden before the first
        // flight.
        burn(false);
        keepLive(script, live);
    });
    // On the ground the wings stand up.
    script.function("Activate", [&] { fold(0); });
    script.function("Deactivate", [&] { fold(50); });
    script.function("BeginFlight", [&] {
        burn(true);
        // Opens the wings here too, for a plane that takes off while they are folded.
        fold(0);
    });
    script.function("BeginLanding", [&] { burn(false); });
    if (isArmed(unit)) addFixedWeapon(script, script.piece("bay"));
    if (carrier) {
        script.function("QueryTransport", [&] {
            const Variable answer = script.local();
            script.set(answer, static_cast<std::int32_t>(claw));
        });
        script.function("BeginTransport", [&] {
            // This local is the value that the game passes in. The claw goes down by a quarter of
            // it, so 40 gives -10, and EndTransport brings it back to 0, its place in the model.
            const Variable height = script.local();
            script.move(claw, Axis::Y, -height / 4, length(12));
        });
        script.function("EndTransport", [&] { script.move(claw, Axis::Y, 0, length(12)); });
    }
    addLife(script, script.piece("body"), {left, right, claw});
    // Both jets count as lost, which keeps the flames out of the wreck.
    return {std::move(plane.base), std::move(script), {"wingl", 20, {"jet1", "jet2"}}};
}

}  // namespace vh::demo
