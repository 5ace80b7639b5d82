#pragma once

#include "client/terrain/chunk_composer.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace vh::terrain {

// The thread that composes chunks, the most urgent first. It rests while eight of them wait for their upload,
// since each can hold four megabytes.
class ChunkWorker {
  public:
    explicit ChunkWorker(Compositor& compositor) : composer(compositor), thread([this] { work(); }) {}
    ~ChunkWorker();

    void add(ChunkJob job);
    // Appends the composed jobs to `ready`, which counts as waiting until `setWaiting` says otherwise.
    void takeFinished(std::vector<ChunkJob>& ready);
    void setWaiting(std::size_t readyJobs);
    // Forgets the queued and the composed jobs whose tickets are cancelled.
    void dropCancelled();
    // Frees the reduced tiles, unless there is work to do.
    void askToDropMips();
    // Waits for the job in hand and frees the reduced tiles. All tickets must be cancelled.
    void reset();

    std::uint64_t composedJobs() const { return composed; }
    std::uint64_t mipBytes() const { return composer.mipBytes(); }

  private:
    static constexpr std::size_t mostWaiting = 8;

    void work();
    bool canCompose() const { return !queued.empty() && finished.size() + waiting < mostWaiting; }
    ChunkJob takeMostUrgent();
    void compose(ChunkJob& job);

    ChunkComposer composer;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<ChunkJob> queued;
    std::vector<ChunkJob> finished;
    std::size_t waiting = 0;
    bool busy = false;
    bool dropMips = false;
    bool stop = false;
    std::atomic<std::uint64_t> composed = 0;
    std::thread thread;
};

}  // namespace vh::terrain
