#pragma once

#include "demo/writers/gaf.h"

#include <string>
#include <vector>

namespace vh::demo {

struct EffectFile {
    std::string path;
    std::vector<GafSequence> sequences;
};

// What flies, bursts, burns and smokes.
const std::vector<EffectFile>& effectFiles();

}  // namespace vh::demo
