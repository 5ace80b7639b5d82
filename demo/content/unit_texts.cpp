#include "demo/content/menus.h"
#include "demo/content/units.h"
#include "demo/content/weapons.h"
#include "demo/installation.h"
#include "demo/writers/tdf.h"

#include <algorithm>
#include <stdexcept>

// The text that makes a unit: its own file, what it can build and what is left of it.
namespace vh::demo {
namespace {

std::string_view soundClass(const Unit& unit) {
    if (has(unit, "commander")) return "CHIEF";
    if (unit.speed == 0) return "BUILDING";
    return unit.shape == Template::Plane    ? "PLANE"
           : unit.shape == Template::Ship   ? "SHIP"
           : unit.shape == Template::Walker ? "WALKER"
                                            : "VEHICLE";
}

// The words by which weapons, and the computer player's plans, tell units apart.
std::string category(const Side& side, const Unit& unit) {
    std::string text = std::string(side.prefix) + " ALL";
    text += unit.speed > 0 ? " MOBILE" : " BUILDING";
    if (unit.shape == Template::Plane) text += " AIR";
    if (unit.shape == Template::Ship) text += " SHIP";
    if (!unit.roles.empty()) text += " " + std::string(unit.roles);
    return text;
}

// A wall that is finished is no unit any more but this feature.
std::string wreckName(std::size_t side, const Unit& unit) {
    if (has(unit, "isfeature")) return side == 0 ? "dykestone" : "drystone";
    return unitName(sides[side], unit) + "_dead";
}

bool firesAtFlyers(const Unit& unit, std::size_t side) {
    for (const WeaponRow& weapon : weapons())
        for (std::size_t slot = 0; slot < 3; ++slot)
            if (weapon.name == weaponOf(unit, side, slot) &&
                weapon.flags.find("toairweapon") != std::string_view::npos)
                return true;
    return false;
}

// What a unit is for, behind a name that does not say it.
std::string_view roleOf(std::string_view code) {
    constexpr std::pair<std::string_view, std::string_view> roles[] = {{"cmd", "commander"},
                                                                       {"eng", "builder"},
                                                                       {"wri", "master builder"},
                                                                       {"sct", "scout"},
                                                                       {"wlk", "walker"},
                                                                       {"tnk", "tank"},
                                                                       {"art", "artillery"},
                                                                       {"aac", "anti-air tank"},
                                                                       {"jam", "radar jammer"},
                                                                       {"kam", "rolling bomb"},
                                                                       {"rez", "wreck reviver"},
                                                                       {"hov", "hovercraft"},
                                                                       {"shp", "warship"},
                                                                       {"sub", "submarine"},
                                                                       {"bar", "troop ship"},
                                                                       {"ftr", "fighter"},
                                                                       {"bmr", "bomber"},
                                                                       {"trn", "air transport"},
                                                                       {"fac", "vehicle works"},
                                                                       {"air", "aircraft works"},
                                                                       {"yrd", "shipyard"},
                                                                       {"mex", "metal mine"},
                                                                       {"mak", "metal maker"},
                                                                       {"sol", "solar power"},
                                                                       {"wnd", "wind power"},
                                                                       {"tid", "tidal power"},
                                                                       {"geo", "steam power"},
                                                                       {"sto", "storage"},
                                                                       {"rad", "radar"},
                                                                       {"lit", "gun tower"},
                                                                       {"aat", "anti-air tower"},
                                                                       {"hvy", "heavy gun tower"},
                                                                       {"pad", "repair pad"},
                                                                       {"ant", "missile shield"},
                                                                       {"nuk", "missile silo"},
                                                                       {"gun", "long-range gun"},
                                                                       {"wal", "wall"}};
    const auto found = std::ranges::find(roles, code, &std::pair<std::string_view, std::string_view>::first);
    if (found == std::end(roles))
        throw std::logic_error("nobody knows what a " + std::string(code) + " is for");
    return found->second;
}

TdfSection unitSection(std::size_t sideNumber, const Unit& unit) {
    const Side& side = sides[sideNumber];
    const std::string name = unitName(side, unit);
    const bool mobile = unit.speed > 0, flies = has(unit, "canfly"), armed = isArmed(unit);
    TdfSection text{"UNITINFO"};
    text.add("unitname", name);
    text.add("name", std::string(unit.names[sideNumber]) + " (" + std::string(roleOf(unit.code)) + ")");
    text.add("side", side.name);
    text.add("category", category(side, unit));
    // Silent on purpose: a unit without a sound class must answer with a click.
    if (unit.code != "mak")
        text.add("soundcategory", std::string(side.prefix) + std::string(soundClass(unit)));
    text.add("bodytype", !mobile && sideNumber == 1 ? "stone" : "metal");

    text.add("buildcostmetal", unit.metal);
    text.add("buildcostenergy", unit.energy);
    text.add("buildtime", unit.buildTime);
    text.add("maxdamage", static_cast<int>(unit.hitPoints * side.hitPoints + 0.5));
    text.add("sightdistance", static_cast<int>(unit.sight * side.sight + 0.5));
    text.add("footprintx", unit.footX);
    text.add("footprintz", unit.footZ);
    if (!mobile && !has(unit, "yardmap"))
        text.add("yardmap", std::string(static_cast<std::size_t>(unit.footX * unit.footZ), 'o'));

    if (mobile) {
        const double speed = unit.speed * side.speed;
        text.add("maxvelocity", speed);
        text.add("acceleration", speed / 12);
        text.add("brakerate", speed / 6);
        text.add("turnrate", unit.turn);
        if (!flies) text.add("turninplacerate", unit.turn);
        if (!unit.moveClass.empty()) text.add("movementclass", unit.moveClass);
        text.addAll("canmove=1;bmcode=1;canstop=1;canguard=1;canpatrol=1;mobilestandorders=1;");
        text.add("maneuverleashlength", 640);
        if (armed && !firesAtFlyers(unit, sideNumber)) text.add("nochasecategory", "AIR");
    } else if (!has(unit, "floater")) {
        text.add("maxslope", 16);
        if (!has(unit, "extractsmetal")) text.add("maxwaterdepth", 0);  // ore also lies under water
    }
    if (armed) text.addAll("canattack=1;firestandorders=1;");
    for (std::size_t slot = 0; slot < 3; ++slot)
        if (const std::string_view weapon = weaponOf(unit, sideNumber, slot); !weapon.empty())
            text.add("weapon" + std::to_string(slot + 1), weapon);

    const int size = unit.hitPoints < 400 ? 1 : unit.hitPoints < 1500 ? 2 : 3;
    if (!has(unit, "explodeas")) {
        text.add("explodeas", "blast" + std::to_string(size));
        text.add("selfdestructas", "Blast" + std::to_string(size + 1));
    }
    text.add("corpse", wreckName(sideNumber, unit));
    text.addAll(unit.more);
    return text;
}

std::vector<TdfSection> remains(std::size_t sideNumber, const Unit& unit) {
    const std::string name = unitName(sides[sideNumber], unit);
    const std::string shown(unit.names[sideNumber]);
    const bool wall = has(unit, "isfeature");
    const std::string rubble = "heap" + std::to_string(unit.footX) + "x" + std::to_string(unit.footZ);
    TdfSection wreck{wreckName(sideNumber, unit)}, heap{name + "_heap"};
    for (TdfSection* feature : {&wreck, &heap}) {
        const bool whole = feature == &wreck;
        feature->add("description", shown + (!whole ? " debris" : wall ? "" : " wreck"));
        feature->add("category", whole ? "corpses" : "heaps");
        feature->add("filename", whole ? "corpses" : "heaps");
        feature->add("seqname", whole ? name + "_dead" : rubble);
        feature->add("footprintx", unit.footX);
        feature->add("footprintz", unit.footZ);
        feature->add("height", whole ? 20 : 4);
        feature->add("blocking", whole);
        feature->add("reclaimable", 1);
        feature->add("metal", unit.metal / (whole ? 2 : 4));
        feature->add("damage", unit.hitPoints / (!whole ? 4 : wall ? 1 : 2));
    }
    // A dead unit is drawn as the model of what it leaves. Without one it would lie there as good as new.
    wreck.add("object", name + "_dead");
    heap.add("object", rubble);
    wreck.add("resurrectable", !wall);
    wreck.add("decomposetime", 0);
    wreck.add("featuredead", name + "_heap");
    return {wreck, heap};
}

}  // namespace

void addUnitTexts(Files& files) {
    for (const Unit& unit : units()) {
        std::vector<TdfSection> left;
        for (std::size_t side = 0; side < sides.size(); ++side) {
            const std::string path = "units/" + unitName(sides[side], unit) + ".fbi";
            files[path] = writeTdf(path, {{unitSection(side, unit)}});
            for (TdfSection& feature : remains(side, unit)) left.push_back(std::move(feature));
        }
        const std::string path = "features/corpses/" + std::string(unit.code) + ".tdf";
        files[path] = writeTdf(path, left);
    }
    addMenus(files);
    addWeaponTexts(files);
}

}  // namespace vh::demo
