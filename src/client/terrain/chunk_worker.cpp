/*
 * Composes chunks on a thread of its own, in `work`. Jobs go in through `add`, wait in `queued`,
 * and come back through `takeFinished`. The mutex guards both lists and the flags, but is released
 * while the composer runs, so that callers need not wait for a compose. The one condition variable
 * wakes the worker for new work and also wakes `reset` when the worker falls idle.
 */
#include "client/terrain/chunk_worker.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <optional>
#include <utility>

namespace vh::terrain {

ChunkWorker::~ChunkWorker() {
    {
        // Set under the lock, so the worker cannot miss it between testing its condition and going
        // to sleep. A compose under way is finished before the join; queued jobs are abandoned.
        const std::lock_guard lock(mutex);
        stop = true;
    }
    changed.notify_all();
    thread.join();
}

void ChunkWorker::add(ChunkJob job) {
    const std::lock_guard lock(mutex);
    queued.push_back(std::move(job));
    changed.notify_all();
}

void ChunkWorker::takeFinished(std::vector<ChunkJob>& ready) {
    const std::lock_guard lock(mutex);
    std::ranges::move(finished, std::back_inserter(ready));
    finished.clear();
    // Counts everything in `ready`, including jobs that the caller had not yet used up.
    waiting = ready.size();
}

void ChunkWorker::setWaiting(std::size_t readyJobs) {
    const std::lock_guard lock(mutex);
    waiting = readyJobs;
    changed.notify_all();
}

void ChunkWorker::dropCancelled() {
    const std::lock_guard lock(mutex);
    std::erase_if(queued, std::mem_fn(&ChunkJob::cancelled));
    std::erase_if(finished, std::mem_fn(&ChunkJob::cancelled));
    changed.notify_all();
}

void ChunkWorker::askToDropMips() {
    const std::lock_guard lock(mutex);
    dropMips = true;
    changed.notify_all();
}

void ChunkWorker::reset() {
    dropCancelled();
    std::unique_lock lock(mutex);
    // The composer has no lock of its own. With `busy` false and the mutex held, the worker cannot
    // be inside it.
    changed.wait(lock, [this] { return !busy; });
    composer.dropMips();
}

void ChunkWorker::work() {
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return stop || dropMips || canCompose(); });
        if (stop) return;
        // Noted before a job is taken: the mips are dropped only if nothing was queued, and
        // otherwise the request lapses.
        const bool idle = queued.empty();
        std::optional<ChunkJob> job;
        if (canCompose()) job = takeMostUrgent();
        dropMips = false;
        busy = true;
        lock.unlock();

        if (job) compose(*job);
        if (idle) composer.dropMips();

        lock.lock();
        // A job cancelled during its compose is dropped here, as `dropCancelled` could not see it
        // in either list.
        if (job && !job->cancelled()) finished.push_back(std::move(*job));
        busy = false;
        changed.notify_all();
    }
}

ChunkJob ChunkWorker::takeMostUrgent() {
    const auto best = std::ranges::min_element(queued, {}, [](const ChunkJob& job) {
        // Priorities are read at the moment of choosing, so changes made after the request still
        // count. Equal ones go in order of request. The queue must not be empty.
        return std::pair(job.ticket->priority.load(std::memory_order_relaxed), job.sequence);
    });
    ChunkJob job = std::move(*best);
    queued.erase(best);
    return job;
}

void ChunkWorker::compose(ChunkJob& job) {
    // An exception that left the thread would end the whole program.
    try {
        composer.compose(job);
    } catch (const std::exception&) {
        // Out of memory. The job goes back without texels, which frees its chunk to be asked for again.
    }
    ++composed;
}

}  // namespace vh::terrain
