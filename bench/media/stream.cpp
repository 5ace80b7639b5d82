// What a live stream costs the game's threads and its own worker, against FFmpeg's bare calls.

#include "media/video/stream.h"

#include "media/video/encoders.h"
#include "media/video/rgba_scaler.h"
#include "tests/support/stream/receiver.h"

#include <benchmark/benchmark.h>
#include <ctime>
#include <vector>

namespace vh::video {
namespace {

using namespace std::chrono_literals;

// worker() runs at 30 frames a second, so 300 frames make ten seconds of recording.
constexpr int width = 1280, height = 720, frames = 300;

// Stripes and grain that slide along as `frame` grows.
Bytes moving(int w, int h, int frame) {
    Bytes rgba(std::size_t{4} * w * h);
    for (std::size_t i = 0; i < rgba.size(); ++i) {
        // i / 4 is the number of the pixel. At width 1280, byte 5124 belongs to pixel 1281, which
        // is column 1 of row 1; in frame 2 that gives x = 1 + 6 = 7 and y = 1 + 2 = 3.
        const unsigned x = i / 4 % w + 3 * frame, y = i / 4 / w + frame;
        // Dividing by 16 gives blocks of one colour, and the last term adds a grain of 0 to 15. At
        // x = 16, y = 0 the channels are 37, 74, 111 and 148. The cast keeps the low eight bits of
        // larger sums.
        rgba[i] = static_cast<std::uint8_t>((x / 16 * 37 + y / 16 * 91) * (i % 4 + 1) + (x * y >> 3) % 16);
    }
    return rgba;
}

// The first call draws thirty pictures of 3,686,400 bytes, about 110 MB, and later calls only look
// them up. Frame 30 shows picture 0 again. The references stay valid until the program ends.
const Bytes& pictureAt(std::int64_t frame) {
    static const std::vector<Bytes> loop = [] {
        std::vector<Bytes> made;
        for (int i = 0; i < 30; ++i) made.push_back(moving(width, height, i));
        return made;
    }();
    return loop[frame % loop.size()];
}

// The clocks passed here count processor time, so a sleeping thread adds nothing.
double cpuSeconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec + time.tv_nsec * 1e-9;
}

void scaler(benchmark::State& state) {
    // Keeps the picture at 16 to 9: 1920 gives 1080 and 2560 gives 1440.
    const int w = state.range(0), h = w * 9 / 16;
    const Bytes large = moving(w, h, 0);
    Bytes shrunk(4 * width * height);
    RgbaScaler alone(0);
    for (auto _ : state) alone.scale({large.data(), w, h}, {shrunk.data(), width, height});
}
BENCHMARK(scaler)->Arg(1920)->Arg(2560)->Unit(benchmark::kMillisecond);

void scalerOfFfmpeg(benchmark::State& state) {
    // Source and target each hold one row more than the 1080 and 720 rows that are scaled, which
    // leaves room for vector code that runs past the end of the last row.
    const Bytes large = moving(1920, 1081, 0);
    Bytes shrunk(4 * width * (height + 1));
    const Owned<SwsContext> area(sws_getContext(1920, 1080, AV_PIX_FMT_RGBA, width, height, AV_PIX_FMT_RGBA,
                                                SWS_AREA, nullptr, nullptr, nullptr));
    // swscale takes up to four planes. RGBA is packed into the first, and the others stay null
    // with a stride of zero.
    const std::uint8_t* const from[4] = {large.data()};
    std::uint8_t* const to[4] = {shrunk.data()};
    const int fromStride[4] = {4 * 1920}, toStride[4] = {4 * width};
    for (auto _ : state) sws_scale(area.get(), from, fromStride, 0, 1080, to, toStride);
}
BENCHMARK(scalerOfFfmpeg)->Unit(benchmark::kMillisecond);

// The processor time of all threads but the feeding one, for each frame of a recording. The bare calls are
// made at the same pace, since a processor that has slept is slower.
void worker(benchmark::State& state) {
    const StreamConfig config{width, height, 30, 6000, softwareEncoder};
    const test::TempFolder folder;
    // Draws the pictures now. Otherwise the thread below would draw them at its first frame, and
    // the work would count as part of the bare calls.
    pictureAt(0);
    // Process time less the caller's own time, so it has to be called on the thread that feeds the
    // stream.
    const auto others = [] {
        return cpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - cpuSeconds(CLOCK_THREAD_CPUTIME_ID);
    };
    for (auto _ : state) {
        const double before = others();
        // On a thread of their own the bare calls show up in others(). The join comes before the
        // second reading, so that their whole time is in it.
        std::jthread([&] {
            const auto exchange = std::make_unique<StreamExchange>();
            VideoEncoder video(config, Bitrate::AsConfigured, exchange->control);
            AudioEncoder sound;
            Owned<SwsContext> converter;
            fitConverter(converter, width, height, AV_PIX_FMT_RGBA, AV_PIX_FMT_YUV420P);
            const Owned<AVPacket> packet(av_packet_alloc());
            auto due = std::chrono::steady_clock::now();
            for (int frame = 0, sample = 0; frame < frames; ++frame) {
                const std::uint8_t* const from[4] = {pictureAt(frame).data()};
                const int stride[4] = {4 * width};
                AVFrame& into = video.picture();
                sws_scale(converter.get(), from, stride, 0, height, into.data, into.linesize);
                // The packets are dropped, so the bare figure contains no writing of a file.
                encode(video.codec(), video.frame(frame), *packet, [](AVPacket&) {});
                // 1470 samples a frame are 44,100 a second. Sound catches up with the picture in
                // whole codec frames: were these 1,024 samples long, frame 1 would encode two of
                // them and frame 2 one more.
                for (; sample < frame * 1470; sample += sound.frameSize())
                    encode(sound.codec(), sound.frame(exchange->sound, sample), *packet, [](AVPacket&) {});
                // The due time advances from the start and not from the last waking, so one late
                // frame does not delay those after it.
                std::this_thread::sleep_until(due += 33333us);
            }
        }).join();
        const double bare = others() - before;

        Stream stream;
        stream.startRecording(config, (folder.path / "bench.flv").string());
        // Hands over picture n once the stream has counted n frames, and polls in between. fed
        // starts at -1 so that picture 0 goes out at once.
        for (std::int64_t fed = -1, done = 0; done < frames; done = stream.status().frames) {
            if (done != fed) stream.video(pictureAt(fed = done).data(), width, height, 4 * width);
            std::this_thread::sleep_for(3ms);
        }
        // others() keeps growing, so the time before and the bare time come off. With readings of
        // 1, 4 and 9 seconds, bare is 3 and whole is 5.
        const double whole = others() - before - bare;
        state.counters["bare ms"] = 1000 * bare / frames;
        state.counters["worker ms"] = 1000 * whole / frames;
        state.counters["ratio"] = whole / bare;
        state.counters["late"] = stream.status().late;
    }
}
BENCHMARK(worker)->Iterations(1)->Unit(benchmark::kSecond);

// One picture and one block of 1,024 frames on six channels, to a receiver that has stopped reading.
void handOver(benchmark::State& state) {
    const test::Receiver receiver;
    test::Relay relay(receiver);
    Stream stream(receiver.serviceAt(relay.port));
    stream.start({width, height, 60, 80000, softwareEncoder, Secret("bench")});
    // The stream must have got through to the receiver and counted a frame before the relay
    // stalls; otherwise the loop would measure a stream that is still starting.
    test::eventually([&] { return stream.status().frames > 0; });
    relay.manner = test::Relay::Manner::Stalls;
    const std::vector<std::int16_t> block(6 * 1024, 1000);
    Bytes picture;
    double video = 0, audio = 0;
    for (auto _ : state) {
        // Restores the size before the clock is read, whatever the last call left in the vector,
        // so that an allocation here is not charged to the stream.
        picture.resize(4 * width * height);
        const double began = cpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        stream.video(picture, width, height);
        const double between = cpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        // The count is in frames, not values: 1,024 frames on six channels are the 6,144 values of
        // the block.
        stream.audio(block.data(), 1024, 6);
        audio += cpuSeconds(CLOCK_THREAD_CPUTIME_ID) - between;
        video += between - began;
        // About the pace of 60 pictures a second. The thread's clock stands still meanwhile, so
        // the counters leave the sleep out, while the benchmark's own real time includes it.
        std::this_thread::sleep_for(16ms);
    }
    state.counters["video us"] = 1e6 * video / state.iterations();
    state.counters["audio us"] = 1e6 * audio / state.iterations();
    state.counters["encoded"] = stream.status().frames;
    state.counters["replaced"] = stream.status().dropped;
}
BENCHMARK(handOver)->Iterations(240)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::video

BENCHMARK_MAIN();
