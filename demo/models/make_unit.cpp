#include "demo/models/long_faces.h"
#include "demo/models/templates.h"

namespace vh::demo {

namespace {

Machine fromTemplate(const Unit& unit, std::size_t side) {
    switch (unit.shape) {
        case Template::Truck:
            return makeTruck(unit, side);
        case Template::Tank:
            return makeTank(unit, side);
        case Template::Walker:
            return makeWalker(unit, side);
        case Template::Hover:
            return makeHover(unit, side);
        case Template::Ship:
            return makeShip(unit, side);
        case Template::Plane:
            return makePlane(unit, side);
        case Template::Works:
            return makeWorks(unit, side);
        case Template::Spinner:
            return makeSpinner(unit, side);
        case Template::Panel:
            return makePanel(unit, side);
        case Template::Tower:
            return makeTower(unit, side);
        case Template::Silo:
            return makeSilo(unit, side);
        case Template::Plain:
            return makePlain(unit, side);
    }
    throw std::logic_error("a unit without a template");
}

}  // namespace

Machine makeUnit(const Unit& unit, std::size_t side) {
    Machine machine = fromTemplate(unit, side);
    const bool hasLongFacesUnderSmallParts =
        unit.shape == Template::Works ||
        (side == tarn ? unit.code == "sol" || unit.code == "trn" : unit.code == "rad");
    if (hasLongFacesUnderSmallParts) cutLongFaces(machine.model);
    return machine;
}

}  // namespace vh::demo
