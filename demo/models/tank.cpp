/*
 * Builds the tracked units and their script. makeTank makes the base, has shape run a builder that
 * fills the hull, the tracks and the gun's pieces, and then ties script functions to those pieces
 * by name. Each builder works from the tracks up: the turret's offset puts it on the hull, and
 * sleeve and barrel are placed from there. What has to rise with the gun goes into the sleeve or
 * the barrel, what only swings round goes into the turret.
 */
#include "demo/models/gun.h"
#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

// The gun is made from base, so base has to be declared, and thereby initialised, before it.
struct Tank {
    Piece base;
    Piece& hull = addPiece(base, "hull", {});
    Piece& trackLeft = addPiece(base, "trackl", {});
    Piece& trackRight = addPiece(base, "trackr", {});
    Gun gun{base};
};

// The outline is a side view in (z, y) with the front at -z, so one shape serves both tracks and
// only the offsets differ. It is longest at 0.6 of its height and loses cut at both ends above and
// below. For otter the tips are at z -14 and 13, and the track lies on the ground from -10 to 9.
void addTracks(Tank& tank, double out, double width, double height, double back, double front, double cut,
               const Skin& skin) {
    tank.trackLeft.offset.x = out, tank.trackRight.offset.x = -out;
    for (Piece* track : {&tank.trackLeft, &tank.trackRight})
        addSolid(*track, Side,
                 {{-front + cut, height},
                  {-front, height * 0.6},
                  {-front + cut, 0},
                  {back - cut, 0},
                  {back, height * 0.6},
                  {back - cut, height}},
                 {{-width / 2}, {width / 2}}, skin);
}

// A punt on two runners. The cabin sits far back, its gun reaches past the bow.
void otter(Tank& tank, const Style& s) {
    addTracks(tank, 9, 5, 6, 13, 14, 4, s.track);
    addSolid(tank.hull, Up, punt(17, 33, 6, 11, 11, 5), {{3}, {7}, {9, 1.5}}, s.hull);
    addSolid(tank.hull, Up, box(10, 3), {{9}, {10}}, s.band, {0, 0, -8});
    tank.gun.turret.offset = {0, 9, 4};
    addSolid(tank.gun.turret, Up, punt(13, 17, 6, 8, 5, 4), {{0}, {4}, {6, 1.5}}, s.trim);
    addSolid(tank.gun.turret, Up, box(7, 7), {{6}, {8, 0.5}}, s.roof, {0, 0, 1});
    // As high as the roof of SCREE's tank and no higher: shells hit whatever belongs to the model.
    addSolid(tank.gun.turret, Up, box(1.2, 1.2), {{5}, {12}}, s.frame, {3.5, 0, 5.5});
    tank.gun.sleeve.offset = {0, 3, -6};
    addSolid(tank.gun.sleeve, Ahead, ring(6, 2.6), {{0}, {5, 0.6}}, s.trim);
    // The offsets add up from turret to sleeve to barrel: the muzzle is at z 4 - 6 - 5 - 15 = -22,
    // and the bow at -16.5.
    tank.gun.barrel.offset = {0, 0, -5};
    addSolid(tank.gun.barrel, Ahead, ring(6, 1.4), {{0}, {12}}, s.dark);
    addSolid(tank.gun.barrel, Ahead, ring(6, 2), {{12}, {15}}, s.trim);
    // One unit past the barrel's end at 15, so it has to change along with the barrel's length.
    addFlare(tank.gun, 16, 2);
}

// Slabs between two heavy tracks, and a gun as thick as an arm.
void boulder(Tank& tank, const Style& s) {
    addTracks(tank, 11.5, 8, 9, 14, 15, 4, s.track);
    addSolid(tank.hull, Side, {{-9, 3}, {9, 3}, {9, 9}, {-6, 11}}, {{-8}, {8}}, s.hull);
    tank.gun.turret.offset = {0, 11, 1};
    addSolid(tank.gun.turret, Up, cutBox(19, 15, 4), {{0}, {5}, {6, 1}}, s.hull);
    // The top is at 11 + 10 = 21, the same as otter's post at 9 + 12. If one height changes, the
    // other has to follow.
    addSolid(tank.gun.turret, Up, box(10, 7), {{6}, {10, 1}}, s.roof, {0, 0, 1.5});
    tank.gun.sleeve.offset = {0, 3, -6};
    addSolid(tank.gun.sleeve, Ahead, box(9, 6), {{0}, {4, 0.5}}, s.trim);
    tank.gun.barrel.offset = {0, 0, -4};
    addSolid(tank.gun.barrel, Ahead, ring(6, 2.8), {{0}, {9}}, s.dark);
    addSolid(tank.gun.barrel, Ahead, ring(6, 3.8), {{9}, {14}}, s.trim);
    addFlare(tank.gun, 15, 3.5);
}

// Two missiles on a frame like the wings of a bird.
void martin(Tank& tank, const Style& s) {
    addTracks(tank, 7, 4, 5, 13, 11, 4, s.track);
    addSolid(tank.hull, Up, punt(14, 30, 5, 9, 9, 5), {{3}, {6}, {8, 1.5}}, s.hull);
    addSolid(tank.hull, Up, box(8, 3), {{8}, {9}}, s.band, {0, 0, -7});
    tank.gun.turret.offset = {0, 8, 3};
    addSolid(tank.gun.turret, Up, ring(6, 5), {{0}, {6, 1}}, s.trim);
    tank.gun.sleeve.offset = {0, 8, 0};
    for (const double side : {-1.0, 1.0}) {
        // Multiplying x by side mirrors the wing. Its root goes 1.5 past the middle, so the two
        // wings overlap there and leave no gap.
        const Outline wing{{-1.5 * side, -3}, {12 * side, 5}, {12 * side, 9}, {-1.5 * side, 4}};
        addSolid(tank.gun.sleeve, Up, wing, {{-1}, {1}}, s.cloth);
        // The barrel keeps its default offset, so the missiles tilt about the same point as the
        // wings under them. At 2.5 up, with a radius of 2, they lie just over the wings' upper
        // face at 1.
        addSolid(tank.gun.barrel, Ahead, ring(6, 2), {{-10}, {6}, {12, 1.5}}, s.roof, {side * 10, 2.5, 0});
    }
    addSolid(tank.gun.turret, Up, box(1.2, 1.2), {{5}, {22}}, s.frame, {0, 0, 4});
    addFlare(tank.gun, 12, 2.5);
}

// Four tubes in a box, aimed upwards by the whole block.
void jackdaw(Tank& tank, const Style& s) {
    addTracks(tank, 8, 6, 7, 13, 13, 4, s.track);
    addSolid(tank.hull, Side, {{-13, 3}, {12, 3}, {12, 8}, {-7, 8}}, {{-7}, {7}}, s.hull);
    tank.gun.turret.offset = {0, 8, 2};
    addSolid(tank.gun.turret, Up, box(8, 8), {{0}, {5}}, s.trim);
    tank.gun.sleeve.offset = {0, 9, 0};
    for (const double side : {-1.0, 1.0}) {
        // The trim skin holds from -6 to the next section at -3 and makes a stripe there; after
        // that the block has its own skin again. Each side gets one block, and both belong to the
        // barrel, so they tilt together. Their inner faces at 4.5 clear the sleeve's box, which
        // ends at 4.
        addSolid(tank.gun.barrel, Ahead, cutBox(9, 10, 2), {{-9}, {-6, 0, &s.trim}, {-3}, {7}}, s.hull,
                 {side * 9, 0, 0});
        addSolid(tank.gun.barrel, Ahead, ring(6, 2.6), {{7}, {9}, {13, 2.2}}, s.trim, {side * 9, 0.5, 0});
    }
    addSolid(tank.gun.sleeve, Up, box(8, 9), {{-4}, {4}}, s.roof);
    addFlare(tank.gun, 10, 3);
}

// The whole tank is a stand for one long neck.
void bittern(Tank& tank, const Style& s) {
    addTracks(tank, 12, 6, 7, 20, 16, 5, s.track);
    addSolid(tank.hull, Up, punt(22, 44, 8, 14, 13, 6), {{4}, {8}, {10, 1.5}}, s.hull);
    addSolid(tank.hull, Up, box(14, 4), {{10}, {11.5}}, s.band, {0, 0, -9});
    // Ahead counts along -z, so the section at -16 lies behind the origin and the spades point
    // backwards. Only the angle about y changes sign with the side: they spread apart but slope
    // alike.
    for (const double side : {-1.0, 1.0})  // spades that take the recoil
        addLeaning(tank.hull, {-25, 20 * side, 0}, Ahead, box(3, 3), {{-16}, {0}}, s.frame,
                   {side * 11, 9, 12});
    tank.gun.turret.offset = {0, 10, 8};
    addSolid(tank.gun.turret, Up, punt(16, 18, 8, 10, 5, 4), {{0}, {5}, {7, 1.5}}, s.trim);
    addSolid(tank.gun.turret, Up, box(8, 6), {{7}, {10, 0.5}}, s.roof, {0, 0, 5});
    tank.gun.sleeve.offset = {0, 8, -2};
    addSolid(tank.gun.sleeve, Ahead, box(7, 6), {{-6}, {7, 1}}, s.trim);
    tank.gun.barrel.offset = {0, 0, -7};
    addSolid(tank.gun.barrel, Ahead, ring(6, 2.2), {{0}, {14, 0.3}, {28, 0.6}}, s.cloth);
    addSolid(tank.gun.barrel, Ahead, ring(6, 2.8), {{28}, {32}}, s.trim);
    addFlare(tank.gun, 33, 4);
}

// A pot as wide as a man is tall, and two spades to hold it.
void talus(Tank& tank, const Style& s) {
    addTracks(tank, 15, 8, 9, 13, 17, 5, s.track);
    addSolid(tank.hull, Side, {{-15, 3}, {14, 3}, {14, 10}, {-12, 11}}, {{-11}, {11}}, s.hull);
    for (const double side : {-1.0, 1.0})
        addLeaning(tank.hull, {-16, 32 * side, 0}, Ahead, box(6, 4), {{-22}, {-6}, {0}}, s.trim,
                   {side * 9, 9, 8});
    tank.gun.turret.offset = {0, 11, 3};
    addSolid(tank.gun.turret, Up, box(27, 18), {{0}, {4}, {5, 1}}, s.hull);
    for (const double side : {-12.0, 12.0})
        addSolid(tank.gun.turret, Up, box(6, 14), {{5}, {14, 1}}, s.roof, {side, 0, 1});
    tank.gun.sleeve.offset = {0, 10, 2};
    // A drum across the tank, from x -9 to 9, which is just the space between the two roof blocks:
    // they are centred on 12 and 6 wide. The pot starts at the drum's centre and tilts about it.
    addSolid(tank.gun.sleeve, Side, ring(8, 6), {{-9}, {9}}, s.dark);
    addSolid(tank.gun.barrel, Ahead, ring(8, 6.5), {{0}, {12}}, s.trim);
    addSolid(tank.gun.barrel, Ahead, ring(8, 8.5), {{12}, {17}}, s.hull);
    // A thin dark plate in front stands for the open mouth, since a solid cannot be hollow.
    addSolid(tank.gun.barrel, Ahead, ring(8, 6), {{17}, {17.5}}, s.dark);
    addFlare(tank.gun, 18, 6);
}

// In each pair the builder for tarn comes first and the one for scree second, in the order of
// their numbers.
constexpr Design<Tank> tankDesigns[] = {
    {"tnk", {otter, boulder}}, {"aac", {martin, jackdaw}}, {"art", {bittern, talus}}};

}  // namespace

Machine makeTank(const Unit& unit, std::size_t side) {
    Tank tank{makeBase(unit.footX, unit.footZ)};
    shape<Tank>(tank, tankDesigns, unit, side);

    Script script;
    // These names have to match those given when the pieces were added; a piece renamed in one
    // place must be renamed in the other too.
    const PieceId base = script.piece("base"), turret = script.piece("turret"), flare = script.piece("flare");
    script.function("Create", [&] { script.hide(flare); });
    addWeapons(script, {{0, turret, script.piece("sleeve"), script.piece("barrel"), flare}});
    // The recoil gets the base, on which hull, tracks and gun all hang, and not the turret alone.
    addRecoil(script, base);
    addLife(script, script.piece("hull"), {turret, script.piece("trackl"), script.piece("trackr"), base});
    return {std::move(tank.base), std::move(script), {"turret", 15, {"trackr", "barrel"}}};
}

}  // namespace vh::demo
