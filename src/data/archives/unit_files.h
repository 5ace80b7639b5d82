#pragma once

#include "data/text/tdf.h"

#include <optional>
#include <string>
#include <string_view>

namespace vh::hpi {

class Vfs;

// The one section of a unit file that counts. None when the file is missing or damaged.
std::optional<tdf::Node> readUnitInfo(const Vfs& data, const std::string& file);

// What all other files call the unit, in lower case: not always what its own file is called.
std::string unitNameOf(const tdf::Node& unitInfo, std::string_view file);

}  // namespace vh::hpi
