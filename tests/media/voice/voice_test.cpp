/*
 * Passes artificial speech from a transmitter to a receiver without a network and measures what
 * comes out. The fixture collects the sent frames, so a test can drop, repeat, shuffle or renumber
 * them before it delivers them, and then draws mixed frames until the receiver has no more. Time
 * moves by hand: a delivery advances it by 20 ms. Both ends count into one Stats. The reserve and
 * the whole engine are tested at the end, the engine on SDL's dummy driver.
 */
#include "media/voice/reserve.h"
#include "media/voice/voice_engine.h"
#include "tests/support/hand_clock.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <tuple>
#include <vector>

namespace vh::voice {
namespace {

using Sound = std::vector<float>;
constexpr std::size_t codecDelay = 312;  // samples

// A vowel whose pitch keeps rising, so that no stretch of it is like another.
Sound vowel(std::size_t frames) {
    Sound sound(frames * frameSamples);
    double phase = 0;
    for (std::size_t i = 0; i < sound.size(); ++i) {
        // The phase is summed up, so the pitch can rise by 60 Hz a second from 170 without a jump.
        // The six overtones add up to at most 0.2 * 2.45 = 0.49, well within full scale.
        phase += 2 * std::numbers::pi * (170 + 60.0 * i / rate) / rate;
        for (int overtone = 1; overtone <= 6; ++overtone)
            sound[i] += static_cast<float>(0.2 * std::sin(overtone * phase) / overtone);
    }
    return sound;
}

double likeness(const Sound& said, const Sound& heard) {
    // A normalised correlation: 1 for the same shape at whatever loudness, about 0 for unrelated
    // sounds. Pure silence gives 0 / 0, which is not a number and fails the comparisons of the
    // tests.
    double both = 0, saidPower = 0, heardPower = 0;
    for (std::size_t i = 0; i < said.size() && i + codecDelay < heard.size(); ++i) {
        const double a = said[i], b = heard[i + codecDelay];
        both += a * b;
        saidPower += a * a;
        heardPower += b * b;
    }
    return both / std::sqrt(saidPower * heardPower);
}

float peak(const Sound& sound) {
    float most = 0;
    // A sample that is not finite counts as 1e9, which no later sample lowers, so the checks
    // against an upper limit fail.
    for (const float sample : sound) most = std::isfinite(sample) ? std::max(most, std::abs(sample)) : 1e9F;
    return most;
}

struct Voice : testing::Test {
    // Declared first, because transmitter and receiver are both built on it. Tests reset it by
    // assignment, which keeps it in place.
    Stats stats;
    Config config;
    Transmitter transmitter{stats};
    Receiver receiver{stats};
    std::vector<Frame> sent;
    Sound heard;
    std::uint64_t nowMs = 1000;

    void pump(bool talk) {
        transmitter.pump(config, talk, [&](const Frame& frame) { sent.push_back(frame); });
    }
    void speak(const Sound& sound) {
        // Pumps after each captured frame, so no backlog builds up. The length must be a multiple
        // of frameSamples, or the last span would reach past the end.
        for (std::size_t at = 0; at < sound.size(); at += frameSamples) {
            transmitter.capture({&sound[at], frameSamples});
            pump(true);
        }
    }
    void record(const Sound& sound) {
        speak(sound);
        // Releasing the key sends the end marker, so a recording of n frames leaves n + 1 entries
        // in sent.
        pump(false);
    }
    void deliver(const Frame& frame, std::uint32_t from = 1) {
        receiver.push({.from = from, .slot = 3, .seq = frame.seq, .flags = frame.kind, .data = frame.data},
                      nowMs += 20);
    }
    bool play() {
        Samples mix;
        if (!receiver.mixFrame(mix, 100)) return false;
        heard.insert(heard.end(), mix.begin(), mix.end());
        return true;
    }
    void playOut() {
        // A receiver that never falls silent fails here after 100 frames instead of hanging the
        // test.
        for (int frames = 0; play(); ++frames) ASSERT_LT(frames, 100);
    }
};

TEST_F(Voice, SpeechArrivesAsItWasSpokenWhileTheSequenceWraps) {
    const Sound said = vowel(100);
    record(said);
    for (Frame& frame : sent) {
        // A 16-bit count from 0 would pass from 65535 to 0 at frame 36, in the middle of the
        // speech.
        frame.seq += 65500;
        deliver(frame);
        // One frame is drawn per packet, as in steady play. The answer is ignored, since the
        // receiver may still be gathering packets.
        play();
    }
    playOut();
    EXPECT_EQ(heard.size(), said.size());
    EXPECT_GT(likeness(said, heard), 0.8);
    EXPECT_EQ(stats.framesConcealed + stats.framesRebuilt, 0U);
}

TEST_F(Voice, LostAndShuffledPacketsLeaveNoHole) {
    const Sound said = vowel(10);
    record(said);
    const struct {
        std::vector<int> arrivals;  // 10 is the end marker
        // In the second case packets 3, 6 and 7 are lost. Frames 3 and 7 can be rebuilt from the
        // packets that follow them; 6 has lost its follower too and is concealed. That makes 7 + 2
        // + 1 = 10 frames.
        std::uint64_t decoded, rebuilt, concealed;
    } cases[] = {{{0, 2, 1, 3, 5, 7, 6, 4, 4, 8, 10, 9}, 10, 0, 0}, {{0, 1, 2, 4, 5, 8, 9, 10}, 7, 2, 1}};
    for (const auto& one : cases) {
        stats = {};
        heard.clear();
        for (const int index : one.arrivals) deliver(sent[index]);
        playOut();
        EXPECT_EQ(heard.size(), said.size());
        EXPECT_GT(likeness(said, heard), 0.6);
        EXPECT_EQ(std::tuple(stats.packetsDecoded, stats.framesRebuilt, stats.framesConcealed),
                  std::tuple(one.decoded, one.rebuilt, one.concealed));
    }
}

TEST_F(Voice, ASenderWhoVanishesFadesOutAndABurstIsNotPlayedLate) {
    record(vowel(45));
    for (int i = 0; i < 5; ++i) deliver(sent[i]);
    playOut();
    // No end marker came, so the receiver bridges ten frames before it gives the sender up.
    EXPECT_EQ(stats.framesConcealed, 10U);
    EXPECT_TRUE(receiver.speaking(nowMs + 300).empty());

    heard.clear();
    // The other 41 packets arrive at once, with no frame drawn in between. At most eight frames of
    // them may be played, so the delay cannot grow with the burst.
    for (std::size_t i = 5; i < sent.size(); ++i) deliver(sent[i]);
    playOut();
    EXPECT_GT(heard.size(), 0U);
    EXPECT_LE(heard.size(), 8 * frameSamples);
}

TEST_F(Voice, ActivationSendsTheOnsetAndClosesInAPause) {
    config.activation = true;
    speak(Sound(5 * frameSamples));
    EXPECT_TRUE(sent.empty());
    speak(vowel(1));
    // One loud frame sends three: the two silent ones before it go along, so that a soft onset is
    // not cut off.
    ASSERT_EQ(sent.size(), 3U);
    EXPECT_EQ(sent.front().kind, talkStart);
    speak(Sound(10 * frameSamples));
    EXPECT_TRUE(transmitter.transmitting());
    // After 10 silent frames the gate is still open; somewhere in these 20 more it closes.
    speak(Sound(20 * frameSamples));
    EXPECT_EQ(sent.back().kind, talkEnd);
    EXPECT_TRUE(sent.back().data.empty());
}

TEST_F(Voice, NeitherWordsBeforeTheKeyNorThoseOfAStallAreSent) {
    transmitter.capture(vowel(5));
    // With the key up, what was captured is thrown away, so pressing it next finds nothing to
    // send.
    pump(false);
    pump(true);
    EXPECT_TRUE(sent.empty());
    transmitter.capture(vowel(50));
    pump(true);
    // Of 50 frames that piled up before one pump, ten go out.
    EXPECT_EQ(sent.size(), 10U);
}

TEST_F(Voice, NoiseFromAStrangerObeysHisVolumeAndManyStayWithinFullScale) {
    std::mt19937 random(7);
    const auto bombard = [&](std::uint32_t talkers, int rounds) {
        heard.clear();
        for (int seq = 0; seq < rounds; ++seq) {
            for (std::uint32_t from = 1; from <= talkers; ++from) {
                // Lengths run up to 50 bytes beyond the largest packet, so oversized ones occur
                // too. The generator's fixed seed repeats the same noise.
                Bytes noise(1 + random() % (largestPacket + 50));
                for (auto& byte : noise) byte = static_cast<std::uint8_t>(random());
                deliver({static_cast<std::uint16_t>(seq), seq == 0 ? talkStart : std::uint8_t{}, noise},
                        from);
            }
            play();
        }
        return peak(heard);
    };
    receiver.setPlayerVolume(3, 1);
    const float alone = bombard(1, 2000);
    // The lower bound proves that something was heard at all; otherwise silence would pass the
    // limit of a hundredth.
    EXPECT_GT(alone, 0.005F);
    EXPECT_LE(alone, 0.01F);
    receiver.setPlayerVolume(3, 100);
    EXPECT_LE(bombard(32, 100), 1);
}

TEST_F(Voice, VisitorsWhoNeverFinishedMakeRoomForOthers) {
    record(vowel(1));
    // Without their end markers these talks stay open. The first 32 senders take the places, and
    // the 33rd gets none until expire clears them.
    for (std::uint32_t from = 1; from <= 33; ++from) deliver(sent[0], from);
    EXPECT_NE(receiver.speaking(nowMs).back().from, 33U);
    receiver.expire(nowMs += 10'001);
    for (const Frame& frame : sent) deliver(frame, 33);
    EXPECT_TRUE(play());
}

TEST(Reserve, LastsFromOneUpdateToTheNextAndShrinksWhenTheGameRunsSmoothlyAgain) {
    Reserve reserve;
    std::uint64_t nowMs = 1000;
    const auto afterASecondOf = [&](std::uint64_t gapMs) {
        double neededMs = 0;
        // Calls once per simulated update and returns the last answer; a gap of 16 ms makes 63
        // calls, one of 500 makes two.
        for (const std::uint64_t end = nowMs + 1000; nowMs < end;)
            neededMs = reserve.neededMs(nowMs += gapMs);
        return neededMs;
    };
    afterASecondOf(100);
    for (int second = 0; second < 10; ++second) afterASecondOf(16);
    // 60 is the floor for smooth running. Gaps of 100 need 120, one smooth second takes about 20
    // off again, and gaps of 500 stop at the ceiling of 160.
    EXPECT_EQ(afterASecondOf(16), 60);
    EXPECT_EQ(afterASecondOf(100), 120);
    EXPECT_NEAR(afterASecondOf(16), 100, 2) << "one smooth second proves little";
    EXPECT_EQ(afterASecondOf(500), 160);
}

TEST_F(Voice, TheEngineHoldsDevicesOnlyInARoomAndFallsBackToTheDefault) {
    SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
    test::HandClock clock;
    VoiceEngine engine(clock);
    engine.configure({.enabled = true, .micName = "unplugged"});
    // Outside a room the devices stay closed, even with the key held.
    engine.update(false, true, {});
    EXPECT_EQ(engine.micState(), DeviceState::Closed);

    engine.update(true, false, {});
    EXPECT_EQ(engine.micState(), DeviceState::NotFound);
    EXPECT_EQ(engine.outState(), DeviceState::Open);
    // Uses the fixture's own transmitter as the distant speaker, as the engine has no microphone
    // here.
    record(vowel(2));
    for (const Frame& frame : sent)
        engine.push({.from = 1, .seq = frame.seq, .flags = frame.kind, .data = frame.data});
    engine.update(true, false, {});
    // Three packets were pushed, but the end marker carries no sound to decode.
    EXPECT_EQ(engine.stats().packetsDecoded, 2U);

    engine.update(false, false, {});
    EXPECT_EQ(engine.micState(), DeviceState::Closed);
    EXPECT_EQ(engine.outState(), DeviceState::Closed);
    EXPECT_TRUE(engine.speaking().empty());
}

}  // namespace
}  // namespace vh::voice
