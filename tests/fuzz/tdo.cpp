/*
 * Loads the input as a model and asks for its textures; a std::runtime_error counts as a refusal.
 */
#include "data/models/tdo.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        vh::tdo::load(vh::ByteView(data, size)).textures();
    } catch (const std::runtime_error&) {}
    return 0;
}
