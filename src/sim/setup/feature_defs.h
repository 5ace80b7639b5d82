#pragma once

#include "sim/world/terrain_state.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

class TypeRegistry;

// One feature as its file describes it. What it turns into stands here by name.
struct FeatDef {
    FeatType type;
    bool metalDeposit = false;
    std::string featureBurnt, featureDead;
};
using FeatDefs = std::map<std::string, FeatDef>;  // by lower-case name

// All of a data set. The later of two definitions counts; files that cannot be read are left out.
FeatDefs loadFeatureDefs(const hpi::Vfs& data);

// Gives the definitions that a match uses their numbers, each followed by what it can turn into.
class FeatTypeInterner {
  public:
    explicit FeatTypeInterner(const FeatDefs& all) : defs(all) {}
    // Returns the number of the feature type with this name, or -1 when nothing defines it.
    std::int32_t intern(const std::string& name);

    std::vector<FeatType> types;

  private:
    const FeatDefs& defs;
    std::map<std::string, std::int32_t> numbers;
};

// "tank_dead" is what a tank leaves, and what a resurrection makes a tank of.
void linkRaisedUnits(std::vector<FeatType>& types, const TypeRegistry& registry);

}  // namespace vh::sim
