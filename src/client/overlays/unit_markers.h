#pragma once

#include "client/work/retained.h"
#include "ui/gfx/shapes.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::client {

struct Control;
struct Effects;
class GameArt;
struct Moment;
struct UnitR;
class UnitVisuals;

// What stands for a unit whose body is not drawn or not seen.
class UnitMarkers {
  public:
    UnitMarkers(Gpu& target, GameArt& source, const Control& hand, const Effects& all,
                const UnitVisuals& units)
        : gpu(target), art(source), control(hand), effects(all), visuals(units) {}

    // Every unit in sight as a square of its owner's colour, aircraft on top. Returns how many it drew.
    std::size_t drawTacticalDots(const Moment& m);
    // Draws each of these units as a square of its owner's colour.
    void drawHiddenDots(const Moment& m, std::span<const std::int32_t> ids);
    // The units that are only on radar, as their owners' logos. `hovered` gets a frame and may be null.
    void drawRadarBlips(const Moment& m, const UnitR* hovered);

    void trim(render::RetainedLists& retained);

  private:
    void beginDots();
    bool appendDot(const Moment& m, const UnitR& unit);
    bool blinkedOff(const Moment& m, const UnitR& unit) const;

    Gpu& gpu;
    GameArt& art;
    const Control& control;
    const Effects& effects;
    const UnitVisuals& visuals;
    std::vector<std::int32_t> selected;  // sorted
    Vertices dots, blips;
};

}  // namespace vh::client
