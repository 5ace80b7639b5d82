/*
 * Runs short scripts, written here as lists of opcode words, through RetailVm and compares what
 * they leave behind: statics, piece angles and positions, live threads and the calls made to their
 * host. Running keeps the loaded file, the script state and the host together, and each tick
 * builds a new RetailVm over these three, so whatever must last from tick to tick lies in the
 * state or the host. A test starts a script by name, lets some ticks pass and then reads the
 * state.
 */
#include "data/scripts/interpreter.h"

#include "tests/support/script_source.h"

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>

namespace vh::cob {
namespace {

using test::ScriptSource;
using enum Opcode;

struct LoggingHost : QuietHost {
    std::string log;
    std::function<void()> onSet;

    // The answer is the highest number below n, so a test can foretell Rand: for 3 to 9 the script
    // gets 9.
    std::int32_t random(std::int32_t n) { return add("random", n), n - 1; }
    std::int32_t get(std::int32_t value, const std::array<std::int32_t, 4>& a) {
        return add("get", value, a[0], a[1], a[2], a[3]), 7;
    }
    void set(std::int32_t value, std::int32_t to) {
        add("set", value, to);
        if (onSet) onSet();
    }
    void effect(Opcode op, std::uint32_t piece, std::int32_t kind) {
        add(op == Explode ? "explode" : "emit", static_cast<std::int32_t>(piece), kind);
    }
    void playSound(std::int32_t sound, std::int32_t flags) { add("sound", sound, flags); }
    void attach(std::int32_t unit, std::int32_t piece) { add("attach", unit, piece); }
    void drop(std::int32_t unit) { add("drop", unit); }
    void aimed(int slot) { add("aimed", slot); }

    void add(const char* what, auto... numbers) {
        log += what;
        ((log += ' ' + std::to_string(numbers)), ...);
        log += '\n';
    }
};

struct Running {
    explicit Running(const ScriptSource& source) : file(source.load()), state(file) {}

    int start(const char* name) { return state.start(file, file.scriptIndex(name)); }
    void ticks(int count) {
        for (int i = 0; i < count; ++i) RetailVm(file, state, host).tick();
    }

    // The state is built from the file, and members are initialised in the order of their
    // declaration, so file has to stay before state.
    File file;
    RetailScriptState state;
    LoggingHost host;
};

// One script that leaves its result in static 0.
Running run(test::Code code) {
    // The code handed in must end with a value on the stack, or the PopStatic added here faults.
    // Tests that look at pieces or at the log therefore close with PushConst 0.
    code.insert(code.end(), {PopStatic, 0, Return});
    Running unit(ScriptSource{.scripts = {{"Main", std::move(code)}}, .pieces = {"base"}, .statics = 1});
    unit.start("Main");
    unit.ticks(1);
    return unit;
}

TEST(Interpreter, Calculates) {
    // The value pushed first is the left operand. Results keep the low 32 bits: 65536 * 65537 is
    // 2^32 + 65536, which leaves 65536. Shift counts use their low five bits, so 33 shifts by one.
    // Division rounds toward zero, and the remainder has the sign of the left operand. And and Or
    // give 0 or 1, while BitAnd and Xor work on bits.
    const struct {
        std::int64_t a, b;
        Opcode op;
        std::int32_t result;
    } cases[] = {
        {INT32_MAX, 1, Add, INT32_MIN},
        {INT32_MIN, 1, Sub, INT32_MAX},
        {65536, 65537, Mul, 65536},
        {7, -2, Div, -3},
        {-7, 2, Mod, -1},
        {12, 10, BitAnd, 8},
        {1, 33, Shl, 2},
        {-8, 33, Shr, -4},
        {-1, 0, Less, 1},
        {3, 3, LessEq, 1},
        {3, 3, Greater, 0},
        {4, 5, NotEq, 1},
        {2, 1, And, 1},
        {0, 8, Or, 1},
        {2, 1, Xor, 3},
        {5, 5, Rand, 5},
        {3, 9, Rand, 9},
    };
    for (const auto& one : cases) {
        const Running unit = run({PushConst, one.a, PushConst, one.b, one.op});
        EXPECT_EQ(unit.state.statics()[0], one.result)
            << one.a << ' ' << findOp(test::Word(one.op).value)->mnemonic;
    }
}

TEST(Interpreter, EndsFaultyThreadAndNoOther) {
    // Some scripts go just one past a border: with one piece, piece 1 is too high, and with two
    // statics so is static 2. The loop with PushConst fills the stack before it can use up the
    // instruction budget, which the bare Jump 0 does. INT32_MIN / -1 faults because the quotient
    // does not fit in 32 bits.
    const struct {
        const char* fault;
        test::Code code;
    } cases[] = {
        {"COB stack index out of range", {PopStack}},
        {"COB stack index out of range", {PushConst, 1, Jump, 0}},
        {"COB stack index out of range", {PushLocal, 32}},
        {"COB static out of range", {PushStatic, 2}},
        {"COB piece out of range", {Show, 1}},
        {"COB piece out of range", {WaitTurn, 1, 0}},
        {"invalid COB piece axis", {PushConst, 1, MoveNow, 0, 3}},
        {"invalid COB wait axis", {WaitMove, 0, 3}},
        {"COB division fault", {PushConst, INT32_MIN, PushConst, -1, Div}},
        {"COB division fault", {PushConst, 1, PushConst, 0, Mod}},
        {"COB code word out of range", {Jump, 1000}},
        {"unsupported simulation COB opcode 77", {77}},
        {"simulation COB instruction budget exceeded", {Jump, 0}},
    };
    for (const auto& one : cases) {
        Running unit(
            ScriptSource{.scripts = {{"Bad", one.code}, {"Good", {PushConst, 1, PopStatic, 1, Return}}},
                         .pieces = {"base"},
                         .statics = 2});
        unit.file.name = one.fault + std::to_string(&one - cases);  // each kind is printed once a file
        unit.start("Bad");
        testing::internal::CaptureStderr();
        unit.ticks(1);
        unit.start("Good");
        unit.ticks(1);
        const std::string printed = testing::internal::GetCapturedStderr();
        EXPECT_NE(printed.find(std::string(": ") + one.fault + " ("), std::string::npos) << printed;
        EXPECT_EQ(unit.state.liveMask, 0);
        EXPECT_EQ(unit.state.statics()[1], 1);
    }
}

// A broken script of a common unit would otherwise fill the disk with its complaints.
TEST(Interpreter, PrintsEachKindOfFaultOnce) {
    Running unit(ScriptSource{.scripts = {{"Bad", {PopStack}}}});
    // The counter goes on over the tests of one process, so only the difference counts. All three
    // runs are faults, though the second prints nothing.
    const std::uint64_t before = scriptFaults();
    for (const auto& [name, lines] : {std::pair("once", 1), std::pair("once", 0), std::pair("again", 1)}) {
        unit.file.name = name;
        testing::internal::CaptureStderr();
        unit.start("Bad");
        unit.ticks(1);
        EXPECT_EQ(std::ranges::count(testing::internal::GetCapturedStderr(), '\n'), lines) << name;
    }
    EXPECT_EQ(scriptFaults() - before, 3U);
}

TEST(Interpreter, TurnsAndWaitsForTheTurn) {
    Running unit(ScriptSource{.scripts = {{"Main",
                                           {PushConst, 30000, PushConst, 49152, Turn, 0, 1, WaitTurn, 0, 1,
                                            PushConst, 7, PopStatic, 0, Return}}},
                              .pieces = {"base"},
                              .statics = 1});
    unit.start("Main");
    // At 30 ticks a second the speed of 30000 is 1000 a tick, and the shorter way from 0 to 49152
    // goes down by 16384. After 16 ticks the angle is 65536 - 16000 = 49536, and the 17th stops on
    // the target. Scripts run before pieces move within a tick, so the script goes on only in the
    // 18th.
    const std::int32_t angles[] = {49536, 49152, 49152}, statics[] = {0, 0, 7};
    unit.ticks(15);
    for (int i = 0; i < 3; ++i) {
        unit.ticks(1);
        EXPECT_EQ(unit.state.pieces()[0].angle[1], angles[i]);
        EXPECT_EQ(unit.state.statics()[0], statics[i]);
    }
    EXPECT_EQ(unit.state.animatingMask, 0U);
}

// The shorter way round; half a turn goes the way of its sign.
TEST(Interpreter, TurnsTheShorterWay) {
    // Speed 3000 is 100 a tick. From 100 to 65000 the way up is 64900 and the way down 636, so the
    // piece goes down and stands at 0 after one tick; the way back goes up to 65100.
    const struct {
        std::int32_t from, to, afterOneTick;
    } cases[] = {{0, 32768, 100}, {32768, 0, 32668}, {100, 65000, 0}, {65000, 100, 65100}, {9, 9, 9}};
    for (const auto& one : cases) {
        const Running unit = run({PushConst, one.from, TurnNow, 0, 0, PushConst, 3000, PushConst, one.to,
                                  Turn, 0, 0, PushConst, 0});
        EXPECT_EQ(unit.state.pieces()[0].angle[0], one.afterOneTick) << one.from << " to " << one.to;
    }
}

TEST(Interpreter, SpinsUpThroughStandstill) {
    // The first Spin has acceleration 0 and takes on its speed at once, -60 a second or -2 a tick.
    // The second adds 1 a tick up to 2, so the five ticks, one in run() and four below, turn by
    // -1, 0, 1, 2 and 2. Reaching the speed clears the acceleration.
    Running unit = run(
        {PushConst, 0, PushConst, -60, Spin, 0, 2, PushConst, 30, PushConst, 60, Spin, 0, 2, PushConst, 0});
    unit.ticks(4);
    const RetailPiece& piece = unit.state.pieces()[0];
    EXPECT_EQ(piece.turnSpeed[2], 2);
    EXPECT_EQ(piece.spinAccel[2], 0);
    EXPECT_EQ(piece.angle[2], -1 + 0 + 1 + 2 + 2);
}

TEST(Interpreter, MovesToTargetAndStops) {
    Running unit = run({PushConst, 3000, PushConst, -250, Move, 0, 1, PushConst, 0});
    EXPECT_EQ(unit.state.pieces()[0].position[1], -100);
    unit.ticks(2);
    EXPECT_EQ(unit.state.pieces()[0].position[1], -250);
    EXPECT_EQ(unit.state.pieces()[0].moveSpeed[1], 0);
}

// 100 ms are three ticks. A sleeper costs nothing meanwhile, and a copy of the state wakes at the same tick.
TEST(Interpreter, SleepsInTicks) {
    Running unit(ScriptSource{
        .scripts = {{"Main",
                     {PushConst, 100, Sleep, PushStatic, 0, PushConst, 1, Add, PopStatic, 0, Jump, 0}}},
        .statics = 1});
    unit.start("Main");
    unit.ticks(3);
    EXPECT_EQ(unit.state.statics()[0], 0);
    // Copied in the middle of the sleep, so the time of waking must be part of the state. Both
    // wake in tick 4 and again in ticks 7 and 10, which makes 3.
    Running copy = unit;
    for (Running* one : {&unit, &copy}) {
        one->ticks(1);
        EXPECT_EQ(one->state.statics()[0], 1);
        one->ticks(6);
        EXPECT_EQ(one->state.statics()[0], 3);
    }
}

TEST(Interpreter, CallsStartsAndSignals) {
    // Arguments become locals in the order they are pushed, so Callee computes 10 - 20. CallScript
    // holds Main back until Callee has returned; then Main writes 1, and its Signal 4 meets its
    // own mask 4, so the 99 is never written.
    Running unit(ScriptSource{
        .scripts = {{"Main", {PushConst, 4,      SetSignalMask, PushConst, 10,
                              PushConst, 20,     CallScript,    1,         2,
                              PushConst, 1,      PopStatic,     1,         PushConst,
                              4,         Signal, PushConst,     99,        PopStatic,
                              1,         Return}},
                    {"Callee",
                     {CreateLocal, CreateLocal, PushLocal, 0, PushLocal, 1, Sub, PopStatic, 0, Return}}},
        .statics = 2});
    unit.start("Main");
    unit.ticks(1);
    EXPECT_EQ(unit.state.statics()[0], -10);
    EXPECT_EQ(unit.state.statics()[1], 0) << "the caller has the lower slot, so it goes on next tick";
    unit.ticks(2);
    EXPECT_EQ(unit.state.statics()[1], 1) << "its own signal ended it";
    EXPECT_EQ(unit.state.liveMask, 0);
}

TEST(Interpreter, GivesEightThreadsAndNoMore) {
    Running unit(ScriptSource{
        .scripts = {{"Main", {StartScript, 1, 0, Jump, 0}}, {"Other", {PushConst, 9999, Sleep, Return}}}});
    for (int slot = 0; slot < 8; ++slot) EXPECT_EQ(unit.start("Other"), slot);
    EXPECT_EQ(unit.start("Other"), -1);
    unit.state.finish(5);
    EXPECT_EQ(unit.start("Other"), 5);
}

TEST(Interpreter, AsksItsHost) {
    // GetUnitValue takes one value and sends zeros for the four arguments, while Get takes five
    // and passes them on in the order pushed. AttachUnit takes three values, of which the host
    // sees the first two.
    Running unit = run({PushConst, 17,         GetUnitValue,
                        PopStack,  //
                        PushConst, 9,          PushConst,
                        1,         PushConst,  2,
                        PushConst, 3,          PushConst,
                        4,         Get,  //
                        PopStack,  PushConst,  5,
                        PushConst, 1,          SetUnitValue,  //
                        PushConst, 66,         EmitSfx,
                        0,         PushConst,  32,
                        Explode,   0,          PushConst,
                        8,         PlaySound,  3,  //
                        PopStack,  PushConst,  501,
                        PushConst, 2,          PushConst,
                        0,         AttachUnit,  //
                        PushConst, 501,        DropUnit,
                        PushConst, 0});
    EXPECT_EQ(unit.host.log,
              "get 17 0 0 0 0\nget 9 1 2 3 4\nset 5 1\nemit 0 66\nexplode 0 32\nsound 3 8\nattach 501 2\n"
              "drop 501\n");

    Running aiming(ScriptSource{.scripts = {{"Aim", {PushConst, 1, Return}}}});
    aiming.state.threads()[static_cast<std::size_t>(aiming.start("Aim"))].kind = aimThread + 2;
    aiming.ticks(1);
    EXPECT_EQ(aiming.host.log, "aimed 2\n");
}

// SET_UNIT_VALUE can switch the unit off, and that starts and runs a script of the same unit at once. The
// thread that asked must neither run again inside itself nor lose its slot to another.
TEST(Interpreter, HostMayRunOtherThreadsMeanwhile) {
    // Off gives itself mask 8 first, so that its Signal 1 ends Main but not Off.
    Running unit(ScriptSource{
        .scripts = {{"Main", {PushConst, 1, PushConst, 0, SetUnitValue, PushConst, 1, PopStatic, 0}},
                    {"Off", {PushConst, 8, SetSignalMask, PushConst, 1, Signal, Return}},
                    {"Late", {PushConst, 1, PopStatic, 1, Return}}},
        .statics = 2});
    unit.start("Main");
    // This runs inside Main's SetUnitValue, within the outer tick. Off takes slot 1 and ends
    // there, so Late gets slot 1 again although Main is already ended, and the outer tick still
    // reaches Late afterwards.
    unit.host.onSet = [&] {
        EXPECT_EQ(unit.start("Off"), 1);
        RetailVm(unit.file, unit.state, unit.host).runNow();
        EXPECT_EQ(unit.start("Late"), 1) << "slot 0 is still on the way back to its thread";
    };
    unit.ticks(1);
    EXPECT_EQ(unit.host.log, "set 1 0\n");
    EXPECT_EQ(unit.state.statics()[0], 0) << "the signal ended the thread that asked";
    EXPECT_EQ(unit.state.statics()[1], 1);
    EXPECT_EQ(unit.state.liveMask, 0);
}

TEST(Interpreter, AnswersQueriesAlsoFromACopy) {
    Running unit(ScriptSource{
        .scripts = {{"Query",
                     {PushStatic, 0, PushConst, 1, Add, PopStatic, 0, PushStatic, 0, PopLocal, 0, Return}}},
        .statics = 1});
    std::array<std::int32_t, 4> words{-1, 5, 6, 7};
    // The script raises static 0 and answers with it in local 0, so the first word turns from -1
    // to 1 and the other three come back as given.
    RetailScriptState copy = unit.state;
    ASSERT_TRUE(RetailVm(unit.file, copy, unit.host).query(0, words));
    EXPECT_EQ(words, (std::array<std::int32_t, 4>{1, 5, 6, 7}));
    EXPECT_EQ(unit.state.statics()[0], 0);
}

// The World caps all scripts of a tick together: whoever still runs then is ended, not merely late.
TEST(Interpreter, StopsAtCommonCeiling) {
    Running unit(ScriptSource{.scripts = {{"Main", {PushConst, 1, PopStatic, 0, Return}}}, .statics = 1});
    unit.host.work() = workCeiling;
    unit.start("Main");
    testing::internal::CaptureStderr();
    unit.ticks(1);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("budget exceeded"), std::string::npos);
    EXPECT_EQ(unit.state.statics()[0], 0);
    EXPECT_EQ(unit.state.liveMask, 0);

    unit.host.work() = 0;
    unit.start("Main");
    unit.ticks(1);
    // Instructions are counted, not code words: PushConst, PopStatic and Return make 3, though the
    // script has five words.
    EXPECT_EQ(unit.host.work(), 3U);
}

}  // namespace
}  // namespace vh::cob
