#include "client/scene/unit_place.h"
#include "client/visuals/impacts.h"
#include "client/visuals/poses.h"
#include "client/visuals/unit_candidates.h"
#include "data/archives/installation.h"
#include "sim/combat/corpses.h"
#include "sim/planes/features.h"
#include "sim/world/world.h"
#include "tests/support/data_set.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

// From the World to what the scene would draw, with the demo's own models and scripts.
namespace vh::client {
namespace {

struct CosmeticStep : testing::Test {
    void send(net::Cmd type, std::int32_t unit, float x = 0, float z = 0, std::string_view typeName = "") {
        net::Command command{.type = type, .unit = unit, .param = 1, .x = x, .z = z};
        command.setTypeName(typeName);
        local.view->outbox.pendingCommands.push_back(command);
    }
    bool within(int frames, const std::function<bool()>& state) {
        for (; frames > 0 && !state(); --frames) local.play(1);
        return state();
    }
    const cob::PieceState& piece(std::int32_t id, std::string_view name) {
        return *pieceFor(visuals.anim(id)->pose(), name);
    }

    test::Surface surface{640, 480};
    test::LocalView local{surface.gpu, surface.clock};
    UnitVisuals& visuals = local.stage().visuals;
    Effects& effects = local.stage().effects;
};

TEST_F(CosmeticStep, AWalkerSwingsItsLegsOnlyWhileItWalks) {
    const std::int32_t walker = local.add("tarwlk", 400, 400);
    send(net::Cmd::Move, walker, 520, 400);
    local.play(3);
    EXPECT_TRUE(within(90, [&] { return piece(walker, "lthigh").angle[0] != 0; }));
    local.play(300);
    EXPECT_EQ(piece(walker, "lthigh").angle[0], 0);
}

TEST_F(CosmeticStep, AFightGivesExplosionsSmokeAndAWreckAndLeavesNothingInTheAir) {
    const std::int32_t tank = local.add("tartnk", 400, 400), victim = local.add("screng", 540, 400, 1);
    const auto atVictim = [](const EffectRun& run) { return std::hypot(run.x - 540, run.z - 400) < 40; };
    ASSERT_TRUE(within(600, [&] { return std::ranges::any_of(effects.effectRuns, atVictim); }));
    const Moment m = local.view->moment();
    EXPECT_GT(pieceWorldFx(m, visuals, *m.frame.unit(tank), "flare").value().x, 410) << "the gun points east";
    EXPECT_TRUE(within(900, [&] { return effects.unitSmoke.contains(victim); }));
    ASSERT_TRUE(within(900, [&] { return local.frame().unit(victim)->corpseShown; }));
    local.play(300);
    EXPECT_NE(*visuals.modelName(victim), "screng");
    EXPECT_TRUE(effects.effectRuns.empty() && effects.lightFlashes.empty() && effects.unitSmoke.empty() &&
                effects.detachedPieces.empty() && effects.hitMarks.empty());

    resetDisplay(*local.view);
    local.play(1);
    EXPECT_NE(*visuals.modelName(victim), "screng");
    EXPECT_TRUE(effects.detachedPieces.empty()) << "it does not die again";
}

TEST(Remains, WithoutAModelNeverLookAlive) {
    const struct {
        const char* keys;
        bool picture;
    } cases[] = {{"filename=corpses; seqname=screng_dead;", true},
                 {"filename=corpses; seqname=screng_dead; object=missing;", true},
                 {"object=missing;", false}};
    for (const auto& [keys, picture] : cases) {
        const std::string corpse =
            "[screng_dead] { footprintx=2; footprintz=2; blocking=1; " + std::string(keys) + " }";
        hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
        data.modOverlay = std::make_shared<const hpi::FileMap>(
            hpi::FileMap{{"features/corpses/eng.tdf", Bytes(corpse.begin(), corpse.end())}});
        test::Surface surface{640, 480};
        test::LocalView local(surface.gpu, surface.clock, "plainfield", test::matchOf(2), {},
                              std::move(data));
        const std::int32_t victim = local.add("screng", 540, 400);
        local.play(2);
        sim::Unit& unit = *local.world().unit(victim);
        unit.health = sim::Fixed();
        unit.death.deathCause = sim::death_cause::killed;
        for (int i = 0; i < 300 && !local.frame().unit(victim)->corpseShown; ++i) local.play(1);
        local.play(2);
        const UnitVisuals& visuals = local.stage().visuals;
        EXPECT_EQ(visuals.remainsPicture(victim) != nullptr, picture) << keys;
        EXPECT_EQ(visuals.burntOut(victim), !picture) << keys;
    }
}

TEST_F(CosmeticStep, TheWreckOfAnAircraftLiesLevelOnTheGroundBelow) {
    const std::int32_t plane = local.add("tarftr", 400, 400);
    send(net::Cmd::Move, plane, 700, 500);
    local.play(2);
    ASSERT_TRUE(within(300, [&] { return isAirborne(visuals, *local.frame().unit(plane)); }));
    sim::Unit& victim = *local.world().unit(plane);
    victim.health = sim::Fixed();
    victim.death.deathCause = sim::death_cause::killed;
    ASSERT_TRUE(within(200, [&] { return local.frame().unit(plane)->corpseShown; }));

    const Moment m = local.view->moment();
    const UnitR& wreck = *m.frame.unit(plane);
    EXPECT_FALSE(isAirborne(visuals, wreck));
    EXPECT_NEAR(unitFoot(m, visuals, wreck).y, m.projectGround(wreck.point()).y, 1);
    EXPECT_NEAR(m.drawnPoint(wreck).z, wreck.z - m.ground.terrainLift(wreck.point()), 1);
    EXPECT_EQ(bodyAttitude(m, visuals, wreck).roll, 0);
}

TEST_F(CosmeticStep, AnArmyRegistersInStepsAndItsDebrisIsBounded) {
    std::vector<std::int32_t> army;
    for (int i = 0; i < 100; ++i)
        army.push_back(local.add("tartnk", 300.0F + i % 10 * 36, 300.0F + i / 10 * 36));
    local.play(2);
    EXPECT_FALSE(visuals.pickReady());
    local.play(1);
    EXPECT_TRUE(visuals.pickReady());

    for (const std::int32_t tank : army) send(net::Cmd::SelfDestruct, tank);
    ASSERT_TRUE(within(400, [&] { return !effects.detachedPieces.empty(); }));
    EXPECT_EQ(std::ranges::count_if(effects.detachedPieces, &DetachedPiece::fragment), 300);
    EXPECT_LE(effects.detachedPieces.size(), 400U);
    const auto isRight = [&](std::int32_t tank) {  // Some leave wrecks.
        return visuals.registered(tank) == (local.frame().unit(tank) != nullptr);
    };
    EXPECT_TRUE(
        within(900, [&] { return effects.detachedPieces.empty() && std::ranges::all_of(army, isRight); }));
}

TEST_F(CosmeticStep, ABuilderSpraysAtItsSiteAndAProductLeavesItsFactoryInFull) {
    const std::int32_t builder = local.add("tareng", 400, 400);
    send(net::Cmd::Build, builder, 496, 400, "tarsol");
    ASSERT_TRUE(within(300, [&] { return !effects.nanoDots.empty(); }));
    EXPECT_NEAR(effects.nanoDots[0].pos[0], local.frame().unit(builder)->x, 30);
    EXPECT_NEAR(effects.nanoDots[0].at(100000)[0], 496, 24);
    send(net::Cmd::Stop, builder);

    const std::int32_t factory = local.add("tarfac", 704, 704);
    send(net::Cmd::Train, factory, 0, 0, "tarsct");
    local.play(60);
    EXPECT_TRUE(within(200, [&] { return !effects.nanoDots.empty(); }));
    const std::int32_t product = local.frame().unit(factory)->buildTarget;
    ASSERT_TRUE(within(2000, [&] { return !local.frame().unit(product)->underConstruction; }));
    EXPECT_FALSE(within(60, [&] { return visuals.birthProgress(product) < 1; }));
}

TEST_F(CosmeticStep, AfterAJumpBuildingsStandAsTheyStoodAlsoWhileTimeStandsStill) {
    const std::int32_t panel = local.add("tarsol", 400, 400);
    local.play(2);
    const auto pose = [&] {
        std::vector<std::array<float, 3>> angles;
        for (const cob::PieceState& piece : visuals.anim(panel)->vm.pieces()) angles.push_back(piece.angle);
        return angles;
    };
    const auto folded = pose();
    local.play(300);
    const auto unfolded = pose();
    ASSERT_NE(folded, unfolded);
    resetDisplay(*local.view);
    local.view->viewer.paused = true;
    local.play(1);
    EXPECT_EQ(pose(), unfolded);
}

TEST_F(CosmeticStep, ATreeBurnsSmokesAndIsReplacedAlsoAcrossAReset) {
    Features& features = local.stage().features;
    local.play(1);
    const auto found = std::ranges::find_if(features.all(), &FeatureInst::sways);
    ASSERT_NE(found, features.all().end());
    const FeatureInst before = *found;
    const auto tree = [&] { return features.featureBySimId(before.id); };

    sim::corpses::igniteFeature(local.world(), *sim::features::feature(local.world(), before.id));
    ASSERT_TRUE(within(20, [&] { return effects.featureSmoke.contains(before.id); }));
    EXPECT_TRUE(featureSprite(local.view->moment(), *tree(), 0).burnOrDie);
    ASSERT_TRUE(within(900, [&] { return !tree()->burning; }));
    EXPECT_NE(tree()->art, before.art);

    resetDisplay(*local.view);
    local.play(1);
    EXPECT_NE(tree()->art, before.art);
    EXPECT_FALSE(tree()->sways);
}

TEST_F(CosmeticStep, AFireShowsWhereTicksHaveNoRestBetweenThemAndNoFrameWaitsForOne) {
    GameView& view = *local.view;
    const Features& features = local.stage().features;
    local.play(1);
    const auto found = std::ranges::find_if(features.all(), &FeatureInst::sways);
    ASSERT_NE(found, features.all().end());
    const std::int32_t tree = found->id;
    sim::corpses::igniteFeature(local.world(), *sim::features::feature(local.world(), tree));

    constexpr int ticks = 5, framesInATick = 3;
    std::atomic<int> frames = 0;
    for (int tick = 1; tick <= ticks; ++tick)
        view.driver.queue({.bundle = {},
                           .viewerFacts = view.viewer.facts(),
                           .afterTick = [&frames, last = tick * framesInATick](const sim::World&) {
                               while (frames < last) std::this_thread::yield();
                           }});
    view.driver.startSimThread();
    for (; frames < ticks * framesInATick; ++frames) {
        present(view);
        cosmeticStep(view, 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    EXPECT_TRUE(features.featureBySimId(tree)->burning);
    view.driver.stopSimThread(SimDriver::Stop::Drain);
}

// A wreck may come down on a boulder that is still breaking.
TEST_F(CosmeticStep, WhatLiesWhereSomethingElseWasBreakingStaysInThePicture) {
    sim::World& world = local.world();
    Features& features = local.stage().features;
    const auto breaking = std::ranges::find_if(world.terrain.features, [&](const sim::Feature& feature) {
        return feature.type >= 0 && world.terrain.featTypes[feature.type].dieTicks > 2;
    });
    ASSERT_NE(breaking, world.terrain.features.end());
    sim::Feature heap = *breaking;
    sim::features::destroyFeature(world, *breaking);
    local.play(1);
    ASSERT_TRUE(sim::features::addFeature(world, heap));
    local.play(1);
    EXPECT_TRUE(features.featureBySimId(heap.id)->drawn);
    sim::features::noteChange(world);
    local.play(1);
    EXPECT_TRUE(features.featureBySimId(heap.id)->drawn);
}

TEST_F(CosmeticStep, CandidatesHoldEveryUnitThatIsDrawnInTheBand) {
    for (int i = 0; i < 400; ++i) local.add("tarsol", 60.0F + i % 20 * 48, 60.0F + i / 20 * 48);
    local.play(1);
    local.lookAt({500, 500}, 4);
    const Moment m = local.view->moment();
    UnitCandidates candidates;
    const std::span<const std::uint32_t> found = candidates.unitCandidates(m, {0, 0, 400, 300});
    EXPECT_LT(found.size(), 200U);
    for (std::uint32_t entry = 0; entry < m.frame.liveUnits.size(); ++entry) {
        const ViewPoint drawn = m.projectGround(m.frame.liveUnits[entry]->point());
        const bool inBand = drawn.x >= 0 && drawn.x <= 400 && drawn.y >= 0 && drawn.y <= 300;
        EXPECT_TRUE(!inBand || std::ranges::binary_search(found, entry));
    }
}

TEST(Impacts, ThrowRingsAndSetTheGroundOnFireButNotWater) {
    test::Surface surface(640, 480);
    test::LocalView local(surface.gpu, surface.clock, "broadlevels");
    Effects& effects = local.stage().effects;
    sim::Weapon bomb;
    bomb.areaOfEffect = 200;
    bomb.look.leavesFlame = true;
    bomb.look.rings = {3, {"fx:explosion", "fx:nothing", "fx:explosion"}, 0.5F, 1, 100};
    constexpr WorldPoint land{900, 960}, pond{2528, 1344};
    const Moment m = local.view->moment();
    ASSERT_TRUE(m.ground.isWater(pond) && !m.ground.isWater(land));
    for (const WorldPoint place : {land, pond}) {
        QueuedHit queued;
        queued.hit.hitX = place.x;
        queued.hit.hitZ = place.z;
        queued.hit.weapon = &bomb;
        queued.hit.showImpact = false;
        showHits({m, local.stage().art, effects}, {&queued, 1});
    }

    ASSERT_EQ(effects.rings.size(), 4U);
    const RingFx& later = effects.rings[1];
    EXPECT_EQ(std::tuple(later.start, later.radius, later.count), std::tuple(1, 100, 48));
    ASSERT_EQ(effects.effectRuns.size(), 1U);
    EXPECT_EQ(effects.effectRuns[0].x, land.x);
    local.play(55);
    EXPECT_EQ(effects.rings.size(), 2U);
    local.play(100);
    EXPECT_TRUE(effects.rings.empty() && effects.effectRuns.empty());
}

TEST(CosmeticStepOnThreads, GivesTheSamePosesAndDebrisAsOnOne) {
    test::Surface surface(64, 64);
    test::LocalView local(surface.gpu, surface.clock, "broadlevels");
    GameView& v = *local.view;
    v.viewer.revealAll = true;
    for (int i = 0; i < 1600; ++i) {
        const std::int32_t id = local.add("tarwlk", 1000.0F + i % 40 * 40, 1000.0F + i / 40 * 40);
        const net::Command order{.type = i % 50 == 0 ? net::Cmd::SelfDestruct : net::Cmd::Move,
                                 .unit = id,
                                 .param = 1,
                                 .x = 3000,
                                 .z = 3000};
        v.driver.applyLocal({&order, 1});
    }

    struct Display {
        Display(GameView& v, unsigned threads)
            : pool(threads), visuals(v.stage->art, effects, v.sound, pool) {
            visuals.resetDisplay();
        }
        ThreadPool pool;
        Effects effects;
        UnitVisuals visuals;
    } one(v, 1), four(v, 4);
    for (int tick = 0; tick < 200; ++tick) {
        v.driver.update(tickSeconds, v.viewer.facts());
        present(v);
        const TickEvents& events = v.snapshots.events.takeDue(local.frame().tick);
        for (Display* display : {&one, &four}) {
            display->visuals.registerUnits(v.moment());
            display->visuals.callIns(v.moment(), v.stage->features, events);
            display->visuals.animFrame(v.moment(), {}, tickSeconds);
        }
    }
    ASSERT_FALSE(one.effects.detachedPieces.empty());
    EXPECT_TRUE(std::ranges::equal(one.effects.detachedPieces, four.effects.detachedPieces, {},
                                   &DetachedPiece::vel, &DetachedPiece::vel));
    for (const UnitR* unit : local.frame().liveUnits)
        ASSERT_TRUE(std::ranges::equal(one.visuals.anim(unit->id)->vm.pieces(),
                                       four.visuals.anim(unit->id)->vm.pieces(), {}, &cob::PieceState::angle,
                                       &cob::PieceState::angle));
}

}  // namespace
}  // namespace vh::client
