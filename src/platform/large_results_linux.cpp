/*
 * Reserves a vector's memory, then asks the kernel for huge pages there, before the caller's first
 * touch brings in small ones.
 */
#include "platform/large_results.h"

#include <sys/mman.h>

namespace vh::platform {

namespace {

template <class T>
void reserveInLargePages(std::vector<T>& list, std::size_t count) {
    constexpr std::uintptr_t page = std::uintptr_t{2} << 20;
    list.reserve(count);
    const std::uintptr_t start = reinterpret_cast<std::uintptr_t>(list.data());
    // Rounds the start up and the end down, so the advice stays inside the reservation. For 4 MiB
    // starting at 3 MiB it covers 4 to 6 MiB; a small buffer may hold no whole page and gets none.
    const std::uintptr_t first = (start + page - 1) / page * page,
                         end = (start + count * sizeof(T)) / page * page;
    // Only advice: a system without large pages gives small ones.
    if (first < end) ::madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}

}  // namespace

void reserveLarge(Bytes& bytes, std::size_t size) { reserveInLargePages(bytes, size); }
void reserveLarge(std::vector<std::int16_t>& samples, std::size_t count) {
    reserveInLargePages(samples, count);
}

}  // namespace vh::platform
