/*
 * Turns outlines into the points and faces of pieces. addSolid makes a ring from the outline for
 * each section, shrunk by its inset and placed along an axis, then joins neighbouring rings with
 * walls and closes both ends. addFace works out the outside from a centre of the solid, so callers
 * need not care which way round their corners run; it also picks the paint by steepness. Finished
 * shapes can be turned and merged into other pieces.
 */
#include "demo/models/shapes.h"

#include "demo/art/angles.h"

#include <algorithm>
#include <cmath>

namespace vh::demo {
namespace {

Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
Point cross(Point a, Point b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
double dot(Point a, Point b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// Moves every edge inwards by the distance and meets its neighbours there.
Outline inset(const Outline& outline, double distance) {
    // Returning early also lets outlines through that the rest cannot take: an edge without
    // length, or neighbouring edges in one line, would divide by zero.
    if (distance == 0) return outline;
    const std::size_t n = outline.size();
    double area = 0;
    for (std::size_t i = 0; i < n; ++i) {
        const Corner a = outline[i], b = outline[(i + 1) % n];
        area += a.u * b.v - b.u * a.v;
    }
    // The normals below point inwards if the area is positive, as with box, and outwards if it is
    // negative, so the distance changes its sign to match.
    const double inwards = area > 0 ? distance : -distance;
    struct Line {
        double u, v, c;  // u and v are the unit normal
    };
    std::vector<Line> lines(n);
    for (std::size_t i = 0; i < n; ++i) {
        const Corner a = outline[i], b = outline[(i + 1) % n];
        const double du = b.u - a.u, dv = b.v - a.v, size = std::sqrt(du * du + dv * dv);
        const double u = -dv / size, v = du / size;
        lines[i] = {u, v, u * a.u + v * a.v + inwards};
    }
    Outline result(n);
    for (std::size_t i = 0; i < n; ++i) {
        // Corner i is where the moved edges before and after it meet, so corners keep their
        // numbers, and addSolid can join rings by index. An inset of 2 turns a box of 10 by 10
        // into one of 6 by 6.
        const Line& p = lines[(i + n - 1) % n];
        const Line& q = lines[i];
        const double d = p.u * q.v - q.u * p.v;
        result[i] = {(p.c * q.v - q.c * p.v) / d, (p.u * q.c - q.u * p.c) / d};
    }
    return result;
}

Point place(Along along, Corner corner, double at) {
    switch (along) {
        case Along::Up:
            return {corner.u, at, corner.v};
        case Along::Ahead:
            return {corner.u, corner.v, -at};
        case Along::Side:
            break;
    }
    return {at, corner.v, corner.u};
}

void addFace(Piece& piece, std::vector<Point> points, Point solidCentre, const Skin& skin) {
    Point centre{};
    for (const Point& p : points) centre = centre + p;
    const double share = 1.0 / static_cast<double>(points.size());
    centre = {centre.x * share, centre.y * share, centre.z * share};

    // The first three points must not lie in one line, or the normal has no length to divide by.
    Point normal = cross(points[1] - points[0], points[2] - points[0]);
    if (dot(normal, centre - solidCentre) < 0) {
        std::ranges::reverse(points);
        normal = {-normal.x, -normal.y, -normal.z};
    }
    // This is the cosine of the tilt from level. Up to about 26 degrees counts as top; a roof of
    // 45 degrees, with 0.71, is a slope; walls may be about 12 degrees off upright.
    const double up = normal.y / std::sqrt(dot(normal, normal));
    const Paint& paint = up > 0.9 ? skin.top : up > 0.2 ? skin.slope : up > -0.2 ? skin.side : skin.under;
    // An empty paint means no face at all, which is how skins leave out undersides.
    if (paint.texture.empty() && paint.color == 0) return;

    // Textures hang from the first corner, so it has to be the upper left one: on a wall the higher edge
    // comes first, on a roof the rear one.
    const auto height = [&](const Point& p) { return up > 0.7 ? p.z : p.y + 0.01 * p.z; };
    std::size_t first = 0;
    double best = -1e9;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double edge = height(points[i]) + height(points[(i + 1) % points.size()]);
        if (edge > best + 1e-6) best = edge, first = i;
    }
    std::ranges::rotate(points, points.begin() + static_cast<std::ptrdiff_t>(first));

    Face face{{}, paint};
    for (const Point& p : points) {
        const auto same = [&](const Point& q) {
            return std::abs(p.x - q.x) + std::abs(p.y - q.y) + std::abs(p.z - q.z) < 1e-4;
        };
        auto found = std::ranges::find_if(piece.points, same);
        if (found == piece.points.end()) found = piece.points.insert(found, p);
        face.corners.push_back(static_cast<std::uint16_t>(found - piece.points.begin()));
    }
    piece.faces.push_back(std::move(face));
}

// Only faces with four corners carry textures and break into fragments, so an end with more of them is cut
// into strips.
void addEnd(Piece& piece, const std::vector<Point>& corners, Point solidCentre, const Skin& skin) {
    const std::size_t n = corners.size();
    // Pairs corners from both ends of the list: 8 of them give the strips 0 1 6 7, 1 2 5 6 and 2 3
    // 4 5. An odd number ends in a triangle, so 5 give 0 1 3 4 and 1 2 3.
    for (std::size_t i = 0; i + 2 < n - i; ++i) {
        std::vector<Point> strip{corners[i], corners[i + 1]};
        if (n - 2 - i != i + 1) strip.push_back(corners[n - 2 - i]);
        strip.push_back(corners[n - 1 - i]);
        addFace(piece, std::move(strip), solidCentre, skin);
    }
}

}  // namespace

Outline box(double width, double depth) {
    const double u = width / 2, v = depth / 2;
    return {{-u, -v}, {u, -v}, {u, v}, {-u, v}};
}

Outline cutBox(double width, double depth, double cut) {
    return punt(width, depth, width - 2 * cut, width - 2 * cut, cut, cut);
}

Outline punt(double width, double depth, double nose, double stern, double bow, double tail) {
    const double u = width / 2, v = depth / 2;
    return {{nose / 2, -v},  {u, -v + bow},  {u, v - tail},  {stern / 2, v},
            {-stern / 2, v}, {-u, v - tail}, {-u, -v + bow}, {-nose / 2, -v}};
}

Outline ring(int sides, double radius) {
    Outline result;
    for (int i = 0; i < sides; ++i) {
        // The half step turns a flat side to the front. The radius reaches to the corners, so the
        // sides lie nearer: ring(4, 10) is a square whose sides are 7.07 from the middle.
        const double angle = 360.0 * (i + 0.5) / sides - 90;
        result.push_back({radius * cosine(angle), radius * sine(angle)});
    }
    return result;
}

Outline shifted(Outline outline, double u, double v) {
    for (Corner& corner : outline) corner.u += u, corner.v += v;
    return outline;
}

void addSolid(Piece& piece, Along along, const Outline& outline, const std::vector<Section>& sections,
              const Skin& skin, Point origin) {
    std::vector<std::vector<Point>> rings;
    for (const Section& section : sections) {
        std::vector<Point>& points = rings.emplace_back();
        for (const Corner corner : inset(outline, section.inset))
            points.push_back(origin + place(along, corner, section.at));
    }
    const auto middle = [](const std::vector<Point>& points) {
        Point sum{};
        for (const Point& p : points) sum = sum + p;
        const double share = 1.0 / static_cast<double>(points.size());
        return Point{sum.x * share, sum.y * share, sum.z * share};
    };
    // A section's skin covers the stretch up to the next section. The far end uses that of the
    // last stretch, so a skin on the last section has no effect.
    const auto skinAt = [&](std::size_t i) -> const Skin& {
        return sections[i].skin ? *sections[i].skin : skin;
    };

    for (std::size_t s = 0; s + 1 < rings.size(); ++s) {
        // The faces of a step lie in one plane with its middle, so there the solid behind them tells outside.
        const bool step = sections[s].at == sections[s + 1].at;
        const bool narrower = sections[s].inset < sections[s + 1].inset;
        // A narrowing step needs a section before it and a widening one a section after it, so
        // neither may stand at that end of the list. With sections at -3, 0, 0 and 0.1, and the
        // inset growing at 0, the centre is at -1.5 and the step faces up.
        const Point a = middle(rings[step && narrower ? s - 1 : s]);
        const Point b = middle(rings[step && !narrower ? s + 2 : s + 1]);
        const Point centre{(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const std::size_t next = (i + 1) % outline.size();
            addFace(piece, {rings[s][i], rings[s][next], rings[s + 1][next], rings[s + 1][i]}, centre,
                    skinAt(s));
        }
        if (s == 0) addEnd(piece, rings[0], centre, skinAt(0));
        if (s + 2 == rings.size()) addEnd(piece, rings.back(), centre, skinAt(s));
    }
}

void addLeaning(Piece& piece, Lean lean, Along along, const Outline& outline,
                const std::vector<Section>& sections, const Skin& skin, Point origin) {
    Piece shape;
    addSolid(shape, along, outline, sections, skin);
    // Turned before it is moved to origin, so it leans about its own zero point.
    turnShape(shape, lean.x, lean.y, lean.z);
    addShape(piece, shape, origin);
}

Piece makeBase(int footX, int footZ) {
    // A footprint of 3 gives 23 to either side, 1 short of the 24 that 8 a square would make.
    const double x = 8.0 * footX - 1, z = 8.0 * footZ - 1;
    Piece base;
    base.name = "base";
    base.points = {{-x, 0, z}, {x, 0, z}, {x, 0, -z}, {-x, 0, -z}};
    // Put in directly, because addFace drops a face without paint. It has to stay at index 0,
    // which selection holds.
    base.faces = {{{0, 1, 2, 3}, {}}};
    base.selection = 0;
    return base;
}

Piece& addPiece(Piece& parent, std::string_view name, Point offset) {
    // Callers keep this reference while they add more children, so the container must not move its
    // elements.
    Piece& piece = parent.children.emplace_back();
    piece.name = name;
    piece.offset = offset;
    return piece;
}

void addShape(Piece& onto, const Piece& shape, Point at) {
    // Corners of the shape count from 0 and move up by the points already there: behind 4 points,
    // corner 2 becomes 6. The shape's children, offset and selection are not taken over.
    const auto first = static_cast<std::uint16_t>(onto.points.size());
    for (const Point& p : shape.points) onto.points.push_back(p + at);
    for (Face face : shape.faces) {
        for (std::uint16_t& corner : face.corners) corner = static_cast<std::uint16_t>(corner + first);
        onto.faces.push_back(std::move(face));
    }
}

void turnShape(Piece& piece, double aboutX, double aboutY, double aboutZ) {
    const auto turn = [](double& a, double& b, double angle) {
        const double x = a, y = b, c = cosine(angle), s = sine(angle);
        a = c * x - s * y, b = s * x + c * y;
    };
    for (Point& p : piece.points) {
        // The order is part of the result: z first, then x, then y. The offset stays as it is, so
        // a turned piece keeps its hinge.
        turn(p.x, p.y, aboutZ);
        turn(p.y, p.z, aboutX);
        turn(p.z, p.x, aboutY);
    }
}

}  // namespace vh::demo
