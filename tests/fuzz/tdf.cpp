#include "data/text/tdf.h"

// A tree is limited by what the text costs, and every section can be reached in text order.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const vh::tdf::ParseLimits limits{.maxSections = 1000, .maxNodes = 2000, .maxBytes = 1 << 20};
    try {
        const vh::tdf::Node root = vh::tdf::parseText({data, size}, "fuzz", limits);
        for (const auto& [name, section] : root.orderedChildren()) {
            if (!root.child(name)) __builtin_trap();
            for (const auto& [key, value] : section->values) section->intOr(key, 0);
        }
    } catch (const std::runtime_error&) {}
    return 0;
}
