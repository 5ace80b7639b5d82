// Takes the record of an id. VH_TEST_INSTALLATION names the demo installation.

#include "data/generator/map_id.h"

#include "data/archives/installation.h"
#include "data/generator/generate.h"
#include "net/link/crypto.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::mapgen;
    static const vh::hpi::Vfs demo = vh::hpi::mountRetailRoot(std::getenv("VH_TEST_INSTALLATION"), {}, {});
    decodeMapId(std::string(idMark) + std::string(data, data + size));
    Params recipe = decodeMapId(std::string(idMark) + vh::crypto::toHex({data, size}));
    if (parseMapId(encodeMapId(recipe)) != recipe) std::abort();
    if (!worldAvailable(recipe.world, demo)) return 0;

    // Most random sizes come out as the largest, which takes as long as sixty small maps and reaches no more
    // code. So few maps keep their size, some get an odd one, and the rest are as small as can be.
    const int spread = recipe.seed % 8 == 0 ? 224 : 1;
    if (recipe.seed % 1024 != 1023)
        for (std::uint16_t* side : {&recipe.width, &recipe.height}) *side = 256 + *side % spread;
    vh::tnt::Map::load(generate(recipe, demo).map.save(), "fuzz");
    return 0;
}
