#include "client/room/recipe_editor.h"

#include "data/generator/generate.h"
#include "data/generator/map_id.h"

#include <algorithm>

namespace vh::client {

using namespace mapgen;

void RecipeEditor::load(const std::string& mapId) {
    genParams = decodeMapId(mapId);
    applied = mapId;
}

void RecipeEditor::apply() {
    genParams.version = versions::current;
    applied = encodeMapId(genParams);
}

void RecipeEditor::applyOffered(const hpi::Vfs& data) {
    if (worldAvailable(genParams.world, data)) apply();
    else stepWorld(1, data);
}

void RecipeEditor::stepWorld(int step, const hpi::Vfs& data) {
    changeWorld(genParams, nextAvailableWorld(genParams.world, step, data));
    apply();
}

void RecipeEditor::stepPlayers(int step) {
    constexpr int choices = mostPlayers - fewestPlayers + 1;
    genParams.players = fewestPlayers + (genParams.players - fewestPlayers + step + choices) % choices;
    apply();
}

void RecipeEditor::stepSize(std::uint16_t Params::*side, int step) {
    constexpr std::array<int, 10> sizes{8, 12, 16, 20, 24, 32, 40, 48, 56, 64};
    const auto found = std::ranges::find(sizes, genParams.*side / cellsPerSizeUnit);
    const auto position = found != sizes.end() ? found - sizes.begin() : step > 0 ? -1 : 0;
    genParams.*side = sizes[(position + step + sizes.size()) % sizes.size()] * cellsPerSizeUnit;
    apply();
}

void RecipeEditor::rerollSeed() {
    genParams.seed = genParams.seed * 6364136223846793005U + 1442695040888963407U;
    apply();
}

void RecipeEditor::setSlider(Slider slider, float share) {
    sliderValue(genParams, slider) = static_cast<std::uint8_t>(std::clamp(share, 0.0F, 1.0F) * 255 + 0.5F);
}

std::vector<std::vector<std::string>> genRecipeItems(const std::string& mapId) {
    if (!isGeneratedMapId(mapId)) return {};
    const Params recipe = decodeMapId(mapId);
    std::vector<std::string> settings{"MAP TYPE: " + std::string(worldTitle(recipe.world)),
                                      "SIZE: " + std::to_string(recipe.width / cellsPerSizeUnit) + " X " +
                                          std::to_string(recipe.height / cellsPerSizeUnit),
                                      "PLAYERS: " + std::to_string(recipe.players)};
    for (const Slider slider : sliderOrder) {
        const bool isStored =
            recipe.version > versions::oldest || (slider != Slider::Shoreline && slider != Slider::Islands);
        if (isStored && sliderActive(recipe, slider))
            settings.push_back(std::string(sliderLabel(recipe.world, slider)) + ": " +
                               std::string(sliderLevel(slider, sliderValue(recipe, slider))));
    }
    return {settings, {"MAP SEED: " + std::to_string(recipe.seed)}};
}

}  // namespace vh::client
