#pragma once

#include "client/bodies/bodies.h"
#include "client/scene/effect_painter.h"
#include "client/scene/hidden_units.h"
#include "client/scene/paint_items.h"
#include "client/terrain/fog.h"

namespace vh::client {

// All that stands, flies and burns on the terrain, and the fog over it. One picture calls the functions in
// the order in which they stand here, with the same Moment; the overlays are drawn in between. Main thread
// only.
class Scene {
  public:
    Scene(Gpu& gpu, ThreadPool& pool, const hpi::Vfs& vfs, GameArt& art, const Features& features,
          const Effects& effects, const UnitVisuals& visuals);

    // Finds the features, units and effects in the view, and sorts them.
    void collect(const Moment& m);
    void buildBodies(const Moment& m, std::span<const std::int32_t> selection);
    void groundShadows(const Moment& m);
    void findHiddenUnits(const Moment& m);
    // Merges neighbours that can be drawn together, and hands their vertices to the renderer.
    void buildDrawList(const Moment& m);
    void paintGround(const Moment& m);
    void airShadows() { bodies.airShadows(); }
    void lateEffects(const Moment& m);
    void paintAir(const Moment& m);
    void drawFog(const Moment& m);
    // Gives back memory that has not been needed for some seconds.
    void trim(std::uint64_t nowMs);

    // The units that are covered and get a dot for it, ascending.
    const std::vector<std::int32_t>& hiddenDotIds() const { return hidden.dotIds(); }
    const DrawList& drawList() const { return list; }

    Bodies bodies;
    Fog fog;

  private:
    void addItems(const Moment& m, std::span<const PaintItem> items);
    void paint(const Moment& m, std::size_t first, std::size_t end);

    Gpu& gpu;
    GameArt& art;
    const Features& features;
    const Effects& effects;
    const UnitVisuals& visuals;
    PaintItems paintItems;
    EffectList effectList;
    DrawList list;
    std::size_t groundEnd = 0, lateEnd = 0;  // the first two of its three parts
    HiddenUnits hidden;
    EffectPainter effectPainter;
    render::RetainedLists retained;
};

}  // namespace vh::client
