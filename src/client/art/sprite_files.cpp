#include "client/art/sprite_files.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/vfs.h"

#include <algorithm>

namespace vh::client {

std::span<const gaf::Sequence> SpriteFiles::sequencesOf(std::string_view name) {
    const std::string path = "anims/" + lowered(name) + ".gaf";
    if (const auto kept = std::ranges::find(recent, path, &File::path); kept != recent.end())
        return kept->sequences;

    File& file = recent.emplace_back(File{path, {}});
    try {
        if (palette.ready) file.sequences = gaf::load(vfs.read(path), palette.source, gaf::noKey, path);
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }
    for (const gaf::Sequence& sequence : file.sequences)
        for (const gaf::Frame& frame : sequence.frames) file.size += sizeof frame + frame.pixels.size();

    constexpr std::size_t mostBytes = 64 << 20, mostFiles = 64;
    for (size += file.size; recent.size() > 1 && (size > mostBytes || recent.size() > mostFiles);) {
        size -= recent.front().size;
        recent.pop_front();
    }
    return recent.back().sequences;
}

}  // namespace vh::client
