#include "sim/setup/registry_setup.h"

#include "base/report.h"
#include "data/archives/vfs.h"
#include "platform/float_state.h"
#include "sim/setup/findings.h"
#include "sim/types/type_registry.h"

#include <mutex>
#include <set>

namespace vh::sim {
namespace {

// Client and server mount the same data again and again; its faults do not change meanwhile.
void printOnce(const std::vector<std::string>& problems) {
    static std::mutex guard;
    static std::set<std::string> printed;
    const std::lock_guard lock(guard);
    for (const std::string& line : problems)
        if (printed.size() < 256 && printed.insert(line).second) logLine("types: %s", line.c_str());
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
    printOnce(registry.problems());
    printOnce({findingsIn(registry).summary()});
}

}  // namespace vh::sim
