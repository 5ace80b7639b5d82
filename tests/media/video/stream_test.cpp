/*
 * Sends live streams to a receiver on this machine and judges them by status texts, by the footage
 * that arrived and by the local copy. A stream works in the background: start only accepts or
 * refuses a configuration, and connecting, failing and ending show up later in status, so the
 * tests poll. After stop a test waits until the stream is inactive before it reads final numbers.
 * Recording straight to a file, the address rule for the bitrate and the audio ring are checked
 * without a receiver.
 */
#include "media/video/stream.h"

#include "base/files.h"
#include "media/video/stream_exchange.h"
#include "tests/support/stream/receiver.h"

#include <cmath>
#include <gmock/gmock.h>
#include <numbers>
#include <utility>
#include <vector>

namespace vh::video {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using namespace test;
using testing::HasSubstr;
using testing::Not;

const std::string key = "abcd-1234_EFGH-5678";

StreamConfig usual(const fs::path& copyDir = {}) {
    return {
        .width = 320, .height = 180, .fps = 30, .kbps = 1000, .key = Secret(key), .copyDir = utf8(copyDir)};
}

bool reaches(const Stream& stream, std::string_view state) {
    // A stream that has ended cuts the wait short. The state is compared again afterwards, because
    // the wait also succeeds for a stream that ended in some other state.
    return eventually([&] { return !stream.active() || stream.status().state == state; }) &&
           stream.status().state == state;
}

StreamStatus atItsEnd(const Stream& stream) {
    // The last status can still be read once the stream is inactive, and its frame and byte counts
    // no longer change.
    EXPECT_TRUE(eventually([&] { return !stream.active(); }));
    return stream.status();
}

// Feeds a red picture of 4 : 3 with a white pointer in its middle, and 441 Hz on six channels.
void perform(Stream& stream, const std::function<bool()>& done) {
    std::vector<std::int16_t> tone;
    // The integer division gives the six channels of a frame the same value. The 100 frames hold
    // one full period, which is 441 Hz at 44100, so blocks fed one after another join without a
    // click.
    for (int i = 0; i < 6 * 100; ++i)
        tone.push_back(std::int16_t(9000 * std::sin(i / 6 * std::numbers::pi / 50)));
    // The hot spot is the middle of the image, and 200, 150 is the middle of the 400 by 300 view.
    stream.cursor({std::make_shared<CursorImage>(CursorImage{40, 40, 20, 20, plainPicture(40, 40, bright)}),
                   200, 150, 1, 400, 300});
    const Bytes red = plainPicture(400, 300, redTone);
    EXPECT_TRUE(eventually([&] {
        // Picture and sound are offered anew in each poll, whatever the stream's own frame rate,
        // until the caller has enough or the stream has ended.
        stream.video(red.data(), 400, 300, 4 * 400);
        stream.audio(tone.data(), 100, 6);
        return !stream.active() || done();
    }));
}

void expectThePerformance(const Footage& footage) {
    SCOPED_TRACE(footage.file);
    EXPECT_EQ(footage.probe("v", "stream=codec_name,width,height,has_b_frames,color_range,color_space"),
              "h264,320,180,0,tv,bt709\n");
    EXPECT_EQ(footage.probe("a", "stream=codec_name,sample_rate,channels"), "aac,44100,2\n");
    // At a height of 180 the 4 : 3 picture is 240 wide, which leaves bars of 40 on both sides. The
    // probes lie 6 pixels to either side of the edges at 40 and 280, clear of the blur of
    // compression; 160 is under the pointer.
    for (const auto& [x, colour] :
         {std::pair{34, dark}, {46, redTone}, {160, bright}, {274, redTone}, {286, dark}})
        EXPECT_PRED2(looksLike, footage.pixel(x, 90), colour) << "at " << x;
    EXPECT_NEAR(footage.pitch(), 441, 5);
}

TEST(Stream, ArrivesWithPictureSoundAndPointerAndLeavesALocalCopy) {
    Receiver receiver;
    const TempFolder home;
    Stream stream(receiver.service());
    testing::internal::CaptureStderr();
    EXPECT_TRUE(stream.start(usual(home.path / "videos")));
    // A running stream refuses a second start and goes on undisturbed.
    EXPECT_FALSE(stream.start(usual()));
    // 75 frames are two and a half seconds at 30 per second.
    perform(stream, [&] { return stream.status().frames >= 75; });
    const StreamStatus live = stream.status();
    // What is on the disk now is what a killed client would leave.
    const Footage killed{home.write("killed.mp4", readFile(live.copyDetail))};
    // The order matters: the stream ends first, then the receiver, so the recording is finished
    // before it is probed. The log is fetched last, so it covers the closing as well.
    stream.stop();
    const StreamStatus ended = atItsEnd(stream);
    receiver.stop();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), Not(HasSubstr(key)));

    // The detail names the encoder in use. Which one that is depends on the machine, so both texts
    // are accepted, but only with the matching encoder.
    EXPECT_EQ(live.state, live.detail == softwareEncoder ? "LIVE - CPU FALLBACK" : "LIVE");
    EXPECT_EQ(live.copyState, "SAVING LOCAL COPY");
    EXPECT_EQ(ended.state, "OFF");
    EXPECT_EQ(ended.copyState, "LOCAL COPY SAVED");
    const Footage copy{ended.copyDetail};
    expectThePerformance(receiver.recording(key));
    expectThePerformance(copy);
    EXPECT_EQ(copy.frameCount(), ended.frames);
    EXPECT_GT(killed.frameCount(), 0);
    EXPECT_FALSE(fileHolds(copy.file, key));
    // The bitrate is kept up although the picture stands still.
    EXPECT_NEAR(ended.bytes * 8.0 * 30 / ended.frames / 1000, 1100, 450);
}

TEST(Stream, SendsNoKeyToAServiceThatItCannotTrust) {
    for (const std::string name : {"localhost", "another.example.org"}) {
        const Receiver receiver(name);
        StreamService service = receiver.service();
        // The two rounds differ in what is wrong: here the name is right but no authority is
        // known, in the other the authorities stay and the name is another.
        if (name == "localhost") service.authorities.clear();
        Stream stream(service);
        testing::internal::CaptureStderr();
        EXPECT_TRUE(stream.start(usual()));
        EXPECT_EQ(atItsEnd(stream).state, "FAILED - TLS CERTIFICATE NOT TRUSTED");
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        // No recording under the key means that the stream broke off before the key was sent.
        EXPECT_FALSE(fs::exists(receiver.recording(key).file));
    }
}

TEST(Stream, SaysThatItsKeyIsRefusedWithoutQuotingIt) {
    const Receiver receiver;
    Stream first(receiver.service()), second(receiver.service());
    ASSERT_TRUE(first.start(usual()));
    // The first stream must be sending before the second starts, or the second might get the key.
    ASSERT_TRUE(eventually([&] { return first.status().frames > 0; }));
    testing::internal::CaptureStderr();
    EXPECT_TRUE(second.start(usual()));  // The key is in use.
    EXPECT_EQ(atItsEnd(second).state, "FAILED - CANNOT CONNECT - CHECK KEY, NETWORK");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST(Stream, ComesBackAfterABreakWithANewLocalCopy) {
    Receiver receiver;
    const TempFolder videos;
    StreamService service = receiver.service();
    service.retryUnit = 300ms;
    Stream stream(service);
    StreamConfig config = usual(videos.path);
    // When the software encoder is asked for by name, the state is plain LIVE, without the note on
    // a fallback that reaches would not match.
    config.encoder = softwareEncoder;
    ASSERT_TRUE(stream.start(config) && reaches(stream, "LIVE"));
    const std::string firstCopy = stream.status().copyDetail;
    receiver.stop();
    // Only the beginning is compared, since the number of the attempt and the reason follow it.
    ASSERT_TRUE(eventually([&] { return stream.status().state.starts_with("RECONNECTING"); }));
    receiver.start();
    ASSERT_TRUE(reaches(stream, "LIVE"));
    EXPECT_NE(stream.status().copyDetail, firstCopy);
}

TEST(Stream, NoticesAServiceThatHangsUpOrStopsReading) {
    for (const Relay::Manner manner : {Relay::Manner::HangsUp, Relay::Manner::Stalls}) {
        const Receiver receiver;
        Relay relay(receiver);
        StreamService service = receiver.serviceAt(relay.port);
        // The next attempt is an hour away, so the state stays at 1/3 for the poll to find. The
        // stop below must also cut this wait short, or atItsEnd would fail.
        service.retryUnit = 1h;
        Stream stream(service);
        StreamConfig config = usual();
        config.kbps = 80000;  // It fills the system's buffers soon.
        ASSERT_TRUE(stream.start(config));
        // Frames must be flowing first, so that the relay breaks a working connection and not one
        // that is being set up.
        ASSERT_TRUE(eventually([&] { return stream.status().frames > 2; }));
        relay.manner = manner;
        EXPECT_TRUE(reaches(stream, "RECONNECTING 1/3 - CONNECTION DROPPED"));
        stream.stop();
        EXPECT_EQ(atItsEnd(stream).state, "OFF");
    }
}

TEST(Stream, RecordsBlackAndSilenceWhenNothingIsFedAndGoesOnWithoutItsCopy) {
    const TempFolder folder;
    const Footage footage{folder.path / "match.flv"};
    Stream stream;
    ASSERT_TRUE(stream.startRecording(usual(), utf8(folder.path / "missing" / "match.flv")));
    EXPECT_EQ(atItsEnd(stream).state, "FAILED - CHECK KEY, CONNECTION OR ENCODER");

    // The copy's folder would have to lie inside a plain file, so it cannot be created. The
    // recording itself must not suffer from that.
    ASSERT_TRUE(stream.startRecording(usual(folder.write("file", "") / "videos"), utf8(footage.file)));
    ASSERT_TRUE(eventually([&] { return stream.status().frames > 5; }));
    EXPECT_EQ(stream.status().state, "RECORDING");
    stream.stop();
    const StreamStatus ended = atItsEnd(stream);
    EXPECT_EQ(ended.copyState, "LOCAL COPY FAILED - CANNOT CREATE THE VIDEOS FOLDER");
    EXPECT_EQ(footage.frameCount(), ended.frames);
    EXPECT_PRED2(looksLike, footage.pixel(160, 90), dark);
    // The sound track exists but holds no tone at all, hence exactly 0.
    EXPECT_EQ(footage.pitch(), 0);
}

TEST(Stream, RefusesWhatIsOutOfRange) {
    using Spoil = void (*)(StreamConfig&);
    Stream stream({"rtmps://localhost:1/live2/", "example.org"});
    // Each entry spoils one field of a configuration that is otherwise accepted. The list names
    // its type because every lambda has a type of its own and must be converted to the function
    // pointer. The bitrates lie one outside the range: 1000 and 80000 are used by other tests.
    for (const Spoil spoil : std::initializer_list<Spoil>{
             [](auto& c) { c.key = {}; }, [](auto& c) { c.key = Secret(std::string(257, 'a')); },
             [](auto& c) { c.key = Secret("a/b"); }, [](auto& c) { c.key = Secret("a tls_verify=0"); },
             [](auto& c) { c.width = 1281; }, [](auto& c) { c.height = 8194; }, [](auto& c) { c.fps = 50; },
             [](auto& c) { c.kbps = 999; }, [](auto& c) { c.kbps = 80001; },
             [](auto& c) { c.copyDir = "http://host"; }, [](auto& c) { c.encoder = "h265"; }}) {
        StreamConfig config = usual();
        spoil(config);
        EXPECT_FALSE(stream.start(config));
        EXPECT_EQ(stream.status().state, "OFF");
    }
}

TEST(StreamService, LimitsTheBitrateOnlyInItsDomain) {
    EXPECT_TRUE(StreamService::builtIn().limitsBitrate());
    // The host counts without regard to case, to a final dot or to names in front of the domain.
    // "notexample.org" has no dot before the domain, "example.org.net" merely begins with it, and
    // the last address has another protocol.
    for (const auto& [address, limits] : {std::pair{"RTMP://Live.Example.org./app/", true},
                                          {"rtmps://example.org:443/", true},
                                          {"rtmps://notexample.org/", false},
                                          {"rtmps://example.org.net/example.org", false},
                                          {"https://example.org/", false}})
        EXPECT_EQ((StreamService{address, "example.org"}.limitsBitrate()), limits) << address;
}

TEST(AudioRing, KeepsTheNewestTwoSecondsAndThenGivesSilence) {
    const auto ring = std::make_unique<AudioRing>();
    std::vector<std::int16_t> mono(100'000);
    // Dividing by 4 keeps the highest value at 24999, within 16 bits.
    for (std::size_t i = 0; i < mono.size(); ++i) mono[i] = static_cast<std::int16_t>(i / 4);
    ring->offer(std::span(mono).first(500), 1);
    // This offer of 99500 samples is longer than the ring by itself. The newest 100000 - 11800 =
    // 88200 must remain, two seconds at 44100.
    ring->offer(std::span(mono).subspan(500), 1);
    // One frame more than the ring holds, filled with ones, so a zero at the end shows that
    // silence was written there.
    std::vector<StereoFrame> out(AudioRing::ringFrames + 1, {1, 1});
    ring->take(out);
    for (std::size_t i = 0; i < AudioRing::ringFrames; ++i)
        ASSERT_TRUE(out[i].left == mono[11'800 + i] && out[i].right == out[i].left) << i;
    EXPECT_EQ(out.back().left, 0);
}

}  // namespace
}  // namespace vh::video
