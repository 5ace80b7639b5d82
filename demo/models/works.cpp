#include "demo/models/templates.h"

namespace vh::demo {
namespace {

using enum Along;

struct Works {
    Piece base;
    Piece& walls = addPiece(base, "walls", {});
    Piece& pad = addPiece(base, "pad", {});
    Piece& doorLeft = addPiece(base, "doorl", {});
    Piece& doorRight = addPiece(base, "doorr", {});
    Piece& craneLeft = addPiece(base, "crane1", {});
    Piece& craneRight = addPiece(base, "crane2", {});
    Piece& nanoLeft = addPiece(craneLeft, "nano1", {});
    Piece& nanoRight = addPiece(craneRight, "nano2", {});
};

// Two leaves over the lane, hinged on the walls: cloths or slabs with a strap between each two. Whoever comes
// down from above needs a mark in the middle.
void addDoors(Works& w, double height, const Skin& skin, const Skin& strap, double back = -31,
              double front = 45, const Skin* mark = nullptr) {
    const Skin middle = closed(mark ? *mark : skin);
    for (const double side : {-1.0, 1.0}) {
        Piece& door = side > 0 ? w.doorLeft : w.doorRight;
        door.offset = {side * 32, height, 0};
        std::vector<Section> sections;
        for (double at = back; at < front - 3; at += (front - back) / 3) {
            sections.push_back({at, 0, &strap});
            sections.push_back({at + 3, 0, sections.size() == 3 ? &middle : nullptr});
        }
        sections.push_back({front});
        addSolid(door, Ahead, shifted(box(31, 2), -side * 15.5, 1), sections, closed(skin));
    }
}

// Long faces are cut up, so that the ground of the lane never comes to lie over its doors.
std::vector<Section> strips(double back, double front, int count = 2) {
    std::vector<Section> sections;
    for (int i = 0; i <= count; ++i) sections.push_back({back + (front - back) * i / count});
    return sections;
}

// A slip between two quays, under masts that swing the work into place.
void slipworks(Works& w, const Style& s) {
    addSolid(w.pad, Ahead, shifted(box(62, 1), 0, 0.5), strips(-31, 46), {s.frame.top, {}, {}, {}});
    for (const double side : {-1.0, 1.0}) {
        addSolid(w.walls, Up, punt(15, 94, 6, 12, 14, 6), {{0}, {12}, {14, 2}}, s.hull, {side * 39, 0, 0});
        addSolid(w.walls, Up, box(7, 22), {{14}, {19, 1}}, s.roof, {side * 39, 0, 20});
    }
    addSolid(w.walls, Up, cutBox(80, 15, 4), {{0}, {16}, {18, 2}}, s.hull, {0, 0, 39});
    addSolid(w.walls, Up, box(16, 13), {{18}, {21, 0.5}}, s.mark, {0, 0, 39});
    addDoors(w, 12, s.cloth, s.trim);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        crane.offset = {side * 39, 14, -6};
        addSolid(crane, Up, box(5, 5), {{0}, {30, 1}}, s.frame);
        Piece boom;
        addSolid(boom, Ahead, box(3, 3), {{-8}, {28, 0.7}}, s.trim);
        turnShape(boom, 0, 90 * side, 0);
        addShape(crane, boom, {0, 28, 0});
        Piece& nano = side > 0 ? w.nanoLeft : w.nanoRight;
        nano.offset = {-side * 26, 25, 0};
        addSolid(nano, Up, box(5, 5), {{-3, 1}, {2}}, s.glass);
    }
}

// Two long blocks and a hall with chimneys; the lane lies between them like a hearth.
void smithy(Works& w, const Style& s) {
    addSolid(w.pad, Ahead, shifted(box(62, 1), 0, 0.5), strips(-31, 46), {s.dark.top, {}, {}, {}});
    for (const double side : {-1.0, 1.0}) {
        addSolid(w.walls, Ahead, {{-7.5, 0}, {7.5, 0}, {7.5, 14}, {6, 16}, {-6, 16}, {-7.5, 14}},
                 strips(-46, 46), s.hull, {side * 39.5, 0, 0});
        addSolid(w.walls, Up, box(15.5, 12), {{0}, {22}, {24, 2}}, s.trim, {side * 39.5, 0, -38});
        addSolid(w.walls, Up, box(11, 11), {{16}, {40, 1.5}}, s.trim, {side * 24, 0, 39});
        addSolid(w.walls, Up, box(7, 7), {{40}, {41}}, s.dark, {side * 24, 0, 39});
    }
    addSolid(w.walls, Up, box(64, 15), {{0}, {22}, {24, 2}}, s.hull, {0, 0, 39});
    addSolid(w.walls, Up, box(18, 13), {{24}, {27, 0.5}}, s.mark, {0, 0, 39});
    addDoors(w, 13, s.pane, s.trim);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        crane.offset = {side * 39, 16, 4};
        addSolid(crane, Up, box(12, 14), {{0}, {8, 1}}, s.roof);
        addSolid(crane, Side, {{-4, 4}, {4, 4}, {4, 9}, {-4, 9}}, {{-side * 22}, {0}}, s.trim);
        Piece& nano = side > 0 ? w.nanoLeft : w.nanoRight;
        nano.offset = {-side * 20, 4, 0};
        addSolid(nano, Up, box(6, 6), {{-3, 1}, {1}}, s.glass);
    }
}

// Nests of cloth on four tall spars, round a landing deck.
void rookery(Works& w, const Style& s) {
    addSolid(w.pad, Ahead, shifted(box(62, 1), 0, 0.5), strips(-31, 31, 6), {s.frame.top, {}, {}, {}});
    for (const double side : {-1.0, 1.0}) {
        addSolid(w.walls, Ahead, box(13, 14), strips(-46, 46), s.frame, {side * 39.5, 0, 0});
        addSolid(w.walls, Up, box(62, 13), {{0}, {7}}, s.frame, {0, 0, side * 39.5});
    }
    addSolid(w.walls, Up, box(15, 11), {{7}, {9, 0.5}}, s.mark, {0, 0, 39.5});
    addDoors(w, 7, s.dark, s.trim, -31, 31, &s.cloth);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        crane.offset = {side * 39, 7, 0};
        addSolid(crane, Up, box(6, 6), {{0}, {8, 1}}, s.trim);
        addLeaning(crane, {0, 90 * side, 0}, Ahead, box(3, 3), {{0}, {18, 0.7}}, s.trim, {0, 7, 0});
        Piece& nano = side > 0 ? w.nanoLeft : w.nanoRight;
        nano.offset = {-side * 18, 5, 0};
        addSolid(nano, Up, box(5, 5), {{-3, 1}, {2}}, s.glass);
        for (const double end : {-1.0, 1.0}) {
            const Point spar{side * 39, 0, end * 39};
            addSolid(w.walls, Up, box(4, 4), {{7}, {end > 0 ? 44.0 : 30.0}}, s.trim, spar);
            addSolid(w.walls, Up, cutBox(25, 25, 7),
                     {{end > 0 ? 44.0 : 30.0, 7}, {end > 0 ? 52.0 : 38.0}, {end > 0 ? 53.0 : 39.0, 5}},
                     s.cloth, spar);
            addSolid(w.walls, Up, box(9, 9), {{end > 0 ? 53.0 : 39.0}, {end > 0 ? 55.0 : 41.0, 1}}, s.roof,
                     spar);
        }
    }
}

// A round dovecote of slate that looks out over its landing floor.
void loft(Works& w, const Style& s) {
    addSolid(w.pad, Ahead, shifted(box(62, 1), 0, 0.5), strips(-31, 31), {s.dark.top, {}, {}, {}});
    for (const double side : {-1.0, 1.0}) {
        addSolid(w.walls, Ahead, box(14, 16), strips(-46, 46, 3), s.cloth, {side * 39.5, 0, 0});
        addSolid(w.walls, Up, box(62, 14), {{0}, {8}}, s.cloth, {0, 0, side * 39});
    }
    addSolid(w.walls, Up, ring(8, 19), {{8}, {34}, {36, 2}}, s.hull, {-27, 0, 33});
    addSolid(w.walls, Up, ring(8, 20), {{36}, {40}}, s.trim, {-27, 0, 33});
    addSolid(w.walls, Up, ring(8, 18), {{40}, {52, 13}}, s.roof, {-27, 0, 33});
    addSolid(w.walls, Up, box(24, 11), {{8}, {11, 0.5}}, s.mark, {24, 0, 39});
    addDoors(w, 8, s.cloth, s.trim, -31, 31, &s.dark);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        crane.offset = {side * 39, 8, -26};
        addSolid(crane, Up, box(11, 12), {{0}, {7, 1}}, s.trim);
        addSolid(crane, Side, {{-3, 3}, {3, 3}, {3, 7}, {-3, 7}}, {{-side * 18}, {0}}, s.trim);
        Piece& nano = side > 0 ? w.nanoLeft : w.nanoRight;
        nano.offset = {-side * 16, 3, 0};
        addSolid(nano, Up, box(5, 5), {{-3, 1}, {1}}, s.glass);
    }
}

// Two long quays with open water between them. Awnings keep the sun off the work.
void quays(Works& w, const Style& s, const Skin& awning) {
    for (const double side : {-1.0, 1.0}) {
        addSolid(w.walls, Ahead, {{-14, -6}, {14, -6}, {14, 8}, {12, 10}, {-12, 10}, {-14, 8}},
                 strips(-46, 46), s.hull, {side * 48, 0, 0});
        addSolid(w.walls, Up, box(15, 26), {{10}, {20}, {22, 1.5}}, s.trim, {side * 51, 0, 26});
        addSolid(w.walls, Up, box(10, 10), {{22}, {24, 0.5}}, s.mark, {side * 51, 0, 26});
    }
    addDoors(w, 10, awning, s.trim, -45, 20);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        crane.offset = {side * 46, 10, -14};
    }
}

void drydock(Works& w, const Style& s) {
    quays(w, s, s.cloth);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        addSolid(crane, Up, box(5, 5), {{0}, {36, 1}}, s.frame);
        addLeaning(crane, {0, 90 * side, 0}, Ahead, box(3, 3), {{-9}, {32, 0.7}}, s.trim, {0, 33, 0});
        Piece& nano = side > 0 ? w.nanoLeft : w.nanoRight;
        nano.offset = {-side * 30, 30, 0};
        addSolid(nano, Up, box(5, 5), {{-3, 1}, {2}}, s.glass);
    }
}

void launchway(Works& w, const Style& s) {
    quays(w, s, s.pane);
    for (const double side : {-1.0, 1.0}) {
        Piece& crane = side > 0 ? w.craneLeft : w.craneRight;
        addSolid(crane, Up, box(15, 16), {{0}, {13}, {14, 1}}, s.cloth);
        addSolid(crane, Side, {{-4, 8}, {4, 8}, {4, 13}, {-4, 13}}, {{-side * 30}, {-side * 7.5}}, s.trim);
        Piece& nano = side > 0 ? w.nanoLeft : w.nanoRight;
        nano.offset = {-side * 27, 8, 0};
        addSolid(nano, Up, box(6, 6), {{-3, 1}, {1}}, s.glass);
    }
}

constexpr Design<Works> worksDesigns[] = {
    {"fac", {slipworks, smithy}}, {"air", {rookery, loft}}, {"yrd", {drydock, launchway}}};

}  // namespace

Machine makeWorks(const Unit& unit, std::size_t side) {
    Works works{makeBase(unit.footX, unit.footZ)};
    shape<Works>(works, worksDesigns, unit, side);

    Script script;
    const PieceId left = script.piece("doorl"), right = script.piece("doorr"), walls = script.piece("walls"),
                  craneLeft = script.piece("crane1"), craneRight = script.piece("crane2");
    script.function("Create", [] {});
    const auto turnDoors = [&](double angle) {
        script.turn(left, Axis::Z, degrees(angle), degrees(80));
        script.turn(right, Axis::Z, -degrees(angle), degrees(80));
        script.waitForTurn(left, Axis::Z);
        script.waitForTurn(right, Axis::Z);
    };
    script.function("Activate", [&] {
        script.signal(threads::yard);
        script.markThread(threads::yard);
        script.set(Fact::ClearTheYard, 0);
        turnDoors(105);
        script.set(Fact::YardOpen, 1);
        script.set(Fact::ReadyToBuild, 1);
    });
    // The yard stays open while somebody stands in it, so this asks until it is closed.
    script.function("Deactivate", [&] {
        script.signal(threads::yard);
        script.markThread(threads::yard);
        script.set(Fact::ReadyToBuild, 0);
        script.set(Fact::ClearTheYard, 1);
        script.set(Fact::YardOpen, 0);
        script.repeatWhile(script.get(Fact::YardOpen), [&] {
            script.sleep(500);
            script.set(Fact::YardOpen, 0);
        });
        script.set(Fact::ClearTheYard, 0);
        turnDoors(0);
    });
    script.function("QueryBuildInfo", [&] {
        const Variable answer = script.local();
        script.set(answer, static_cast<std::int32_t>(script.piece("pad")));
    });
    addNanoPieces(script, script.piece("nano1"), script.piece("nano2"));
    script.function("Swing", [&] {
        script.markThread(threads::build);
        script.forever([&] {
            for (const int angle : {35, -25}) {
                script.turn(craneLeft, Axis::Y, degrees(angle), degrees(30));
                script.turn(craneRight, Axis::Y, -degrees(angle), degrees(30));
                script.waitForTurn(craneLeft, Axis::Y);
                script.sleep(400);
            }
        });
    });
    script.function("StartBuilding", [&] {
        script.signal(threads::build);
        script.start("Swing");
    });
    script.function("StopBuilding", [&] {
        script.signal(threads::build);
        for (const PieceId crane : {craneLeft, craneRight}) script.turn(crane, Axis::Y, 0, degrees(30));
    });
    addLife(script, walls, {craneLeft, craneRight, left, right, script.piece("base")});
    return {std::move(works.base), std::move(script), {"crane1", 30, {"doorl", "crane2"}}};
}

}  // namespace vh::demo
