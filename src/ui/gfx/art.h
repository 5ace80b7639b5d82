#pragma once

#include "ui/gfx/gpu.h"

// Pictures here are red, green, blue, alpha bytes in rows from the top.
namespace vh {

namespace art {

// Doubles a picture. Straight edges stay sharp, and the steps of slanted ones are filled in.
void upscale2x(ByteView source, int width, int height, Bytes& out);

// Makes a counted, blending texture; it is empty when that fails. With smooth art on, the picture is doubled
// at least once and until `maxScale` is reached, so draw it at the size of the source, not of the texture.
Texture makeTexture(Gpu& gpu, ByteView source, int width, int height, int* outScale = nullptr,
                    int maxScale = 2);

}  // namespace art

// Gives clear pixels the colour of their neighbours, two pixels deep, so that filtering does not darken
// edges.
void bleedColours(Bytes& pixels, int width);

// Uploads the picture with its colours bled out and turns blending on. Colours are not multiplied by alpha.
void premulUpload(SDL_Texture* texture, ByteView pixels, int width);

}  // namespace vh
