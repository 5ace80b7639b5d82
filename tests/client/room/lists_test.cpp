/*
 * Checks the lists and choices offered while a match is set up: map titles and order, rule values
 * and mod packs. The sorting test puts its maps into an in-memory overlay, which has to be in
 * place before the list is built. The other tests need no map files.
 */
#include "client/room/map_list.h"
#include "client/room/mod_choice.h"
#include "client/room/rule_values.h"
#include "data/archives/vfs.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

TEST(MapList, ListsWhatCanBeReadAndSortsHugeNumbers) {
    hpi::FileMap files;
    const auto add = [&](const std::string& path, std::string_view text) {
        files[path].assign(text.begin(), text.end());
    };
    const auto addMap = [&](const std::string& name, const std::string& header) {
        add("maps/" + name + ".tnt", "");
        add("maps/" + name + ".ota", "[GlobalHeader]{" + header + "}");
    };
    // The product of these sides needs 64 bits. The map with an empty header is left out, while
    // the one with an unreadable size stays and sorts as the smallest. "VAST" and "Far" differ
    // from the file names only in letter case and are used as titles; "Another Name" and "Tiny"
    // are passed over.
    addMap("vast", "size=2000000000 x 2000000000; numplayers=2; missionname=VAST;");
    addMap("small", "size=4x6; numplayers=2; missionname=Another Name;");
    addMap("small [0123456789abcdef]", "");
    addMap("far [0123456789abcdef]", "size=wide; numplayers=2, 3, 8;");
    add("translate/maps.tdf", "[far]{english=Far;} [small]{english=Tiny;}");
    hpi::Vfs data;
    data.modOverlay = std::make_shared<const hpi::FileMap>(files);

    MapList list(data);
    list.build({});
    const auto titles = [&](MapSort key, int direction, std::string_view filter = "") {
        list.sortBy(key, direction);
        std::string all;
        for (const MapInfo* map : list.shownRows(filter)) all += map->title + ",";
        return all;
    };
    EXPECT_EQ(titles(MapSort::Size, 1), "Far [0123456789abcdef],small,VAST,");
    // The list "2, 3, 8" ranks by its 8. Descending order also reverses the tie between the two
    // maps for 2 players.
    EXPECT_EQ(titles(MapSort::Players, -1), "Far [0123456789abcdef],VAST,small,");
    EXPECT_EQ(titles(MapSort::Name, 1, "S"), "small,VAST,");
}

TEST(MapList, CallsASavedRandomMapByItsLabel) {
    const hpi::Vfs data;
    const MapList list(data);
    // The 16 hex digits are cut off, and the prefix goes only along with them, so
    // "Generated-alone" stays whole. A tag in brackets is kept.
    const std::pair<const char*, const char*> cases[] = {
        {"Generated-Random 8x8 2P Green-35906d38956330ea", "Random 8x8 2P Green"},
        {"Long Lake-35906d38956330ea", "Long Lake"},
        {"Long Lake-35906d38956330ea [0123456789abcdef]", "Long Lake [0123456789abcdef]"},
        {"Generated-alone", "Generated-alone"}};
    for (const auto& [name, title] : cases) EXPECT_EQ(list.mapTitle(name), title);
}

TEST(MapList, AFieldIsFoundOnlyUnderItsWholeKey) {
    // Neither "mapsize" nor "sizes" may match; letter case and surrounding blanks are ignored, and
    // the first match wins over the later 3.
    EXPECT_EQ(otaField("mapsize=1;\nsizes=2;\n SIZE \t= 8 x 8 ; size=3;", "size"), "8 x 8");
    EXPECT_EQ(otaField("size", "size"), "");
}

// An unlisted value does not move to its nearest neighbour: from 750 a step on gives 500 and a
// step back 2000. A listed value wraps, as Pathfinding goes from 0 back to 4.
TEST(Rules, StepOnFromValuesThatNoHostCanChoose) {
    const struct {
        RoomField field;
        int value, step, next;
    } cases[] = {{RoomField::UnitCap, 750, 1, 500},  {RoomField::UnitCap, 750, -1, 2000},
                 {RoomField::Fog, 5, 1, 0},          {RoomField::Pathfinding, 3, 1, 0},
                 {RoomField::Pathfinding, 0, -1, 4}, {RoomField::StartLocations, 7, 1, 2}};
    for (const auto& c : cases) {
        net::GameOptions options;
        setRule(options, c.field, c.value);
        EXPECT_EQ(nextRuleValue(c.field, options, c.step), c.next) << roomFieldCaption(c.field) << c.value;
    }
}

TEST(Mods, APackIsTheSameInAnyLetterCaseAndTheLimitHolds) {
    // Two chosen packs and 62 others make 64, so "Guns" is refused and the choice stays as it was.
    // Removing "HULLS" under its other spelling frees one place. "Gone" is not on offer, yet it
    // stays chosen and counts.
    ModColumn column{{"Hulls", "Guns"}, {"HULLS", "Gone"}, PackNames(62, "always")};
    ASSERT_EQ(column.rows("hull").size(), 1U);
    EXPECT_TRUE(column.rows("hull")[0].on);
    EXPECT_EQ(column.toggled("Guns"), column.chosen);
    column.chosen = column.toggled("Hulls");
    EXPECT_EQ(column.toggled("Guns"), (PackNames{"Gone", "Guns"}));
}

}  // namespace
}  // namespace vh::client
