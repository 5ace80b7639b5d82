#pragma once

#include "media/audio/pcm.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace vh::hpi {
class Vfs;
}

// The music tracks of a data set and the player's own files that stand in for them. Any thread may call.
namespace vh::music {

inline constexpr int trackCount = 16;   // numbered from 1
inline constexpr int battleTracks = 7;  // the first ones; the others are for building

using Pcm16 = audio::Pcm;

// Decodes a whole WAV, MP3, FLAC or Ogg Vorbis file, known by its first bytes, to at most `rate` Hz. On
// failure `error`, if given, receives the reason.
std::optional<Pcm16> decode(ByteView file, int rate, std::string* error);

enum class Custom : std::uint8_t { Allowed, Ignored };
// The player's file for the track if there is one that plays, else the data set's. Logs what fails and never
// throws.
std::optional<Pcm16> loadTrack(const hpi::Vfs& data, int track, int rate, Custom custom);

// The player's files by track number, as UTF-8 paths.
void setCustom(const std::map<int, std::string>& tracks);
// Empty when the track has none.
std::string customFile(int track);
// Rises whenever those files change.
std::uint32_t customRevision();

struct SideTracks {
    std::string name;  // "BATTLE" or "BUILDING"
    std::vector<int> tracks;
};
// The tracks that the data set holds. A group without any is left out.
std::vector<SideTracks> sideTracks(const hpi::Vfs& data);

}  // namespace vh::music
