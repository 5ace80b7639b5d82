#pragma once

#include "client/work/thread_pool.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

namespace vh::render {

// Costs are in any unit that the user of a plan chooses. The defaults suit nanoseconds.
struct SchedulePolicy {
    double minTotalCost = 30000;  // below this no worker is woken
    double costPerWorker = 40000;
    double chunkCost = 10000;
};

// Cuts items of very different cost into chunks of about equal cost, and decides how many threads the whole
// is worth. Each item is handled once, whatever that number is.
class WorkPlan {
  public:
    // Calls body(first, end) for all of [0, count), and returns when all are done.
    void run(client::ThreadPool& pool, std::size_t count, auto&& costOf, auto&& body) {
        bounds.assign(1, 0);
        double total = 0, open = 0;
        for (std::uint32_t item = 0; item < count; ++item) {
            const double cost = std::max<double>(0, costOf(item));
            total += cost;
            open += cost;
            if (item + 1 < count && (open < policy.chunkCost || bounds.size() > mostChunks)) continue;
            bounds.push_back(item + 1);
            open = 0;
        }
        const double wanted = total < policy.minTotalCost ? 1 : std::ceil(total / policy.costPerWorker);
        const double most = std::min<double>(pool.threads(), static_cast<double>(bounds.size() - 1));
        workers = static_cast<unsigned>(std::max(1.0, std::min(wanted, most)));
        pool.parallelChunks(bounds, workers, body);
    }

    SchedulePolicy policy;
    unsigned workers = 1;  // of the last run

  private:
    static constexpr std::size_t mostChunks = 65536;

    std::vector<std::uint32_t> bounds;
};

}  // namespace vh::render
