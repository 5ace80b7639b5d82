#pragma once

#include "demo/models/style.h"

namespace vh::demo {

// What every turret is made of, whatever it looks like.
struct Gun {
    Piece& turret;                                   // turns about the vertical axis
    Piece& sleeve = addPiece(turret, "sleeve", {});  // lifts the barrel
    Piece& barrel = addPiece(sleeve, "barrel", {});  // recoils
    Piece& flare = addPiece(barrel, "flare", {});    // shown for the moment of a shot
};

void addFlare(Gun& gun, double reach, double size);

}  // namespace vh::demo
