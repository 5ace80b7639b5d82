/*
 * Keeps the name of one chosen output, learns how many channels the outputs have, and opens SDL
 * devices with a fallback to the system default. The functions share one static record, so what
 * setAudioDevice stores steers both detectOutputChannels and openAudioDevice. Channel counts come
 * from a snapshot that setAudioDevice and detectOutputChannels take first if it has not been taken
 * yet. The count for the current choice is then cached until the choice changes. A chosen output
 * that fails to open is dropped from the record, so later calls go straight to the default.
 */
#include "media/audio/device.h"

#include "base/report.h"
#include "media/audio/speakers.h"

#include <SDL.h>
#include <algorithm>
#include <map>
#include <optional>

namespace vh {

namespace {

constexpr int usualChannels = 2;

struct Outputs {
    std::string chosen;
    // Empty until detectOutputChannels works it out, and emptied again when another output is
    // chosen.
    std::optional<int> chosenChannels;
    bool capsTaken = false;
    int defaultCaps = 0;  // 0: the system does not tell
    std::map<std::string, int> caps;
};

Outputs& outputs() {
    static Outputs state;
    return state;
}

int channelsOf(const SDL_AudioSpec& spec) { return std::min<int>(spec.channels, audio::maxChannels); }

// The outputs that are present now and tell their channels.
std::map<std::string, int> readCaps() {
    std::map<std::string, int> caps;
    const int count = SDL_GetNumAudioDevices(0);
    for (int index = 0; index < count; ++index) {
        const char* const name = SDL_GetAudioDeviceName(index, 0);
        SDL_AudioSpec spec{};
        // An output that does not tell is left out rather than stored as 0, so a missing key means
        // "unknown" to channelsOfChosen. Of two outputs with the same name the later one counts.
        if (name && SDL_GetAudioDeviceSpec(index, 0, &spec) == 0 && spec.channels != 0)
            caps[name] = channelsOf(spec);
    }
    return caps;
}

// Asks the snapshot first. A name that is not in it may have been plugged in since, so the outputs
// are read once more; if that tells nothing either, stereo is assumed. The fresh reading is not
// stored in the snapshot.
int channelsOfChosen(const Outputs& state) {
    if (state.chosen.empty()) return state.defaultCaps > 0 ? state.defaultCaps : usualChannels;
    if (const auto known = state.caps.find(state.chosen); known != state.caps.end()) return known->second;
    const std::map<std::string, int> now = readCaps();
    const auto pluggedIn = now.find(state.chosen);
    return pluggedIn != now.end() ? pluggedIn->second : usualChannels;
}

void choose(const std::string& name) {
    Outputs& state = outputs();
    // The cached count belongs to the old name. Choosing the same name again keeps it.
    if (state.chosen != name) state.chosenChannels.reset();
    state.chosen = name;
}

AudioDevice openChosenOrDefault(const SDL_AudioSpec& desired, SDL_AudioSpec* obtained, int allowedChanges) {
    if (!startAudio()) return {};
    // SDL answers -1 when it cannot list the outputs although one may still open, so exactly 0
    // ends the attempt.
    if (SDL_GetNumAudioDevices(0) == 0) {
        SDL_SetError("No active audio device");
        return {};
    }
    const auto open = [&](const char* name) {
        return AudioDevice(SDL_OpenAudioDevice(name, 0, &desired, obtained, allowedChanges));
    };
    if (const std::string& chosen = outputs().chosen; !chosen.empty()) {
        if (AudioDevice device = open(chosen.c_str())) return device;
        logLine("audio: device '%s' failed to open -- falling back to system default", chosen.c_str());
        // The log line has to come first: `chosen` refers to the very string that this empties.
        choose({});
    }
    return open(nullptr);
}

}  // namespace

AudioDevice& AudioDevice::operator=(AudioDevice&& other) noexcept {
    // Without this test a move onto itself would close the device that it should keep.
    if (this != &other) {
        close();
        device = std::exchange(other.device, 0);
    }
    return *this;
}

void AudioDevice::start() const {
    if (device) SDL_PauseAudioDevice(device, 0);
}

void AudioDevice::close() {
    // The id is cleared as it is handed over, so a second close, or the destructor after a close,
    // does nothing.
    if (device) SDL_CloseAudioDevice(std::exchange(device, 0));
}

void AudioDevice::lock() const {
    if (device) SDL_LockAudioDevice(device);
}

void AudioDevice::unlock() const {
    if (device) SDL_UnlockAudioDevice(device);
}

bool startAudio() { return SDL_WasInit(SDL_INIT_AUDIO) != 0 || SDL_InitSubSystem(SDL_INIT_AUDIO) == 0; }

void initAudioCaps() {
    Outputs& state = outputs();
    // The flag is set even when audio does not start, so there is no second attempt. The counts
    // then stay unknown.
    if (std::exchange(state.capsTaken, true) || !startAudio()) return;
    SDL_AudioSpec spec{};
    if (SDL_GetNumAudioDevices(0) != 0 && SDL_GetDefaultAudioInfo(nullptr, &spec, 0) == 0)
        state.defaultCaps = channelsOf(spec);
    state.caps = readCaps();
    logLine("audio: capability snapshot -- default=%d, %d device(s)", state.defaultCaps,
            static_cast<int>(state.caps.size()));
}

int detectOutputChannels() {
    Outputs& state = outputs();
    if (!state.chosenChannels) {
        initAudioCaps();
        state.chosenChannels = channelsOfChosen(state);
        logLine("audio: %d output channels on %s", *state.chosenChannels,
                state.chosen.empty() ? "system default" : state.chosen.c_str());
    }
    return *state.chosenChannels;
}

const std::string& currentAudioDevice() { return outputs().chosen; }

void setAudioDevice(const std::string& name) {
    initAudioCaps();
    if (name.empty() || std::ranges::count(listAudioDevices(AudioDirection::Playback), name) != 0)
        return choose(name);
    logLine("audio: chosen device '%s' not present -- using system default", name.c_str());
    choose({});
}

std::vector<std::string> listAudioDevices(AudioDirection direction) {
    std::vector<std::string> names;
    if (!startAudio()) return names;
    const int capture = direction == AudioDirection::Capture;
    const int count = SDL_GetNumAudioDevices(capture);
    // Names that SDL cannot give are skipped, so a position in the result need not be SDL's device
    // index.
    for (int index = 0; index < count; ++index)
        if (const char* const name = SDL_GetAudioDeviceName(index, capture)) names.emplace_back(name);
    return names;
}

AudioDevice openAudioDevice(const SDL_AudioSpec& desired, SDL_AudioSpec* obtained, int allowedChanges) {
    AudioDevice device = openChosenOrDefault(desired, obtained, allowedChanges);
    if (!device) reportOnce("audio: no output device -- running without sound");
    return device;
}

}  // namespace vh
