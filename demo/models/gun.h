#pragma once

#include "demo/models/style.h"

#include <string>

namespace vh::demo {

// What every turret is made of, whatever it looks like.
struct Gun {
    Piece& turret;  // turns about the vertical axis
    Piece& sleeve;  // lifts the barrel
    Piece& barrel;  // recoils
    Piece& flare;   // shown for the moment of a shot

    // A second gun needs a mark in the names of its pieces: scripts know pieces by name.
    explicit Gun(Piece& onto, const std::string& mark = "")
        : turret(addPiece(onto, "turret" + mark, {})),
          sleeve(addPiece(turret, "sleeve" + mark, {})),
          barrel(addPiece(sleeve, "barrel" + mark, {})),
          flare(addPiece(barrel, "flare" + mark, {})) {}
};

void addFlare(Gun& gun, double reach, double size);

}  // namespace vh::demo
