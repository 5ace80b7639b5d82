/*
 * Reads the feature definitions of a world's folder and sorts them into the lists from which
 * features are placed. definitionsIn turns the files into Definition records, and Sorter files
 * each record by its metal, flags and category, under one set of rules for section worlds and
 * another for harvested ones. A harvested world can also borrow from the folders of other worlds,
 * and newer recipes add a table of what pieces may carry. Sorter gathers all this until finish
 * moves the lists out, so that call comes last.
 */
#include "data/generator/features/feature_lists.h"

#include "base/ascii.h"
#include "base/strings.h"

#include <algorithm>

namespace vh::mapgen {

namespace {

struct Definition {
    Feat feat;
    std::string category;
    bool metal, indestructible, reclaimable, geothermal;

    bool isCalled(std::string_view part) const { return feat.name.find(part) != std::string::npos; }
    bool isKindOf(std::string_view part) const { return category.find(part) != std::string::npos; }
    bool isIn(std::string_view categories) const {
        // The category must equal a whole entry of the list, whereas isKindOf accepts any part of
        // it. Categories are lowered when read, so the text compared must be in small letters.
        return std::ranges::count(piecesOf(categories, ';'), category) > 0;
    }
    bool isLastingMetal() const { return metal && indestructible; }
    // Glyphs have the values of ore, but are decoration.
    bool isOre() const { return isLastingMetal() && !isCalled("glyph"); }
    bool isLandOre() const { return isOre() && !isCalled("aquaore"); }
    bool isScrap() const { return metal && reclaimable; }
};

std::vector<Definition> definitionsIn(std::string_view folder, const GameFiles& files) {
    std::vector<Definition> found;
    // Without this, an empty name would list the features folder itself. borrow relies on it when
    // there is no world to borrow from.
    if (folder.empty()) return found;
    for (const std::string& path : files.list("features/" + std::string(folder), ".tdf")) {
        const tdf::Node file = files.readText(path);
        // The order is kept because the dice pick from the lists by position, so another order
        // would change the maps.
        for (const auto& child : file.orderedChildren()) {
            const tdf::Node& keys = *child.second;
            const auto isSet = [&](const char* key) { return keys.numberOr(key, 0) != 0; };
            // A missing, zero or negative size counts as 1, and 200 becomes 64.
            const auto size = [&](const char* key) { return std::clamp(keys.intOr(key, 1), 1, 64); };
            found.push_back(
                {{std::string(child.first), size("footprintx"), size("footprintz"), isSet("blocking")},
                 lowered(keys.valueOr("category", "")),
                 keys.numberOr("metal", 0) > 0,
                 isSet("indestructible"),
                 isSet("reclaimable"),
                 isSet("geothermal")});
        }
    }
    return found;
}

class Sorter {
  public:
    void sortOfSectionWorld(const Definition& feature) {
        if (feature.isOre()) addOre(feature);
        else if (feature.isScrap())
            add(!feature.indestructible && feature.isKindOf("rock") ? lists.rocks : scrap, feature);
        else if (!feature.metal && !feature.indestructible && feature.isKindOf("tree"))
            add(lists.trees, feature);
    }

    // The first test that fits wins, so ore that can be reclaimed does not end up as scrap. Trees
    // are skipped when a world to borrow from is named, since borrow takes them from there.
    void sortOfHarvestedWorld(const Definition& feature, const harvest::Rules& rules) {
        const bool isRock = feature.isIn(rules.rockFeatures);
        if (feature.geothermal) add(lists.vents, feature);
        else if (feature.isOre()) addOre(feature);
        else if (!feature.metal && rules.borrowWorld.empty() && feature.isIn(rules.treeFeatures))
            add(lists.trees, feature);
        else if (isRock && (rules.rocksHoldMetal ? feature.isScrap() : !feature.metal))
            add(lists.rocks, feature);
        else if (feature.isScrap() && (rules.extraFeatures.empty() || feature.isIn(rules.extraFeatures)))
            add(scrap, feature);
    }

    void borrow(const Params& recipe, const harvest::Rules& rules, const GameFiles& files) {
        // A separate ore world replaces the ore of the borrowed world, so ore is taken from one of
        // the two, not both.
        const bool hasOreWorld = recipe.version >= versions::pieceCosts && !rules.oreWorld.empty();
        for (const Definition& feature : definitionsIn(rules.borrowWorld, files)) {
            if (!feature.metal && feature.isIn(rules.treeFeatures)) add(lists.trees, feature);
            if (feature.isLandOre() && recipe.version >= versions::borrowedOre && !hasOreWorld)
                addOre(feature);
        }
        for (const Definition& feature : definitionsIn(hasOreWorld ? rules.oreWorld : "", files))
            if (feature.isLandOre()) addOre(feature);
    }

    // Ore and vents stay behind, since their places decide how fair a map is.
    void carry(const Definition& feature, std::uint8_t world) {
        if (feature.isLastingMetal() || feature.geothermal) return;
        // The world must have harvest rules; readFeatureLists returns before this step when it has
        // none.
        const harvest::Rules& rules = *harvest::rules(world);
        Carry carried{feature.feat};
        if (worldHas(world, Slider::Trees) && feature.isIn(rules.treeFeatures))
            carried.family = Carry::Family::Trees;
        else if (worldHas(world, Slider::Rocks) && feature.isIn(rules.rockFeatures))
            carried.family = Carry::Family::Rocks;
        // The first entry of a name stays, so the world's own feature wins over a borrowed one.
        // The footprint keeps its full size here, unlike in the lists that add fills.
        lists.carry.emplace(feature.feat.name, std::move(carried));
    }

    // On a world without any ore, scrap takes its places.
    FeatureLists finish() {
        // Scrap steps in only when both ore lists are empty; otherwise it is dropped.
        if (lists.landMetal.empty() && lists.waterMetal.empty()) lists.landMetal = std::move(scrap);
        return std::move(lists);
    }

  private:
    static void add(std::vector<Feat>& list, const Definition& feature) {
        constexpr int largest = 8;
        Feat& added = list.emplace_back(feature.feat);
        // A footprint of 12 by 3 is placed as 8 by 3.
        added.footprintX = std::min(added.footprintX, largest);
        added.footprintZ = std::min(added.footprintZ, largest);
    }
    void addOre(const Definition& ore) { add(ore.isLandOre() ? lists.landMetal : lists.waterMetal, ore); }

    FeatureLists lists;
    std::vector<Feat> scrap;
};

}  // namespace

std::vector<const Carry*> FeatureLists::carriedOf(const std::vector<std::string>& names) const {
    std::vector<const Carry*> carried;
    for (const std::string& name : names) {
        const auto found = carry.find(lowered(name));
        // Names without an entry get null rather than being left out, because carryOver uses a
        // feature's number as the index. The pointers lead into `carry`, so the lists must outlive
        // them.
        carried.push_back(found != carry.end() ? &found->second : nullptr);
    }
    return carried;
}

FeatureLists readFeatureLists(const Params& recipe, const GameFiles& files) {
    const std::vector<Definition> own = definitionsIn(worldRow(recipe.world).featureFolder, files);
    const harvest::Rules* const rules = harvest::rules(recipe.world);
    Sorter sorter;
    if (!rules) {
        for (const Definition& feature : own) sorter.sortOfSectionWorld(feature);
        return sorter.finish();
    }
    for (const Definition& feature : own) sorter.sortOfHarvestedWorld(feature, *rules);
    sorter.borrow(recipe, *rules, files);
    if (recipe.version >= versions::carriedFeatures) {
        for (const Definition& feature : own) sorter.carry(feature, recipe.world);
        for (const Definition& feature : definitionsIn(rules->borrowWorld, files))
            sorter.carry(feature, recipe.world);
    }
    return sorter.finish();
}

}  // namespace vh::mapgen
