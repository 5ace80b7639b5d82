#pragma once

#include "data/generator/game_files.h"
#include "data/generator/grid.h"

// Which maps the harvest may cut up: only those of the game itself, so that no random map depends on what a
// player has added.
namespace vh::mapgen::harvest {

struct CandidateMap {
    std::string tnt;           // The name key of its terrain file.
    std::string world;         // The key of its world. Empty when it names no planet.
    std::vector<Cell> starts;  // Of all its schemas.
};

struct Candidates {
    std::uint64_t manifest = digestStart;  // Of their names, their sizes and their scenario files.
    std::vector<CandidateMap> maps;        // In the order of their names.
};

// Returns a number for the names and sizes of the game's map files, without reading any.
std::uint64_t fingerprintOf(const GameFiles& files);

Candidates findCandidates(const GameFiles& files);

}  // namespace vh::mapgen::harvest
