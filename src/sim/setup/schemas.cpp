#include "sim/setup/schemas.h"

#include "base/ascii.h"
#include "data/archives/optional_file.h"
#include "data/archives/virtual_path.h"
#include "data/generator/generate.h"
#include "data/generator/map_id.h"
#include "data/maps/start_count.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <exception>
#include <map>
#include <optional>

namespace vh::sim {
namespace {

const tdf::Node* schemaNumber(const tdf::Node& header, int number) {
    return header.child("schema " + std::to_string(number));
}

std::optional<int> startNumber(const tdf::Node& special) {
    const std::string what = lowered(special.valueOr("specialwhat", ""));
    if (!what.starts_with("startpos")) return std::nullopt;
    const std::size_t digits = what.find_first_not_of(" \t", 8);
    if (digits == std::string::npos) return std::nullopt;
    int number = 0;
    const auto [end, fault] = std::from_chars(what.data() + digits, what.data() + what.size(), number);
    if (fault == std::errc::result_out_of_range && what[digits] != '-') number = INT_MAX;
    return number >= 1 ? std::optional(number) : std::nullopt;
}

std::optional<tdf::Node> readScenario(const hpi::Vfs& data, const std::string& mapPath) {
    const std::string path = vpath::replaceExtension(mapPath, ".ota");
    return hpi::readOptional(data, path, [&](const Bytes& text) { return tdf::parseText(text, path); });
}

std::vector<MapPoint> generatedStarts(const std::string& mapId) {
    constexpr int cellSide = 16;
    std::vector<MapPoint> positions;
    for (const mapgen::Cell start : mapgen::startsOf(mapgen::parseMapId(mapId)))
        positions.emplace_back(static_cast<float>(start.x * cellSide),
                               static_cast<float>(start.y * cellSide));
    return positions;
}

}  // namespace

int otaPlayerCount(const std::vector<MatchSlot>& slots) {
    const auto last =
        std::find_if(slots.rbegin(), slots.rend(), [](const MatchSlot& slot) { return slot.active; });
    return static_cast<int>(slots.rend() - last);
}

const tdf::Node* pickOtaSchema(const tdf::Node* header, int playerCount, int schemaIndex) {
    if (!header) return nullptr;
    if (schemaIndex >= 0) return schemaNumber(*header, schemaIndex);
    int best = 0;
    const tdf::Node* chosen = nullptr;
    for (const char* kind : {"network 1", "network 2", "network 3", "network 4"})
        for (int number = 0; const tdf::Node* schema = schemaNumber(*header, number); ++number) {
            if (lowered(schema->valueOr("type", "")) != kind) continue;
            const int starts = tnt::startCount(*schema);
            if (starts == 0) continue;
            // An exact match beats everything, and more places beat fewer.
            if (starts == playerCount || playerCount == 0 || (starts > best && best != playerCount)) {
                best = starts;
                chosen = schema;
            }
        }
    return chosen ? chosen : schemaNumber(*header, 0);
}

std::vector<MapPoint> parseStartPositions(const hpi::Vfs& data, const std::string& mapPath, int playerCount,
                                          int schemaIndex) {
    std::vector<MapPoint> positions;
    try {
        if (mapgen::isGeneratedMapId(mapPath)) return generatedStarts(mapPath);
        const std::optional<tdf::Node> root = readScenario(data, mapPath);
        const tdf::Node* const header = root ? root->child("globalheader") : nullptr;
        if (!header) return positions;
        const tdf::Node* const schema = pickOtaSchema(header, playerCount, schemaIndex);
        const tdf::Node* specials = schema ? schema->child("specials") : nullptr;
        double scale = 1;
        if (!specials) {  // an older form, in cells
            const tdf::Node* const mapData = header->child("map data");
            specials = mapData ? mapData->child("specials") : nullptr;
            scale = 16;
        }
        if (!specials) return positions;
        std::map<int, MapPoint> byNumber;
        for (const auto& [name, special] : specials->orderedChildren())
            if (const std::optional<int> number = startNumber(*special))
                byNumber[*number] = {static_cast<float>(special->numberOr("xpos", 0) * scale),
                                     static_cast<float>(special->numberOr("zpos", 0) * scale)};
        for (const auto& [number, position] : byNumber) positions.push_back(position);
        const auto most = static_cast<std::size_t>(tnt::largestNumber(header->valueOr("numplayers", "")));
        if (most > 0 && most < positions.size()) positions.resize(most);
    } catch (const std::exception&) {
        // A map without places: the players start in a circle.
    }
    return positions;
}

std::vector<int> startSpotsFor(const std::vector<MatchSlot>& slots, std::size_t positionCount,
                               StartMode mode) {
    std::vector<int> spots(slots.size(), -1);
    const auto players = static_cast<std::size_t>(std::ranges::count(slots, true, &MatchSlot::active));
    std::vector<bool> taken(std::max(positionCount, players));
    if (mode == StartMode::BySlot)
        for (std::size_t i = 0; i < std::min(positionCount, slots.size()); ++i)
            if (slots[i].active) {
                spots[i] = static_cast<int>(i);
                taken[i] = true;
            }
    std::size_t next = 0;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (!slots[i].active || spots[i] >= 0) continue;
        while (taken[next]) ++next;
        taken[next] = true;
        spots[i] = static_cast<int>(next);
    }
    return spots;
}

std::vector<SchemaFeature> readSchemaFeatures(const tdf::Node* schema) {
    constexpr std::size_t longestName = 127;
    std::vector<SchemaFeature> found;
    const tdf::Node* const list = schema ? schema->child("features") : nullptr;
    if (!list) return found;
    for (const auto& [section, each] : list->orderedChildren()) {
        SchemaFeature feature{each->valueOr("featurename", "").substr(0, longestName),
                              each->intOr("xpos", -1), each->intOr("zpos", -1)};
        if (feature.x < 0 || feature.z < 0) feature.name.clear();
        found.push_back(std::move(feature));
    }
    return found;
}

std::vector<SchemaFeature> readMapSchemaFeatures(const hpi::Vfs& data, const std::string& mapPath,
                                                 int playerCount, int schemaIndex) {
    const std::optional<tdf::Node> root = readScenario(data, mapPath);
    if (!root) return {};
    return readSchemaFeatures(pickOtaSchema(root->child("globalheader"), playerCount, schemaIndex));
}

}  // namespace vh::sim
