#pragma once

#include "sim/ground/steering.h"
#include "sim/navigator/steering/mover.h"

// How a body moves in one tick: what it steers by, how fast the ground lets it drive, and what of its course
// and heading follows from a move.
namespace vh::sim::nav {

struct Aim {
    Position at;
    const Field* field = nullptr;  // Without one, a member that is blocked only waits.
    CellIndex laneCell = noCell;  // Set when the point is a lane or a pivot that the member has committed to.
    bool atGoal = false;          // The member has arrived when it gets there.
    bool direct = false;          // Nothing but other units is in the way to the goal.
    bool steers = false;          // The member takes this for its course. Otherwise it only dodges.
    bool passing = false;         // It makes way for oncoming traffic.
    bool brisk = false;           // It does not slow down because the aim lies off its course.
};

// What driving has worked out for this tick. Lengths and speeds count in 1/65536 map units.
struct Drive {
    Mover& mover;
    const Aim& aim;
    Vec way;                // To the aim.
    Bam bearing = 0;        // Of the aim.
    std::int32_t turn = 0;  // From the course to that bearing.
    std::int32_t turnRate = 0;
    std::int64_t fullSpeed = 0, speed = 0;
};

// Course and body stay as they are on a stride that leads away from the aim.
enum class Course : std::uint8_t { Follows, Stays };

// Returns what road and water make of a speed, an acceleration or a turn rate where the unit stands.
std::int64_t onTerrain(const Unit& unit, std::int64_t value);
// Returns what road, water and slope make of a speed where the unit stands.
std::int64_t speedHere(const Unit& unit, Fixed speed);
// True for a unit that has a target and only dodges: it does not turn its guns away for that.
bool keepsFacing(const Drive& drive);

constexpr GroundStep groundStepOf(Vec stride) {
    return {Fixed::fromRaw(saturate32(stride.x)), Fixed::fromRaw(saturate32(stride.z))};
}
// Has the World make the stride. Returns false when the unit has not moved at all.
bool moveBody(World& world, Unit& unit, Vec stride);
void stop(Unit& unit);

// Brings course, heading and state up to date after the unit has moved.
void noteMove(const Drive& drive, Course course);
// Ends the member's hold, if any.
void setMoving(Navigator& nav, Member& member);

}  // namespace vh::sim::nav
