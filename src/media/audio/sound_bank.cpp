/*
 * Lists the WAV files of a data set by name, decodes each on first use and starts them as voices
 * of a mixer that runs on the audio device's thread. The main thread works out pan and volume,
 * then hands the voice over under the device lock, which SDL also holds during its callback.
 * Voices point straight at the samples in the map of sounds, so an entry that plays must not be
 * replaced or cleared; this is why init stops the voices before it empties the map.
 */
#include "media/audio/sound_bank.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/optional_file.h"
#include "data/archives/virtual_path.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>

namespace vh::audio {

namespace {

constexpr int blockFrames = 1024;
constexpr std::string_view soundExtension = ".wav";

}  // namespace

Pan Listener::panOf(float x, float z) const {
    const float dx = x - centreX, dz = z - centreZ;
    // The distance to the view's rectangle, 0 inside it. With half sizes of 400 and 300, a sound
    // 300 units beyond one edge has a nearness of 1 - 300 / 600 = 0.5 and, squared, a gain of
    // 0.25.
    const float outside =
        std::hypot(std::max(std::abs(dx) - halfWidth, 0.0F), std::max(std::abs(dz) - halfHeight, 0.0F));
    const float nearness = std::clamp(1 - outside / (2 * std::min(halfWidth, halfHeight)), 0.0F, 1.0F);
    return {std::clamp(dx / halfWidth, -1.0F, 1.0F), std::clamp(dz / halfHeight, -1.0F, 1.0F),
            nearness * nearness};
}

std::optional<Pcm> loadSound(const hpi::Vfs& data, const std::string& path) {
    // A missing file counts as size 0 here and is left to readOptional.
    if (data.sizeOf(path).value_or(0) > maxSoundBytes) {
        data.reportDamaged(path, "the sound is too long");
        return std::nullopt;
    }
    return hpi::readOptional(data, path, [](const Bytes& file) {
        std::string fault;
        std::optional<Pcm> pcm = readWav(file, &fault);
        if (!pcm) throw std::runtime_error(fault);
        // Only rates above outputRate are brought down. Slower sounds keep theirs, and the
        // cursor's smaller step makes up for it when they play.
        if (!convert(*pcm, std::min(pcm->rate, outputRate), pcm->channels))
            throw std::runtime_error(SDL_GetError());
        return std::move(*pcm);
    });
}

std::string soundNameOf(std::string_view written) {
    std::string name = lowered(written);
    // The name is already in lower case, so ".WAV" goes too. A name that is nothing but the
    // extension stays whole rather than becoming empty.
    if (name.size() > soundExtension.size() && name.ends_with(soundExtension))
        name.resize(name.size() - soundExtension.size());
    return name;
}

void SoundBank::init(const hpi::Vfs& data) {
    mixer()->stopVoices();
    sounds.clear();
    vfs = &data;
    for (const std::string& path : data.list("sounds"))
        if (vpath::extension(path) == soundExtension) sounds[lowered(vpath::stem(path))].path = path;
    openOutput();
}

void SoundBank::openOutput() {
    // The old device closes before the mixer's channel count changes and the new one starts after
    // it, so no callback mixes for the wrong count.
    device.close();
    SDL_AudioSpec desired{}, obtained{};
    desired.freq = outputRate;
    desired.format = AUDIO_S16SYS;
    desired.channels = static_cast<Uint8>(detectOutputChannels());
    desired.samples = blockFrames;
    desired.callback = mixThunk;
    desired.userdata = this;
    // Only the channel count may differ from what is asked for. SDL converts rate and format
    // itself, so the callback can count on 16-bit samples.
    device = openAudioDevice(desired, &obtained, SDL_AUDIO_ALLOW_CHANNELS_CHANGE);

    const int channels = device ? obtained.channels : 1;
    mixer()->setChannels(channels);
    logLine("audio: %d output channels%s%s", channels, channels >= 4 ? " (surround: front/rear enabled)" : "",
            speakerIndex(channels, Speaker::LowFrequency) >= 0 ? ", LFE subwoofer driven" : "");
    device.start();
}

void SoundBank::mixThunk(void* self, std::uint8_t* stream, int bytes) {
    SoundBank& bank = *static_cast<SoundBank*>(self);
    const std::span block(reinterpret_cast<std::int16_t*>(stream), bytes / sizeof(std::int16_t));
    bank.mixing.mix(block);
    const int channels = bank.mixing.channels();
    // The tap gets the finished block on the audio thread, so a slow one holds up the output.
    if (bank.tapFn)
        bank.tapFn(bank.tapUser, block.data(), static_cast<int>(block.size()) / channels, channels);
}

void SoundBank::apply(const MixSettings& settings) {
    Levels levels = settings.levels;
    for (int* level : {&levels.master, &levels.effects, &levels.music})
        *level = std::clamp(*level, 0, fullLevel);
    // The comparison is false for NaN as well, which thus becomes 0.
    for (float& gain : levels.channelGain) gain = gain > 0 ? std::min(gain, 1.0F) : 0;
    // Needs no lock, as only playAt reads it. Voices that already play keep the volume they
    // started with.
    evenLevels = settings.evenLevels;
    const LockedMixer locked = mixer();
    locked->levels = levels;
    locked->setVoiceLimit(settings.voices);
}

void SoundBank::setAudioTap(void* user, AudioTap tap) {
    // Both change under one lock, or the callback could pass the old user pointer to the new
    // function.
    const std::scoped_lock lock(device);
    tapUser = user;
    tapFn = tap;
}

bool SoundBank::has(std::string_view name) const { return sounds.contains(lowered(name)); }

const Pcm* SoundBank::load(std::string_view name) {
    const auto found = sounds.find(lowered(name));
    if (found == sounds.end()) return nullptr;
    Sound& sound = found->second;
    // Marked before the attempt, so a broken file is not read again each time it is asked for.
    if (!std::exchange(sound.tried, true)) {
        sound.pcm = loadSound(*vfs, sound.path).value_or(Pcm{});
        sound.pcm.gain = evenLevelGain(sound.pcm);
    }
    return sound.pcm.samples.empty() ? nullptr : &sound.pcm;
}

void SoundBank::add(std::string_view name, Pcm pcm) {
    Sound& sound = sounds[lowered(name)];
    // An entry with samples stays as it is, since voices may point at them.
    if (sound.pcm.samples.empty()) sound = {.path = {}, .tried = true, .pcm = std::move(pcm)};
}

void SoundBank::playAt(std::string_view name, const Playing& how) {
    if (silenced || !device) return;
    Voice voice;
    if (how.place) {
        voice.positional = true;
        voice.worldX = how.place->x;
        voice.worldZ = how.place->z;
        voice.pan = listener.panOf(voice.worldX, voice.worldZ);
        // A single sound out of earshot is dropped before its file is even loaded. A loop starts
        // all the same, because listen or moveVoicesOf may bring it within range later.
        if (!(voice.pan.gain > 0) && !how.loop) return;
    }
    // Loading comes before the mixer is locked, so that decoding does not stall the audio thread.
    voice.pcm = load(name);
    if (!voice.pcm) return;
    voice.cursor = Cursor::start(*voice.pcm, how.rate, how.loop);
    voice.volume = how.volume * (evenLevels ? voice.pcm->gain : 1);
    voice.priority = how.priority;
    mixer()->start(voice);
}

void SoundBank::listen(const Listener& view) {
    listener = view;
    // panOf divides by these, so they must not be 0.
    listener.halfWidth = std::max(view.halfWidth, 1.0F);
    listener.halfHeight = std::max(view.halfHeight, 1.0F);
    const LockedMixer locked = mixer();
    for (Voice& voice : locked->voices())
        if (voice.positional && voice.active()) voice.pan = listener.panOf(voice.worldX, voice.worldZ);
}

void SoundBank::moveVoicesOf(std::string_view name, float x, float z) {
    const Pcm* const pcm = load(name);
    const LockedMixer locked = mixer();
    for (Voice& voice : locked->voices()) {
        // Voices are known only by their samples, so all that play this sound move together.
        // Without the null check, an unknown name would match voices that have no samples.
        if (!pcm || voice.pcm != pcm) continue;
        voice.worldX = x;
        voice.worldZ = z;
        voice.pan = listener.panOf(x, z);
    }
}

}  // namespace vh::audio
