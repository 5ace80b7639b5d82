#include "client/overlays/range_rings.h"

#include "client/scene/unit_place.h"

#include <algorithm>
#include <complex>
#include <numbers>

namespace vh::client {
namespace {

constexpr double turn = 2 * std::numbers::pi;
constexpr float segmentPixels = 6;
constexpr float fewestSegments = 16, mostSegmentsOfARing = 720;

int altitudeOfGhost(const Ground& ground, const sim::UnitType& type, WorldPoint at) {
    const int afloat = ground.seaLevel() - std::uint8_t(type.waterline), land = int(ground.heightAbove(at));
    return type.floater ? afloat : type.canHover ? std::max(afloat, land) : land;
}

// Carrying and clearing keep a unit from going off or being found out, so there is nothing to warn of.
bool onlyCarriesOrClears(const UnitR& unit) {
    return !unit.orders.empty() && std::ranges::all_of(unit.orders, [](const RenderOrder& order) {
        return order.load || order.unload || order.hasSpot;
    });
}

// The ring grows for a second and then rests for one.
int blastRadius(const sim::Weapon& blast, std::uint32_t tick) {
    const int full = blast.areaOfEffect / 2, phase = int(tick % (2 * ticksPerSecond));
    return std::min(full, std::max(8, phase * full / ticksPerSecond));
}

// Goes once round the square from -1 to 1 while `eighths` goes from 0 to 8.
WorldPoint onSquare(float eighths) {
    if (eighths < 1) return {eighths, 1};
    if (eighths < 3) return {1, 2 - eighths};
    if (eighths < 5) return {4 - eighths, -1};
    if (eighths < 7) return {-1, eighths - 6};
    return {eighths - 8, 1};
}

}  // namespace

void RangeRings::draw(const Moment& m, std::span<const Ghost> ghosts, std::span<const std::int32_t> unitIds) {
    lines.clear();
    shadows.clear();
    budgeted = 0;
    for (const Ghost& ghost : ghosts) {
        const sim::UnitType& type = *control.armedBuild;
        addRanges(m, ghost.at,
                  rangeRingStats(m.facts, type, altitudeOfGhost(m.ground, type, ghost.at), true));
    }
    for (const std::int32_t id : unitIds)
        if (const UnitR* unit = m.frame.unit(id); unit && unit->present() && budgeted < mostSegments)
            addUnit(m, *unit);
    drawTriangles(gpu, shadows);
    drawTriangles(gpu, lines);
}

void RangeRings::addRanges(const Moment& m, WorldPoint centre, const RangeRingStats& stats) {
    ranges.clear();
    appendRangeRings(ranges, stats);
    for (const RangeRing& range : ranges)
        add(m, {centre, float(range.radius), ringColour(range), range.kind == RangeRing::Kind::Coverage});
}

void RangeRings::addUnit(const Moment& m, const UnitR& unit) {
    const DrawnPose pose = interpPose(m, visuals, unit);
    const bool active = !unit.underConstruction && (unit.active || !unit.type->onOffable);
    addRanges(m, {pose.x, pose.z}, rangeRingStats(m.facts, *unit.type, unit.fixY >> 16, active));
    if (unit.owner == hudPlayer(control, m.frame, m.viewer) && !onlyCarriesOrClears(unit))
        addWarnings(m, unit, {pose.x, pose.z});
}

// How near an enemy may come before the unit is uncloaked, or blows itself up.
void RangeRings::addWarnings(const Moment& m, const UnitR& unit, WorldPoint centre) {
    const sim::UnitType& type = *unit.type;
    const auto warn = [&](int radius, SDL_Color colour) {
        add(m, {centre, float(radius), colour, false, uLiftY(m, visuals, unit) + altLift(m, visuals, unit)});
    };
    if (unit.cloaked) warn(std::uint16_t(type.minCloakDistance), pureWhite);
    if (!type.kamikaze || !type.deathWeapon || type.deathWeapon->defaultDamage <= 0) return;
    constexpr SDL_Color red{255, 0, 0, 255};
    warn(blastRadius(*type.deathWeapon, m.frame.tick), red);
    warn(type.maxVelocity > sim::Fixed() ? type.kamikazeDistance : std::int16_t(type.sightDistance), red);
}

// False for a ring that lies beside the view, or all round it.
bool RangeRings::mayShow(const Moment& m, const Ring& ring) {
    const ViewPoint centre = m.camera.project(ring.centre, std::max(0.0F, ring.lift.value_or(0)));
    const float halfWidth = float(m.layout.view.w) / 2, halfHeight = float(m.layout.view.h) / 2;
    const float offX = std::abs(centre.x - halfWidth), offY = std::abs(centre.y - halfHeight);
    const auto distance = [&](float x, float y) { return ring.square ? std::max(x, y) : std::hypot(x, y); };
    const float radius = ring.radius * m.camera.zoom, mostLift = 130 * m.camera.zoom + 4;
    return distance(std::max(0.0F, offX - halfWidth), std::max(0.0F, offY - halfHeight)) <=
               radius + mostLift &&
           distance(offX + halfWidth, offY + halfHeight) >= radius - mostLift;
}

void RangeRings::add(const Moment& m, const Ring& ring) {
    if (ring.radius <= 0 || !mayShow(m, ring)) return;
    const float length = ring.radius * float(ring.square ? 8 : turn);
    int count = int(
        ring.lift ? length / 8
                  : std::clamp(length * m.camera.zoom / segmentPixels, fewestSegments, mostSegmentsOfARing));
    if (ring.square) count = (count + 7) / 8 * 8;  // so that its corners are vertices
    if (count <= 0 || budgeted + count > mostSegments) return;
    budgeted += count + 1;

    const Rect view = viewRect(m).inset(-8);
    const float width = std::clamp(m.camera.zoom, 1.0F, 2.0F);
    const std::complex<double> step = std::polar(1.0, turn / count);
    std::complex<double> direction = 1;
    ViewPoint last;
    for (int i = 0; i <= count; ++i, direction *= step) {
        const WorldPoint unit = ring.square ? onSquare(float(i % count * 8) / float(count))
                                            : WorldPoint{float(direction.imag()), float(direction.real())};
        const WorldPoint point{ring.centre.x + unit.x * ring.radius, ring.centre.z + unit.z * ring.radius};
        const ViewPoint next =
            m.camera.project(point, std::max(m.ground.terrainLift(point), ring.lift.value_or(0)));
        if (i > 0 && (view.holds(last) || view.holds(next))) {
            pushSeg(shadows, last.x, last.y + 1, next.x, next.y + 1, width + 1.5F,
                    {0, 0, 0, Uint8(ring.colour.a / 3)});
            pushSeg(lines, last.x, last.y, next.x, next.y, width, ring.colour);
        }
        last = next;
    }
}

}  // namespace vh::client
