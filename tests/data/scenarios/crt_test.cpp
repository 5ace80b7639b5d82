/*
 * Writes a small rule file in several versions, looks at the stored numbers, and reads it back.
 * Damaged or oversized input must give an empty Scenario of version 0, never a partial one.
 */
#include "data/scenarios/crt.h"

#include <bit>
#include <cmath>
#include <gtest/gtest.h>

namespace vh::crt {
namespace {

Scenario sample(float version) {
    Scenario file{
        .version = version,
        .typeSettings = {{"tank", 90, 150, 200, 15}},
        .units = {{.typeName = "tank", .unitName = "Otto", .cellX = 3, .cellY = 4, .owner = 10, .kills = 35}},
        .regions = {{"Gate", 1, 2, 3, 4}}};
    // Ten seats and two more lists. The last one has content, so it must return to index 11 even
    // when only ten lists are stored.
    file.ruleLists.resize(12);
    file.ruleLists[0] = {{{{19, {}}}, {{13, {"All", "Hello"}}}}};
    file.ruleLists[11] = {{{{0, {}}}, {}}};
    return file;
}

TEST(RuleFile, OldVersionsAreStoredWithEightSeatsAndReadWithTen) {
    // These offsets hold while the sample has exactly one type and one unit.
    constexpr std::size_t unit = 8 + 272 + 4, lists = unit + 568;
    const struct {
        float version;
        // Owner 10 is stored as 8 where there are eight seats. Version 1.008 stores kills in
        // fives, 35 / 5 = 7.
        std::int32_t owner, kills, lists;
    } cases[] = {{1.008F, 8, 7, 10}, {2, 8, 35, 10}, {2.995F, 10, 35, 12}};
    for (const auto& stored : cases) {
        const Bytes bytes = write(sample(stored.version));
        EXPECT_EQ(i32At(bytes, unit + 520), 4) << "the row comes after the unused word";
        EXPECT_EQ(i32At(bytes, unit + 524), stored.owner);
        EXPECT_EQ(i32At(bytes, unit + 544), stored.kills);
        EXPECT_EQ(i32At(bytes, lists), stored.lists);
        EXPECT_EQ(parse(bytes), sample(stored.version));
    }
    Scenario ninthSeat = sample(1);
    // In an old file 8 would be read as owner 10, so the writer moves up to version 3.
    ninthSeat.units[0].owner = 8;
    const Scenario read = parse(write(ninthSeat));
    EXPECT_EQ(read.version, 3);
    EXPECT_EQ(read.units, ninthSeat.units);

    Bytes veteran = write(sample(1));
    setU32(veteran, unit + 544, 0x7FFFFFFF);
    // Five times the stored number would overflow; the result is the highest multiple of five that
    // fits.
    EXPECT_EQ(parse(veteran).units[0].kills, 2147483645);
}

TEST(RuleFile, AnyFaultGivesNothingAtAll) {
    const Bytes whole = write(sample(3));
    const Scenario nothing{.version = 0};
    for (std::size_t size = 0; size < whole.size(); ++size)
        ASSERT_EQ(parse(ByteView(whole).first(size)), nothing) << size;
    for (const float version : {0.0F, 1.5F, INFINITY, NAN}) {
        Bytes bytes = whole;
        setU32(bytes, 0, std::bit_cast<std::uint32_t>(version));
        EXPECT_EQ(parse(bytes), nothing) << version;
    }
}

TEST(RuleFile, MayNotAskForUnboundedWork) {
    const auto reads = [](std::size_t list, std::size_t groups) {
        Scenario file;
        file.ruleLists.resize(list + 1);
        file.ruleLists[list].resize(groups);
        return parse(write(file)).version != 0;
    };
    EXPECT_TRUE(reads(1, mostRules));
    EXPECT_FALSE(reads(1, mostRules + 1));
    // A group in list 0 counts ten times, so a tenth of the limit fills it. Groups count even when
    // empty.
    EXPECT_TRUE(reads(0, mostRules / 10));
    EXPECT_FALSE(reads(0, mostRules / 10 + 1));
    EXPECT_FALSE(reads(64, 0));
}

}  // namespace
}  // namespace vh::crt
