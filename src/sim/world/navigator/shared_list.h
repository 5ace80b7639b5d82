#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace vh::sim::nav {

// A list of records that copies share until one of them is written. A field has hundreds of tiles that never
// change once it is complete, and a copy of the World would otherwise visit each of them.
template <class T>
class SharedList {
  public:
    SharedList() = default;
    SharedList(const SharedList& other) : storage(other.storage), items(other.items), count(other.count) {
        if (storage) storage->owners.fetch_add(1, std::memory_order_relaxed);
    }
    SharedList(SharedList&& other) noexcept { swap(other); }
    SharedList& operator=(SharedList other) noexcept {
        swap(other);
        return *this;
    }
    ~SharedList() {
        if (storage && storage->owners.fetch_sub(1, std::memory_order_acq_rel) == 1) delete storage;
    }

    std::size_t size() const { return count; }
    bool empty() const { return count == 0; }
    const T* begin() const { return items; }
    const T* end() const { return items + count; }
    const T& operator[](std::size_t index) const { return items[index]; }

    // Returns the records for writing. It may move them.
    T* edit() {
        // The last copy may have been released on another thread, whose reads must be over before we write.
        if (storage && storage->owners.load(std::memory_order_acquire) != 1)
            adopt(std::vector(begin(), end()));
        return items;
    }
    void assign(std::size_t length, const T& value) { adopt(std::vector(length, value)); }

  private:
    struct Storage {
        std::vector<T> records;
        std::atomic<std::uint32_t> owners = 1;
    };

    void adopt(std::vector<T> records) {
        SharedList made;
        made.storage = new Storage{std::move(records)};
        made.items = made.storage->records.data();
        made.count = made.storage->records.size();
        swap(made);
    }
    void swap(SharedList& other) noexcept {
        std::swap(storage, other.storage);
        std::swap(items, other.items);
        std::swap(count, other.count);
    }

    Storage* storage = nullptr;
    T* items = nullptr;
    std::size_t count = 0;
};

}  // namespace vh::sim::nav
