#pragma once

#include "client/bodies/draw_list.h"
#include "client/visuals/unit_candidates.h"
#include "client/work/retained.h"

namespace vh::client {

class Features;
class UnitVisuals;

// The things of one picture that have to be painted from the back to the front.
class PaintItems {
  public:
    void addFeatures(const Moment& m, const Features& features);
    void addUnits(const Moment& m, const UnitVisuals& visuals);
    // By layer, then by depth, with a carried unit after its carrier. Equal items keep their order.
    void sort();
    void trim(render::RetainedLists& retained) { retained.trim(items, order, sorted); }

    std::vector<PaintItem> items;

  private:
    UnitCandidates candidates;
    std::vector<std::uint64_t> order;
    std::vector<PaintItem> sorted;
};

}  // namespace vh::client
