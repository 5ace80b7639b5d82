/*
 * Gives the same bytes to both palette readers, each in its own try, so one refusal does not skip
 * the other.
 */
#include "data/art/palette.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const vh::ByteView file(data, size);
    try {
        vh::gaf::Palette::fromBytes(file, "fuzz");
    } catch (const std::runtime_error&) {}
    try {
        vh::gaf::loadPcx(file, "fuzz");
    } catch (const std::runtime_error&) {}
    return 0;
}
