#pragma once

#include "client/art/game_art.h"
#include "client/game/poster.h"
#include "client/hud/hud.h"
#include "client/input/controller.h"
#include "client/orders/order_issuer.h"
#include "client/overlays/overlays.h"
#include "client/panels/panels.h"
#include "client/picking/picker.h"
#include "client/scene/scene.h"
#include "client/view/control.h"
#include "client/visuals/features.h"
#include "client/visuals/unit_visuals.h"

namespace vh::client {

struct GameView;

// All of a view that points into unit types or textures. It is made anew at each match start, when the data
// set may have changed, and so nothing in it needs a way to be cleared. Nothing outside keeps a reference
// into it.
struct Stage {
    explicit Stage(GameView& view);
    Stage(const Stage&) = delete;
    Stage& operator=(const Stage&) = delete;

    Control control;
    GameArt art;
    Features features;
    Effects effects;
    UnitVisuals visuals;
    Scene scene;
    OrderIssuer orders;
    Picker picker;
    Overlays overlays;
    Hud hud;
    Panels panels;
    Controller controller;
    Poster poster;
};

}  // namespace vh::client
