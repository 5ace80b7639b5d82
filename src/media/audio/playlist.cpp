/*
 * Plays a list of tracks through the sound bank's mixer and decodes them in background tasks.
 * `play` starts a decode, `update` has to be called again and again to bring the finished track
 * in, and `bringIn` starts on the next one. Until the first track of a new list is in,
 * `interrupts` stays true and the former music plays on.
 */
#include "media/audio/playlist.h"

#include "base/report.h"
#include "media/audio/music_files.h"
#include "media/audio/sound_bank.h"

namespace vh::audio {

namespace {

// A task for which the system had no thread is ready too: it runs when its result is taken.
template <class T>
bool isReady(const std::future<T>& task) {
    return task.wait_for(std::chrono::seconds(0)) != std::future_status::timeout;
}

}  // namespace

void Playlist::play(const hpi::Vfs& data, std::vector<int> trackNumbers, AtEnd atEnd) {
    dropDecode();
    vfs = &data;
    tracks = std::move(trackNumbers);
    holdTrack = atEnd == AtEnd::Hold;
    interrupts = true;
    if (bank.hasOutput()) decodeFrom(0);
}

void Playlist::stop() {
    dropDecode();
    tracks.clear();
    swapMusic({});
}

// `stop` comes first because it adds chores. Clearing them waits for those still running, so no
// decode reads the data set afterwards.
void Playlist::reset() {
    stop();
    chores.clear();
    failed.clear();
}

void Playlist::update() {
    std::erase_if(chores, isReady<void>);
    if (decoding.valid()) {
        if (isReady(decoding) && (interrupts || bank.mixer()->musicEnded())) bringIn(decoding.get());
    } else if (tracks.size() == 1 && !holdTrack && !interrupts) {
        // A lone track is rewound, not decoded again. While `interrupts` is set this is skipped,
        // as the mixer still holds the former music.
        if (const auto mixer = bank.mixer(); mixer->musicEnded()) mixer->rewindMusic();
    }
}

bool Playlist::needsTrack() { return !decoding.valid() && bank.mixer()->musicEnded(); }

void Playlist::decodeFrom(std::size_t index) {
    if (const std::uint32_t revision = music::customRevision();
        std::exchange(failedRevision, revision) != revision)
        failed.clear();
    // Goes round the list at most once: with three tracks and index 2 it tries 2, 0, 1.
    for (std::size_t tried = 0; tried < tracks.size(); ++tried) {
        decodingIndex = (index + tried) % tracks.size();
        const int track = tracks[decodingIndex];
        if (failed.contains(track)) continue;
        // Captures copies, since `tracks` may change meanwhile. The data set must outlive the
        // task.
        decoding = std::async([data = vfs, track] {
            return music::loadTrack(*data, track, outputRate, music::Custom::Allowed);
        });
        return;
    }
    // The track that plays may have been faded out for this one, and would be mute until its end.
    if (interrupts) bank.mixer()->musicFade = fullLevel;
}

void Playlist::dropDecode() {
    if (!decoding.valid()) return;
    // Destroying a future from std::async waits for its task, so a second task does the waiting
    // and drops the result.
    chores.push_back(std::async([task = std::move(decoding)]() mutable { task.get(); }));
}

void Playlist::bringIn(std::optional<Pcm> track) {
    if (!track || track->samples.empty()) {
        failed.insert(tracks[decodingIndex]);
        return decodeFrom(decodingIndex + 1);
    }
    logLine("music: now playing track%d", tracks[decodingIndex]);
    swapMusic(std::move(*track));
    interrupts = false;
    if (tracks.size() > 1 && !holdTrack) decodeFrom(decodingIndex + 1);
}

void Playlist::swapMusic(Pcm track) {
    {
        // After the swap `track` is the old music. The block lets go of the mixer before that is
        // freed.
        const auto mixer = bank.mixer();
        mixer->swapMusic(track);
        mixer->musicFade = fullLevel;
    }
    if (track.samples.empty()) return;
    chores.push_back(std::async([old = std::move(track)]() mutable { old = Pcm{}; }));
}

}  // namespace vh::audio
