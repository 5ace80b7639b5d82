#pragma once

#include "demo/installation.h"
#include "demo/writers/gaf.h"

#include <map>
#include <string>
#include <vector>

// What grows and lies on maps: trees, reeds, rocks, ore, vents.
namespace vh::demo {

struct Growth {
    std::string folder;  // of its world
    int footprint = 1;   // cells, both ways
    bool blocking = false;
    GafFrame picture, shadow;
    std::vector<GafFrame> burning;
};

// By feature name, as it first shows on a map.
const std::map<std::string, Growth>& growths();

void addGrowth(Files& files);  // feature texts with their animations

}  // namespace vh::demo
