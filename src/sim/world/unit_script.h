#pragma once

#include "data/scripts/script_state.h"

#include <cstdint>

namespace vh::sim {

// The running script of one unit, and what it tells the World about itself. One cache line: a tick looks at
// every one of them, and most only wait.
struct alignas(64) UnitScript {
    cob::RetailScriptState machine;
    const cob::File* file = nullptr;  // null: the unit has no script, or its death script has ended

    bool activated = false;  // The script sets this and the next five.
    bool inBuildStance = false;
    bool busy = false;
    bool yardOpen = false;
    bool buggerOff = false;  // asks others to leave its yard
    bool armored = false;
    std::uint8_t moveRate = 0;  // last told to the script: 0 stands, 1 to 3
    std::uint8_t sfxOccupy = 0;
    std::int8_t turnSign = 0;
    bool turnedInPlace = false;
    bool dead = false;             // the death script runs
    bool activatePending = false;  // until "Create" lets go

    explicit operator bool() const { return file != nullptr; }
};

}  // namespace vh::sim
