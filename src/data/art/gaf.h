#pragma once

#include "data/art/palette.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}
namespace vh::tdf {
struct Node;
}

namespace vh::gaf {

struct Frame {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t xOffset = 0;       // of the anchor point, from the left edge
    std::int32_t yOffset = 0;       // and from the top
    std::int32_t duration = 2;      // in ticks, 1 to 300
    std::uint16_t rawDuration = 2;  // as stored
    std::uint8_t encoding = 0;
    std::uint8_t auxByte = 0;
    Bytes pixels;  // RGBA; alpha 0 = not drawn
};

struct Sequence {
    std::string name;
    std::vector<Frame> frames;
    std::uint8_t entryFlag = 0;
};

constexpr int noKey = -1;

// Pixels of the colour of `keyIndex` become transparent, whatever their own index. A damaged frame costs its
// sequence: a line names the file, and the other sequences are returned. Throws when there is none.
std::vector<Sequence> load(ByteView bytes, const Palette& palette, int keyIndex, std::string_view name);
std::vector<Sequence> load(const std::filesystem::path& file, const Palette& palette, int keyIndex);

// Decodes only the sequences whose names are wanted. The trees of a world share a file, and one of them is a
// hundredth of it.
using IsWanted = std::function<bool(std::string_view sequence)>;
std::vector<Sequence> loadSome(ByteView bytes, const Palette& palette, std::string_view name,
                               const IsWanted& isWanted);

// Everything but the pixels. Refuses what `load` refuses, so that a server which only wants to know how long
// something burns agrees with the clients that draw it.
std::vector<Sequence> outline(ByteView bytes, std::string_view name);

// What the pictures of a file take in memory once they are decoded, in bytes. Read from their heads alone, so
// that a stranger's file is judged before it costs anything. Counts no further than `enough`.
std::uint64_t decodedSize(ByteView bytes, std::uint64_t enough);

// Raw frame durations of anims/<name>.gaf; empty when there is no such animation.
std::vector<std::uint16_t> animationTiming(const hpi::Vfs& data, const std::string& name);

// How long map features burn and die, from their art. Lives for one pass over the feature definitions.
class FeatureBurnTiming {
  public:
    explicit FeatureBurnTiming(const hpi::Vfs& data) : vfs(&data) {}

    std::uint32_t body(const tdf::Node& feature, std::string_view key);  // 0 = no such sequence
    std::uint32_t burn(const tdf::Node& feature);  // body, then its flames; 0 = does not burn

  private:
    const hpi::Vfs* vfs;
    std::map<std::string, std::uint32_t> flameTiming;
    std::map<std::string, std::map<std::string, std::uint32_t>> sequenceTiming;
};

}  // namespace vh::gaf
