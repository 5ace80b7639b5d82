#pragma once

#include "data/generator/recipe.h"

#include <string>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::client {

// The recipe of the random map that a host is putting together. Each step takes +1 or -1, goes round at the
// ends, and applies the recipe.
class RecipeEditor {
  public:
    // Its name and its sliders may be changed directly. They count from the next `apply`.
    mapgen::Params genParams;

    // Returns the id of the recipe as it was last applied or loaded.
    const std::string& id() const { return applied; }
    // Keeps the id as it is, also one of an older version. An unreadable one leaves the default recipe.
    void load(const std::string& mapId);
    // What has been edited is a recipe of the current version.
    void apply();
    // The same, on the next world that the installed game can make.
    void applyOffered(const hpi::Vfs& data);

    void stepWorld(int step, const hpi::Vfs& data);
    void stepPlayers(int step);
    void stepSize(std::uint16_t mapgen::Params::*side, int step);
    void rerollSeed();
    // `share` runs from 0 to 1. It is not applied, so that no map is made while the player is still dragging.
    void setSlider(mapgen::Slider slider, float share);

  private:
    std::string applied;
};

// Returns the recipe of a generated map in words: its settings, and then its seed. Empty for any other map.
std::vector<std::vector<std::string>> genRecipeItems(const std::string& mapId);

}  // namespace vh::client
