#include "demo/models/long_faces.h"
#include "demo/models/shapes.h"
#include "demo/models/templates.h"

#include <algorithm>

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

double topOf(const Piece& piece) {
    double top = 0;
    for (const Point& point : piece.points) top = std::max(top, point.y);
    for (const Piece& child : piece.children) top = std::max(top, child.offset.y + topOf(child));
    return top;
}

// Half way up the body. But nobody can aim at what lies under water, so that of a unit that wades is above
// the deepest ford of its class, and that of one that stands anywhere just under its hat: shells that are
// aimed at the very top fly over it.
double aimHeight(const Unit& unit, double top) {
    constexpr double hat = 8;
    if (has(unit, "amphibious") || has(unit, "extractsmetal")) return std::max(top / 2, top - hat);
    const double aboveWater = unit.moveClass.starts_with("TRACK")  ? 13
                              : unit.moveClass.starts_with("WALK") ? 19
                                                                   : 0;
    return std::max(top / 2, std::min(aboveWater, top - hat / 2));
}

}  // namespace

Machine makeUnit(const Unit& unit, std::size_t side) {
    Machine machine = fromTemplate(unit, side);
    const bool hasLongFacesUnderSmallParts =
        unit.shape == Template::Works ||
        (side == tarn ? unit.code == "sol" || unit.code == "trn" : unit.code == "rad");
    if (hasLongFacesUnderSmallParts) cutLongFaces(machine.model);
    addPiece(machine.model, aimMark, {0, aimHeight(unit, topOf(machine.model)), 0});
    return machine;
}

}  // namespace vh::demo
