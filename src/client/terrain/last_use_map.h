#pragma once

#include <cstdint>
#include <list>
#include <unordered_map>
#include <utility>

namespace vh::terrain {

// A map that is walked in the order of last use, oldest first, so that a cache finds what to evict without a
// search.
template <class Value>
class LastUseMap {
  public:
    using Entries = std::list<std::pair<std::uint32_t, Value>>;
    using Iterator = typename Entries::iterator;

    // Looks the key up without counting that as a use.
    const Value* peek(std::uint32_t key) const {
        const auto found = index.find(key);
        return found == index.end() ? nullptr : &found->second->second;
    }

    // Looks the key up and makes it the newest entry.
    Value* use(std::uint32_t key) {
        const auto found = index.find(key);
        if (found == index.end()) return nullptr;
        entries.splice(entries.end(), entries, found->second);
        return &found->second->second;
    }

    // The key must not be in the map yet.
    void add(std::uint32_t key, Value value) {
        index.emplace(key, entries.emplace(entries.end(), key, std::move(value)));
    }

    Iterator erase(Iterator entry) {
        index.erase(entry->first);
        return entries.erase(entry);
    }

    void clear() {
        index.clear();
        entries.clear();
    }

    std::size_t size() const { return entries.size(); }
    Iterator begin() { return entries.begin(); }
    Iterator end() { return entries.end(); }

  private:
    Entries entries;
    std::unordered_map<std::uint32_t, Iterator> index;
};

}  // namespace vh::terrain
