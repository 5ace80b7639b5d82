#pragma once

#include <atomic>
#include <future>
#include <memory>
#include <string>

namespace vh::hpi {
class Vfs;
}
namespace vh::tnt {
struct Map;
}

namespace vh::client {

// Generates maps for the preview without holding up a frame. It has at most one thread, and only the newest
// request counts: a new one stops the map that is being made. Ids that differ only in their names are one
// map.
class MapRoller {
  public:
    struct Rolled {
        std::shared_ptr<const tnt::Map> map;  // With its minimap. Null after a failure.
        std::string error;
    };

    explicit MapRoller(const hpi::Vfs& dataSet) : data(dataSet) {}
    ~MapRoller() { stop(); }

    // Call it every frame until it returns the map of this id.
    const Rolled* roll(const std::string& mapId);
    // Returns why this map could not be made; nothing if it could, or has not been tried.
    std::string errorOf(const std::string& mapId) const;
    // Tells the thread that its map is no longer wanted, without waiting for it.
    void cancel();
    // The thread no longer reads the data set when this returns.
    void stop();

  private:
    const hpi::Vfs& data;
    std::future<Rolled> running;
    std::shared_ptr<std::atomic<bool>> cancelled;
    std::string runningKey, doneKey;
    Rolled done;
};

}  // namespace vh::client
