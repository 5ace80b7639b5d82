#pragma once

#include "client/art/sprite_pages.h"
#include "data/art/gaf.h"
#include "data/text/tdf.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

namespace vh::client {

class SpriteFiles;

// The origin is the pixel of the frame that lies on the feature's position.
struct FrameRect {
    std::int32_t width = 0, height = 0, originX = 0, originY = 0;
};

// The pixels of a frame that are at least half opaque, a bit each.
struct HitMask {
    std::int32_t width = 0, height = 0;
    std::size_t wordsPerRow = 0;
    std::vector<std::uint64_t> bits;

    bool covers(std::int32_t x, std::int32_t y) const {
        return x >= 0 && y >= 0 && x < width && y < height &&
               (bits[y * wordsPerRow + x / 64] >> x % 64 & 1) != 0;
    }
};

// The pictures of a feature in one of its states, shared by all features of the kind. It has at least one
// frame.
struct FeatArt {
    std::vector<PagePicture> frames;
    std::vector<FrameRect> frameRects;
    std::vector<HitMask> hitMasks;
    std::vector<std::int32_t> frameEnds;  // the tick, from the start, at which each frame gives way
    std::int32_t totalTime = 0;
    bool loops = false;

    std::vector<PagePicture> shadowFrames;  // one has no texture when the driver refused it
    std::vector<FrameRect> shadowRects;
    std::vector<std::uint16_t> shadowDelays;  // 0 counts as 1
    bool shadowLoops = false;
};

enum class FeatureLook : std::uint8_t { Normal, Burning, Dying };

// By lower-case name. Of two definitions with one name the later counts.
using FeatureDefs = std::map<std::string, tdf::Node, std::less<>>;

FeatureDefs loadFeatureDefs(const hpi::Vfs& vfs);

// Art never moves, and what has failed once is not tried again.
class FeatureArt {
  public:
    FeatureArt(SpriteFiles& source, SpritePages& target) : files(source), pages(target) {}

    // Returns null when the definition has no pictures for that look.
    const FeatArt* featureArtFor(const tdf::Node& definition, FeatureLook look);
    // A single frame for a feature that has only a model. `paint` is called once for each object; it may
    // throw or return a picture without pixels, and the answer is then null.
    const FeatArt* modelPicture(std::string_view object, const std::function<gaf::Image()>& paint);
    // A frame's outline filled with white. It is made on first use.
    PagePicture fadeSilhouette(const FeatArt& art, std::size_t frame);

  private:
    struct Key {
        std::string file, sequence, shadow;
        bool animated = false;
        FeatureLook look = FeatureLook::Normal;

        auto operator<=>(const Key&) const = default;
    };

    FeatArt load(const Key& key);
    void addFrame(FeatArt& art, const gaf::Frame& frame);
    void addShadowFrame(FeatArt& art, const gaf::Frame& frame);

    SpriteFiles& files;
    SpritePages& pages;
    std::map<Key, FeatArt> cache;
    std::map<const HitMask*, PagePicture> silhouettes;
};

}  // namespace vh::client
