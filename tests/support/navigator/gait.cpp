/*
 * Compares each unit with what it did a tick before and sums up slides, jerks, twitches and
 * circling. record books each event under the member's current reason and adds to the way driven
 * by all units together, by which the getters divide. The world must have a navigator, and a
 * skipped tick would make two strides look like one.
 */
#include "tests/support/navigator/gait.h"

#include "sim/navigator/navigator.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/step.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <numeric>

namespace vh::test {

using namespace sim;

namespace {

constexpr double crawl = 0.3;  // Of the unit's top speed.
constexpr double cell = 16;
constexpr std::uint32_t flicker = 4;  // Ticks.
constexpr std::int32_t wholeTurn = 65536;

// Takes the counts by value because it zeroes each one it has named. Counts of 60, 30, 6 and 4
// name the first two, as the rest are not above a tenth. A sum of zero ends the loop before
// anything is divided.
std::string figure(const char* name, double value, std::array<double, nav::whyCount> counts) {
    char text[64];
    std::snprintf(text, sizeof text, "%s %.1f", name, value);
    std::string line = text;
    const double sum = std::accumulate(counts.begin(), counts.end(), 0.0);
    for (auto most = std::ranges::max_element(counts); *most > sum / 10;
         most = std::ranges::max_element(counts)) {
        line += std::string(" ") + nav::whyName(static_cast<nav::Why>(most - counts.begin())) + ':' +
                std::to_string(std::lround(100 * *most / sum)) + '%';
        *most = 0;
    }
    return line;
}

}  // namespace

void Gait::record(const World& world) {
    bodies.resize(nav::at(world.roster.nextUnitId));
    const std::uint32_t now = world.clock.tick;
    for (const Unit& unit : world.roster.units) {
        Body& body = bodies[nav::at(unit.id)];
        const double x = unit.x.toDouble(), z = unit.z.toDouble();
        // A new unit or one swapped in this tick did not drive there, so its stride and turn count
        // as zero.
        const bool jumped = !body.seen || nav::swapTick(world, unit.id) == now;
        const double dx = jumped ? 0 : x - body.x, dz = jumped ? 0 : z - body.z, length = std::hypot(dx, dz);
        const std::int32_t turn = jumped ? 0 : nav::turnBetween(body.heading, unit.heading);
        const nav::Member* const member = world.navigator->core.members.find(unit.id);
        const auto why = static_cast<std::size_t>(member ? member->why : nav::Why::None);

        way += length;
        const double facing = unit.heading * 2 * std::numbers::pi / wholeTurn,
                     slow = crawl * unit.maxSpeed.toDouble();
        // The dot product is the length times the cosine of the angle, and below half the length
        // the angle exceeds 60 degrees.
        if (length > slow && dx * std::sin(facing) + dz * std::cos(facing) < length / 2)
            slidByWhy[why] += length;
        // At a top speed of 1 the limit is -0.09: strides of 0.4 forth and back give -0.16 and
        // count, while 0.2 gives -0.04 and does not.
        if (dx * body.strideX + dz * body.strideZ < -slow * slow) ++jerksByWhy[why];
        const bool reverses = turn * body.lastTurn < 0;
        if (std::abs(turn) > unit.type->turnRate || (reverses && now - body.reversalTick <= flicker))
            ++twitchesByWhy[why];
        // Must follow the test above, which needs the tick of the reversal before this one.
        if (reverses) body.reversalTick = now;
        // Straight ticks keep the last turn, so left, straight, right is still a reversal.
        if (turn != 0) body.lastTurn = turn;
        if (std::hypot(x - body.pivotX, z - body.pivotZ) > 4 * cell) {
            body.pivotX = x;
            body.pivotZ = z;
            body.turnedThere = 0;
        }
        // The sum is signed, so turns to both sides cancel out. A sum of 140,000 makes two
        // circles.
        body.turnedThere += turn;
        mostCircles = std::max(mostCircles, std::abs(body.turnedThere) / wholeTurn);

        body.seen = true;
        body.x = x;
        body.z = z;
        body.strideX = dx;
        body.strideZ = dz;
        body.heading = unit.heading;
    }
}

double Gait::total(const ByWhy& counts) { return std::accumulate(counts.begin(), counts.end(), 0.0); }
// Three events in 9600 units, which are 600 cells, give 0.5.
double Gait::perHundredCells(double count) const { return way > 0 ? count * 100 * cell / way : 0; }
double Gait::sliding() const { return way > 0 ? 100 * total(slidByWhy) / way : 0; }

std::string Gait::text() const {
    return figure("sliding", sliding(), slidByWhy) + "; " + figure("jerks", jerks(), jerksByWhy) + "; " +
           figure("twitches", twitches(), twitchesByWhy) + "; circles " + std::to_string(circles());
}

}  // namespace vh::test
