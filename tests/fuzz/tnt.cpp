#include "data/maps/tnt.h"

// A map that loads can be saved, and the saved file is the same map.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        const vh::Bytes saved = vh::tnt::Map::load({data, size}, "fuzz").save();
        if (vh::tnt::Map::load(saved, "fuzz").save() != saved) __builtin_trap();
    } catch (const std::runtime_error&) {}
    return 0;
}
