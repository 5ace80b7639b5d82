#include "demo/models/templates.h"

#include <stdexcept>

namespace vh::demo {

Machine makeUnit(const Unit& unit, std::size_t side) {
    switch (unit.shape) {
        case Template::Truck:
            return makeTruck(unit, side);
        case Template::Tank:
            return makeTank(unit, side);
        case Template::Walker:
            return makeWalker(unit, side);
        case Template::Works:
            return makeWorks(unit, side);
        case Template::Spinner:
            return makeSpinner(unit, side);
        case Template::Panel:
            return makePanel(unit, side);
        case Template::Tower:
            return makeTower(unit, side);
        default:
            return {};
    }
}

}  // namespace vh::demo
