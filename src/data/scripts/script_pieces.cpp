/*
 * Turns a script's motion commands into targets and speeds per tick, and carries them out tick by
 * tick. A command sets up one axis, or places it at once for the two Now forms; step then advances
 * the axes that have a speed and sets that speed to 0 on arrival. A thread that waits for a turn
 * or a move looks for this 0, and the interpreter goes on stepping a piece while `animating` is
 * set.
 */
#include "data/scripts/script_state.h"

#include <cstdlib>

namespace vh::cob {

namespace {

constexpr std::int32_t turn = 65536;

}  // namespace

void RetailPiece::command(Opcode opcode, std::size_t axis, const std::int32_t* values) {
    // The stack has the value that the script names last on top, and that is the target or the spin's speed.
    switch (opcode) {
        case Opcode::Move: {
            // The division truncates: 65536 per second gives 2184 per tick, and less than 30 gives
            // 0, so nothing moves and a wait ends at once.
            const std::int32_t speed = values[0] / scriptTicksPerSecond;
            moveTarget[axis] = values[1];
            moveSpeed[axis] = position[axis] > moveTarget[axis] ? -speed : speed;
            animating = 1;
            break;
        }
        case Opcode::Turn: {
            const std::int32_t speed = values[0] / scriptTicksPerSecond;
            turnTarget[axis] = values[1] & (turn - 1);
            spinAccel[axis] = 0;
            const std::int32_t way = turnTarget[axis] - angle[axis];
            // Picks the shorter way round. From 60000 to 1000, `way` is -59000, less than -32768,
            // so the piece turns forwards through 0. At exactly half a turn the sign of `way`
            // decides.
            const bool shorterForwards = way > 0 ? way <= turn / 2 : way < -turn / 2;
            turnSpeed[axis] = way == 0 ? 0 : shorterForwards ? speed : -speed;
            animating = 1;
            break;
        }
        case Opcode::Spin:
            turnTarget[axis] = spinning;
            spinTarget[axis] = values[1] / scriptTicksPerSecond;
            spinAccel[axis] = values[0] / scriptTicksPerSecond;
            if (spinAccel[axis] == 0) turnSpeed[axis] = spinTarget[axis];
            animating = 1;
            break;
        case Opcode::StopSpin:
            spinTarget[axis] = 0;
            spinAccel[axis] = -(values[0] / scriptTicksPerSecond);
            if (spinAccel[axis] == 0) turnSpeed[axis] = 0;
            break;
        case Opcode::MoveNow:
            position[axis] = moveTarget[axis] = values[0];
            moveSpeed[axis] = 0;
            break;
        case Opcode::TurnNow:
            spinAccel[axis] = 0;
            angle[axis] = turnTarget[axis] = values[0] & (turn - 1);
            turnSpeed[axis] = 0;
            break;
        default:
            break;
    }
}

void RetailPiece::step() {
    animating = 0;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        if (const std::int32_t speed = moveSpeed[axis]; speed != 0) {
            const std::int64_t next = std::int64_t{position[axis]} + speed;
            if (speed > 0 ? next < moveTarget[axis] : next > moveTarget[axis]) {
                position[axis] = static_cast<std::int32_t>(next);
                animating = 1;
            } else {
                position[axis] = moveTarget[axis];
                moveSpeed[axis] = 0;
            }
        }

        if (const std::int32_t accel = spinAccel[axis]; accel != 0) {
            // Comes before the turning below, so the new speed counts in this tick: from 0 by 10
            // towards 25 it runs 10, 20, 25.
            turnSpeed[axis] += accel;
            if (accel > 0 ? turnSpeed[axis] >= spinTarget[axis] : turnSpeed[axis] <= spinTarget[axis]) {
                turnSpeed[axis] = spinTarget[axis];
                spinAccel[axis] = 0;
            } else {
                animating = 1;  // also while a spin that reverses passes through standstill
            }
        }

        if (const std::int32_t speed = turnSpeed[axis]; speed != 0) {
            // The angle still ahead in the direction of travel, 0 to 65535 even across 0: forwards
            // from 65000 to 500 it is 1036. It means nothing for an endless spin, which is
            // therefore tested first.
            const std::int32_t left =
                (speed > 0 ? turnTarget[axis] - angle[axis] : angle[axis] - turnTarget[axis]) & (turn - 1);
            if (turnTarget[axis] == spinning || std::abs(speed) < left) {
                angle[axis] = (angle[axis] + speed) & (turn - 1);
                animating = 1;
            } else {
                angle[axis] = turnTarget[axis];
                turnSpeed[axis] = 0;
            }
        }
    }
}

}  // namespace vh::cob
