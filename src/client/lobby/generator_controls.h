#pragma once

#include "client/lobby/pen.h"

namespace vh::hpi {
class Vfs;
}

namespace vh::client {

class RecipeEditor;

// Draws the name, the world, the players, the size and the sliders of a random map, 300 units wide.
void drawGeneratorControls(Pen& pen, RecipeEditor& recipe, const hpi::Vfs& data, CanvasPoint corner);

// While the pointer is on the preview of a generated map, a box over or under it lists the recipe.
void drawRecipeBox(Pen& pen, const std::string& mapId, const Rect& preview, float width);

}  // namespace vh::client
