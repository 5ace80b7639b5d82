#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

struct SDL_AudioSpec;

// The one place that knows which output the player chose and how it is opened. Main thread only.
namespace vh {

// An open device of SDL, or none. It is closed with its handle: SDL gives the id of a closed device to the
// next one that opens, so a kept id would soon name somebody else's.
class AudioDevice {
  public:
    AudioDevice() = default;
    explicit AudioDevice(std::uint32_t sdlId) : device(sdlId) {}
    AudioDevice(AudioDevice&& other) noexcept : device(std::exchange(other.device, 0)) {}
    AudioDevice& operator=(AudioDevice&& other) noexcept;
    ~AudioDevice() { close(); }

    explicit operator bool() const { return device != 0; }
    std::uint32_t id() const { return device; }
    // A device opens paused.
    void start() const;
    // Waits for a callback that is running.
    void close();

    // While it is locked its callback does not run; without a device both do nothing. For std::scoped_lock.
    void lock() const;
    void unlock() const;

  private:
    std::uint32_t device = 0;
};

// Starts SDL's audio unless it runs; false when it cannot. Nobody else may start it: SDL counts the starts in
// one byte, and the 257th closes every open device.
bool startAudio();

// Notes once how many channels each output has. Some systems no longer tell after a device has been opened.
void initAudioCaps();
// The number of channels, 1 to 8, to ask of the chosen output.
int detectOutputChannels();

// The name of the chosen output; empty for the system's default.
const std::string& currentAudioDevice();
// Chooses that output if it is present, and the system's default if not.
void setAudioDevice(const std::string& name);

enum class AudioDirection : std::uint8_t { Playback, Capture };
std::vector<std::string> listAudioDevices(AudioDirection direction);

// Opens the chosen output. If that fails the choice is forgotten and the system's default is opened. Without
// any the handle is empty, which is reported once. `obtained` may be null.
AudioDevice openAudioDevice(const SDL_AudioSpec& desired, SDL_AudioSpec* obtained, int allowedChanges);

}  // namespace vh
