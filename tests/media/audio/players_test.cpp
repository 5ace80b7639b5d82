/*
 * Plays constant levels through the bank, the playlist and the menu music and reads them back from
 * the output as plain numbers. Since a sound keeps one level throughout, the last frame of a block
 * tells which sound is heard and how loud it is on either side. The audio thread calls the tap,
 * which stores that frame in atomics, while the test thread polls them through eventually. A
 * playlist moves on through update, so its polls call that too. The driver has to be chosen before
 * an output is opened.
 */
#include "demo/writers/wav.h"
#include "media/audio/menu_music.h"
#include "media/audio/playlist.h"
#include "media/audio/sound_bank.h"
#include "tests/support/data_set.h"
#include "tests/support/thread_limit.h"

#include <SDL.h>
#include <gmock/gmock.h>
#include <thread>

// The players with their real audio thread, on SDL's driver that plays to nowhere.
namespace vh::audio {
namespace {

Bytes steady(double level, double seconds) {
    return demo::writeWav(std::vector<double>(static_cast<std::size_t>(seconds * outputRate), level),
                          {outputRate});
}

// Notes the last frame of each block.
struct Ear {
    // Written by the audio thread and read by the test thread, hence atomic. The count goes up
    // after both samples are stored, so whoever sees a new count finds samples at least as new.
    std::atomic<int> blocks = 0, left = 0, right = 0;

    static void tap(void* self, const std::int16_t* samples, int frames, int channels) {
        Ear& ear = *static_cast<Ear*>(self);
        ear.left = samples[(frames - 1) * channels];
        ear.right = samples[(frames - 1) * channels + 1];
        ++ear.blocks;
    }
    bool hears(int wantedLeft, int wantedRight) const {
        return std::abs(left - wantedLeft) < 4 && std::abs(right - wantedRight) < 4;
    }
};

// The limit only ends a test that has failed.
bool eventually(const std::function<bool()>& state) {
    for (int i = 0; i < 20'000; ++i) {
        if (state()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

struct Players : testing::Test {
    Players() {
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        bank.init(data);
        bank.setAudioTap(&ear, Ear::tap);
    }

    // Track n is music/(n+1).mp3: track 1 is heard as 4095, track 3 as 8191, and track 2 has no
    // file. The .mp3 files hold WAV data.
    const hpi::Vfs data = test::dataSet({{"sounds/hum.wav", steady(0.5, 0.1)},
                                         {"sounds/broken.wav", "RIFF"},
                                         {"music/2.mp3", steady(0.25, 0.1)},
                                         {"music/4.mp3", steady(0.5, 0.1)}});
    // Declared before the bank and so destroyed after it, since the bank's tap holds a pointer to
    // the ear.
    Ear ear;
    SoundBank bank;
};

TEST_F(Players, ASoundFollowsTheView) {
    bank.listen({1000, 1000, 400, 300});
    bank.playWorld("HUM", 2100, 1000, 3);
    bank.playWorld("broken", 1000, 1000, 3);
    EXPECT_FALSE(bank.mixer()->voices()[0].active()) << "one is too far away, the other has no samples";

    // The place lies 400 to the left of the centre. It loops so that it still sounds when the view
    // moves; then it lies 700 to the right, and 8191 on the left becomes 2047, a quarter, on the
    // right.
    bank.playAt("HUM", {.priority = 3, .place = Playing::Place{600, 1000}, .loop = true});
    EXPECT_TRUE(eventually([&] { return ear.hears(8191, 0); }));
    bank.listen({-100, 1000, 400, 300});
    EXPECT_TRUE(eventually([&] { return ear.hears(0, 2047); })) << "half way to silence on the other side";
}

TEST_F(Players, APlaylistPlaysAlsoWhenTheSystemGrantsNoThread) {
    Playlist playlist(bank);
    const test::ThreadLimit limit;
    playlist.play(data, {1, 3}, Playlist::AtEnd::GoOn);
    // The third level is track 1 again, so the list has wrapped. The comma runs update in each
    // poll and leaves the answer to hears.
    for (const int level : {4095, 8191, 4095})
        EXPECT_TRUE(eventually([&] { return playlist.update(), ear.hears(level, level); }));
}

TEST_F(Players, APlaylistGoesRoundAndTriesABrokenTrackOnce) {
    Playlist playlist(bank);
    testing::internal::CaptureStderr();
    playlist.play(data, {1, 2, 3}, Playlist::AtEnd::GoOn);
    for (const int level : {4095, 8191, 4095, 8191})
        EXPECT_TRUE(eventually([&] { return playlist.update(), ear.hears(level, level); }));
    // Track 2 has failed before, so track 3 is taken at once. Hold does not start the list again:
    // when track 3 is over, needsTrack turns true.
    playlist.play(data, {2, 3}, Playlist::AtEnd::Hold);
    EXPECT_FALSE(playlist.needsTrack()) << "the next one stands in";
    EXPECT_TRUE(eventually([&] { return playlist.update(), playlist.needsTrack(); }));
    playlist.reset();
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_THAT(log, testing::HasSubstr("track 2 will not play"));
    // First and last position agree when the words occur once. They would also agree if the words
    // were absent, which the check above rules out.
    EXPECT_EQ(log.find("will not play"), log.rfind("will not play"));
}

TEST_F(Players, AFadedTrackComesBackWhenItsSuccessorWillNotPlay) {
    Playlist playlist(bank);
    for (const char* when : {"as the track fails", "when it is known to fail"}) {
        // Stands for music that was faded out for a change of track. Nothing in the list can play,
        // so the level must return to full.
        bank.mixer()->musicFade = 0;
        playlist.play(data, {2}, Playlist::AtEnd::Hold);
        EXPECT_TRUE(eventually([&] { return playlist.update(), bank.mixer()->musicFade == fullLevel; }))
            << when;
    }
}

// Without the bank: this driver has room for one player.
TEST(MenuMusic, LoopsAtItsLevelsUntilAFileIsMissing) {
    SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
    const hpi::Vfs data = test::dataSet({{"music/4.mp3", steady(0.5, 0.1)}});
    Ear menuEar;
    MenuMusic menu;
    menu.setAudioTap(&menuEar, Ear::tap);
    menu.musicVolume = 128;
    menu.playTrack(data, 3);
    EXPECT_TRUE(eventually([&] { return menuEar.blocks > 4 && menuEar.hears(8191, 8191); }));
    menu.reopen();
    // The level 0.5, about 16383, was heard as 8191 at music volume 128. This leaves a quarter of
    // that, 2047.
    menu.masterVolume = 64;
    EXPECT_TRUE(eventually([&] { return menuEar.hears(2047, 2047); }));
    menu.startLoop(data, "sounds/missing.wav");
    EXPECT_FALSE(menu.active());
}

TEST_F(Players, TheMixerOutlivesHundredsOfOtherOpensAndAnAbsentChoice) {
    for (int i = 0; i < 300; ++i) listAudioDevices(AudioDirection::Capture);
    setAudioDevice("unplugged headphones");
    EXPECT_EQ(currentAudioDevice(), "");
    const int before = ear.blocks;
    // Two further blocks are asked for, as one may have been under way when the count was read.
    EXPECT_TRUE(eventually([&] { return ear.blocks > before + 1; }));
}

// For the thread sanitizer.
TEST_F(Players, EverythingMayChangeWhileTheCallbackRuns) {
    Playlist playlist(bank);
    for (int round = 0; round < 300; ++round) {
        bank.playWorld("hum", static_cast<float>(round % 3), 0, round % 8);
        bank.listen({static_cast<float>(round % 5), 0, 10, 10});
        bank.apply({.levels = {.master = round % 256}, .voices = round % 300});
        bank.setAudioTap(&ear, round % 9 != 0 ? Ear::tap : nullptr);
        if (round % 20 == 0) playlist.play(data, {1, 3}, Playlist::AtEnd::GoOn);
        playlist.update();
        if (round % 50 == 25) bank.openOutput();
        // Runs in rounds 49, 99 and so on up to 299, so the last round leaves a freshly
        // initialised bank for the check below.
        if (round % 50 == 49) playlist.reset(), bank.init(data);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(bank.hasOutput());
}

}  // namespace
}  // namespace vh::audio
