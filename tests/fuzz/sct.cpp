/*
 * Converts the input to a map, saves it and loads it again; a std::runtime_error counts as a
 * refusal.
 */
#include "data/maps/tnt.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        vh::tnt::Map::load(vh::tnt::Map::loadSct({data, size}, "fuzz").save(), "fuzz");
    } catch (const std::runtime_error&) {}
    return 0;
}
