/*
 * Exercises a thread pool that splits index ranges into chunks, and the choice of processors for
 * its threads. Blocking sets go through forChunks, while start, help and finish let the owner do
 * other work in between. Many tests repeat with zero workers, where the calling thread has to do
 * everything. The last tests cover processor lists as text and the limits placed on the whole
 * process, which must be lifted again at the end.
 */
#include "sim/core/sim_pool.h"

#include "tests/support/thread_limit.h"

#include <chrono>
#include <gtest/gtest.h>
#include <stdexcept>

namespace vh::sim {
namespace {

TEST(SimPool, RunsEveryIndexOnce) {
    for (const unsigned workers : {0u, 1u, 3u, 7u}) {
        SimPool pool(workers);
        for (int round = 0; round < 300; ++round) {
            // Now and then the workers fall asleep between two sets.
            if (round % 50 == 0) std::this_thread::sleep_for(std::chrono::microseconds(300));
            const std::uint64_t total = static_cast<std::uint64_t>(round) * 7;
            std::vector<int> touched(total);
            // The chunk count rounds up: round 3 has 21 indexes, so 2 chunks cover 0 to 16 and 16
            // to 21. Round 0 asks for no chunks at all.
            pool.forChunks((total + 15) / 16, 16, total,
                           [&](std::uint64_t from, std::uint64_t to, unsigned worker) {
                               // The number may equal `workers`, because the calling thread takes
                               // part and needs a number of its own.
                               EXPECT_LE(worker, workers);
                               // These are plain ints, which works only because no index belongs
                               // to two chunks.
                               for (; from < to; ++from) ++touched[from];
                           });
            ASSERT_EQ(touched, std::vector<int>(total, 1)) << workers << " workers, round " << round;
        }
    }
}

TEST(SimPool, MakesDoWithTheThreadsThatTheSystemGrants) {
    // The limit has to be in place before the pool is built, since that is when it asks for its
    // threads.
    const test::ThreadLimit limit;
    SimPool pool(3);
    EXPECT_EQ(pool.workers(), 0u);
    std::atomic<int> ran = 0;
    pool.forChunks(100, 1, 100, [&](std::uint64_t, std::uint64_t, unsigned) { ++ran; });
    EXPECT_EQ(ran, 100);
}

TEST(SimPool, RunsThemInAnotherOrderForTests) {
    SimPool pool;
    pool.shuffle(1);
    const auto orderOfASet = [&] {
        std::vector<std::uint64_t> order;
        // push_back takes no lock, so this set must not run on two threads at once.
        pool.forChunks(20, 1, 20, [&](std::uint64_t at, std::uint64_t, unsigned) { order.push_back(at); });
        return order;
    };
    std::vector<std::uint64_t> first = orderOfASet();
    EXPECT_NE(first, orderOfASet());
    // Sorting shows that shuffling changed only the order: each of the 20 indexes still ran
    // exactly once.
    std::ranges::sort(first);
    for (std::uint64_t i = 0; i < 20; ++i) EXPECT_EQ(first.at(i), i);
}

TEST(SimPool, JobsMayRunSetsOfTheirOwn) {
    SimPool pool(3);
    std::vector<std::uint32_t> sums(4);  // one for each worker, so a wrong number would be a race
    pool.forChunks(64, 1, 64, [&](std::uint64_t, std::uint64_t, unsigned) {
        // The inner set's worker number picks the slot, so nested sets must still give each thread
        // a number of its own. The total is 64 * 8 = 512.
        pool.forChunks(8, 1, 8, [&](std::uint64_t, std::uint64_t, unsigned worker) { ++sums[worker]; });
    });
    EXPECT_EQ(sums[0] + sums[1] + sums[2] + sums[3], 512u);
}

TEST(SimPool, WorksWhileItsOwnerDoesSomethingElse) {
    for (const unsigned workers : {0u, 2u}) {
        SimPool pool(workers);
        std::atomic<int> ran = 0;
        std::function<void(std::uint64_t, std::uint32_t)> job = [&](std::uint64_t, std::uint32_t) { ++ran; };
        // The job refers to the local `ran`, so finish() has to be called before this scope ends.
        pool.start(100, job);
        EXPECT_TRUE(pool.busy());
        int meanwhile = 0;
        // A blocking set must complete while the started one is still open. `meanwhile` is a plain
        // int, so its five chunks may not overlap.
        pool.forChunks(5, 1, 5, [&](std::uint64_t, std::uint64_t, unsigned) { ++meanwhile; });
        EXPECT_EQ(meanwhile, 5);
        pool.help();
        // help() may leave jobs undone; only after finish() is the count certain to be 100. A
        // further help() then finds nothing to do and returns false.
        pool.finish();
        EXPECT_EQ(ran, 100);
        EXPECT_FALSE(pool.busy());
        EXPECT_FALSE(pool.help());
    }
}

TEST(SimPool, ReportsTheFirstFailureWhateverTheOrder) {
    for (const unsigned workers : {0u, 3u}) {
        SimPool pool(workers);
        for (int round = 0; round < 20; ++round) {
            try {
                pool.forChunks(64, 1, 64, [](std::uint64_t index, std::uint64_t, unsigned) {
                    // All indexes from 9 on throw, and in time any of them may be first, but the
                    // lowest one must be reported. The pool is then reused for the next round, so
                    // a failure must not leave it busy.
                    if (index >= 9) throw std::runtime_error(std::to_string(index));
                });
                FAIL();
            } catch (const std::runtime_error& error) {
                EXPECT_STREQ(error.what(), "9");
            }
            EXPECT_FALSE(pool.busy());
        }
    }
}

TEST(SimPool, SharesThreadsBetweenClientAndServer) {
    const SimPool::Cpus cpus{4, 2, 2, {0, 1, 2, 3, 4, 5, 6, 7}, true};
    // When shared, an odd thread goes to the client: 5 becomes 3 and 2. A single requested thread
    // still counts as 1 for each side. Processors are dealt in turn, so 5 threads give the client
    // 0, 2, 4 and the server 1, 3.
    const struct {
        int requested;
        bool shared;
        unsigned total, client, server;
        const char *clientCpus, *serverCpus;
    } cases[] = {{0, false, 4, 4, 0, "0,1,2,3", ""},
                 {0, true, 4, 2, 2, "0,2", "1,3"},
                 {5, true, 5, 3, 2, "0,2,4", "1,3"},
                 {1, true, 1, 1, 1, "0", ""},
                 {99, true, 16, 8, 8, "0,2,4,6", "1,3,5,7"}};
    for (const auto& c : cases) {
        const SimPool::Session session = SimPool::session(c.requested, cpus, c.shared, nullptr);
        EXPECT_EQ(session.total, c.total) << c.requested;
        EXPECT_EQ(session.client, c.client) << c.requested;
        EXPECT_EQ(session.server, c.server) << c.requested;
        const SimPool::HandOut lists = SimPool::handOut(cpus.list, session, c.shared, true);
        EXPECT_EQ(cpuListText(lists.client), c.clientCpus);
        EXPECT_EQ(cpuListText(lists.server), c.serverCpus);
        EXPECT_TRUE(SimPool::handOut(cpus.list, session, c.shared, false).client.empty());
    }
}

TEST(Cpus, ListsAsText) {
    std::vector<int> cpus;
    EXPECT_TRUE(parseCpuList("3,0-2,65535", cpus));
    EXPECT_EQ(cpuListText(cpus), "3,0,1,2,65535");
    EXPECT_EQ(cpuRangesText({1, 3, 4, 5, 9, 10}), "1,3-5,9-10");
    for (const char* malformed : {"", ",", "1,", "2-1", "1-", "-1", "65536", "1 2", "99999999999", "+1"}) {
        EXPECT_FALSE(parseCpuList(malformed, cpus)) << malformed;
    }
    // Rejected texts must leave the list as it was, with the five entries from the first parse.
    EXPECT_EQ(cpus.size(), 5u);
    EXPECT_EQ(pinnedText("", 3), "");
    EXPECT_EQ(pinnedText("1,2", 0), " pinned to cpus 1,2");
    EXPECT_EQ(pinnedText("1,2", 1), " pinned to cpus 1,2; 1 thread not pinned");
}

TEST(Cpus, KeepsTheProcessAndItsThreadsOnAList) {
    const std::vector<int> all = launchCpus();
    EXPECT_EQ(detectCpus().list.size(), all.size());
    ASSERT_FALSE(setProcessCpus({64, 1000}));
    ASSERT_GE(all.size(), 2u) << "this test needs two processors";

    std::atomic<bool> narrowed = false;
    std::vector<int> seen;
    // This thread starts before the process is narrowed, to show that the new list also reaches
    // threads already running.
    std::thread running([&] {
        while (!narrowed) std::this_thread::yield();
        // A fresh thread has what this one has.
        EXPECT_FALSE(pinThisThread(all[0]));
        EXPECT_TRUE(pinThisThread(all[1]));
        unpinThisThread();
    });
    EXPECT_TRUE(setProcessCpus({all[1]}));
    // Set only after the narrowing has returned; earlier, pinning to all[0] could still succeed
    // and fail the test.
    narrowed = true;
    running.join();
    EXPECT_EQ(SimPool::usableCpus(), 1u);
    // An empty list gives back all processors from launch; without this, later tests would stay on
    // one.
    EXPECT_TRUE(setProcessCpus({}));
    EXPECT_EQ(SimPool::usableCpus(), all.size());
}

}  // namespace
}  // namespace vh::sim
