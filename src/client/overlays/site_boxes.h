#pragma once

#include "client/overlays/build_sites.h"
#include "client/visuals/unit_candidates.h"
#include "ui/gfx/shapes.h"

namespace vh::client {

class Features;
class UnitVisuals;

// Footprints on the ground while a building is being placed: its own, and those of what is in its way.
class SiteBoxes {
  public:
    SiteBoxes(Gpu& target, const Control& hand, const Features& onTheMap, const UnitVisuals& units)
        : gpu(target), control(hand), features(onTheMap), visuals(units) {}

    // Features that cannot be cleared, buildings, and the buildings that the player has queued.
    void drawObstacles(const Moment& m);
    void drawGhostBoxes(const Moment& m, const sim::UnitType& type, std::span<const Ghost> ghosts);

  private:
    struct Colours {
        SDL_Color outer, inner;
    };

    void pushFeatures(const Moment& m);
    void pushBuildings(const Moment& m);
    void push(const Moment& m, ViewPoint centre, int cellsWide, int cellsDeep, Colours colours);

    Gpu& gpu;
    const Control& control;
    const Features& features;
    const UnitVisuals& visuals;
    UnitCandidates candidates;
    Vertices vertices;
};

}  // namespace vh::client
