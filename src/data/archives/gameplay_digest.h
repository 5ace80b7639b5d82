#pragma once

#include "data/archives/fnv.h"
#include "data/archives/vfs.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {

// What generated maps are made from. Without a generator a data set has none of it.
struct GeneratorInputs {
    std::function<std::vector<std::string>(const Vfs&)> assetPaths = {};
    std::function<std::uint64_t(const Vfs&)> harvestManifest = {};  // of the maps that terrain is cut from
};

// One number for everything that the simulation reads from a data set, maps aside: players with equal numbers
// see the same match. Spelling, order and packing of the files do not count.
std::uint64_t gameplayHash(const Vfs& data, const GeneratorInputs& generator = {});

// The same in its two steps, for who tries one pack of art after another: most art can change only the
// second.
Fnv digestFiles(const Vfs& data, const GeneratorInputs& generator);
std::uint64_t digestFeatures(const Vfs& data, Fnv files);

// Which step a file of looks alone can change.
enum class DigestStep : std::uint8_t { None, Features, Files };
DigestStep digestStepOf(std::string_view artKey);

}  // namespace vh::hpi
