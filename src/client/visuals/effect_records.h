#pragma once

#include "client/art/mesh.h"
#include "data/scripts/vm.h"
#include "sim/world/tick_output.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The things that fly, glow and drift over a battle. The cosmetic step makes and ages them; the scene only
// reads them. Floats are map units and seconds of game time; a sim::Point3 is x, height and z.
namespace vh::client {

struct EffectAnim;

using Rgb = std::array<std::uint8_t, 3>;

// A shot that arrives at once and is shown on its way for a moment afterwards.
struct BeamFx {
    float startX = 0, startZ = 0, endX = 0, endZ = 0;
    float startLift = 0, endLift = 0;  // on the screen, above the lift of the terrain
    std::optional<sim::Point3> startPos, endPos;
    std::string model, effect;  // what travels along it; with neither it is a line
    std::int32_t owner = 0;
    Rgb coreColor{}, midColor{}, outerColor{};
    bool jagged = false;
    float life = 0, age = 0;
};

// One playing of an effect animation.
struct EffectRun {
    const EffectAnim* anim = nullptr;
    float x = 0, z = 0;
    float lift = 0;
    std::optional<sim::Point3> point;  // when set, it places the run instead of x, z and lift
    // A run follows either the ticks since `startTick`, with the durations of its frames, or its `age`.
    bool byTicks = false;
    std::uint32_t startTick = 0;
    float age = 0, delay = 0;
    float duration = 0;  // of one pass; 0 means 20 frames a second
    std::int32_t repeats = 1;

    float passSeconds() const;
};

enum class FlashSize : std::uint8_t { Small, Medium, Large };

// The white glow of an explosion, which shrinks until its ticks are over.
struct LightFlash {
    sim::Point3 point{};
    std::uint32_t startTick = 0;
    FlashSize size = FlashSize::Small;

    std::uint32_t lifeTicks() const { return size == FlashSize::Small ? 15 : 22; }
};

// A circle of sprites that widens to `radius` in `duration` seconds, beginning at the age `start`.
struct RingFx {
    const EffectAnim* anim = nullptr;
    float x = 0, z = 0;
    float age = 0, start = 0, duration = 0;
    float radius = 0;
    std::int32_t count = 0;
};

// A piece that was blown off a unit, or one face of a shattered piece. It moves in whole ticks and integers,
// so its flight does not depend on the frame rate.
struct DetachedPiece {
    static constexpr std::int32_t longestLife = 900;

    Mesh mesh;
    std::vector<std::string> pieceNames;  // with `pose`: the posture in which the pieces below it fly along
    std::vector<cob::PieceState> pose;
    sim::Point3 pos{}, vel{};
    std::array<sim::Bam, 3> angles{};    // about x, the vertical and z
    std::array<std::int16_t, 3> spin{};  // a tick
    std::int32_t ticksLeft = longestLife;
    std::uint32_t lastTick = 0;  // up to which it has been moved
    std::int32_t owner = 0;
    bool fragment = false;
    bool falls = false;   // fragments always do
    bool bursts = false;  // when it comes to rest or reaches the sea
};

// A puff of smoke or steam that rises and drifts with the wind.
struct SmokeSprite {
    const EffectAnim* anim = nullptr;
    sim::Point3 pos{};
    std::int32_t frame = 0;
    std::int32_t frames = 0;     // it ends before this frame
    std::int32_t countdown = 0;  // ticks until the next one
};

// A speck of foam behind a ship.
struct RetailPointParticle {
    static constexpr std::int32_t stages = 6;

    sim::Point3 pos{}, vel{};
    std::int32_t stage = 0;                  // chooses its colour
    std::int32_t period = 0, countdown = 0;  // ticks of a stage, and those left of this one
};

// One dot of a builder's spray.
struct NanoDot {
    std::array<float, 3> pos{}, vel{};  // where it starts, and its way in a tick
    std::uint32_t spawnTick = 0, sprayId = 0;
    std::int32_t life = 0;   // ticks until it arrives
    std::uint8_t index = 0;  // its place in its burst, which shifts its colour

    // Where it is in that tick. It rests at its end once it has arrived.
    std::array<float, 3> at(std::uint32_t tick) const;
};

struct ScreenShake {
    float magnitude = 0;
    float duration = 0, timeLeft = 0;

    // Starts a shake, unless what is left of the running one is stronger.
    void trigger(float newMagnitude, float seconds);
    // Lets wall-clock time pass.
    void fade(float seconds) { timeLeft = timeLeft > seconds ? timeLeft - seconds : 0; }
    // How far the view may be thrown at this moment, in map units.
    float amplitude() const { return timeLeft > 0 ? 3 * magnitude * timeLeft / duration : 0; }
};

}  // namespace vh::client
