/*
 * Makes wrecks, heaps of rubble, and shots that are models of their own. A wreck is the unit's
 * tree flattened into two shapes: the hull, and one named piece with what hangs on it, turned and
 * set down as if it had fallen. Lost pieces go together with everything below them. Burning comes
 * last, since it goes by the names of the textures that were copied from the unit.
 */
#include "demo/models/remains.h"

#include "demo/art/angles.h"
#include "demo/art/palette.h"

#include <algorithm>
#include <cmath>

namespace vh::demo {
namespace {

using enum Along;

Skin burnt(const char* top, const char* side) { return {{top, 0}, {side, 0}, {side, 0}, {}}; }

Skin glowing(std::uint8_t color) { return {{"", color}, {"", color}, {"", color}, {"", color}}; }

constexpr std::string_view darkEnds[] = {"side", "wall", "grate", "wood", "pane"};

// Colours are gone, but what was light and what was dark stays apart.
void burn(Piece& piece) {
    for (Face& face : piece.faces) {
        const std::string& name = face.paint.texture;
        const auto endsIn = [&](std::string_view end) { return name.ends_with(end); };
        const bool color = name.starts_with("team") || name.starts_with("32x");
        const bool metal = name.starts_with("tarn") || name.starts_with("scree");
        const bool dark = !metal || std::ranges::any_of(darkEnds, endsIn);
        // Coloured names count as dark too, being no metal, so they have to be tested first. A
        // name that starts with tarn gives soot if it ends in wall, and tarnburnt if it has none
        // of the dark endings.
        face.paint.texture = color                      ? "embers"
                             : dark                     ? "soot"
                             : name.starts_with("tarn") ? "tarnburnt"
                                                        : "screeburnt";
    }
}

void flatten(const Piece& piece, Point at, const Machine::Ruin& ruin, Piece& onto) {
    if (std::ranges::find(ruin.lost, piece.name) != ruin.lost.end() || piece.name.starts_with("flare"))
        return;
    Piece own;
    own.points = piece.points, own.faces = piece.faces;
    // Only the face goes. Its points stay, because the corners of the other faces are indices into
    // the same list.
    if (piece.selection >= 0) own.faces.erase(own.faces.begin() + piece.selection);
    addShape(onto, own, at);
    for (const Piece& child : piece.children)
        flatten(child, {at.x + child.offset.x, at.y + child.offset.y, at.z + child.offset.z}, ruin, onto);
}

// Cuts the askew piece out of the tree, and puts it back as one shape that fell over.
void collapse(const Piece& piece, Point at, const Machine::Ruin& ruin, Piece& hull, Piece& fallen) {
    for (const Piece& child : piece.children) {
        const Point to{at.x + child.offset.x, at.y + child.offset.y, at.z + child.offset.z};
        if (child.name == ruin.askew) {
            // Flattened without an offset, so that the turn goes about the origin of the piece;
            // its place in the wreck is added afterwards.
            flatten(child, {}, ruin, fallen);
            turnShape(fallen, ruin.tilt, 2 * ruin.tilt, ruin.tilt * 0.7);
            double lowest = 1e9;
            for (const Point& p : fallen.points) lowest = std::min(lowest, p.y);
            // Sinks by 1, unless that would push the lowest point into the ground. With to.y at 8
            // and the lowest at -10 this is max(7, 10) = 10, and that point rests at 0. A shape
            // without points keeps 1e9 and so takes to.y - 1.
            fallen.offset = {to.x + 2, std::max(to.y - 1, -lowest), to.z + 3};
        } else if (std::ranges::find(ruin.lost, child.name) == ruin.lost.end()) {
            Piece own;
            own.points = child.points, own.faces = child.faces;
            addShape(hull, own, to);
            collapse(child, to, ruin, hull, fallen);
        }
    }
}

}  // namespace

Piece makeWreck(const Machine& unit) {
    Piece wreck;
    wreck.name = "wreck";
    // The root's own faces go in first, so its selection index still fits when collapse appends
    // the others.
    wreck.points = unit.model.points, wreck.faces = unit.model.faces, wreck.selection = unit.model.selection;
    Piece& fallen = addPiece(wreck, "fallen", {});
    collapse(unit.model, {}, unit.ruin, wreck, fallen);
    // burn does not go down into children, so the fallen part needs a call of its own.
    burn(wreck), burn(fallen);
    return wreck;
}

Piece makeHeap(int footX, int footZ) {
    Piece heap;
    heap.name = "heap";
    const Skin plates[] = {burnt("tarnburnt", "soot"), burnt("screeburnt", "soot"), burnt("embers", "soot")};
    const int chunks = 8 + footX * footZ / 2;
    for (int i = 0; i < chunks; ++i) {
        // Sunflower seeds: evenly spread, nowhere in rows. The big ones lie in the middle.
        const double share = (i + 0.5) / chunks, out = std::sqrt(share), angle = 137.5 * i;
        // The first of the 12 chunks on 3 by 3 gets (3 + 2.4) * 1.2, about 6.5. The plate goes by
        // the same i % 3, so the embers get the largest extra size.
        const double size = (3 + 2.5 * (1 - share) + i % 3) * (0.6 + 0.1 * footX + 0.1 * footZ);
        Piece chunk;
        addSolid(chunk, Up, box(size * 1.7, size), {{0}, {size * 0.8, size * 0.15}}, plates[i % 3]);
        turnShape(chunk, 11.0 * (i % 4) - 16, 71.0 * i, 9.0 * (i % 3) - 9);
        addShape(heap, chunk,
                 {out * (8 * footX - 5) * cosine(angle), 0, out * (8 * footZ - 5) * sine(angle)});
    }
    return heap;
}

Piece makeShot(std::string_view name) {
    const Style& tarnStyle = styleOf(tarn, true);
    const Style& screeStyle = styleOf(scree, true);
    Piece base;
    base.name = "base";
    // The exhaust is drawn at the origin of its shot, wherever it hangs, so its shape must lie behind the
    // body.
    Piece& exhaust = addPiece(base, "exhaust", {});
    if (name == "lance") {
        addSolid(base, Ahead, ring(6, 1.5), {{-5}, {3}, {8, 1}}, tarnStyle.cloth);
        addSolid(base, Ahead, box(6, 0.6), {{-5}, {-2}}, tarnStyle.trim);
        const Skin core = glowing(colors::fire[15]), tail = glowing(colors::fire[10]);
        // The tail covers -14 to -8 and the core -8 to -5, where the body begins.
        addSolid(exhaust, Ahead, ring(6, 1.6), {{-14, 1.2}, {-8, 0, &core}, {-5, 0.6}}, tail);
    } else if (name == "eelshot") {
        addSolid(base, Ahead, ring(6, 1.8), {{-6, 1}, {-3}, {5}, {8, 1}}, tarnStyle.dark);
        addSolid(base, Ahead, box(0.6, 5), {{-5}, {-3}}, tarnStyle.trim);
    } else if (name == "egg") {
        addSolid(base, Ahead, ring(6, 2.4), {{-3, 1.4}, {-1}, {2}, {4, 1.4}}, screeStyle.trim);
    } else {
        // Takes every name that is not matched above, cinder among them.
        addSolid(base, Up, cutBox(11, 12, 3), {{-5, 2}, {0}, {4, 2}}, burnt("embers", "soot"));
    }
    // A unit's front is -z, but a shot leads with +z.
    turnShape(base, 0, 180, 0);
    // turnShape leaves children alone, so the exhaust has to be turned separately to stay behind
    // the body.
    turnShape(exhaust, 0, 180, 0);
    return base;
}

}  // namespace vh::demo
