#include "client/art/game_art.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/vfs.h"
#include "sim/types/unit_type.h"

#include <algorithm>

namespace vh::client {

GameArt::GameArt(Gpu& target, const hpi::Vfs& data)
    : gpu(target),
      vfs(data),
      palette(loadGamePalette(vfs)),
      textures(gpu, vfs, palette),
      submit(gpu),
      atlas(gpu, textures),
      sheets(gpu, submit, palette, textures),
      painter(gpu, atlas),
      spriteFiles(vfs, palette),
      featurePages(gpu, {2048, 1024}),
      effectPages(gpu, {1024, 1024}),
      features(spriteFiles, featurePages),
      effects(spriteFiles, effectPages),
      pictures(gpu, vfs, painter) {}

const Visual* GameArt::loadVisual(std::string_view name) {
    if (visuals.contains(name)) return findVisual(name);
    std::optional<Visual>& visual = visuals[std::string(name)];
    const std::string path = "objects3d/" + std::string(name) + ".3do";
    try {
        tdo::Model model = tdo::load(vfs.read(path));
        Mesh mesh = meshOf(model.root);
        const SDL_FRect hitBox = hitBoxOf(mesh);
        const SelectionRingBox ringBox = ringBoxOf(model.root);
        atlas.want(mesh);
        return &visual.emplace(Visual{std::move(model), std::move(mesh), hitBox, ringBox});
    } catch (const std::exception& error) {
        reportOnce("model " + path + " is not drawn: " + error.what());
        return nullptr;
    }
}

const Visual* GameArt::findVisual(std::string_view name) const {
    const auto found = visuals.find(name);
    return found != visuals.end() && found->second ? &*found->second : nullptr;
}

Pose GameArt::poseOfNew(const sim::UnitType& type) {
    if (!type.script) return {};
    const auto [entry, isNew] = newPoses.try_emplace(type.script.get());
    KeptPose& pose = entry->second;
    if (isNew) {
        cob::Vm machine(type.script);
        machine.start("Create");
        pose.states.assign(machine.pieces().begin(), machine.pieces().end());
        for (const std::string& name : type.script->pieces) pose.names.push_back(lowered(name));
    }
    return {pose.names, pose.states};
}

const SDL_FRect& GameArt::unitHitBox(const sim::UnitType& type) const {
    const Visual* visual = findVisual(type.modelName);
    return visual ? visual->hitBox : defaultHitBox;
}

const SelectionRingBox& GameArt::unitRingBox(const sim::UnitType& type) const {
    const Visual* visual = findVisual(type.modelName);
    return visual ? visual->ringBox : defaultRingBox;
}

const FeatureDefs& GameArt::featureDefs() {
    if (!definitions) definitions = loadFeatureDefs(vfs);
    return *definitions;
}

SDL_Texture* GameArt::modelIconTex(std::string_view modelName, std::size_t colour, IconView view,
                                   const Pose& pose) {
    const Visual* visual = loadVisual(modelName);
    return visual ? pictures.modelIcon(visual->mesh, pose, colour, view) : nullptr;
}

const MiniLogos& GameArt::loadMiniLogos(std::span<const SDL_Color, colourCount> playerColours) {
    if (!miniLogos) miniLogos = makeMiniLogos(gpu, textures.logoStrip(), playerColours);
    return *miniLogos;
}

void GameArt::setTextureFilter(int setting) {
    const SDL_ScaleMode before = unitScaleMode();
    textureFilter = std::clamp(setting, 0, 2);
    if (unitScaleMode() == before) return;
    SDL_RenderFlush(gpu.renderer());
    atlas.setScaleMode(unitScaleMode());
}

bool GameArt::updateWorldFilter(float zoom) {
    // Two thresholds, so that a zoom that rests near one does not flicker.
    constexpr float onAbove = 1.5F, offBelow = 1.4F;
    const bool wasOn = featurePages.scaleMode() == SDL_ScaleModeLinear;
    const bool on = textureFilter == 2 && (wasOn ? zoom >= offBelow : zoom > onAbove);
    if (on == wasOn) return on;

    SDL_RenderFlush(gpu.renderer());
    for (SpritePages* const pages : {&featurePages, &effectPages})
        pages->setScaleMode(on ? SDL_ScaleModeLinear : SDL_ScaleModeNearest);
    return on;
}

void GameArt::beginFrame(std::uint32_t tick) {
    atlas.placeWanted();
    sheets.updatePaletteMode(unitScaleMode());
    if (textures.animate(tick)) atlas.repaintAnimations();
}

}  // namespace vh::client
