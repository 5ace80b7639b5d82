#pragma once

#include "platform/credentials/store.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <utility>

namespace vh {

// The system's store for the stream key.
std::shared_ptr<credstore::Store> streamKeyStore();

// Keeps the stream key in a password store while the player wants that. The store may block, so a thread of
// its own talks to it, and `poll` brings the answers. All calls are for the main thread.
class StreamKeyMemory {
  public:
    enum class StoreState { Unprobed, Checking, Ready, Unavailable };

    // The store is not touched before the first request.
    StreamKeyMemory(std::shared_ptr<credstore::Store> store, bool remember);
    StreamKeyMemory(const StreamKeyMemory&) = delete;
    StreamKeyMemory& operator=(const StreamKeyMemory&) = delete;
    // Lets waiting changes reach the store, but gives up after four seconds.
    ~StreamKeyMemory();

    bool remember() const { return remembering; }
    StoreState state() const { return storeState; }
    const std::string& unavailableReason() const { return reason; }
    std::string storeName() const;
    // True while the store is known to follow the key, so not after a failure or before the key is loaded.
    bool keepsKey() const;
    // True while a request or its answer is under way.
    bool busy() const;

    // Has the store probed, and the key loaded if it is remembered, unless both are done.
    void check();
    // Applies the answers that have come. A loaded key goes into `key` unless the player has typed one.
    void poll(Secret& key);
    // Stores or erases the key. False, without any effect, while the store is not ready.
    bool setRemember(bool on, const Secret& key);
    // Stores the key if it is remembered and has changed.
    void sync(const Secret& key);
    // Returns the text of the last failure, once.
    std::string takeError() { return std::exchange(error, {}); }
    // False if the store is still at work after that time.
    bool waitIdle(std::chrono::milliseconds patience);

  private:
    struct Op;
    struct Shared;

    void write(const Secret& key);
    void enqueue(Op op);
    void applyCheck(const Op& done, Secret& key);
    void applyFailedWrite(const Op& done);

    std::shared_ptr<Shared> shared;  // The worker holds it too, and may outlive this.
    std::thread worker;

    bool remembering;
    StoreState storeState = StoreState::Unprobed;
    std::string reason, error;
    // Nothing is written until the stored key has been seen or the player has chosen: an empty field would
    // erase a key that has only not been loaded yet.
    bool settled = false;
    std::optional<std::uint64_t> fingerprint;  // Of the key that the store has or is about to get.
    std::uint64_t generation = 0;  // Counts the player's choices; answers to older ones are stale.
};

}  // namespace vh
