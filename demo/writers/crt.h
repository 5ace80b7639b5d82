#pragma once

#include "base/bytes.h"

#include <array>
#include <string>
#include <vector>

namespace vh::demo {

// The rules and the first units of a map that plays by its own rules.
struct CrtFile {
    struct TypeSetting {
        std::string type;
        int health = 100, armor = 100, damage = 100;  // percent
        int kills = 0;
    };
    struct PlacedUnit {
        std::string type, name;
        int col = 0, row = 0;
        int owner = 0;  // 0 to 9 by seat, 10 = nobody's
        int heading = 0;
    };
    struct Rule {
        int code = 0;
        std::array<std::string, 5> arguments;
    };
    struct Group {
        std::vector<Rule> conditions, actions;
    };
    struct Region {
        std::string name;
        int left = 0, top = 0, right = 0, bottom = 0;  // cells, all inside
    };
    std::vector<TypeSetting> types;
    std::vector<PlacedUnit> units;
    std::array<std::vector<Group>, 12> rules;  // for every player, for each of ten seats, for nobody
    std::vector<Region> regions;
};

Bytes writeCrt(const CrtFile& scenario);

}  // namespace vh::demo
