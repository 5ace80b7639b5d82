/*
 * Joins the devices, the transmitter and the receiver in one polled step. `update` first opens or
 * closes the devices, then reads the microphone, sends, tops up the output and expires what the
 * receiver holds. Between updates, `push` relies on the `inRoom` that the last one left behind.
 */
#include "media/voice/voice_engine.h"

#include "platform/wall_clock.h"

#include <SDL_audio.h>
#include <algorithm>
#include <array>
#include <utility>

namespace vh {
namespace {

constexpr int mostMicGain = 400;
constexpr std::size_t captureChunk = 4096;
constexpr double bytesPerMs = voice::rate * sizeof(float) / 1000.0;
constexpr int mostFramesAtOnce = 8;

}  // namespace

void VoiceEngine::configure(voice::Config wanted) {
    wanted.activationLevel = std::clamp(wanted.activationLevel, 0, 100);
    wanted.micGain = std::clamp(wanted.micGain, 0, mostMicGain);
    // The comparison follows the clamping, so asking for a gain of 500 again, when 400 is stored,
    // does not choose the devices anew.
    if (wanted == config) return;
    config = std::move(wanted);
    if (!config.enabled) {
        closeMicrophone();
        out.close();
        transmitter.abort();
        receiver.clear();
    }
    mic.choose(config.micName, clock.ms());
    out.choose(config.outName, clock.ms());
}

void VoiceEngine::push(Incoming packet) {
    if (config.enabled && inRoom) receiver.push(std::move(packet), clock.ms());
}

void VoiceEngine::update(bool room, bool talk, const voice::OnFrame& onFrame) {
    const std::uint64_t nowMs = clock.ms();
    inRoom = room;
    if (!room) receiver.clear();
    const bool micAllowed = config.enabled && config.micEnabled;
    const bool sending = talk && micAllowed && room;

    if (micAllowed && (room || monitoring)) mic.keepOpen(nowMs);
    else closeMicrophone();
    if (config.enabled && room) out.keepOpen(nowMs);
    else out.close();

    // Monitoring reads the microphone too, but `pump` gets only `sending`, so those samples move
    // nothing but the level.
    listen(sending || monitoring);
    transmitter.pump(config, sending, onFrame);
    play(nowMs);
    receiver.expire(nowMs);
}

std::vector<voice::Speaker> VoiceEngine::speaking() const { return receiver.speaking(clock.ms()); }

const char* VoiceEngine::note(Device state) {
    if (state == Device::NotFound) return "NOT FOUND - USING DEFAULT";
    if (state == Device::Lost) return "DEVICE LOST - USING DEFAULT";
    return state == Device::Unavailable ? "UNAVAILABLE" : "";
}

void VoiceEngine::closeMicrophone() {
    mic.close();
    capturingOpen = 0;
    transmitter.dropBacklog();
    transmitter.dropLevel();
}

void VoiceEngine::listen(bool wanted) {
    if (!wanted || mic.id() == 0) {
        if (std::exchange(capturingOpen, 0) != 0 && mic.id() != 0) SDL_PauseAudioDevice(mic.id(), 1);
        return transmitter.fadeLevel();
    }
    // The numbers differ after a pause, which leaves 0, and also when `mic.opens()` has changed;
    // both call for a fresh start.
    if (std::exchange(capturingOpen, mic.opens()) != mic.opens()) {
        // What was said before the key went down is nobody's business.
        SDL_ClearQueuedAudio(mic.id());
        transmitter.dropBacklog();
        SDL_PauseAudioDevice(mic.id(), 0);
    }
    std::array<float, captureChunk> chunk;
    while (const Uint32 bytes = SDL_DequeueAudio(mic.id(), chunk.data(), sizeof chunk))
        transmitter.capture({chunk.data(), bytes / sizeof(float)});
}

void VoiceEngine::play(std::uint64_t nowMs) {
    // This comes before the check of the device because it measures the time between calls.
    // Skipped while the output is closed, it would later take the whole closure for one long gap.
    const double wantedBytes = reserve.neededMs(nowMs) * bytesPerMs;
    if (out.id() == 0) return;
    voice::Samples mix;
    // The limit also ends the loop if queueing fails and the size never grows.
    for (int i = 0; i < mostFramesAtOnce && SDL_GetQueuedAudioSize(out.id()) < wantedBytes; ++i) {
        if (!receiver.mixFrame(mix, config.outVolume)) return;
        SDL_QueueAudio(out.id(), mix.data(), sizeof mix);
    }
}

}  // namespace vh
