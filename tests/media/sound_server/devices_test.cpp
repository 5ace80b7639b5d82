/*
 * Runs a private PulseAudio server and checks where a placed sound comes out of six speakers, then
 * takes that output away and checks the fallback to stereo. SoundServer points SDL and the command
 * line tools at its own socket before anything opens audio. The bank plays into the six-channel
 * sink while parec records the sink's monitor, and the test reads the newest complete frame of
 * that recording.
 */
#include "demo/writers/wav.h"
#include "media/audio/sound_bank.h"
#include "platform/process.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <SDL.h>
#include <gmock/gmock.h>
#include <thread>

namespace vh::audio {
namespace {

using namespace std::chrono_literals;

constexpr int speakers = 6;
// A channel's place in this list is its index in the recording: 3 is the subwoofer, 5 the rear
// right. The sink and the recorder share the list, so the server has no reason to remap.
const std::string channelMap = "front-left,front-right,front-center,lfe,rear-left,rear-right";

// The limit only ends a test that has failed.
bool eventually(const std::function<bool()>& state) {
    // Waits up to 30 seconds. The state is asked once more after the loop, so it must stay true
    // once it has become true.
    for (int i = 0; i < 3000 && !state(); ++i) std::this_thread::sleep_for(10ms);
    return state();
}

// PulseAudio with a stereo output, which is the default, and one for six speakers.
struct SoundServer {
    SoundServer() {
        SDL_setenv("SDL_AUDIODRIVER", "pulseaudio", 1);
        SDL_setenv("PULSE_SERVER", ("unix:" + socket).c_str(), 1);
        for (const char* variable : {"HOME", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME"})
            SDL_setenv(variable, folder.path.string().c_str(), 1);
        // With -n no default script is loaded, so the modules are numbered in the order given
        // here: 0 is the stereo sink, 1 the six-channel sink, 2 the socket. The test unloads by
        // that number.
        daemon.emplace(
            "pulseaudio",
            std::vector<std::string>{"-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no", "-L",
                                     "module-null-sink sink_name=two norewinds=1", "-L",
                                     "module-null-sink sink_name=six channels=6 norewinds=1 "
                                     "sink_properties=device.description=Six channel_map=" +
                                         channelMap,
                                     "-L", "module-native-protocol-unix auth-anonymous=1 socket=" + socket},
            platform::SpawnOptions{platform::Capture::OutputAndErrors});
        if (!eventually([&] { return std::filesystem::exists(socket); }))
            throw std::runtime_error("no sound server");
        control({"set-default-sink", "two"});
    }
    // The body runs before the members are destroyed, so SDL lets go of the server while it still
    // runs. Then the daemon goes before the folder with its socket.
    ~SoundServer() { SDL_QuitSubSystem(SDL_INIT_AUDIO); }

    void control(const std::vector<std::string>& arguments) {
        EXPECT_EQ(platform::Process("pactl", arguments).wait(30s), 0);
    }

    test::TempFolder folder;
    std::string socket = (folder.path / "socket").string();
    std::optional<platform::Process> daemon;
};

TEST(Devices, ASoundReachesItsCornerOfSixSpeakersAndAnUnpluggedChoiceFallsBack) {
    SoundServer server;
    const hpi::Vfs data =
        test::dataSet({{"sounds/hum.wav", demo::writeWav(std::vector<double>(22050, 0.5), {})}});
    EXPECT_THAT(listAudioDevices(AudioDirection::Playback), testing::Contains("Six"));
    // Chosen before init, which opens the output.
    setAudioDevice("Six");
    SoundBank bank;
    bank.init(data);
    ASSERT_EQ(bank.outChannels(), speakers);

    platform::Process recorder("parec",
                               {"-d", "six.monitor", "--format=s16le", "--channels=6", "--latency-msec=20",
                                "--channel-map=" + channelMap},
                               {platform::Capture::Output});
    bank.listen({0, 0, 100, 100});
    // The corner of the view to the right and below, which belongs to the rear right speaker.
    bank.playAt("hum", {.priority = 3, .place = Playing::Place{100, 100}, .loop = true});
    std::string recorded;
    const auto lastSample = [&](int channel) {
        // A frame is 12 bytes, and the division drops an incomplete one: 250 bytes give 20 frames,
        // and channel 5 of the last starts at byte 2 * (19 * 6 + 5) = 238.
        const std::size_t frames = recorded.size() / (2 * speakers);
        return frames == 0 ? 0 : i16At(viewOf(recorded), 2 * ((frames - 1) * speakers + channel));
    };
    ASSERT_TRUE(eventually([&] { return recorded += recorder.readOutput(), lastSample(3) > 5000; }))
        << "the subwoofer";
    EXPECT_NEAR(lastSample(5), 8191, 20) << "rear right";
    for (const int channel : {0, 1, 2, 4}) EXPECT_EQ(lastSample(channel), 0);

    server.control({"unload-module", "1"});
    // Waits until the server has dropped the sink, so that openOutput cannot find the chosen
    // device any more.
    ASSERT_TRUE(eventually([] { return listAudioDevices(AudioDirection::Playback).size() == 1; }));
    bank.openOutput();
    EXPECT_TRUE(bank.hasOutput());
    EXPECT_EQ(currentAudioDevice(), "");
    EXPECT_EQ(detectOutputChannels(), 2);
}

}  // namespace
}  // namespace vh::audio
