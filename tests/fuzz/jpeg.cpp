/*
 * Feeds fuzzed bytes to the JPEG decoder, which may refuse them with a runtime_error.
 */
#include "data/art/jpeg.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        vh::jpeg::load(vh::ByteView(data, size));
    } catch (const std::runtime_error&) {}
    return 0;
}
