#pragma once

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <vector>

namespace vh::sim::nav {

// The numbers below a count, in sets that can be joined. Each set is named by its smallest number, so the
// names do not depend on the order of the joins.
class DisjointSets {
  public:
    explicit DisjointSets(std::size_t count) : parent(count) {
        std::iota(parent.begin(), parent.end(), std::size_t{0});
    }

    std::size_t find(std::size_t number) {
        while (parent[number] != number) number = parent[number] = parent[parent[number]];
        return number;
    }

    void join(std::size_t a, std::size_t b) {
        const std::size_t one = find(a), other = find(b);
        parent[std::max(one, other)] = std::min(one, other);
    }

  private:
    std::vector<std::size_t> parent;
};

}  // namespace vh::sim::nav
