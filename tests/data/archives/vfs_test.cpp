/*
 * Builds folders of archives and loose files and checks which copy of a name is served. MountSet
 * indexes one folder, with its archives in mount order and, if asked for, loose files in front of
 * them; Vfs stacks such sets as layers below its overlays and falls back to a base. Names are
 * matched without regard to letter case or the kind of slash. Tests that expect a message capture
 * stderr around the calls that print it, since its exact text is compared too.
 */
#include "data/archives/optional_file.h"
#include "demo/writers/archives.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

namespace fs = std::filesystem;

Bytes bytesOf(std::string_view text) { return {text.begin(), text.end()}; }
// A missing file gets a text of its own, so that it cannot pass for an empty one in a comparison.
std::string textOf(const std::optional<Bytes>& bytes) {
    return bytes ? std::string(bytes->begin(), bytes->end()) : "<absent>";
}

// An archive whose files hold `text`.
Bytes archiveOf(std::vector<std::string> names, std::string_view text) {
    std::vector<demo::ArchiveFile> files;
    for (std::string& name : names) files.push_back({std::move(name), viewOf(text), {.chunked = false}});
    return demo::packArchive(files, 0x55);
}

std::shared_ptr<const FileMap> overlay(FileMap files) {
    return std::make_shared<const FileMap>(std::move(files));
}

TEST(MountSet, TakesEachNameFromTheFirstArchiveOfTheMountOrder) {
    const test::TempFolder folder;
    folder.write("B.HPI", archiveOf({"units/one.fbi", "units/two.fbi"}, "B"));
    folder.write("a.hpi", archiveOf({"Units\\ONE.FBI", "units/two.fbi", "units/three.fbi"}, "a"));
    folder.write("c.UFO", archiveOf({"UNITS/Three.fbi"}, "c"));
    folder.write("aa.hpi", "damaged");
    folder.write("units/one.fbi", "loose");

    testing::internal::CaptureStderr();
    // The order of the extensions comes first, then the file name without regard to case: c.UFO is
    // archive 0, a.hpi 1 and B.HPI 2. The folder is mounted twice, yet the damaged aa.hpi is
    // reported once.
    const MountConfig config{.extensions = {".ufo", ".hpi"}, .firstArchiveWins = true};
    const MountSet set(folder.path, config), again(folder.path, config);
    const std::string broken = (folder.path / "aa.hpi").string();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "data: archive skipped -- " + broken + ": too short for an HPI header\n");

    // The loose units/one.fbi plays no part, because includeLoose is not set.
    EXPECT_EQ(textOf(set.read("/units/one.fbi")), "a");
    EXPECT_EQ(textOf(set.read("units\\THREE.fbi")), "c");
    EXPECT_EQ(set.archiveOf("units/two.fbi"), 1);
    EXPECT_EQ(set.sourceOf("units/three.fbi"), "c.UFO!UNITS/Three.fbi");
    EXPECT_EQ(textOf(set.readFromArchive(2, "units/two.fbi")), "B");
    // The skipped aa.hpi takes no number, so 2 is the last one. A number past the end gives
    // nothing instead of throwing.
    EXPECT_EQ(set.readFromArchive(3, "units/two.fbi"), std::nullopt);
    // Names keep the spelling of the archive that won them and are sorted by bytes, capitals
    // first; sorted by key, ONE would come before Three.
    EXPECT_EQ(set.list("Units"),
              (std::vector<std::string>{"UNITS/Three.fbi", "Units\\ONE.FBI", "units/two.fbi"}));
    EXPECT_THROW(set.read("units/four.fbi"), std::runtime_error);
}

TEST(MountSet, ServesLooseFilesInAnyLetterCaseBeforeArchives) {
    const test::TempFolder folder;
    folder.write("a.hpi", archiveOf({"Anims/A.gaf", "Anims/b.gaf"}, "stored"));
    folder.write("anims/a.GAF", "loose");
    MountSet set(folder.path, {.includeLoose = true, .extensions = {".hpi"}});
    EXPECT_EQ(textOf(set.read("ANIMS\\A.gaf")), "loose");
    EXPECT_EQ(set.sizeOf("anims/a.gaf"), 5u);
    // -1 stands for a loose file, as the archives count from 0.
    EXPECT_EQ(set.archiveOf("anims/a.gaf"), -1);
    EXPECT_EQ(set.list("anims/"), (std::vector<std::string>{"Anims/b.gaf", "anims/a.GAF"}));

    // A file that is gone must not read as an empty one.
    fs::remove(folder.path / "anims/a.GAF");
    EXPECT_THROW(set.read("anims/a.gaf"), std::runtime_error);
    // The index is a snapshot. Until it is built again it still names the deleted file, and
    // reading that throws rather than falling back to the archive; afterwards the stored copy
    // comes to light.
    set.indexLooseFiles();
    EXPECT_EQ(textOf(set.read("anims/a.gaf")), "stored");
}

TEST(MountSet, ACutArchiveHidesNoGoodCopy) {
    const test::TempFolder folder;
    const Bytes first(100'000, 'a'), last(100'000, 'b');
    for (const bool chunked : {false, true}) {
        const Bytes whole =
            demo::packArchive(std::array{demo::ArchiveFile{"first.wav", first, {.chunked = chunked}},
                                         demo::ArchiveFile{"last.wav", last, {.chunked = chunked}}},
                              0x55);
        folder.write("copy.hpi", whole);
        // "a cut.hpi" sorts before "copy.hpi", so the damaged archive would win both names. The 20
        // bytes taken off its end leave first.wav whole.
        const std::string cut = folder.write("a cut.hpi", ByteView(whole).first(whole.size() - 20)).string();
        testing::internal::CaptureStderr();
        const MountSet set(folder.path, {.extensions = {".hpi"}, .firstArchiveWins = true});
        // Without chunks the loss is already reported while mounting. With chunks mounting stays
        // silent, but last.wav must still come from the good copy below.
        EXPECT_EQ(
            testing::internal::GetCapturedStderr(),
            chunked ? "" : "data: " + cut + " is incomplete, copy it again -- 1 file is missing from it\n");
        EXPECT_EQ(set.sourceOf("first.wav"), "a cut.hpi!first.wav");
        EXPECT_EQ(set.sourceOf("last.wav"), "copy.hpi!last.wav");
        EXPECT_TRUE(set.read("first.wav") == first && set.read("last.wav") == last);
    }
}

TEST(OptionalFiles, ADamagedOneIsNamedAndCountsAsMissing) {
    const test::TempFolder folder;
    const Bytes font(1000, 'f');
    Bytes archive = demo::packArchive(std::array{demo::ArchiveFile{"fonts/small.fnt", font, {}}}, 0);
    archive.back() ^= 0xFF;  // the check sum of its only chunk
    folder.write("game.hpi", archive);
    folder.write("broken.tdf", "no section");
    Vfs data;
    data.addLayer(MountSet(folder.path, {.includeLoose = true, .extensions = {".hpi"}}), "", false);

    testing::internal::CaptureStderr();
    // tryRead turns damage into a message and an empty result, while read throws for the same file
    // at the end of the test. The rc=-3 in the message is zlib's Z_DATA_ERROR.
    EXPECT_EQ(data.tryRead("fonts/small.fnt"), std::nullopt);
    // The return type has to be written out: a body that only throws would be deduced as void,
    // which leaves no value type for an optional result.
    const auto refuse = [](const Bytes&) -> int { throw std::runtime_error("broken.tdf: no sections"); };
    EXPECT_EQ(readOptional(data, "broken.tdf", refuse), std::nullopt);
    EXPECT_EQ(readOptional(data, "absent", refuse), std::nullopt);
    EXPECT_EQ(readOptional(data, "wanted", refuse, IfMissing::Reported), std::nullopt);
    // A plain missing file prints nothing unless IfMissing::Reported is given. The parser's own
    // "broken.tdf: " is dropped from its message, since the line already names the file with its
    // full path.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "data: game.hpi!fonts/small.fnt is damaged and left out -- zlib uncompress failed (rc=-3)\n"
              "data: " +
                  (folder.path / "broken.tdf").string() +
                  " (loose) is damaged and left out -- no sections\n"
                  "data: there is no wanted; the game does without it\n");
    EXPECT_THROW(data.read("fonts/small.fnt"), std::runtime_error);
}

// Names come from downloaded maps, and packs that are sent to other players may hold links.
TEST(Vfs, ReadsNothingOutsideItsFolders) {
    const test::TempFolder folder;
    const std::string secret = folder.write("secret.gaf", "secret").string();
    folder.write("Maps/anims/a.gaf", "a");
    folder.write("Music/a.mp3", "song");
    fs::create_symlink(secret, folder.path / "Maps/anims/linked.gaf");
    // A relative target is resolved from the folder of the link, so this one stays inside and must
    // go on working.
    fs::create_symlink("a.gaf", folder.path / "Maps/anims/inside.gaf");

    testing::internal::CaptureStderr();
    Vfs data;
    data.addLayer(MountSet(folder.path / "Music", {.includeLoose = true}), "Music", false);
    data.addLayer(MountSet(folder.path / "Maps", {.includeLoose = true}), "", true);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "data: file " + (folder.path / "Maps/anims/linked.gaf").string() +
                  " skipped -- it is a link that leads out of the folder\n");
    // An absolute name needs its own check: joining a folder with an absolute path by
    // std::filesystem's / drops the folder. "music/" + secret tests the same after the layer's
    // prefix has been taken off.
    for (const std::string& name : {std::string("anims/../../secret.gaf"), std::string("../secret.gaf"),
                                    secret, "/" + secret, "music/" + secret, std::string("anims/linked.gaf")})
        EXPECT_FALSE(data.has(name)) << name;
    EXPECT_EQ(textOf(data.tryRead("anims/inside.gaf")), "a");
    EXPECT_EQ(textOf(data.tryRead("/music/a.mp3")), "song");
    EXPECT_EQ(textOf(data.tryRead("MUSIC\\A.mp3")), "song");
    EXPECT_EQ(data.list("music"), std::vector<std::string>{"music/a.mp3"});
}

TEST(Vfs, AsksItsSourcesInOrder) {
    const test::TempFolder folder;
    for (const char* name : {"old/a", "old/b", "old/c", "new/b", "new/c"}) folder.write(name, name);
    Vfs base;
    base.modOverlay = overlay({{"d", bytesOf("base mod")}});
    Vfs data;
    // base is held by address, so it must outlive data; it is declared first and thus destroyed
    // last.
    data.base = &base;
    data.addLayer(MountSet(folder.path / "old", {.includeLoose = true}), "", false);
    data.addLayer(MountSet(folder.path / "new", {.includeLoose = true}), "", false);
    data.modOverlay = overlay({{"c", bytesOf("mod")}});
    // The search runs from the mod overlay through the layers, the last added first, down to base.
    // c is in three places, and the mod's copy wins.
    EXPECT_EQ(textOf(data.tryRead("a")), "old/a");
    EXPECT_EQ(textOf(data.tryRead("b")), "new/b");
    EXPECT_EQ(textOf(data.tryRead("c")), "mod");
    EXPECT_EQ(textOf(data.tryRead("c", false, true)), "new/c");
    EXPECT_EQ(textOf(data.tryRead("D")), "base mod");
    // The third argument skips overlays in base as well, and d lies nowhere else.
    EXPECT_EQ(data.tryRead("d", false, true), std::nullopt);
    EXPECT_EQ(data.list(""), (std::vector<std::string>{"a", "b", "c", "d"}));
    try {
        // The message repeats the name as the caller wrote it, not its key.
        data.read("Units\\X.fbi");
        FAIL();
    } catch (const std::runtime_error& error) {
        EXPECT_STREQ(error.what(), "not in data set: Units\\X.fbi");
    }
}

// A match on a package sees no other maps; types and digests see no maps at all, but always the mods.
TEST(Vfs, HidesMapContent) {
    const test::TempFolder folder;
    folder.write("Maps/anims/a.gaf", "map folder");
    Vfs data;
    data.addLayer(MountSet(folder.path / "Maps", {.includeLoose = true}), "", true);
    // The view looks into data and is no copy: overlays that are set on data further down show
    // through it, so data must outlive it.
    const Vfs view = withoutMaps(data);

    EXPECT_TRUE(data.has("anims/a.gaf"));
    EXPECT_FALSE(data.has("anims/a.gaf", true));
    EXPECT_FALSE(view.has("anims/a.gaf"));
    EXPECT_TRUE(view.list("").empty());

    // An empty package is not the same as none. Once one is set it hides the map folder, even from
    // callers that skip the overlays.
    data.packageOverlay = overlay({});
    for (const bool skipOverlays : {false, true}) {
        EXPECT_EQ(data.tryRead("anims/a.gaf", false, skipOverlays), std::nullopt);
        EXPECT_TRUE(data.list("anims", false, skipOverlays).empty());
    }
    data.packageOverlay = overlay({{"anims/a.gaf", bytesOf("package")}});
    EXPECT_EQ(textOf(data.tryRead("anims/a.gaf")), "package");
    EXPECT_FALSE(view.has("anims/a.gaf"));
    // The mod overlay is no map content, so the view shows it; it hides the package's copy but
    // goes away when overlays are skipped.
    data.modOverlay = overlay({{"anims/a.gaf", bytesOf("mod")}});
    EXPECT_EQ(textOf(view.tryRead("anims/a.gaf")), "mod");
    EXPECT_EQ(view.tryRead("anims/a.gaf", false, true), std::nullopt);
}

TEST(Vfs, ListsDownloadedMapsUnderTheNamesOfTheirPackages) {
    const test::TempFolder folder;
    // 64 hexadecimal digits, the form of a package's file name. The first 16 of them end up in
    // brackets behind the name of the map.
    const std::string digest = "0123456789abcdef" + std::string(48, '7');
    // The first character of the file name becomes the content, which tells later from which
    // package a file was read.
    const auto package = [&](const std::string& file, std::vector<std::string> names) {
        folder.write("MapCache/" + file, archiveOf(std::move(names), file.substr(0, 1)));
    };
    package(digest + ".kmp", {"Maps\\Foo.TNT", "maps/foo.ota", "maps/Foo.txt", "MAPS/FOO.txt"});
    package("1" + digest.substr(1) + ".kmp", {"maps/foo.tnt", "maps/bar.tnt"});
    package(std::string(64, 'A') + ".kmp", {"maps/capitals.tnt"});
    package(digest + ".hpi", {"maps/other.tnt"});
    folder.write("MapCache/" + std::string(64, '5') + ".kmp", "damaged");

    Vfs data;
    data.refreshMapCache(folder.path);
    // Of foo and bar in the second package only foo is listed. A digest in capitals, another
    // extension and a damaged file add nothing.
    EXPECT_EQ(data.list("kmap"),
              (std::vector<std::string>{"kmap/foo [0123456789abcdef].ota", "kmap/foo [0123456789abcdef].tnt",
                                        "kmap/foo [1123456789abcdef].tnt"}));
    EXPECT_EQ(textOf(data.tryRead("KMAP/Foo [0123456789ABCDEF].ota")), "0");
    EXPECT_FALSE(data.has("kmap/foo [1123456789abcdef].ota"));
    EXPECT_FALSE(data.has("kmap/foo [0123456789abcdef].txt"));
    EXPECT_FALSE(data.has("kmap/foo [0123456789abcdef].tnt", true));

    const auto map = data.cachedMap("kmap/foo [0123456789abcdef].tnt");
    ASSERT_TRUE(map);
    EXPECT_EQ(map->first, "maps/foo.tnt");
    // Four names were packed, but Foo.txt and FOO.txt share one key, which leaves three files. The
    // .txt is kept here although kmap does not show it.
    EXPECT_EQ(map->second->size(), 3u);
    data.refreshMapCache({});
    EXPECT_TRUE(data.list("").empty());
}

TEST(Vfs, TakesTheCompanionsOfAMapFromItsOwnArchive) {
    const test::TempFolder folder;
    folder.write("Maps/a.hpi", archiveOf({"kmap/a.tnt", "anims/tree.gaf"}, "a"));
    folder.write("Maps/b.hpi", archiveOf({"kmap/b.tnt", "anims/tree.gaf"}, "b"));
    folder.write("Maps/kmap/loose.tnt", "loose");
    Vfs data;
    data.addLayer(MountSet(folder.path / "Maps", {.includeLoose = true, .extensions = {".hpi"}}), "", true);
    Vfs over;
    over.base = &data;
    // Both archives hold this tree, and a plain read finds a's copy. A map from b.hpi must get b's
    // instead, or it would be drawn with the art of another map.
    EXPECT_EQ(textOf(data.tryRead("anims/tree.gaf")), "a");
    EXPECT_EQ(textOf(over.readFromMapArchive("kmap/B.tnt", "anims/Tree.gaf")), "b");
    EXPECT_EQ(over.mapArchivePaths("kmap/b.tnt"), (std::vector<std::string>{"kmap/b.tnt", "anims/tree.gaf"}));
    // A loose map belongs to no archive and so has no companions to list.
    EXPECT_TRUE(data.mapArchivePaths("kmap/loose.tnt").empty());
    data.packageOverlay = overlay({{"maps/p.tnt", bytesOf("p")}, {"maps/p.ota", bytesOf("o")}});
    EXPECT_EQ(textOf(data.readFromMapArchive("maps/p.tnt", "maps/p.ota")), "o");
    // The package now serves as the archive of its own map, and maps outside it can no longer be
    // reached, not even by their full names.
    EXPECT_EQ(data.readFromMapArchive("kmap/b.tnt", "anims/tree.gaf"), std::nullopt);
}

}  // namespace
}  // namespace vh::hpi
