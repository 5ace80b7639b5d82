/*
 * Checks the words that the client makes from numbers and types, and the one way back, from a
 * typed line to a power code. Most tests call a plain function with values chosen at its limits
 * and compare the whole text. The sheet needs real unit types and takes them from a captured
 * match.
 */
#include "client/hud/unit_sheet.h"
#include "client/input/chat_line.h"
#include "client/input/game_speed.h"
#include "client/overlays/range_stats.h"
#include "tests/support/client/captured_match.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

using namespace unitinfo;

// Six pixels for every character, so that widths can be worked out by hand without a font.
int measure(const std::string& text) { return 6 * static_cast<int>(text.size()); }

TEST(UnitSheet, OfTheDemosTank) {
    const test::CapturedMatch match;
    const sim::TypeRegistry& types = match.data.registry;
    const sim::UnitType& tank = *types.find("tartnk");
    const Sheet made = sheet(tank, builderFor(tank, {}, types),
                             rangeRingStats(match.snapshots.facts, tank, 0, true), measure);
    std::string all;
    // The bars keep neighbouring texts apart and make an empty one visible as two bars in a row.
    for (const Text& text : made.texts) all += text.text + "|";
    EXPECT_NE(all.find("||1100|130|14 s||18.9 m/s|1.58 m/s/s|69 deg/s|Sensors|Sight|110 m|"),
              std::string::npos)
        << all;
    EXPECT_NE(all.find("|Tank cannon|61*|104 m|1.90 s|4.8 m|* default"), std::string::npos) << all;
    EXPECT_EQ(std::tuple(made.texts.back().y, made.height, made.doneY), std::tuple(190, 258, 213));

    EXPECT_EQ(weaponRows(*types.find("tarnuk"))[0].secondLine,
              "manual fire, stockpile: 1 min 30 s, 600 M + 20000 E each");
    EXPECT_EQ(weaponRows(*types.find("tarcmd"))[1].secondLine, "D-gun, 600 E a shot");
    // With no candidates the builder falls back to the commander. With a list, the tank is passed
    // over because it builds nothing, and tareng is taken.
    EXPECT_EQ(builderFor(*types.find("tarsol"), {}, types)->name, "tarcmd");
    EXPECT_EQ(builderFor(*types.find("tarsol"), {&tank, types.find("tareng")}, types)->name, "tareng");
}

TEST(UnitSheet, CountsBuildTimeAsTheWorldSpendsIt) {
    // The world runs 30 ticks a second and spends whole points in each. 3000 at rate 50 is 1 point
    // a tick, so 100 seconds and not 60. Rate 29 gives 0 a tick and could not finish, and 1e30 is
    // too long to count, so both read N/A.
    const std::tuple<float, float, const char*> cases[] = {{1000, 300, "3.4 s"}, {0, 300, "0.0 s"},
                                                           {1000, 30, "33 s"},   {3000, 50, "1 min 40 s"},
                                                           {1000, 29, "N/A"},    {1e30f, 300, "N/A"}};
    for (const auto& [work, rate, text] : cases) {
        sim::UnitType type, builder;
        type.buildTime = work;
        builder.workerTime = rate;
        EXPECT_EQ(buildTimeText(type, &builder), text);
    }
    // Rounding must carry into the next unit: 1785 ticks are 59.5 seconds and read as 1 min, not
    // 60 s.
    EXPECT_EQ(formatTicks(299) + formatTicks(1785) + formatTicks(108000), "10 s1 min1 h 0 min");
}

TEST(UnitSheet, ShortensLongTexts) {
    // 54 pixels hold nine characters. "Heavy ..." would fit exactly, but the space before the dots
    // is dropped. A text that fits keeps its space, and the dots remain even when there is no room
    // for them.
    EXPECT_EQ(fit("Heavy cannon", 54, measure), "Heavy...");
    EXPECT_EQ(fit("Heavy ", 36, measure), "Heavy ");
    EXPECT_EQ(fit(std::string(1 << 20, 'x'), -1, measure), "...");
}

TEST(ChatLine, ReadsPowerCodes) {
    // Case and blanks around the plus do not matter, the first number counts even with letters
    // behind it, and "off" means 0. The plus must come first and the word must match in full, or
    // the line is no code.
    const std::pair<const char*, std::optional<PowerCodeInput>> cases[] = {
        {" + atm", PowerCodeInput{net::PowerCode::Resources, {}}},
        {"+METEOR -4x", PowerCodeInput{net::PowerCode::Meteors, -4}},
        {"+meteor off", PowerCodeInput{net::PowerCode::Meteors, 0}},
        {"+View +3 4", PowerCodeInput{net::PowerCode::View, 3}},
        {"+ATMX", {}},
        {"hello +ATM", {}},
        {"+", {}}};
    for (const auto& [line, input] : cases) EXPECT_EQ(parsePowerCode(line), input) << line;
}

TEST(GameSpeed, HasANameForEveryStep) {
    // 10 is the last step without the debug mark and 11 the first with it.
    const std::pair<int, std::string> cases[] = {
        {-9, "-9"}, {0, "NORMAL"}, {10, "+10"}, {11, "+11 (DEBUG)"}, {101, "MAX (DEBUG)"}};
    for (const auto& [step, name] : cases) EXPECT_EQ(speedNotice(step), "GAME SPEED " + name);
}

}  // namespace
}  // namespace vh::client
