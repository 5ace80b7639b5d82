#include "demo/content/units.h"

#include <algorithm>
#include <stdexcept>

namespace vh::demo {
namespace {

using enum Stage;
using enum Template;

// Stage, code, names, metal, energy, build time, hit points, speed, turn, sight, feet, class, weapons,
// template. Build time is 11 times (metal + energy / 60), so that everything comes out of a works at one
// price a second.
// clang-format off
constexpr Unit table[] = {
    {A, "cmd", {"Reeve", "Gaffer"}, 2500, 25000, 32100, 3000, 1.2, 600, 300, 2, 2, "AMPH2", {"sidearm", "", "unmake"}, Walker,
     "commander=1;builder=1;workertime=300;builddistance=120;canreclamate=1;cancapture=1;candgun=1;"
     "energymake=40;metalmake=1.5;energystorage=1000;metalstorage=1000;radardistance=700;activatewhenbuilt=1;"
     "cloakcost=200;cloakcostmoving=1000;amphibious=1;upright=1;explodeas=blast4;selfdestructas=blast4;", "CHIEF"},
    {A, "eng", {"Ditcher", "Quarrier"}, 120, 1300, 1550, 420, 1.4, 500, 220, 2, 2, "TRACK2", {}, Truck,
     "builder=1;workertime=90;builddistance=80;canreclamate=1;"},
    {A, "sct", {"Dipper", "Pika"}, 30, 300, 400, 150, 3.0, 900, 380, 2, 2, "TRACK2", {"spark"}, Truck, ""},
    {A, "tnk", {"Otter", "Boulder"}, 130, 1100, 1650, 820, 1.5, 420, 250, 2, 2, "TRACK2", {"cannon"}, Tank, ""},
    {A, "aac", {"Martin", "Jackdaw"}, 110, 1200, 1450, 380, 1.7, 450, 320, 2, 2, "TRACK2", {"lance"}, Tank, ""},
    {A, "fac", {"Slipworks", "Smithy"}, 500, 1500, 5800, 2400, 0, 0, 220, 6, 6, "", {}, Works,
     "builder=1;workertime=120;yardmap=oooooooccccooccccooccccooccccoocccco;"},
    {A, "mex", {"Sump pump", "Ore screw"}, 50, 500, 650, 360, 0, 0, 140, 3, 3, "", {}, Spinner,
     "extractsmetal=0.0012;energyuse=3;onoffable=1;activatewhenbuilt=1;"},
    {A, "sol", {"Mirror pan", "Slate roof"}, 130, 700, 1550, 300, 0, 0, 140, 4, 4, "", {}, Panel,
     "energyuse=-20;onoffable=1;activatewhenbuilt=1;"},
    {A, "wnd", {"Vane", "Whirligig"}, 45, 350, 550, 200, 0, 0, 140, 2, 2, "", {}, Spinner,
     "windgenerator=25;wind=1;activatewhenbuilt=1;", "WOOD"},
    {A, "lit", {"Stork", "Cairn"}, 110, 900, 1400, 750, 0, 0, 320, 2, 2, "", {"ray"}, Tower, "", "TOWER"},
    {A, "rad", {"Lantern", "Ear horn"}, 60, 800, 800, 120, 0, 0, 260, 2, 2, "", {}, Spinner,
     "radardistance=1500;energyuse=8;onoffable=1;activatewhenbuilt=1;"},
    // The pair of the add-on archive.
    {A, "tid", {"Paddle", "Float mill"}, 110, 900, 1400, 320, 0, 0, 140, 3, 3, "", {}, Spinner,
     "noshadow=1;tidalgenerator=1;floater=1;minwaterdepth=10;activatewhenbuilt=1;", "WOOD"},

    {B, "wlk", {"Heron", "Ibex"}, 65, 600, 800, 400, 1.9, 800, 240, 2, 2, "WALK2", {"bolt|flame"}, Walker, "upright=1;"},
    {B, "art", {"Bittern", "Talus"}, 190, 2200, 2500, 420, 1.0, 300, 500, 3, 3, "TRACK3", {"mortar"}, Tank, ""},
    {B, "jam", {"Haze", "Dustpan"}, 90, 1600, 1300, 260, 1.4, 500, 200, 2, 2, "TRACK2", {"hush"}, Truck,
     "radardistancejam=420;stealth=1;energyuse=20;onoffable=1;activatewhenbuilt=1;"},
    {B, "kam", {"Fizz", "Blastcap"}, 60, 1500, 950, 120, 2.6, 900, 200, 1, 1, "WALK2", {}, Truck,
     "selfdestructcountdown=0;kamikaze=1;kamikazedistance=24;explodeas=charge;selfdestructas=charge;upright=1;"},
    {B, "rez", {"Wader", "Gleaner"}, 150, 2600, 2150, 340, 1.3, 500, 240, 2, 2, "WALK2", {}, Walker,
     "builder=1;workertime=60;builddistance=80;canresurrect=1;canreclamate=1;upright=1;"},
    {B, "hov", {"Skater", "Slipstone"}, 140, 1500, 1800, 660, 2.4, 500, 260, 3, 3, "HOVER3", {"hovergun"}, Hover,
     "canhover=1;"},
    {B, "air", {"Rookery", "Loft"}, 650, 4500, 8000, 1800, 0, 0, 220, 6, 6, "", {}, Works,
     "builder=1;workertime=120;yardmap=oooooooccccooccccooccccooccccooooooo;"},
    {B, "ftr", {"Tern", "Dunlin"}, 90, 2400, 1450, 260, 8.0, 900, 400, 2, 2, "", {"dart"}, Plane,
     "canfly=1;cruisealt=110;"},
    {B, "bmr", {"Gannet", "Chough"}, 150, 4200, 2400, 420, 6.0, 600, 300, 3, 3, "", {"bombs"}, Plane,
     "canfly=1;cruisealt=130;attackrunlength=200;"},
    {B, "trn", {"Godwit", "Hoist"}, 130, 3000, 2000, 480, 5.0, 700, 260, 3, 3, "", {}, Plane,
     "canfly=1;cruisealt=110;canload=1;transportcapacity=1;transportsize=3;hoverattack=1;"},
    {B, "pad", {"Perch", "Roost"}, 240, 2200, 3050, 800, 0, 0, 160, 6, 6, "", {}, Plain,
     "isairbase=1;builder=1;workertime=150;activatewhenbuilt=1;"},
    {B, "geo", {"Steam bell", "Vent cap"}, 560, 6500, 7350, 1500, 0, 0, 160, 4, 4, "", {}, Plain,
     "energyuse=-220;yardmap=oooooGGooGGooooo;activatewhenbuilt=1;"},
    {B, "mak", {"Still", "Retort"}, 60, 1600, 950, 260, 0, 0, 120, 3, 3, "", {}, Plain,
     "makesmetal=1;energyuse=60;onoffable=1;activatewhenbuilt=1;"},
    {B, "sto", {"Cistern", "Silo barn"}, 150, 1500, 1900, 900, 0, 0, 120, 4, 4, "", {}, Plain,
     "energystorage=3000;metalstorage=1000;"},
    {B, "aat", {"Net mast", "Pigeon loft"}, 130, 1000, 1600, 600, 0, 0, 380, 2, 2, "", {"skylance"}, Tower,
     "", "WOOD TOWER"},

    {C, "wri", {"Sluicewright", "Millwright"}, 260, 3200, 3450, 650, 1.2, 450, 240, 2, 2, "TRACK2", {}, Truck,
     "builder=1;workertime=150;builddistance=80;canreclamate=1;", "LEVEL2"},
    {C, "shp", {"Grebe", "Lighter"}, 240, 2000, 3000, 1500, 1.8, 260, 340, 3, 3, "BOAT3", {"deckgun", "lance"}, Ship,
     "floater=1;minwaterdepth=12;"},
    {C, "sub", {"Eel", "Sump"}, 300, 3000, 3850, 900, 1.5, 260, 280, 3, 3, "DEEP3", {"torpedo"}, Ship,
     "floater=1;minwaterdepth=24;waterline=20;sonardistance=400;activatewhenbuilt=1;"},
    {C, "bar", {"Scow", "Raft"}, 220, 1800, 2750, 1100, 1.4, 240, 240, 4, 4, "BOAT4", {}, Ship,
     "floater=1;minwaterdepth=16;canload=1;transportcapacity=6;transportsize=3;"},
    {C, "yrd", {"Drydock", "Launchway"}, 550, 2500, 6500, 2200, 0, 0, 220, 8, 6, "", {}, Works,
     "builder=1;workertime=120;floater=1;minwaterdepth=12;yardmap=wwCCCCwwwwCCCCwwwwCCCCwwwwCCCCwwwwCCCCwwwwCCCCww;"},
    {C, "hvy", {"Weir gun", "Lintel"}, 420, 4000, 5350, 2300, 0, 0, 360, 3, 3, "", {"wallgun"}, Tower, ""},
    {C, "ant", {"Parasol", "Awning"}, 700, 12000, 9900, 1500, 0, 0, 200, 4, 4, "", {"parry"}, Silo, ""},
    {C, "nuk", {"Spring tide", "Landslide"}, 900, 18000, 9600, 1800, 0, 0, 200, 5, 5, "", {"comet"}, Silo, ""},
    {C, "gun", {"Far Weir", "Scarp"}, 2600, 30000, 24800, 3000, 0, 0, 300, 5, 5, "", {"longgun"}, Tower, ""},
    {C, "wal", {"Dyke", "Drystone"}, 12, 0, 200, 1000, 0, 0, 60, 1, 1, "", {}, Plain, "isfeature=1;yardmap=f;"},
};
// clang-format on

}  // namespace

std::span<const Unit> units() {
    const auto next = std::ranges::find_if(table, [](const Unit& unit) { return unit.stage > shipped; });
    return {std::begin(table), next};
}

bool inSet(std::string_view code) {
    return std::ranges::any_of(units(), [&](const Unit& unit) { return unit.code == code; });
}

std::string_view valueOf(const Unit& unit, std::string_view key) {
    for (std::string_view rest = unit.more; !rest.empty();) {
        const std::size_t equals = rest.find('='), end = rest.find(';');
        if (rest.substr(0, equals) == key) return rest.substr(equals + 1, end - equals - 1);
        rest.remove_prefix(end + 1);
    }
    return {};
}

std::string_view weaponOf(const Unit& unit, std::size_t side, std::size_t slot) {
    const std::string_view name = unit.weapons[slot];
    const std::size_t bar = name.find('|');
    if (bar == std::string_view::npos) return name;
    return side == 0 ? name.substr(0, bar) : name.substr(bar + 1);
}

bool isArmed(const Unit& unit) {
    return std::ranges::any_of(unit.weapons, [](std::string_view name) { return !name.empty(); });
}

SideUnit unitNamed(std::string_view name) {
    for (const Unit& unit : units())
        for (std::size_t side = 0; side < sides.size(); ++side)
            if (unitName(sides[side], unit) == name) return {unit, side};
    throw std::logic_error("no unit is called " + std::string(name));
}

}  // namespace vh::demo
