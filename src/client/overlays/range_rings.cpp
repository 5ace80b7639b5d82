/*
 * Collects rings for ghosts and units, turns them into line segments and draws them over the
 * terrain. draw() gathers on the calling thread: add() drops rings that cannot show and charges
 * the others to a shared segment budget. The pool then runs layOut() on consecutive groups of
 * rings, each group writing to its own Part. Once all are laid out, the triangles are drawn,
 * shadows before lines.
 */
#include "client/overlays/range_rings.h"

#include "client/scene/unit_place.h"
#include "client/work/thread_pool.h"

#include <algorithm>
#include <complex>
#include <numbers>

namespace vh::client {
namespace {

constexpr double turn = 2 * std::numbers::pi;
constexpr float segmentPixels = 6;
constexpr float fewestSegments = 16, mostSegmentsOfARing = 720;
// isStraight() checks the whole run again for each piece added, so this bounds the work.
constexpr std::size_t mostJoined = 16;

// With the sea at 75, a waterline of 3 and land at 40, a floater gets 72, a hovering type the
// higher of the two, also 72, and other types 40.
int altitudeOfGhost(const Ground& ground, const sim::UnitType& type, WorldPoint at) {
    const int afloat = ground.seaLevel() - std::uint8_t(type.waterline), land = int(ground.heightAbove(at));
    return type.floater ? afloat : type.canHover ? std::max(afloat, land) : land;
}

// Carrying and clearing keep a unit from going off or being found out, so there is nothing to warn of.
bool onlyCarriesOrClears(const UnitR& unit) {
    // Without the first test a unit with no orders would pass, as all_of is true for an empty
    // list, and its warnings would vanish.
    return !unit.orders.empty() && std::ranges::all_of(unit.orders, [](const RenderOrder& order) {
        return order.load || order.unload || order.hasSpot;
    });
}

// The ring grows for a second and then rests for one.
int blastRadius(const sim::Weapon& blast, std::uint32_t tick) {
    // An area of effect of 200 gives a full radius of 100: 50 after half a second, 100 from one
    // second to two, then back to 8. A full radius below 8 is used as it is.
    const int full = blast.areaOfEffect / 2, phase = int(tick % (2 * ticksPerSecond));
    return std::min(full, std::max(8, phase * full / ticksPerSecond));
}

// Whether no point lies more than a fifth of a pixel beside the line from the first to the last.
bool isStraight(std::span<const ViewPoint> points) {
    // Needs two points or more, or the size below wraps round. The cross product is the distance
    // beside the line times the line's length, so comparing squares with 0.2 * 0.2 = 0.04 saves
    // the root.
    const ViewPoint from = points.front(), to = points.back();
    const float dx = to.x - from.x, dy = to.y - from.y, most = 0.04F * (dx * dx + dy * dy);
    return std::ranges::all_of(points.subspan(1, points.size() - 2), [&](ViewPoint point) {
        const float beside = (point.x - from.x) * dy - (point.y - from.y) * dx;
        return beside * beside <= most;
    });
}

// Goes once round the square from -1 to 1 while `eighths` goes from 0 to 8.
WorldPoint onSquare(float eighths) {
    // The corners lie at 1, 3, 5 and 7 eighths; 0 and 8 both give (0, 1).
    if (eighths < 1) return {eighths, 1};
    if (eighths < 3) return {1, 2 - eighths};
    if (eighths < 5) return {4 - eighths, -1};
    if (eighths < 7) return {-1, eighths - 6};
    return {eighths - 8, 1};
}

}  // namespace

void RangeRings::draw(const Moment& m, std::span<const Ghost> ghosts, std::span<const std::int32_t> unitIds) {
    rings.clear();
    budgeted = 0;
    // Ghosts come before units and so have first claim on the budget. A ghost in the list requires
    // an armed building, which is dereferenced here.
    for (const Ghost& ghost : ghosts) {
        const sim::UnitType& type = *control.armedBuild;
        addRanges(m, ghost.at,
                  rangeRingStats(m.facts, type, altitudeOfGhost(m.ground, type, ghost.at), true));
    }
    for (const std::int32_t id : unitIds)
        if (const UnitR* unit = m.frame.unit(id); unit && unit->present() && budgeted < mostSegments)
            addUnit(m, *unit);

    // Parts that get no rings this time must be emptied too, or their triangles from the last
    // frame would be drawn again.
    for (Part& part : parts) part.lines.clear(), part.shadows.clear();
    std::array<std::uint32_t, std::tuple_size_v<decltype(parts)> + 1> bounds;
    // Splits the rings into 16 nearly equal groups, some empty when there are few: three rings
    // give the bounds 0 six times, 1 and 2 five times each, and then 3.
    for (std::size_t i = 0; i < bounds.size(); ++i)
        bounds[i] = std::uint32_t(rings.size() * i / parts.size());
    pool.parallelChunks(bounds, pool.threads(), [&](std::size_t first, std::size_t end) {
        // Groups that hold rings all start at different ones, so looking up the start gives each
        // its own Part and no two threads write to the same one.
        Part& part = parts[std::size_t(std::ranges::find(bounds, first) - bounds.begin())];
        for (std::size_t i = first; i < end; ++i) layOut(m, rings[i], part);
    });
    // All shadows go first, so that none darkens the line of another ring.
    for (const Part& part : parts) drawTriangles(gpu, part.shadows);
    for (const Part& part : parts) drawTriangles(gpu, part.lines);
}

void RangeRings::addRanges(const Moment& m, WorldPoint centre, const RangeRingStats& stats) {
    ranges.clear();
    appendRangeRings(ranges, stats);
    for (const RangeRing& range : ranges)
        add(m, {centre, float(range.radius), ringColour(range), range.kind == RangeRing::Kind::Coverage});
}

void RangeRings::addUnit(const Moment& m, const UnitR& unit) {
    const DrawnPose pose = interpPose(m, visuals, unit);
    // A unit that cannot be switched off counts as active once it is built.
    const bool active = !unit.underConstruction && (unit.active || !unit.type->onOffable);
    addRanges(m, {pose.x, pose.z}, rangeRingStats(m.facts, *unit.type, unit.fixY >> 16, active));
    if (unit.owner == hudPlayer(control, m.frame, m.viewer) && !onlyCarriesOrClears(unit))
        addWarnings(m, unit, {pose.x, pose.z});
}

// How near an enemy may come before the unit is uncloaked, or blows itself up.
void RangeRings::addWarnings(const Moment& m, const UnitR& unit, WorldPoint centre) {
    const sim::UnitType& type = *unit.type;
    const auto warn = [&](int radius, SDL_Color colour) {
        // The lift keeps the ring at the unit's height where the ground falls away below it.
        add(m, {centre, float(radius), colour, false, uLiftY(m, visuals, unit) + altLift(m, visuals, unit)});
    };
    if (unit.cloaked) warn(std::uint16_t(type.minCloakDistance), pureWhite);
    if (!type.kamikaze || !type.deathWeapon || type.deathWeapon->defaultDamage <= 0) return;
    constexpr SDL_Color red{255, 0, 0, 255};
    warn(blastRadius(*type.deathWeapon, m.frame.tick), red);
    // A unit that can move uses its kamikaze distance, one that cannot its sight distance.
    warn(type.maxVelocity > sim::Fixed() ? type.kamikazeDistance : std::int16_t(type.sightDistance), red);
}

// False for a ring that lies beside the view, or all round it.
bool RangeRings::mayShow(const Moment& m, const Ring& ring) {
    // Compares the radius with the nearest and the farthest point of the view, with slack because
    // terrain shifts the line. In a view of 1000 by 600 with the centre in the middle, the
    // farthest corner is 583 pixels away; at zoom 1 a circle of 800 is dropped, as 800 - 134 is
    // more.
    const ViewPoint centre = m.camera.project(ring.centre, std::max(0.0F, ring.lift.value_or(0)));
    const float halfWidth = float(m.layout.view.w) / 2, halfHeight = float(m.layout.view.h) / 2;
    const float offX = std::abs(centre.x - halfWidth), offY = std::abs(centre.y - halfHeight);
    const auto distance = [&](float x, float y) { return ring.square ? std::max(x, y) : std::hypot(x, y); };
    const float radius = ring.radius * m.camera.zoom, mostLift = 130 * m.camera.zoom + 4;
    return distance(std::max(0.0F, offX - halfWidth), std::max(0.0F, offY - halfHeight)) <=
               radius + mostLift &&
           distance(offX + halfWidth, offY + halfHeight) >= radius - mostLift;
}

void RangeRings::add(const Moment& m, Ring ring) {
    if (ring.radius <= 0 || !mayShow(m, ring)) return;
    const float length = ring.radius * float(ring.square ? 8 : turn);
    // A ring with a lift gets one piece per 8 world units at any zoom; the others follow their
    // size on screen. A circle of radius 200 at zoom 1 is 1257 long and gets 209 pieces, or 157
    // with a lift.
    ring.pieces = int(
        ring.lift ? length / 8
                  : std::clamp(length * m.camera.zoom / segmentPixels, fewestSegments, mostSegmentsOfARing));
    if (ring.square) ring.pieces = (ring.pieces + 7) / 8 * 8;  // so that its corners are vertices
    // A ring over the budget is skipped whole, but a smaller one after it may still fit. Lifted
    // rings too small for a single piece end here as well.
    if (ring.pieces <= 0 || budgeted + ring.pieces > mostSegments) return;
    budgeted += ring.pieces + 1;
    rings.push_back(ring);
}

// Hills ask for short pieces. Elsewhere most of them go on straight, and are drawn as one.
void RangeRings::layOut(const Moment& m, const Ring& ring, Part& part) {
    // Each corner is the last one turned by a fixed step, which needs no sine or cosine per
    // corner; doubles keep the error small over many steps.
    const std::complex<double> step = std::polar(1.0, turn / ring.pieces);
    std::complex<double> direction = 1;
    part.corners.clear();
    for (int i = 0; i <= ring.pieces; ++i, direction *= step) {
        const WorldPoint unit = ring.square ? onSquare(float(i % ring.pieces * 8) / float(ring.pieces))
                                            : WorldPoint{float(direction.imag()), float(direction.real())};
        const WorldPoint point{ring.centre.x + unit.x * ring.radius, ring.centre.z + unit.z * ring.radius};
        part.corners.push_back(
            m.camera.project(point, std::max(m.ground.terrainLift(point), ring.lift.value_or(0))));
    }

    const Rect view = viewRect(m).inset(-8);
    const float width = std::clamp(m.camera.zoom, 1.0F, 2.0F);
    const SDL_Color shadow{0, 0, 0, Uint8(ring.colour.a / 3)};
    const std::span<const ViewPoint> corners = part.corners;
    const auto isSeen = [&](std::size_t i) { return view.holds(corners[i]) || view.holds(corners[i + 1]); };
    // Each run starts at the corner where the previous one ended, so the line has no gaps. It
    // grows while the next piece is seen and the corners between stay straight.
    for (std::size_t first = 0, last = 1; last < corners.size(); first = last++) {
        if (!isSeen(first)) continue;
        while (last + 1 < corners.size() && last - first < mostJoined && isSeen(last) &&
               isStraight(corners.subspan(first, last + 2 - first)))
            ++last;
        const ViewPoint from = corners[first], to = corners[last];
        pushSeg(part.shadows, from.x, from.y + 1, to.x, to.y + 1, width + 1.5F, shadow);
        pushSeg(part.lines, from.x, from.y, to.x, to.y, width, ring.colour);
    }
}

}  // namespace vh::client
