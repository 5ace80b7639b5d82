#include "data/scenarios/crt.h"

#include "sim/scenario/program.h"
#include "sim/types/type_registry.h"

// Whatever reads as a rule file can be compiled, and is the same after being written a second time.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh;
    const crt::Scenario file = crt::parse({data, size});
    if (file.version == 0) return 0;
    static const sim::TypeRegistry noTypes;
    sim::scenario::compile(file, noTypes, 4, {64, 64});
    const crt::Scenario written = crt::parse(crt::write(file));
    if (written.version == 0 || crt::parse(crt::write(written)) != written) __builtin_trap();
    return 0;
}
