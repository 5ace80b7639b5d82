#pragma once

#include "demo/content/units.h"
#include "demo/models/behaviour.h"
#include "demo/models/style.h"
#include "demo/writers/script.h"

#include <array>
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

Machine makeTruck(const Unit& unit, std::size_t side);
Machine makeTank(const Unit& unit, std::size_t side);
Machine makeWalker(const Unit& unit, std::size_t side);
Machine makeWorks(const Unit& unit, std::size_t side);
Machine makeSpinner(const Unit& unit, std::size_t side);
Machine makePanel(const Unit& unit, std::size_t side);
Machine makeTower(const Unit& unit, std::size_t side);

Machine makeUnit(const Unit& unit, std::size_t side);

}  // namespace vh::demo
