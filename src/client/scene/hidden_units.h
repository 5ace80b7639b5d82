#pragma once

#include "client/scene/cover.h"
#include "client/visuals/features.h"

namespace vh::client {

class Bodies;
class GameArt;
struct PaintItem;
struct UnitGeom;
struct UnitR;
class UnitVisuals;

// Finds the units that trees, rocks and buildings are painted over. As the player has chosen, such a unit
// gets a dot on top, or what covers it fades.
class HiddenUnits {
  public:
    HiddenUnits(const GameArt& source, const Bodies& models, const UnitVisuals& units)
        : art(source), bodies(models), visuals(units) {}

    // `items` are in the order of painting, and their bodies are built.
    void find(const Moment& m, std::span<const PaintItem> items, float fxClock);

    // Ascending.
    const std::vector<std::int32_t>& dotIds() const { return dots; }
    std::uint8_t alphaOf(const Moment& m, const FeatureInst& feature) const;
    std::uint8_t alphaOf(const Moment& m, const UnitR& unit) const;

  private:
    struct Occluder {
        hiddenunits::Box box;
        hiddenunits::CoverFades::Key key;
        const UnitGeom* body;  // null for a feature
        FeatureSprite sprite;
        bool covering = false;
    };

    void addOccluder(const Occluder& occluder);
    void addFeature(const Moment& m, const FeatureInst& feature, float fxClock);
    void addUnit(const Moment& m, const UnitR& unit);
    void fadeWhatCovers(const hiddenunits::Box& body);
    bool covered(float x, float y);

    const GameArt& art;
    const Bodies& bodies;
    const UnitVisuals& visuals;
    hiddenunits::Box view;
    std::vector<Occluder> occluders;
    hiddenunits::CoverGrid grid;
    hiddenunits::CoverFades fades;
    std::vector<std::int32_t> dots;
    std::uint64_t lastMs = 0;
};

}  // namespace vh::client
