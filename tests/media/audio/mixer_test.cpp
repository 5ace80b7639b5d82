#include "media/audio/mixer.h"

#include "media/audio/emote_tunes.h"

#include <cmath>
#include <gmock/gmock.h>
#include <numbers>

namespace vh::audio {
namespace {

using testing::ElementsAreArray;
using Samples = std::vector<std::int16_t>;

Pcm sine(double hertz, int rate, int frames, int channels = 1) {
    Pcm pcm{{}, rate, channels};
    for (int i = 0; i < frames * channels; ++i)
        pcm.samples.push_back(static_cast<std::int16_t>(
            16000 * std::sin(2 * std::numbers::pi * hertz * (i / channels) / rate + i % channels)));
    return pcm;
}

Voice voiceOf(const Pcm& pcm, int priority = 3, bool loop = false, float speed = 1) {
    return {.pcm = &pcm, .cursor = Cursor::start(pcm, speed, loop), .pan = {}, .priority = priority};
}

Samples mixed(Mixer& mixer, int frames, int block = 1024) {
    Samples out(frames * mixer.channels());
    for (int done = 0; done < frames; done += block)
        mixer.mix(std::span(out).subspan(done * mixer.channels(),
                                         std::min(block, frames - done) * mixer.channels()));
    return out;
}

int loudest(const Samples& samples, int channels, int channel, std::size_t from = 0) {
    int peak = 0;
    for (std::size_t i = from * channels + channel; i < samples.size(); i += channels)
        peak = std::max(peak, std::abs(samples[i]));
    return peak;
}

TEST(Speakers, MatricesSendEachSourceWhereItBelongs) {
    const struct {
        Matrix matrix;
        int row;
        Gains gains;
    } cases[] = {{downmixMatrix(1, 2), 1, {0.707107F}},
                 {downmixMatrix(6, 2), 0, {0.414214F, 0, 0.292893F, 0, 0.292893F}},
                 {downmixMatrix(7, 2), 0, {0.343146F, 0, 0.242641F, 0, 0.171573F, 0.242641F}},
                 {downmixMatrix(12, 0),
                  0,
                  {0.160189F, 0.160189F, 0.226541F, 0, 0.11327F, 0.11327F, 0.11327F, 0.11327F}},
                 {downmixMatrix(7, 6), 4, {0, 0, 0, 0, 0.414214F, 0.585786F}},
                 {downmixMatrix(8, 7), 5, {0, 0, 0, 0, 0.414214F, 0, 0.585786F}},
                 {downmixMatrix(4, 7), 5, {0, 0, 1}},
                 {spreadMatrix(1, 2), 1, {1}},
                 {spreadMatrix(2, 1), 0, {0.5F, 0.5F}},
                 {spreadMatrix(2, 6), 2, {0.25F, 0.25F}},
                 {spreadMatrix(2, 6), 3, {}},
                 {spreadMatrix(1, 8), 7, {0.5F}}};
    for (const auto& c : cases)
        EXPECT_THAT(c.matrix[c.row], testing::Pointwise(testing::FloatNear(2e-6F), c.gains)) << &c - cases;
}

TEST(Mixer, AnImpulseAtHalfTheRateComesOutAsTheFilterKernel) {
    Pcm impulse{Samples(200), 22050, 1};
    impulse.samples[100] = 16384;
    Mixer mixer(2);
    mixer.start(voiceOf(impulse));
    const Samples out = mixed(mixer, 420);
    const int expected[] = {-733, -866, 875, 3558, 4864, 3558, 875, -866, -733};
    for (int i = 0; i < 18; ++i) EXPECT_NEAR(out[2 * 196 + i], expected[i / 2], 1) << i;
    EXPECT_FALSE(mixer.voices()[0].active());
}

TEST(Mixer, GivesTheSameSamplesInBlocksOfAnyLength) {
    const Pcm loop = sine(300, 11025, 147), stereo = sine(500, 32000, 900, 2),
              wide = sine(90, 44100, 2000, 4);
    const auto play = [&](int block) {
        Mixer mixer(6);
        Pcm music = sine(220, 22050, 1200, 2);
        mixer.swapMusic(music);
        for (const Voice& voice :
             {voiceOf(loop, 7, true), voiceOf(stereo), voiceOf(stereo, 3, false, 3.7F), voiceOf(wide)})
            mixer.start(voice);
        return mixed(mixer, 3000, block);
    };
    EXPECT_EQ(play(7), play(1024));
    EXPECT_GT(loudest(play(1024), 6, 3), 1000) << "the subwoofer";
}

TEST(Mixer, ALoopHasNoSeamAndASpedUpSoundDoesNotAlias) {
    const Pcm loop = sine(441, 22050, 50), shrill = sine(15000, 44100, 8000);
    Mixer mixer(1);
    mixer.start(voiceOf(loop, 7, true));
    const Samples out = mixed(mixer, 1000);
    for (int i = 100; i < 1000; ++i)
        ASSERT_NEAR(out[i], 8000 * std::sin(2 * std::numbers::pi * i / 100), 3) << i;

    mixer.stopVoices();
    mixer.start(voiceOf(shrill, 3, false, 2));
    EXPECT_LT(loudest(mixed(mixer, 2000), 1, 0, 100), 5);
}

TEST(Mixer, PansToTheCornersOfTheRoom) {
    const Pcm tone = sine(1000, 44100, 500);
    const struct {
        int channels;
        Pan pan;
        std::vector<int> peaks;
    } cases[] = {{2, {-1, 0}, {8000, 0}},
                 {4, {1, 1}, {0, 0, 0, 8000}},
                 {4, {-1, -1, 0.5F}, {4000, 0, 0, 0}},
                 {8, {0, -1}, {5657, 5657, 5600, -1, 0, 0, 3960, 3960}}};
    for (const auto& c : cases) {
        Mixer mixer(c.channels);
        Voice voice = voiceOf(tone);
        voice.pan = c.pan;
        mixer.start(voice);
        const Samples out = mixed(mixer, 500);
        for (int channel = 0; channel < c.channels; ++channel) {
            if (c.peaks[channel] < 0) continue;
            EXPECT_NEAR(loudest(out, c.channels, channel), c.peaks[channel], 3)
                << &c - cases << ' ' << channel;
        }
    }
}

TEST(Mixer, AVolleyIsTurnedDownWholeAndTheLevelComesBack) {
    const Pcm gun = sine(441, 44100, 1000);
    Mixer mixer(1);
    for (int i = 0; i < 16; ++i) mixer.start(voiceOf(gun));
    const Samples volley = mixed(mixer, 1000);
    for (int i = 100; i < 1000; ++i) ASSERT_NEAR(volley[i], 2 * gun.samples[i], 400) << i;
    mixed(mixer, 22050);
    mixer.start(voiceOf(gun));
    EXPECT_EQ(loudest(mixed(mixer, 1000), 1, 0), 8000);
}

TEST(Mixer, OnlyAMoreImportantSoundTakesASlotAndThenTheOldestOfTheLeast) {
    const Pcm tone = sine(440, 44100, 100);
    Mixer mixer(2);
    mixer.setVoiceLimit(8);
    for (const int priority : {5, 3, 0, 3, 5, 5, 5, 5}) ASSERT_TRUE(mixer.start(voiceOf(tone, priority)));
    EXPECT_FALSE(mixer.start(voiceOf(tone, 1)));
    EXPECT_TRUE(mixer.start(voiceOf(tone, 3)));
    EXPECT_FALSE(mixer.start(voiceOf(tone, 3)));
    EXPECT_TRUE(mixer.start(voiceOf(tone, 6)));
    std::vector<int> priorities;
    for (const Voice& voice : mixer.voices()) priorities.push_back(voice.priority);
    EXPECT_THAT(priorities, ElementsAreArray({5, 6, 3, 3, 5, 5, 5, 5}));
    mixed(mixer, 100);
    EXPECT_TRUE(mixer.start(voiceOf(tone, 0))) << "all have ended";
}

TEST(Mixer, ScriptsCannotFillItWithLoops) {
    const std::vector<Pcm> hums(8, sine(100, 44100, 441));
    Mixer mixer(2);
    mixer.setVoiceLimit(8);
    EXPECT_TRUE(mixer.start(voiceOf(hums[0], 7, true)));
    EXPECT_FALSE(mixer.start(voiceOf(hums[0], 7, true)));
    for (const Pcm& hum : hums) mixer.start(voiceOf(hum, 7, true));
    EXPECT_EQ(std::ranges::count_if(mixer.voices(), &Voice::active), 4);
}

TEST(EvenLevels, RaiseQuietSoundsWithinTheirBounds) {
    const auto gainOf = [](std::int16_t level, std::int16_t peak) {
        Pcm pcm{Samples(44100, level)};
        pcm.samples[0] = peak;
        return evenLevelGain(pcm);
    };
    EXPECT_FLOAT_EQ(gainOf(500, 500), 3.1622777F);
    EXPECT_NEAR(gainOf(2913, 2913), 2, 0.001);
    EXPECT_NEAR(gainOf(500, 20000), 1.5565, 0.001);
    EXPECT_EQ(gainOf(30000, 30000), 1);
    EXPECT_EQ(gainOf(0, 0), 1);
}

TEST(EmoteTunes, LastTenSecondsAtTheirLevel) {
    for (const auto& [tune, peak] : {std::pair(buildDisco(), 26109), std::pair(buildMetal(), 27286)}) {
        EXPECT_EQ(tune.frames(), 10U * tune.rate);
        EXPECT_NEAR(peakOf(tune), peak, 1);
    }
}

}  // namespace
}  // namespace vh::audio
