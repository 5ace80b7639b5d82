/*
 * Reads a map's header and small picture part by part, and turns a runtime_error on the way into a
 * damage report and an empty result.
 */
#include "data/maps/map_picture.h"

#include "data/archives/vfs.h"

namespace vh::tnt {

std::optional<Map> loadPicture(const hpi::Vfs& data, const std::string& path) {
    const auto part = [&](std::uint64_t offset, std::uint64_t length) {
        return data.readPart(path, offset, length);
    };
    try {
        return Map::loadPicture(part, path);
    } catch (const std::runtime_error& fault) {
        data.reportDamaged(path, fault.what());
        return std::nullopt;
    }
}

}  // namespace vh::tnt
