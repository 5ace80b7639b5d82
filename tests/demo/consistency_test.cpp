/*
 * Walks through the written demo data and checks that names in it lead to something: units to
 * weapons and models, scripts to pieces and sounds, maps to features, campaigns to missions. The
 * tests share the set that writtenSet() returns by reference. A missing name becomes a line in a
 * Gaps object, and a test looks at these lines only at its end, so that one run shows the gaps
 * together instead of stopping at the first. needSound() and needModel() hold the rules for
 * turning a name into a path.
 */
#include "tests/demo/written_set.h"

#include <gtest/gtest.h>

namespace vh::test {
namespace {

using Names = std::set<std::string>;

// Names that lead nowhere, each with the file and the key that has it.
class Gaps {
  public:
    // An empty name refers to nothing and is no gap.
    void need(bool there, const std::string& where, const std::string& key, const std::string& name) {
        // To report an absent value the caller must pass some text as the name, as the heap check
        // does with "(none)".
        if (!there && !name.empty()) lines += "\n  " + where + ": " + key + "=" + name;
    }
    template <typename Table>
    void needIn(const Table& table, const std::string& where, const std::string& key,
                const std::string& name) {
        // Only the name is lowered, so the keys of the table have to be in lower case already.
        need(table.contains(lowered(name)), where, key, name);
    }
    std::string lines;
};

// Takes the name with or without its ending and in any case: "Boom.WAV" is looked for as
// sounds/boom.wav.
void needSound(Gaps& gaps, const WrittenSet& set, const std::string& where, const std::string& key,
               std::string name) {
    name = lowered(name);
    if (name.ends_with(".wav")) name.resize(name.size() - 4);
    gaps.need(set.has("sounds/" + name + ".wav"), where, key, name);
}

// The name goes into the path as it is, so a caller with mixed case must lower it first. Gaps in
// textures are listed under the model's path, not under the unit or feature that uses it.
void needModel(Gaps& gaps, const WrittenSet& set, const std::string& where, const std::string& name) {
    const auto file = set.files.find("objects3d/" + name + ".3do");
    gaps.need(file != set.files.end(), where, "model", name);
    if (file == set.files.end()) return;
    // The wall names one that nobody drew: a game must live with that.
    if (name.find("wal") != std::string::npos) return;
    for (const std::string& texture : readModel(file->second).textures)
        if (texture != "moss")  // missing on purpose, from the walls
            gaps.needIn(set.textures, file->first, "texture", texture);
}

TEST(Demo, UnitsReferToWhatExists) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    for (const auto& [name, unit] : set.units) {
        const std::string where = "units/" + name;
        // An empty value is no gap, so a unit need not fill its three weapon slots.
        for (std::string key : {"weapon1", "weapon2", "weapon3", "explodeas", "selfdestructas"})
            gaps.needIn(set.weapons, where, key, unit[key]);
        gaps.needIn(set.moveClasses, where, "movementclass", unit["movementclass"]);
        gaps.needIn(set.soundClasses, where, "soundcategory", unit["soundcategory"]);
        gaps.needIn(set.features, where, "corpse", unit["corpse"]);
        needModel(gaps, set, where, name);
        // One unit goes without, as many do in the wild.
        if (!name.ends_with("sto")) gaps.need(set.has("unitpics/" + name + ".pcx"), where, "picture", name);
    }
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

TEST(Demo, ScriptsAnswerWhatTheGameAsks) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    for (const auto& [name, unit] : set.units) {
        const std::string path = "scripts/" + name + ".cob";
        gaps.need(set.has(path), "units/" + name, "script", path);
        // Without this, at() below would throw and end the test before the remaining units are
        // looked at.
        if (!set.has(path)) continue;
        const ScriptFile script = readScript(set.files.at(path));
        const Names modelPieces = readModel(set.files.at("objects3d/" + name + ".3do")).pieces;
        for (const std::string& piece : script.pieces) gaps.needIn(modelPieces, path, "piece", piece);
        for (const std::string& sound : script.sounds) needSound(gaps, set, path, "sound", sound);

        // The functions needed follow from the unit's own keys. A filled weapon2 adds aimsecondary
        // and querysecondary; a builder with maxvelocity 0 that is no air base adds activate,
        // deactivate and querybuildinfo to querynanopiece.
        Names needed = {"create", "killed", "sweetspot"};
        const std::pair<const char*, const char*> slots[] = {
            {"weapon1", "primary"}, {"weapon2", "secondary"}, {"weapon3", "tertiary"}};
        for (const auto& [key, slot] : slots)
            if (!unit[key].empty())
                needed.merge(Names{std::string("aim") + slot, std::string("query") + slot});
        if (unit.number("builder") != 0) {
            gaps.need(script.sets(5, 1), path, "builder", "ready to build");
            needed.insert("querynanopiece");
            if (unit.number("maxvelocity") == 0 && unit.number("isairbase") == 0)
                needed.merge(Names{"activate", "deactivate", "querybuildinfo"});
        }
        if (unit.number("isairbase") != 0) needed.insert("querylandingpad");
        // A transporter that flies and one that does not are asked different things when they
        // load, so each needs only its own three functions.
        if (unit.number("canload") != 0)
            needed.merge(unit.number("canfly") != 0
                             ? Names{"querytransport", "begintransport", "endtransport"}
                             : Names{"transportpickup", "transportdrop", "boomcalc"});
        for (const std::string& function : needed) gaps.needIn(script.functions, path, "function", function);
    }
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

TEST(Demo, WeaponsAndSoundsReferToWhatExists) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    for (const auto& [name, weapon] : set.weapons) {
        const std::string where = "weapons/" + name;
        // soundstart names a sound file, but soundhit a class of sounds.
        needSound(gaps, set, where, "soundstart", weapon["soundstart"]);
        gaps.needIn(set.soundClasses, where, "soundhit", weapon["soundhit"]);
        if (!weapon["model"].empty()) needModel(gaps, set, where, weapon["model"]);
        // The empty kind gives explosiongaf and explosionart, "water" gives waterexplosiongaf and
        // waterexplosionart. The art has to be a sequence in the file of the same kind.
        for (std::string kind : {"", "water", "lava"})
            gaps.needIn(set.sequences(weapon[kind + "explosiongaf"]), where, kind + "explosionart",
                        weapon[kind + "explosionart"]);
    }
    for (const auto& [name, events] : set.soundClasses)
        for (const auto& [key, sound] : events.values)
            if (sound != "tone" && !sound.starts_with('_'))  // These two stand for click tones.
                needSound(gaps, set, "gamedata/sound.tdf " + name, key, sound);
    for (const auto& [name, button] : readText(set.files.at("gamedata/allsound.tdf")).sections)
        needSound(gaps, set, "gamedata/allsound.tdf", name, button["sound"]);
    for (const auto& [name, storm] : readText(set.files.at("gamedata/meteor.tdf")).sections)
        gaps.needIn(set.weapons, "gamedata/meteor.tdf", "meteorweapon", storm["meteorweapon"]);
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

TEST(Demo, MenusAndSidesNameUnits) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    // Filled from the menus first and read afterwards, when the question is turned round: whether
    // each unit that builds has a menu, except those whose names end in "rez" or "pad".
    Names builders;
    for (const auto& [path, bytes] : set.files) {
        if (!path.starts_with("canbuild/")) continue;
        for (const auto& [builder, menu] : readText(bytes).sections) {
            gaps.needIn(set.units, path, "builder", builder);
            builders.insert(builder);
            for (const auto& [key, name] : menu.values) gaps.needIn(set.units, path, key, name);
        }
    }
    for (const auto& [name, unit] : set.units) {
        const bool menuless = name.ends_with("rez") || name.ends_with("pad");
        if (unit.number("builder") != 0 && !menuless) gaps.needIn(builders, "canbuild", "menu of", name);
    }
    for (const auto& [section, side] : readText(set.files.at("gamedata/sidedata.tdf")).sections)
        gaps.needIn(set.units, "gamedata/sidedata.tdf", "commander", side["commander"]);
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

TEST(Demo, FeaturesReferToWhatExists) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    for (const auto& [name, feature] : set.features) {
        const std::string where = "features/" + name;
        // What a feature turns into must itself be a feature.
        gaps.needIn(set.features, where, "featuredead", feature["featuredead"]);
        gaps.needIn(set.features, where, "featureburnt", feature["featureburnt"]);
        if (!feature["object"].empty()) needModel(gaps, set, where, lowered(feature["object"]));
        // What is left of a unit is drawn as a model only.
        if (name.ends_with("_heap")) gaps.need(!feature["object"].empty(), where, "object", "(none)");
        // The sequences of the feature's own file. Keys that begin with seqname must name one of
        // them, save those that end in flame.
        const Names sequences = set.sequences(feature["filename"]);
        for (const auto& [key, value] : feature.values)
            if (key.starts_with("seqname") && !key.ends_with("flame"))
                gaps.needIn(sequences, where, key, value);
    }
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

TEST(Demo, MapsPlaceFeaturesThatExist) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    for (const auto& [path, bytes] : set.files) {
        if (!path.starts_with("maps/") || !path.ends_with(".tnt")) continue;
        // The number of features is at byte 28 and the offset of their table at byte 32. A record
        // takes 132 bytes and has its name from its fifth byte on: for a table at 1000, record 2
        // has its name at 1000 + 264 + 4 = 1268.
        for (std::uint32_t i = 0; i < u32At(bytes, 28); ++i)
            gaps.needIn(set.features, path, "feature", textAt(bytes, u32At(bytes, 32) + 132 * i + 4, 128));
        // Cutting three characters leaves the dot: maps/a.tnt becomes maps/a.ota.
        const std::string scenario = path.substr(0, path.size() - 3) + "ota";
        gaps.need(set.has(scenario), path, "scenario", scenario);
        if (!set.has(scenario)) continue;
        // section() returns a pointer into this text, so the text needs a name and has to outlive
        // the loops.
        const Text text = readText(set.files.at(scenario));
        for (const auto& [name, schema] : text.section("globalheader")->sections) {
            if (const Text* placed = schema.section("features"))
                for (const auto& [number, feature] : placed->sections)
                    gaps.needIn(set.features, scenario, name, feature["featurename"]);
            gaps.needIn(set.weapons, scenario, "meteorweapon", schema["meteorweapon"]);
        }
    }
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

TEST(Demo, CampaignsLeadThroughMissionsThatExist) {
    const WrittenSet& set = writtenSet();
    Gaps gaps;
    Names played;
    for (const auto& [path, bytes] : set.files) {
        // "camps/" has six characters, so a slash found from position 6 on means a subfolder such
        // as camps/briefs, whose files are no campaigns.
        if (!path.starts_with("camps/") || path.find('/', 6) != std::string::npos) continue;
        for (const auto& [section, mission] : readText(bytes).sections)
            if (section != "header") played.insert("maps/" + lowered(mission["missionfile"]));
    }
    // played is a set, so a mission that two campaigns share counts once.
    EXPECT_EQ(played.size(), 4u);
    for (const std::string& path : played) {
        gaps.need(set.has(path), "camps", "missionfile", path);
        if (!set.has(path)) continue;
        const Text text = readText(set.files.at(path));
        const Text& header = text.sections.at(0).second;
        for (std::string end : {".txt", ".wav"})
            gaps.need(set.has("camps/briefs/" + header["brief"] + end), path, "brief", header["brief"] + end);
        const std::string list = "camps/useonly/" + header["useonlyunits"] + ".tdf";
        gaps.need(set.has(list), path, "useonlyunits", list);
        for (const auto& [name, nothing] : readText(set.files.at(list)).sections)
            gaps.needIn(set.units, list, "section", name);
        // Counts the schemas that have a section of units; a mission must have exactly three.
        int ways = 0;
        for (const auto& [name, schema] : header.sections) {
            const Text* units = schema.section("units");
            ways += units != nullptr;
            if (units == nullptr) continue;
            for (const auto& [number, unit] : units->sections)
                gaps.needIn(set.units, path, name + " " + number, unit["unitname"]);
        }
        EXPECT_EQ(ways, 3) << path;
    }
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

// A title that does not spell its file's name would not be shown.
TEST(Demo, EveryMapHasATitleThatListsTake) {
    const WrittenSet& set = writtenSet();
    std::set<std::string> titled;
    Gaps gaps;
    for (const std::string path : {"translate/maps.tdf", "translate/ipmaps.tdf"})
        for (const auto& [map, section] : readText(set.files.at(path)).sections) {
            // The title in lower case and without its spaces must be the section's name: "Two
            // Hills" fits the section twohills.
            std::string title = lowered(section["english"]);
            std::erase(title, ' ');
            gaps.need(set.has("maps/" + map + ".tnt") && title == map, path, "section", map);
            // Entered even when the title is wrong, so that such a map is reported once and the
            // loop below names only maps without a section.
            titled.insert("maps/" + map + ".tnt");
        }
    for (const auto& [path, bytes] : set.files)
        if (path.starts_with("maps/") && path.ends_with(".tnt"))
            gaps.need(titled.contains(path), "translate/maps.tdf", "title of", path);
    EXPECT_TRUE(gaps.lines.empty()) << gaps.lines;
}

}  // namespace
}  // namespace vh::test
