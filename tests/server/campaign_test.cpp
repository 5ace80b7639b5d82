// The demo's missions and its scenario, played by commands alone against the server's computer player.

#include "data/archives/installation.h"
#include "server/referee/referee.h"
#include "sim/combat/hits.h"
#include "sim/commands/commands.h"
#include "sim/core/cells.h"
#include "sim/planes/build_site.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/mission_setup.h"
#include "sim/setup/room_match.h"
#include "sim/units/units.h"
#include "sim/world/world.h"
#include "tests/support/data_set.h"
#include "tests/support/server/rig.h"
#include "tests/support/temp_folder.h"

#include <deque>
#include <gtest/gtest.h>

namespace vh::srv {
namespace {

using net::Cmd;
using sim::Unit;

struct Site {
    std::string type;
    float cellX, cellZ;
};

// The first seat of a match. It sees its own World, which follows the referee's bundles as a client's does.
class Seat {
  public:
    explicit Seat(MatchPlan plan) : referee((plan.installation = data, plan)) {
        sim::MatchConfig config = net::matchConfigFor(plan.options, plan.seats, plan.seed, false);
        config.dataSet = &data->files;
        config.mapName = "maps/" + plan.map + ".tnt";
        if (plan.mission.empty()) sim::setupMatch(world, data->types, config);
        else sim::setupMission(world, data->types, data->files, plan.mission);
    }

    std::vector<const Unit*> units(int owner, const std::string& type = "") const {
        std::vector<const Unit*> found;
        for (const Unit& unit : world.roster.units)
            if (unit.owner == owner && unit.alive() && !unit.underConstruction &&
                unit.type->name.ends_with(type))
                found.push_back(&unit);
        return found;
    }

    net::Command& order(const Unit* unit, Cmd type, float x = 0, float z = 0) {
        return commands.emplace_back(net::Command{.type = type, .unit = unit->id, .x = x, .z = z});
    }
    void send(const Unit* unit, Cmd type, const Unit* to) {
        order(unit, type, to->x.toFloat(), to->z.toFloat());
    }
    void holdFire(const Unit* unit) { order(unit, Cmd::Stance).param = sim::stance::holdsFire; }

    // Builds the next of the sites when the builder has nothing to do. Returns true when all of them stand.
    bool develop(const std::string& builderType, std::deque<Site>& sites) {
        const std::vector<const Unit*> builders = units(0, builderType);
        if (builders.empty() || !builders[0]->orders.empty()) return sites.empty() && builders.empty();
        if (sites.empty()) return true;
        buildNear(builders[0], sites.front());
        sites.pop_front();
        return false;
    }

    void produce(const std::string& type) {
        for (const Unit* const factory : units(0, "fac"))
            if (factory->factory.productionQueue.empty()) order(factory, Cmd::Train).setTypeName(type);
    }

    // Once so many have gathered, all that are idle go for the target.
    void attack(const std::string& type, std::size_t wave, const std::vector<const Unit*>& targets) {
        const std::vector<const Unit*> army = units(0, type);
        if (army.size() < wave || targets.empty()) return;
        for (const Unit* const unit : army)
            if (unit->orders.empty()) order(unit, Cmd::Attack).param = targets.front()->id;
    }

    // Gives orders once a second until the match is decided. Returns the outcome.
    int play(const std::function<void()>& think, std::uint32_t mostSeconds = 30 * 60) {
        while (outcome() == 0 && world.clock.tick < mostSeconds * 30) {
            if (world.clock.tick % 30 == 0) think();
            tick();
        }
        EXPECT_EQ(referee.standing().missionOutcome, sim::missionOutcome(world));
        EXPECT_EQ(referee.standing().decided, sim::hasScenarioOutcomes(world));
        return outcome();
    }

  private:
    int outcome() const { return sim::missionOutcome(world) + sim::scenarioOutcome(world, 0); }

    void buildNear(const Unit* builder, const Site& site) {
        for (int ring = 0; ring < 12; ++ring)
            for (int step = 0; step < (2 * ring + 1) * (2 * ring + 1); ++step) {
                const float x = (site.cellX + step % (2 * ring + 1) - ring) * 16;
                const float z = (site.cellZ + step / (2 * ring + 1) - ring) * 16;
                if (sim::canPlaceOrder(world, data->types.find(site.type), x, z, 0, builder->id))
                    return order(builder, Cmd::Build, x, z).setTypeName(site.type);
            }
    }

    // A copy joins in the middle of a mission's countdown, or early in a scenario, as after a jump in a
    // replay.
    void tick() {
        TickInput input;
        input.tick = world.clock.tick;
        input.commands = std::exchange(commands, {});
        input.wantHash = input.tick % 300 == 0;
        const TickResult result = referee.play(std::move(input));
        net::Reader reader{ByteView(result.bundle)};
        net::Bundle bundle;
        std::uint32_t number = 0;
        ASSERT_TRUE(net::getBundle(reader, number, bundle, false));
        for (sim::World* const each : {&world, copy.get()}) {
            if (!each) continue;
            for (const net::Command& command : bundle.commands)
                sim::applyCommand(*each, data->types, command);
            each->tick();
            if (result.stateHash || (copy && outcome() != 0)) {
                ASSERT_EQ(each->stateHash(), result.stateHash.value_or(world.stateHash()));
            }
        }
        const bool joins = world.scripts.mission ? world.scripts.mission->countdown == 2 : number == 45;
        if (joins && !copy) {
            copy = std::make_unique<sim::World>();
            copy->restoreFrom(*world.keyframe());
        }
    }

    std::shared_ptr<const DataSet> data = test::demoData();
    Referee referee;
    sim::World world;
    std::unique_ptr<sim::World> copy;
    std::vector<net::Command> commands;
};

MatchPlan mission(const std::string& file) {
    MatchPlan plan;
    plan.mission = file + ".ota:0";
    return plan;
}

MatchPlan tollGate() {
    MatchPlan plan;
    plan.map = "tollgate";
    plan.options.mapScenario = 1;
    plan.seats[0].kind = net::SeatKind::Human;
    plan.seats[1] = {
        .kind = net::SeatKind::Ai, .side = 1, .team = 1, .aiLevel = net::AiLevel::Easy, .name = {}};
    return plan;
}

TEST(Campaign, TheServersOwnMapFolderDoesNotChangeAMission) {
    MatchPlan plan = mission("tarn01");
    plan.installation = test::demoData();
    const auto firstHash = [&plan] {
        Referee referee(plan);
        TickInput input;
        input.wantHash = true;
        return referee.play(std::move(input)).stateHash.value();
    };
    const std::uint64_t asThePlayersSeeIt = firstHash();

    const test::TempFolder own;
    for (const std::string& path : plan.installation->files.list("features"))
        own.write("Maps/" + path, "[nothing]{}");
    const std::filesystem::path before = hpi::userMapRoot();
    hpi::setUserMapRoot(own.path);
    plan.installation = loadInstallation(test::demoInstallation());
    hpi::setUserMapRoot(before);
    EXPECT_EQ(firstHash(), asThePlayersSeeIt);
}

TEST(Campaign, ThePlayerCommandsAllHisUnitsFromTheStart) {
    for (const char* const file : {"tarn01", "tarn02", "scree01", "scree02"}) {
        Seat me(mission(file));
        me.play([] {}, 1);
        for (const Unit* const unit : me.units(0)) EXPECT_TRUE(unit->selectable) << file << unit->type->name;
    }
}

TEST(Campaign, ThereIsABellToTakeWhenTheReeveHasDiedBesideOne) {
    const std::shared_ptr<const DataSet> data = test::demoData();
    sim::World world;
    ASSERT_TRUE(sim::setupMission(world, data->types, data->files, "scree02"));
    const sim::UnitType* const bell = data->types.find("targeo");
    const auto bells = [&] {
        return std::ranges::count_if(world.roster.units,
                                     [&](const Unit& unit) { return unit.type == bell && unit.alive(); });
    };
    const Unit& target = *std::ranges::find(world.roster.units, bell, &Unit::type);
    const std::ptrdiff_t before = bells();
    const int reeve = sim::units::spawn(world, data->types.find("tarcmd"), target.x.toFloat() + 80,
                                        target.z.toFloat(), {}, target.owner, true);
    sim::combat::vhDamageRecord(world, nullptr, *world.unit(reeve), sim::combat::fatalDamage,
                                sim::combat::damage_kind::weapon);
    for (int tick = 0; tick < 300; ++tick) world.tick();
    EXPECT_EQ(bells(), before - 1);
    EXPECT_EQ(sim::missionOutcome(world), 0);
}

TEST(Campaign, DrySeasonIsWonWithALanternAndAWalk) {
    Seat me(mission("tarn01"));
    std::deque<Site> sites = {{"tarrad", 22, 82}};
    const auto think = [&] {
        if (me.develop("cmd", sites))
            for (const Unit* const reeve : me.units(0, "cmd")) me.order(reeve, Cmd::AttackMove, 1200, 300);
    };
    EXPECT_EQ(me.play(think), sim::verdict::won);
}

TEST(Campaign, TheUpperLockIsWonWithArtillery) {
    Seat me(mission("tarn02"));
    std::deque<Site> sites = {{"tarmex", 36, 114}, {"tarmex", 44, 96}};
    const auto think = [&] {
        me.develop("eng", sites);
        me.produce("tarart");
        me.attack("art", 5, me.units(1, "hvy"));
    };
    EXPECT_EQ(me.play(think), sim::verdict::won);
}

TEST(Campaign, LooseGroundIsWonWithWalkers) {
    Seat me(mission("scree01"));
    std::deque<Site> sites = {{"scrmex", 84, 14}, {"scrsol", 76, 10}, {"scrmex", 66, 14},
                              {"scrfac", 84, 24}, {"scrmex", 84, 36}, {"scrsol", 70, 8}};
    const auto think = [&] {
        me.develop("cmd", sites);
        me.produce("scrwlk");
        me.attack("wlk", 8, me.units(1));
    };
    EXPECT_EQ(me.play(think), sim::verdict::won);
}

TEST(Campaign, UnderminedIsWonWithTanksThatSpareTheBell) {
    Seat me(mission("scree02"));
    std::deque<Site> sites = {{"scrmex", 20, 24}, {"scrsol", 26, 20}, {"scrmex", 42, 20}, {"scrfac", 28, 34},
                              {"scrmex", 36, 42}, {"scrsol", 32, 18}, {"scrsol", 20, 30}};
    const auto think = [&] {
        const bool developed = me.develop("cmd", sites);
        me.produce("scrtnk");
        std::vector<const Unit*> armed = me.units(1);
        std::erase_if(armed,
                      [](const Unit* unit) { return unit->type->weapons.empty() || unit->type->canFly; });
        std::ranges::sort(armed, {}, [](const Unit* unit) { return unit->x + unit->z; });
        me.attack("tnk", 10, armed);
        if (!developed || !me.units(1, "cmd").empty() || !me.units(1, "lit").empty()) return;
        for (const Unit* const unit : me.units(0)) me.holdFire(unit);
        for (const Unit* const gaffer : me.units(0, "cmd"))
            for (const Unit* const bell : me.units(1, "geo")) me.order(gaffer, Cmd::Capture).param = bell->id;
    };
    EXPECT_EQ(me.play(think), sim::verdict::won);
}

TEST(Campaign, TollGateIsWonAtTheGate) {
    Seat me(tollGate());
    std::deque<Site> sites = {{"tarfac", 70, 24}, {"tarmex", 74, 16}, {"tarsol", 64, 14}, {"tarmex", 54, 16}};
    const auto think = [&] {
        me.develop("cmd", sites);
        me.produce("tartnk");
        for (float x = 940; const Unit* const tank : me.units(0, "tnk"))
            if (x += 20; tank->orders.empty() && tank->z.floorInt() < 900) me.order(tank, Cmd::Move, x, 940);
    };
    EXPECT_EQ(me.play(think), sim::verdict::won);
}

TEST(Campaign, EverythingIsLostByWalkingUpToTheGunsWithoutFiring) {
    for (const MatchPlan& plan :
         {mission("tarn01"), mission("tarn02"), mission("scree01"), mission("scree02"), tollGate()}) {
        Seat me(plan);
        const auto think = [&] {
            const std::vector<const Unit*> towers =
                me.units(1, plan.mission.starts_with("tarn02") ? "hvy" : "lit");
            for (const Unit* const unit : me.units(0)) {
                me.holdFire(unit);
                if (unit->type->maxVelocity <= sim::Fixed()) {
                    if (unit->hits.selfDestructTimer == -1) me.order(unit, Cmd::SelfDestruct);
                } else if (!towers.empty() && (unit->orders.empty() || unit->orders.back().guard)) {
                    me.send(unit, Cmd::Move, towers.front());
                }
            }
        };
        EXPECT_EQ(me.play(think), sim::verdict::lost) << plan.mission << plan.map;
    }
}

}  // namespace
}  // namespace vh::srv
