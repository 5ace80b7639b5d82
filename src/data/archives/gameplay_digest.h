#pragma once

#include "data/archives/fnv.h"
#include "data/archives/vfs.h"

#include <cstdint>
#include <string_view>

namespace vh::hpi {

// One number for everything that the simulation reads from a data set, maps aside, and for all that random
// maps are made from: players with equal numbers see the same match. Spelling, order and packing of the files
// do not count.
std::uint64_t gameplayHash(const Vfs& data);

// These are the two steps of gameplayHash. A caller that tries one pack of art after another can keep the
// result of the first step, because most art can change only the second.
Fnv digestFiles(const Vfs& data);
std::uint64_t digestFeatures(const Vfs& data, Fnv files);

// Names the first step of the gameplay digest that an art file can change.
enum class DigestStep : std::uint8_t { None, Features, Files };
DigestStep digestStepOf(std::string_view artKey);

}  // namespace vh::hpi
