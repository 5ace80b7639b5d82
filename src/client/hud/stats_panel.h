#pragma once

#include "client/hud/hud_links.h"
#include "client/view/load_meter.h"

#include <string>

namespace vh::client {

// Times, speed, unit count and the load of the machine, at the foot of the column.
class StatsPanel {
  public:
    explicit StatsPanel(const HudLinks& hudLinks) : links(hudLinks) {}

    // The rows that do not fit under the orders are left out.
    void draw(const Moment& m, float ordersBottom);

  private:
    std::string unitsText(const Moment& m) const;

    const HudLinks& links;
    LoadMeter load;
    GpuMeter gpuLoad;
};

}  // namespace vh::client
