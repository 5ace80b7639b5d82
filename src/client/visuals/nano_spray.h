#pragma once

#include "client/visuals/effect_records.h"
#include "client/visuals/fx_random.h"

#include <deque>
#include <span>
#include <unordered_map>
#include <vector>

// The streams of dots between builders and what they build, repair, capture or reclaim.
namespace vh::client::nano {

struct Box {
    std::array<float, 3> min{}, max{};  // x, height, z in map units
};

// Makes the dots. A spray is two bursts of five, one when it is called and one at the next tick that is
// shown.
class Sprayer {
  public:
    static constexpr std::size_t mostSprays = 400;

    // Gives the sprays of the last step their second burst, and drops what has arrived.
    void beginStep(std::uint32_t tick, std::vector<NanoDot>& dots);
    // From the middle of one box to the middle of the other. With too many sprays the oldest gives way.
    void call(const Box& from, const Box& to, std::vector<NanoDot>& dots);
    // Drops the dots of the sprays that gave way.
    void endStep(std::vector<NanoDot>& dots) const;

  private:
    struct Spray {
        std::uint32_t id = 0;
        std::uint32_t doneTick = 0;  // When its last dot arrives.
        bool spent = false;          // It has had both bursts.
        Box from, to;
    };

    void burst(Spray& spray, std::vector<NanoDot>& dots);

    std::deque<Spray> sprays;  // The oldest first.
    std::uint32_t now = 0, lastId = 0, lastDropped = 0;
    FxRandom nanoRand;
};

}  // namespace vh::client::nano

namespace vh::client {

struct Anim;
class Features;
struct Moment;
struct UnitR;

// Finds out from the frames who works on what, and sprays for them.
class NanoSpray {
  public:
    // `anims` are all shown units by ascending id. It asks their scripts for the piece that sprays.
    void nanoStep(const Moment& m, const Features& features, std::span<Anim* const> anims,
                  std::vector<NanoDot>& dots);

  private:
    struct Job {
        std::optional<nano::Box> target;
        std::uint32_t sprays = 0;
        bool inwards = false;  // The work takes: the dots fly to the builder.
    };

    static Job jobOf(const Moment& m, const Features& features, const UnitR& unit, Anim& anim,
                     std::uint32_t ticks);
    bool isBeingMended(const UnitR& unit);
    void spray(const UnitR& unit, Anim& anim, const Job& job, std::vector<NanoDot>& dots);

    nano::Sprayer sprayer;
    std::uint32_t lastNanoTick = 0;
    std::unordered_map<std::int32_t, float> carriedHealth;  // As last seen of the units on a pad, by id.
};

}  // namespace vh::client
