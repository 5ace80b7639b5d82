/*
 * Checks how text files become unit types, weapons, movement classes and build menus. Small data
 * sets are written inline, loaded through TypeData or straight into a TypeRegistry, and the
 * finished types are compared with values worked out by hand. Movement classes are loaded first,
 * then units together with weapons, then build menus, since later steps refer to names from
 * earlier ones. Much of it concerns input that is odd but accepted: mixed case, missing values,
 * numbers out of range and names defined twice.
 */
#include "sim/types/key_reader.h"
#include "sim/types/type_registry.h"
#include "tests/sim/types/type_data.h"
#include "tests/support/temp_folder.h"

#include <fstream>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::TypeData;

TEST(TypeKeys, TakeNumbersAsPlayersWriteThem) {
    const struct {
        const char* text;
        // The fixed column holds raw 16.16 values: 1.5 times 65536 is 98304. The ticks column
        // turns seconds into thirtieths, so 1.5 gives 45. Ticks stop at 0 and 65535, and without a
        // number they are 0.
        int integer, clamped, fixed, ticks;
        float real;
        bool flag;
    } cases[] = {
        {"v=1.5;", 1, 1, 98304, 45, 1.5f, true},
        {"v=-2.9;", -2, -2, -190054, 0, -2.9f, true},
        {"v=1e10;", 2147483647, 9, 2147483647, 65535, 1e10f, true},
        {"v=3x;", 3, 3, 196608, 90, 3, true},
        {"v=0.4;", 0, 0, 26214, 12, 0.4f, true},
        {"v=0;", 0, 0, 0, 0, 0, false},
        {"v=abc;", 7, 7, 458752, 0, 7, false},
        {"v=;", 7, 7, 458752, 0, 7, false},
        {"", 7, 7, 458752, 0, 7, false},
    };
    for (const auto& c : cases) {
        const tdf::Node root = tdf::parseText(viewOf("[s] { " + std::string(c.text) + " }"), "t");
        const Keys keys(*root.child("s"));
        EXPECT_EQ(keys.integer("v", 7), c.integer) << c.text;
        // Held between -5 and 9, which only the case of 1e10 exceeds.
        EXPECT_EQ(keys.clamped<std::int32_t>("v", 7, -5, 9), c.clamped) << c.text;
        EXPECT_EQ(keys.fixed("v", 7).raw(), c.fixed) << c.text;
        EXPECT_EQ(keys.ticks("v"), c.ticks) << c.text;
        EXPECT_EQ(keys.real("v", 7), c.real) << c.text;
        // The flag looks at the number before it is cut: 0.4 sets it, though the integer is 0.
        EXPECT_EQ(keys.flag("v"), c.flag) << c.text;
    }
}

TEST(UnitTypes, TurnNoFasterThanHalfWayRoundInATick) {
    TypeData data;
    // A full circle has 65536 steps, so 32767 is just short of half. A negative rate ends at that
    // limit too, not at 0.
    const std::pair<const char*, int> cases[] = {
        {"500", 500}, {"32767", 32767}, {"40000", 32767}, {"-5", 32767}};
    for (const auto& [given, rate] : cases)
        data.unit("u" + std::string(given),
                  "turnrate=" + std::string(given) + ";turninplacerate=" + given + ";");
    TypeRegistry registry;
    data.load(registry);
    for (const auto& [given, rate] : cases) {
        EXPECT_EQ(registry.find("u" + std::string(given))->turnRate, rate);
        EXPECT_EQ(registry.find("u" + std::string(given))->turnInPlaceRate, rate);
    }
}

TEST(UnitTypes, MoveAsTheirClassAndTheirOwnFileSay) {
    TypeData data;
    // A unit can name its class by the section or by the name key, in any case: TRACK2 finds the
    // section Track2, and boat3 finds CLASS0 by its name.
    data.add("gamedata/moveinfo.tdf",
             "[CLASS0] { name=Boat3; minwaterdepth=12; badslope=9; }"
             "[Track2] { name=Small tracks; maxslope=20; maxwaterslope=25; maxwaterdepth=12; }");
    const struct {
        const char *name, *keys;
        MoveKind kind;
        // Where the class gives a limit it wins over the unit's own file: land asks for a slope of
        // 99 and gets 20. -10000 stands for no least depth, and -1 for no bad slope. Without any
        // slope given, a ship gets 255 and a unit on land 30.
        int maxSlope, maxWaterSlope, maxWaterDepth, minWaterDepth, badSlope;
        bool landCapable;
    } cases[] = {
        {"land", "maxvelocity=1; movementclass=TRACK2; maxslope=99; minwaterdepth=0;", MoveKind::Ground, 20,
         25, 12, -10000, -1, true},
        {"plain", "maxvelocity=1; maxslope=7;", MoveKind::Ground, 7, 7, 0, -10000, -1, true},
        {"ship", "maxvelocity=1; movementclass=boat3;", MoveKind::Naval, 255, 255, 0, 12, 9, false},
        {"lone", "maxvelocity=1; minwaterdepth=8;", MoveKind::Naval, 255, 255, 0, 8, -1, false},
        // Its class says nothing of water, yet it stays a ship.
        {"odd", "maxvelocity=1; minwaterdepth=8; movementclass=track2;", MoveKind::Naval, 20, 25, 12, -10000,
         -1, true},
        {"hover", "maxvelocity=1; canhover=1;", MoveKind::Hover, 30, 255, 0, -10000, -1, true},
        {"plane", "maxvelocity=9; canfly=1; canhover=1;", MoveKind::Ground, 30, 30, 0, -10000, -1, true},
        {"dock", "minwaterdepth=12;", MoveKind::Ground, 30, 30, 0, 12, -1, false},
    };
    for (const auto& c : cases) data.unit(c.name, c.keys);
    TypeRegistry registry;
    data.load(registry);
    for (const auto& c : cases) {
        const UnitType& type = *registry.find(c.name);
        // Flying goes before hovering, so plane is Ground although it has both keys. dock needs
        // water but has no velocity, and so it is not Naval.
        EXPECT_EQ(type.moveKind, c.kind) << c.name;
        EXPECT_EQ(type.maxSlope, c.maxSlope) << c.name;
        EXPECT_EQ(type.maxWaterSlope, c.maxWaterSlope) << c.name;
        EXPECT_EQ(type.maxWaterDepth, c.maxWaterDepth) << c.name;
        EXPECT_EQ(type.minWaterDepth, c.minWaterDepth) << c.name;
        EXPECT_EQ(type.badSlope, c.badSlope) << c.name;
        EXPECT_EQ(type.landCapable, c.landCapable) << c.name;
    }
    EXPECT_EQ(registry.find("land")->landMaxWaterDepth, 12);
    // Without a depth in its file or class, plain has a maxWaterDepth of 0 but a landMaxWaterDepth
    // of 10000. The two fields differ in what they make of a missing value.
    EXPECT_EQ(registry.find("plain")->landMaxWaterDepth, 10000);
    EXPECT_EQ(registry.find("land")->stepTicks, 8);
    // A unit without velocity gets the largest step time and no turn rate, while a moving one that
    // names no turn rate gets 500.
    EXPECT_EQ(registry.find("dock")->stepTicks, 255);
    EXPECT_EQ(registry.find("land")->turnRate, 500);
    EXPECT_EQ(registry.find("dock")->turnRate, 0);
}

TEST(UnitTypes, CarryTheWeaponsThatTheirFileNames) {
    TypeData data;
    data.add(
        "weapons/all.tdf",
        "[Gun] { id=1; range=300; reloadtime=1.5; weaponvelocity=960; turnrate=3000; turret=1; ballistic=1;"
        "  [DAMAGE] { default=50; Tower=80; tank=7; shed=9; } }"
        "[UNMAKE] { id=2; commandfire=1; reloadtime=2; dropped=3; [DAMAGE] { default=9; } }"
        "[blank] { explosiongaf=fx; }");
    data.unit("chief",
              "weapon1=GUN; weapon3=unmake; wspe_badtargetcategory=AIR Tower; explodeas=gun;"
              "selfdestructas=blank; selfdestructcountdown=11;")
        .unit("tank", "category=SHED TOWER; footprintx=2;")
        .unit("cairn", "category=TARN Tower SHED;")
        .unit("rock", "");
    TypeRegistry registry;
    data.load(registry);

    const UnitType& chief = *registry.find("CHIEF");
    // The list holds only the weapons that are there, so the third weapon of the file has index 1.
    // Its slot keeps the place in the file, counted from 0, and scriptSlot leads from the index to
    // that place.
    ASSERT_EQ(chief.weapons.size(), 2u);
    EXPECT_EQ(chief.weapons[1].slot, 2);
    EXPECT_EQ(chief.scriptSlot(0), 0);
    EXPECT_EQ(chief.scriptSlot(1), 2);
    EXPECT_FALSE(isDgunSlot(chief, 0));
    EXPECT_TRUE(isDgunSlot(chief, 1));
    // The argument is an index in the list and not a slot, so 2 lies past the end and gives false.
    EXPECT_FALSE(isDgunSlot(chief, 2));
    // This array goes by the slot in the file, unlike the list of weapons: the special weapon is 2
    // here and 1 there. One shared category is enough for a match.
    EXPECT_TRUE(categoryMatch(chief.badTargetCategory[2], *registry.find("cairn")));
    EXPECT_FALSE(categoryMatch(chief.badTargetCategory[2], *registry.find("rock")));
    // The slower of the two weapons decides: 1.5 and 2 seconds give 2000.
    EXPECT_EQ(chief.maxReloadMs, 2000);
    EXPECT_EQ(chief.deathWeapon, registry.weapons()->resolve("gun"));
    EXPECT_EQ(chief.selfDestructWeapon, nullptr);  // a weapon without an id makes no blast
    EXPECT_EQ(chief.selfDestructCountdown, 3);

    const Weapon& gun = chief.weapons[0];
    // The tank is also listed as SHED and TOWER, which have entries of 9 and 80. The entry for its
    // own name still wins.
    EXPECT_EQ(gun.damageVs(*registry.find("tank")), 7);    // by name before category
    // TARN has no entry, so the next word, Tower, is tried and gives 80. SHED comes later and is
    // not reached, although the weapon has an entry for it.
    EXPECT_EQ(gun.damageVs(*registry.find("cairn")), 80);  // by its own first listed category
    EXPECT_EQ(gun.damageVs(*registry.find("rock")), 50);
    EXPECT_EQ(chief.weapons[1].damageVs(*registry.find("tank")), 9);
    // Files give speeds per second and the simulation wants them per tick, at 30 ticks a second:
    // 960 becomes 32, and the turn rate of 3000 becomes 100. The turn rate of a unit, in contrast,
    // is taken as it is written.
    EXPECT_EQ(gun.weaponVelocity.raw(), 32 * 65536);
    EXPECT_EQ(gun.substeps, 2u);
    EXPECT_EQ(gun.turnRate, 100);
    EXPECT_EQ(gun.reloadTicks, 45);
    EXPECT_TRUE(gun.has(WeaponFlag::Ballistic));
    EXPECT_FALSE(gun.has(WeaponFlag::LineOfSight));
    EXPECT_EQ(gun.launchKind, 1);
    EXPECT_EQ(chief.weapons[1].guidanceKind, 2);
}

// A fighter has a weapon, can move, belongs to the side asked for and has none of the four marks
// in the loop below.
TEST(TypeRegistry, TellsFightersFromTheRest) {
    TypeData data;
    data.add("weapons/gun.tdf", "[gun] { }");
    const std::string armed = "side=TARN; weapon1=gun; maxvelocity=1;";
    // The text for foe names a side twice, and the later one counts, so it is not among the units
    // of TARN.
    data.unit("tank", armed).unit("boat", armed + "minwaterdepth=9;").unit("foe", armed + "side=SCREE;");
    data.unit("truck", "side=TARN; maxvelocity=1;").unit("tower", "side=TARN; weapon1=gun;");
    for (const char* no : {"commander", "builder", "isfeature", "kamikaze"})
        data.unit(no, armed + no + "=1;");
    TypeRegistry registry;
    data.load(registry);
    // Sorted by name, for tank was added before boat. The side is matched in any case.
    EXPECT_EQ(registry.combatUnits("Tarn"),
              (std::vector<const UnitType*>{registry.find("boat"), registry.find("tank")}));
}

// A menu may come from sections, from files in a folder named after the builder, or from the
// buttons of its screens. Each builder below stands for one form or one mixture, and the expected
// lists also pin the order.
TEST(BuildMenus, AreFoundInWhateverFormTheyHave) {
    TypeData data;
    for (const char* builder :
         {"alone", "first", "second", "folder", "words", "keys", "paged", "whole", "files"})
        data.unit(builder, "builder=1;");
    // Units that are not builders. A menu may offer them, but idle gets none of its own even
    // though a file lists one for it.
    for (const char* unit : {"idle", "one", "two", "three", "nine", "ten"}) data.unit(unit, "");
    data.add("canbuild/alone.tdf", "[MENU] { build10=TEN; build9=nine; build1=one; b2=unknown; note=x; }")
        .add("canbuild/many.tdf",
             "[First] { build1=one; build2=one; build3=; } [more] { [second] { build1=two; } }")
        .add("canbuild/zlater.tdf", "[first] { build1=three; build2=one; } [idle] { build1=one; }")
        .add("canbuild/folder/two.tdf", "[ENTRY] { page=1; place=2; }")
        .add("canbuild/folder/Ten.tdf", "[TEN] { page=1; place=3; }")
        .add("canbuild/words.tdf", "[MENU] { units=three, one two; }")
        .add("canbuild/keys.tdf", "[KEYS] { nine=2; ten=1; three=3; }")
        // The order of a screen is that of its buttons, and the screen itself has the builder's name.
        .add("guis/paged1.gui", "[GADGET0] { name=paged; } [GADGET1] { name=TWO; } [GADGET2] { name=NEXT; }")
        .add("guis/paged2.gui", "[GADGET0] { name=paged; } [GADGET1] { [COMMON] { name=one; } }")
        // An add-on lists only what is new. A list that holds everything gives the order.
        .add("guis/alone1.gui", "[GADGET1] { name=three; } [GADGET2] { name=nine; }")
        .add("canbuild/whole.tdf", "[WHOLE] { build1=one; build2=two; build3=ten; }")
        .add("guis/whole1.gui", "[GADGET1] { name=two; } [GADGET2] { name=one; }")
        // Files in a folder give none, so that of the buttons stays.
        .add("canbuild/files/one.tdf", "[ENTRY] { }")
        .add("canbuild/files/three.tdf", "[ENTRY] { }")
        .add("canbuild/files/two.tdf", "[ENTRY] { }")
        .add("guis/files1.gui", "[GADGET1] { name=two; } [GADGET2] { name=one; }");
    TypeRegistry registry;
    data.load(registry);
    using Menu = std::vector<std::string>;
    // The numbers in the keys are compared as numbers, so 9 comes before 10. The screen lacks some
    // of these units, so its own go first and the rest of the file follows: three, nine, then one
    // and ten.
    EXPECT_EQ(registry.buildable("Alone"), (Menu{"three", "nine", "one", "ten"}));
    // A later file adds to the menu instead of replacing it. Repeated names and empty entries are
    // dropped, which leaves one from the first file and three from the second.
    EXPECT_EQ(registry.buildable("first"), (Menu{"one", "three"}));
    // The section is found although it lies inside another.
    EXPECT_EQ(registry.buildable("second"), (Menu{"two"}));
    // The name of each file is the unit, whatever its section is called. The order is that of the
    // names, and page and place have no say in it.
    EXPECT_EQ(registry.buildable("folder"), (Menu{"ten", "two"}));
    EXPECT_EQ(registry.buildable("words"), (Menu{"three", "one", "two"}));
    // Here the units are the keys and the numbers give their places: ten=1, nine=2, three=3.
    EXPECT_EQ(registry.buildable("keys"), (Menu{"ten", "nine", "three"}));
    // The pages are read in turn. A button that names no unit, such as NEXT, is passed over, and
    // so is the screen's own name.
    EXPECT_EQ(registry.buildable("paged"), (Menu{"two", "one"}));
    EXPECT_EQ(registry.buildable("whole"), (Menu{"one", "two", "ten"}));
    // The folder supplies all three units but no order. The two with buttons keep the order of the
    // screen, and three comes after them.
    EXPECT_EQ(registry.buildable("files"), (Menu{"two", "one", "three"}));
    EXPECT_TRUE(registry.buildable("idle").empty());
    EXPECT_TRUE(registry.buildable("nobody").empty());
}

// Damage costs as little as possible: a bad file, weapon or cell is reported and the rest still
// loads. Of two definitions of one name the first stays in force.
TEST(TypeRegistry, LeavesOutWhatIsDamagedAndSaysSo) {
    TypeData data;
    data.add("gamedata/moveinfo.tdf", "[A] { name=walk; maxslope=3; } [B] { name=WALK; maxslope=4; }")
        .add("weapons/a.tdf", "[gun] { range=5; }")
        .add("weapons/b.tdf", "[gun] { range=6; } [spare] { }")
        .add("weapons/c.tdf", "range=7;")
        .add("canbuild/tank.tdf", "tank")
        .unit("tank",
              "builder=1; footprintx=2; footprintz=2; yardmap=oo oc o; weapon1=gone; weapon2=gun;"
              "movementclass=fly; explodeas=never;")
        .add("units/zcopy.fbi", "[UNITINFO] { unitname=TANK; }")
        .add("units/empty.fbi", "[OTHER] { }")
        .add("units/ruin.fbi", "[UNITINFO] { unitname=ruin; objectname=none; footprintx=4; yardmap=g; }")
        .add("scripts/ruin.cob", "not a script")
        .add("units/torn.fbi", "UNITINFO {");
    TypeRegistry registry;
    data.load(registry);

    EXPECT_EQ(registry.moveClass("Walk")->maxSlope, 3);
    EXPECT_EQ(registry.weapons()->resolve("GUN")->range, 5);
    EXPECT_EQ(registry.types().size(), 2u);
    // The second unit called tank is kept apart under the name of its file.
    EXPECT_EQ(registry.shadowed().count("zcopy"), 1u);
    // The missing weapon is dropped and the one after it still loads.
    EXPECT_EQ(registry.find("tank")->weapons.size(), 1u);
    // Spaces do not count. That leaves five letters for four cells, and the fifth is cut off.
    EXPECT_EQ(registry.find("tank")->yardMap, "oooc");
    // One letter is repeated to fill the 4 by 1 cells, and an unknown letter is kept as a capital.
    EXPECT_EQ(registry.find("ruin")->yardMap, "GGGG");
    EXPECT_EQ(registry.find("ruin")->script, nullptr);
    EXPECT_EQ(registry.find("torn"), nullptr);
    // The whole list is compared, order included. Files that cannot be read are reported before
    // the checks of the single units, which run by name, so a new check or another order of checks
    // changes this list.
    EXPECT_EQ(registry.problems(), (std::vector<std::string>{
                                       "gamedata/moveinfo.tdf: movement class walk is already defined",
                                       "weapons/b.tdf: weapon gun is already defined",
                                       "weapons/c.tdf:1: expected section; its weapons are left out",
                                       "units/empty.fbi: no UNITINFO section; unit left out",
                                       "units/torn.fbi:1: expected section; unit left out",
                                       "units/ruin.fbi: yard map has 1 letters for 4 x 1 cells",
                                       "units/ruin.fbi: yard map has a cell that is called g",
                                       "scripts/ruin.cob: unsupported COB version 544501614",
                                       "objects3d/none.3do: missing",
                                       "units/tank.fbi: yard map has 5 letters for 2 x 2 cells",
                                       "units/tank.fbi: unknown movement class fly",
                                       "units/tank.fbi: unknown weapon gone",
                                       "units/tank.fbi: unknown weapon never",
                                       "units/zcopy.fbi: unit tank is already defined",
                                       "canbuild/tank.tdf:1: expected section; its build menus are left out",
                                       "canbuild: no build menus found",
                                   }));
}

// Two machines may hold the same files in different letter case and order. The first of two owners of a name
// must be the same on both.
TEST(TypeRegistry, DoesNotDependOnHowFilesAreSpelled) {
    // Sorted by plain bytes, Units/Zeta.FBI would come before units/alpha.fbi, and Y.tdf before
    // x.tdf. Without regard to case it is the other way round, and the first file owns the name.
    const std::vector<std::pair<std::string, std::string>> files = {
        {"Units/Zeta.FBI", "[UNITINFO] { unitname=same; name=zeta; weapon1=gun; }"},
        {"units/alpha.fbi", "[UNITINFO] { unitname=same; name=alpha; weapon1=gun; }"},
        {"UNITS/Beta.fbi", "[UNITINFO] { unitname=other; builder=1; }"},
        {"weapons/Y.tdf", "[gun] { range=1; [DAMAGE] { same=3; } }"},
        {"weapons/x.tdf", "[gun] { range=2; [DAMAGE] { same=4; } }"},
        {"canbuild/Other.tdf", "[other] { build1=same; }"},
        {"canbuild/a.tdf", "[other] { build1=later; }"},
    };
    // Writes down as text what a load produced, problems and shadowed units included, so that two
    // registries can be compared in one step.
    const auto contents = [](const hpi::Vfs& data) {
        TypeRegistry registry;
        registry.loadMoveInfo(data, "gamedata/moveinfo.tdf");
        registry.loadDir(data, "units");
        registry.loadBuildTree(data, "canbuild");
        std::vector<std::string> lines = registry.problems();
        for (const auto* types : {&registry.types(), &registry.shadowed()})
            for (const auto& [name, type] : *types) {
                lines.push_back(name + " " + std::to_string(type.index) + " " + type.displayName);
                for (const Weapon& weapon : type.weapons)
                    lines.push_back(std::to_string(weapon.range) + " " +
                                    std::to_string(weapon.damageVs(type)));
                for (const std::string& unit : type.buildOptions) lines.push_back(unit);
            }
        return lines;
    };

    const test::TempFolder folder;
    std::vector<test::DataFile> held;
    for (const auto& [path, text] : files) {
        held.emplace_back(path, std::string_view(text));
        // Where the file system tells case apart, these paths make three folders for units.
        // Elsewhere they share one.
        folder.write(path, std::string_view(text));
    }
    hpi::Vfs onDisk;
    onDisk.addLayer(hpi::MountSet(folder.path, {.includeLoose = true}), "", false);
    const std::vector<std::string> expected = contents(test::dataSet(held));
    EXPECT_EQ(contents(onDisk), expected);
    // Both loads could agree on the wrong owner. This line makes sure that alpha won.
    EXPECT_NE(std::ranges::find(expected, "same 1 alpha"), expected.end());
}

}  // namespace
}  // namespace vh::sim
