#pragma once

#include "client/visuals/unit_candidates.h"
#include "client/work/retained.h"
#include "ui/gfx/shapes.h"

namespace vh::client {

struct Control;
class GameArt;
struct UnitR;
class UnitVisuals;

// What is drawn on and around a unit to tell of its state.
class UnitBadges {
  public:
    UnitBadges(Gpu& target, const GameArt& source, const Control& hand, const UnitVisuals& units)
        : gpu(target), art(source), control(hand), visuals(units) {}

    // The base of each selected unit, turned and tilted with its body.
    void drawOutlines(const Moment& m);
    void drawHealthBars(const Moment& m);
    // The countdowns of self-destruction, and the numbers of squads.
    void drawLabels(const Moment& m);

    void trim(render::RetainedLists& retained) { retained.trim(outlines, bars); }

  private:
    void pushOutline(const Moment& m, const UnitR& unit);
    void forEachNearView(const Moment& m, const auto& wanted, const auto& visit);

    Gpu& gpu;
    const GameArt& art;
    const Control& control;
    const UnitVisuals& visuals;
    UnitCandidates candidates;
    Vertices outlines, bars;
};

}  // namespace vh::client
