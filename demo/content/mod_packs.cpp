#include "demo/content/mod_packs.h"

#include "base/ascii.h"
#include "demo/writers/archives.h"

namespace vh::demo {
namespace {

std::string withThickerHull(const Bytes& unitFile) {
    std::string text(unitFile.begin(), unitFile.end());
    const std::size_t value = text.find('=', lowered(text).find("maxdamage")) + 1;
    const std::size_t length = text.find(';', value) - value;
    return text.replace(value, length, std::to_string(std::stoi(text.substr(value, length)) * 3 / 2));
}

}  // namespace

void addThickerHulls(Files& files) {
    std::map<std::string, std::string> units;
    for (const auto& [path, bytes] : files)
        if (lowered(path).starts_with("units/") && lowered(path).ends_with(".fbi"))
            units[path] = withThickerHull(bytes);
    std::vector<ArchiveFile> bundled;
    for (const auto& [path, text] : units) bundled.push_back({path, viewOf(text), {}});
    files["mods/game/Thicker Hulls/hulls.hpi"] = packBundle(bundled);
}

}  // namespace vh::demo
