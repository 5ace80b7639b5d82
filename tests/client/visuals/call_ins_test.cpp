#include "client/visuals/call_ins.h"

#include "client/art/game_art.h"
#include "client/visuals/cob_cache.h"
#include "client/visuals/features.h"
#include "client/visuals/notices.h"
#include "demo/writers/script.h"
#include "tests/support/client/captured_match.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

struct Function {
    const char* name;
    int arguments = 0;
};
constexpr Function functions[] = {
    {"StartMoving"},     {"StopMoving"},   {"MoveRate2"},    {"MoveRate3"},        {"TurnDirection", 1},
    {"BeginFlight"},     {"BeginLanding"}, {"EndTransport"}, {"StartCloaking"},    {"StopCloaking"},
    {"Activate"},        {"Deactivate"},   {"StopBuilding"}, {"StartBuilding", 1}, {"Killed", 1},
    {"AimSecondary", 2}, {"FirePrimary"},  {"RockUnit", 2},  {"HitByWeapon", 2},   {"WindChange", 2}};

// Each function reports its number and its arguments by setting values.
std::shared_ptr<const cob::File> reportingScript() {
    demo::Script script;
    for (const Function& function : functions)
        script.function(function.name, [&] {
            std::vector<demo::Variable> arguments;
            for (int i = 0; i < function.arguments; ++i) arguments.push_back(script.local());
            script.set(demo::Fact{0}, static_cast<std::int32_t>(&function - functions));
            for (const demo::Variable argument : arguments) script.set(demo::Fact{1}, argument);
        });
    return std::make_shared<const cob::File>(cob::load(script.write(), "reporter"));
}

struct CallIns : testing::Test {
    CallIns() {
        anim.vm.setHook = [this](std::int32_t what, std::int32_t value) {
            log += " " + (what == 0 ? functions[value].name : std::to_string(value));
        };
        type.maxVelocity = sim::Fixed::fromInt(1);
        unit.type = &type;
    }
    std::string heard() { return std::exchange(log, {}).erase(0, 1); }
    std::string changes() {
        callChanges(match.moment(), features, unit, anim);
        return heard();
    }

    test::CapturedMatch match;
    test::Surface surface{8, 8};
    GameArt art{surface.gpu, match.data.vfs};
    Features features{art, match.ground};
    tdo::Model model;
    CobCache cache{reportingScript(), model};
    Anim anim{1, cache};
    sim::UnitType type;
    UnitR unit;
    std::string log;
};

TEST_F(CallIns, EachChangeIsToldOnceAndNothingAfterTheDeath) {
    const std::pair<std::function<void()>, std::string> steps[] = {
        {[&] { unit.turnRate = 181; }, ""},
        {[&] { unit.moveRate = 2, unit.turnRate = -400; }, "TurnDirection -2 StartMoving MoveRate2"},
        {[&] { unit.moveRate = 3, unit.turnRate = -900; }, "MoveRate3"},
        {[&] { unit.moveRate = 0, unit.cloaked = true; }, "StopMoving StartCloaking"},
        {[&] { type.onOffable = true; }, "Activate"},
        {[&] { unit.deadSeconds = 0, unit.deathSeverity = 40, unit.cloaked = false; }, "Killed 40"}};
    for (const auto& [change, expected] : steps) {
        change();
        EXPECT_EQ(changes(), expected);
        EXPECT_EQ(changes(), "");
    }
    EXPECT_TRUE(anim.halted);
}

TEST_F(CallIns, ABuilderTurnsItsArmToTheSiteOnlyOnceItWorks) {
    type.builder = true;
    unit.helpTarget = match.add("tarsol", 608, 512, 0, false);
    match.run(0);
    unit.x = match.unit(unit.helpTarget).x - 100;
    unit.z = match.unit(unit.helpTarget).z;
    unit.script.heading = 0x8000;  // It faces south, and the site is to the east.
    EXPECT_EQ(changes(), "");
    unit.working = true;
    EXPECT_EQ(changes(), "StartBuilding 16384");
    unit.helpTarget = 0;
    EXPECT_EQ(changes(), "StopBuilding");
}

TEST_F(CallIns, AFactoryOpensForItsProductAlsoWhenItsQueueIsSecret) {
    type.maxVelocity = {};
    unit.buildTarget = 5;
    EXPECT_EQ(changes(), "Activate StartBuilding 0");
    unit.buildTarget = 6;
    EXPECT_EQ(changes(), "StopBuilding StartBuilding 0");
    unit.buildTarget = 0;
    EXPECT_EQ(changes(), "StopBuilding Deactivate");
}

TEST_F(CallIns, WeaponsAimFireAndRock) {
    using Kind = sim::RetailWeaponAnimation::Kind;
    const std::pair<sim::RetailWeaponAnimation, std::string> cases[] = {
        {{Kind::Aim, 1, 60000, 7}, "AimSecondary 60000 7"},
        {{Kind::Aim, 3}, ""},
        {{Kind::Fire, 0, 0}, "FirePrimary RockUnit -800 0"},
        {{Kind::Fire, 3, 16384}, "RockUnit 0 -800"},
        {{Kind::Hit, 0, 0}, "HitByWeapon 400 0"}};
    for (const auto& [event, expected] : cases) {
        callWeapon(anim, event);
        EXPECT_EQ(heard(), expected);
    }
}

TEST_F(CallIns, ATakeOffOrLandingIsPlayedOnceWhetherItsCountOrItsStateComesFirst) {
    const struct {
        bool inFlight;
        int takeoffs, landings;
        std::string expected;
    } steps[] = {{false, 1, 0, "BeginFlight"},
                 {true, 1, 0, ""},
                 {true, 1, 1, "EndTransport BeginLanding"},
                 {false, 1, 1, ""},
                 {true, 1, 1, "BeginFlight"},
                 {false, 1, 1, "BeginLanding"},
                 {true, 3, 1, "BeginFlight BeginFlight"}};
    for (const auto& step : steps) {
        callFlight(anim, {0, 1, step.inFlight, step.takeoffs, step.landings}, true);
        EXPECT_EQ(heard(), step.expected) << &step - steps;
    }
}

TEST(Notices, CountASelfDestructionDownUntilAnotherTakesItsPlace) {
    test::CapturedMatch match;
    const std::int32_t tank = match.add("tartnk", 500, 500);
    match.outbox.pendingCommands.push_back({.type = net::Cmd::SelfDestruct, .unit = tank});
    match.control.selfDestruct = {{tank}, 1};
    match.messages.postNotice("SELF-DESTRUCT IN 5...", 0.1F);
    match.run(70);
    ageNotices(match.frame(), match.control, match.messages, 1);
    EXPECT_EQ(match.messages.notice, "SELF-DESTRUCT IN 3...");
    EXPECT_GT(match.messages.noticeSeconds, 0);

    match.messages.postNotice("GAME SPEED", 1);
    ageNotices(match.frame(), match.control, match.messages, 0);
    EXPECT_TRUE(match.control.selfDestruct.units.empty());
}

}  // namespace
}  // namespace vh::client
