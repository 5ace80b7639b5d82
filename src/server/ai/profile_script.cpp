#include "server/ai/profile_script.h"

#include "base/report.h"
#include "data/archives/virtual_path.h"
#include "data/text/tdf.h"
#include "sim/setup/schemas.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace vh::ai {
namespace {

constexpr std::size_t mostPackageBytes = 262144;

std::vector<std::string> candidatesFor(const std::string& name) {
    const std::size_t last = name.find_last_of("./\\");
    const std::string stem = last != std::string::npos && name[last] == '.' ? name.substr(0, last) : name;
    if (stem.empty()) return {"ai/default.txt"};
    return {"ai/" + stem + ".txt", "ai/default.txt"};
}

// A path may come from a map, and must not write lines of its own into the log.
std::string printable(std::string text) {
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < ' ' || c == 0x7F; }, '?');
    return text;
}

struct Found {
    Bytes bytes;
    ClassicProfileLayer layer = ClassicProfileLayer::None;
};

std::optional<Found> find(const hpi::Vfs& data, const std::string& path, const PackageFiles* modFiles,
                          const PackageFiles* mapFiles) {
    bool refused = false;
    for (const auto& [files, layer] : {std::pair(modFiles, ClassicProfileLayer::GameMods),
                                       std::pair(mapFiles, ClassicProfileLayer::MapPackage)}) {
        if (!files) continue;
        const auto file = files->find(vpath::key(path));
        if (file == files->end()) continue;
        if (file->second.size() <= mostPackageBytes) return Found{file->second, layer};
        logLine("AI profile %s in %s ignored: %zu bytes, over the %zu-byte limit", printable(path).c_str(),
                describe(layer), file->second.size(), mostPackageBytes);
        refused = true;
    }
    constexpr bool skipMaps = false;
    std::optional<Bytes> bytes = data.tryRead(path, skipMaps, refused);
    if (!bytes) return std::nullopt;
    return Found{std::move(*bytes), ClassicProfileLayer::BaseData};
}

}  // namespace

const char* describe(ClassicProfileLayer layer) {
    constexpr const char* words[] = {"nowhere", "the base data", "the game mods", "the map package"};
    return words[static_cast<std::size_t>(layer)];
}

std::string classicMapAiProfile(const hpi::Vfs& data, const std::string& mapName, int playerCount) {
    const std::string path = vpath::replaceExtension(mapName, ".ota");
    try {
        const std::optional<Bytes> bytes = data.tryRead(path);
        if (!bytes) return {};
        const tdf::Node root = tdf::parseText(*bytes, path);
        const tdf::Node* const header = root.child("globalheader");
        if (!header) return {};
        const tdf::Node* schema = sim::pickOtaSchema(header, playerCount, -1);
        if (!schema) schema = header->child("map data");
        return schema ? schema->valueOr("aiprofile", "") : "";
    } catch (const std::runtime_error&) {
        return {};  // whether the map can be played at all is for the match's set-up to say
    }
}

ClassicProfileScript classicProfileScript(const hpi::Vfs& data, const std::string& name,
                                          const PackageFiles* modFiles, const PackageFiles* mapFiles,
                                          ClassicProfileLayer* layer) {
    if (layer) *layer = ClassicProfileLayer::None;
    for (const std::string& path : candidatesFor(name)) {
        const std::optional<Found> found = find(data, path, modFiles, mapFiles);
        if (!found) continue;
        if (layer) *layer = found->layer;
        return {path, std::string(found->bytes.begin(), found->bytes.end())};
    }
    return {};
}

}  // namespace vh::ai
