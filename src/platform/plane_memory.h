#pragma once

#include <cstddef>
#include <limits>
#include <new>

namespace vh::platform {

// Memory for a map's planes. The first touch of fresh memory costs a fault for each page, and for a plane
// that is dearer than filling it; from one large page up the system is therefore asked for large pages.
void* allocatePlane(std::size_t bytes);  // at the start of a cache line; throws std::bad_alloc
void freePlane(void* block, std::size_t bytes) noexcept;

template <class T>
struct PlaneAllocator {
    using value_type = T;

    PlaneAllocator() = default;
    template <class U>
    PlaneAllocator(const PlaneAllocator<U>&) noexcept {}

    T* allocate(std::size_t count) {
        if (count > std::numeric_limits<std::size_t>::max() / sizeof(T)) throw std::bad_alloc();
        return static_cast<T*>(allocatePlane(count * sizeof(T)));
    }
    void deallocate(T* block, std::size_t count) noexcept { freePlane(block, count * sizeof(T)); }

    friend bool operator==(const PlaneAllocator&, const PlaneAllocator&) { return true; }
};

}  // namespace vh::platform
