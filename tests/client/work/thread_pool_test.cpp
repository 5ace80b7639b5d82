/*
 * Runs jobs through a ThreadPool and compares what the bodies recorded with the result of a serial
 * run. Bodies may run at the same time, so what they share is split by index or participant
 * number, locked, or atomic. The last test can use a plain counter because its pool has one
 * thread.
 */
#include "client/work/thread_pool.h"

#include "tests/support/thread_limit.h"

#include <gtest/gtest.h>
#include <numeric>

namespace vh::client {
namespace {

// Jobs follow each other at once, so workers that wake late run into the next one.
TEST(ThreadPool, RunsEveryItemOnceAndGivesEachThreadANumberOfItsOwn) {
    ThreadPool pool(4);
    std::vector<std::size_t> sums(pool.threads());
    std::size_t expected = 0;
    for (std::size_t count = 0; count < 600; ++count) {
        std::vector<int> visits(count);
        pool.parallelFor(count, [&](std::size_t first, std::size_t end) {
            // at() throws if a number reaches threads(), and two running threads with one number
            // could lose additions, since sums has no lock.
            for (std::size_t i = first; i < end; ++i) ++visits[i], sums.at(pool.participant()) += i;
        });
        ASSERT_EQ(std::ranges::count(visits, 1), std::ssize(visits));
        // For count 4 the indices 0 to 3 add up to 4 * 3 / 2 = 6; for count 0 the wrapped count -
        // 1 is multiplied by 0.
        expected += count * (count - 1) / 2;
    }
    EXPECT_EQ(std::accumulate(sums.begin(), sums.end(), std::size_t{0}), expected);
}

TEST(ThreadPool, KeepsToTheBoundsThatItIsGiven) {
    ThreadPool pool(3);
    const std::uint32_t bounds[] = {0, 5, 5, 12};
    std::mutex mutex;
    std::vector<std::pair<std::size_t, std::size_t>> calls;
    pool.parallelChunks(bounds, 3, [&](std::size_t first, std::size_t end) {
        const std::lock_guard lock(mutex);
        calls.emplace_back(first, end);
    });
    // The chunks may finish in any order. The empty one, 5 to 5, must still be called.
    std::ranges::sort(calls);
    EXPECT_EQ(calls, (decltype(calls){{0, 5}, {5, 5}, {5, 12}}));
}

TEST(ThreadPool, CarriesAnExceptionToTheCallerAndWorksOn) {
    ThreadPool pool(4);
    std::atomic<std::size_t> items = 0;
    const auto count = [&](std::size_t first, std::size_t end) { items += end - first; };
    // The body throws only if a range begins at exactly 400, as it does when 800 items are shared
    // evenly by four: 0, 200, 400, 600.
    EXPECT_THROW(pool.parallelFor(800,
                                  [](std::size_t first, std::size_t) {
                                      if (first == 400) throw std::bad_alloc();
                                  }),
                 std::bad_alloc);
    pool.parallelFor(800, count);
    EXPECT_EQ(items, 800U);
}

TEST(ThreadPool, MakesDoWithTheThreadsThatTheSystemGrants) {
    // Must be in force before the pool is built, since the pool starts its threads then.
    const test::ThreadLimit limit;
    ThreadPool pool(4);
    EXPECT_EQ(pool.threads(), 1U);
    std::size_t items = 0;
    pool.parallelFor(800, [&](std::size_t first, std::size_t end) { items += end - first; });
    EXPECT_EQ(items, 800U);
}

}  // namespace
}  // namespace vh::client
