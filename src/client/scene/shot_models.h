#pragma once

#include "client/art/mesh.h"
#include "ui/gfx/points.h"

#include <map>
#include <optional>

namespace vh::client {

class GameArt;
struct Moment;
struct SortedModel;

enum class ShotPart : std::uint8_t {
    Whole,
    Body,     // the root piece alone
    Exhaust,  // its first child alone, moved to the origin
};

struct ShotPose {
    ViewPoint at;
    float heading = 0;  // radians, as units count it
    std::uint16_t pitch = 0, roll = 0;
};

// Builds the models of missiles, shells and bombs.
class ShotModels {
  public:
    explicit ShotModels(GameArt& source) : art(source) {}

    // Valid until the next call. A model that is missing or broken is empty.
    const SortedModel& build(const Moment& m, const std::string& model, ShotPart part, int owner,
                             const ShotPose& pose);

  private:
    struct Pieces {
        Mesh body;
        std::optional<Mesh> exhaust;
    };
    const Mesh* meshOf(const Visual& visual, ShotPart part);

    GameArt& art;
    std::map<const Visual*, Pieces> split;
};

}  // namespace vh::client
