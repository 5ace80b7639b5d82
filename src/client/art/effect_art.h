#pragma once

#include "client/art/frame_timing.h"
#include "client/art/sprite_pages.h"

#include <map>
#include <string>
#include <vector>

namespace vh::client {

class SpriteFiles;

// An explosion, a flame, a puff of smoke. It has at least one frame and never changes.
struct EffectAnim {
    struct Frame {
        PagePicture picture;
        std::int32_t w = 0, h = 0;
        std::int32_t ox = 0, oy = 0;  // the pixel that lies on the effect's point
        std::int32_t duration = 0;
    };

    std::vector<Frame> frames;
    std::vector<std::uint16_t> durations;  // in ticks, as retailEffectFrame takes them
    bool loop = false;
};

class EffectArt {
  public:
    EffectArt(SpriteFiles& source, SpritePages& target) : files(source), pages(target) {}

    // A name is "file:sequence", or one word for a sequence in the file of the same name. Returns null when
    // there is no such animation. Either answer is looked for only once.
    const EffectAnim* effectFor(std::string_view name);

  private:
    EffectAnim load(std::string_view name);

    SpriteFiles& files;
    SpritePages& pages;
    std::map<std::string, EffectAnim, std::less<>> anims;
};

}  // namespace vh::client
