#pragma once

#include "data/scripts/script_state.h"

#include <array>
#include <cstdint>

namespace vh::sim {

// Where the three pieces that were last asked for stand, seen from the unit's own position. In a fight the
// same muzzle, pivot and spot to aim at are wanted again and again, and working one out means a walk through
// memory that no cache holds. Nothing depends on what is remembered here, so it stays out of the digest.
struct PieceOffsets {
    struct Entry {
        std::array<std::int32_t, 3> offset{};
        std::uint16_t piece = 0;
        std::uint16_t chain = 0;  // The bits of the piece and of all that carry it; 0 for an empty entry.
    };
    // Pieces share 16 bits. At worst an offset is worked out once too often.
    static std::uint16_t bitOf(std::uint32_t piece) { return static_cast<std::uint16_t>(1U << piece % 16); }

    std::array<Entry, 3> entries;
    std::array<std::uint16_t, 3> attitude{};  // The heading, pitch and roll for which they hold.
    std::uint8_t oldest = 0;
};

// The running script of one unit, and what it tells the World about itself. All but the offsets lie in one
// cache line: a tick looks at every one of them, and most only wait.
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

    mutable std::uint16_t movedPieces = 0;  // Their bits, since the offsets were last looked at.
    alignas(64) mutable PieceOffsets offsets;

    explicit operator bool() const { return file != nullptr; }
    // Its pieces and variables, which a mod may have by thousands.
    std::size_t weight() const { return machine.pieces().size() + machine.statics().size(); }
};

}  // namespace vh::sim
