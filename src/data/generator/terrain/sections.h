#pragma once

#include "data/generator/draft.h"
#include "data/generator/game_files.h"
#include "data/generator/terrain/coasts.h"

#include <optional>

namespace vh::mapgen {

// A terrain section: a small map that its makers drew to be put beside others.
struct Sct {
    Bytes tileGfx;
    Grid<Tile, std::uint16_t> tileMap;
    Heights heights;
    HeightRange range;
    std::optional<int> edgeLevel;  // The height of its border. None when that is not level.
    int shade = 0;                 // The brightness of its first tile, from 0 to 10.
};

// All sections of one world.
struct Stock {
    std::vector<Sct> sections;
    Choices pool;       // The largest group of them that fit together in height and brightness.
    int baseLevel = 0;  // The height that this group agrees on.
};

std::vector<std::string> sectionPaths(std::uint8_t world, const GameFiles& files);

// Says that there is nothing to make the world of.
std::string noSectionsFor(std::uint8_t world);

// Passes over damaged files. Throws when no section has a level border.
Stock loadSections(std::uint8_t world, const GameFiles& files, const Colours& colours);

// Returns the height at and below which a section shows deep water.
int waterCutOf(const Draft& draft, const Stock& stock);
// Returns the sea level of a map whose deepest water has that height.
int seaLevelOver(int floor, const Draft& draft, const Stock& stock);

Coasts sortCoasts(const Draft& draft, const Stock& stock);

}  // namespace vh::mapgen
