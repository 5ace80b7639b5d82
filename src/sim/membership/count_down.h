#pragma once

#include <map>
#include <type_traits>

namespace vh::sim::nav {

// A key whose count has gone to nothing leaves the map, so that the map lists what there is.
template <class Key, class Count>
void countDown(std::map<Key, Count>& counts, const Key& key, std::type_identity_t<Count> by = 1) {
    const auto entry = counts.find(key);
    if (entry != counts.end() && (entry->second -= by) <= 0) counts.erase(entry);
}

}  // namespace vh::sim::nav
