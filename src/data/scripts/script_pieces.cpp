#include "data/scripts/script_state.h"

#include <cstdlib>

namespace vh::cob {

namespace {

constexpr std::int32_t kTurn = 65536;

}  // namespace

void RetailPiece::move(std::size_t axis, std::int32_t target, std::int32_t speed) {
    moveTarget[axis] = target;
    moveSpeed[axis] = position[axis] > target ? -(speed / kTicksPerSecond) : speed / kTicksPerSecond;
    animating = 1;
}

void RetailPiece::turn(std::size_t axis, std::int32_t target, std::int32_t speed) {
    turnTarget[axis] = target & (kTurn - 1);
    spinAccel[axis] = 0;
    const std::int32_t way = turnTarget[axis] - angle[axis];
    const bool forwards = way > 0 ? way <= kTurn / 2 : way < -kTurn / 2;
    turnSpeed[axis] = way == 0 ? 0 : forwards ? speed / kTicksPerSecond : -(speed / kTicksPerSecond);
    animating = 1;
}

void RetailPiece::spin(std::size_t axis, std::int32_t speed, std::int32_t accel) {
    turnTarget[axis] = kSpinning;
    spinTarget[axis] = speed / kTicksPerSecond;
    spinAccel[axis] = accel / kTicksPerSecond;
    if (spinAccel[axis] == 0) turnSpeed[axis] = spinTarget[axis];
    animating = 1;
}

void RetailPiece::stopSpin(std::size_t axis, std::int32_t decel) {
    spinTarget[axis] = 0;
    spinAccel[axis] = -(decel / kTicksPerSecond);
    if (spinAccel[axis] == 0) turnSpeed[axis] = 0;
}

void RetailPiece::moveNow(std::size_t axis, std::int32_t target) {
    position[axis] = moveTarget[axis] = target;
    moveSpeed[axis] = 0;
}

void RetailPiece::turnNow(std::size_t axis, std::int32_t target) {
    spinAccel[axis] = 0;
    angle[axis] = turnTarget[axis] = target & (kTurn - 1);
    turnSpeed[axis] = 0;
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
            turnSpeed[axis] += accel;
            if (accel > 0 ? turnSpeed[axis] >= spinTarget[axis] : turnSpeed[axis] <= spinTarget[axis]) {
                turnSpeed[axis] = spinTarget[axis];
                spinAccel[axis] = 0;
            } else {
                animating = 1;  // also while a spin that reverses passes through standstill
            }
        }

        if (const std::int32_t speed = turnSpeed[axis]; speed != 0) {
            const std::int32_t left =
                (speed > 0 ? turnTarget[axis] - angle[axis] : angle[axis] - turnTarget[axis]) & (kTurn - 1);
            if (turnTarget[axis] == kSpinning || std::abs(speed) < left) {
                angle[axis] = (angle[axis] + speed) & (kTurn - 1);
                animating = 1;
            } else {
                angle[axis] = turnTarget[axis];
                turnSpeed[axis] = 0;
            }
        }
    }
}

}  // namespace vh::cob
