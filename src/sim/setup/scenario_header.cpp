/*
 * Reads what the text file beside a map says of its scenario. Without that file the result keeps
 * its defaults and `exists` stays false; a missing section merely leaves its own fields at their
 * defaults.
 */
#include "sim/setup/scenario_header.h"

#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/text/tdf.h"

namespace vh::sim {

ScenarioHeader readScenarioHeader(const hpi::Vfs& data, const std::string& mapPath) {
    ScenarioHeader found;
    const std::string path = vpath::replaceExtension(mapPath, ".ota");
    const std::optional<Bytes> text = data.tryRead(path);
    if (!text) return found;
    found.exists = true;
    const tdf::Node root = tdf::parseText(*text, path);
    if (const tdf::Node* const test = root.child("vhplaytest")) {
        // Any number other than 0 counts as yes.
        found.authored = test->numberOr("authoredscenario", 0) != 0;
        found.traced = test->numberOr("trace", 0) != 0;
    }
    if (const tdf::Node* const header = root.child("globalheader")) {
        found.hasScenario = header->numberOr("hasscenario", 0) != 0;
        found.useOnlyFile = header->valueOr("useonlyunits", "");
    }
    return found;
}

}  // namespace vh::sim
