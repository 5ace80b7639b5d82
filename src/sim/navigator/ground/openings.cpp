#include "sim/navigator/ground/openings.h"

#include "sim/navigator/grid/sectors.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t longestOpening =
    64;  // In cells on which the footprint fits. No crowd jams a wider gap.
constexpr std::int32_t longestStrip = 192;  // In lines on either side of the opening.
constexpr std::int32_t stripSlack = 2;      // The cells by which a corridor may widen and still be one.
constexpr std::uint64_t portalWork = 2;

// Follows a portal beyond the corners of its sector, for one gap may lie on the sides of two.
std::optional<OpeningPlace> gapOf(const Plane& plane, const hier::Portal& portal, std::uint64_t& work) {
    const std::int32_t line = hier::lineOf(plane.hierarchy, portal.sectorA, portal.axis);
    std::int32_t lo = portal.start, hi = portal.start + portal.length - 1;
    const auto isShort = [&] { return hi - lo < longestOpening; };
    for (; isShort() && hier::crosses(plane, portal.axis, line, lo - 1); ++work) --lo;
    for (; isShort() && hier::crosses(plane, portal.axis, line, hi + 1); ++work) ++hi;
    work += portalWork;
    if (!isShort()) return std::nullopt;
    const std::int32_t extent = portal.axis == hier::eastSide ? plane.footprintZ : plane.footprintX;
    return OpeningPlace{line, lo, hi + extent - 1};
}

// Returns noOpening for a new one when there is no room left.
std::int32_t findOrRegister(Openings& openings, std::uint8_t axis, const OpeningPlace& place) {
    auto& known = openings.byPlace[axis];
    if (const auto found = known.find(place); found != known.end()) return found->second;
    if (openings.list.size() == maxOpenings) return noOpening;

    const auto id = static_cast<std::int32_t>(openings.list.size());
    known.emplace(place, id);
    Opening& opening = openings.list.emplace_back();
    opening.axis = axis;
    opening.line = place.line;
    opening.lo = place.lo;
    opening.hi = place.hi;
    opening.width = place.hi - place.lo + 1;
    if (opening.narrow()) ++openings.narrowOpenings;
    return id;
}

// True when the way straight on from the middle of the opening is open on this line, and not much wider.
bool staysNarrow(const Opening& opening, const Plane& plane, std::int32_t line) {
    const auto isOpen = [&](std::int32_t position) {
        const Cell cell = hier::cellOnLine(opening.axis, line, position);
        return plane.contains(cell) && plane.open[at(plane.indexOf(cell))] != 0;
    };
    std::int32_t lo = (opening.lo + opening.hi) / 2, hi = lo;
    if (!isOpen(lo)) return false;
    const auto isNarrow = [&] { return hi - lo < opening.width + stripSlack; };
    while (isNarrow() && isOpen(lo - 1)) --lo;
    while (isNarrow() && isOpen(hi + 1)) ++hi;
    return isNarrow();
}

bool stripTouches(const Opening& opening, const Opening& other) {
    return other.line >= opening.stripFirst - 1 && other.line <= opening.stripLast;
}

// Calls visit(id) for the openings on the lines near by that may be narrow and in line with this one.
template <class Visit>
void eachInLine(const Openings& openings, const Opening& from, Visit&& visit) {
    constexpr std::int32_t reach = longestStrip + 2;
    const auto& known = openings.byPlace[from.axis];
    const auto firstOn = [&](std::int32_t line) {
        return known.lower_bound({line, from.lo - narrowWidth, 0});
    };
    for (auto entry = firstOn(from.line - reach); entry != known.end();) {
        const auto& [place, id] = *entry;
        if (place.line > from.line + reach) break;
        if (place.lo <= from.hi && place.hi >= from.lo) visit(id);
        if (place.lo > from.hi) entry = firstOn(place.line + 1);
        else if (place.lo < from.lo - narrowWidth) entry = firstOn(place.line);
        else ++entry;
    }
}

// Appends the narrow openings that the strip of this one reaches, or that reach it with theirs.
void gatherCorridor(Openings& openings, const Opening& from, const Plane& plane,
                    std::vector<std::int32_t>& corridor) {
    eachInLine(openings, from, [&](std::int32_t id) {
        Opening& other = openings[id];
        if (!other.narrow() || std::ranges::find(corridor, id) != corridor.end()) return;
        ensureStrip(openings, id, plane);
        if (stripTouches(from, other) || stripTouches(other, from)) corridor.push_back(id);
    });
}

}  // namespace

std::span<const SideOpening> sideOpenings(Openings& openings, Plane& plane, std::int32_t sector,
                                          std::uint8_t axis, std::uint64_t& work) {
    const hier::Hierarchy& hierarchy = plane.hierarchy;
    const std::span<const hier::Portal> portals = hier::side(plane, sector, axis, work);
    if (portals.empty()) return {};

    plane.sideOpenings.resize(2 * hierarchy.sectors.size());
    SideOpenings& side = plane.sideOpenings[at(2 * sector + axis)];
    const std::int32_t own = hierarchy[sector].version, beyond = hierarchy[portals.front().sectorB].version;
    if (side.sectorVersion == own && side.neighbourVersion == beyond) return side.entries;

    side = {own, beyond, {}};
    for (const hier::Portal& portal : portals) {
        const std::optional<OpeningPlace> gap = gapOf(plane, portal, work);
        const std::int32_t id = gap ? findOrRegister(openings, axis, *gap) : noOpening;
        if (id != noOpening) side.entries.push_back({portal.start, portal.length, id});
    }
    return side.entries;
}

std::int32_t openingAt(Openings& openings, Plane& plane, const hier::Portal& portal, std::uint64_t& work) {
    const std::int32_t start = portal.start;  // The portal may lie in a list that is about to be made anew.
    for (const SideOpening& entry : sideOpenings(openings, plane, portal.sectorA, portal.axis, work))
        if (entry.portalStart == start) return entry.opening;
    return noOpening;
}

void markStrip(Openings& openings, std::int32_t id) {
    const Opening& opening = openings[id];
    const std::int32_t length = opening.stripLast - opening.stripFirst + 1;
    const std::int32_t lo = opening.lo - largestFootprint, width = opening.width + 2 * largestFootprint;
    openings.nearTouched.add(opening.alongZ() ? CellRect{lo, opening.stripFirst, width, length}
                                              : CellRect{opening.stripFirst, lo, length, width});
}

void ensureStrip(Openings& openings, std::int32_t id, const Plane& plane) {
    Opening& opening = openings[id];
    if (opening.stripPlane == plane.serial && opening.stripStamp == plane.builtVersion) return;
    opening.stripPlane = plane.serial;
    opening.stripStamp = plane.builtVersion;
    opening.passage = noOpening;

    std::int32_t first = opening.line, last = opening.line + 1;
    while (first > opening.line - longestStrip && staysNarrow(opening, plane, first - 1)) --first;
    while (last < opening.line + longestStrip && staysNarrow(opening, plane, last + 1)) ++last;
    const bool grows = first < opening.stripFirst || last > opening.stripLast;
    opening.stripFirst = first;
    opening.stripLast = last;
    if (grows && opening.touchTick != never) markStrip(openings, id);
}

std::int32_t passageOf(Openings& openings, std::int32_t id, const Plane& plane) {
    Opening& asked = openings[id];
    ensureStrip(openings, id, plane);
    if (asked.passage == noOpening || asked.passageNarrow != openings.narrowOpenings) {
        std::vector<std::int32_t> corridor{id};
        for (std::size_t i = 0; i < corridor.size(); ++i)
            gatherCorridor(openings, openings[corridor[i]], plane, corridor);
        const std::int32_t passage = std::ranges::min(corridor);
        for (const std::int32_t each : corridor) {
            openings[each].passage = passage;
            openings[each].passageNarrow = openings.narrowOpenings;
        }
    }
    ensureStrip(openings, asked.passage, plane);
    return asked.passage;
}

}  // namespace vh::sim::nav
