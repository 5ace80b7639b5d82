/*
 * Scans the maps of a data set into rows, and answers lookups, filters and sorts from them. A scan
 * reads the title tables first, because describing a map looks its title up there. It then drops
 * duplicate downloads, fills one row per map from its scenario file, start positions and sometimes
 * its terrain, and sorts as before. Lookups hand out pointers into the row vector, so a new scan
 * leaves them dangling and a new sort may put another map behind them.
 */
#include "client/room/map_list.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "client/room/map_seats.h"
#include "data/archives/optional_file.h"
#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/generator/map_id.h"
#include "data/maps/map_picture.h"
#include "data/maps/map_title.h"
#include "data/maps/start_count.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <charconv>
#include <set>

namespace vh::client {

namespace {

using mapgen::cellsPerSizeUnit;

// The suffix is 19 characters long: a space, an opening bracket, sixteen hex digits and a closing
// bracket. "Foo [0123456789abcdef]" becomes "Foo". A name that is nothing but such a suffix is
// returned whole, so the result is empty only for an empty name.
std::string_view withoutCacheSuffix(std::string_view name) {
    constexpr std::size_t digits = 16, length = digits + 3;
    if (name.size() <= length) return name;
    const std::string_view tail = name.substr(name.size() - length);
    // The search starts behind the bracket, so the first character that is no hex digit must be
    // the closing bracket at index 18.
    const bool isSuffix = tail.starts_with(" [") && tail.ends_with(']') &&
                          tail.find_first_not_of("0123456789abcdefABCDEF", 2) == length - 1;
    return isSuffix ? name.substr(0, name.size() - length) : name;
}

// A downloaded copy of an installed map would only be the same map twice.
auto mapsWithoutCopies(const hpi::Vfs& data) {
    auto maps = hpi::listMaps(data);
    // The installed names must be complete before anything is erased, since a copy may be listed
    // ahead of its original. A download without an installed original stays, and so do two
    // downloads with different digests.
    std::set<std::string> installed;
    for (const auto& [name, path] : maps)
        if (withoutCacheSuffix(name) == name) installed.insert(lowered(name));
    std::erase_if(maps, [&](const auto& map) {
        const std::string_view base = withoutCacheSuffix(map.first);
        return base != map.first && installed.contains(lowered(base));
    });
    return maps;
}

std::optional<int> leadingNumber(std::string_view text) {
    // std::from_chars does not skip leading blanks, so they go first. It stops at the first
    // character that is no digit, which makes "16 x 12" read as 16. Text without a number, or with
    // one too large for an int, gives nothing.
    text = withoutBlanks(text);
    int value = 0;
    const bool read = std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc{};
    return read ? std::optional(value) : std::nullopt;
}

// Sets both sizes or neither. From "16 x 12" the whole text yields 16 and the part behind the
// cross yields 12. Without a usable pair the sizes stay 0, and describe may then measure the
// terrain.
void readSize(std::string_view text, MapInfo& map) {
    const std::size_t cross = text.find('x');
    if (cross == std::string_view::npos) return;
    const auto width = leadingNumber(text), height = leadingNumber(text.substr(cross + 1));
    if (width && height) std::tie(map.sizeW, map.sizeH) = std::pair(*width, *height);
}

void measureTerrain(const hpi::Vfs& data, MapInfo& map) {
    const auto terrain = tnt::loadPicture(data, map.path);
    if (!terrain) return;  // it is listed without a size
    // Whole units only: the division drops a remainder of cells.
    map.sizeW = terrain->width / cellsPerSizeUnit;
    map.sizeH = terrain->height / cellsPerSizeUnit;
}

bool isWordCharacter(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_'; }

}  // namespace

bool sameMapId(std::string_view a, std::string_view b) {
    // One generated id on either side is enough to demand an exact match.
    return mapgen::isGeneratedMapId(a) || mapgen::isGeneratedMapId(b) ? a == b : sameName(a, b);
}

std::string otaField(std::string_view otaText, std::string_view key) {
    // The key is searched in the lowered copy, but the value is cut from the original at the same
    // offset, so it keeps its letter case.
    const std::string text = lowered(otaText);
    for (std::size_t at = text.find(key); at != std::string::npos; at = text.find(key, at + key.size())) {
        const std::size_t sign = text.find_first_not_of(" \t", at + key.size());
        // Rejects a hit inside a longer word: with the key "size", "mapsize=3" fails on the letter
        // before it and "sizes=3" on the missing equals sign. The search then goes on behind the
        // hit.
        if (sign == std::string::npos || text[sign] != '=' || (at > 0 && isWordCharacter(text[at - 1])))
            continue;
        const std::string_view rest = otaText.substr(sign + 1);
        return std::string(withoutBlanks(rest.substr(0, rest.find_first_of(";\r\n"))));
    }
    return {};
}

MapList::MapList(const hpi::Vfs& dataSet, const sim::TypeRegistry* unitTypes)
    : data(dataSet), registry(unitTypes) {
    loadTitles();
}

void MapList::loadTitles() {
    titles.clear();
    // The order of the files matters: emplace keeps the first title of a name, so the second file
    // only adds names that the first lacks. An empty title is skipped and does not block a later
    // one.
    for (const char* file : {"translate/maps.tdf", "translate/ipmaps.tdf"})
        for (const auto& [name, section] : hpi::readOptionalText(data, file).children)
            if (std::string title = section.valueOr("english", ""); !title.empty())
                titles.emplace(name, std::move(title));
}

void MapList::build(const Progress& progress) {
    loadTitles();
    rows.clear();
    auto maps = mapsWithoutCopies(data);
    for (auto& [name, path] : maps) {
        // Name and path are moved out, but the vector keeps its length, so the total given to the
        // progress callback stays right.
        rows.push_back(describe(std::move(name), std::move(path)));
        if (progress) progress(rows.size(), maps.size());
    }
    // Uses the key and direction already stored, so a new scan keeps the chosen order.
    sortBy(sortedBy, sortDirection());
    ready = true;
}

MapInfo MapList::describe(std::string name, std::string path) const {
    MapInfo map{std::move(name), std::move(path)};
    const tdf::Node ota = hpi::readOptionalText(data, vpath::replaceExtension(map.path, ".ota"));
    const tdf::Node* const header = ota.child("globalheader");
    if (header) {
        map.players = tnt::largestNumber(header->valueOr("numplayers", ""));
        readSize(header->valueOr("size", ""), map);
    }
    // Terrain is loaded only when the scenario file gave no size and a recipe lies beside the map.
    if (map.sizeW == 0 && data.has(vpath::replaceExtension(map.path, ".recipe"))) measureTerrain(data, map);
    map.starts = startCountOf(data, map.path);
    // A map that claims no player count gets the number of its start positions.
    if (map.players == 0) map.players = map.starts;
    if (ota.child("vhplaytest") || (header && header->numberOr("hasscenario", 0) != 0))
        map.scenario = mapScenarioInfo(data, map.path, registry);
    map.title = titleFor(map.name, header ? header->valueOr("missionname", "") : "");
    return map;
}

// A saved random map is called by its label.
std::string MapList::titleFor(const std::string& name, const std::string& missionName) const {
    // Tries the saved map's label, the title table, the mission name and last the plain name. A
    // title or mission name must pass titleNamesMap for this key. The suffix is cut off for the
    // lookup and put back behind the title, so a downloaded copy can still be told from its
    // namesake.
    const std::string_view base = withoutCacheSuffix(name);
    const std::string key = lowered(base), suffix = name.substr(key.size());
    if (mapgen::isSavedMapName(base)) return std::string(mapgen::shownMapName(base)) + suffix;
    if (const auto found = titles.find(key); found != titles.end() && titleNamesMap(found->second, key))
        return found->second + suffix;
    return titleNamesMap(missionName, key) ? missionName + suffix : name;
}

std::string MapList::mapTitle(const std::string& mapId) const {
    if (mapgen::isGeneratedMapId(mapId)) return mapgen::friendlyLabel(mapgen::decodeMapId(mapId));
    // This match is exact, letter case included. A map without a row gets its title from the
    // tables, or else keeps its name.
    const auto row = std::ranges::find(rows, mapId, &MapInfo::name);
    return row != rows.end() ? row->title : titleFor(mapId, "");
}

void MapList::sortBy(MapSort key, int direction) {
    sortedBy = key;
    ascending = direction > 0;
    const auto rank = [&](const MapInfo& map) {
        // Widened before multiplying, so that large sizes cannot overflow an int.
        const std::int64_t area = std::int64_t{map.sizeW} * map.sizeH;
        // Sorting by name gives each map the same first value, which leaves the decision to the
        // lowered name.
        return std::pair(key == MapSort::Players ? map.players
                         : key == MapSort::Size  ? area
                                                 : 0,
                         lowered(mapgen::shownMapName(map.name)));
    };
    std::ranges::stable_sort(rows, [&](const MapInfo& a, const MapInfo& b) {
        // Descending order swaps the operands instead of negating the result, because a negated
        // "less" would call equal rows smaller than each other. The names run backwards too.
        return ascending ? rank(a) < rank(b) : rank(b) < rank(a);
    });
}

const MapInfo* MapList::find(std::string_view name) const {
    const auto row =
        std::ranges::find_if(rows, [&](const MapInfo& map) { return sameMapId(map.name, name); });
    return row != rows.end() ? &*row : nullptr;
}

std::vector<const MapInfo*> MapList::shownRows(std::string_view filter) const {
    const std::string part = lowered(filter);
    const auto matches = [&](const std::string& text) {
        // An empty filter is found at position 0 of any text, so it shows the whole list.
        return lowered(text).find(part) != std::string::npos;
    };
    std::vector<const MapInfo*> shown;
    for (const MapInfo& map : rows)
        if (matches(map.title) || matches(map.name)) shown.push_back(&map);
    return shown;
}

}  // namespace vh::client
