#pragma once

#include "client/view/feature_state.h"
#include "client/visuals/feature_index.h"
#include "client/visuals/feature_news.h"
#include "ui/gfx/points.h"

#include <cstdint>
#include <future>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

struct SDL_Texture;

namespace vh::hpi {
class Vfs;
}
namespace vh::tnt {
struct Map;
}

namespace vh::client {

struct EffectAnim;
struct FeatArt;
class GameArt;
class Ground;
struct HitMask;
struct MatchFacts;
struct Moment;
class WorldDoor;

// A tree, rock or deposit as it is drawn. All art is borrowed from the GameArt, and null where there is none.
struct FeatureInst : FeatureState {
    const FeatArt* art = nullptr;
    const FeatArt* burnArt = nullptr;
    const FeatArt* dieArt = nullptr;
    const EffectAnim* frontFlame = nullptr;
    const EffectAnim* backFlame = nullptr;
    std::int32_t treeType = -1;  // A tree sways for as long as it is of this type.
    std::uint8_t height = 0;
    bool sways = false;
    bool low = false;              // It lies flat: every unit is drawn over it.
    bool noDrawUnderGray = false;  // It is shown only while in sight.
};

// The picture of a feature at one moment.
struct FeatureSprite {
    SDL_Texture* tex = nullptr;  // Null: nothing shows.
    Rect part;                   // Of the texture, in its coordinates.
    const HitMask* mask = nullptr;
    Rect rect;       // In pixels of the view.
    float sway = 0;  // Pixels by which its top edge leans to the right.
    bool swaying = false;
    bool burnOrDie = false;        // It comes from one of those two sequences.
    const FeatArt* art = nullptr;  // Otherwise the normal art, with the frame that shows.
    std::size_t frame = 0;
};

// `fxClock` is that of Effects, by which trees sway.
FeatureSprite featureSprite(const Moment& m, const FeatureInst& feature, float fxClock);
// Whether it has art, is still on the map, and is not hidden by the fog.
bool featureDrawnR(const Moment& m, const FeatureInst& feature);

// A feature that stands on no map yet, with its first cell; nothing when it has no pictures.
std::optional<FeatureInst> featureAt(GameArt& art, const std::string& name, std::int32_t cellX,
                                     std::int32_t cellZ);

// A picture of a feature that has only a model, for the hover card; null when it has none.
const FeatArt* modelFeaturePicture(GameArt& art, const hpi::Vfs& vfs, std::string_view name);

// The view's own list of the map's features, which follows the World's. One that leaves the map stays in the
// list with `drawn` false, so places in the list hold for the whole match. Main thread only.
class Features {
  public:
    Features(GameArt& art, const Ground& ground) : gameArt(art), heights(ground) {}

    // Places the features with which the match began: the World's, or the map's if the World has none.
    void loadFeatures(const WorldDoor& door, const tnt::Map& map);
    // Takes over what has burnt, broken or appeared. It never waits for a tick that runs: that news comes
    // with a later call.
    void syncBurningFeatures(const WorldDoor& door, const MatchFacts& facts);
    // After a jump in a replay: drops what the World had added, and asks anew about all else.
    void resetDisplay();

    std::span<const FeatureInst> all() const { return instances; }
    // Null when the feature of that id has no art.
    const FeatureInst* featureBySimId(std::int32_t id) const;
    // Both find places in all(). The first knows a feature by the point where it is drawn, the second by its
    // point on the ground.
    const FeatureIndex& drawIndex() const { return byDrawnPoint; }
    const FeatureIndex& pickIndex() const { return byGroundPoint; }

  private:
    FeatureInst* addFeature(const std::string& name, std::int32_t id);
    void follow(FeatureInst& feature, const FeatureSync& now, const MatchFacts& facts);
    void swapFeatureArt(FeatureInst& feature, const std::string& name);
    void rebuildIndexes();

    GameArt& gameArt;
    const Ground& heights;
    std::vector<FeatureInst> instances;
    std::vector<FeatureInst> ofTheMap;  // As the match began.
    std::unordered_map<std::int32_t, std::size_t> placeOfId;
    std::optional<std::uint32_t> askedRevision;
    std::future<std::vector<FeatureSync>> news;  // Valid from the question until it has been taken over.
    // The last news. A long war has tens of thousands of features that are gone, and a few that change.
    std::vector<FeatureSync> heard;
    bool indexesStale = false;
    FeatureIndex byDrawnPoint, byGroundPoint;
};

}  // namespace vh::client
