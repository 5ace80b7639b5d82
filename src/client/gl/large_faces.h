#pragma once

#include "ui/gfx/gpu.h"

#include <span>
#include <vector>

namespace vh::client {

// SDL's software renderer computes in 32 bits which texel a pixel shows. For a large triangle that overflows,
// and it reads past the texture; of two that form an upright rectangle it first scales the whole picture, in
// view or not. Models and maps of others can be of any size. Returns the triangles as they are when all are
// small enough. Otherwise the large ones are cut, what lies outside the view is left out, and all stand in
// `pieces`.
std::span<const SDL_Vertex> withoutLargeFaces(Gpu& gpu, SDL_Texture* texture,
                                              std::span<const SDL_Vertex> triangles,
                                              std::vector<SDL_Vertex>& pieces);

}  // namespace vh::client
