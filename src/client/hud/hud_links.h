#pragma once

#include "client/view/control.h"
#include "client/view/moment.h"

namespace vh {
class Gpu;
}

namespace vh::client {

struct Effects;
class Features;
class Fog;
class GameArt;
struct GameData;
class GameSound;
struct Messages;
class OrderIssuer;
class Picker;
class TerrainView;

// What the panels of the HUD draw with, read and change. All of it outlives them.
struct HudLinks {
    Gpu& gpu;
    const GameData& data;
    const TerrainView& terrain;
    GameArt& art;
    Fog& fog;
    const Features& features;
    const Effects& effects;
    const Picker& picker;
    const Pointer& pointer;
    const Messages& messages;
    GameSound& sound;
    OrderIssuer& orders;
    Control& control;
    Camera& camera;

    bool pointsAt(const Rect& rect) const {
        return pointer.pointerInWindow && rect.holds(pointer.pointerRaw);
    }
};

// The picture of a unit type in one of the panels, as it was last drawn.
struct TypeIcon {
    Rect rect;
    const sim::UnitType* type = nullptr;
};

}  // namespace vh::client
