/*
 * Assembles small compiled scripts with ScriptSource, loads them, and checks both the tables read
 * from the file and the analyses made of the code. Code is one array of words shared by the
 * scripts, so script starts, jump targets and the results per word are all indices into it. The
 * first tests patch header fields to provoke faults; those named CobAnalyses feed in short
 * programs whose words can be counted by hand.
 */
#include "data/scripts/cob.h"

#include "tests/support/script_source.h"

#include <gtest/gtest.h>

namespace vh::cob {
namespace {

using test::ScriptSource;
using enum Opcode;

std::string faultOf(const Bytes& bytes) {
    try {
        // The name given here starts the messages that load writes itself; those from the basic
        // readers come without it.
        load(bytes, "tank");
        return "";
    } catch (const std::runtime_error& fault) {
        return fault.what();
    }
}

Bytes patched(const Bytes& bytes, std::size_t offset, std::uint32_t value) {
    demo::Writer file{bytes};
    file.patch32(offset, value);
    return file.bytes;
}

TEST(Cob, ReadsScriptsPiecesAndSounds) {
    const File file = ScriptSource{.scripts = {{"Create", {PlaySound, 1, Return}}, {"Go", {Jump, 3}}},
                                   .pieces = {"base", "turret"},
                                   .statics = 3,
                                   .sounds = {"hum", "clank"}}
                          .load("tank");
    ASSERT_EQ(file.scripts.size(), 2U);
    EXPECT_EQ(file.scripts[1].name, "Go");
    // Create fills words 0 to 2, so Go begins at 3. Its jump names word 3 of the whole code, not
    // of the script, and so leads to itself.
    EXPECT_EQ(file.scripts[1].code, 3U);
    EXPECT_EQ(file.code.size(), 5U);
    EXPECT_EQ(file.pieces, (std::vector<std::string>{"base", "turret"}));
    EXPECT_EQ(file.staticCount, 3U);
    EXPECT_EQ(file.soundName(1), "clank");
    // A number past the last sound gives an empty name instead of a fault.
    EXPECT_EQ(file.soundName(2), "");
    EXPECT_EQ(file.scriptIndex("create"), 0);
    EXPECT_EQ(file.scriptIndexExact("create"), -1);
    EXPECT_EQ(disassemble(file, 0), "Create:\n     0: PLAY_SOUND 1   ; \"clank\"\n     2: RETURN\n");
    EXPECT_EQ(disassemble(file, 1), "Go:\n     3: JUMP 3\n");
}

TEST(Cob, RefusesWhatDoesNotFitTheFile) {
    const Bytes good = ScriptSource{.scripts = {{"Create", {Return}}}, .pieces = {"base"}}.bytes();
    const auto size = static_cast<std::uint32_t>(good.size());
    const struct {
        std::size_t field;
        std::uint32_t value;
        const char* fault;
    } cases[] = {
        {0, 5, "tank: unsupported COB version 5"},
        {4, 4097, "tank: COB has too many scripts"},
        {8, 4097, "tank: COB has too many pieces"},
        {16, 4097, "tank: COB has too many static variables"},
        {12, 0xFFFFFFFF, "tank: COB code overruns the file"},
        {24, size, "tank: COB script index overruns the file"},
        {28, 0xFFFFFFFE, "tank: COB script names overrun the file"},
        {32, size - 3, "tank: COB piece names overrun the file"},
        {u32At(good, 28), size, "COB string out of range"},  // the offset of the first script's name
    };
    for (const auto& one : cases) EXPECT_EQ(faultOf(patched(good, one.field, one.value)), one.fault);
    EXPECT_EQ(faultOf({4, 0}), "COB read out of range");

    // Header only: valid but for the two words of the sound table.
    Bytes bare = patched(Bytes(44), 0, 4);
    EXPECT_EQ(faultOf(bare), "COB read out of range");
    bare.resize(52);
    EXPECT_EQ(faultOf(bare), "");
}

TEST(Cob, LimitsNamesThatShareOneLongText) {
    ScriptSource source{.scripts = {{"Create", {Return}}}, .pieces = {std::string(400, 'x')}};
    for (int i = 0; i < 100; ++i) source.pieces.push_back("");
    Bytes bytes = source.bytes();
    const std::uint32_t table = u32At(bytes, 32);
    const std::uint32_t longName = u32At(bytes, table);
    // Every entry now points at the 400 letters, so the names would add up to 101 * 400 = 40400
    // characters. Each one alone is valid; it is their total that is refused.
    for (std::uint32_t i = 1; i <= 100; ++i) bytes = patched(bytes, table + 4 * i, longName);
    EXPECT_EQ(faultOf(bytes), "tank: COB names are longer than the file");
}

// The sound table came with version 6; in older files any content may stand in its place.
TEST(Cob, TakesNoSoundsFromUnreadableTableOfOldVersion) {
    Bytes bytes = ScriptSource{.scripts = {{"Create", {Return}}}, .version = 4}.bytes();
    bytes = patched(patched(bytes, 44, 36), 48, 2);  // two "names": code offset and word 40
    // The second name now lies far outside the file. Version 4 then loads with no sounds at all,
    // while the same bytes marked as version 6 are a fault.
    bytes = patched(bytes, 40, 0xFFFFFF);
    EXPECT_TRUE(load(bytes, "tank").sounds.empty());
    EXPECT_EQ(faultOf(patched(bytes, 0, 6)), "COB string out of range");
}

TEST(CobAnalyses, HoldActivationWhileCreateBuilds) {
    const struct {
        const char* what;
        test::Code create;
        CodeRange hold;
    } cases[] = {
        {"returns", {PushConst, 5, PopStack, Return}, {0, 4}},
        {"waits for the building, then loops",
         {PushConst, 17, GetUnitValue, JumpIfFalse, 7, Jump, 0, Jump, 7},
         {0, 7}},
        {"loops without asking", {PushConst, 4, GetUnitValue, JumpIfFalse, 7, Jump, 0, Jump, 7}, {0, 0}},
        {"leaves its body", {Jump, 1000}, {0, 0}},
    };
    for (const auto& one : cases) {
        // The script after Create makes sure that the end found is that of Create and not of the
        // whole code.
        const File file = ScriptSource{.scripts = {{"Create", one.create}, {"Other", {Return}}}}.load();
        EXPECT_EQ(file.createHold.begin, one.hold.begin) << one.what;
        EXPECT_EQ(file.createHold.end, one.hold.end) << one.what;
    }
}

TEST(CobAnalyses, KnowWhatScriptsAlwaysAnswer) {
    const struct {
        const char* what;
        test::Code code;
        std::optional<std::int32_t> answer;
    } cases[] = {
        {"names a piece", {CreateLocal, PushConst, 7, PopLocal, 0, PushConst, 0, Return}, 7},
        {"leaves its argument alone", {PushConst, 1, Return}, 0},
        {"writes another one", {PushConst, 7, PopLocal, 1, PushConst, 0, Return}, {}},
        {"changes barrels", {PushStatic, 0, PopLocal, 0, PushConst, 0, Return}, {}},
        {"never returns", {PushConst, 7, PopLocal, 0, Jump, 0}, {}},
    };
    for (const auto& one : cases) {
        const File file = ScriptSource{.scripts = {{"SweetSpot", one.code}}}.load();
        EXPECT_EQ(file.scripts[0].fixedAnswer, one.answer) << one.what;
    }
}

TEST(CobAnalyses, FindWhereExplosionCanStillCome) {
    const File file = ScriptSource{.scripts = {{"Dying", {PushConst, 1, Explode, 0, Jump, 0}},
                                               {"Still", {PushConst, 1, PopStack, Return}},
                                               {"Starts", {StartScript, 0, 0, Return}},
                                               {"Lost", {StartScript, 99, 0, Return}}}}
                          .load();
    const std::vector<std::uint8_t> reach = explosionReachability(file);
    const auto at = [&](std::size_t script) { return reach[file.scripts[script].code]; };
    EXPECT_EQ(at(0), 1);
    // Word 4 comes after the explosion, but its jump leads back to word 0. A mark tells whether an
    // explosion may still follow, not whether the word itself is one.
    EXPECT_EQ(reach[4], 1) << "jumps back to an explosion";
    EXPECT_EQ(at(1), 0);
    // The explosion is in the script that this one starts.
    EXPECT_EQ(at(2), 1);
    EXPECT_EQ(at(3), 1) << "nobody knows what an unknown script does";
}

TEST(CobAnalyses, KnowGaitByScriptName) {
    const char* const gaits[] = {"Walk", "walklegs", "SWIM", "row", "wheel_left"};
    // A longer name can count, as walklegs and wheel_left do, but rowing and WalkControl must not,
    // although they begin like a gait.
    const char* const others[] = {"rowing", "WalkControl", "MotionControl", "Create"};
    ScriptSource source;
    for (const char* name : gaits) source.scripts.push_back({name, {Return}});
    for (const char* name : others) source.scripts.push_back({name, {Return}});
    // Each script is a single word, so the marks line up with the scripts. Without any gait the
    // result is empty, not a row of zeros.
    EXPECT_EQ(gaitCode(source.load()), (std::vector<std::uint8_t>{1, 1, 1, 1, 1, 0, 0, 0, 0}));
    EXPECT_TRUE(gaitCode(ScriptSource{.scripts = {{"Create", {Return}}}}.load()).empty());
}

TEST(CobAnalyses, ReadTransportReachAndPiece) {
    const auto reach = [](test::Code code) {
        return transportBoomReach(ScriptSource{.scripts = {{"BoomCalc", std::move(code)}}}.load());
    };
    // The script compares static 1 less 40 with 500, so static 1 may reach 500 + 40 = 540. If the
    // part taken away is not a constant, 500 alone is the answer. A constant of -500 brings the
    // sum to 0, and a comparison without a subtraction before it also gives 0.
    EXPECT_EQ(reach({PushStatic, 1, PushConst, 40, Sub, PopStatic, 2, PushStatic, 2, PushConst, 500, Less}),
              540);
    EXPECT_EQ(reach({PushStatic, 1, PushStatic, 3, Sub, PopStatic, 2, PushStatic, 2, PushConst, 500, Less}),
              500);
    EXPECT_EQ(reach({PushStatic, 1, PushConst, -500, Sub, PopStatic, 2, PushStatic, 2, PushConst, 500, Less}),
              0);
    EXPECT_EQ(reach({PushStatic, 2, PushConst, 500, Less}), 0);

    const auto piece = [](test::Code code) {
        return queryTransportPiece(ScriptSource{.scripts = {{"QueryTransport", std::move(code)}}}.load());
    };
    // Only local 0 counts, so the 9 in local 1 is passed over. If local 0 is never written, the
    // result is -1.
    EXPECT_EQ(piece({PushConst, 9, PopLocal, 1, PushConst, 3, PopLocal, 0, Return}), 3);
    EXPECT_EQ(piece({PushConst, 3, PopLocal, 1, Return}), -1);
}

}  // namespace
}  // namespace vh::cob
