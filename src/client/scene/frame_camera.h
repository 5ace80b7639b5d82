#pragma once

#include "client/view/camera.h"

namespace vh::client {

struct Effects;
struct Moment;
struct ViewPrefs;

// Whether units are to be drawn as dots. Dots that are on stay on a little beyond their limit, so that a zoom
// near it does not flicker between the two looks.
bool wantsFarZoom(const Camera& camera, const ViewPrefs& prefs, PixelSize view);

// The camera as an explosion throws it about. Only the picture shakes; picking and the minimap keep the
// steady one.
Camera shaken(Camera camera, const Effects& effects);

// Shows this part of the map, a pixel for a world unit.
Camera posterCamera(const SDL_Rect& tile);

Moment seenThrough(const Moment& m, const Camera& camera);

}  // namespace vh::client
