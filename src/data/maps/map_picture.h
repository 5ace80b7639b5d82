#pragma once

#include "data/maps/tnt.h"

#include <optional>

namespace vh::hpi {
class Vfs;
}

namespace vh::tnt {

// The size and the small picture of a map, without the 70 MB that a large one has. A damaged map is reported
// and has none.
std::optional<Map> loadPicture(const hpi::Vfs& data, const std::string& path);

}  // namespace vh::tnt
