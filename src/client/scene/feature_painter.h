#pragma once

#include <cstdint>

namespace vh {
class Gpu;
}

namespace vh::client {

struct Effects;
struct FeatureInst;
class GameArt;
struct Moment;

// Draws one feature with its shadow, its flames and its smoke. `alpha` fades the feature alone, so that a
// unit behind it can be seen.
void paintFeature(Gpu& gpu, GameArt& art, const Effects& effects, const Moment& m, const FeatureInst& feature,
                  std::uint8_t alpha);

}  // namespace vh::client
