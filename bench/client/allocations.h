#pragma once

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <new>

// How often any thread has asked the heap. This replaces the program's operator new, so only one of its
// sources may include it.
inline std::atomic<std::uint64_t> allocations;

[[gnu::noinline]] void* operator new(std::size_t bytes) {
    allocations.fetch_add(1, std::memory_order_relaxed);
    if (void* memory = std::malloc(bytes)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
