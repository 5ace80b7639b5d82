#include "tests/support/draw_log.h"

#include "data/archives/fnv.h"
#include "sim/types/unit_type.h"
#include "sim/world/digest_trace.h"
#include "sim/world/world.h"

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
    sim::traceDigest(world, [&](std::string_view part, const sim::Unit* unit, std::uint64_t digest) {
        log << "tick " << world.clock.tick << ": " << part;
        if (unit) log << ' ' << unit->id << " (" << (unit->type ? unit->type->name : "no type") << ')';
        log << ", state " << hpi::hexDigits(digest) << '\n';
    });
}

}  // namespace vh::test
