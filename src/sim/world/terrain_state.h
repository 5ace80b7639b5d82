#pragma once

#include "sim/core/cells.h"
#include "sim/core/shared_array.h"
#include "sim/search/nav_grid.h"
#include "sim/search/path_grid.h"

#include <atomic>
#include <bit>
#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

namespace vh::sim {

struct UnitType;

// Codes of a map cell above all feature types.
namespace cell_code {
constexpr std::uint16_t empty = 0xFFFF, continued = 0xFFFE, unplaceable = 0xFFFD, blocker = 0xFFFC,
                        road = 0xFFFB;
constexpr std::uint16_t firstSpecial = 0xFFFA;
}  // namespace cell_code

struct RetailMapFeatureCell {
    std::uint16_t code = cell_code::empty;  // the type anchored here, or a code from above
    std::uint8_t height = 0;
    std::uint8_t lowCorner = 0;               // the lowest of its four corner heights
    std::uint8_t anchorDx = 0, anchorDz = 0;  // cells back to the anchor of the feature that covers it
    std::uint8_t tag = 10;
    bool operator==(const RetailMapFeatureCell&) const = default;
};

struct RetailMapFeatureType {
    std::string name;
    std::int32_t footprintX = 1, footprintZ = 1;
    bool blocking = false, indestructible = false;
    bool clearable = false;  // neither it nor what it burns or breaks into stands for ever
    bool geothermal = false;
    std::uint8_t height = 0;
    bool natural = false;  // trees, plants, rocks
    bool operator==(const RetailMapFeatureType&) const = default;
};

// What a feature is worth, how it burns, and what remains of it. Features refer to their type by its place
// here.
struct FeatType {
    std::string name;
    bool flamable = false, burns = false;
    std::int32_t burnTicks = 0, dieTicks = 0;
    std::int32_t spreadChance = 0;  // percent
    std::int32_t sparkTicks = 0;
    std::int32_t burntType = -1, deadType = -1;  // -1: nothing remains
    float energy = 0, metal = 0;
    std::int32_t footprintX = 1, footprintZ = 1;
    bool blocking = false;
    std::int32_t decomposeTicks = 0;
    bool resurrectable = false, reclaimable = false, autoReclaimable = true;
    bool indestructible = false, geothermal = false;
    std::int32_t damage = 0;
    std::uint8_t height = 0;
    std::string object;
    bool natural = false;
    bool clearable = true;                 // neither it nor what it burns or breaks into stands for ever
    const UnitType* raisedUnit = nullptr;  // that a resurrection makes of it
    std::uint16_t mapNumber = 0;           // where it was last found among the map's feature types
};

struct Feature {
    std::int32_t id = 0;  // of map features: the index of the anchor cell
    Fixed x, z;
    std::int32_t footprintX = 1, footprintZ = 1;
    float energy = 0;
    bool blocking = false;
    bool alive = false;
    std::uint8_t fadeTicks = 0;
    std::int32_t type = -1;
    bool burning = false;
    std::int32_t ignitedTick = 0;
    std::uint64_t ignitionSerial = 0;
    std::int32_t damage = 0;  // taken so far
    std::int32_t spreadTicks = 0, burnTicks = 0, dieTicks = 0;
};

// Positions of features to which something happens: a map has thousands, and most only stand there.
class FeatureMarks {
  public:
    void add(std::size_t position) {
        if (position / 64 >= words.size()) words.resize(position / 64 + 1);
        words[position / 64] |= bit(position);
    }
    // Calls visit(position) in ascending order, also for those that are marked meanwhile further on. It
    // returns whether the feature stays marked.
    template <class Visit>
    void visitEach(Visit&& visit) {
        for (std::size_t word = 0; word < words.size(); ++word)
            for (std::uint64_t left = words[word]; left != 0;) {
                const std::size_t position = word * 64 + static_cast<std::size_t>(std::countr_zero(left));
                if (!visit(position)) words[word] &= ~bit(position);
                left = words[word] & ~(bit(position) | (bit(position) - 1));
            }
    }

  private:
    static std::uint64_t bit(std::size_t position) { return std::uint64_t{1} << position % 64; }
    std::vector<std::uint64_t> words;
};

// The types that share one set of limits, and their grid. It stays empty until somebody asks for it: most
// sets of a large mod belong to buildings, which rarely do.
struct NavClass {
    NavLimits limits;
    mutable NavGrid grid;
};

// How bodies of one size could stand on one grid, among everything that stands there now: a grade for every
// cell that the footprint may begin on. Path searches read it, thousands of cells a tick.
struct SearchGradePlane {
    const UnitType* type = nullptr;         // one of those that have this grid and this footprint
    std::uint32_t countedBefore = 0;        // mobile bodies count once they have stood since before this tick
    std::int32_t excludedUnit = 0;          // the one whose search runs is not in its own way
    Standing standing = Standing::GoRound;  // for that search
    std::uint64_t checksum = 0;             // of all grades, kept with every write
    SharedArray<std::uint8_t> grades;  // not packed in keyframes: that would take longer than all the rest
};

struct TerrainPlanes {
    std::int32_t mapWidth = 0, mapHeight = 0;  // cells of 16 map units
    std::int32_t seaLevel = 0;
    SharedArray<std::uint8_t> heights;     // at the north-west corner of each cell
    SharedArray<HeightRange> cellHeights;  // of its four corners
    SharedArray<std::uint8_t> slopePlane;  // highest less lowest of the nine corners around each corner
    SharedArray<std::uint8_t> depthPlane;  // below the sea
    SharedArray<std::uint8_t>
        flightHeights;  // of each block of 8 x 8 cells: the highest ground or sea around
    SharedArray<std::uint16_t>
        sightHeights;  // of each sight cell: low byte to be seen, high byte hides what is behind
    SharedArray<std::uint8_t> roadCells;        // empty on a map without roads
    PackedWhenKept<std::uint8_t> blockOverlay;  // 1 where the map or a building closes a cell

    // For types without a class of their own, and for lines of fire: those over water pass above it.
    NavGrid landNav, seaNav, hoverNav, surfaceNav;
    std::vector<NavClass> classNavs;
    std::map<NavLimits, std::int32_t> navClassKeys;
    std::vector<std::int32_t> navClassOfType;  // by type index; -1 for those that fly
    std::uint64_t navClassesSince = 0;         // revision of landNav when the classes were made
    bool navClassesReady = false;

    std::vector<SearchGradePlane> searchPlanes;  // made for the first search of their kind
    std::int32_t activeSearchPlane = -1;         // that of the search which runs

    std::uint64_t blockingRevision = 0;
    // Where features have come or gone since the group navigator last looked. Beyond 1,024 rectangles only
    // the flag is kept, and it has to look everywhere.
    std::vector<CellRect> navigatorChanges;
    bool navigatorChangesOverflow = false;

    PackedWhenKept<RetailMapFeatureCell> mapFeatureCells;
    std::vector<RetailMapFeatureType> mapFeatureTypes;
    std::vector<std::string> mapFeatureNames;
    SharedArray<std::uint16_t> mapFeaturePlane;  // as the map was when the match began

    std::vector<FeatType> featTypes;
    std::map<std::string, std::int32_t> corpseTypes;  // by name of the unit type

    std::vector<Feature> features;
    std::unordered_map<std::int32_t, std::int32_t> featureIndex;  // id to position
    FeatureMarks burningFeatures, dyingFeatures, fadingFeatures;
    std::uint64_t ignitions = 0;       // so far, in the order in which they burn
    std::uint32_t featureChanges = 0;  // for those who draw; read with atomic_ref
};

// The terrain's grids point into its own planes, so every copy or move binds them anew.
struct Terrain : TerrainPlanes {
    Terrain() = default;
    Terrain(const Terrain& other) : TerrainPlanes(other) { bindGrids(); }
    Terrain(Terrain&& other) noexcept : TerrainPlanes(std::move(other)) { bindGrids(); }
    Terrain& operator=(Terrain other) noexcept {
        TerrainPlanes::operator=(std::move(other));
        bindGrids();
        return *this;
    }

    void bindGrids();
    void noteNavigatorChange(const CellRect& cells);
};

}  // namespace vh::sim
