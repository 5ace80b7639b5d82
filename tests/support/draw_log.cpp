#include "tests/support/draw_log.h"

#include "sim/world/world.h"

#include <cstdio>
#include <string_view>

namespace vh::test {

void logDraws(sim::World& world, std::ostream& log) {
    world.runtime.randTrace = [&log](const sim::RandomDraw& draw) {
        std::string_view file = draw.where.file_name();
        // Two machines keep the sources in different places.
        if (const std::size_t from = file.rfind("src/"); from != std::string_view::npos)
            file.remove_prefix(from);
        log << "tick " << draw.tick << ": " << file << ':' << draw.where.line() << " drew " << draw.result
            << " of " << draw.range << ", generator at " << draw.after << '\n';
    };
}

void logState(const sim::World& world, std::ostream& log) {
    char digest[17];
    std::snprintf(digest, sizeof digest, "%016llx", static_cast<unsigned long long>(world.stateHash()));
    log << "tick " << world.clock.tick << ": state " << digest << '\n';
}

}  // namespace vh::test
