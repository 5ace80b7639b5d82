#pragma once

#include "sim/ground/steering.h"
#include "sim/navigator/steering/mover.h"

// Turns the point at which a member aims into the motion of one tick. The body goes straight at that point,
// and slows down while it faces elsewhere.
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

// Afterwards the unit has moved, or it is held, or it has arrived.
void drive(Mover& mover, const Aim& aim);

enum class Course : std::uint8_t { Follows, Stays };
// Makes a stride that is known to be free. Course and body stay as they are on one that leads away from the
// aim.
void commit(const Drive& drive, Vec stride, Course course);
// Brings course, heading and state up to date after the unit has moved.
void noteMove(const Drive& drive, Course course);

// Ends the member's hold, if any.
void setMoving(Navigator& nav, Member& member);

// Returns what road, water and slope make of a speed where the unit stands.
std::int64_t speedHere(const Unit& unit, Fixed speed);
constexpr GroundStep groundStepOf(Vec stride) {
    return {Fixed::fromRaw(saturate32(stride.x)), Fixed::fromRaw(saturate32(stride.z))};
}
// Has the World make the stride. Returns false when the unit has not moved at all.
bool moveBody(World& world, Unit& unit, Vec stride);

}  // namespace vh::sim::nav
