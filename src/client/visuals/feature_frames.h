#pragma once

#include "client/art/feature_art.h"

#include <string_view>

namespace vh::client {

class GameArt;

// Null when the data set has no definition of that lower-case name.
const tdf::Node* featureNamed(GameArt& art, std::string_view name);
// Null also when the definition has no pictures for that look.
const FeatArt* featureArtNamed(GameArt& art, std::string_view name, FeatureLook look);

// The frame that shows that many ticks after the start; the last one once the sequence is over.
std::size_t frameAt(const FeatArt& art, std::int32_t ticks);

}  // namespace vh::client
