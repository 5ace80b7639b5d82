#pragma once

#include "sim/types/move_class.h"
#include "sim/types/unit_type.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}
namespace vh::tdf {
struct Node;
}

namespace vh::sim {

// What the readers look things up in, and where they say what they left out, a line for each fault.
struct TypeSources {
    const hpi::Vfs& data;
    const std::map<std::string, MoveClass>& moveClasses;
    const VhWeaponTable& weapons;
    std::vector<std::string>& problems;
};

// `unitInfo` is the only section of the unit file `path`. The model and the script are loaded with it.
UnitType readUnit(const tdf::Node& unitInfo, const std::string& path, const TypeSources& sources);

}  // namespace vh::sim
