/*
 * Checks how scenario text is parsed into a Scenario and written back. Most tests go through read,
 * many of them feeding it the result of write, so that reader and writer are held to each other;
 * one test fixes the written text character by character. Player text is stored twice when the
 * plain field cannot hold it: once made harmless in the header, once as hex digits in a VHKText
 * section that the reader prefers if it is sound.
 */
#include "data/maps/scenario.h"

#include <gtest/gtest.h>
#include <limits>

namespace vh::tnt {
namespace {

Scenario read(std::string_view text) { return Scenario::parse(viewOf(text)); }

std::string withCrLf(std::string_view text) {
    std::string result;
    // The writer ends lines with CR LF, while a raw string in the source has LF alone.
    for (const char c : text) result += c == '\n' ? "\r\n" : std::string(1, c);
    return result;
}

bool holds(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

TEST(Scenario, ReadsAMapAsItsMakersWriteIt) {
    const Scenario map = read(R"([GlobalHeader]
	{
	missionname=Alder Brook;
	planet=Green Planet;
	tidalstrength=0.5;
	gravity=abc;
	minwindspeed=500;
	size=12 x 8;
	hasscenario=2;
	SCHEMACOUNT=9;
	memory=64 MB;
	[Schema 0]
		{
		Type=Network 2;
		HumanMetal=500;
		MeteorWeapon=cinder;
		[specials]
			{
			[special0] { specialwhat=Decoy; XPos=16; }
			[special1] { specialwhat=STARTPOS2; XPos=1000; ZPos=-40; }
			[special2] { specialwhat=StartPos1; XPos=160; ZPos=320; }
			}
		[features] { [feature0] { Featurename=Tree; XPos=3; } }
		}
	[Schema 3] { Type=Network 1; [units] { [unit0] { Unitname=TARCMD; } } }
	[Schema 17] { Type=Unseen; }
	}
)");
    EXPECT_EQ(map.missionName, "Alder Brook");
    EXPECT_EQ(map.tidalStrength, 0.5);
    // The value abc is no number, so gravity falls back to its default, 112.
    EXPECT_EQ(map.gravity, 112);
    EXPECT_EQ(map.minWindSpeed, 500);
    EXPECT_EQ(std::pair(map.width, map.height), std::pair(12, 8));
    EXPECT_TRUE(map.hasScenario);
    EXPECT_EQ(map.type, "Network 2");
    EXPECT_EQ(map.humanMetal, 500);
    // Positions are kept in cells of 16 units and in the order of the file. 1000 / 16 = 62.5 gives
    // 62 and -40 / 16 = -2.5 gives -2: the fraction is cut towards zero, not rounded down.
    EXPECT_EQ(map.startPositions, (std::vector<StartPos>{{2, 62, -2}, {1, 10, 20}}));
    // Only fields without a member of their own land here. SCHEMACOUNT does not, because the
    // writer counts the schemas itself.
    EXPECT_EQ(map.headerExtras, (std::map<std::string, std::string>{{"memory", "64 MB"}}));

    // Written again it keeps everything, with the schemas numbered without gaps.
    const Scenario again = read(map.write());
    EXPECT_EQ(again.startPositions, map.startPositions);
    // Keys come back in lower case, values keep their spelling.
    EXPECT_EQ(again.schemaExtras.at("meteorweapon"), "cinder");
    EXPECT_EQ(again.schemaSectionsText, map.schemaSectionsText);
    EXPECT_TRUE(holds(again.schemaSectionsText, "featurename=Tree;"));
    ASSERT_EQ(again.otherSpecials.size(), 1U);
    EXPECT_TRUE(holds(again.otherSpecials[0], "specialwhat=Decoy;"));
    // Schema 3 survives despite the gap before it, while Schema 17 is not read, so two schemas are
    // written although the text claimed nine.
    ASSERT_EQ(again.extraSchemas.size(), 1U);
    EXPECT_TRUE(holds(again.extraSchemas[0], "unitname=TARCMD;"));
    EXPECT_TRUE(holds(map.write(), "SCHEMACOUNT=2;"));
    // From the second writing on, the text no longer changes.
    EXPECT_EQ(read(again.write()).write(), again.write());
}

TEST(Scenario, WritesTheTextThatOtherToolsExpect) {
    Scenario map;
    map.missionName = "a;b";
    map.hasScenario = true;
    map.startPositions = {{1, 62, -2}};
    // An extra named like a standard field replaces its default in place, as timemul does; an
    // unknown one such as foo follows the standard fields.
    map.headerExtras = {{"timemul", "2"}, {"foo", "bar"}};
    // Cells turn back into units, 62 * 16 = 992 and -2 * 16 = -32. The semicolon would end the
    // field, so the header gets a comma and the hex 61 3b 62 keeps the real a;b.
    EXPECT_EQ(map.write(), withCrLf(R"([GlobalHeader]
	{
	missionname=a,b;
	missiondescription=;
	planet=;
	missionhint=;
	brief=;
	narration=;
	glamour=;
	lineofsight=0;
	mapping=0;
	tidalstrength=0;
	solarstrength=0;
	lavaworld=0;
	killmul=50;
	timemul=2;
	minwindspeed=0;
	maxwindspeed=2000;
	gravity=112;
	numplayers=1;
	size=0 x 0;
	memory=32 MB;
	hasscenario=1;
	foo=bar;
	SCHEMACOUNT=1;
	[Schema 0]
		{
		Type=Network 1;
		aiprofile=DEFAULT;
		SurfaceMetal=3;
		MohoMetal=40;
		HumanMetal=1000;
		ComputerMetal=1000;
		HumanEnergy=1000;
		ComputerEnergy=1000;
		MeteorWeapon=;
		MeteorRadius=0;
		MeteorDensity=0;
		MeteorDuration=0;
		MeteorInterval=0;
		[specials]
			{
			[special0]
				{
				specialwhat=StartPos1;
				XPos=992;
				ZPos=-32;
				}
			}
		}
	}
[VHKText]
{
	missionname=613b62;
}
)"));
}

// Whatever a player types comes back, and never breaks the file around it.
TEST(Scenario, AnyTextSurvives) {
    for (const std::string text :
         {"a;b;", " x ", "a//b", "///", "a\r\nb", "{x}", "}", "\x7f\xff", "[s]{", ";;"}) {
        Scenario map;
        map.missionName = text;
        // A brace or semicolon that escaped from the name would damage the field after it, which
        // is why the planet is checked too.
        map.planet = "Lush";
        const Scenario again = read(map.write());
        EXPECT_EQ(again.missionName, text);
        EXPECT_EQ(again.planet, "Lush");
    }
    Scenario map;
    map.missionDescription.assign(65537, ';');  // more than the reader takes back
    EXPECT_FALSE(holds(map.write(), "[VHKText]"));
}

TEST(Scenario, DamagedExactTextIsIgnored) {
    // An odd number of digits, letters that are not hex, and a blank in between: each leaves the
    // plain name in force.
    for (const char* digits : {"414", "41zz", "4 42"})
        EXPECT_EQ(read("[GlobalHeader]{missionname=M;}[VHKText]{missionname=" + std::string(digits) + ";}")
                      .missionName,
                  "M");
    // These digits are valid, but without a GlobalHeader they are not used.
    EXPECT_EQ(read("[VHKText]{missionname=4142;}").missionName, "");
}

TEST(Scenario, NumbersAreWrittenAsPlainAsTheyCanBe) {
    const std::pair<double, const char*> cases[] = {{0.5, "0.5"},
                                                    {20, "20"},
                                                    {-0.0, "0"},
                                                    {1e15, "1e+15"},
                                                    {999999999999999, "999999999999999"},
                                                    {std::numeric_limits<double>::quiet_NaN(), "0"}};
    for (const auto& [number, text] : cases) {
        Scenario map;
        map.tidalStrength = number;
        EXPECT_TRUE(holds(map.write(), "tidalstrength=" + std::string(text) + ";")) << text;
    }
}

TEST(Scenario, TheOldSchemaNameIsReadWhenThereIsNoOther) {
    constexpr std::string_view old =
        "[map data]{type=Old;[specials]{[special0]{specialwhat=StartPos1;XPos=16;ZPos=32;}}}";
    const Scenario map = read("[GlobalHeader]{" + std::string(old) + "}");
    EXPECT_EQ(map.type, "Old");
    EXPECT_EQ(map.startPositions, (std::vector<StartPos>{{1, 1, 2}}));
    // As soon as Schema 0 exists, the old section adds nothing: the type is the default, and the
    // one position is StartPos4.
    const Scenario both =
        read("[GlobalHeader]{[Schema 0]{[specials]{[s]{specialwhat=StartPos4;}}}" + std::string(old) + "}");
    EXPECT_EQ(both.type, "Network 1");
    EXPECT_EQ(both.startPositions.size(), 1U);
}

}  // namespace
}  // namespace vh::tnt
