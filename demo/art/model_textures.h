#pragma once

#include "demo/writers/gaf.h"

#include <string_view>
#include <vector>

// What models are covered with. Each side has its own metal; tracks, glass and lamps are shared; player
// colours come as ten frames, one a seat.
namespace vh::demo {

struct TextureFile {
    std::string_view path;
    std::vector<GafSequence> textures;
};
const std::vector<TextureFile>& modelTextures();

// The frame that a player's unit shows, null when there is no such texture.
const Canvas* findModelTexture(std::string_view name, int seat);

}  // namespace vh::demo
