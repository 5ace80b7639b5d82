#pragma once

#include "sim/world/navigator/routes.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// A deficit round robin: jobs take turns of equal work, and a turn that the budget cuts short goes on in the
// next tick. Only a few jobs rotate at a time, since a budget spread over all of them would finish none.
namespace vh::sim::nav {

struct Turn {
    FieldId serial = noField;
    std::int64_t deficit = 0;  // What the job may still spend. It is negative after an overrun.
};

struct TurnResult {
    std::uint64_t work = 0;
    bool wantsMore = false;
};

constexpr std::int64_t turnQuantum = 32'768;

// Calls step(serial, allowance) for the jobs, which are ascending by serial, until none wants more or the
// budget is spent. Returns what is left of the budget.
template <class Step>
std::uint64_t navDrr(std::span<Turn> jobs, std::size_t width, NavCursor& cursor, std::uint64_t budget,
                     Step&& step) {
    // Returns whether the job stays in the rotation.
    const auto takeTurn = [&](Turn& job, bool resumed) {
        if (!resumed) job.deficit = std::min(job.deficit + turnQuantum, 2 * turnQuantum);
        if (job.deficit <= 0) return true;
        const TurnResult result = step(job.serial, std::min(static_cast<std::uint64_t>(job.deficit), budget));
        budget -= std::min(result.work, budget);
        job.deficit -= static_cast<std::int64_t>(result.work);
        const bool stays = result.work > 0 && result.wantsMore;
        if (result.work > 0) cursor = {job.serial, stays && job.deficit > 0 && budget == 0};
        if (!stays) job.deficit = 0;
        return stays;
    };

    std::vector<Turn*> active;
    for (std::size_t admitted = 0; budget > 0;) {
        while (active.size() < width && admitted < jobs.size()) active.push_back(&jobs[admitted++]);
        if (active.empty()) break;

        const auto comesNext = [&](const Turn* job) {
            return cursor.resume ? job->serial >= cursor.last : job->serial > cursor.last;
        };
        const std::size_t first =
            at(std::ranges::find_if(active, comesNext) - active.begin()) % active.size();
        const bool resumed = cursor.resume && active[first]->serial == cursor.last;
        cursor.resume = false;
        for (std::size_t i = 0; i < active.size() && budget > 0; ++i) {
            Turn*& job = active[(first + i) % active.size()];
            if (!takeTurn(*job, resumed && i == 0)) job = nullptr;
        }
        std::erase(active, nullptr);
    }
    return budget;
}

}  // namespace vh::sim::nav
