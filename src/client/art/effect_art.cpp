#include "client/art/effect_art.h"

#include "client/art/sprite_files.h"
#include "data/archives/virtual_path.h"

namespace vh::client {

const EffectAnim* EffectArt::effectFor(std::string_view name) {
    auto found = anims.find(name);
    if (found == anims.end()) found = anims.emplace(name, load(name)).first;
    return found->second.frames.empty() ? nullptr : &found->second;
}

EffectAnim EffectArt::load(std::string_view name) {
    const std::size_t colon = name.find(':');
    const std::string wanted = vpath::key(std::string(colon == name.npos ? name : name.substr(colon + 1)));
    EffectAnim anim;
    const auto isWanted = [&](std::string_view sequence) { return vpath::hasKey(sequence, wanted); };
    for (const gaf::Sequence& sequence : files.sequencesOf(name.substr(0, colon), isWanted)) {
        anim.loop = sequence.entryFlag != 0;
        for (const gaf::Frame& frame : sequence.frames) {
            anim.frames.push_back({pages.add(frame.width, frame.height, frame.pixels), frame.width,
                                   frame.height, frame.xOffset, frame.yOffset, frame.rawDuration});
            anim.durations.push_back(frame.rawDuration);
        }
        break;
    }
    return anim;
}

}  // namespace vh::client
