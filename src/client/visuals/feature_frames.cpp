#include "client/visuals/feature_frames.h"

#include "base/ascii.h"
#include "client/art/game_art.h"
#include "client/terrain/feature_pictures.h"
#include "client/view/moment.h"
#include "client/visuals/features.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

FeatureSprite spriteOf(const Moment& m, const FeatureInst& feature, const FeatArt& art, std::int32_t ticks) {
    FeatureSprite sprite;
    sprite.frame = frameAt(art, ticks);
    sprite.tex = art.frames[sprite.frame].texture;
    sprite.part = art.frames[sprite.frame].part;
    sprite.mask = &art.hitMasks[sprite.frame];
    const FrameRect& frame = art.frameRects[sprite.frame];
    const ViewPoint foot = m.projectGround(feature.point());
    const auto pixels = [&](std::int32_t length) { return static_cast<float>(length) * m.camera.zoom; };
    sprite.rect = {foot.x - pixels(frame.originX), foot.y - pixels(frame.originY), pixels(frame.width),
                   pixels(frame.height)};
    return sprite;
}

// Two waves that run across the map, as a share of the tree's height.
float leanOf(const FeatureInst& tree, float seconds) {
    const float place = 0.043F * tree.x + 0.029F * tree.z;
    return (0.7F * std::sin(1.1F * seconds + place) + 0.3F * std::sin(2.7F * seconds + 1.7F * place)) * 0.04F;
}

}  // namespace

const tdf::Node* featureNamed(GameArt& art, std::string_view name) {
    const FeatureDefs& definitions = art.featureDefs();
    const auto found = definitions.find(name);
    return found == definitions.end() ? nullptr : &found->second;
}

const FeatArt* featureArtNamed(GameArt& art, std::string_view name, FeatureLook look) {
    const tdf::Node* const definition = featureNamed(art, name);
    return definition ? art.featureArtFor(*definition, look) : nullptr;
}

std::size_t frameAt(const FeatArt& art, std::int32_t ticks) {
    const auto frame = std::upper_bound(art.frameEnds.begin(), art.frameEnds.end() - 1, ticks);
    return static_cast<std::size_t>(frame - art.frameEnds.begin());
}

FeatureSprite featureSprite(const Moment& m, const FeatureInst& feature, float fxClock) {
    const auto now = static_cast<std::int32_t>(m.frame.tick);
    const bool dies = feature.deathTick != 0 && feature.dieArt;
    if (dies || (feature.burning && feature.burnArt)) {
        // The one sequence ends just when the World replaces the feature; the other goes round.
        const FeatArt& art = dies ? *feature.dieArt : *feature.burnArt;
        const std::int32_t ticks = dies ? art.totalTime - (feature.deathTick - now)
                                        : std::max(now - feature.burnStart, 0) % art.totalTime;
        FeatureSprite sprite = spriteOf(m, feature, art, ticks);
        sprite.burnOrDie = true;
        return sprite;
    }

    if (!feature.art || (!feature.art->loops && now >= feature.art->totalTime)) return {};
    FeatureSprite sprite = spriteOf(m, feature, *feature.art, now % feature.art->totalTime);
    sprite.art = feature.art;
    sprite.swaying = feature.sways && m.prefs.treeSway;
    if (sprite.swaying) sprite.sway = leanOf(feature, fxClock) * sprite.rect.h;
    return sprite;
}

bool featureDrawnR(const Moment& m, const FeatureInst& feature) {
    if (!feature.art || !feature.drawn || m.fogCellR(feature.point()) == fog_cell::unseen) return false;
    const auto cornerInSight = [&](float side) {
        const WorldPoint corner{feature.x + side * 8 * static_cast<float>(feature.footprintX),
                                feature.z + side * 8 * static_cast<float>(feature.footprintZ)};
        return m.fogCellR(corner) == fog_cell::inSight;
    };
    return !feature.noDrawUnderGray || cornerInSight(-1) || cornerInSight(1);
}

const FeatArt* modelFeaturePicture(GameArt& art, const hpi::Vfs& vfs, std::string_view name) {
    const tdf::Node* const definition = featureNamed(art, name);
    featureart::Def def;
    if (definition) def.object = lowered(definition->valueOr("object", ""));
    if (def.object.empty()) return nullptr;
    def.footprintX = std::max(definition->intOr("footprintx", 1), 1);
    def.footprintZ = std::max(definition->intOr("footprintz", 1), 1);
    return art.features.modelPicture(def.object, [&] {
        featureart::Picture picture = featureart::Painter(vfs).image(def);
        if (picture.kind != featureart::Picture::Kind::Model) return gaf::Image{};
        return gaf::Image{picture.width, picture.height, std::move(picture.pixels)};
    });
}

}  // namespace vh::client
