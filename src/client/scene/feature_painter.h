#pragma once

#include <cstdint>

namespace vh::client {

class DrawList;
struct Effects;
struct FeatureInst;
class GameArt;
struct Moment;

// Adds one feature with its shadow, its flames and its smoke to the list. `alpha` fades the feature alone, so
// that a unit behind it can be seen.
void addFeature(DrawList& list, GameArt& art, const Effects& effects, const Moment& m,
                const FeatureInst& feature, std::uint8_t alpha);

}  // namespace vh::client
