#pragma once

#include <string>

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

// What the text file beside a map says about the map's own scenario.
struct ScenarioHeader {
    bool hasScenario = false;
    bool authored =
        false;            // The map editor has saved it for a test, so it is played without being asked for.
    bool traced = false;  // Its author wants a log of the rules that fire.
    std::string useOnlyFile;
    bool exists = false;
};

// Throws when the file is broken.
ScenarioHeader readScenarioHeader(const hpi::Vfs& data, const std::string& mapPath);

}  // namespace vh::sim
