/*
 * Decides whether textured triangles hide a point or a box, finds the boxes near a place, and
 * fades what covers a unit. The grid is a coarse first pass: after a reset, boxes are added to
 * buckets, and a query looks only at the buckets it reaches. The fades work frame by frame:
 * occluders are reported first, then advance moves the fades and clears the reports, and alpha
 * turns a fade into opacity.
 */
#include "client/scene/cover.h"

#include "base/numbers.h"

#include <algorithm>
#include <cmath>

namespace vh::hiddenunits {
namespace {

constexpr int cellSide = 64;
constexpr float fadeOutMs = 200;
constexpr float fadeBackMs = 350;

// Its sign tells on which side of the line from `a` to `b` the point lies.
float sideOf(SDL_FPoint a, SDL_FPoint b, SDL_FPoint point) {
    return (point.x - a.x) * (b.y - a.y) - (point.y - a.y) * (b.x - a.x);
}

// True when all four corners lie beyond the edge, seen from the triangle's third corner, or on it.
// With an inside of 50, corners at -10, -3, 0 and -20 are separated. A triangle without area has
// an inside of 0, and its edges separate nothing.
bool edgeSeparates(SDL_FPoint a, SDL_FPoint b, SDL_FPoint opposite, const Box& box) {
    const float inside = sideOf(a, b, opposite);
    const auto outside = [&](float x, float y) { return sideOf(a, b, {x, y}) * inside <= 0; };
    return inside != 0 && outside(box.left, box.top) && outside(box.right, box.top) &&
           outside(box.left, box.bottom) && outside(box.right, box.bottom);
}

}  // namespace

Box Box::clippedTo(const Box& limit) const {
    return {std::max(left, limit.left), std::max(top, limit.top), std::min(right, limit.right),
            std::min(bottom, limit.bottom)};
}

Box boundsOf(std::span<const SDL_Vertex> vertices) {
    // The box starts inside out, so the first vertex replaces all four sides, and without vertices
    // the result is empty().
    Box box{1e30F, 1e30F, -1e30F, -1e30F};
    for (const SDL_Vertex& vertex : vertices) {
        const auto [x, y] = vertex.position;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
    }
    return box;
}

bool trianglesCover(std::span<const SDL_Vertex> triangles, float x, float y) {
    for (; triangles.size() >= 3; triangles = triangles.subspan(3)) {
        const Box box = boundsOf(triangles.first(3));
        // Besides saving work, this keeps a triangle without area from covering points further
        // along its line, where all three sides are 0.
        if (x < box.left || x > box.right || y < box.top || y > box.bottom) continue;
        const SDL_FPoint a = triangles[0].position, b = triangles[1].position, c = triangles[2].position;
        const auto [least, most] =
            std::minmax({sideOf(a, b, {x, y}), sideOf(b, c, {x, y}), sideOf(c, a, {x, y})});
        // The point is inside when the three signs agree. Both directions are accepted, so the
        // winding of the triangle does not matter.
        if (least >= 0 || most <= 0) return true;
    }
    return false;
}

bool trianglesCoverRect(std::span<const SDL_Vertex> triangles, const Box& box) {
    if (box.empty()) return false;
    for (; triangles.size() >= 3; triangles = triangles.subspan(3)) {
        if (!boundsOf(triangles.first(3)).overlaps(box)) continue;
        const SDL_FPoint a = triangles[0].position, b = triangles[1].position, c = triangles[2].position;
        // Two convex shapes are apart only if a side of one of them separates them. The bounds
        // test dealt with the box's sides, so the triangle's three edges remain.
        if (!edgeSeparates(a, b, c, box) && !edgeSeparates(b, c, a, box) && !edgeSeparates(c, a, b, box))
            return true;
    }
    return false;
}

void CoverGrid::reset(int width, int height) {
    // Rounds up, so that a partly filled bucket exists too: a width of 130 gives 3 columns. A
    // width of 0 still gives one.
    columns = (std::max(1, width) + cellSide - 1) / cellSide;
    rows = (std::max(1, height) + cellSide - 1) / cellSide;
    cells.resize(columns * rows);
    for (auto& cell : cells) cell.clear();
    lastQuery.clear();
    query = 0;
}

void CoverGrid::add(const Box& box) {
    // A box outside the view gets an empty range and enters no bucket, but it still uses up a
    // number, which keeps the numbers in step with the caller's order.
    const Cells range = cellsOf(box);
    for (int row = range.top; row <= range.bottom; ++row)
        for (int column = range.left; column <= range.right; ++column)
            cells[row * columns + column].push_back(std::uint32_t(lastQuery.size()));
    lastQuery.push_back(0);
}

bool CoverGrid::anyNear(const Box& box) const {
    const Cells range = cellsOf(box);
    // A filled bucket is enough, so the answer can be true although no box touches this one.
    for (int row = range.top; row <= range.bottom; ++row)
        for (int column = range.left; column <= range.right; ++column)
            if (!cells[row * columns + column].empty()) return true;
    return false;
}

CoverGrid::Cells CoverGrid::cellsOf(const Box& box) const {
    // Rounding down matters left of the view: -10 becomes cell -1 and not 0, so a box that ends
    // there reaches no bucket.
    const auto cell = [](float at) { return toInt32(std::floor(at / cellSide)); };
    return {std::max(0, cell(box.left)), std::max(0, cell(box.top)), std::min(columns - 1, cell(box.right)),
            std::min(rows - 1, cell(box.bottom))};
}

void CoverFades::noteSeen(Key key) {
    const auto entry = std::ranges::lower_bound(entries, key, {}, &Entry::key);
    // An occluder without an entry is opaque and needs none. The maximum keeps a Covering report
    // from being lowered to Seen in the same frame.
    if (entry != entries.end() && entry->key == key) entry->report = std::max(entry->report, Report::Seen);
}

void CoverFades::noteCovering(Key key) {
    auto entry = std::ranges::lower_bound(entries, key, {}, &Entry::key);
    // Inserting at the lower bound keeps the entries sorted, which every search here relies on.
    if (entry == entries.end() || entry->key != key) entry = entries.insert(entry, {key, 0, Report::None});
    entry->report = Report::Covering;
}

void CoverFades::advance(float milliseconds) {
    for (Entry& entry : entries) {
        // In 50 ms a covering occluder gains 0.25, and one that no longer covers loses about 0.14.
        const float step = entry.report == Report::Covering ? 1 / fadeOutMs : -1 / fadeBackMs;
        entry.fade = std::clamp(entry.fade + step * milliseconds, 0.0F, 1.0F);
    }
    std::erase_if(entries, [](const Entry& entry) {
        return entry.report == Report::None || (entry.report == Report::Seen && entry.fade == 0);
    });
    // Reports hold for one frame only, so an occluder must be reported again before the next
    // advance or it is dropped.
    for (Entry& entry : entries) entry.report = Report::None;
}

std::uint8_t CoverFades::alpha(Key key, std::uint8_t lowest) const {
    const auto entry = std::ranges::lower_bound(entries, key, {}, &Entry::key);
    if (entry == entries.end() || entry->key != key) return 255;
    // Eases both ends of the fade. A fade of 0.25 becomes about 0.156, which with a lowest alpha
    // of 55 gives 224.
    const float eased = (3 - 2 * entry->fade) * entry->fade * entry->fade;
    return std::uint8_t(std::lround(255 - eased * float(255 - lowest)));
}

}  // namespace vh::hiddenunits
