/*
 * Turns the features in a map's cells and those its schema adds into the feature plane, metal,
 * blocked cells and feature records of a World. Both sources first get one numbering from
 * planPlacement. registerMapFeatures installs that plan, walks the finished plane cell by cell,
 * then binds the corpses of units. installedMapFeaturePlane runs the same plan but stops at the
 * plane. The deposits met on the walk are merged by depositSpots.
 */
#include "sim/setup/map_features.h"

#include "base/ascii.h"
#include "sim/economy/metal.h"
#include "sim/planes/blocking.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>
#include <stdexcept>

namespace vh::sim {
namespace {

constexpr std::size_t mostNames = 65530;     // cells mean other things by higher numbers
constexpr std::size_t mostMapNames = 65000;  // the rest is for what comes to lie there in the match

// A name without a definition still gets an empty type, so that types keep the same positions as
// names and the numbers in the cells stay valid.
RetailMapFeatureType placementOf(const FeatDefs& defs, const std::string& name) {
    const auto def = defs.find(name);
    return def == defs.end() ? RetailMapFeatureType{} : features::placementOf(def->second.type);
}

std::string whyDropped(DroppedFeature reason) {
    switch (reason) {
        case DroppedFeature::OffMap:
            return "past the map edge";
        case DroppedFeature::OnFeature:
            return "on an indestructible feature";
        case DroppedFeature::OnMarker:
            return "on a road or marker";
    }
    return {};
}

std::set<std::string> undefinedNames(const tnt::Map& map, const std::vector<SchemaFeature>& schemaFeatures,
                                     const FeatDefs& defs) {
    // A map may list names that no cell uses, and those are not worth a complaint. Cell values
    // beyond the list are not names and are passed over.
    std::vector<bool> isUsed(map.featureNames.size());
    for (const std::uint16_t number : map.featureAt)
        if (number < isUsed.size()) isUsed[number] = true;
    std::set<std::string> names;
    for (std::size_t i = 0; i < isUsed.size(); ++i)
        if (isUsed[i]) names.insert(lowered(map.featureNames[i]));
    for (const SchemaFeature& feature : schemaFeatures) names.insert(lowered(feature.name));
    std::erase_if(names, [&](const std::string& name) { return name.empty() || defs.contains(name); });
    return names;
}

// Does anything ever happen to it? Others only block the way or give metal.
bool changes(const FeatType& type) {
    // Damage counts only for a type that can be destroyed, yet an indestructible one still
    // qualifies if it can be reclaimed or can burn.
    return (type.damage > 0 && !type.indestructible) || type.reclaimable || type.flamable;
}

}  // namespace

// The map's own names keep their positions because its cells already refer to them by number.
// Names that only the schema uses are appended behind them, once each.
PlacementPlan planPlacement(const tnt::Map& map, const std::vector<SchemaFeature>& schemaFeatures,
                            const FeatDefs& defs) {
    PlacementPlan plan;
    plan.names = map.featureNames;
    // Of names that differ only in case the first one wins: with "Tree" at 0 and "tree" at 1, a
    // schema's "TREE" gets 0.
    std::map<std::string, std::uint16_t> numbers;
    for (std::size_t i = 0; i < plan.names.size(); ++i)
        numbers.try_emplace(lowered(plan.names[i]), static_cast<std::uint16_t>(i));

    for (std::size_t i = 0; i < schemaFeatures.size(); ++i) {
        const SchemaFeature& wanted = schemaFeatures[i];
        const std::string name = lowered(wanted.name);
        const auto def = defs.find(name);
        if (name.empty() || def == defs.end()) continue;
        ++plan.known;
        if (!numbers.contains(name)) {
            // registerMapFeatures lets a map bring at most 65000 names, which leaves 530 numbers
            // for new ones from the schema. A feature whose name finds no number is left out,
            // though it has been counted as known.
            if (plan.names.size() >= mostNames) continue;
            numbers.emplace(name, static_cast<std::uint16_t>(plan.names.size()));
            plan.names.push_back(wanted.name);
        }
        const FeatType& type = def->second.type;
        const bool byCentre =
            !type.object.empty();  // a model stands on its middle, a picture on its first cell
        // Halves are whole numbers: a model 3 cells wide that is wanted at x 10 begins at 9, while
        // a picture begins at 10.
        plan.schemaFeatures.push_back({wanted.x - (byCentre ? type.footprintX / 2 : 0),
                                       wanted.z - (byCentre ? type.footprintZ / 2 : 0), numbers.at(name)});
        // Skipped entries make the plan shorter than the schema, so each planned feature remembers
        // its place there for the notes.
        plan.schemaSource.push_back(i);
    }
    // Done last, when the list of names no longer grows.
    for (const std::string& name : plan.names) plan.types.push_back(placementOf(defs, lowered(name)));
    return plan;
}

MapFeatureReport registerMapFeatures(World& world, const tnt::Map& map, const hpi::Vfs& data,
                                     const TypeRegistry* registry,
                                     const std::vector<SchemaFeature>& schemaFeatures) {
    if (map.featureNames.size() > mostMapNames)
        throw std::runtime_error("the map names " + std::to_string(map.featureNames.size()) +
                                 " features; a match can use at most " + std::to_string(mostMapNames));
    Terrain& terrain = world.terrain;
    // Both tables are refilled below. Without a registry the corpse table stays empty.
    terrain.featTypes.clear();
    terrain.corpseTypes.clear();
    const FeatDefs defs = loadFeatureDefs(data);
    const PlacementPlan plan = planPlacement(map, schemaFeatures, defs);

    MapFeatureReport report;
    report.schemaCount = static_cast<int>(schemaFeatures.size());
    report.known = plan.known;
    report.undefined = undefinedNames(map, schemaFeatures, defs);
    std::vector<std::pair<std::size_t, DroppedFeature>> dropped;
    report.placed = features::setMapPlacementFeatures(world, map.featureAt, plan.types, plan.names,
                                                      plan.schemaFeatures, &dropped);
    std::vector<bool> stands(plan.schemaFeatures.size(), true);
    // The index counts within the plan and not within the schema. The coordinates in the note are
    // those of the first cell, after the shift for a model's footprint.
    for (const auto& [index, reason] : dropped) {
        stands[index] = false;
        const RetailSchemaFeature& at = plan.schemaFeatures[index];
        report.notes.push_back(schemaFeatures[plan.schemaSource[index]].name + " at (" +
                               std::to_string(at.x) + "," + std::to_string(at.z) +
                               "): " + whyDropped(reason));
    }
    const auto cellIndex = [&](std::int32_t x, std::int32_t z) {
        return static_cast<std::size_t>(z) * static_cast<std::size_t>(terrain.mapWidth) +
               static_cast<std::size_t>(x);
    };
    // Not being dropped is not enough to count as standing, because a later feature may have taken
    // the same cell. The set also counts two equal features on one cell once. Dropped ones must be
    // ruled out before the plane is read, since their cell may lie past the map edge.
    std::set<std::size_t> standing;
    for (std::size_t i = 0; i < plan.schemaFeatures.size(); ++i) {
        const RetailSchemaFeature& each = plan.schemaFeatures[i];
        if (stands[i] && terrain.mapFeaturePlane[cellIndex(each.x, each.z)] == each.type)
            standing.insert(cellIndex(each.x, each.z));
    }
    report.standing = static_cast<int>(standing.size());

    // By number, as cells refer to them: a map has thousands of trees.
    struct Known {
        const FeatDef* def = nullptr;
        std::int32_t type = -1;  // from the first one that stands
    };
    // The pointers lead into `defs`, which must stay unchanged until the walk is over.
    std::vector<Known> known(plan.types.size());
    for (std::size_t i = 0; i < known.size(); ++i)
        if (const auto def = defs.find(plan.types[i].name); def != defs.end()) known[i].def = &def->second;

    FeatTypeInterner interner(defs);
    std::vector<MapPoint> deposits;
    std::vector<CellRect> closed;
    for (std::int32_t z = 0; z < terrain.mapHeight; ++z)
        for (std::int32_t x = 0; x < terrain.mapWidth; ++x) {
            const std::uint16_t number = terrain.mapFeaturePlane[cellIndex(x, z)];
            // Only the cell where a feature begins holds its number, so each footprint is handled
            // once. Empty cells and markers have numbers beyond the list.
            if (number >= known.size() || !known[number].def) continue;
            const FeatDef& def = *known[number].def;
            const FeatType& type = def.type;
            const CellRect cells{x, z, type.footprintX, type.footprintZ};
            if (type.indestructible)
                stampFeatureMetal(world.economy, cells, toInt32(static_cast<double>(type.metal)),
                                  terrain.mapWidth, terrain.mapHeight);
            const Fixed centreX = centreOf(x, type.footprintX), centreZ = centreOf(z, type.footprintZ);
            if (def.metalDeposit) deposits.emplace_back(centreX.toFloat(), centreZ.toFloat());
            if (type.blocking) closed.push_back(cells);
            // Deposits and features that never change get no record. Their metal, spot and blocked
            // cells have been noted by now, and that is all they contribute.
            if (def.metalDeposit || !changes(type)) continue;
            Feature feature;
            // The index of the first cell serves as id and is unique, as a cell holds one number:
            // on a map 100 cells wide, (3, 2) gives 203.
            feature.id = static_cast<std::int32_t>(cellIndex(x, z));
            feature.x = centreX;
            feature.z = centreZ;
            feature.footprintX = type.footprintX;
            feature.footprintZ = type.footprintZ;
            feature.energy = type.energy;
            feature.blocking = type.blocking;
            // Interned when the first record needs it, so that a forest looks its name up once and
            // unused types stay out of the list. Numbers follow the walk, row by row.
            if (known[number].type < 0) known[number].type = interner.intern(type.name);
            feature.type = known[number].type;
            features::addMapFeature(world, std::move(feature));
        }
    blockCells(world, closed, true);
    world.economy.depositSpots = depositSpots(deposits);

    if (registry) {
        // A type whose corpse gets a negative number has no entry, so whoever looks in corpseTypes
        // must expect a miss.
        for (const auto& [name, type] : registry->types())
            if (const std::int32_t corpse = interner.intern(type.corpse); corpse >= 0)
                terrain.corpseTypes[name] = corpse;
        // Needs the complete list, so it follows the last intern and precedes the move into the
        // terrain.
        linkRaisedUnits(interner.types, *registry);
    }
    terrain.featTypes = std::move(interner.types);
    return report;
}

// Works on a throwaway Terrain that has just the size and the types, without a World, metal or
// records. The plane is copied out because that Terrain ends with the call.
InstalledFeaturePlane installedMapFeaturePlane(const tnt::Map& map, const hpi::Vfs& data,
                                               const std::vector<SchemaFeature>& schemaFeatures) {
    PlacementPlan plan = planPlacement(map, schemaFeatures, loadFeatureDefs(data));
    Terrain terrain;
    terrain.mapWidth = map.width;
    terrain.mapHeight = map.height;
    terrain.mapFeatureTypes = std::move(plan.types);
    features::placeMapFeatures(terrain, map.featureAt, plan.schemaFeatures);
    const SharedArray<std::uint16_t>& plane = terrain.mapFeaturePlane;
    return {{plane.begin(), plane.end()}, std::move(plan.names)};
}

// Joins near deposits into groups with a union-find and returns the mean of each group. Nearness
// carries over: centres at x 0, 50 and 100 in one row become a single spot at 50, though the outer
// two are 100 apart. A distance of exactly 60 does not join.
std::vector<std::pair<float, float>> depositSpots(const std::vector<MapPoint>& centres) {
    constexpr double nearSq = 60 * 60;
    std::vector<std::size_t> parent(centres.size());
    std::iota(parent.begin(), parent.end(), std::size_t{0});
    // Each step also points the entry at its grandparent, which shortens later climbs and never
    // changes a root.
    const auto rootOf = [&](std::size_t i) {
        while (parent[i] != i) i = parent[i] = parent[parent[i]];
        return i;
    };
    // Only neighbouring squares can hold one that is near, and the order of joining decides the order of the
    // spots.
    const auto squareOf = [](float at) { return toInt32(static_cast<double>(at) / 64); };
    // A square is 64 wide, more than the joining distance of 60, so near deposits are never two
    // squares apart: x 10 and x 65 fall into squares 0 and 1.
    std::map<std::pair<std::int32_t, std::int32_t>, std::vector<std::size_t>> squares;
    for (std::size_t i = 0; i < centres.size(); ++i)
        squares[{squareOf(centres[i].first), squareOf(centres[i].second)}].push_back(i);
    std::vector<std::size_t> later;
    for (std::size_t j = 0; j < centres.size(); ++j) {
        later.clear();
        for (const std::int32_t x : {-1, 0, 1})
            for (const std::int32_t z : {-1, 0, 1}) {
                const auto square =
                    squares.find({squareOf(centres[j].first) + x, squareOf(centres[j].second) + z});
                if (square == squares.end()) continue;
                std::ranges::copy_if(square->second, std::back_inserter(later),
                                     [&](std::size_t k) { return k > j; });
            }
        // The nine squares deliver their entries in mixed order. Sorted, the pairs come up just as
        // in a plain double loop over all centres.
        std::ranges::sort(later);
        for (const std::size_t k : later) {
            const double dx = double{centres[j].first} - centres[k].first,
                         dz = double{centres[j].second} - centres[k].second;
            if (dx * dx + dz * dz >= nearSq) continue;
            // The group of the earlier deposit goes below that of the later one, so deposits 0 and
            // 3 alone get root 3. Spots are listed by root, so joining the other way round could
            // reorder them.
            const std::size_t root = rootOf(k);
            parent[rootOf(j)] = root;
        }
    }
    struct Sum {
        double x = 0, z = 0;
        int count = 0;
    };
    std::map<std::size_t, Sum> groups;
    for (std::size_t i = 0; i < centres.size(); ++i) {
        Sum& sum = groups[rootOf(i)];
        sum.x += centres[i].first;
        sum.z += centres[i].second;
        ++sum.count;
    }
    std::vector<std::pair<float, float>> spots;
    // A group comes into being with its first member, so the count is at least 1.
    for (const auto& [root, sum] : groups)
        spots.emplace_back(static_cast<float>(sum.x / sum.count), static_cast<float>(sum.z / sum.count));
    return spots;
}

}  // namespace vh::sim
