#pragma once

#include "data/text/tdf.h"
#include "sim/types/move_class.h"
#include "sim/types/unit_type.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

// What the readers look things up in, and where they say what they left out, a line for each fault.
struct TypeSources {
    const hpi::Vfs& data;
    const std::map<std::string, MoveClass>& moveClasses;
    const VhWeaponTable& weapons;
    std::vector<std::string>& problems;
};

struct UnitFile {
    std::string path;
    tdf::Node unitInfo;  // its only section
};

// Gives the guessed names to whatever this installation calls these keys.
void settleUnitKeys(std::vector<UnitFile>& files, const TypeSources& sources);

// The model and the script are loaded with it.
UnitType readUnit(const UnitFile& file, const TypeSources& sources);

}  // namespace vh::sim
