#pragma once

#include "platform/plane_memory.h"
#include "sim/core/require.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

// The planes of a World: one value for each cell of a map. A match keeps many copies of its World, so copies
// share what has not been written since, and copies that are only kept hold the planes as runs.
namespace vh::sim {

template <class T>
using PlaneVector = std::vector<T, platform::PlaneAllocator<T>>;

// While one lives, copies made on this thread are kept and never run.
class KeyframeScope {
  public:
    KeyframeScope() : before(std::exchange(keeping, true)) {}
    ~KeyframeScope() { keeping = before; }
    KeyframeScope(const KeyframeScope&) = delete;
    KeyframeScope& operator=(const KeyframeScope&) = delete;

    static bool active() { return keeping; }

  private:
    static inline thread_local bool keeping = false;
    bool before;
};

// What a kept copy does without, because a restored one can work it out again.
template <class T>
struct NotKept : T {
    NotKept() = default;
    NotKept(const NotKept& other) : T(KeyframeScope::active() ? T() : static_cast<const T&>(other)) {}
    NotKept(NotKept&&) noexcept = default;
    NotKept& operator=(NotKept other) noexcept {
        T::operator=(static_cast<T&&>(other));
        return *this;
    }
};

// Equal neighbours written once.
template <class T>
struct ArrayRuns {
    std::vector<std::uint32_t> end;  // exclusive
    std::vector<T> value;

    // Nothing when the runs would take more than half the bytes of the plain elements; a plane that packs
    // badly is given up as soon as that shows.
    static std::optional<ArrayRuns> pack(const T* items, std::size_t count) {
        const std::size_t limit = count * sizeof(T) / 2 / (sizeof(std::uint32_t) + sizeof(T));
        if (count > UINT32_MAX) return std::nullopt;
        ArrayRuns runs;
        for (std::size_t i = 0; i < count;) {
            if (runs.end.size() == limit) return std::nullopt;
            const T first = items[i];
            do ++i;
            while (i < count && items[i] == first);
            runs.end.push_back(static_cast<std::uint32_t>(i));
            runs.value.push_back(first);
        }
        return runs;
    }

    std::size_t size() const { return end.empty() ? 0 : end.back(); }

    void unpack(T* out) const {
        std::size_t from = 0;
        for (std::size_t run = 0; run < end.size(); ++run) {
            std::fill(out + from, out + end[run], value[run]);
            from = end[run];
        }
    }
};

// Copies share their elements until one of them is written. `Packable` arrays of a keyframe hold runs instead
// where that halves them: such a keyframe can be copied from, but not read.
//
// `edit` may move the elements, and so do `assign` and `resize`; a pointer from before is then stale. Never
// call it inside a parallel job: make the array unique first and hand out the pointer.
template <class T, bool Packable = false>
class SharedArray {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    SharedArray() = default;
    SharedArray(std::size_t length, const T& value) { assign(length, value); }
    explicit SharedArray(std::span<const T> elements) {
        if (!elements.empty()) adopt(new Storage(elements.begin(), elements.end()));
    }
    SharedArray(const SharedArray& other) {
        if constexpr (Packable) {
            if (KeyframeScope::active()) {
                runs = other.runs ? other.runs : packed(other.items, other.count);
                if (runs) {
                    count = other.count;
                    return;
                }
            } else if (other.runs) {
                adopt(new Storage(other.runs->size()));
                other.runs->unpack(storage->elements.data());
                return;
            }
        }
        storage = other.storage;
        items = other.items;
        count = other.count;
        if (storage) storage->owners.fetch_add(1, std::memory_order_relaxed);
    }
    SharedArray(SharedArray&& other) noexcept { swap(other); }
    SharedArray& operator=(SharedArray other) noexcept {
        swap(other);
        return *this;
    }
    ~SharedArray() { release(); }

    std::size_t size() const { return count; }
    bool empty() const { return count == 0; }
    const T* data() const {
        require(!runs, "a keyframe is restored from, not read");
        return items;
    }
    const T* begin() const { return data(); }
    const T* end() const { return data() + count; }
    const T& operator[](std::size_t index) const { return items[index]; }

    // The elements for writing, null when there are none.
    T* edit() {
        require(!runs, "a keyframe is restored from, not written");
        if (!storage) return nullptr;
        if (!unshared()) adopt(new Storage(storage->elements));
        return storage->elements.data();
    }

    void assign(std::size_t length, const T& value) {
        const T copy = value;  // may be one of our own elements
        runs.reset();
        if (storage && unshared()) {
            storage->elements.assign(length, copy);
            refresh();
        } else {
            adopt(length ? new Storage(length, copy) : nullptr);
        }
    }
    void resize(std::size_t length) {
        if (length == count) return;
        if (!edit()) return assign(length, T{});
        storage->elements.resize(length);
        refresh();
    }
    void clear() {
        runs.reset();
        adopt(nullptr);
    }

    // Bytes that another copy uses too.
    std::size_t sharedBytes() const { return storage && !unshared() ? count * sizeof(T) : 0; }

  private:
    // Counts its owners itself, because `edit` has to read the count with acquire: the last copy may have
    // been released on another thread, whose reads must be over before we write. shared_ptr::use_count
    // promises nothing of the kind.
    struct Storage {
        template <class... Args>
        explicit Storage(Args&&... args) : elements(std::forward<Args>(args)...) {}
        std::atomic<std::uint32_t> owners = 1;
        PlaneVector<T> elements;
    };

    static std::shared_ptr<const ArrayRuns<T>> packed(const T* from, std::size_t length) {
        auto found = ArrayRuns<T>::pack(from, length);
        return found ? std::make_shared<const ArrayRuns<T>>(std::move(*found)) : nullptr;
    }

    bool unshared() const { return storage->owners.load(std::memory_order_acquire) == 1; }
    void refresh() {
        items = storage ? storage->elements.data() : nullptr;
        count = storage ? storage->elements.size() : 0;
    }
    void release() {
        if (storage && storage->owners.fetch_sub(1, std::memory_order_acq_rel) == 1) delete storage;
    }
    void adopt(Storage* fresh) {
        release();
        storage = fresh;
        refresh();
    }
    void swap(SharedArray& other) noexcept {
        std::swap(storage, other.storage);
        std::swap(items, other.items);
        std::swap(count, other.count);
        std::swap(runs, other.runs);
    }

    Storage* storage = nullptr;
    const T* items = nullptr;
    std::size_t count = 0;
    std::shared_ptr<const ArrayRuns<T>> runs;
};

// A plane that each World writes all the time, so sharing would only delay the copy. Inside a keyframe it
// holds runs where they halve it; any other copy is plain again.
template <class T>
class PackedWhenKept {
  public:
    PackedWhenKept() = default;
    PackedWhenKept(const PackedWhenKept& other) {
        if (KeyframeScope::active()) {
            runs = other.runs ? other.runs : ArrayRuns<T>::pack(other.elements.data(), other.elements.size());
            if (!runs) elements = other.elements;
        } else if (other.runs) {
            elements.resize(other.runs->size());
            other.runs->unpack(elements.data());
        } else {
            elements = other.elements;
        }
    }
    PackedWhenKept(PackedWhenKept&&) noexcept = default;
    PackedWhenKept& operator=(PackedWhenKept other) noexcept {
        elements = std::move(other.elements);
        runs = std::move(other.runs);
        return *this;
    }

    std::size_t size() const { return runs ? runs->size() : elements.size(); }
    bool empty() const { return size() == 0; }
    T* data() { return plain().data(); }
    const T* data() const {
        require(!runs, "a keyframe is restored from, not read");
        return elements.data();
    }
    T* begin() { return data(); }
    T* end() { return data() + elements.size(); }
    const T* begin() const { return data(); }
    const T* end() const { return data() + elements.size(); }
    T& operator[](std::size_t index) { return elements[index]; }
    const T& operator[](std::size_t index) const { return elements[index]; }

    void assign(std::size_t count, const T& value) { plain().assign(count, value); }
    void resize(std::size_t count) { plain().resize(count); }
    void clear() { plain().clear(); }

  private:
    PlaneVector<T>& plain() {
        require(!runs, "a keyframe is restored from, not written");
        return elements;
    }

    PlaneVector<T> elements;
    std::optional<ArrayRuns<T>> runs;
};

}  // namespace vh::sim
