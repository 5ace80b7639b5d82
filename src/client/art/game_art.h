#pragma once

#include "client/art/effect_art.h"
#include "client/art/feature_art.h"
#include "client/art/mini_logos.h"
#include "client/art/model_atlas.h"
#include "client/art/model_painter.h"
#include "client/art/palette_sheets.h"
#include "client/art/sprite_files.h"
#include "client/art/unit_pictures.h"

namespace vh::sim {
struct UnitType;
}

namespace vh::client {

// Every picture and model of a match. Most are loaded on first use, by the main thread; workers only read
// what is there. Nothing moves once it is loaded. What is missing or broken costs one log line and is null
// from then on.
class GameArt {
  public:
    GameArt(Gpu& gpu, const hpi::Vfs& vfs);
    GameArt(const GameArt&) = delete;

    // Models, by the name of their file.
    const Visual* loadVisual(std::string_view name);
    const Visual* findVisual(std::string_view name) const;
    // Builds the mesh for a part of a model that is drawn by itself. Make it once and keep it.
    Mesh meshOf(const tdo::Object& root) const { return buildMesh(root, textures); }
    // How a unit of the type stands that has just been made. Its script has hidden the flashes at the muzzles
    // by then, which are pieces of the model like all others.
    Pose poseOfNew(const sim::UnitType& type);
    // Both have a standard size until the type's model is loaded.
    const SDL_FRect& unitHitBox(const sim::UnitType& type) const;
    const SelectionRingBox& unitRingBox(const sim::UnitType& type) const;

    const EffectAnim* effectFor(std::string_view name) { return effects.effectFor(name); }
    const FeatureDefs& featureDefs();
    const FeatArt* featureArtFor(const tdf::Node& definition, FeatureLook look = FeatureLook::Normal) {
        return features.featureArtFor(definition, look);
    }
    PagePicture fadeSilhouette(const FeatArt& art, std::size_t frame) {
        return features.fadeSilhouette(art, frame);
    }

    SDL_Texture* iconFor(std::string_view unitName) { return pictures.iconFor(unitName); }
    SDL_Texture* modelIconTex(std::string_view modelName, std::size_t colour, IconView view,
                              const Pose& pose = {});
    const MiniLogos& loadMiniLogos(std::span<const SDL_Color, colourCount> playerColours);

    // The setting is 0 for nearest sampling everywhere, 1 for filtered units and shadows, and 2 for filtered
    // ground, features and effects too while the view is zoomed in.
    void setTextureFilter(int setting);
    SDL_ScaleMode unitScaleMode() const {
        return textureFilter > 0 ? SDL_ScaleModeLinear : SDL_ScaleModeNearest;
    }
    // Returns whether the world is filtered at this zoom, which the terrain has to follow.
    bool updateWorldFilter(float zoom);
    // Before the bodies of a frame are built: gives the textures of new models their places, chooses the
    // palette mode and moves animated textures to this tick.
    void beginFrame(std::uint32_t tick);
    // Grows whenever what was built from the art before is worthless.
    std::uint64_t generation() const { return atlas.generation() + sheets.generation(); }
    void invalidateRenderTargets() { pictures.dropRenderTargets(); }

  private:
    Gpu& gpu;
    const hpi::Vfs& vfs;

  public:
    const GamePalette palette;
    ModelTextures textures;
    GeometrySubmit submit;
    ModelAtlas atlas;
    PaletteSheets sheets;
    ModelPainter painter;
    SpriteFiles spriteFiles;
    // Apart, so that a wood seen from far above is one call, whatever has burnt in it.
    SpritePages featurePages, effectPages;
    FeatureArt features;

  private:
    struct KeptPose {
        std::vector<std::string> names;
        std::vector<cob::PieceState> states;
    };

    EffectArt effects;
    UnitPictures pictures;
    std::map<std::string, std::optional<Visual>, std::less<>> visuals;
    std::map<const cob::File*, KeptPose> newPoses;
    std::optional<FeatureDefs> definitions;
    std::optional<MiniLogos> miniLogos;
    int textureFilter = 0;
};

}  // namespace vh::client
