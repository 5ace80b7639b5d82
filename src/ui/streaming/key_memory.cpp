/*
 * Takes requests about the stream key from the main thread to a worker, and brings the store's
 * answers back. Each request is an `Op`: `enqueue` puts it in `queue`, the worker carries it out
 * with the mutex unlocked and moves the same object to `results`, and `poll` applies it. The mutex
 * guards the two deques and the two flags. The other state, such as `settled` and `fingerprint`,
 * is used by the main thread alone and needs no lock.
 */
#include "ui/streaming/key_memory.h"

#include "base/digest.h"

#include <condition_variable>
#include <deque>
#include <mutex>

namespace vh {
namespace {

using Loaded = credstore::Store::Loaded;

// The digest shows whether the key has changed without a second copy of it. An empty key has a
// digest too, which differs from having no fingerprint.
std::uint64_t fingerprintOf(const Secret& key) {
    Digest digest;
    digest.absorbBytes(viewOf(key.view()));
    return digest.value();
}

}  // namespace

std::shared_ptr<credstore::Store> streamKeyStore() {
    return credstore::system({"ZE Ruzeze", "YouTube stream key"});
}

// A request, and later its answer.
struct StreamKeyMemory::Op {
    enum Kind { Probe, ProbeAndLoad, Save, Erase };

    Kind kind;
    Secret key = {};
    std::uint64_t generation = 0;

    std::string reason = {};
    std::optional<Loaded> loaded = {};
    bool failed = false;

    bool writes() const { return kind == Save || kind == Erase; }

    // Runs on the worker without the lock. A written key is cleared, so the answer does not carry
    // it back.
    void carryOut(credstore::Store& store) {
        if (writes()) {
            failed = !(kind == Save ? store.store(key) : store.erase());
            key.clear();
            return;
        }
        reason = store.probe();
        if (reason.empty() && kind == ProbeAndLoad) loaded = store.load(key);
    }
};

struct StreamKeyMemory::Shared {
    std::shared_ptr<credstore::Store> store;
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Op> queue, results;
    bool working = false, stop = false;

    // `working` covers the time when a request has left `queue` but is not yet in `results`.
    bool idle() const { return queue.empty() && !working; }

    void run() {
        std::unique_lock lock(mutex);
        for (;;) {
            changed.wait(lock, [this] { return stop || !queue.empty(); });
            // Only `stop` ends the wait with an empty queue, so what is still queued gets its turn
            // first.
            if (queue.empty()) return;
            Op op = std::move(queue.front());
            queue.pop_front();
            // After `stop`, checks are dropped because nobody will read them, but writes are still
            // done.
            if (!stop || op.writes()) {
                working = true;
                lock.unlock();
                op.carryOut(*store);
                lock.lock();
                working = false;
                results.push_back(std::move(op));
            }
            // Wakes `waitIdle`, which waits on the same condition variable.
            changed.notify_all();
        }
    }
};

StreamKeyMemory::StreamKeyMemory(std::shared_ptr<credstore::Store> store, bool remember)
    : shared(std::make_shared<Shared>()), remembering(remember) {
    shared->store = std::move(store);
}

StreamKeyMemory::~StreamKeyMemory() {
    if (!worker.joinable()) return;
    {
        const std::scoped_lock lock(shared->mutex);
        shared->stop = true;
        shared->results.clear();
    }
    shared->changed.notify_all();
    if (!waitIdle(std::chrono::seconds(3))) shared->store->cancel();
    // Joining a worker that is still blocked would block here too. A detached one keeps `Shared`
    // alive through its own pointer.
    if (waitIdle(std::chrono::seconds(1))) worker.join();
    else worker.detach();
}

std::string StreamKeyMemory::storeName() const { return shared->store->name(); }

bool StreamKeyMemory::keepsKey() const {
    return storeState == StoreState::Ready && remembering && settled && fingerprint;
}

bool StreamKeyMemory::busy() const {
    const std::scoped_lock lock(shared->mutex);
    // Answers not yet polled count as well, since the state does not show them yet.
    return !shared->idle() || !shared->results.empty();
}

bool StreamKeyMemory::waitIdle(std::chrono::milliseconds patience) {
    std::unique_lock lock(shared->mutex);
    return shared->changed.wait_for(lock, patience, [this] { return shared->idle(); });
}

void StreamKeyMemory::check() {
    // A ready store is asked again only while a remembered key is still to be loaded; an
    // unavailable one is asked each time.
    const bool loads = remembering && !settled;
    if (storeState == StoreState::Checking || (storeState == StoreState::Ready && !loads)) return;
    storeState = StoreState::Checking;
    enqueue({loads ? Op::ProbeAndLoad : Op::Probe});
}

bool StreamKeyMemory::setRemember(bool on, const Secret& key) {
    if (storeState != StoreState::Ready) return false;
    if (remembering == on) return true;
    remembering = on;
    settled = true;
    // Has to rise before `write`, which stamps the request with it.
    ++generation;
    write(on ? key : Secret());
    // Comes after `write`, which sets the fingerprint.
    if (!on) fingerprint.reset();
    return true;
}

void StreamKeyMemory::sync(const Secret& key) {
    // A missing fingerprint equals no digest, so after a failed write the next call tries again.
    if (remembering && settled && storeState != StoreState::Unavailable && fingerprint != fingerprintOf(key))
        write(key);
}

void StreamKeyMemory::write(const Secret& key) {
    enqueue({key.empty() ? Op::Erase : Op::Save, key});
    fingerprint = fingerprintOf(key);
}

void StreamKeyMemory::enqueue(Op op) {
    op.generation = generation;
    const std::scoped_lock lock(shared->mutex);
    shared->queue.push_back(std::move(op));
    if (!worker.joinable()) worker = std::thread(&Shared::run, shared);
    shared->changed.notify_all();
}

void StreamKeyMemory::poll(Secret& key) {
    std::deque<Op> results;
    {
        const std::scoped_lock lock(shared->mutex);
        results.swap(shared->results);
    }
    for (const Op& done : results) {
        if (!done.writes()) applyCheck(done, key);
        if (done.failed) applyFailedWrite(done);
    }
}

void StreamKeyMemory::applyCheck(const Op& done, Secret& key) {
    reason = done.reason;
    storeState = reason.empty() ? StoreState::Ready : StoreState::Unavailable;
    if (done.loaded == Loaded::Failed) error = storeName() + " DID NOT RETURN THE KEY";
    if (!done.loaded || done.loaded == Loaded::Failed) return;
    // A failed load returns above and leaves this false, so a later `check` loads again.
    settled = true;
    if (done.generation != generation || !remembering || !key.empty()) return;
    key = done.key;
    fingerprint = fingerprintOf(key);
}

void StreamKeyMemory::applyFailedWrite(const Op& done) {
    error = storeName() + (done.kind == Op::Save ? " DID NOT SAVE THE KEY" : " DID NOT DELETE THE KEY");
    fingerprint.reset();
    // The key is still stored, and the box must not say otherwise.
    if (done.kind == Op::Erase && done.generation == generation) remembering = true;
}

}  // namespace vh
