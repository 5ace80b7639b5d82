/*
 * Mixes one music track and a limited set of voices into interleaved 16-bit output. mix goes
 * through the block in slices; for each it sums music and active voices on a fresh Bus, adds the
 * filtered bass and writes the result. setChannels prepares the matrices that mixMusic and
 * mixVoice look up by source channel count, while start finds a voice its slot. The cursors, the
 * bass filter and the overload factor live in the Mixer and carry on from slice to slice, so that
 * the seams are not heard.
 */
#include "media/audio/mixer.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace vh::audio {

namespace {

// A voice below this may take an idle slot but never pushes another out.
constexpr int lowestStealingPriority = 2;

// Samples stay whole numbers all the way, though they are held as floats: those the compiler can add and
// scale four at a time on every processor.
float truncated(float value) { return static_cast<float>(static_cast<std::int32_t>(value)); }

// Every voice is halved, which leaves room for several at once.
Slice atVoiceLevel(const Slice& wave, float volume, int effectsLevel) {
    // The level is multiplied in before the division, since the other way round any level below
    // full would give 0. A sample of 1001 at volume 0.5 becomes 500, halved 250, and at half the
    // effects level 125.
    Slice out;
    for (int i = 0; i < sliceFrames; ++i)
        out[i] =
            static_cast<float>(static_cast<std::int32_t>(wave[i] * volume) / 2 * effectsLevel / fullLevel);
    return out;
}

enum class Side : std::uint8_t { Left, Middle, Right };

Side sideOf(Speaker speaker) {
    using enum Speaker;
    if (speaker == FrontLeft || speaker == BackLeft || speaker == SideLeft) return Side::Left;
    if (speaker == FrontRight || speaker == BackRight || speaker == SideRight) return Side::Right;
    // Centre speakers and the bass channel count as the middle too.
    return Side::Middle;
}

}  // namespace

// One slice of the output while it is being summed.
class Mixer::Bus {
  public:
    explicit Bus(int count) : channels(count), subwoofer(speakerIndex(count, Speaker::LowFrequency)) {
        // Only the channels in use are cleared; the sums beyond them hold no usable values.
        std::fill_n(sums.begin(), channels, Slice{});
    }

    void add(int channel, const Slice& wave, float gain = 1) {
        if (gain == 0) return;
        Slice sum;
        for (int i = 0; i < sliceFrames; ++i) sum[i] = sums[channel][i] + truncated(wave[i] * gain);
        sums[channel] = sum;
    }

    bool hasSubwoofer() const { return subwoofer >= 0; }
    // Collects the bass unfiltered, so that one filter serves the music and the voices together.
    void addBass(const Slice& wave) {
        if (!hasSubwoofer()) return;
        for (int i = 0; i < sliceFrames; ++i) bassSum[i] += static_cast<std::int32_t>(wave[i]);
    }

    void driveSubwoofer(float& state, int frames) {
        constexpr float lowPass = 0.015430512F;  // one pole at 110 Hz
        constexpr float bassGain = 0.7F, inaudible = 1e-6F;
        if (!hasSubwoofer()) return;
        Slice filtered{};
        for (int i = 0; i < frames; ++i) {
            // Moves 1.5 percent of the way to the input in each frame: from 0, an input of 10000
            // gives about 154. `state` belongs to the Mixer, as a restart at 0 in each slice would
            // click.
            state += (static_cast<float>(bassSum[i]) - state) * lowPass;
            if (std::abs(state) < inaudible) state = 0;  // or silence would be computed in slow denormals
            filtered[i] = state;
        }
        // Comes on top of what the sources have already put on that channel themselves.
        add(subwoofer, filtered, bassGain);
    }

    // A volley of one gun adds up to several times full scale. Cutting the peaks off would crackle, so all
    // channels are turned down together for a moment; `overload` says by how much. What fits stays as it is.
    void writeTo(std::int16_t* out, int frames, const Levels& levels, float& overload) const {
        constexpr float ceiling = 32000;
        constexpr float recovery = 0.9999F;  // in a frame: 6 dB in 160 ms
        const float master = static_cast<float>(levels.master) / fullLevel;
        for (int i = 0; i < frames; ++i) {
            Gains frame{};
            // Sinks slowly back towards 1 and never below it, so quiet sound is not turned up.
            overload = std::max(overload * recovery, 1.0F);
            for (int channel = 0; channel < channels; ++channel) {
                frame[channel] = truncated(sums[channel][i] * master) * levels.channelGain[channel];
                overload = std::max(overload, std::abs(frame[channel]) / ceiling);
            }
            // A second pass, because the factor is known only after the loudest channel has been
            // seen. A peak of 64000 makes it 2: that channel is written as 32000, and one at 10000
            // in the same frame as 5000.
            for (int channel = 0; channel < channels; ++channel)
                *out++ = static_cast<std::int16_t>(frame[channel] / overload);
        }
    }

  private:
    int channels, subwoofer;
    ChannelSlices sums;
    std::array<std::int32_t, sliceFrames> bassSum{};
};

void Mixer::setChannels(int count) {
    outChannels = std::clamp(count, 1, maxChannels);
    // Worked out for every possible source, so that mixing only looks them up. A source with n
    // channels is found at n - 1.
    for (int source = 1; source <= maxChannels; ++source) {
        downmix[source - 1] = downmixMatrix(source, outChannels);
        spread[source - 1] = spreadMatrix(source, outChannels);
        toStereo[source - 1] = downmixMatrix(source, 2);
        // A source with a bass channel of its own needs no help.
        const bool ownBass = speakerIndex(source, Speaker::LowFrequency) >= 0;
        toSubwoofer[source - 1] = ownBass ? Gains{} : downmixMatrix(source, 1)[0];
    }
}

void Mixer::setVoiceLimit(int limit) {
    voiceLimit = std::clamp(limit, fewestSlots, slotCount);
    // Voices in slots past the new limit are cut off here.
    std::fill(slots.begin() + voiceLimit, slots.end(), Voice{});
}

Voice* Mixer::slotFor(const Voice& voice) {
    const std::span<Voice> usable = voices();
    // A sound loops in one slot at a time, and loops take at most half of the limit: 8 of 16. They
    // are never pushed out below, so without this bound they could shut out all other sounds.
    if (voice.cursor.loop) {
        const auto loops = [](const Voice& other) { return other.cursor.loop; };
        const auto loopsThis = [&](const Voice& other) {
            return other.cursor.loop && other.pcm == voice.pcm;
        };
        if (std::ranges::any_of(usable, loopsThis) || std::ranges::count_if(usable, loops) >= voiceLimit / 2)
            return nullptr;
    }
    if (const auto idle = std::ranges::find_if_not(usable, &Voice::active); idle != usable.end())
        return &*idle;
    if (voice.priority < lowestStealingPriority) return nullptr;

    Voice* victim = nullptr;
    for (Voice& other : usable) {
        // An equal priority is not enough to take a slot, so sounds of one rank do not cut each
        // other off.
        if (other.cursor.loop || other.priority >= voice.priority) continue;
        // The lowest priority goes first, and among equals the oldest: of priority 1 with serials
        // 9 and 4 and priority 2 with serial 3, a voice of priority 3 replaces serial 4.
        if (!victim || std::tie(other.priority, other.serial) < std::tie(victim->priority, victim->serial))
            victim = &other;
    }
    return victim;
}

bool Mixer::start(const Voice& voice) {
    Voice* const slot = slotFor(voice);
    if (!slot) return false;
    *slot = voice;
    // Set after the copy, which would overwrite it. Growing numbers tell slotFor which voice is
    // older.
    slot->serial = ++lastSerial;
    return true;
}

void Mixer::swapMusic(Pcm& track) {
    // The old track goes back to the caller, so its memory is not freed here.
    std::swap(music, track);
    musicCursor = Cursor::start(music, 1, false);
}

void Mixer::mixMusic(Bus& bus, int frames) {
    if (musicEnded()) return;
    ChannelSlices waves;
    resample(music, musicCursor, frames, waves);
    // Both factors count up to fullLevel, hence its square: half the music level at half the fade
    // gives 0.25. Music is not halved as voices are.
    const double level = levels.music * musicFade / double{fullLevel * fullLevel};
    for (int channel = 0; channel < music.channels; ++channel)
        for (float& sample : waves[channel])
            sample = static_cast<float>(static_cast<std::int32_t>(sample * level));

    const int source = music.channels - 1;
    for (int channel = 0; channel < outChannels; ++channel)
        bus.add(channel, weightedSum(waves, spread[source][channel], music.channels));
    if (bus.hasSubwoofer()) bus.addBass(weightedSum(waves, toSubwoofer[source], music.channels));
}

void Mixer::mixVoice(Bus& bus, Voice& voice, int frames) const {
    ChannelSlices waves;
    resample(*voice.pcm, voice.cursor, frames, waves);
    const int sourceChannels = voice.pcm->channels, source = sourceChannels - 1;
    const auto levelled = [&](const Slice& wave) {
        return atVoiceLevel(wave, voice.volume * voice.pan.gain, levels.effects);
    };

    // A surround sound that stands nowhere keeps its own speakers.
    if (sourceChannels > 2 && !voice.positional) {
        for (int channel = 0; channel < outChannels; ++channel)
            bus.add(channel, levelled(weightedSum(waves, downmix[source][channel], sourceChannels)));
        bus.addBass(levelled(weightedSum(waves, toSubwoofer[source], sourceChannels)));
        return;
    }

    const Gains gains = panGains(outChannels, voice.pan.x, voice.pan.y);
    if (sourceChannels == 1) {
        const Slice wave = levelled(waves[0]);
        // The wave is levelled once and then weighted for each speaker; the bass takes it without
        // the pan gains, so position does not thin it out.
        for (int channel = 0; channel < outChannels; ++channel) bus.add(channel, wave, gains[channel]);
        bus.addBass(wave);
        return;
    }

    // A stereo sound narrows to a point as it nears the edge of the view.
    const float width = voice.positional ? 1 - std::abs(voice.pan.x) : 1;
    Slice left = weightedSum(waves, toStereo[source][0], sourceChannels);
    Slice right = weightedSum(waves, toStereo[source][1], sourceChannels);
    Slice middle;
    // Splits the sound into its middle and its difference and scales the difference. With left
    // 1000, right 200 and x at 0.75 the width is 0.25: the middle is 600, `apart` is 100, and the
    // sides become 700 and 500. At x = 1 or -1 both equal the middle.
    for (int i = 0; i < sliceFrames; ++i) {
        const float apart = (left[i] - right[i]) * 0.5F * width;
        middle[i] = (left[i] + right[i]) * 0.5F;
        left[i] = middle[i] + apart;
        right[i] = middle[i] - apart;
    }
    const std::array<Slice, 3> sides{levelled(left), levelled(middle), levelled(right)};
    const std::span<const Speaker> speakers = speakersOf(outChannels);
    // A speaker plays the wave of its own side, weighted by the gain for the position.
    for (int channel = 0; channel < outChannels; ++channel)
        bus.add(channel, sides[static_cast<std::size_t>(sideOf(speakers[channel]))], gains[channel]);
    bus.addBass(sides[static_cast<std::size_t>(Side::Middle)]);
}

void Mixer::mix(std::span<std::int16_t> out) {
    // writeTo overwrites the whole frames; samples left over after the last one stay silent.
    std::ranges::fill(out, 0);
    const auto total = static_cast<int>(out.size()) / outChannels;
    for (int done = 0; done < total; done += sliceFrames) {
        const int frames = std::min(sliceFrames, total - done);
        Bus bus(outChannels);
        mixMusic(bus, frames);
        for (Voice& voice : voices())
            if (voice.active()) mixVoice(bus, voice, frames);
        // Has to follow the music and all voices, whose bass it filters, and runs in silence too,
        // so that the filter can die away.
        bus.driveSubwoofer(bass, frames);
        bus.writeTo(out.data() + done * outChannels, frames, levels, overload);
    }
}

}  // namespace vh::audio
