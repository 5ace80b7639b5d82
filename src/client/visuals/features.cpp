#include "client/visuals/features.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/art/game_art.h"
#include "client/driver/world_door.h"
#include "client/frame/match_facts.h"
#include "client/view/ground.h"
#include "client/visuals/feature_frames.h"
#include "client/visuals/feature_news.h"
#include "data/maps/tnt.h"

namespace vh::client {

namespace {

constexpr std::int32_t lowestStanding = 10;

void takeLook(FeatureInst& feature, const tdf::Node& definition, const FeatArt* art) {
    const std::int32_t height = definition.intOr("height", 0);
    feature.art = art;
    feature.height = static_cast<std::uint8_t>(height);
    feature.low = height < lowestStanding;
    feature.noDrawUnderGray = definition.numberOr("nodrawundergray", 0) != 0;
}

void ignite(FeatureInst& feature, GameArt& art) {
    const tdf::Node* const definition = featureNamed(art, feature.name);
    if (!definition) return;
    const auto flame = [&](std::string_view key) {
        const std::string name = definition->valueOr(key, "");
        return name.empty() ? nullptr : art.effectFor(name);
    };
    feature.burnArt = art.featureArtFor(*definition, FeatureLook::Burning);
    feature.frontFlame = flame("seqnamefrontflame");
    feature.backFlame = flame("seqnamebackflame");
}

void place(FeatureInst& feature, std::int32_t cellX, std::int32_t cellZ) {
    const auto middle = [](std::int32_t cell, std::int32_t size) {
        return sim::cellSize * static_cast<float>(cell) + 8 * static_cast<float>(size);
    };
    feature.x = middle(cellX, feature.footprintX);
    feature.z = middle(cellZ, feature.footprintZ);
}

}  // namespace

std::optional<FeatureInst> featureAt(GameArt& gameArt, const std::string& name, std::int32_t cellX,
                                     std::int32_t cellZ) {
    const FeatArt* const art = featureArtNamed(gameArt, name, FeatureLook::Normal);
    if (!art) return std::nullopt;
    const tdf::Node& definition = *featureNamed(gameArt, name);
    FeatureInst feature;
    feature.name = name;
    feature.footprintX = definition.intOr("footprintx", 1);
    feature.footprintZ = definition.intOr("footprintz", 1);
    feature.sways = sameName(definition.valueOr("category", ""), "trees");
    takeLook(feature, definition, art);
    place(feature, cellX, cellZ);
    return feature;
}

void Features::loadFeatures(const WorldDoor& door, const tnt::Map& map) {
    FeaturePlane plane = askFeaturePlane(door);
    if (plane.cells.size() != map.featureAt.size()) plane = {map.featureAt, {}};
    if (plane.names.empty()) plane.names = map.featureNames;

    instances.clear();
    placeOfId.clear();
    for (std::size_t cell = 0; cell < plane.cells.size(); ++cell)
        if (plane.cells[cell] < plane.names.size())
            addFeature(lowered(plane.names[plane.cells[cell]]), static_cast<std::int32_t>(cell));
    logLine("features: %zu placed", instances.size());
    ofTheMap = instances;
    resetDisplay();
}

void Features::resetDisplay() {
    instances = ofTheMap;
    std::erase_if(placeOfId, [&](const auto& entry) { return entry.second >= instances.size(); });
    askedRevision.reset();
    news = {};
    heard.clear();
    rebuildIndexes();
}

FeatureInst* Features::addFeature(const std::string& name, std::int32_t id) {
    std::optional<FeatureInst> feature = featureAt(gameArt, name, id % heights.width(), id / heights.width());
    if (!feature) return nullptr;
    feature->id = id;
    placeOfId.emplace(id, instances.size());
    indexesStale = true;
    return &instances.emplace_back(std::move(*feature));
}

void Features::syncBurningFeatures(const WorldDoor& door, const MatchFacts& facts) {
    if (!news.valid()) {
        const std::uint32_t revision = door.featureChanges();
        if (askedRevision == revision) return;
        askedRevision = revision;
        news = askFeatures(door);
    }
    if (news.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;

    std::vector<FeatureSync> told = news.get();
    for (std::size_t place = 0; place < told.size(); ++place) {
        const FeatureSync& now = told[place];
        if (place < heard.size() && heard[place] == now) continue;
        const auto known = placeOfId.find(now.id);
        FeatureInst* feature = known != placeOfId.end() ? &instances[known->second] : nullptr;
        if (const sim::FeatType* const type = facts.featType(now.typeIndex); !feature && type && now.drawn)
            feature = addFeature(type->name, now.id);
        if (feature) follow(*feature, now, facts);
    }
    heard = std::move(told);
    if (indexesStale) rebuildIndexes();
}

void Features::follow(FeatureInst& feature, const FeatureSync& now, const MatchFacts& facts) {
    feature.tracked = true;
    feature.drawn = now.drawn;
    feature.reclaimable = now.reclaimable;
    feature.blocking = now.blocking;
    feature.fadeEnd = now.fadeEnd;
    feature.deathTick = now.deathTick;
    if (feature.footprintX != now.footprintX || feature.footprintZ != now.footprintZ) {
        feature.footprintX = now.footprintX;
        feature.footprintZ = now.footprintZ;
        place(feature, feature.id % heights.width(), feature.id / heights.width());
        indexesStale = true;
    }

    const sim::FeatType* const type = facts.featType(now.typeIndex);
    if (!type) return;
    // After a jump in a replay it may be something else already when the World is first asked.
    if (std::exchange(feature.typeIndex, now.typeIndex) != now.typeIndex) {
        if (type->name != feature.name) swapFeatureArt(feature, type->name);
        else if (feature.sways) feature.treeType = now.typeIndex;
    }
    if (now.deathTick == 0) feature.dieArt = nullptr;
    else if (!feature.dieArt) feature.dieArt = featureArtNamed(gameArt, feature.name, FeatureLook::Dying);
    if (now.burning && !feature.burning) {
        feature.burnStart = now.burnStart;
        ignite(feature, gameArt);
    }
    feature.burning = now.burning;
}

void Features::swapFeatureArt(FeatureInst& feature, const std::string& name) {
    feature.name = name;
    feature.burnArt = feature.dieArt = nullptr;
    feature.frontFlame = feature.backFlame = nullptr;
    feature.burning = false;
    feature.sways = feature.typeIndex == feature.treeType;
    const tdf::Node* const definition = featureNamed(gameArt, name);
    feature.art = nullptr;
    if (definition) takeLook(feature, *definition, gameArt.featureArtFor(*definition));
}

const FeatureInst* Features::featureBySimId(std::int32_t id) const {
    const auto found = placeOfId.find(id);
    return found == placeOfId.end() ? nullptr : &instances[found->second];
}

void Features::rebuildIndexes() {
    std::vector<FeatureIndex::Key> keys;
    for (const FeatureInst& feature : instances) keys.push_back({feature.x, feature.z});
    byGroundPoint.rebuild(keys);
    for (FeatureIndex::Key& key : keys) key.z -= heights.terrainLift({key.x, key.z});
    byDrawnPoint.rebuild(keys);
    indexesStale = false;
}

}  // namespace vh::client
