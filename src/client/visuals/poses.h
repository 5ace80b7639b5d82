#pragma once

#include "sim/core/fixed.h"
#include "ui/gfx/points.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace vh::cob {
struct PieceState;
}

// Where and how a unit is drawn between two ticks. All of these only read, so workers may call them.
namespace vh::client {

struct Moment;
struct UnitR;
class UnitVisuals;

struct DrawnPose {
    float x = 0, z = 0;
    float heading = 0;  // radians
};
// The place and heading at the moment's fraction of the tick. A unit on a carrier's piece turns with it.
DrawnPose interpPose(const Moment& m, const UnitVisuals& visuals, const UnitR& unit);

struct PadPose {
    const UnitR* carrier = nullptr;          // null unless the unit rides on a piece of one
    const cob::PieceState* piece = nullptr;  // null also when the carrier's script lacks that piece
};
PadPose padPiecePose(const Moment& m, const UnitVisuals& visuals, const UnitR& unit);

struct Attitude {
    sim::Bam pitch = 0, roll = 0;
};
// The tilt of the body: its own, or that of the piece on which it rides.
Attitude bodyAttitude(const Moment& m, const UnitVisuals& visuals, const UnitR& unit);

// How far up the screen the ground, the water, a transport's arm or the ground line that a flyer follows
// moves the unit, in map units. Height never moves anything sideways.
float uLiftY(const Moment& m, const UnitVisuals& visuals, const UnitR& unit);
// How much higher than that a flyer, or what hangs on it, is drawn. It is 0 for all other units.
float altLift(const Moment& m, const UnitVisuals& visuals, const UnitR& unit);

// The middle of the unit's body in the view.
ViewPoint unitScreen(const Moment& m, const UnitVisuals& visuals, const UnitR& unit);

// An effect on a piece is drawn at the map point (x, z), raised on the screen by `lift`.
struct PiecePlace {
    float x = 0, z = 0, lift = 0;
};
// Empty when the unit's model has no piece of that lower-case name.
std::optional<PiecePlace> pieceWorldFx(const Moment& m, const UnitVisuals& visuals, const UnitR& unit,
                                       std::string_view pieceName);

// Whether the unit takes part in its owner's emote of that kind.
bool dancing(const Moment& m, const UnitR& unit);
bool headbanging(const Moment& m, const UnitR& unit);

}  // namespace vh::client
