/*
 * Decodes the same bytes with and without pixels and traps if only one way throws.
 */
#include "data/art/gaf.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // Both roads must agree on what is refused.
    const auto refused = [&](auto decode) {
        try {
            decode();
            return false;
        } catch (const std::runtime_error&) {
            // Only a runtime_error counts as a refusal; another exception ends the run.
            return true;
        }
    };
    const vh::ByteView file(data, size);
    const bool withPixels = refused([&] { vh::gaf::load(file, {}, 5, "fuzz"); });
    const bool withoutPixels = refused([&] { vh::gaf::outline(file, "fuzz"); });
    if (withPixels != withoutPixels) __builtin_trap();
    return 0;
}
