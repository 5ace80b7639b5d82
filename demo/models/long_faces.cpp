/*
 * Splits long four-cornered faces across their length, in a whole tree of pieces. Two neighbouring
 * edges decide the direction and the number of parts; cutting then shortens the face in place and
 * hands back the other parts. These wait in a list of their own until the loop is done, so that
 * references into the faces stay good and no part is measured again.
 */
#include "demo/models/long_faces.h"

#include <algorithm>
#include <cmath>

namespace vh::demo {
namespace {

constexpr double shortestPart = 7;

double distance(Point a, Point b) {
    const Point d{a.x - b.x, a.y - b.y, a.z - b.z};
    return std::sqrt(d.x * d.x + d.y * d.y + d.z * d.z);
}

// Cuts the face off at its far end, along the edge that leaves corner `from`, and returns the parts after the
// first.
std::vector<Face> cut(Piece& piece, Face& face, std::size_t from, int parts) {
    const Face whole = face;
    const auto pointOn = [&](std::size_t start, std::size_t end, int part) {
        const Point a = piece.points[whole.corners[start % 4]], b = piece.points[whole.corners[end % 4]];
        const double share = static_cast<double>(part) / parts;
        piece.points.push_back(
            {a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share, a.z + (b.z - a.z) * share});
        return static_cast<std::uint16_t>(piece.points.size() - 1);
    };
    std::vector<Face> rest(static_cast<std::size_t>(parts - 1), whole);
    Face* before = &face;
    // Both sides of a cut use the same two new points, so no gap opens between the parts.
    for (int part = 1; part < parts; ++part) {
        Face& next = rest[static_cast<std::size_t>(part - 1)];
        before->corners[from + 1] = next.corners[from] = pointOn(from, from + 1, part);
        before->corners[from + 2] = next.corners[(from + 3) % 4] = pointOn(from + 3, from + 2, part);
        before = &next;
    }
    return rest;
}

}  // namespace

void cutLongFaces(Piece& piece) {
    std::vector<Face> added;
    for (std::size_t i = 0; i < piece.faces.size(); ++i) {
        Face& face = piece.faces[i];
        if (face.corners.size() != 4 || static_cast<std::int32_t>(i) == piece.selection) continue;
        const auto edge = [&](std::size_t from) {
            return distance(piece.points[face.corners[from]], piece.points[face.corners[from + 1]]);
        };
        // A face of 40 by 5 gives 40 / max(5, 7) = 5.7, cut down to 5 parts of length 8.
        const std::size_t longer = edge(1) > edge(0);
        const int parts = static_cast<int>(edge(longer) / std::max(edge(1 - longer), shortestPart));
        if (parts > 1) std::ranges::move(cut(piece, face, longer, parts), std::back_inserter(added));
    }
    // Added behind the old faces, they leave the index in selection valid.
    piece.faces.insert(piece.faces.end(), added.begin(), added.end());
    for (Piece& child : piece.children) cutLongFaces(child);
}

}  // namespace vh::demo
