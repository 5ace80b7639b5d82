/*
 * Compares the gameplay hash of a small set of game files with that of the same set after one
 * change. gameFiles is the common base, and hashWith lays one more file over it or adds it. Two
 * tables sort the changes into those that must give another hash and those that must leave it
 * alone. The last test stores the base in archives and folders instead, where the hash must come
 * out the same.
 */
#include "data/archives/gameplay_digest.h"

#include "data/archives/pack.h"
#include "demo/writers/gaf.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

// One sequence of the given name with a single 2 by 2 frame, so the duration of that frame is all
// that varies between two animations of one name.
Bytes animation(std::string name, std::uint32_t duration) {
    demo::GafFrame frame;
    frame.picture = demo::Canvas(2, 2, 1);
    frame.duration = duration;
    return demo::writeGaf({{std::move(name), {frame}}});
}

std::vector<test::DataFile> gameFiles() {
    // Some files are here to be awkward: paths in mixed case, a unit whose file name differs from
    // its unitname, two features of one name in one file, and a feature file that breaks off,
    // which must not stop the hash.
    return {
        {"Units/Tank.fbi", "[UnitInfo]{unitname=TANK;}"},
        {"units/crane.fbi", "[UnitInfo]{unitname=CRANE;}"},
        {"units/old_tower.fbi", "[UnitInfo]{unitname=TOWER;}"},
        {"canbuild/crane.tdf", "[crane]{build1=tank;}"},
        {"weapons/gun.tdf", "gun"},
        {"gamedata/los.tdf", "los"},
        {"anims/vismasks.gaf", "masks"},
        {"camps/useonly/m.tdf", "limits"},
        {"features/green/trees.tdf",
         "[Tree]{metal=5;energy=10;category=Trees;filename=trees;seqnameburn=burn;seqnamefrontflame=flame;}"
         "[Tree]{metal=6;}"},
        {"features/green/broken.tdf", "[Tree]{"},
        {"anims/trees.gaf", animation("burn", 5)},
        {"anims/flame.gaf", animation("flame", 9)},
        {"unitpics/tank.pcx", "picture"},
        {"gamedata/sound.tdf", "sounds"},
        {"units/readme.txt", "text"}};
}

std::uint64_t hashWith(std::string_view path, Bytes bytes) {
    std::vector<test::DataFile> files = gameFiles();
    files.emplace_back(path, std::move(bytes));  // the later of two files of one name counts
    return gameplayHash(test::dataSet(files));
}

TEST(GameplayDigest, CoversWhatTheSimulationReadsAndNothingElse) {
    const std::uint64_t hash = gameplayHash(test::dataSet(gameFiles()));
    const auto text = [](std::string_view content) { return Bytes(content.begin(), content.end()); };
    const auto trees = [&](std::string_view first, std::string_view second = "metal=6;") {
        return text("[Tree]{" + std::string(first) + "}[Tree]{" + std::string(second) + "}");
    };
    // The first tree of gameFiles with other capitals in category, filename and seqnameburn. The
    // second table expects the old hash for it, so case must not matter in these values.
    const std::string tree =
        "metal=5;energy=10;category=trees;filename=TREES;seqnameburn=Burn;seqnamefrontflame=flame;";

    // Unit files and los.tdf count with their exact letters, so Tank for TANK is a change. An
    // added empty script counts as well. Tower is known by its unitname, as its file is called
    // old_tower.fbi.
    for (const auto& [path, bytes] : std::vector<std::pair<std::string_view, Bytes>>{
             {"units/tank.fbi", text("[UnitInfo]{unitname=Tank;}")},
             {"scripts/tank.cob", {}},
             {"gamedata/los.tdf", text("Los")},
             {"anims/vismasks.gaf", {}},
             {"camps/useonly/m.tdf", {}},
             {"features/green/trees.tdf", trees(tree, "metal=7;")},
             {"features/green/trees.tdf", trees(tree + "geothermal=1;")},
             {"features/green/more.tdf", trees("")},
             {"anims/flame.gaf", animation("flame", 10)},
             {"guis/tank1.gui", text("[GADGET1]{name=Crane;}")},    // its only build menu
             {"guis/crane1.gui", text("[GADGET1]{name=Tower;}")}})  // more than its list has
        EXPECT_NE(hashWith(path, bytes), hash) << path;

    // The first row replaces Units/Tank.fbi under a lower-case path with the same text, so the
    // case of a path does not count. The crane's menu offers a tank that its list already has. In
    // the tank's menu GADGET0 is passed over and Next names no unit, so nothing is added.
    for (const auto& [path, bytes] : std::vector<std::pair<std::string_view, Bytes>>{
             {"units/tank.fbi", text("[UnitInfo]{unitname=TANK;}")},
             {"units/map.tnt", text("map")},
             {"maps/map.ota", text("map")},
             {"unitpics/tank.pcx", {}},
             {"gamedata/sound.tdf", {}},
             {"guis/crane1.gui", text("[GADGET1]{name=Tank;}")},
             {"guis/tank1.gui", text("[GADGET0]{name=Tank;}[GADGET1]{name=Next;}")},
             {"units/readme.txt", {}},
             {"features/green/trees.tdf", trees(tree + "description=A tree;")},
             {"anims/trees.gaf", animation("burn", 6)}})  // its flame decides how long it burns
        EXPECT_EQ(hashWith(path, bytes), hash) << path;
}

TEST(GameplayDigest, IsTheSameHoweverTheFilesAreKept) {
    const test::TempFolder folder;
    std::vector<PackFile> first, second;
    // The first five files go to b.hpi and the other ten to a.hpi. Writing each a as A makes the
    // lookup depend on ignoring case.
    for (const test::DataFile& file : gameFiles()) {
        std::string name(file.path);
        std::ranges::transform(name, name.begin(), [](char c) { return c == 'a' ? 'A' : c; });
        (first.size() < 5 ? first : second).push_back({name, file.bytes});
    }
    folder.write("b.hpi", pack(first, 0));
    folder.write("a.hpi", pack(second, 0));
    // Would replace the tank if the layer of maps, added last, were allowed to supply units.
    folder.write("Maps/units/tank.fbi", "a map cannot change units");
    Vfs data;
    data.addLayer(MountSet(folder.path, {.extensions = {".hpi"}}), "", false);
    data.addLayer(MountSet(folder.path / "Maps", {.includeLoose = true}), "", true);
    EXPECT_EQ(gameplayHash(data), gameplayHash(test::dataSet(gameFiles())));
}

}  // namespace
}  // namespace vh::hpi
