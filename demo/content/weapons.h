#pragma once

#include "demo/installation.h"

#include <span>
#include <string_view>

namespace vh::demo {

struct WeaponRow {
    int id;
    std::string_view name;
    int range;  // map units; 0 = the key is left out, as with every number here
    int damage;
    double reload;  // seconds
    int splash;     // diameter
    int velocity;   // map units a second
    std::string_view sound;
    std::string_view flags;    // parted by blanks
    std::string_view more;     // "key=value;" each
    std::string_view damages;  // against single categories, "WORD=n;" each
};

std::span<const WeaponRow> weapons();
void addWeaponTexts(Files& files);

}  // namespace vh::demo
