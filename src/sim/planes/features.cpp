/*
 * Keeps two records of the map's features in step: the codes in mapFeatureCells, which say what
 * covers a cell, and the Feature entries in terrain.features, found by id through featureIndex.
 * placeMapFeatures lays out the cells when a map is set up; later additions and changes go through
 * takeCells and leaveCells, which clear, write and report them. takeCells leaves the blocking of
 * the new cells to its caller, so addFeature and swapFeature do that afterwards. Entries are
 * marked dead rather than removed, and a feature is known on the map by its first cell, the
 * anchor.
 */
#include "sim/planes/features.h"

#include "sim/core/require.h"
#include "sim/planes/blocking.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/search_grades.h"
#include "sim/world/world.h"

#include <algorithm>
#include <atomic>
#include <stdexcept>

namespace vh::sim::features {
namespace {

constexpr std::size_t mostTypes = 65530;  // codes from there on have meanings of their own

std::size_t indexOf(const Terrain& terrain, Cell cell) {
    // Cells are numbered row by row: on a map 64 wide, (3, 2) is 2 * 64 + 3 = 131. There is no
    // bounds test, so ask holds or fits first.
    return static_cast<std::size_t>(cell.z) * static_cast<std::size_t>(terrain.mapWidth) +
           static_cast<std::size_t>(cell.x);
}

bool holds(const Terrain& terrain, Cell cell) {
    return cell.x >= 0 && cell.z >= 0 && cell.x < terrain.mapWidth && cell.z < terrain.mapHeight;
}

// A cell keeps the way back to its anchor in a byte for each direction.
bool fits(const Terrain& terrain, const CellRect& cells) {
    // Offsets start at 0, so a side of 255 needs 254 at most. The far edge is tested by
    // subtraction, once x and z are known to be at least 0, so that a huge footprint or position
    // cannot overflow a sum.
    return cells.width >= 1 && cells.height >= 1 && cells.width <= 255 && cells.height <= 255 &&
           cells.x >= 0 && cells.z >= 0 && cells.width <= terrain.mapWidth - cells.x &&
           cells.height <= terrain.mapHeight - cells.z;
}

CellRect cellsOf(const RetailMapFeatureType& type, Cell anchor) {
    return {anchor.x, anchor.z, type.footprintX, type.footprintZ};
}

void eachCellOf(const CellRect& cells, auto&& visit) {
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x) visit(Cell{x, z});
}

// The cells must fit the map and be cleared first. A 2 by 2 feature at (5, 8) puts its number
// there and `continued` on the other three cells; (6, 9) keeps offsets 1 and 1.
void write(Terrain& terrain, const CellRect& cells, std::uint16_t type) {
    eachCellOf(cells, [&](Cell cell) {
        RetailMapFeatureCell& at = terrain.mapFeatureCells[indexOf(terrain, cell)];
        at.anchorDx = static_cast<std::uint8_t>(cell.x - cells.x);
        at.anchorDz = static_cast<std::uint8_t>(cell.z - cells.z);
        const bool isAnchor = at.anchorDx == 0 && at.anchorDz == 0;
        at.code = isAnchor ? type : cell_code::continued;
    });
}

// Ground under it that no building may take stays so.
void erase(Terrain& terrain, Cell anchor) {
    // The anchor must hold a type number, which is read here before the loop wipes it.
    const CellRect cells =
        cellsOf(terrain.mapFeatureTypes[terrain.mapFeatureCells[indexOf(terrain, anchor)].code], anchor);
    eachCellOf(cells, [&](Cell cell) {
        std::uint16_t& code = terrain.mapFeatureCells[indexOf(terrain, cell)].code;
        // markEdges may have turned a continued cell into an unplaceable one; that code is left
        // alone.
        if (cell == anchor || code == cell_code::continued) code = cell_code::empty;
    });
}

// Clears the cells for something new. What stands for ever ends it, but does not bring back what had to go
// before.
template <class Cleared>
bool clearFor(Terrain& terrain, const CellRect& cells, Cleared&& cleared) {
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x) {
            if (terrain.mapFeatureCells[indexOf(terrain, {x, z})].code == cell_code::empty) continue;
            const std::optional<Cell> anchor = anchorAt(terrain, {x, z});
            // No anchor means a marker such as blocker or unplaceable, which refuses the place as
            // an indestructible feature does.
            if (!anchor || typeAt(terrain, *anchor)->indestructible) return false;
            // Copied before erase, since the anchor cell does not tell its type afterwards.
            const RetailMapFeatureType type = *typeAt(terrain, *anchor);
            erase(terrain, *anchor);
            cleared(*anchor, type);
        }
    return true;
}

// Ground that no building may take: the picture of the map hangs over its northern and southern edge by half
// the height there.
void markEdges(Terrain& terrain, bool lavaWorld) {
    if (terrain.mapWidth <= 1 || terrain.mapHeight <= 15) return;
    // Anchors and blockers keep their codes, so a feature stays known even where the ground around
    // it is closed.
    const auto closeCell = [&](Cell cell) {
        std::uint16_t& code = terrain.mapFeatureCells[indexOf(terrain, cell)].code;
        if (code == cell_code::empty || code == cell_code::continued) code = cell_code::unplaceable;
    };
    const auto pictureRow = [&](Cell cell) {
        return cellSize * cell.z - terrain.mapFeatureCells[indexOf(terrain, cell)].height / 2;
    };
    const std::int32_t lastRow = terrain.mapHeight - 1, bottom = cellSize * terrain.mapHeight - 127;
    for (std::int32_t z = 0; z <= lastRow; ++z)
        for (const std::int32_t x : {terrain.mapWidth - 2, terrain.mapWidth - 1}) closeCell({x, z});
    for (std::int32_t x = 0; x < terrain.mapWidth; ++x) {
        // Height lifts the picture: at row 0 a height of 100 gives 0 - 50 = -50, so the cell is
        // closed. The walk goes south and ends at the first cell whose picture row is 0 or more.
        for (std::int32_t z = 0; z <= lastRow && pictureRow({x, z}) < 0; ++z) closeCell({x, z});
        if (pictureRow({x, lastRow}) < bottom) continue;
        for (std::int32_t z = lastRow - 1; z >= 0; --z) {
            closeCell({x, z});
            if (pictureRow({x, z}) < bottom) break;
        }
    }
    if (!lavaWorld) return;
    eachCellOf({0, 0, terrain.mapWidth, terrain.mapHeight}, [&](Cell cell) {
        if (terrain.mapFeatureCells[indexOf(terrain, cell)].lowCorner <= terrain.seaLevel) closeCell(cell);
    });
}

RetailMapFeatureType mapTypeOf(const Terrain& terrain, const Feature& made) {
    RetailMapFeatureType type{.name = "untyped feature", .clearable = true};
    if (made.type >= 0) type = placementOf(terrain.featTypes.at(static_cast<std::size_t>(made.type)));
    type.footprintX = made.footprintX;
    type.footprintZ = made.footprintZ;
    type.blocking = made.blocking;
    return type;
}

// A battle leaves thousands of wrecks, of a few types.
std::optional<std::uint16_t> numberOf(Terrain& terrain, const Feature& made) {
    std::vector<RetailMapFeatureType>& types = terrain.mapFeatureTypes;
    const RetailMapFeatureType wanted = mapTypeOf(terrain, made);
    std::uint16_t* const last =
        made.type >= 0 ? &terrain.featTypes[static_cast<std::size_t>(made.type)].mapNumber : nullptr;
    // The number remembered from last time saves the search. The type is still compared in full,
    // because this feature may have a footprint or blocking of its own, or the list may have been
    // replaced.
    if (last && *last < types.size() && types[*last] == wanted) return *last;

    const auto same = std::ranges::find(types, wanted);
    const auto number = static_cast<std::uint16_t>(same - types.begin());
    if (same == types.end()) {
        if (types.size() >= mostTypes) return std::nullopt;
        types.push_back(wanted);
    }
    if (last) *last = number;
    return number;
}

CellRect cellsOf(const Feature& f) { return footprintAt(f.x, f.z, f.footprintX, f.footprintZ); }

auto* recordOf(auto& terrain, std::int32_t id) {
    const auto found = terrain.featureIndex.find(id);
    return found == terrain.featureIndex.end() ? nullptr
                                               : &terrain.features[static_cast<std::size_t>(found->second)];
}

void freeCells(World& world, const Feature& gone) {
    // Call this before the footprint, position or blocking of the feature changes, because the
    // cells to free are worked out from them.
    const CellRect cells = cellsOf(gone);
    if (gone.blocking) blockCells(world, cells, false);
    leaveCells(world, {cells.x, cells.z});
}

void keep(World& world, Feature&& made) {
    Terrain& terrain = world.terrain;
    made.alive = true;
    // The index is taken before push_back, so it is that of the new entry. Growth may move the
    // entries, so references to features from before must not be used afterwards. An id that was
    // already known now leads to the new entry.
    terrain.featureIndex[made.id] = static_cast<std::int32_t>(terrain.features.size());
    terrain.features.push_back(std::move(made));
    noteChange(world);
}

std::size_t positionOf(const Terrain& terrain, const Feature& f) {
    return static_cast<std::size_t>(&f - terrain.features.data());
}

}  // namespace

RetailMapFeatureType placementOf(const FeatType& type) {
    RetailMapFeatureType facts;
    facts.name = type.name;
    facts.footprintX = type.footprintX;
    facts.footprintZ = type.footprintZ;
    facts.blocking = type.blocking;
    facts.indestructible = type.indestructible;
    facts.clearable = type.clearable;
    facts.geothermal = type.geothermal;
    facts.height = type.height;
    facts.natural = type.natural;
    return facts;
}

// Lays the map's own features first, then those of the schema, and returns how many of the
// schema's found a place.
int placeMapFeatures(Terrain& terrain, const std::vector<std::uint16_t>& cellTypes,
                     const std::vector<RetailSchemaFeature>& schema,
                     std::vector<std::pair<std::size_t, DroppedFeature>>* dropped) {
    const std::size_t cells = cellTypes.size();
    if (cells != static_cast<std::size_t>(terrain.mapWidth) * static_cast<std::size_t>(terrain.mapHeight))
        throw std::runtime_error("map placement feature dimensions differ from terrain");
    terrain.mapFeatureCells.assign(cells, {});
    // Blockers go in before any feature, so that clearFor meets them and refuses the place.
    for (std::size_t i = 0; i < cells; ++i)
        if (cellTypes[i] == cell_code::blocker) terrain.mapFeatureCells[i].code = cell_code::blocker;

    // A map could ask for a large feature on each of its cells.
    std::uint64_t work = std::uint64_t{256} * cells;
    const auto place = [&](std::uint16_t number, Cell anchor) {
        const RetailMapFeatureType& type = terrain.mapFeatureTypes[number];
        const CellRect footprint = cellsOf(type, anchor);
        if (type.name.empty() || !fits(terrain, footprint)) return false;
        const auto cost =
            static_cast<std::uint64_t>(footprint.width) * static_cast<std::uint64_t>(footprint.height);
        // Each footprint is paid for by its number of cells. A map of 100 by 100 may spend
        // 2,560,000 before this throws.
        if (cost > work) throw std::runtime_error("the map's features overlap too much");
        work -= cost;
        if (!clearFor(terrain, footprint, [](Cell, const RetailMapFeatureType&) {})) return false;
        write(terrain, footprint, number);
        return true;
    };
    // Cells go row by row, and a later feature pushes out an earlier one that it overlaps, unless
    // that is indestructible.
    eachCellOf({0, 0, terrain.mapWidth, terrain.mapHeight}, [&](Cell cell) {
        const std::uint16_t number = cellTypes[indexOf(terrain, cell)];
        if (number < terrain.mapFeatureTypes.size()) place(number, cell);
    });

    int placed = 0;
    for (std::size_t i = 0; i < schema.size(); ++i) {
        const RetailSchemaFeature& each = schema[i];
        if (each.type >= terrain.mapFeatureTypes.size()) continue;
        const Cell anchor{each.x, each.z};
        if (place(each.type, anchor)) {
            ++placed;
            continue;
        }
        if (!dropped) continue;
        const CellRect footprint = cellsOf(terrain.mapFeatureTypes[each.type], anchor);
        DroppedFeature why = DroppedFeature::OffMap;
        if (fits(terrain, footprint)) {
            why = DroppedFeature::OnMarker;
            eachCellOf(footprint, [&](Cell cell) {
                if (anchorAt(terrain, cell)) why = DroppedFeature::OnFeature;
            });
        }
        dropped->emplace_back(i, why);
    }

    terrain.mapFeaturePlane.assign(cells, cell_code::empty);
    std::uint16_t* const plane = terrain.mapFeaturePlane.edit();
    for (std::size_t i = 0; i < cells; ++i) {
        // The plane shows a feature's number at its anchor alone; its other cells stay empty, or
        // show a road if the map has one there.
        const std::uint16_t code = terrain.mapFeatureCells[i].code;
        const bool marked = cellTypes[i] == cell_code::road || cellTypes[i] == cell_code::blocker;
        if (code < cell_code::firstSpecial) plane[i] = code;
        else if (marked) plane[i] = cellTypes[i];
    }
    return placed;
}

int setMapPlacementFeatures(World& world, const std::vector<std::uint16_t>& cellTypes,
                            std::vector<RetailMapFeatureType> types, std::vector<std::string> names,
                            const std::vector<RetailSchemaFeature>& schema,
                            std::vector<std::pair<std::size_t, DroppedFeature>>* dropped) {
    Terrain& terrain = world.terrain;
    terrain.mapFeatureTypes = std::move(types);
    terrain.mapFeatureNames = std::move(names);
    ++terrain.blockingRevision;
    // The whole map changes, so the list of single changes is emptied and flagged as overflowed.
    terrain.navigatorChanges.clear();
    terrain.navigatorChangesOverflow = true;
    const int placed = placeMapFeatures(terrain, cellTypes, schema, dropped);
    // placeMapFeatures makes the cells anew, so the heights can be filled in only after it, and
    // must be there before markEdges, which reads them.
    for (std::size_t i = 0; i < cellTypes.size(); ++i) {
        terrain.mapFeatureCells[i].height = terrain.heights[i];
        terrain.mapFeatureCells[i].lowCorner = terrain.cellHeights[i].lowest;
    }
    markEdges(terrain, world.rules.lavaWorld);
    closeRim(terrain);
    return placed;
}

// The watchers on the drawing side only ask whether the number has changed.
void noteChange(World& world) {
    std::atomic_ref(world.terrain.featureChanges).fetch_add(1, std::memory_order_relaxed);
}

bool takeCells(World& world, const Feature& made) {
    Terrain& terrain = world.terrain;
    if (terrain.mapFeatureCells.empty()) return true;
    const std::optional<std::uint16_t> number = numberOf(terrain, made);
    const CellRect cells = cellsOf(made);
    if (!number || !fits(terrain, cells)) return false;
    // A false here does not bring back features already pushed out; for those the blocking, search
    // planes, wreck and entry have been dealt with one by one.
    const bool free = clearFor(terrain, cells, [&](Cell anchor, const RetailMapFeatureType& old) {
        const CellRect rect = cellsOf(old, anchor);
        ++terrain.blockingRevision;
        terrain.noteNavigatorChange(rect);
        if (old.blocking) blockCells(world, rect, false);
        refreshSearchPlanes(world, rect);
        features::forgetCorpseAt(world, anchor);
        if (Feature* record = recordOf(terrain, static_cast<std::int32_t>(indexOf(terrain, anchor))))
            record->alive = false;
        noteChange(world);
    });
    if (!free) return false;
    write(terrain, cells, *number);
    ++terrain.blockingRevision;
    terrain.noteNavigatorChange(cells);
    refreshSearchPlanes(world, cells);
    return true;
}

void leaveCells(World& world, Cell anchor) {
    Terrain& terrain = world.terrain;
    // Does nothing unless a feature starts exactly here, so leaving the same cells twice in a row
    // changes nothing the second time.
    if (terrain.mapFeatureCells.empty() || !holds(terrain, anchor) || anchorAt(terrain, anchor) != anchor)
        return;
    const CellRect cells = cellsOf(*typeAt(terrain, anchor), anchor);
    features::forgetCorpseAt(world, anchor);
    erase(terrain, anchor);
    ++terrain.blockingRevision;
    terrain.noteNavigatorChange(cells);
    refreshSearchPlanes(world, cells);
}

void addMapFeature(World& world, Feature made) { keep(world, std::move(made)); }

bool addFeature(World& world, Feature made) {
    if (!takeCells(world, made)) return false;
    if (made.blocking) blockCells(world, cellsOf(made), true);
    keep(world, std::move(made));
    return true;
}

void swapFeature(World& world, Feature& f, std::int32_t newType) {
    noteChange(world);
    // Frees the old cells while `f` still has its old footprint, and so that takeCells below does
    // not find the feature in its own way.
    freeCells(world, f);
    f.fadeTicks = 0;
    f.burning = false;
    f.dieTicks = f.damage = 0;
    f.ignitionSerial = 0;
    f.type = newType;
    // A negative type means that nothing is left: the entry stays, dead and without cells.
    if (newType < 0) {
        f.blocking = f.alive = false;
        return;
    }
    const FeatType& type = world.terrain.featTypes[static_cast<std::size_t>(newType)];
    const CellRect before = cellsOf(f);
    f.footprintX = type.footprintX;
    f.footprintZ = type.footprintZ;
    // The first cell stays where it was, which keeps the anchor, and the centre moves instead:
    // from 2 by 2 at (10, 10) to 1 by 1, the feature still starts at (10, 10).
    f.x = centreOf(before.x, f.footprintX);
    f.z = centreOf(before.z, f.footprintZ);
    f.blocking = type.blocking;
    // This fails if a larger footprint leaves the map or meets something indestructible; the
    // feature is then gone, with its old cells already free.
    f.alive = takeCells(world, f);
    if (!f.alive) {
        f.blocking = false;
        return;
    }
    f.energy = type.energy;
    if (f.blocking) blockCells(world, cellsOf(f), true);
}

void destroyFeature(World& world, Feature& f) {
    require(f.alive && f.type >= 0, "a feature breaks that is gone, or that nothing is known of");
    const FeatType& type = world.terrain.featTypes[static_cast<std::size_t>(f.type)];
    // Without a time to die the change is made at once. Otherwise the feature keeps its cells and
    // blocking and is listed as dying; the swap is not made here.
    if (type.dieTicks == 0) return swapFeature(world, f, type.deadType);
    f.dieTicks = type.dieTicks;
    world.terrain.dyingFeatures.add(positionOf(world.terrain, f));
    noteChange(world);
}

void fadeFeature(World& world, Feature& f, std::uint8_t ticks) {
    // The cells are not freed here, which is why cellsAreOpen has a rule of its own for fading
    // features.
    f.fadeTicks = ticks;
    world.terrain.fadingFeatures.add(positionOf(world.terrain, f));
    noteChange(world);
}

Feature* feature(World& world, std::int32_t id) { return recordOf(world.terrain, id); }
const Feature* feature(const World& world, std::int32_t id) { return recordOf(world.terrain, id); }

std::optional<Cell> anchorAt(const Terrain& terrain, Cell cell) {
    if (terrain.mapFeatureCells.empty() || !holds(terrain, cell)) return std::nullopt;
    const RetailMapFeatureCell& at = terrain.mapFeatureCells[indexOf(terrain, cell)];
    if (at.code < cell_code::firstSpecial) return cell;
    if (at.code != cell_code::continued) return std::nullopt;
    return Cell{cell.x - at.anchorDx, cell.z - at.anchorDz};
}

const RetailMapFeatureType* typeAt(const Terrain& terrain, Cell cell) {
    // The pointer returned below leads into mapFeatureTypes, so it may not outlast numberOf adding
    // a type.
    const std::optional<Cell> anchor = anchorAt(terrain, cell);
    if (!anchor) return nullptr;
    return &terrain.mapFeatureTypes[terrain.mapFeatureCells[indexOf(terrain, *anchor)].code];
}

bool geothermalAt(const Terrain& terrain, Cell cell) {
    const RetailMapFeatureType* type = typeAt(terrain, cell);
    return type && type->geothermal;
}

std::vector<Cell> geothermalCells(const Terrain& terrain) {
    std::vector<Cell> found;
    if (std::ranges::none_of(terrain.mapFeatureTypes, &RetailMapFeatureType::geothermal)) return found;
    eachCellOf({0, 0, terrain.mapWidth, terrain.mapHeight}, [&](Cell cell) {
        if (geothermalAt(terrain, cell)) found.push_back(cell);
    });
    return found;
}

void forgetCorpseAt(World& world, Cell cell) {
    // extract takes the entry out but keeps it in hand, so the unit's id can still be read below.
    // The cell must be the wreck's anchor and lie on the map.
    const auto at =
        world.combat.corpseByCell.extract(static_cast<std::int32_t>(indexOf(world.terrain, cell)));
    if (!at) return;
    world.combat.corpses.erase(at.mapped());
    world.combat.corpseSinks.erase(at.mapped());
    require(world.unit(at.mapped()), "a wreck has lost the record of its unit");
    Unit& unit = *world.unit(at.mapped());
    unit.death.corpseTick = 0;
}

}  // namespace vh::sim::features
