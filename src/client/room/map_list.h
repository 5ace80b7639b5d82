#pragma once

#include "sim/setup/scenario_info.h"

#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::client {

struct MapInfo {
    std::string name;  // A downloaded map has sixteen digits of its digest behind it, in brackets.
    std::string path;
    std::string title = {};  // The name, as its makers spell it.
    int players = 0;         // As many as the map claims to be for.
    int starts = 0;
    int sizeW = 0, sizeH = 0;  // In units of 32 cells, or 0 when the map does not say.
    sim::ScenarioInfo scenario = {};
};

// The numbers are stored in the settings.
enum class MapSort { Name, Players, Size };

// Letter case does not tell two maps apart, except in the id of a generated one.
bool sameMapId(std::string_view a, std::string_view b);

// Returns the value of the first "key=value" in the text of a map's scenario file, or nothing. The key is
// given in small letters.
std::string otaField(std::string_view otaText, std::string_view key);

// Every map of a data set, with what the map picker shows of it.
class MapList {
  public:
    using Progress = std::function<void(std::size_t done, std::size_t all)>;

    // Without types, no scenario is found to lack a unit.
    explicit MapList(const hpi::Vfs& dataSet, const sim::TypeRegistry* unitTypes = nullptr);

    // False before the first scan, and when maps may have been downloaded since the last.
    bool ready = false;

    // A map with a damaged scenario file is listed with what could be read.
    void build(const Progress& progress);

    // A positive direction is ascending. Names decide between maps that are otherwise equal.
    void sortBy(MapSort key, int direction);
    MapSort sortKey() const { return sortedBy; }
    int sortDirection() const { return ascending ? 1 : -1; }

    const MapInfo* find(std::string_view name) const;
    // Returns the maps whose names or titles contain the filter in any letter case, in the list's order.
    std::vector<const MapInfo*> shownRows(std::string_view filter) const;
    // Returns what to call a map on the screen, also one that is not in the list.
    std::string mapTitle(const std::string& mapId) const;

  private:
    void loadTitles();
    MapInfo describe(std::string name, std::string path) const;
    std::string titleFor(const std::string& name, const std::string& missionName) const;

    const hpi::Vfs& data;
    const sim::TypeRegistry* registry;
    std::vector<MapInfo> rows;
    std::unordered_map<std::string, std::string> titles;  // By the name in small letters.
    MapSort sortedBy = MapSort::Name;
    bool ascending = true;
};

}  // namespace vh::client
