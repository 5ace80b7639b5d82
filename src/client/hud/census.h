#pragma once

#include "client/hud/order_buttons.h"
#include "client/view/moment.h"

#include <optional>
#include <vector>

namespace vh::client {

struct Economy {
    float metalMade = 0, metalUsed = 0, energyMade = 0, energyUsed = 0;

    void add(const UnitR& unit);
};

// All that the HUD counts over many units. It is taken once for each tick and each change of the selection,
// so that the frames between walk no list of units.
class Census {
  public:
    struct Group {
        const sim::UnitType* type = nullptr;
        int count = 0;
        float health = 0, mostHealth = 0;

        void add(const UnitR& unit);
    };
    struct IdleType {
        const sim::UnitType* type = nullptr;
        int count = 0;
    };

    void refresh(const Moment& m, const Control& control);

    std::uint32_t generation = 0;           // Another number whenever anything here may have changed.
    std::uint32_t selectionGeneration = 0;  // The same for the selection alone.

    // Of the selected units that the viewer may look at.
    Group all;
    std::int32_t firstId = 0;
    int owner = 0;
    Economy economy;
    std::vector<Group> groups;  // One for each type, the most numerous first.

    // For each button that some selected unit can use, the value of the first such unit. A watcher has those
    // of the first selected unit.
    std::array<std::optional<int>, orderButtonCount> buttonValues;

    std::vector<IdleType> idleBuilders;  // In the order of their types.

  private:
    void countSelection(const Moment& m);
    void countIdleBuilders(const Moment& m, int player);

    std::vector<std::int32_t> selection;
    std::optional<std::uint32_t> stamp;
};

bool isIdleBuilder(const UnitR& unit, int player);

}  // namespace vh::client
