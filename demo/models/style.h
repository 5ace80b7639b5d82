#pragma once

#include "demo/models/shapes.h"

#include <cstddef>

// The two sides build with different stuff and in different shapes, but put it to the same uses.
//   TARN: long and low, hulls like punts, something tall and thin on top. Cream decks, brass, sails.
//   SCREE: short and wide, stacked slabs, something heavy in front. Slate with bands of rust.
namespace vh::demo {

inline constexpr std::size_t tarn = 0, scree = 1;

struct Style {
    Skin hull;   // most of a unit
    Skin trim;   // brass, or rust
    Skin frame;  // wheels, masts and legs: timber, or black iron
    Skin dark;   // gaps and grates
    Skin track;  // running gear
    Skin cloth;  // sails; the other side hangs up slabs of rock
    Skin roof;   // the player's colour, always on the turret or the highest deck
    Skin band;   // and round the hull
    Skin mark;   // a lid with the player's sign on it
    Skin glass;
    Skin fan;   // turning blades behind a ring
    Skin lamp;  // blinks
    Skin mesh;  // light shines through it
    Skin door;  // lids of steel
    Skin pane;  // what drinks the sun: mirrors, or polished slate
};

// For what turns over and shows its underside.
Skin closed(Skin skin);

// Buildings are lit by the game, moving units are not.
const Style& styleOf(std::size_t side, bool moves);

}  // namespace vh::demo
