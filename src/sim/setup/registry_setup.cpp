#include "sim/setup/registry_setup.h"

#include "base/report.h"
#include "data/archives/vfs.h"
#include "platform/float_state.h"
#include "sim/setup/findings.h"
#include "sim/types/type_registry.h"

#include <atomic>
#include <ranges>

namespace vh::sim {
namespace {

std::atomic<bool> parentListsFaults = false;

// The count comes first: whoever looks for a fault begins with it, and must not search it among hundreds of
// lines.
void print(const TypeRegistry& registry) {
    constexpr std::size_t most = 256;
    const std::vector<std::string>& problems = registry.problems();
    reportOnce("types: " + findingsIn(registry).summary());
    if (parentListsFaults) return;
    for (const std::string& line : problems | std::views::take(most)) reportOnce("types: " + line);
    if (problems.size() > most)
        reportOnce("types: ... and " + std::to_string(problems.size() - most) + " more");
}

}  // namespace

void setupRegistry(TypeRegistry& registry, const hpi::Vfs& data) {
    const platform::FloatState floats;
    registry.clear();
    // Maps bring files of their own. What every player simulates must not depend on them.
    const hpi::Vfs view = hpi::withoutMaps(data);
    registry.loadMoveInfo(view, "gamedata/moveinfo.tdf");
    registry.loadDir(view, "units");
    registry.loadBuildTree(view, "canbuild");
    print(registry);
}

void leaveFaultsToParent() { parentListsFaults = true; }

}  // namespace vh::sim
