/*
 * Keeps one audio device open through regular calls of keepOpen. Choosing a name, losing the
 * device and finding the wanted one again all lead to the same open function, which tries the
 * wanted device, then the default, and records the outcome as the state. A retry time spaces out
 * attempts and searches.
 */
#include "media/voice/device_slot.h"

#include "base/report.h"
#include "media/voice/codec.h"

#include <SDL_audio.h>
#include <algorithm>

namespace vh::voice {
namespace {

constexpr std::uint64_t retryMs = 2000;

}  // namespace

void DeviceSlot::choose(const std::string& deviceName, std::uint64_t nowMs) {
    if (deviceName == name) return;
    name = deviceName;
    // A closed slot only remembers the name; the next keepOpen uses it.
    if (status != DeviceState::Closed) open(DeviceState::NotFound, nowMs);
}

void DeviceSlot::keepOpen(std::uint64_t nowMs) {
    // A closed slot opens without delay. Otherwise nothing is checked until two seconds after the
    // last attempt, not even for a disconnection.
    if (status != DeviceState::Closed && nowMs < retryAtMs) return;
    if (!device) return open(DeviceState::NotFound, nowMs);
    if (SDL_GetAudioDeviceStatus(id()) == SDL_AUDIO_STOPPED) {
        logLine("voice: %s disconnected", role());
        return open(DeviceState::Lost, nowMs);
    }
    // Beyond this point a default stands in for a named device, which is looked for every two
    // seconds.
    if (status == DeviceState::Open || name.empty()) return;
    retryAtMs = nowMs + retryMs;
    if (wantedIsListed()) open(DeviceState::NotFound, nowMs);
}

void DeviceSlot::close() {
    device.close();
    status = DeviceState::Closed;
}

void DeviceSlot::open(DeviceState onFallback, std::uint64_t nowMs) {
    // Read before the state is overwritten, so that repeated failures are logged once.
    const bool failedBefore = status == DeviceState::Unavailable;
    device.close();
    ++attempts;
    retryAtMs = nowMs + retryMs;
    status = DeviceState::Unavailable;
    if (!startAudio()) return;

    if (wantedIsListed()) device = openByName(name.c_str());
    // With no name the default is what was wanted, so it counts as a fallback only after a loss.
    const bool fallsBack = !device && (!name.empty() || onFallback == DeviceState::Lost);
    if (!device) device = openByName(nullptr);
    if (!device) {
        if (!failedBefore) logLine("voice: cannot open the %s: %s", role(), SDL_GetError());
        return;
    }
    status = fallsBack ? onFallback : DeviceState::Open;
    if (fallsBack)
        logLine("voice: %s '%s' %s -- using the system default", role(), name.c_str(),
                status == DeviceState::Lost ? "was lost" : "is not present");
    // SDL opens devices paused.
    if (direction == AudioDirection::Playback) device.start();
}

AudioDevice DeviceSlot::openByName(const char* deviceName) const {
    SDL_AudioSpec format{};
    format.freq = rate;
    format.format = AUDIO_F32SYS;
    format.channels = 1;
    format.samples = frameSamples;
    // With no callback set, SDL queues the samples. Allowing no changes makes it convert to this
    // format itself.
    return AudioDevice(
        SDL_OpenAudioDevice(deviceName, direction == AudioDirection::Capture, &format, nullptr, 0));
}

bool DeviceSlot::wantedIsListed() const {
    return !name.empty() && std::ranges::count(listAudioDevices(direction), name) != 0;
}

const char* DeviceSlot::role() const {
    return direction == AudioDirection::Capture ? "microphone" : "voice output";
}

}  // namespace vh::voice
