#pragma once

#include "data/generator/draft.h"
#include "data/generator/game_files.h"

#include <map>

namespace vh::mapgen {

// A type of feature, as far as placing it needs to know.
struct Feat {
    std::string name;
    int footprintX = 1, footprintZ = 1;
    bool blocking = false;

    Area<Cell> at(Cell origin) const { return {origin, footprintX, footprintZ}; }
    Cell middleAt(Cell origin) const { return origin + Step{footprintX / 2, footprintZ / 2}; }
};

// A feature that pieces bring along from their donors.
struct Carry {
    enum class Family : std::uint8_t { Other, Trees, Rocks };

    Feat feat;
    Family family = Family::Other;

    // Returns the value of the slider that thins its family out. Other features are never thinned.
    int amountIn(const Amounts& amounts) const {
        return family == Family::Trees ? amounts.trees : family == Family::Rocks ? amounts.rocks : 255;
    }
};

// The features of one world by what they are good for, in the order of their files.
struct FeatureLists {
    std::vector<Feat> trees, rocks, landMetal, waterMetal, vents;
    std::map<std::string, Carry> carry;  // By name. Empty for recipes whose pieces bring nothing along.

    // Returns an entry for each of a donor's names of features; null for those that stay behind.
    std::vector<const Carry*> carriedOf(const std::vector<std::string>& names) const;
};

FeatureLists readFeatureLists(const Params& recipe, const GameFiles& files);

}  // namespace vh::mapgen
