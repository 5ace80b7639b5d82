#pragma once

#include "demo/content/units.h"
#include "demo/models/behaviour.h"
#include "demo/models/style.h"
#include "demo/writers/script.h"

#include <algorithm>
#include <array>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

// One function for each kind of unit: the pieces, their shapes on both sides, and the script that moves them.
namespace vh::demo {

struct Machine {
    // How the unit lies there when it is dead.
    struct Ruin {
        std::string_view askew;  // the piece that fell over, with all it carries
        double tilt;             // degrees
        std::array<std::string_view, 2> lost;
    };

    Piece model;
    Script script;
    Ruin ruin;
};

// What one unit looks like on each side. Its template gives it the pieces, this gives them shapes.
template <class Rig>
struct Design {
    std::string_view code;
    std::array<void (*)(Rig&, const Style&), 2> shapes;
};

template <class Rig>
void shape(Rig& rig, std::span<const Design<Rig>> designs, const Unit& unit, std::size_t side) {
    const auto design = std::ranges::find(designs, unit.code, &Design<Rig>::code);
    if (design == designs.end()) throw std::logic_error("nobody designed " + std::string(unit.code));
    design->shapes[side](rig, styleOf(side, unit.speed > 0));
}

Machine makeTruck(const Unit& unit, std::size_t side);
Machine makeTank(const Unit& unit, std::size_t side);
Machine makeWalker(const Unit& unit, std::size_t side);
Machine makeHover(const Unit& unit, std::size_t side);
Machine makeShip(const Unit& unit, std::size_t side);
Machine makePlane(const Unit& unit, std::size_t side);
Machine makeWorks(const Unit& unit, std::size_t side);
Machine makeSpinner(const Unit& unit, std::size_t side);
Machine makePanel(const Unit& unit, std::size_t side);
Machine makeTower(const Unit& unit, std::size_t side);
Machine makeSilo(const Unit& unit, std::size_t side);
Machine makePlain(const Unit& unit, std::size_t side);

Machine makeUnit(const Unit& unit, std::size_t side);

}  // namespace vh::demo
