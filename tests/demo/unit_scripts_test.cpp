/*
 * Runs every demo unit's script from the generated files in the interpreter and checks what it
 * leaves behind: piece angles, visibility, the host's values and the cargo. RunningUnit loads one
 * script by name, brings it through construction and then drives it by call, ask and ticks. Each
 * of these builds a short-lived RetailVm over the same file, state and World, so whatever lasts
 * between steps lives in the last two. Tests change World's values to steer a script and read them
 * back to see what it did.
 */
#include "data/scripts/interpreter.h"
#include "demo/content/units.h"
#include "tests/demo/written_set.h"

#include <gtest/gtest.h>

// The demo's unit scripts, run as the game runs them.
namespace vh::demo {
namespace {

// A world with one unit in it.
struct World : cob::QuietHost {
    // A number that is not listed reads as 0, because get goes through operator[].
    std::map<std::int32_t, std::int32_t> facts{{4, 100}, {17, 60}};  // healthy, still being built
    bool yardBlocked = false;
    std::set<int> aimedSlots;
    int explosions = 0;

    // Differs from piece indices and from the -1 that a barge passes to attach, so a drop stands
    // apart in cargo.
    static constexpr std::int32_t dropped = -2;
    std::vector<std::pair<std::int32_t, std::int32_t>> cargo;  // unit, and the piece it was hung on

    // A fixed answer keeps runs repeatable: random(10) is 5 each time.
    std::int32_t random(std::int32_t n) { return n / 2; }
    std::int32_t get(std::int32_t fact, const std::array<std::int32_t, 4>&) { return facts[fact]; }
    void set(std::int32_t fact, std::int32_t to) {
        // A blocked yard refuses just one write, 0 to value 18, so a script that reads it back
        // still finds the yard open.
        if (fact != 18 || to != 0 || !yardBlocked) facts[fact] = to;
    }
    void effect(cob::Opcode operation, std::uint32_t, std::int32_t) {
        explosions += operation == cob::Opcode::Explode;
    }
    void aimed(int slot) { aimedSlots.insert(slot); }
    void attach(std::int32_t unit, std::int32_t piece) { cargo.push_back({unit, piece}); }
    void drop(std::int32_t unit) { cargo.push_back({unit, dropped}); }
};

struct RunningUnit {
    cob::File file;
    cob::RetailScriptState state;
    World world;

    explicit RunningUnit(const std::string& name)
        : file(cob::load(test::writtenSet().files.at("scripts/" + name + ".cob"), name)), state(file) {
        call("Create");
        // Value 17 stays at 60 for these ticks and then drops to 0, so Create meets both the
        // unfinished and the finished unit. The second 60 ticks give it time to end.
        ticks(60);
        world.facts[17] = 0;
        ticks(60);
    }

    bool call(std::string_view function, std::array<std::int32_t, 4> arguments = {}) {
        const int slot = state.start(file, file.scriptIndex(function), arguments);
        // No thread was started, so nothing runs and the caller learns of it.
        if (slot < 0) return false;
        // The kind carries the weapon slot, 0 for Primary, 1 for Secondary and 2 for the rest. It
        // has to be set before runNow, in which the script may already end.
        if (function.starts_with("Aim"))
            state.threads()[static_cast<std::size_t>(slot)].kind =
                cob::aimThread + (function.ends_with("Primary")     ? 0
                                  : function.ends_with("Secondary") ? 1
                                                                    : 2);
        cob::RetailVm(file, state, world).runNow();
        return true;
    }
    std::int32_t ask(std::string_view function) {
        // The script answers by writing over its arguments; the first word stays -1 if it is left
        // alone.
        std::array<std::int32_t, 4> words{-1, -1, -1, -1};
        cob::RetailVm(file, state, world).query(file.scriptIndex(function), words);
        return words[0];
    }
    void ticks(int count) {
        for (int i = 0; i < count; ++i) cob::RetailVm(file, state, world).tick();
    }
    const cob::RetailPiece& piece(std::string_view name) const {
        // The state keeps its pieces in the order of the file, so an index into one serves for the
        // other. The name has to exist, as the search result is used unchecked.
        const auto found = std::ranges::find(file.pieces, name);
        return state.pieces()[static_cast<std::size_t>(found - file.pieces.begin())];
    }
};

class UnitScript : public testing::TestWithParam<std::string> {};

std::vector<std::string> unitNames() {
    std::vector<std::string> names;
    for (const Side& side : sides)
        for (const Unit& unit : units()) names.push_back(unitName(side, unit));
    return names;
}

TEST_P(UnitScript, LivesThroughEverythingThatCanHappenToIt) {
    RunningUnit unit(GetParam());
    // Read after the constructor has run Create, so the comparison at the end covers only what
    // happens from here on.
    const std::uint64_t faults = cob::scriptFaults();
    // Threads may be left after construction only for a unit whose name ends in "rad" and whose
    // createHold ends inside the code, and there they must be.
    const bool forever =
        cob::createHold(unit.file).end < unit.file.code.size() && GetParam().ends_with("rad");
    EXPECT_EQ(unit.state.liveMask != 0, forever) << "Create has to end";

    // Calls by the game that change nothing but the unit's pose.
    static constexpr const char* calls[] = {"Activate",   "StartMoving",  "AimPrimary",    "FirePrimary",
                                            "RockUnit",   "HitByWeapon",  "StopMoving",    "AimTertiary",
                                            "SetSpeed",   "SetDirection", "StartBuilding", "TargetCleared",
                                            "Deactivate", "StopBuilding", "StartMoving",   "HitByWeapon"};
    for (int tick = 0; tick < 10'000; ++tick) {
        if (tick % 7 == 0) {
            // Steps of 5 through 16 entries reach each of them before repeating, in mixed order:
            // ticks 0, 7, 14, 21 and 28 pick entries 0, 5, 10, 15 and 4.
            const char* function = calls[static_cast<std::size_t>(tick / 7 * 5) % std::size(calls)];
            if (unit.file.scriptIndex(function) >= 0) {
                // The first argument wraps at a full turn of 65536: tick 700 gives 67900 - 65536 =
                // 2364. A script whose threads pile up would in time leave no slot for a new one,
                // which shows here.
                EXPECT_TRUE(unit.call(function, {tick * 97 % 65536, tick % 9000}))
                    << "no thread for " << function;
            }
        }
        // Halfway the health falls from 100 to 30, so the second half runs with a damaged unit.
        if (tick == 5000) unit.world.facts[4] = 30;
        unit.ticks(1);
    }
    // Killed gets the severity in the first word and answers in the second: 1 for 10 and 40, 2 for
    // 90, 3 for 100. Only the mildest death, 10, goes without explosions.
    for (const std::int32_t severity : {10, 40, 90, 100}) {
        std::array<std::int32_t, 4> words{severity, 0, 1, 0};
        unit.world.explosions = 0;
        cob::RetailVm(unit.file, unit.state, unit.world).query(unit.file.scriptIndex("Killed"), words);
        EXPECT_EQ(words[1], severity < 50 ? 1 : severity < 100 ? 2 : 3);
        EXPECT_EQ(unit.world.explosions > 0, severity > 10);
    }
    EXPECT_EQ(cob::scriptFaults(), faults);
}

// The unit's name becomes the test's name, so it must be unique and hold only letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Units, UnitScript, testing::ValuesIn(unitNames()),
                         [](const auto& unit) { return unit.param; });

TEST(UnitScripts, GunsPointWhereTheyAreAskedToAndFire) {
    for (const Side& side : sides)
        for (const Unit& unit : units()) {
            if (!isArmed(unit)) continue;
            SCOPED_TRACE(unitName(side, unit));
            RunningUnit running(unitName(side, unit));
            running.call("AimPrimary", {0x4000, 0x0800});
            // Taken before the first tick, when a turret has had no time to turn.
            const bool ready = running.world.aimedSlots.contains(0);
            running.ticks(60);
            EXPECT_TRUE(running.world.aimedSlots.contains(0));
            if (unit.shape == Template::Plane || unit.shape == Template::Silo)
                continue;  // they have no turret
            EXPECT_FALSE(ready) << "too early: the gun still turned";

            // Asks the script anew at each use and returns a copy of the piece, so a result shows
            // the pose of that moment only.
            const auto pieceOf = [&](const char* function) {
                return running.state.pieces()[static_cast<std::size_t>(running.ask(function))];
            };
            EXPECT_EQ(pieceOf("AimFromPrimary").angle[1], 0x4000);
            // The piece that QueryPrimary names is hidden except for a moment after a shot: it
            // shows as soon as FirePrimary has run and is gone within 5 ticks.
            EXPECT_FALSE(pieceOf("QueryPrimary").visible);
            running.call("FirePrimary");
            EXPECT_TRUE(pieceOf("QueryPrimary").visible);
            running.ticks(5);
            EXPECT_FALSE(pieceOf("QueryPrimary").visible);

            running.call("TargetCleared", {0});
            running.ticks(200);
            EXPECT_EQ(pieceOf("AimFromPrimary").angle[1], 0);
        }
}

TEST(UnitScripts, WalkersStrideAndStand) {
    for (const char* name : {"tarcmd", "scrcmd"}) {
        RunningUnit walker(name);
        walker.call("StartMoving");
        std::int32_t forwards = 0, backwards = 0;
        for (int tick = 0; tick < 60; ++tick) {
            walker.ticks(1);
            // Angles wrap at 65536, and the cast makes the upper half negative: 62536 becomes
            // -3000. Without it a forward swing would count as a huge backward one.
            const std::int32_t thigh = static_cast<std::int16_t>(walker.piece("lthigh").angle[0]);
            forwards = std::min(forwards, thigh), backwards = std::max(backwards, thigh);
        }
        EXPECT_LT(forwards, -3000);
        EXPECT_GT(backwards, 2000);
        walker.call("StopMoving");
        walker.ticks(60);
        EXPECT_EQ(walker.piece("lthigh").angle[0], 0);
    }
}

TEST(UnitScripts, WorksOpenTheYardAndCloseItWhenItIsEmpty) {
    constexpr std::int32_t readyToBuild = 5, yardOpen = 18, clearTheYard = 19;
    for (const char* name : {"tarfac", "scrfac"}) {
        RunningUnit works(name);
        works.call("Activate");
        EXPECT_EQ(works.world.facts[yardOpen], 0) << "the doors are still shut";
        works.ticks(90);
        EXPECT_EQ(works.world.facts[yardOpen], 1);
        EXPECT_EQ(works.world.facts[readyToBuild], 1);
        EXPECT_EQ(works.file.pieces.at(static_cast<std::size_t>(works.ask("QueryBuildInfo"))), "pad");

        // From here value 18 cannot return to 0. The script must go on asking for a clear yard and
        // keep its doors open until the block is lifted below.
        works.world.yardBlocked = true;
        works.call("Deactivate");
        works.ticks(90);
        EXPECT_EQ(works.world.facts[readyToBuild], 0);
        EXPECT_EQ(works.world.facts[clearTheYard], 1);
        EXPECT_NE(works.piece("doorl").angle[2], 0) << "closes on whoever stands there";
        works.world.yardBlocked = false;
        works.ticks(120);
        EXPECT_EQ(works.world.facts[yardOpen], 0);
        EXPECT_EQ(works.world.facts[clearTheYard], 0);
        EXPECT_EQ(works.piece("doorl").angle[2], 0);
    }
}

TEST(UnitScripts, BargesLiftTheirCargoAboardAndAshore) {
    constexpr std::int32_t busy = 6, unit = 77;
    for (const char* name : {"tarbar", "scrbar"}) {
        RunningUnit barge(name);
        EXPECT_EQ(cob::transportBoomReach(barge.file), 160);
        const auto hook = static_cast<std::int32_t>(std::ranges::find(barge.file.pieces, "hook") -
                                                    barge.file.pieces.begin());
        barge.world.facts[12] = 0x4000;  // everything lies on its left
        barge.call("TransportPickup", {unit, 0});
        barge.ticks(1);  // it measures the distance first
        EXPECT_EQ(barge.world.facts[busy], 1);
        barge.ticks(150);
        EXPECT_EQ(barge.world.facts[busy], 0);
        barge.call("TransportDrop", {unit, 0});
        barge.ticks(150);
        EXPECT_EQ(barge.world.facts[busy], 0);
        // Pickup hangs the unit on the hook and then on piece -1; the drop takes it back on the
        // hook before letting go. The order matters, as cargo is a log and not a set.
        const std::vector<std::pair<std::int32_t, std::int32_t>> way{
            {unit, hook}, {unit, -1}, {unit, hook}, {unit, World::dropped}};
        EXPECT_EQ(barge.world.cargo, way);
    }
    for (const char* name : {"tartrn", "scrtrn"}) {
        const RunningUnit carrier(name);
        EXPECT_EQ(carrier.file.pieces.at(static_cast<std::size_t>(cob::queryTransportPiece(carrier.file))),
                  "claw");
    }
}

}  // namespace
}  // namespace vh::demo
