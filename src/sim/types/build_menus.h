#pragma once

#include "sim/types/unit_type.h"

#include <map>
#include <string>
#include <vector>

namespace vh::tdf {
struct Node;
}

namespace vh::sim {

// Menu entries by builder, in menu order, repeats included.
using BuildMenus = std::map<std::string, std::vector<std::string>>;

// Adds the menus of one file. A section names its builder; one that no type is called like belongs to
// `fileStem`, so that a file may hold the menus of many builders or be named after its only one.
void addMenus(const tdf::Node& file, const std::string& fileStem,
              const std::map<std::string, UnitType>& types, BuildMenus& menus);

std::vector<std::string> withoutRepeats(const std::vector<std::string>& menu);

}  // namespace vh::sim
