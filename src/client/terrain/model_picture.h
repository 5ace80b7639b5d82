#pragma once

#include "client/terrain/feature_pictures.h"

namespace vh::tdo {
struct Model;
}

namespace vh::featureart {

// Paints a model with flat shading, seen as the game sees it. The origin of the picture is that of the model.
// A model that is too large for a picture gives an empty one.
Picture paintModel(const tdo::Model& model, const gaf::Palette& palette, const TextureColours& textures);

}  // namespace vh::featureart
