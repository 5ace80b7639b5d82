#include "client/art/sprite_files.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/vfs.h"

#include <algorithm>

namespace vh::client {

std::vector<gaf::Sequence> SpriteFiles::sequencesOf(std::string_view name, const gaf::IsWanted& isWanted) {
    const std::string path = "anims/" + lowered(name) + ".gaf";
    const auto kept = std::ranges::find(recent, path, &File::path);
    const File& file = kept != recent.end() ? *kept : open(path);
    try {
        if (!file.bytes.empty()) return gaf::loadSome(file.bytes, palette.source, path, isWanted);
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }
    return {};
}

const SpriteFiles::File& SpriteFiles::open(const std::string& path) {
    File& file = recent.emplace_back(File{path, {}});
    try {
        Bytes bytes = palette.ready ? vfs.read(path) : Bytes();
        // A file that would take too much memory as a whole is refused as a whole.
        if (!bytes.empty()) gaf::outline(bytes, path);
        file.bytes = std::move(bytes);
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }

    constexpr std::size_t mostBytes = 128 << 20, mostFiles = 64;
    for (size += file.bytes.size(); recent.size() > 1 && (size > mostBytes || recent.size() > mostFiles);) {
        size -= recent.front().bytes.size();
        recent.pop_front();
    }
    return file;
}

}  // namespace vh::client
