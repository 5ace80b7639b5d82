#pragma once

#include "client/hud/hud_links.h"

// The panels that only tell. The two bars record their rectangles in `HudRects`.
namespace vh::client {

class Census;
class FrameArt;

// Metal and energy, at the top of the view. Sets `statusTop`, drawn or not.
void drawResourceBar(const HudLinks& links, const Moment& m, const FrameArt& frame);

// The selected unit, or the sums of several, at the bottom of the view.
void drawSelectionBar(const HudLinks& links, const Moment& m, const FrameArt& frame, const Census& census);

// The score table, through which clicks pass. It stands at `statusTop` and moves that below itself.
void drawUnitCounts(const HudLinks& links, const Moment& m);

}  // namespace vh::client
