// The bytes of the demo's maps are pinned by tests/generated_maps. These tests are about what must hold of
// any map.

#include "data/generator/generate.h"

#include "data/archives/gameplay_digest.h"
#include "data/archives/installation.h"
#include "data/archives/pack.h"
#include "data/generator/harvest/cache.h"
#include "tests/support/data_set.h"
#include "tests/support/fault.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace vh::mapgen {
namespace {

using test::faultOf;

Bytes bytesOf(const std::string& text) { return {text.begin(), text.end()}; }

// Counts the cells whose feature name contains the given part; an empty part matches every
// feature. The test for noFeature comes first, so that this value is never used as an index into
// the names. The area has to lie inside the map, as cells are not checked here.
int countOf(const tnt::Map& map, std::string_view namePart, const Area<Cell>& within) {
    return static_cast<int>(std::ranges::count_if(within, [&](Cell cell) {
        const std::uint16_t number = map.featureAt[indexOf(cell, map.width)];
        return number != tnt::noFeature && map.featureNames[number].find(namePart) != std::string::npos;
    }));
}

// A start exactly at sea level counts as wet. A map without starts passes, so this says nothing
// about their number.
bool startsAreDry(const Result& made) {
    return std::ranges::all_of(made.starts, [&](Cell start) {
        return made.map.heights[indexOf(start, made.map.width)] > made.map.seaLevel;
    });
}

// Holds the demo's data and builds small installations from parts of it, so that a test can decide
// which sections, features and donor maps the generator finds. The test framework makes a new
// object for each test, so folders and counter start afresh.
class Generator : public testing::Test {
  protected:
    // An installation of one archive. The harvest trusts only an archive of this name.
    hpi::Vfs install(const std::vector<hpi::PackFile>& files, const std::string& archive = "drumlin.hpi") {
        // Harvested terrain is cached, so without this a test could get pieces that were cut from
        // an earlier installation.
        clearHarvestCache();
        // Each call gets a numbered folder of its own, so several installations can be in use side
        // by side within one test.
        const std::string folder = std::to_string(installed++);
        temporary.write(folder + "/" + archive, hpi::pack(files, 0));
        hpi::Vfs data;
        data.addLayer(hpi::MountSet(temporary.path / folder, {.extensions = {".hpi"}}), "", false);
        return data;
    }

    // Copies whole folders of the demo into a list that can be packed. Tests rename, add or
    // replace entries in that list before they install it.
    std::vector<hpi::PackFile> demoFiles(std::initializer_list<const char*> folders) const {
        std::vector<hpi::PackFile> files;
        for (const char* folder : folders)
            for (const std::string& path : demo.list(folder))
                files.push_back({vpath::key(path), demo.read(path)});
        return files;
    }

    // The files of a world that has this one map.
    static std::vector<hpi::PackFile> worldOf(const std::string& planet, const tnt::Map& donor) {
        // Map and scenario must share their base name, since the planet that decides which world
        // the donor serves stands only in the scenario.
        return {{"maps/donor.tnt", donor.save()},
                {"maps/donor.ota", bytesOf("[GlobalHeader]{planet=" + planet + ";}")}};
    }

    // A real map of the demo without its features, so that an installation needs no feature files
    // for it. Tests change its heights, tiles or features to make a donor good or useless.
    tnt::Map bareDonor() const {
        tnt::Map map = tnt::Map::load(demo.read("maps/fernmeres.tnt"), "donor");
        std::ranges::fill(map.featureAt, tnt::noFeature);
        return map;
    }

    static auto libraryOf(std::uint8_t world, const hpi::Vfs& data) {
        return harvest::library(world, GameFiles(data), harvest::Edition::First);
    }

    const hpi::Vfs demo = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    test::TempFolder temporary;
    int installed = 0;
};

// They change only with the demo's sections and features.
TEST_F(Generator, MakesTheKnownDefaultMap) {
    // An empty recipe means the default one. The digest covers all heights, so a change to a
    // single one shows up here even when starts and counts stay the same.
    const Result made = generate({}, demo);
    EXPECT_EQ(made.starts, (std::vector<Cell>{{213, 163}, {43, 93}}));
    EXPECT_EQ(made.map.tileCount, 6969);
    EXPECT_EQ(countOf(made.map, "", {{}, 256, 256}), 307);
    EXPECT_EQ(countOf(made.map, "ore", {{}, 256, 256}), 33);
    EXPECT_EQ(digestOf(made.map.heights), 0xee803ec00f8361a5U);
}

TEST_F(Generator, GivesEveryStartDryGroundAndOre) {
    for (const std::uint8_t world : {worlds::green, worlds::archipelago, worlds::lava, worlds::lush})
        for (const std::uint8_t players : {2, 6, 10}) {
            // The seed follows the number of players, so the three maps of a world differ in more
            // than their starts. Nearly the highest water and the highest island setting leave
            // little land, which makes dry starts hard to find.
            const Result made = generate({.seed = players,
                                          .world = world,
                                          .width = 512,
                                          .height = 384,
                                          .players = players,
                                          .water = 230,
                                          .islands = 255},
                                         demo);
            SCOPED_TRACE(std::string(worldKey(world)) + " for " + std::to_string(players));
            EXPECT_GT(made.map.seaLevel, 0);
            EXPECT_TRUE(startsAreDry(made));
            for (const Cell start : made.starts)
                EXPECT_GE(countOf(made.map, "ore", Area<Cell>::around(start, 17)), 2);
            // Saving and loading must keep the tile map, which a tile number lost on the way would
            // change.
            EXPECT_EQ(tnt::Map::load(made.map.save(), "saved").tileMap, made.map.tileMap);
        }
}

TEST_F(Generator, HeedsNeitherSpellingNorMods) {
    const Params recipe{.water = 200, .islands = 200};
    std::vector<hpi::PackFile> files = demoFiles({"sections/greenworld", "features/green", "palettes"});
    // The result is used without a check, so the demo must contain this section. Only the spelling
    // in the archive changes, not the contents.
    std::ranges::find(files, "sections/greenworld/rise03.sct", &hpi::PackFile::name)->name =
        "sections/greenworld/RISE03.SCT";
    // A section that cannot be read must be passed over without stopping the generator or changing
    // its choices.
    files.push_back({"sections/greenworld/broken.sct", bytesOf("rubbish")});
    hpi::Vfs data = install(files);
    // If the overlay were heeded, flat01 would be a piece of lava and the oak would get another
    // category. Either could change the map, which has to equal the demo's byte for byte.
    data.modOverlay = std::make_shared<hpi::FileMap>(
        hpi::FileMap{{"sections/greenworld/flat01.sct", demo.read("sections/lava/rise01.sct")},
                     {"features/green/more.tdf", bytesOf("[oak]{category=trees;}")}});
    EXPECT_TRUE(generate(recipe, data).map.save() == generate(recipe, demo).map.save());
}

TEST_F(Generator, SaysWhatTheDataLacks) {
    // Three installations with different gaps: sections for another world only, an Acid map in an
    // archive that is not the game's, and an Acid map in the right archive that is too rough to
    // cut.
    const hpi::Vfs lavaOnly = install(demoFiles({"sections/lava"}));
    const hpi::Vfs addOn = install(worldOf("Acid", bareDonor()), "mine.hpi");
    tnt::Map rugged = bareDonor();
    // Raising every second height by 20 puts a step between neighbours all over the map, so no
    // piece passes the harvest.
    for (std::size_t i = 0; i < rugged.heights.size(); i += 2) rugged.heights[i] += 20;
    const hpi::Vfs steep = install(worldOf("Acid", rugged));

    EXPECT_EQ(faultOf([&] { generate({}, lavaOnly); }), "no tileable VH sections for greenworld");
    EXPECT_TRUE(
        faultOf([&] { generate({}, addOn); }).starts_with("random maps need Varnholt terrain sections"));
    EXPECT_TRUE(faultOf([&] {
                    generate({.world = worlds::acid}, addOn);
                }).starts_with("random ACID maps are cut from"));
    EXPECT_EQ(faultOf([&] { generate({.world = worlds::acid}, steep); }),
              "no terrain pieces could be cut from the game's Acid maps");

    EXPECT_FALSE(worldAvailable(worlds::green, lavaOnly));
    // The search takes the given direction, skips worlds without data and goes round at the ends:
    // one step back from green is water. With nothing but Acid maps installed, it comes back to
    // acid.
    EXPECT_EQ(nextAvailableWorld(worlds::green, 1, lavaOnly), worlds::lava);
    EXPECT_EQ(nextAvailableWorld(worlds::lava, 1, demo), worlds::lush);
    EXPECT_EQ(nextAvailableWorld(worlds::green, -1, demo), worlds::water);
    EXPECT_EQ(nextAvailableWorld(worlds::acid, 1, steep), worlds::acid);
}

// Owners have other archives than the demo. What players publish comes in archives of other kinds.
TEST_F(Generator, KnowsTheGamesOwnMapsInAnyEdition) {
    // The cases pin which archives count as the game's own. Case does not matter in Regions.HPI,
    // and .gp3 and .ccx count while .ufo does not. The same regions.hpi that counts beside
    // varnho1.hpi no longer does once drumlin.hpi is installed too.
    const struct {
        std::vector<const char*> archives;  // the last one holds a map of Acid
        bool isSource;
    } cases[] = {{{"varnho1.hpi"}, true},
                 {{"varnho1.hpi", "Regions.HPI"}, true},
                 {{"varnho1.hpi", "dod31.gp3", "expansion.ccx"}, true},
                 {{"varnho1.hpi", "players.ufo"}, false},
                 {{"varnho1.hpi", "drumlin.hpi", "regions.hpi"}, false}};
    for (const auto& [archives, isSource] : cases) {
        clearHarvestCache();
        const test::TempFolder folder;
        // The names are compared as pointers. That works because both come from the same list, in
        // which no name occurs twice. All archives but the last are empty, so the answer depends
        // on that one alone.
        for (const char* archive : archives)
            folder.write(archive, hpi::pack(archive == archives.back() ? worldOf("Acid", bareDonor())
                                                                       : std::vector<hpi::PackFile>{},
                                            0));
        EXPECT_EQ(worldAvailable(worlds::acid, hpi::mountRetailRoot(folder.path, {}, {})), isSource)
            << archives.back();
    }
}

TEST_F(Generator, CanBeStopped) {
    // The token is set before the work begins, so the first look at it must end the run. Green is
    // built from sections and lush from donor maps, which covers both ways of getting terrain.
    const StopToken stop = std::make_shared<std::atomic<bool>>(true);
    for (const std::uint8_t world : {worlds::green, worlds::lush})
        EXPECT_EQ(faultOf([&] { generate({.world = world}, demo, stop); }), "random map: stopped");
}

TEST_F(Generator, HasItsSectionsAndDonorsInTheGameplayDigest) {
    const auto digestWith = [&](const char* path, const std::string& text) {
        // Both digests of a pair come from the same path and the same donor.tnt, so only the text
        // can make them differ.
        std::vector<hpi::PackFile> files{{"maps/donor.tnt", bytesOf("terrain")}, {path, bytesOf(text)}};
        return hpi::gameplayHash(install(files));
    };
    for (const char* path : {"sections/lava/a.sct", "palettes/palette.pal", "maps/donor.ota"})
        EXPECT_NE(digestWith(path, "[GlobalHeader]{planet=Acid;}"),
                  digestWith(path, "[GlobalHeader]{planet=Lush;}"))
            << path;
    // The planet counts only as far as it changes the donors: Acid and Lush above are told apart,
    // Lava and Moon are not.
    EXPECT_EQ(digestWith("maps/donor.ota", "[GlobalHeader]{planet=Lava;}"),
              digestWith("maps/donor.ota", "[GlobalHeader]{planet=Moon;}"));
}

TEST_F(Generator, FindsEveryKindOfPieceInTheDemosDonors) {
    // The numbers are lower limits for the pieces cut from the first donor, not exact counts.
    struct Needs {
        std::uint8_t world;
        const char* path;
        int isles, openWater, coasts, land;
    };
    // Water World is sea from border to border.
    for (const Needs& least : {Needs{worlds::lush, "maps/fernmeres.tnt", 4, 8, 1, 32},
                               {worlds::water, "maps/pearlbanks.tnt", 16, 8, 0, 0}}) {
        const auto library = libraryOf(least.world, demo);
        // The counts below take only pieces of donor 0, so they mean something only if that donor
        // is the expected map.
        ASSERT_EQ(library->donors.front().path, least.path);
        int masks[16] = {}, isles = 0;
        // Isles have water at their corners like open sea, so they are told apart by their kind
        // and kept out of the mask counts.
        for (const harvest::Piece& piece : library->pieces)
            if (piece.donor == 0) ++(piece.kind == harvest::Kind::WaterWithRises ? isles : masks[piece.mask]);
        EXPECT_GE(isles, least.isles) << least.path;
        int tiles = 0;
        // This sum runs over all donors, as one random map may draw on each of them.
        for (const harvest::Donor& donor : library->donors) tiles += donor.tilesUsed;
        EXPECT_LE(tiles, 16384) << "a random map would have to leave out a donor";
        // Four corners, each land or water, give 16 masks from allWater to allLand. The 14 between
        // them are coasts.
        for (CornerMask mask = allWater; mask <= allLand; ++mask)
            EXPECT_GE(masks[mask], mask == allWater  ? least.openWater
                                   : mask == allLand ? least.land
                                                     : least.coasts)
                << least.path << ", mask " << mask;
    }
}

// Without one straight coast, the repair floods each path that joins two starts, and whole bases with it.
TEST_F(Generator, EndsWithDryStartsOnAWorldThatLacksACoast) {
    for (const auto& [world, planet] : {std::pair(worlds::slate, "Slate"), {worlds::ice, "Ice"}}) {
        tnt::Map donor = bareDonor();
        // The first harvest, from the unchanged donor, only serves to find where the pieces with
        // this coast lie.
        const auto whole = libraryOf(world, install(worldOf(planet, donor)));
        // One void cell inside a piece keeps it from being harvested. The donor is then installed
        // again, and the assertion below makes sure that no such piece is left before maps are
        // made.
        for (const harvest::Piece& piece : whole->pieces)
            if (piece.mask == cornersOn(Top))
                donor.featureAt[indexOf(piece.origin + Step{8, 8}, donor.width)] = harvest::voidCell;
        const hpi::Vfs data = install(worldOf(planet, donor));
        ASSERT_EQ(std::ranges::count(libraryOf(world, data)->pieces, cornersOn(Top), &harvest::Piece::mask),
                  0);
        for (std::uint8_t players : {4, 8})
            EXPECT_TRUE(startsAreDry(generate(
                {.world = world, .width = 512, .height = 512, .players = players, .water = 255}, data)));
    }
}

TEST_F(Generator, TakesDesertFromAnyHeightOnlyInNewerRecipes) {
    // The same donor serves both recipes, so the version alone decides whether its ground is
    // accepted.
    const hpi::Vfs data = install(worldOf("Desert", bareDonor()));
    EXPECT_EQ(faultOf([&] { generate({.version = 14, .world = worlds::desert}, data); }),
              "no terrain pieces could be cut from the game's Desert maps");
    const tnt::Map map = generate({.version = 15, .world = worlds::desert}, data).map;
    EXPECT_EQ(map.seaLevel, 0);
    // The result lies on low ground without a sea, whatever height the pieces had in the donor.
    EXPECT_EQ(medianOf(map.heights), 12);
}

TEST_F(Generator, KeepsParksOutOfCitiesAndBorrowsTheirFeatures) {
    // Pavement and lawn are equally bright, and the eastern half of the donor is lawn.
    constexpr std::uint8_t lawn = 1;
    Bytes palette(1024, 100);
    // Colours take four bytes each. With the usual weights for brightness, lawn at 70, 120, 70
    // comes to about 99 against 100 for pavement, so only the hue separates them.
    palette[4 * lawn] = palette[4 * lawn + 2] = 70, palette[4 * lawn + 1] = 120;
    tnt::Map donor = bareDonor();
    donor.seaLevel = 0;
    std::mt19937 random(1);
    // Steps of at most 1 keep the ground flat enough for harvesting. The seed is fixed, so the
    // heights are the same in each run.
    for (std::uint8_t& height : donor.heights) height = 83 + random() % 2;
    donor.tileCount = 2;
    donor.tileGfx.assign(tnt::tilePixels, 0);
    // Growing the buffer fills only the new part, so tile 0 stays pavement and tile 1 becomes all
    // lawn.
    donor.tileGfx.resize(2 * tnt::tilePixels, lawn);
    // The comparison yields 0 or 1, which is also the tile number. The middle column itself is
    // still pavement.
    for (int i = 0; i < std::ssize(donor.tileMap); ++i)
        donor.tileMap[i] = i % donor.tilesWide > donor.tilesWide / 2;
    std::vector<hpi::PackFile> files = demoFiles({"features/green", "features/lava"});
    for (const hpi::PackFile& file : worldOf("Urban", donor)) files.push_back(file);
    files.push_back({"palettes/palette.pal", palette});
    const hpi::Vfs data = install(files);

    struct Case {
        std::uint16_t version;
        bool hasLawn;
        const char* ore;
    };
    for (const Case& wanted :
         {Case{14, true, "brassore"}, Case{15, true, "emberore"}, Case{16, false, "emberore"}}) {
        // The installation has no features for Urban, so trees and ore must come from the green
        // and lava folders. The ore changes with version 15, and the lawn disappears with version
        // 16.
        const tnt::Map map = generate({.version = wanted.version, .world = worlds::urban}, data).map;
        SCOPED_TRACE(wanted.version);
        EXPECT_EQ(std::ranges::count(map.tileGfx, lawn) > 0, wanted.hasLawn);
        EXPECT_GT(countOf(map, "alder", {{}, 256, 256}), 0);
        EXPECT_GT(countOf(map, wanted.ore, {{}, 256, 256}), 0);
    }
}

}  // namespace
}  // namespace vh::mapgen
