/*
 * Decodes a bundle, writes it again and checks that the result is stable, for loose and strict
 * reading.
 */
#include "net/wire/bundle.h"

// What strict decoding lets through is written again as bytes that say the same.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::net;
    const auto decode = [](vh::ByteView bytes, bool strict, vh::Bytes& again) {
        Reader reader(bytes);
        std::uint32_t tick = 0;
        Bundle bundle;
        if (!getBundle(reader, tick, bundle, strict)) return false;
        Writer writer;
        putBundle(writer, tick, bundle.commands, bundle.events);
        again = std::move(writer.payload);
        return true;
    };
    for (const bool strict : {false, true}) {
        vh::Bytes first, second;
        if (!decode({data, size}, strict, first)) continue;
        // The input itself may be worded differently, so it is not compared; what the writer made
        // must pass the same decoding and come out byte for byte equal.
        if (!decode(first, strict, second) || first != second) __builtin_trap();
    }
    return 0;
}
