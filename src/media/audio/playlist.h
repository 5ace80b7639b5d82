#pragma once

#include "media/audio/pcm.h"

#include <future>
#include <optional>
#include <set>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::audio {

class SoundBank;

// Feeds a bank's mixer with music. Decoding a track and freeing one both take longer than a frame may, so
// both happen on threads of their own, and the main thread only swaps buffers.
class Playlist {
  public:
    enum class AtEnd : std::uint8_t { GoOn, Hold };

    explicit Playlist(SoundBank& output) : bank(output) {}

    // Starts to decode the first track; what plays goes on until that is ready. `data` must stay as it is
    // until `reset` or the end of the playlist. A track that has failed is passed over until the player's
    // files change.
    void play(const hpi::Vfs& data, std::vector<int> trackNumbers, AtEnd atEnd);
    void stop();
    // Stops, waits for the threads and forgets the failures: after it the data set may change.
    void reset();

    // Once a frame: brings in a track that is ready, at full level, and goes on when one has ended.
    void update();
    // Whether all is silent and no track is on its way.
    bool needsTrack();

  private:
    // Decodes the first entry from `index` on that is not known to fail.
    void decodeFrom(std::size_t index);
    void dropDecode();
    void bringIn(std::optional<Pcm> track);
    void swapMusic(Pcm track);

    SoundBank& bank;
    const hpi::Vfs* vfs = nullptr;
    std::vector<int> tracks;
    bool holdTrack = false;
    std::set<int> failed;
    std::uint32_t failedRevision = 0;  // of the player's files, when those failed
    std::future<std::optional<Pcm>> decoding;
    std::size_t decodingIndex = 0;
    bool interrupts = false;  // the track being decoded does not wait for the end of the one that plays
    std::vector<std::future<void>> chores;
};

}  // namespace vh::audio
