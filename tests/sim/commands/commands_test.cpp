/*
 * Gives commands to small flat worlds and reads off what becomes of orders, settings and seats,
 * and what must be left untouched. Small helpers build a command for one unit or wrap one as a
 * template for a whole selection, and applyCommand carries it out at once, without a tick. The
 * match test goes further: it lets a first run write its commands as bytes and plays these again
 * with other numbers of workers, where the state hashes have to agree. An empty type registry
 * serves wherever no command names a type.
 */
#include "sim/commands/commands.h"

#include "data/archives/installation.h"
#include "sim/orders/queue.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "tests/sim/types/type_data.h"
#include "tests/support/data_set.h"
#include "tests/support/expected_digests.h"
#include "tests/support/flat_world.h"
#include "tests/support/new_state.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <numeric>
#include <set>

namespace vh::sim {
namespace {

using net::Cmd;
using net::Command;
using test::FlatWorld;

const TypeRegistry noTypes;

// The player is left at its default, so a test that acts for another seat sets it afterwards.
Command at(Cmd type, std::int32_t unit, float x, float z, std::uint8_t flags = 0) {
    return {.type = type, .unit = unit, .x = x, .z = z, .flags = flags, .order = nullptr};
}
Command set(Cmd type, std::int32_t unit, std::int32_t param, std::uint8_t flags = 0) {
    return {.type = type, .unit = unit, .param = param, .flags = flags, .order = nullptr};
}
// Takes the player from the template and keeps the members in the order given. They are not sorted
// here, although a selection out of order is refused.
Command forMany(Command single, net::OrderShape shape, std::vector<std::int32_t> members) {
    const auto order = std::make_shared<net::SelectionOrder>(
        net::SelectionOrder{.number = 1, .templateCommand = single, .shape = shape, .members = members});
    return {.type = Cmd::Selection, .player = single.player, .order = order};
}

std::vector<int> columns(const Unit& unit) {
    std::vector<int> found;
    for (const Order& order : unit.orders) found.push_back(orderPoint(order).x.floorInt());
    return found;
}

TEST(Commands, StandBehindBeforeOrInPlaceOfOthers) {
    using Columns = std::vector<int>;
    struct Step {
        const char* what;
        float x;
        std::uint8_t flags;
        Columns expected;
    };
    constexpr std::uint8_t takeBack = net::queueAppend | net::queueRemove;
    // The steps act on one queue, each on what the one before has left, so their order counts.
    // Taking back with nothing at the point adds an order instead: 200 is gone after the fourth
    // step and comes back with the fifth.
    const Step steps[] = {
        {"in front of none", 100, net::queueFront, {100}},
        {"behind", 200, net::queueAppend, {100, 200}},
        {"in front", 300, net::queueFront, {300, 100, 200}},
        {"taken back, from a point near by", 210, takeBack, {300, 100}},
        {"nothing to take back", 200, takeBack, {300, 100, 200}},
        {"the mark for taking back alone", 400, net::queueRemove, {300, 100, 200, 400}},
        {"taken back before it would go in front", 100, net::queueFront | net::queueRemove, {300, 200, 400}},
        {"in place of all", 500, net::queueReplace, {500}},
    };
    for (const bool flies : {false, true}) {
        FlatWorld flat;
        UnitType& type = flat.type("scout");
        type.canFly = flies;
        Unit& scout = flat.add(type, 600, 600);
        for (const Step& step : steps) {
            applyCommand(flat.world, noTypes, at(Cmd::Move, scout.id, step.x, 100, step.flags));
            EXPECT_EQ(columns(scout), step.expected) << step.what << (flies ? ", in the air" : "");
        }
    }
}

// The command names the cargo, but the order is the transport's.
TEST(Commands, ToLoadAUnitChangeTheQueueOfItsTransport) {
    FlatWorld flat;
    // The transport is held by reference while more units are added, so the list must not move to
    // new memory.
    flat.world.roster.units.reserve(8);
    UnitType& truck = flat.type("truck");
    truck.canLoad = true;
    truck.transportCapacity = truck.transportSize = 4;
    flat.type("cart").modelTop = 10 << 16;
    const Unit& transport = flat.add(truck, 100, 100);
    const std::int32_t first = flat.add(flat.type("cart"), 200, 100).id,
                       second = flat.add(flat.type("cart"), 300, 100).id,
                       foreign = flat.add(flat.type("cart"), 400, 100, 1).id;
    const auto load = [&](std::int32_t cargo, std::uint8_t flags, std::uint8_t player = 0) {
        Command command = set(Cmd::Load, cargo, transport.id, flags);
        command.player = player;
        applyCommand(flat.world, noTypes, command);
        std::vector<std::int32_t> cargos;
        for (const Order& order : transport.orders) cargos.push_back(order.targetId);
        return cargos;
    };
    using Ids = std::vector<std::int32_t>;
    constexpr std::uint8_t takeBack = net::queueAppend | net::queueRemove;
    EXPECT_EQ(load(first, net::queueReplace), (Ids{first}));
    EXPECT_EQ(load(second, net::queueFront), (Ids{second, first}));
    // Player 1 owns this cart but not the transport, so the command may not touch the queue.
    EXPECT_EQ(load(foreign, takeBack, 1), (Ids{second, first})) << "it belongs to somebody else";
    EXPECT_EQ(load(second, takeBack), (Ids{first}));
}

TEST(Commands, EndSomewhereHoweverManyComeAndWherever) {
    FlatWorld flat;
    Unit& tank = flat.add(flat.type("tank"), 600, 600);
    // 3000 commands arrive, half at the back and half at the front, and the queue stops at 1000
    // whichever end they want.
    for (const std::uint8_t flags : {net::queueAppend, net::queueFront})
        for (int i = 0; i < 1500; ++i)
            applyCommand(flat.world, noTypes, at(Cmd::Move, tank.id, 100, 100, flags));
    EXPECT_EQ(tank.orders.size(), 1000U);

    // Without flags each command replaces the full queue. Points off the map land on its edge,
    // here 0 or 1024, and a value that is no number ends at 0.
    for (const auto& [x, edge] : {std::pair{-1e30f, 0}, {1e30f, 1024}, {std::nanf(""), 0}}) {
        applyCommand(flat.world, noTypes, at(Cmd::Move, tank.id, x, 100));
        EXPECT_EQ(columns(tank), std::vector{edge}) << x;
    }
}

TEST(Commands, ToAFactoryAreForWhatItMakes) {
    FlatWorld flat;
    UnitType& type = flat.type("plant");
    type.maxVelocity = Fixed();
    type.builder = true;
    Unit& plant = flat.add(type, 600, 600);
    // The flags are 0, 1 and 2 and so give x 100, 200 and 300; the last goes in front, hence 300
    // as the first rally point.
    for (const std::uint8_t flags : {net::queueReplace, net::queueAppend, net::queueFront})
        applyCommand(flat.world, noTypes, at(Cmd::Move, plant.id, 100.0f * (flags + 1), 100, flags));
    ASSERT_EQ(plant.standing.rallyOrders.size(), 3U);
    EXPECT_EQ(plant.standing.rallyOrders.front().x, Fixed::fromInt(300));
    EXPECT_TRUE(plant.orders.empty());
}

TEST(Commands, ReachOnlyLivingUnitsOfTheirPlayer) {
    FlatWorld flat(3);
    flat.world.roster.playerLimit = 2;  // the third owns what belongs to nobody
    UnitType& type = flat.type("tank");
    type.onOffable = true;
    const std::int32_t foreign = flat.add(type, 100, 100, 1).id, nobodys = flat.add(type, 200, 100, 2).id,
                       dying = flat.add(type, 300, 100).id;
    flat.world.unit(dying)->deathAge = 0;
    flat.world.openTick();
    const std::uint64_t before = flat.world.stateHash();
    // Somebody else's unit, one of a seat beyond the limit, one that is dying, ids that name
    // nobody, and a player number far past the seats.
    for (const auto& [unit, player] : {std::pair{foreign, 0},
                                       {nobodys, 2},
                                       {nobodys, 0},
                                       {dying, 0},
                                       {0, 0},
                                       {-1, 0},
                                       {std::numeric_limits<std::int32_t>::max(), 0},
                                       {foreign, 255}})
        for (int number = 0; number < 256; ++number) {
            const auto verb = static_cast<Cmd>(number);
            if (verb == Cmd::ResourceSharing) continue;  // asks for no unit
            for (const std::uint8_t flags : {0, 1, 2, 5, 6}) {
                Command command = at(verb, unit, 500, 500, flags);
                command.player = static_cast<std::uint8_t>(player);
                command.param = 1;
                applyCommand(flat.world, noTypes, command);
            }
        }
    EXPECT_EQ(flat.world.stateHash(), before);
}

TEST(Commands, SetHowUnitsBehave) {
    FlatWorld flat;
    UnitType& type = flat.type("gunship");
    type.canFly = type.onOffable = type.hasStandingOrders = true;
    type.cloakCost = 1;
    type.orderMask = 3;
    Unit& ship = flat.add(type, 100, 100);
    const auto order = [&](const Command& command) { applyCommand(flat.world, noTypes, command); };

    order(set(Cmd::Cloak, ship.id, 1));
    EXPECT_TRUE(ship.sight.cloakWanted);
    order(set(Cmd::Activate, ship.id, 1));
    EXPECT_TRUE(ship.activated);
    order(set(Cmd::Squad, ship.id, -3));
    EXPECT_EQ(ship.squad, -3);
    order(set(Cmd::Stance, ship.id, 2));
    EXPECT_EQ(ship.standing.stance, 2);
    // The last argument picks the fire order here; the move order keeps what the stance before it
    // has set.
    order(set(Cmd::StandingOrder, ship.id, 1, 1));
    EXPECT_EQ(ship.standing.fireOrder, 1);
    EXPECT_EQ(ship.standing.moveOrder, 0) << "the stance's";
    order(set(Cmd::AutoRepair, ship.id, 1));
    EXPECT_TRUE(ship.flight.autoRepair);
}

TEST(Commands, DoNotDisturbUnitsThatCannotLeaveTheirWork) {
    FlatWorld flat;
    UnitType& type = flat.type("builder");
    type.builder = type.onOffable = true;
    const std::int32_t first = flat.add(type, 100, 100).id;
    Unit& damaged = flat.add(type, 200, 100);
    // Fetched only after the second unit is added, since adding can move the first.
    Unit& builder = *flat.world.unit(first);
    const auto order = [&](const Command& command) { applyCommand(flat.world, noTypes, command); };

    // With a type on repeat the builder counts as at work, so the switch is refused, while a move
    // still sets a rally point.
    builder.factory.repeatType = &type;
    order(set(Cmd::Activate, builder.id, 1));
    EXPECT_FALSE(builder.activated);
    order(at(Cmd::Move, builder.id, 300, 300));
    EXPECT_EQ(builder.standing.rallyOrders.size(), 1U) << "where its products go";
    order(at(Cmd::Stop, builder.id, 0, 0));
    EXPECT_FALSE(builder.factory.repeatType);

    damaged.flight.autoRepairSent = true;
    damaged.health = Fixed::fromInt(1);
    damaged.orders.resize(1);
    // An order in the middle of a pad landing, with the unit sent for repair and at health 1: a
    // move may not replace it, though switching on still works.
    damaged.orders.front().padLanding = 2;
    order(at(Cmd::Move, damaged.id, 300, 300));
    EXPECT_EQ(damaged.orders.front().padLanding, 2);
    order(set(Cmd::Activate, damaged.id, 1));
    EXPECT_TRUE(damaged.activated);
    // At full health the reason to stay is gone, so the same move now takes the place of the
    // landing.
    damaged.health = Fixed::fromInt(type.maxDamage);
    order(at(Cmd::Move, damaged.id, 300, 300));
    EXPECT_EQ(damaged.orders.front().padLanding, 0) << "it is whole again";
}

TEST(Commands, ForManyGiveEachItsPlace) {
    FlatWorld flat;
    const UnitType& type = flat.type("tank");
    std::vector<std::int32_t> ids;
    // The third tank belongs to player 1, so of four members only three may get an order.
    for (int i = 0; i < 4; ++i) ids.push_back(flat.add(type, 100.0f + 200 * i, 100, i == 2).id);
    const auto goals = [&](const Command& command) {
        for (Unit& unit : flat.world.roster.units) unit.orders.clear();
        applyCommand(flat.world, noTypes, command);
        EXPECT_FALSE(flat.world.movement.orderContext);
        // Equal points fall together in the set: three orders to one spot give the pair 3 and 1,
        // three places give 3 and 3.
        std::set<std::pair<Fixed, Fixed>> found;
        std::size_t given = 0;
        for (const Unit& unit : flat.world.roster.units)
            for (const Order& order : unit.orders) {
                EXPECT_EQ(unit.owner, 0);
                found.emplace(orderPoint(order).x, orderPoint(order).z);
                ++given;
            }
        return std::pair{given, found.size()};
    };
    using Goals = std::pair<std::size_t, std::size_t>;  // orders, different points
    const Command move = at(Cmd::Move, 0, 500, 500);
    EXPECT_EQ(goals(forMany(move, net::OrderShape::Exact, ids)), Goals(3, 1));
    EXPECT_EQ(goals(forMany(move, net::OrderShape::Formation, ids)), Goals(3, 3));
    EXPECT_EQ(goals(forMany(at(Cmd::AttackMove, 0, 500, 500), net::OrderShape::Spread, ids)), Goals(3, 3));

    EXPECT_EQ(goals(set(Cmd::Selection, 0, 0)), Goals()) << "no order";
    EXPECT_EQ(goals(forMany(move, net::OrderShape::Exact, {ids[1], ids[0]})), Goals()) << "unsorted";
    // In rising order and with the real ids among them, so it is the size alone that gets it
    // refused.
    std::vector<std::int32_t> endless(100000);
    std::iota(endless.begin(), endless.end(), 0);
    EXPECT_EQ(goals(forMany(move, net::OrderShape::Exact, endless)), Goals());
}

TEST(Commands, ConcernSeats) {
    FlatWorld flat;
    Scripts& scripts = flat.world.scripts;
    Player& player = flat.world.roster.players[0];
    const std::int32_t tank = flat.add(flat.type("tank"), 100, 100).id,
                       foreign = flat.add(flat.type("tank"), 200, 100, 1).id;
    const auto order = [&](const Command& command) { applyCommand(flat.world, noTypes, command); };

    scripts.benchWaves.resize(5);
    order(set(Cmd::BenchmarkStage, 0, 9));
    EXPECT_EQ(scripts.releasedWaves, 0U) << "no benchmark";
    scripts.benchRunning = true;
    // Stage 9 of 5 waves is cut to 5. The later stage 2 does not lower it, but its flag still sets
    // the mark.
    order(set(Cmd::BenchmarkStage, 0, 9));
    order(set(Cmd::BenchmarkStage, 0, 2, 1));
    EXPECT_EQ(scripts.releasedWaves, 5U) << "they cannot be called back";
    EXPECT_TRUE(scripts.benchMark);

    player.economy.energyStorage = 1000;
    Command share = set(Cmd::ResourceSharing, 0, 0, 3);
    // The threshold stays between 0 and the storage of 1000: 2000 is cut to 1000 and -5 raised to
    // 0, while a value that is no number gives the full storage.
    for (const auto& [wanted, kept] : {std::pair{400.0f, 400.0f},
                                       {2000.0f, 1000.0f},
                                       {-5.0f, 0.0f},
                                       {std::numeric_limits<float>::quiet_NaN(), 1000.0f}}) {
        share.x = wanted;
        order(share);
        EXPECT_EQ(player.economy.sharing, 2);
        EXPECT_EQ(player.economy.energyShareThreshold, kept);
    }

    flat.world.rules.powerCodes = true;
    order(set(Cmd::ApplyPowerCode, 0, 3));
    order(set(Cmd::ApplyPowerCode, 0, 3, 4));
    EXPECT_TRUE(flat.world.rules.doubleDamage);

    order(set(Cmd::Disco, foreign, 0, 1));
    EXPECT_TRUE(player.stats.dancers.empty());
    order(set(Cmd::Disco, tank, 0, 1));
    EXPECT_EQ(player.stats.dancers, std::vector{tank});
    order(set(Cmd::Disco, tank, 0, 0));
    EXPECT_TRUE(player.stats.dancers.empty());
}

TEST(Events, StopThoseWhoLeaveAndHandTheirSeatToAComputer) {
    FlatWorld flat;
    const std::int32_t ids[] = {flat.add(flat.type("tank"), 100, 100).id,
                                flat.add(flat.type("tank"), 200, 100, 1).id};
    const Unit &mine = *flat.world.unit(ids[0]), &other = *flat.world.unit(ids[1]);
    // Each tank gets an order from its own player, so that there is one to lose and one to keep.
    for (const std::uint8_t player : {0, 1}) {
        Command move = at(Cmd::Move, ids[player], 500, 500);
        move.player = player;
        applyCommand(flat.world, noTypes, move);
    }
    applyEvent(flat.world, {net::EventKind::Left, 2});
    applyEvent(flat.world, {net::EventKind::Left, 0});
    EXPECT_TRUE(mine.orders.empty());
    EXPECT_FALSE(other.orders.empty());

    // The same command is sent twice, before and after the takeover; only the second may count.
    const Command group = set(Cmd::AiGroup, mine.id, 7);
    applyCommand(flat.world, noTypes, group);
    EXPECT_EQ(mine.aiGroup, 0) << "people have none";
    applyEvent(flat.world, {net::EventKind::AiTookOver, 0});
    applyCommand(flat.world, noTypes, group);
    EXPECT_EQ(mine.aiGroup, 7);
}

// Two armies that are sent about in every way there is, as bytes like those that a server sends.
Bytes recordedTick(const World& world, std::uint32_t tick) {
    std::vector<Command> commands;
    // A cell is 16 wide. Unsigned, as the goals below are cut to the map by a remainder.
    const auto width = static_cast<std::uint32_t>(world.terrain.mapWidth * 16),
               height = static_cast<std::uint32_t>(world.terrain.mapHeight * 16);
    if (tick % 20 == 0) {
        constexpr std::pair<Cmd, net::OrderShape> verbs[] = {{Cmd::Move, net::OrderShape::Spread},
                                                             {Cmd::AttackMove, net::OrderShape::Spread},
                                                             {Cmd::Patrol, net::OrderShape::Spread},
                                                             {Cmd::Move, net::OrderShape::Exact},
                                                             {Cmd::Stop, net::OrderShape::Exact}};
        constexpr std::uint8_t modes[] = {0, 1, 2, 5};
        // 300 ticks give 15 turns; five verbs and four modes together repeat only after 20, so
        // every turn has its own pair.
        const std::uint32_t turn = tick / 20;
        for (std::uint8_t player = 0; player < 2; ++player) {
            std::vector<std::int32_t> members;
            // About a third of the army sits out each turn, by id, so the groups keep changing.
            for (const Unit& unit : world.roster.units)
                if (unit.owner == player && static_cast<std::uint32_t>(unit.id) % 3 != turn % 3)
                    members.push_back(unit.id);
            const auto& [type, shape] = verbs[turn % std::size(verbs)];
            // Goals wander over the map: in turn 1 player 0 aims at 977, 1013 and player 1 at
            // 2477, 1013, each before the remainder.
            Command single = at(type, 0, static_cast<float>((turn * 977 + player * 1500U) % width),
                                static_cast<float>((turn * 613 + 400) % height), modes[turn % 4]);
            single.player = player;
            if (!members.empty()) commands.push_back(forMany(single, shape, members));
        }
    }
    // A tick without commands still gives a bundle, so the recording has one entry for each tick.
    net::Writer writer;
    net::putBundle(writer, tick, commands, {});
    return writer.payload;
}

TEST(Match, TheSameCommandsGiveTheSameWorldOnEveryMachine) {
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    TypeRegistry registry;
    setupRegistry(registry, data);
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = "maps/alderbrook.tnt";
    for (int i = 0; i < 2; ++i) config.slots.push_back({.active = true, .side = i, .team = i});
    config.seed = 7;
    config.unitCap = 250;
    config.startingArmy = config.startingArmyAtOnce = true;

    World start;
    setupMatch(start, registry, config);
    ASSERT_GT(start.roster.units.size(), 100U);

    std::vector<Bytes> recorded;
    const auto play = [&](int workers) {
        World world(start);
        world.runtime.wantedWorkers = workers;
        std::vector<std::uint64_t> hashes;
        for (std::uint32_t tick = 0; tick < 300; ++tick) {
            // Only the first run writes, because the list is then as long as the tick number;
            // later ones find every tick there. The commands depend on the world, so writing them
            // anew could hide a difference.
            if (tick == recorded.size()) recorded.push_back(recordedTick(world, tick));
            // The first run reads its own bytes back as well, so it acts on the same values as the
            // later ones.
            net::Reader reader{ByteView(recorded[tick])};
            net::Bundle bundle;
            std::uint32_t bundleTick = 0;
            EXPECT_TRUE(getBundle(reader, bundleTick, bundle, true));
            for (const Command& command : bundle.commands) applyCommand(world, registry, command);
            world.tick();
            // Ticks 29, 59 and so on to 299 make ten hashes, which narrow a difference down to 30
            // ticks.
            if (tick % 30 == 29) hashes.push_back(world.stateHash());
        }
        EXPECT_NE(world.posDigest(), start.posDigest());
        return hashes;
    };
    // This run fills the recording and must come before the others.
    const std::vector<std::uint64_t> expected = play(0);
    EXPECT_EQ(expected.back(), test::expected::recordedCommands) << test::afterNewDataOrRule();
    // Zero workers once more, now from the recording, so the first run itself is checked for
    // repetition.
    for (const int workers : {0, 1, 3, 7}) EXPECT_EQ(play(workers), expected) << workers << " workers";
}

// A command carries sixteen letters of a name.
TEST(Commands, KnowALongNameByItsBeginning) {
    test::TypeData data;
    data.unit("works", "builder=1;")
        .add("canbuild/works.tdf", "[works] { build1=amphibioustransport; build2=amphibiousscoutingcar; }");
    // The last two names share their first sixteen letters, amphibiousscouti, so the shortened
    // name fits both and nothing is queued, although the car is on the build list. The transport's
    // sixteen letters fit it alone.
    for (const char* const name : {"amphibioustransport", "amphibiousscoutingcar", "amphibiousscoutingboat"})
        data.unit(name, "bmcode=1; maxvelocity=1;");
    TypeRegistry types;
    data.load(types);
    FlatWorld flat;
    const Unit& works = flat.add(*types.find("works"), 600, 600);
    for (const auto& [name, queued] :
         {std::pair("amphibioustransport", 1U), std::pair("amphibiousscoutingcar", 0U)}) {
        Command command = set(Cmd::Train, works.id, 1);
        command.setTypeName(name);
        applyCommand(flat.world, types, command);
        EXPECT_EQ(works.factory.productionQueue.size(), queued) << name;
        flat.world.unit(works.id)->factory.productionQueue.clear();
    }
}

}  // namespace
}  // namespace vh::sim
