// Where the C and C++ libraries of the systems differ, and ours must not.

#include "platform/alloc_count.h"
#include "platform/block_memory.h"
#include "platform/numbers.h"
#include "platform/spare_memory.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <memory>
#include <thread>
#include <tuple>
#include <vector>

#ifdef __SANITIZE_ADDRESS__
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();  // g++ comes without its header
#endif

namespace vh {
namespace {

// Peers read the numbers of their units from texts, each for itself.
TEST(Numbers, AreReadToTheSameBitEverywhere) {
    const std::tuple<const char*, double, int> cases[] = {
        {" \t+1.5;", 1.5, 6},
        {"-.25e1x", -2.5, 6},
        {"1d2", 1, 1},
        {"3e", 3, 1},
        {"0x1.8p1", 3, 7},
        {"0xg", 0, 1},
        {"0x-1", 0, 1},
        {"+-1", 0, 0},
        {" x", 0, 0},
        {"-INF", -HUGE_VAL, 4},
        {"1e999", HUGE_VAL, 5},
        {"1e-999", 0, 6},
        {"9007199254740993.00000000000000000001", 9007199254740994.0, 37}};
    for (const auto& [text, number, length] : cases) {
        const char* end = nullptr;
        EXPECT_EQ(numberAt(text, &end), number) << text;
        EXPECT_EQ(end - text, length) << text;
    }
}

// The address sanitizer has a heap of its own, which the C library knows nothing of.
std::uint64_t liveMemory() {
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    return platform::memoryInUse();
#endif
}

// The scripts of a battle's units are such blocks, and a server must not hold its largest battle for a year.
TEST(BlockMemory, IsGivenBackWithTheLastBlock) {
    constexpr std::uint64_t mib = 1 << 20;
    const std::uint64_t before = liveMemory();
    for (int battle = 0; battle < 2; ++battle) {
        std::vector<platform::Block> blocks;
        for (std::size_t i = 0; i < 20000; ++i) blocks.push_back(platform::makeBlock(1000 + i % 3000));
        EXPECT_GT(liveMemory(), before + 30 * mib);
    }
    EXPECT_LT(liveMemory(), before + mib);
}

// A copy may begin with the release of what it replaces.
TEST(AllocCount, WithoutALimitRefusesNothing) {
    platform::Block older = platform::makeBlock(4000);
    platform::AllocCount count;
    const platform::AllocCount::Scope counting(&count);
    older.reset();
    EXPECT_NO_THROW(older = platform::makeBlock(1000));
    EXPECT_FALSE(count.hasRefused());
}

TEST(ThreadLocal, StillHasItsMemoryWhenItIsDestroyed) {
    static bool isIntact = false;
    struct Kept {
        std::array<volatile char, 200> bytes{};
        ~Kept() {
            // If its memory had been freed, one of these would lie there now.
            std::vector<std::vector<char>> others;
            for (std::size_t size = 200; size < 264; ++size) others.emplace_back(size, 'x');
            isIntact = bytes[100] == 'k';
        }
    };
    std::thread([] {
        thread_local Kept kept;
        kept.bytes[100] = 'k';
    }).join();
    EXPECT_TRUE(isIntact);
}

}  // namespace
}  // namespace vh
