#pragma once

#include "sim/core/id_set.h"
#include "sim/core/require.h"
#include "sim/world/navigator/stable_list.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace vh::sim::nav {

// Records by small ids, found with two loads. A reference to a record stays good until that record is erased.
// Walks go by ascending id and survive any insertion and removal, also that of the record they stand on.
template <class T>
class IdMap {
  public:
    static constexpr std::int32_t noId = IdSet::noId;

    bool empty() const { return size() == 0; }
    std::size_t size() const { return present.size(); }
    bool contains(std::int32_t id) const { return slotOf(id) != noSlot; }

    // Returns null for an id without a record, a negative one too.
    T* find(std::int32_t id) { return contains(id) ? &records[slotOf(id)] : nullptr; }
    const T* find(std::int32_t id) const { return contains(id) ? &records[slotOf(id)] : nullptr; }

    T& operator[](std::int32_t id) {
        require(contains(id), "there is no record of this id");
        return records[slotOf(id)];
    }
    const T& operator[](std::int32_t id) const {
        require(contains(id), "there is no record of this id");
        return records[slotOf(id)];
    }

    // Returns the record of the id, which is made with its start values when there is none.
    T& obtain(std::int32_t id) {
        require(id >= 0, "a record has a negative id");
        if (T* const known = find(id)) return *known;
        const auto index = static_cast<std::size_t>(id);
        if (index >= slots.size()) slots.resize(index + 1, noSlot);
        present.insert(id);
        if (freeSlots.empty()) {
            slots[index] = static_cast<std::uint32_t>(records.size());
            return records.append();
        }
        slots[index] = freeSlots.back();
        freeSlots.pop_back();
        return records[slots[index]];
    }

    // Returns false when there was no record.
    bool erase(std::int32_t id) {
        if (!contains(id)) return false;
        const auto index = static_cast<std::size_t>(id);
        records[slots[index]] = T();
        freeSlots.push_back(std::exchange(slots[index], noSlot));
        present.erase(id);
        return true;
    }

    // Returns the lowest id with a record that is not below `from`, or noId.
    std::int32_t firstFrom(std::int32_t from) const { return present.firstFrom(from); }

    template <class Map>
    struct Walk {
        Map* map;
        std::int32_t id;

        auto& operator*() const { return (*map)[id]; }
        void operator++() { id = map->firstFrom(id + 1); }
        bool operator==(const Walk& other) const { return id == other.id; }
    };
    Walk<IdMap> begin() { return {this, firstFrom(0)}; }
    Walk<IdMap> end() { return {this, noId}; }
    Walk<const IdMap> begin() const { return {this, firstFrom(0)}; }
    Walk<const IdMap> end() const { return {this, noId}; }

    // Calls visit(id, record), for records that do not know their own id.
    template <class Visit>
    void each(Visit&& visit) {
        for (std::int32_t id = firstFrom(0); id != noId; id = firstFrom(id + 1)) visit(id, (*this)[id]);
    }
    template <class Visit>
    void each(Visit&& visit) const {
        for (std::int32_t id = firstFrom(0); id != noId; id = firstFrom(id + 1)) visit(id, (*this)[id]);
    }

  private:
    static constexpr std::uint32_t noSlot = 0xFFFFFFFF;

    std::uint32_t slotOf(std::int32_t id) const {
        const auto index = static_cast<std::uint32_t>(id);
        return index < slots.size() ? slots[index] : noSlot;
    }

    std::vector<std::uint32_t> slots;  // By id.
    IdSet present;
    StableList<T> records;
    std::vector<std::uint32_t> freeSlots;
};

}  // namespace vh::sim::nav
