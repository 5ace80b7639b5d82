#pragma once

#include <SDL_rect.h>

namespace vh::tdo {
struct Object;
}

namespace vh::client {

struct Mesh;

// The box around the root piece of a model and its origin, in model units.
struct SelectionRingBox {
    float halfX = 0, halfZ = 0;
    float centerX = 0, centerZ = 0;
    float bottom = 0;
};

// What a unit has whose model is not loaded.
constexpr SDL_FRect defaultHitBox{-12, -28, 24, 30};
constexpr SelectionRingBox defaultRingBox{12, 12};

// The rectangle, in pixels at zoom 1 from a unit's drawn point, that covers its model at rest at every
// heading.
SDL_FRect hitBoxOf(const Mesh& mesh);
SelectionRingBox ringBoxOf(const tdo::Object& root);

}  // namespace vh::client
