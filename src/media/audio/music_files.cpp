/*
 * Finds, decodes and resamples music tracks. `loadTrack` tries the player's own file and then the
 * one in the data set; both go through `decode`, which picks a decoder by the first four bytes and
 * lowers the rate where needed. Sizes are checked before a file is read and again as samples pile
 * up. The player's files sit in one shared table behind a mutex, with a revision by which others
 * notice a change.
 */
#include "media/audio/music_files.h"

#include "base/files.h"
#include "base/report.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "media/audio/music_decoders.h"

#include <SDL_error.h>
#include <algorithm>
#include <mutex>

namespace vh::music {

namespace {

constexpr const char* lengthFault = "track too long";

struct Format {
    void (*decoder)(ByteView, TrackSink&);
    const char* refusal;
};
constexpr Format flac{decodeFlac, "not a FLAC file this can play"};
constexpr Format vorbis{decodeVorbis, "not an Ogg Vorbis file this can play"};
// The choice for whatever has none of the known first bytes, which is why its refusal names all
// four formats.
constexpr Format mp3{decodeMp3, "not a WAV, MP3, FLAC or Ogg Vorbis file"};

struct CustomTracks {
    std::mutex mutex;
    std::map<int, std::string> files;
    std::uint32_t revision = 0;
};

CustomTracks& customTracks() {
    static CustomTracks tracks;
    return tracks;
}

// The files are numbered from 2.
std::string pathOf(int track) { return "music/" + std::to_string(std::int64_t{track} + 1) + ".mp3"; }

std::optional<Pcm16> decodeAtOwnRate(ByteView file, std::string& error) {
    const std::string magic = textAt(file, 0, 4);
    if (file.empty() || magic == "RIFF") return audio::readWav(file, &error, audio::maxTrackBytes);

    const auto [decoder, refusal] = magic == "fLaC" ? flac : magic == "OggS" ? vorbis : mp3;
    TrackSink sink(file.size());
    if (file.size() <= audio::maxTrackBytes) decoder(file, sink);
    // Tested before the sink's content, because after an overflow the sink still holds samples,
    // and a track cut short by the limit must not pass as whole. Without an overflow, whatever was
    // decoded before an error counts as success.
    const bool tooLong = file.size() > audio::maxTrackBytes || sink.overflowed();
    if (!tooLong && !sink.empty()) return sink.take();
    error = tooLong ? lengthFault : refusal;
    return std::nullopt;
}

std::optional<Pcm16> loadCustom(const std::string& path, int rate, std::string& error) try {
    const std::filesystem::path file = u8path(path);
    const std::uintmax_t size = std::filesystem::file_size(file);
    // Set before the test so that the early return already has its reason.
    error = size == 0 ? "cannot read the file" : lengthFault;
    if (size == 0 || size > audio::maxTrackBytes) return std::nullopt;
    return decode(readFile(file), rate, &error);
} catch (const std::exception&) {
    error = "cannot read the file";
    return std::nullopt;
}

std::optional<Pcm16> loadOriginal(const hpi::Vfs& data, int track, int rate, std::string& error) try {
    error = lengthFault;
    // An unknown size counts as 0 and goes on to `read`; an exception from there supplies the
    // reason.
    if (data.sizeOf(pathOf(track)).value_or(0) > audio::maxTrackBytes) return std::nullopt;
    return decode(data.read(pathOf(track)), rate, &error);
} catch (const std::exception& failure) {
    error = failure.what();
    return std::nullopt;
}

}  // namespace

std::optional<Pcm16> decode(ByteView file, int rate, std::string* error) {
    std::string reason;
    std::optional<Pcm16> pcm = decodeAtOwnRate(file, reason);
    // The rate is lowered but not raised: when 44100 is asked for, 48000 Hz becomes 44100 and
    // 22050 Hz stays.
    if (pcm && !audio::convert(*pcm, std::min(pcm->rate, rate), pcm->channels, audio::maxTrackBytes)) {
        reason = SDL_GetError();
        pcm.reset();
    }
    if (!pcm && error) *error = reason;
    return pcm;
}

std::optional<Pcm16> loadTrack(const hpi::Vfs& data, int track, int rate, Custom custom) {
    std::string reason;
    // `path` is a copy, so the table is not locked while the file decodes.
    if (const std::string path = customFile(track); custom == Custom::Allowed && !path.empty()) {
        if (std::optional<Pcm16> pcm = loadCustom(path, rate, reason)) {
            logLine("music: track %d plays %s", track, path.c_str());
            return pcm;
        }
        logLine("music: custom track %d (%s) will not play: %s -- playing the original", track, path.c_str(),
                reason.c_str());
    }
    std::optional<Pcm16> pcm = loadOriginal(data, track, rate, reason);
    if (!pcm) logLine("music: track %d will not play: %s", track, reason.c_str());
    return pcm;
}

void setCustom(const std::map<int, std::string>& tracks) {
    CustomTracks& custom = customTracks();
    const std::scoped_lock lock(custom.mutex);
    // Compared before the assignment, so that setting the same files again does not make the
    // playlist retry tracks that failed.
    if (custom.files != tracks) ++custom.revision;
    custom.files = tracks;
}

std::string customFile(int track) {
    CustomTracks& custom = customTracks();
    const std::scoped_lock lock(custom.mutex);
    const auto found = custom.files.find(track);
    return found == custom.files.end() ? std::string() : found->second;
}

std::uint32_t customRevision() {
    CustomTracks& custom = customTracks();
    const std::scoped_lock lock(custom.mutex);
    return custom.revision;
}

std::vector<SideTracks> sideTracks(const hpi::Vfs& data) {
    // The loop relies on this order: index 0 takes tracks 1 to 7, files 2.mp3 to 8.mp3, and index
    // 1 the rest. Empty groups are removed afterwards, since doing so earlier would shift the
    // indexes.
    std::vector<SideTracks> groups{{"BATTLE", {}}, {"BUILDING", {}}};
    for (int track = 1; track <= trackCount; ++track)
        if (data.has(pathOf(track))) groups[track <= battleTracks ? 0 : 1].tracks.push_back(track);
    std::erase_if(groups, [](const SideTracks& group) { return group.tracks.empty(); });
    return groups;
}

}  // namespace vh::music
