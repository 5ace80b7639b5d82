/*
 * Shapes a gun's flare: a four-sided burst that begins `reach` ahead of the barrel's origin and is
 * three times `size` long.
 */
#include "demo/models/gun.h"

#include "demo/art/palette.h"

namespace vh::demo {

void addFlare(Gun& gun, double reach, double size) {
    const Paint white{"", colors::fire[15]}, yellow{"", colors::fire[13]};
    gun.flare.offset = {0, 0, -reach};
    addSolid(gun.flare, Along::Ahead, ring(4, size), {{0, size * 0.6}, {size}, {3 * size, size * 0.6}},
             {white, yellow, yellow, {}});
}

}  // namespace vh::demo
