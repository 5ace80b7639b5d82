/*
 * Lays out mod packs as folders and archives and checks which packs are offered, which files a
 * selection yields and which selections are refused. modPacks lists what a player can choose,
 * alwaysEnabledPacks what applies anyway, and modFiles merges both into one map of lower-case
 * paths. The last test asks affectsGameplay about single paths.
 */
#include "data/archives/mods.h"

#include "data/archives/pack.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

namespace fs = std::filesystem;

using Names = std::vector<std::string>;

Bytes bytesOf(std::string_view text) { return {text.begin(), text.end()}; }

std::string errorOf(const fs::path& root, const Names& names) {
    try {
        modFiles(root, ModKind::Game, names);
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "no error";
}

TEST(Mods, OffersThePacksThatAreNotAlwaysOn) {
    const test::TempFolder folder;
    for (const std::string& name :
         {std::string("Zebra"), std::string("alpha"), std::string("Twice"), std::string(".hidden"),
          std::string(129, 'x'), std::string(128, 'x'), std::string("Always_Enabled/twice")})
        folder.write("Mods/GAME/" + name + "/a.txt", "a");
    folder.write("Mods/GAME/file", "a");
    fs::create_directory_symlink(folder.path, folder.path / "Mods/GAME/link");
    // Capitals sort before small letters. Twice is left out because an always enabled pack has
    // that name apart from case, 129 letters are one too many, and neither the plain file nor the
    // linked folder counts as a pack.
    EXPECT_EQ(modPacks(folder.path, ModKind::Game), (Names{"Zebra", "alpha", std::string(128, 'x')}));
    EXPECT_EQ(alwaysEnabledPacks(folder.path, ModKind::Game), Names{"twice"});
    EXPECT_TRUE(modPacks(folder.path, ModKind::Cosmetic).empty());
    EXPECT_EQ(errorOf(folder.path, {"Twice"}), "mod pack not found: Twice");
    // A name is not used as a path blindly, so ".." cannot lead out of the folder of mods.
    EXPECT_EQ(errorOf(folder.path, {".."}), "mod pack not found: ..");
    EXPECT_EQ(errorOf(folder.path, {"alpha", "Zebra", "alpha"}), "duplicate mod pack");
    // The number of packs is checked before duplicates, or these 65 equal names would give the
    // other message.
    EXPECT_EQ(errorOf(folder.path, Names(65, "alpha")), "too many mod packs");
}

TEST(Mods, LaysChosenPacksOverThoseThatAreAlwaysOn) {
    const test::TempFolder folder;
    folder.write("mods/game/always_enabled/z/Units/Scout.fbi", "always");
    folder.write("mods/game/always_enabled/z/sounds/z.wav", "z");
    folder.write("mods/game/a/mod.ufo",
                 pack({{"units/scout.FBI", bytesOf("a")}, {"units/tank.fbi", bytesOf("a")}}, 0));
    folder.write("mods/game/b/units/tank.fbi", "b");
    // What a pack holds is sent to every player of a room.
    const fs::path secret = folder.write("secret", "secret");
    fs::create_symlink(secret, folder.path / "mods/game/b/readme.txt");
    // Earlier names win: b comes before a, so tank.fbi is b's. The always enabled z stays at the
    // bottom although it is listed before a, so scout.fbi is a's. The linked readme.txt is missing
    // from the result.
    EXPECT_EQ(modFiles(folder.path, ModKind::Game, {"b", "z", "a"}),
              (FileMap{{"sounds/z.wav", bytesOf("z")},
                       {"units/scout.fbi", bytesOf("a")},
                       {"units/tank.fbi", bytesOf("b")}}));
}

TEST(Mods, TakesNothingThatCountsFromACosmeticPack) {
    const test::TempFolder folder;
    for (const char* file : {"units/x.fbi", "features/x.gaf", "ai/x.txt", "anims/x.gaf", "anims/VisMasks.gaf",
                             "gamedata/los.tdf", "gamedata/sound.tdf", "camps/useonly/a.tdf"})
        folder.write(std::string("mods/cosmetic/a/") + file, "x");
    Names kept;
    for (const auto& [name, bytes] : modFiles(folder.path, ModKind::Cosmetic, {"a"})) kept.push_back(name);
    // Stricter than affectsGameplay, which lets feature files pass: here the whole features folder
    // is dropped, and ai with it.
    EXPECT_EQ(kept, (Names{"anims/x.gaf", "gamedata/sound.tdf"}));
}

TEST(Mods, LoadsNoMoreThanFitsInMemory) {
    const test::TempFolder folder;
    for (const char* pack : {"a", "b"}) {
        folder.write(std::string("mods/game/") + pack + "/big", "");
        // Grows the empty file to 129 MiB without writing its contents. One such file fits, two
        // make 258 MiB. Both have the same path, so a file counts towards the limit even where
        // another pack covers it.
        fs::resize_file(folder.path / "mods/game" / pack / "big", 129 << 20);
    }
    EXPECT_EQ(errorOf(folder.path, {"a"}), "no error");
    EXPECT_EQ(errorOf(folder.path, {"a", "b"}), "mod selection too large");
}

TEST(Mods, KnowWhatTheSimulationReads) {
    for (const char* name :
         {"UNITS\\SCOUT.FBI", "canbuild/scout.txt", "weapons/guns.tdf", "gamedata/MoveInfo.tdf",
          "gamedata/sidedata.tdf", "gamedata/meteor.tdf", "scripts/a.cob", "anims/vismasks.gaf"})
        EXPECT_TRUE(affectsGameplay(name)) << name;
    // canbuildcb only begins like canbuild, so the folder name must match as a whole. The last two
    // are shorter than the endings and folders they are compared with.
    for (const char* name : {"gamedata/sound.tdf", "features/trees/tree.tdf", "canbuildcb/canbuild.txt",
                             "anims/fx.gaf", "x.fb", ""})
        EXPECT_FALSE(affectsGameplay(name)) << name;
}

}  // namespace
}  // namespace vh::hpi
