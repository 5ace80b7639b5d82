#include "base/files.h"

#include "demo/writers/wav.h"
#include "media/audio/gui_sounds.h"
#include "media/audio/music_decoders.h"
#include "media/audio/music_files.h"
#include "media/audio/sound_classes.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <gmock/gmock.h>
#include <set>

namespace vh::audio {
namespace {

Bytes fixture(const std::string& name) { return readFile(std::filesystem::path(VH_AUDIO_FIXTURES) / name); }

Bytes wav(int frames, demo::SoundForm form = {}) {
    return demo::writeWav(std::vector<double>(frames, 0.5), form);
}

Bytes with(Bytes file, std::size_t offset, std::uint32_t value) {
    setU32(file, offset, value);
    return file;
}

int peakIn(const Pcm& pcm, int channel) {
    int peak = 0;
    for (std::size_t i = channel; i < pcm.samples.size(); i += pcm.channels)
        peak = std::max<int>(peak, pcm.samples[i]);
    return peak;
}

TEST(MusicFiles, EveryFormatGivesExactlyItsFrames) {
    for (const char* name : {"left.mp3", "left.flac", "left.ogg"}) {
        const std::optional<Pcm> pcm = music::decode(fixture(name), 44100, nullptr);
        ASSERT_TRUE(pcm) << name;
        EXPECT_EQ(std::tuple(pcm->frames(), pcm->rate, pcm->channels), std::tuple(22050U, 44100, 2)) << name;
        EXPECT_NEAR(peakIn(*pcm, 0), 16384, 1200) << name;
        EXPECT_LT(peakIn(*pcm, 1), 300) << name;
    }
}

TEST(MusicFiles, SurroundVorbisIsPutInSpeakerOrderAndBroughtDownToTheRate) {
    const std::optional<Pcm> pcm = music::decode(fixture("centre.ogg"), 44100, nullptr);
    ASSERT_TRUE(pcm);
    EXPECT_EQ(std::tuple(pcm->frames(), pcm->rate, pcm->channels), std::tuple(8820U, 44100, 6));
    for (int channel = 0; channel < 6; ++channel)
        EXPECT_EQ(peakIn(*pcm, channel) > 10000, channel == 2) << channel;
}

TEST(MusicFiles, SaysWhyAFileWillNotPlay) {
    constexpr std::size_t rateField = 24;
    const auto text = [](std::string_view bytes) { return Bytes(bytes.begin(), bytes.end()); };
    const std::pair<Bytes, std::string> cases[] = {
        {{}, "empty file"},
        {text("abc"), "not a WAV, MP3, FLAC or Ogg Vorbis file"},
        {text("fLaC and nothing more"), "not a FLAC file this can play"},
        {text("OggS and nothing more"), "not an Ogg Vorbis file this can play"},
        {wav(10, {22050, 10, 16}), "unsupported WAV format"},
        {with(wav(50000), rateField, 1), "unsupported WAV format"}};
    for (const auto& [file, expected] : cases) {
        std::string reason;
        EXPECT_FALSE(music::decode(file, 44100, &reason));
        EXPECT_EQ(reason, expected);
    }
}

TEST(MusicFiles, ATrackEndsWhereItGrowsTooLongOrChangesItsFormat) {
    const std::vector<std::int16_t> second(1 << 20);
    music::TrackSink sink(28'000);
    EXPECT_TRUE(sink.append(second, 2, 44100));
    EXPECT_FALSE(sink.append(second, 1, 44100));
    EXPECT_FALSE(sink.overflowed());
    std::size_t bytes = 0;
    while (sink.append(second, 2, 44100)) ASSERT_LE(bytes += 2 * second.size(), maxTrackBytes);
    EXPECT_TRUE(sink.overflowed());
}

TEST(WavReader, TakesWhatIsThereAndNoMoreRoomThanAllowed) {
    constexpr std::size_t dataLengthField = 40;
    const Bytes file = with(wav(100, {11025, 1, 8}), dataLengthField, 0x7FFFFFF0);
    for (const std::size_t start : {0, 8}) {  // With and without the RIFF chunk around it.
        const std::optional<Pcm> lying = readWav(ByteView(file).subspan(start));
        ASSERT_TRUE(lying) << start;
        ASSERT_EQ(lying->frames(), 100U);
        EXPECT_NEAR(lying->samples[99], 16384, 256);
    }

    // A recorder that was cut off has not yet written the length.
    EXPECT_EQ(readWav(with(wav(100, {11025, 1, 8}), dataLengthField, 0)).value_or(Pcm{}).frames(), 100U);

    // Some programs write no byte behind a chunk of odd length.
    Bytes noted = wav(100, {11025, 1, 8});
    const std::string_view note("LIST\x5\0\0\0hello", 13);
    noted.insert(noted.begin() + 36, note.begin(), note.end());
    for (const bool padded : {false, true}) {
        if (padded) noted.insert(noted.begin() + 36 + std::ssize(note), 0);
        EXPECT_EQ(readWav(noted).value_or(Pcm{}).frames(), 100U) << padded;
    }

    EXPECT_FALSE(readWav(wav(1000, {11025, 1, 8}), nullptr, 1500)) << "as samples it is twice its file";
    Pcm slow = *readWav(wav(1000, {1000, 1, 16}));
    EXPECT_FALSE(convert(slow, 44100, 1, 80000));
    EXPECT_EQ(slow.rate, 1000);
}

TEST(MusicFiles, ThePlayersFileGoesFirstAndTheOriginalStandsInForIt) {
    const hpi::Vfs data = test::dataSet({{"music/4.mp3", wav(30)}, {"music/9.mp3", wav(10)}});
    const test::TempFolder folder;
    music::setCustom({{3, utf8(folder.path / "gone.ogg")}, {8, utf8(folder.write("own.wav", wav(20)))}});
    EXPECT_EQ(music::loadTrack(data, 3, 44100, music::Custom::Allowed).value().frames(), 30U);
    EXPECT_EQ(music::loadTrack(data, 8, 44100, music::Custom::Allowed).value().frames(), 20U);
    EXPECT_EQ(music::loadTrack(data, 8, 44100, music::Custom::Ignored).value().frames(), 10U);
    EXPECT_FALSE(music::loadTrack(data, 5, 44100, music::Custom::Allowed));
    music::setCustom({});

    const std::vector<music::SideTracks> groups = music::sideTracks(test::dataSet({{"music/9.mp3", "x"}}));
    ASSERT_EQ(groups.size(), 1U);
    EXPECT_EQ(std::tie(groups[0].name, groups[0].tracks), std::tuple("BUILDING", std::vector{8}));
}

TEST(SoundTables, ClassesSpreadOverTheirVariants) {
    SoundClasses classes;
    classes.load(test::dataSet(
        {{"gamedata/sound.tdf", "[Tank]{select1=A.WAV;select2=b;select3=;ok1=o;move1=m;42=x;}"}}));
    const auto variantsOf = [&](std::string_view event) {
        std::set<std::string> names;
        for (std::uint32_t seed = 0; seed < 20; ++seed)
            if (const std::string* name = classes.pick("tank", event, seed)) names.insert(*name);
        return names;
    };
    EXPECT_THAT(variantsOf("select"), testing::ElementsAre("a", "b"));
    EXPECT_THAT(variantsOf("move"), testing::ElementsAre("m", "o"));
    EXPECT_THAT(variantsOf(""), testing::IsEmpty());
    EXPECT_EQ(*classes.pick("tank", "move", 0), "m");
}

TEST(SoundTables, TheFirstEntryOfAnInterfaceKeyCounts) {
    const hpi::Vfs data =
        test::dataSet({{"gamedata/allsound.tdf", "[A]{}[a]{sound=Click;}[A]{sound=x;}[B]{sound=Y.WAV;}"}});
    guisound::Table table;
    EXPECT_EQ(table.fileFor(data, "A"), "click.wav");
    EXPECT_EQ(table.fileFor(data, "b"), "y.wav");
    EXPECT_EQ(guisound::Table().fileFor(test::dataSet({{"gamedata/allsound.tdf", "[A]{"}}), "A"), "");
}

}  // namespace
}  // namespace vh::audio
