#pragma once

#include "client/art/pose.h"
#include "data/scripts/vm.h"
#include "sim/world/tick_output.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::client {

struct CobCache;
struct EffectAnim;

// A flame or a plume of smoke that a script has set on one of its pieces.
struct PieceEffect {
    static constexpr float seconds = 0.8F;

    const EffectAnim* anim = nullptr;
    float age = 0;
    std::int32_t piece = -1;  // of the script

    bool shows() const { return anim && age < seconds; }
};

// Which take-offs and landings a flyer's script has heard of.
struct RetailFlightAnimationState {
    std::uint32_t takeoffSeq = 0, landingSeq = 0;
    bool airborne = false;
    bool takeoffPlayed = false;  // ahead of leaving the ground
    bool landingPlayed = false;  // ahead of touching it
};

// What a script was last told about its unit. It hears of each change once.
struct ToldState {
    std::int32_t moveState = 0, turnSign = 0, sfxOccupy = 0;
    std::int32_t windSerial = 0, windChangeSerial = 0;
    std::int32_t buildTarget = 0;  // At which it was told to start building; 0 once it was told to stop.
    bool nanoActivated = false, activated = false, cloaked = false;
    RetailFlightAnimationState flight;
};

// What the spray last saw of a builder's work. It shows only while these move.
struct NanoWatch {
    std::int32_t target = 0;
    float targetMark = -1;
    std::uint32_t emissions = 0;
    bool emissionsKnown = false;
};

// What a script has asked for while it ran, perhaps on a worker. The main thread delivers it.
struct ScriptOutput {
    struct Sfx {
        std::int32_t piece = 0, type = 0;
    };
    struct Sound {
        std::int32_t index = 0, flags = 0;
    };
    std::vector<Sfx> sfx;
    std::vector<sim::ScriptEmission> wakes;
    std::vector<Sound> sounds;

    bool empty() const { return sfx.empty() && wakes.empty() && sounds.empty(); }
};

// The moving parts of one shown unit: a second run of its script, for the eye only. It never moves in memory,
// because the hooks of its machine point to it.
struct Anim {
    Anim(std::int32_t unitId, const CobCache& cache);
    Anim(const Anim&) = delete;
    Anim& operator=(const Anim&) = delete;

    Pose pose() const { return {*pieceNames, vm.pieces()}; }

    std::int32_t id;
    bool dead = false;    // the script has been told of the death
    bool halted = false;  // the machine runs no more
    bool canFly = false;
    // A flyer's height in two parts: that of the ground it follows, and the rest above it.
    bool liftValid = false;
    float liftGround = 0, liftHeight = 0;
    float climb = 0;  // By this much the sum of both has grown since the frame before.
    const CobCache* script;
    const std::vector<std::string>* pieceNames;  // lower case, in the order of vm.pieces()
    ToldState told;
    NanoWatch nano;
    cob::Vm vm;
    PieceEffect flame, smoke;
    ScriptOutput output;
};

}  // namespace vh::client
