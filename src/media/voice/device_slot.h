#pragma once

#include "media/audio/device.h"

#include <cstdint>
#include <string>

namespace vh::voice {

enum class DeviceState {
    Closed,
    Open,
    NotFound,  // the system's default stands in for a device that was missing
    Lost,      // the system's default stands in for a device that vanished while it was open
    Unavailable
};

// The microphone or the voice output. It falls back to the system's default when the wanted device is gone,
// and returns to it when it is back. Samples are queued, so no callback runs.
class DeviceSlot {
  public:
    explicit DeviceSlot(AudioDirection way) : direction(way) {}

    // Names the wanted device, and moves to it at once unless the slot is closed.
    void choose(const std::string& deviceName, std::uint64_t nowMs);
    // Call it every frame while the device is needed.
    void keepOpen(std::uint64_t nowMs);
    void close();

    // SDL's id, or 0 while nothing is open. An output plays from the start; a microphone opens paused.
    std::uint32_t id() const { return device.id(); }
    DeviceState state() const { return status; }
    // Counts the attempts to open, so that a user can tell that the device is a new one.
    int opens() const { return attempts; }

  private:
    void open(DeviceState onFallback, std::uint64_t nowMs);
    AudioDevice openByName(const char* deviceName) const;
    bool wantedIsListed() const;
    const char* role() const;

    AudioDirection direction;
    AudioDevice device;
    std::string name;
    DeviceState status = DeviceState::Closed;
    std::uint64_t retryAtMs = 0;
    int attempts = 0;
};

}  // namespace vh::voice
