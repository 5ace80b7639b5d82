/*
 * Builds small installations in temporary folders and checks which file wins when archives, music,
 * maps and mods are stacked, when a folder counts as playable, and what its manifest depends on.
 * archiveOf and sidesOf make the contents, and read shows which source a path came from. Mounting
 * and loading also set the table of sides, which is shared by the whole process, as is the folder
 * of the user's own maps. So tests read the table after their own load and put the map folder
 * back.
 */
#include "data/archives/installation.h"

#include "data/archives/pack.h"
#include "data/archives/sides.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

namespace fs = std::filesystem;

Bytes archiveOf(std::vector<std::pair<std::string, std::string>> files) {
    std::vector<PackFile> packed;
    for (const auto& [name, text] : files) packed.push_back({name, Bytes(text.begin(), text.end())});
    return pack(packed, 0);
}

std::string read(const Vfs& data, std::string_view path) {
    // A missing file reads as "-", which differs from an empty one and from the texts used below.
    const Bytes bytes = data.tryRead(path).value_or(Bytes{'-'});
    return {bytes.begin(), bytes.end()};
}

// The position in the list becomes the number of the side: {"Tarn"} gives
// [SIDE0]{name=Tarn;commander=TarnCom;}.
std::string sidesOf(std::vector<std::string> names) {
    std::string text;
    for (std::size_t i = 0; i < names.size(); ++i)
        text += "[SIDE" + std::to_string(i) + "]{name=" + names[i] + ";commander=" + names[i] + "Com;}";
    return text;
}

TEST(Sides, WithoutAKnownCommanderHaveTheUnitThatIsMarkedAsOne) {
    const Vfs data = test::dataSet({
        {"gamedata/sidedata.tdf",
         "[SIDE0]{name=TARN; prefix=tar; commander=tarold;} [SIDE1]{name=SCREE; prefix=scr; "
         "commander=scrcmd;}"},
        {"units/scrbluff.fbi", "[UNITINFO]{unitname=SCRBLUFF; side=Scree; commander=1;}"},
        {"units/scrchief.fbi", "[UNITINFO]{unitname=SCRCMD; side=Scree; commander=1;}"},
        {"units/tarchief.fbi", "[UNITINFO]{unitname=TARCMD; side=Tarn; commander=1;}"},
        {"units/tartnk.fbi", "[UNITINFO]{unitname=TARTNK; side=Tarn;}"},
    });
    sides::load(data);
    // No unit is called tarold, so the unit of side Tarn with commander=1 takes its place, and its
    // name comes back in lower case.
    EXPECT_EQ(sides::commander(0), "tarcmd");
    // A named commander that exists wins over SCRBLUFF, which is marked too and stands earlier in
    // the folder. The match goes by unitname, not by file name.
    EXPECT_EQ(sides::commander(1), "scrcmd") << "its file has another name";
}

TEST(Installation, StacksArchivesMusicMapsAndMods) {
    const test::TempFolder folder;
    folder.write("varnho1.hpi", archiveOf({{"gamedata/sidedata.tdf", sidesOf({"Tarn", "Scree"})},
                                           {"units/a.fbi", "base"},
                                           {"units/b.fbi", "base"},
                                           {"anims/a.gaf", "base"},
                                           {"anims/b.gaf", "base"}}));
    // Of the two .gp3 archives this one is mounted over the base, whatever the case of its name.
    // other.gp3 is ignored, so units/b.fbi stays "base".
    folder.write("DOD31.GP3", archiveOf({{"units/a.fbi", "patch"}}));
    folder.write("other.gp3", archiveOf({{"units/b.fbi", "left over"}}));
    folder.write("anims/a.gaf", "loose in the data folder");
    folder.write("music/2.mp3", "song");
    // A map archive may replace animations and bring its own kmap files, but its units/a.fbi must
    // not win over the patch.
    folder.write("MAPS/a.ufo",
                 archiveOf({{"units/a.fbi", "map"}, {"kmap/a.tnt", "map"}, {"anims/b.gaf", "map"}}));
    // Loses to the same path in MAPS/a.ufo, while c.gaf, which no other source has, is found.
    folder.write("own/Maps/anims/b.gaf", "own map");
    folder.write("own/Maps/anims/c.gaf", "own map");
    folder.write("mods/game/g/gamedata/sidedata.tdf", sidesOf({"Third"}));
    folder.write("mods/game/g/anims/b.gaf", "game mod");
    folder.write("mods/cosmetic/c/anims/b.gaf", "cosmetic mod");
    setUserMapRoot(folder.path / "own");

    const Vfs plain = mountRetailRoot(folder.path, {}, {});
    for (const auto& [path, expected] :
         std::vector<std::pair<std::string, std::string>>{{"units/a.fbi", "patch"},
                                                          {"units/b.fbi", "base"},
                                                          {"anims/a.gaf", "base"},
                                                          {"anims/b.gaf", "map"},
                                                          {"anims/c.gaf", "own map"},
                                                          {"kmap/a.tnt", "map"},
                                                          {"Music/2.mp3", "song"}})
        EXPECT_EQ(read(plain, path), expected) << path;
    EXPECT_FALSE(plain.modOverlay);

    const Vfs modded = mountRetailRoot(folder.path, {"g"}, {"c"});
    // A cosmetic mod lies over a game mod, and both lie over the maps.
    EXPECT_EQ(read(modded, "anims/b.gaf"), "cosmetic mod");
    EXPECT_EQ(sides::count(), 2) << "a mod cannot change who may play";
    // An index beyond the two sides still gives a side instead of failing.
    EXPECT_EQ(sides::at(7).name, "Scree");
    EXPECT_EQ(sides::find("TARN"), 0);
    EXPECT_TRUE(sides::isCommander("screecom"));
    // The setting outlives this test and would point later mounts at a folder that is gone.
    setUserMapRoot({});
}

TEST(Installation, SaysWhyAFolderCannotBePlayed) {
    const test::TempFolder folder;
    const auto reason = [](const fs::path& root) {
        std::string text = "valid";
        const bool valid = validInstall(root, &text);
        // The text must be left alone exactly when the folder is valid, so the result and the
        // reason cannot disagree.
        EXPECT_EQ(valid, text == "valid");
        return text;
    };
    const int sidesBefore = sides::count();
    EXPECT_EQ(reason({}), "not a folder");
    EXPECT_EQ(reason(folder.write("file", "")), "not a folder");
    EXPECT_EQ(reason(folder.path), "missing varnho1.hpi");
    // From here on each file settles one complaint and uncovers the next, so the order of the
    // writes matters. Here the main archive exists but holds no sidedata.
    folder.write("VARNHO1.HPI", archiveOf({{"maps/a.tnt", ""}}));
    EXPECT_EQ(reason(folder.path), "core game data unreadable");
    // Four sides, so a check that loaded them into the running game would show in the count below.
    folder.write("a.ufo", archiveOf({{"gamedata/sidedata.tdf", sidesOf({"a", "b", "c", "d"})}}));
    EXPECT_EQ(reason(folder.path), "no units: units/*.fbi is missing");
    // An empty unit file is enough: the check asks whether one exists, not what it says.
    folder.write("b.ufo", archiveOf({{"units/a.fbi", ""}}));
    EXPECT_EQ(reason(folder.path), "valid");
    EXPECT_EQ(sides::count(), sidesBefore) << "looking at a folder must not change the game that runs";
}

TEST(Installation, IsKnownByItsArchives) {
    const test::TempFolder folder;
    const std::string none = rootManifest(folder.path);
    EXPECT_EQ(none.size(), 16u);
    // A folder that does not exist has the manifest of one without archives, rather than raising
    // an error.
    EXPECT_EQ(rootManifest(folder.path / "absent"), none);
    folder.write("other.gp3", "left over");
    folder.write("readme", "text");
    EXPECT_EQ(rootManifest(folder.path), none);
    folder.write("a.hpi", "1");
    const std::string one = rootManifest(folder.path);
    EXPECT_NE(one, none);
    fs::rename(folder.path / "a.hpi", folder.path / "A.HPI");
    EXPECT_EQ(rootManifest(folder.path), one);
    // Other contents under the same name must give another manifest, while the change of case
    // before did not.
    folder.write("A.HPI", "12");
    EXPECT_NE(rootManifest(folder.path), one);
}

TEST(Installation, MountsTheDemoWithoutAWarning) {
    // Starts before the folder is looked at, so that output from checking, mounting and reading is
    // all caught.
    testing::internal::CaptureStderr();
    std::string reason;
    EXPECT_TRUE(validInstall(test::demoInstallation(), &reason)) << reason;
    const Vfs data = mountRetailRoot(test::demoInstallation(), {}, {});
    for (const std::string& path : data.list("")) EXPECT_NO_THROW(data.read(path)) << path;
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace vh::hpi
