/*
 * Mounts small made-up installations and checks what reaches a match: which cosmetic packs are
 * taken, and which map a name leads to. The first two tests write packs below mods/cosmetic, call
 * mountPlayVfs and compare its list of refusals with what the mounted data then serves. The other
 * two hand a plain list of files to test::dataSet and query it with findMap, listMaps and
 * usualMap.
 */
#include "data/archives/play_data.h"

#include "data/archives/pack.h"
#include "demo/writers/gaf.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

namespace fs = std::filesystem;

using Names = std::vector<std::string>;

Bytes bytesOf(std::string_view text) { return {text.begin(), text.end()}; }

// One frame for each duration.
Bytes burning(const std::vector<std::uint32_t>& durations) {
    demo::GafSequence burn{"burn", {}};
    for (const std::uint32_t duration : durations) {
        demo::GafFrame frame;
        frame.picture = demo::Canvas(2, 2, 1);
        frame.duration = duration;
        burn.frames.push_back(frame);
    }
    return demo::writeGaf({burn});
}

TEST(PlayData, KeepsCosmeticPacksThatLeaveTheMatchAsItIs) {
    const test::TempFolder folder;
    folder.write(
        "varnho1.hpi",
        pack({{"gamedata/sidedata.tdf", bytesOf("[SIDE0]{name=a;}")},
              {"features/f.tdf", bytesOf("[tree]{filename=trees;seqnameburn=burn;}"
                                         "[bush]{filename=bushes;seqnameburn=burn;seqnamebackflame=burn;}")},
              {"anims/trees.gaf", burning({4, 6})},
              {"palettes/palette.pal", bytesOf("colours")}},
             0));
    const auto add = [&](const std::string& file, const Bytes& bytes) {
        folder.write("mods/cosmetic/" + file, bytes);
    };
    // Night's durations differ from the game's {4, 6} but also add up to 10, so it is kept; Slow's
    // {5, 6} add up to 11 and it is refused.
    add("always_enabled/Night/anims/trees.gaf", burning({5, 5}));
    add("always_enabled/Night/sounds/a.wav", bytesOf("night"));
    add("Slow/anims/trees.gaf", burning({5, 6}));
    add("Slow/sounds/a.wav", bytesOf("slow"));
    add("Tint/palettes/palette.pal", bytesOf("tinted"));
    // A bush burns only when both are there.
    add("Half/anims/bushes.gaf", burning({5}));
    add("Other Half/anims/burn.gaf", burning({7}));
    add("Horn/sounds/a.wav", bytesOf("horn"));
    const FileMap mods = {{"sounds/a.wav", bytesOf("mod")}, {"sounds/b.wav", bytesOf("mod")}};

    // Horn is chosen twice and unknown has no folder, yet neither is reported. Slow comes before
    // Tint in the report although Tint was chosen first.
    Names leftOut;
    const Vfs data =
        mountPlayVfs(folder.path, mods, {"Tint", "Slow", "Horn", "Horn", "unknown"}, true, &leftOut);
    EXPECT_EQ(leftOut, (Names{"Slow (its anims/ art changes gameplay timing)",
                              "Tint (it changes generated maps or build menus)"}));
    EXPECT_EQ(data.read("anims/trees.gaf"), burning({5, 5}));
    EXPECT_EQ(data.read("sounds/a.wav"), bytesOf("horn"));
    EXPECT_EQ(data.read("sounds/b.wav"), bytesOf("mod"));

    // With false as the fourth argument even the pack below always_enabled is left alone, so a.wav
    // is the mod's.
    const Vfs bare = mountPlayVfs(folder.path, mods, {"Slow"}, false, nullptr);
    EXPECT_EQ(gameplayHash(bare), gameplayHash(data));
    EXPECT_EQ(bare.read("sounds/a.wav"), bytesOf("mod"));
}

TEST(PlayData, LeavesOutWhatDoesNotFit) {
    const test::TempFolder folder;
    folder.write("varnho1.hpi", pack({{"gamedata/sidedata.tdf", {}}}, 0));
    // a and c make 150 MB and fit, while a and b would make 280 MB. A refused pack must not use up
    // room, or c would fall out as well.
    for (const auto& [pack, megabytes] : {std::pair("a", 140), std::pair("b", 140), std::pair("c", 10)}) {
        const fs::path file = folder.write(std::string("mods/cosmetic/") + pack + "/" + pack, "");
        fs::resize_file(file, static_cast<std::uintmax_t>(megabytes) << 20);
    }
    Names leftOut;
    const Vfs data = mountPlayVfs(folder.path, {}, {"a", "b", "c"}, true, &leftOut);
    EXPECT_EQ(leftOut, Names{"b (mod selection too large)"});
    EXPECT_TRUE(data.has("a") && !data.has("b") && data.has("c"));
}

TEST(PlayData, FindsMapsByTheNamesThatPlayersUse) {
    const Vfs data = test::dataSet({{"maps/foo.tnt", ""},
                                    {"maps/sub/foo.tnt", ""},
                                    {"maps/foo.ota", ""},
                                    {"kmap/foo.tnt", ""},
                                    {"kmap/bar [0123456789abcdef].tnt", ""}});
    // The folder maps comes before kmap, and neither letter case nor a given .tnt matters. A
    // ~gen1~ name is passed through although no such file exists.
    EXPECT_EQ(findMap(data, "FOO.TNT"), "maps/foo.tnt");
    EXPECT_EQ(findMap(data, "Bar [0123456789abcdef]"), "kmap/bar [0123456789abcdef].tnt");
    EXPECT_EQ(findMap(data, "maps/foo"), "");
    EXPECT_EQ(findMap(data, "~gen1~lava"), "~gen1~lava");
    // foo appears once because maps/foo.tnt hides the one in kmap; the copy in maps/sub is not
    // listed.
    EXPECT_EQ(listMaps(data),
              (std::vector<std::pair<std::string, std::string>>{
                  {"bar [0123456789abcdef]", "kmap/bar [0123456789abcdef].tnt"}, {"foo", "maps/foo.tnt"}}));
}

TEST(PlayData, TheUsualMapIsTheFirstThatIsWholeAndMadeBySomebody) {
    const std::string saved = "kmap/generated-random 8x8 2p green-35906d38956330ea", terrain = saved + ".tnt",
                      scenario = saved + ".ota";
    // The list grows step by step: a terrain without an .ota is taken for want of another, a
    // generated map with its .ota beats it, and a whole map that was not generated beats both.
    std::vector<test::DataFile> files{{"maps/bare.tnt", ""}};
    EXPECT_EQ(usualMap(test::dataSet(files)).second, "maps/bare.tnt");
    files.insert(files.end(), {{terrain, ""}, {scenario, ""}});
    EXPECT_EQ(usualMap(test::dataSet(files)).second, terrain);
    files.insert(
        files.end(),
        {{"maps/lake.tnt", ""}, {"maps/lake.ota", ""}, {"maps/Moor.tnt", ""}, {"maps/Moor.ota", ""}});
    // Letter case must not count: by bytes, M (77) sorts before l (108) and Moor would win.
    EXPECT_EQ(usualMap(test::dataSet(files)).second, "maps/lake.tnt");
    EXPECT_EQ(usualMap({}).second, "");
}

}  // namespace
}  // namespace vh::hpi
