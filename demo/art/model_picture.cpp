/*
 * Renders a tree of pieces to a picture without graphics hardware. drawModel has `collect` turn
 * the faces into triangles as the Eye sees them, sizes an empty picture with frameFor, fills the
 * triangles into Samples and takes the mean of each block of samples as a pixel with alpha. The
 * nearest triangle wins by depth, unless the look is layered: then they are sorted from far to
 * near and simply painted over each other. drawShadow and drawPortrait are drawModel with other
 * looks, put on a board by `draw`.
 */
#include "demo/art/model_picture.h"

#include "demo/art/angles.h"
#include "demo/art/model_textures.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vh::demo {
namespace {

// Gives 16 samples a pixel, and so 17 degrees of coverage at an edge.
constexpr int fine = 4;  // samples a pixel, each way

struct Seen {
    double x, y, depth;  // depth grows away from the eye
};

struct Triangle {
    std::array<Seen, 3> corners;
    std::array<std::array<double, 2>, 3> uv;
    // Not owned; null makes `color` count instead.
    const Canvas* texture;
    Rgb color;
    int light;  // 20 keeps the colour
};

// The game looks down at a slant: height counts half.
class Eye {
  public:
    // Keeps a reference, so the look has to outlive the eye. With a heading of 90, c is 0 and s is
    // -1, and the point (1, 0, 0) turns to (0, 0, 1).
    explicit Eye(const Look& wanted) : look(wanted), c(cosine(look.heading)), s(sine(-look.heading)) {}

    // Turned about the vertical axis, not yet flattened.
    Point turned(Point p) const { return {c * p.x + s * p.z, p.y, c * p.z - s * p.x}; }

    // Expects a point that has been turned. Rows count downwards, hence the minus signs. A shadow
    // goes before the other views, and `elevation` before `portrait`.
    Seen see(Point p) const {
        // Height shifts a shadow sideways: a point 8 above the ground falls 2 to the right and 2
        // up. Depth does not matter, as all of it gets one colour.
        if (look.shadow) return {look.scale * (p.x + p.y / 4), -look.scale * (p.z + p.y / 4), 0};
        if (look.elevation != 0) {
            const double up = sine(look.elevation), level = cosine(look.elevation);
            return {look.scale * p.x, -look.scale * (up * p.z + level * p.y), level * p.z - up * p.y};
        }
        if (look.portrait)  // 32 degrees above the ground
            return {look.scale * p.x, -look.scale * (0.53 * p.z + 0.85 * p.y), 0.85 * p.z - 0.53 * p.y};
        // A point 4 high and one on the ground 2 further back meet in the same place; their depths
        // are -8 and 2, so the high one hides the other.
        return {look.scale * p.x, -look.scale * (p.z + p.y / 2), p.z - 2 * p.y};
    }

    const Look& look;

  private:
    double c, s;
};

// The fixed light of the game: 5 turned away from it, 24 facing it.
int lightOn(Point a, Point b, Point c) {
    const Point p{b.x - a.x, b.y - a.y, b.z - a.z}, q{c.x - a.x, c.y - a.y, c.z - a.z};
    // The cross product of two edges stands upright on the face, and the order of the corners
    // decides to which side.
    const Point n{p.y * q.z - p.z * q.y, p.z * q.x - p.x * q.z, p.x * q.y - p.y * q.x};
    const double size = std::sqrt(n.x * n.x + n.y * n.y + n.z * n.z);
    // A face without area has no direction and gets the darkest light. One that looks straight up
    // gets 5 + 15 = 20 and keeps its colour.
    const double facing = size > 0 ? (n.x * -0.464991 + n.y * 0.813733 - n.z * 0.348743) / size : 0;
    return std::min(24, 5 + static_cast<int>(19 * std::max(0.0, facing)));
}

// Concerns the faces of this piece alone: `collect` still visits its children.
bool isDrawn(const Piece& piece) {
    // Scripts show these only when there is a shot.
    return !piece.name.starts_with("flare") && piece.name != "missile";
}

void collect(const Piece& piece, Point at, const Eye& eye, std::vector<Triangle>& triangles) {
    static constexpr std::array<std::array<double, 2>, 4> cornersOfTexture{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    // Offsets add up on the way down the tree, so a child stands relative to its parent.
    at = {at.x + piece.offset.x, at.y + piece.offset.y, at.z + piece.offset.z};
    for (std::size_t f = 0; isDrawn(piece) && f < piece.faces.size(); ++f) {
        const Face& face = piece.faces[f];
        // The face that the piece names as its selection is left out; a negative number names
        // none.
        if (static_cast<std::int32_t>(f) == piece.selection) continue;
        std::vector<Point> points;
        for (const std::uint16_t corner : face.corners) {
            const Point p = piece.points[corner];
            // Turned before the light is worked out, so the light stays in place while the model
            // turns.
            points.push_back(eye.turned({at.x + p.x, at.y + p.y, at.z + p.z}));
        }
        Triangle triangle{};
        triangle.light = eye.look.lit ? lightOn(points[0], points[1], points[2]) : 20;
        triangle.texture = findModelTexture(face.paint.texture, eye.look.seat);
        // A face that names a texture which is not found shows up in the colour for missing ones.
        triangle.color = palette()[face.paint.texture.empty() ? face.paint.color : colors::missing];
        // Splits the face into a fan around corner 0: four corners give 0 1 2 and 0 2 3, which
        // together show the whole texture once.
        for (std::size_t i = 2; i < points.size(); ++i) {
            std::size_t k = 0;
            for (const std::size_t corner : {std::size_t{0}, i - 1, i}) {
                triangle.corners[k] = eye.see(points[corner]);
                triangle.uv[k++] = cornersOfTexture[corner % 4];
            }
            triangles.push_back(triangle);
        }
    }
    for (const Piece& child : piece.children) collect(child, at, eye, triangles);
}

Rgb colorAt(const Triangle& triangle, double u, double v) {
    Rgb color = triangle.color;
    if (triangle.texture) {
        const Canvas& texture = *triangle.texture;
        // A u of 1 would be the column behind the last, hence the clamping.
        const int x = std::clamp(static_cast<int>(u * texture.width), 0, texture.width - 1);
        const int y = std::clamp(static_cast<int>(v * texture.height), 0, texture.height - 1);
        // These pictures have no holes: behind a grating it is dark.
        color = palette()[texture.at(x, y) == colors::key ? colors::grey[3] : texture.at(x, y)];
    }
    const auto lit = [&](int channel) {
        // Light 24 turns 200 into 240, and 230 into 276, which is cut to 255; light 5 leaves a
        // quarter.
        return static_cast<std::uint8_t>(std::min(255, channel * triangle.light / 20));
    };
    return {lit(color.r), lit(color.g), lit(color.b)};
}

// Finer than the picture by `fine` each way.
class Samples {
  public:
    explicit Samples(const Picture& picture)
        : x0(-picture.originX),
          y0(-picture.originY),
          width(picture.width * fine),
          pixels(picture.pixels.size() * fine * fine),
          depths(pixels.size(), 1e9f) {}

    void fill(const Triangle& triangle, const Look& look) {
        std::array<Seen, 3> p = triangle.corners;
        // From picture places to samples: with x0 = -11, a corner at x = -3 comes to lie at 32.
        for (Seen& corner : p) corner.x = (corner.x - x0) * fine, corner.y = (corner.y - y0) * fine;
        // Twice the area, with a sign that tells which way round the corners go. Negative means a
        // back side, which only a shadow needs. Almost nothing is skipped, since the weights are
        // divided by it.
        const double area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
        const bool turnedAway = area < 0;
        if (std::abs(area) < 1e-6 || (turnedAway && !look.shadow)) return;
        const auto [minX, maxX] = std::minmax({p[0].x, p[1].x, p[2].x});
        const auto [minY, maxY] = std::minmax({p[0].y, p[1].y, p[2].y});
        // Does not test for the edge of the picture: frameFor has left a pixel of room around all
        // triangles.
        for (int y = static_cast<int>(minY); y <= static_cast<int>(maxY); ++y)
            for (int x = static_cast<int>(minX); x <= static_cast<int>(maxX); ++x) {
                const double px = x + 0.5, py = y + 0.5;
                // The weights of the three corners at the middle of the sample; they add up to 1,
                // and one below 0 means outside. Dividing by the signed area makes this hold for
                // back sides too.
                const double b0 = ((p[1].x - px) * (p[2].y - py) - (p[2].x - px) * (p[1].y - py)) / area;
                const double b1 = ((p[2].x - px) * (p[0].y - py) - (p[0].x - px) * (p[2].y - py)) / area;
                const double b2 = 1 - b0 - b1;
                if (b0 < 0 || b1 < 0 || b2 < 0) continue;
                const auto mix = [&](double a, double b, double c) { return b0 * a + b1 * b + b2 * c; };
                const std::size_t at = static_cast<std::size_t>(y) * width + x;
                const auto depth = static_cast<float>(mix(p[0].depth, p[1].depth, p[2].depth));
                // At equal depth the triangle that came first stays.
                if (!look.layered && depth >= depths[at]) continue;
                depths[at] = depth;
                const auto& uv = triangle.uv;
                const Rgb color = look.shadow ? Rgb{}
                                              : colorAt(triangle, mix(uv[0][0], uv[1][0], uv[2][0]),
                                                        mix(uv[0][1], uv[1][1], uv[2][1]));
                pixels[at] = {color.r, color.g, color.b, 255};
            }
    }

    Pixel mean(int x, int y) const {
        int r = 0, g = 0, b = 0, covered = 0;
        for (int j = 0; j < fine; ++j)
            for (int i = 0; i < fine; ++i) {
                const Pixel& sample = pixels[static_cast<std::size_t>(y * fine + j) * width + x * fine + i];
                // Only covered samples count for the colour, so an edge does not darken; how many
                // there are goes into alpha. With 4 of 16 covered it is 63.
                if (sample.a) r += sample.r, g += sample.g, b += sample.b, ++covered;
            }
        if (covered == 0) return {};
        const auto part = [](int sum, int count) { return static_cast<std::uint8_t>(sum / count); };
        return {part(r, covered), part(g, covered), part(b, covered), part(255 * covered, fine * fine)};
    }

  private:
    int x0, y0, width;
    std::vector<Pixel> pixels;
    std::vector<float> depths;
};

// An empty picture into which all of them fit.
Picture frameFor(const std::vector<Triangle>& triangles) {
    // Starting from 0 keeps the origin inside the picture, and gives 2 by 2 empty pixels when
    // there are no triangles.
    double left = 0, top = 0, right = 0, bottom = 0;
    for (const Triangle& triangle : triangles)
        for (const Seen& p : triangle.corners) {
            left = std::min(left, p.x), right = std::max(right, p.x);
            top = std::min(top, p.y), bottom = std::max(bottom, p.y);
        }
    // One pixel of margin each way: from -10.2 to 5.5, x0 is -12, the width 19 and the origin 12.
    const int x0 = static_cast<int>(std::floor(left)) - 1, y0 = static_cast<int>(std::floor(top)) - 1;
    Picture picture(static_cast<int>(std::ceil(right)) + 1 - x0,
                    static_cast<int>(std::ceil(bottom)) + 1 - y0);
    picture.originX = -x0, picture.originY = -y0;
    return picture;
}

}  // namespace

Picture drawModel(const Piece& model, const Look& look) {
    std::vector<Triangle> triangles;
    collect(model, {}, Eye(look), triangles);
    const auto distance = [](const Triangle& t) {
        return t.corners[0].depth + t.corners[1].depth + t.corners[2].depth;
    };
    // The sum orders triangles as their mean would. Being stable, the sort leaves those of equal
    // depth in the order of the model, so later faces paint over earlier ones.
    if (look.layered) std::ranges::stable_sort(triangles, std::greater{}, distance);

    Picture picture = frameFor(triangles);
    Samples samples(picture);
    for (const Triangle& triangle : triangles) samples.fill(triangle, look);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) picture.at(x, y) = samples.mean(x, y);
    return picture;
}

void draw(Board& board, const Picture& picture, int x, int y) {
    for (int j = 0; j < picture.height; ++j)
        for (int i = 0; i < picture.width; ++i) {
            // The origin of the picture comes to lie on (x, y), and what falls off the board is
            // cut away.
            const int toX = x - picture.originX + i, toY = y - picture.originY + j;
            if (toX < 0 || toY < 0 || toX >= board.width || toY >= board.height) continue;
            const Pixel& from = picture.at(i, j);
            Rgb& to = board.at(toX, toY);
            const auto blend = [&](int a, int b) {
                // With alpha 64, a 200 over a 100 gives 125.
                return static_cast<std::uint8_t>((a * (255 - from.a) + b * from.a) / 255);
            };
            to = {blend(to.r, from.r), blend(to.g, from.g), blend(to.b, from.b)};
        }
}

// Has to be called before the model itself is drawn, or it darkens that as well.
void drawShadow(Board& board, const Piece& model, const Look& look, int x, int y) {
    Look flat = look;
    flat.shadow = true;
    Picture dark = drawModel(model, flat);
    // Full cover becomes 102, so two fifths of the ground's colour are lost.
    for (Pixel& pixel : dark.pixels) pixel.a = static_cast<std::uint8_t>(pixel.a * 2 / 5);
    draw(board, dark, x + static_cast<int>(5 * look.scale), y);
}

Board drawPortrait(const Piece& model, Ramp panel) {
    constexpr int size = 96, room = 80;
    Board portrait(size, size, panel[0]);
    portrait.fill(1, 1, size - 2, size - 2, panel[5]);
    // Two steps that meet in a row of teeth, so that the step does not show as a line.
    portrait.fill(2, 2, size - 4, size / 2 - 1, panel[1]);
    portrait.fill(2, size / 2 + 1, size - 4, size / 2 - 3, panel[2]);
    for (int x = 2; x < size - 2; x += 4) portrait.fill(x, size / 2 - 1, 2, 2, panel[1]);

    Look look{.heading = -38, .lit = true, .layered = false, .portrait = true};
    // Drawn once only to be measured, without its margins: 42 by 22 pixels give a scale of 80 / 40
    // = 2. Drawing anew at that scale is sharper than enlarging.
    const Picture measure = drawModel(model, look);
    look.scale = static_cast<double>(room) / std::max(measure.width - 2, measure.height - 2);
    Picture unit = drawModel(model, look);
    // Moves the origin to the middle of the picture, so that `draw` centres what is seen, wherever
    // the model has its own origin.
    unit.originX = unit.width / 2, unit.originY = unit.height / 2;

    Picture outline = unit;
    // A dark copy with the same alpha, drawn one pixel off in four directions; the unit on top
    // leaves only a rim of it.
    for (Pixel& pixel : outline.pixels) pixel = {12, 12, 16, pixel.a};
    for (const auto& [x, y] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
        draw(portrait, outline, size / 2 + x, size / 2 + y);
    draw(portrait, unit, size / 2, size / 2);
    return portrait;
}

}  // namespace vh::demo
