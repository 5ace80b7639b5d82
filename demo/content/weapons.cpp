#include "demo/content/weapons.h"

#include "demo/writers/tdf.h"

namespace vh::demo {
namespace {

// Id, name, range, damage, reload, splash, velocity, sound, flags, the rest.
// clang-format off
constexpr WeaponRow weaponTable[] = {
    {1, "spark", 170, 6, 0.75, 0, 700, "spark", "turret lineofsight beamweapon",
     "duration=0.1;rendertype=0;color=218;color2=223;", ""},
    {2, "bolt", 200, 22, 0.8, 0, 900, "bolt", "turret lineofsight beamweapon",
     "duration=0.15;rendertype=0;color=11;color2=9;", ""},
    {3, "flame", 130, 21, 0.3, 16, 260, "flame", "turret lineofsight",
     "rendertype=5;weapontimer=0.5;firestarter=60;", "WOOD=30;"},
    {4, "cannon", 260, 61, 1.9, 24, 420, "thump", "turret ballistic", "rendertype=4;color=0;", "TOWER=45;"},
    {5, "mortar", 620, 160, 4, 96, 280, "mortar", "turret ballistic",
     "minbarrelangle=10;accuracy=400;rendertype=4;color=2;firestarter=30;", "TOWER=190;"},
    {6, "lance", 520, 60, 1.5, 16, 620, "rocket", "turret selfprop guidance tracks toairweapon smoketrail",
     "tolerance=4000;turnrate=45000;rendertype=1;model=lance;", ""},
    {7, "hovergun", 250, 48, 1.2, 16, 480, "thump", "turret ballistic", "rendertype=4;color=1;", ""},
    {8, "hush", 170, 90, 4, 0, 800, "ray", "turret lineofsight paralyzer", "rendertype=7;color=13;energypershot=60;", ""},
    {9, "deckgun", 330, 33, 1, 24, 460, "thump", "turret ballistic",
     "burst=2;burstrate=0.15;rendertype=4;color=0;", ""},
    {10, "torpedo", 340, 150, 2.5, 16, 180, "splash", "turret waterweapon selfprop guidance tracks",
     "turnrate=24000;rendertype=3;model=eelshot;", ""},
    {11, "dart", 450, 120, 1.5, 12, 760, "rocket", "selfprop guidance tracks toairweapon",
     "tolerance=8000;turnrate=60000;rendertype=1;model=lance;", ""},
    // The range covers the way that bombs fly while they fall, and the delay of the burst.
    {12, "bombs", 350, 120, 8, 96, 0, "mortar", "dropped",
     "burst=4;burstrate=0.2;rendertype=6;model=egg;firestarter=40;", ""},
    {13, "ray", 300, 30, 0.6, 0, 900, "ray", "turret lineofsight", "rendertype=7;color=11;energypershot=4;", ""},
    // Starts slowly: by its range and speed alone it would burn out half way.
    {14, "skylance", 600, 80, 1.2, 24, 700, "rocket",
     "turret selfprop guidance tracks toairweapon noautorange smoketrail",
     "tolerance=4000;turnrate=45000;rendertype=1;model=lance;startvelocity=200;weaponacceleration=300;weapontimer=2.5;", ""},
    {15, "wallgun", 480, 330, 4.5, 24, 500, "mortar", "turret ballistic", "rendertype=4;color=3;", ""},
    {16, "longgun", 3200, 420, 8, 160, 1100, "mortar", "turret ballistic",
     "rendertype=4;color=3;energypershot=900;shakemagnitude=4;shakeduration=0.4;", ""},
    {17, "sidearm", 280, 36, 0.6, 0, 900, "bolt", "turret lineofsight beamweapon",
     "duration=0.15;rendertype=0;color=14;color2=15;", "CHIEF=9;"},
    {18, "unmake", 230, 9000, 1.5, 40, 300, "ray", "turret lineofsight commandfire noexplode",
     "rendertype=7;color=14;energypershot=600;", "CHIEF=100;"},
    // The timer is the climb, the flight time the steered way after it.
    {19, "comet", 16000, 4500, 90, 600, 500, "comet",
     "vlaunch selfprop twophase cruise stockpile commandfire targetable noautorange smoketrail",
     "rendertype=1;model=lance;startvelocity=100;weaponacceleration=200;weapontimer=3;flighttime=40;turnrate=24000;"
     "metalpershot=600;energypershot=20000;shakemagnitude=12;shakeduration=2;", ""},
    {20, "parry", 16000, 1, 45, 80, 1400, "rocket", "vlaunch selfprop guidance tracks stockpile interceptor smoketrail",
     "rendertype=1;model=lance;turnrate=98000;coverage=1600;metalpershot=200;energypershot=6000;", ""},

    // Explosions of units. Without an id above 0 they would not count.
    {21, "charge", 0, 600, 0, 160, 0, "thump", "", "firestarter=60;", ""},
    {22, "blast1", 0, 40, 0, 48, 0, "thump", "", "", ""},
    {23, "blast2", 0, 160, 0, 96, 0, "thump", "", "firestarter=20;", ""},
    {24, "blast3", 0, 700, 0, 240, 0, "mortar", "", "firestarter=60;shakemagnitude=4;shakeduration=0.4;", ""},
    {25, "blast4", 0, 3000, 0, 480, 0, "mortar", "", "firestarter=100;shakemagnitude=12;shakeduration=2;", ""},

    {26, "cinder", 0, 180, 0, 96, 300, "flame", "meteor", "rendertype=3;model=cinder;firestarter=100;", ""},
};
// clang-format on

std::string_view explosion(int splash) {
    constexpr std::pair<int, std::string_view> art[] = {
        {20, "explosion"}, {60, "explode2"}, {100, "explode3"}, {200, "explode4"}, {500, "explode5"}};
    for (const auto& [below, name] : art)
        if (splash < below) return name;
    return "nuke1";
}

// What players read on a unit's sheet. The scout's spark has none, so that its key is shown.
constexpr std::pair<std::string_view, std::string_view> shownNames[] = {
    {"bolt", "Light bolt"},     {"flame", "Flame thrower"},    {"cannon", "Tank cannon"},
    {"mortar", "Field mortar"}, {"lance", "Flak lance"},       {"hovergun", "Skirt gun"},
    {"hush", "Hush ray"},       {"deckgun", "Twin deck gun"},  {"torpedo", "Torpedo"},
    {"dart", "Air dart"},       {"bombs", "Stick of bombs"},   {"ray", "Tower ray"},
    {"skylance", "Sky lance"},  {"wallgun", "Wall gun"},       {"longgun", "Long gun"},
    {"sidearm", "Side arm"},    {"unmake", "Unmaker"},         {"comet", "Comet missile"},
    {"parry", "Parry missile"}, {"charge", "Blasting charge"}, {"blast1", "Small blast"},
    {"blast2", "Blast"},        {"blast3", "Large blast"},     {"blast4", "Huge blast"},
    {"cinder", "Cinder"}};

TdfSection section(const WeaponRow& weapon) {
    TdfSection text{std::string(weapon.name)};
    text.add("id", weapon.id);
    for (const auto& [key, shown] : shownNames)
        if (key == weapon.name) text.add("name", shown);
    const auto number = [&](std::string_view key, double value) {
        if (value != 0) text.add(key, value);
    };
    number("range", weapon.range);
    number("reloadtime", weapon.reload);
    number("areaofeffect", weapon.splash);
    number("weaponvelocity", weapon.velocity);
    for (std::string_view rest = weapon.flags; !rest.empty();) {
        const std::string_view flag = rest.substr(0, rest.find(' '));
        text.add(flag, 1);
        rest.remove_prefix(std::min(rest.size(), flag.size() + 1));
    }
    text.addAll(weapon.more);
    text.add("soundstart", weapon.sound);
    text.add("soundhit", std::string(weapon.sound) + "hit");
    text.add("explosiongaf", "fx");
    text.add("explosionart", explosion(weapon.splash));
    text.add("waterexplosiongaf", "fx");
    text.add("waterexplosionart", "h2oboom2");
    text.add("lavaexplosiongaf", "fx");
    text.add("lavaexplosionart", "lavasplash");

    TdfSection damage{"DAMAGE"};
    damage.add("default", weapon.damage);
    damage.addAll(weapon.damages);
    text.sections.push_back(std::move(damage));
    return text;
}

}  // namespace

std::span<const WeaponRow> weapons() { return weaponTable; }

void addWeaponTexts(Files& files) {
    std::vector<TdfSection> arms, blasts, silos;
    for (const WeaponRow& weapon : weaponTable)
        (weapon.flags.empty()                  ? blasts
         : weapon.flags.starts_with("vlaunch") ? silos
                                               : arms)
            .push_back(section(weapon));
    files["weapons/arms.tdf"] = writeTdf("weapons/arms.tdf", arms);
    files["Weapons/BLASTS.TDF"] = writeTdf("weapons/blasts.tdf", blasts);
    files["weapons/silos.tdf"] = writeTdf("weapons/silos.tdf", silos);
}

}  // namespace vh::demo
