#include "data/maps/scenario.h"

// What was written once reads back to the same text, whatever the first file looked like.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    vh::tnt::Scenario scenario;
    try {
        scenario = vh::tnt::Scenario::parse({data, size});
    } catch (const std::runtime_error&) {
        return 0;
    }
    const std::string first = vh::tnt::Scenario::parse(vh::viewOf(scenario.write())).write();
    if (vh::tnt::Scenario::parse(vh::viewOf(first)).write() != first) __builtin_trap();
    return 0;
}
