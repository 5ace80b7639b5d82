#include "client/art/sprite_files.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/vfs.h"
#include "ui/gfx/art.h"

#include <algorithm>

namespace vh::client {

std::span<const gaf::Sequence> SpriteFiles::sequencesOf(std::string_view name) {
    constexpr std::size_t mostKept = 16;
    const std::string path = "anims/" + lowered(name) + ".gaf";
    if (const auto kept = std::ranges::find(recent, path, &File::path); kept != recent.end())
        return kept->sequences;

    if (recent.size() == mostKept) recent.pop_front();
    File& file = recent.emplace_back(File{path, {}});
    try {
        if (palette.ready) file.sequences = gaf::load(vfs.read(path), palette.source, gaf::noKey, path);
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }
    return file.sequences;
}

Texture SpriteFiles::textureOf(int width, int height, ByteView pixels) const {
    static constexpr std::array<std::uint8_t, 4> clearColour{};
    if (width == 0 || height == 0) return textureOf(1, 1, clearColour);
    Texture texture = gpu.create(width, height);
    if (!texture) return {};
    premulUpload(texture.get(), pixels, width);
    SDL_SetTextureScaleMode(texture.get(), scaleMode);
    return texture;
}

}  // namespace vh::client
