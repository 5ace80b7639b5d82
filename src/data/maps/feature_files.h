#pragma once

#include <functional>

namespace vh::hpi {
class Vfs;
}
namespace vh::tdf {
struct Node;
}

namespace vh::tnt {

// Calls `use` with each file that defines map features, parsed. Of two sections of one name the later counts,
// so the order is that of the name keys: two machines may spell a path differently. A file that cannot be
// read is passed over, and the match then lacks its features on every machine alike.
void forEachFeatureFile(const hpi::Vfs& data, const std::function<void(const tdf::Node& file)>& use);

}  // namespace vh::tnt
