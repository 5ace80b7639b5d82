#include "data/generator/map_id.h"
#include "demo/writers/crt.h"
#include "net/packages/mod_package.h"
#include "net/wire/room_messages.h"
#include "platform/spare_memory.h"
#include "server/rooms/transfers.h"
#include "sim/world/world.h"
#include "tests/support/script_source.h"
#include "tests/support/server/rig.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace vh::srv {
namespace {

using namespace test;
using net::Msg;
using net::SeatKind;

U64 memoryOf(Rig& rig) {
    return packageMemory(rig.house->rooms, rig.house->uploads, rig.house->peers).used();
}

PackagePtr someMods(const std::string& text) {
    const TempFolder folder;
    folder.write("mods/game/pack/readme.txt", text);
    return net::mods::build(folder.path, {"pack"});
}

TEST(Lobby, CreateMendsRulesAndRefusesWhatAPublicServerCannotServe) {
    Rig rig([](Options& o) { o.limits.games = 1; });
    EXPECT_EQ(rig.host({.pathfindingMode = 1}).lastText(Msg::Reject), "invalid pathfinding mode");
    EXPECT_TRUE(rig.host({.benchmark = 1}).lastText(Msg::Reject).starts_with("public servers do not accept"));
    Bot& bot = rig.guest("Ann");
    bot.say(Msg::CreateGame, std::string(33, 'x'), "", "m", "", net::GameOptions(), U8{2}, false, false);
    rig.settle();
    EXPECT_EQ(bot.joinRefusal(), "the game name must be 1 to 32 plain characters");

    const Bot& host = rig.host({.speed = 0, .unitCap = 7, .startMode = 1, .fog = 9, .mapScenario = 5}, 11);
    EXPECT_EQ(host.room.options, (net::GameOptions{.fog = 2, .mapScenario = 1}));
    EXPECT_EQ(host.room.name, "Host's Game");
    EXPECT_EQ(host.room.capacity, 10);
    EXPECT_EQ(rig.host().joinRefusal(), "server game capacity reached");

    rig.jump(2500ms);
    bot.say(Msg::ListGames);
    rig.settle();
    EXPECT_EQ(bot.last(Msg::GameList), payload(U32{1}, U32{1}, "Host's Game", "plainfield", U8{1}, U8{10},
                                               false, false, U32{2}, true));
}

TEST(Lobby, JoinNeedsThePasswordAndAnOpenSeat) {
    Rig rig;
    Bot& host = rig.host({}, 3);
    host.setSeat(1, SeatKind::Closed);
    host.say(Msg::SetRoomInfo, U8{3}, "  Ours ", "key");
    EXPECT_EQ(rig.join(host).joinRefusal(), "wrong password");
    EXPECT_EQ(host.room.name, "Ours");
    host.say(Msg::SetRoomInfo, U8{3}, "", "");
    EXPECT_EQ(rig.join(host).joinRefusal(), "wrong password");
    host.say(Msg::SetRoomInfo, U8{2}, "", "");
    EXPECT_EQ(rig.join(host).last(Msg::JoinResult), payload(true, U8{2}, "", U32{2}));
    EXPECT_EQ(rig.join(host).joinRefusal(), "game is full");
    EXPECT_EQ(rig.watch(host).joinRefusal(), "game not found or ended");
}

TEST(Lobby, AGuessedPasswordIsSlowDearAndLogged) {
    Rig rig;
    Bot& host = rig.host();
    host.say(Msg::SetRoomInfo, U8{2}, "", "7393");
    Bot &thief = rig.guest("Thief", "10.0.0.1"), &friendly = rig.guest("Friend", "10.0.0.2");
    const auto tries = [&](Bot& bot, const char* password) {
        bot.say(Msg::JoinGame, host.room.gameId, password);
        rig.settle();
        return bot.joinRefusal();
    };
    for (int i = 0; i < 4; ++i) EXPECT_EQ(tries(thief, "0000"), "wrong password");
    EXPECT_EQ(tries(thief, "7393"), "too many wrong passwords -- try again in 1s");
    EXPECT_TRUE(rig.logged("(10.0.0.1) gave a wrong password"));
    EXPECT_EQ(rig.house->peers.find(thief.id)->usage.requests.used(rig.now), 4U * 17 + 1);

    EXPECT_EQ(tries(friendly, "7339"), "wrong password");
    EXPECT_EQ(tries(friendly, "7393"), "");
    rig.jump(1s);
    EXPECT_EQ(tries(thief, "7393"), "");
}

TEST(Lobby, OnePartyMayHoldHalfOfTheRoomsAndOfTheRunningGames) {
    Rig rig([](Options& o) { o.limits.games = 4, o.limits.runningGames = 2; });
    const auto opens = [&](const char* address) -> Bot& {
        Bot& bot = rig.guest("Host", address);
        bot.say(Msg::CreateGame, "", "", "plainfield", "", net::GameOptions(), U8{2}, false, false);
        rig.settle();
        return bot;
    };
    std::vector<Bot*> hosts = {&opens("10.0.0.1"), &opens("10.0.0.1")};
    EXPECT_TRUE(opens("10.0.0.1").joinRefusal().starts_with("your share of the server's games is used up"));
    hosts.push_back(&opens("10.0.0.2"));
    EXPECT_EQ(rig.house->rooms.all.size(), 3U);

    for (Bot* const host : hosts) {
        host->setSeat(1, SeatKind::Ai);
        rig.askToStart(*host);
    }
    EXPECT_TRUE(rig.roomOf(*hosts[0]).game);
    EXPECT_FALSE(rig.roomOf(*hosts[1]).game);
    EXPECT_TRUE(hosts[1]->lastText(Msg::MapRefused, 4).starts_with("your share of the running games"));
    EXPECT_TRUE(rig.roomOf(*hosts[2]).game);
}

TEST(Room, APlayerIsReadyOnlyForTheRevisionThatItHasSeen) {
    Rig rig;
    Bot& host = rig.host();
    Bot& guest = rig.join(host);
    const auto isReady = [&] { return rig.settle(), host.room.slots[1].ready != 0; };
    guest.setSeat(1, SeatKind::Human);
    host.say(Msg::SetGameOptions, net::GameOptions{.speed = 20});
    EXPECT_TRUE(isReady());

    host.say(Msg::SetGameOptions, net::GameOptions{.fog = 0});
    guest.setSeat(1, SeatKind::Human);
    EXPECT_FALSE(isReady());
    EXPECT_TRUE(rig.logged("host changed the rules (fog; rev 2, 1 unreadied)"));
    host.setSeat(1, SeatKind::Human);
    EXPECT_FALSE(isReady());
    guest.setSeat(1, SeatKind::Human);
    EXPECT_TRUE(isReady());
}

TEST(Room, OnlyTheHostHasTheHostsPowers) {
    Rig rig;
    Bot& host = rig.host();
    Bot& guest = rig.join(host);
    const net::RoomState before = host.room;
    guest.setSeat(2, SeatKind::Ai);
    guest.say(Msg::Kick, U8{0});
    guest.say(Msg::MoveSeat, U8{255});
    guest.say(Msg::SetGameOptions, net::GameOptions{.fog = 0});
    guest.say(Msg::SetRoomMap, U32{1}, "other", U8{4}, false, U8{0});
    guest.say(Msg::SetRoomInfo, U8{1}, "Mine", "");
    guest.offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
    guest.offer(Msg::ModOffer, "mods", someMods("a"));
    host.setSeat(1, SeatKind::Ai);
    host.setSeat(2, SeatKind::Human);
    host.setSeat(7, SeatKind::Open);
    rig.settle();
    EXPECT_EQ(host.room.slots, before.slots);
    EXPECT_EQ(host.room, before);
    EXPECT_EQ(guest.lastText(Msg::ModRefused, 4), "only the host selects game mods");

    host.say(Msg::Kick, U8{1});
    rig.settle();
    EXPECT_EQ(guest.lastText(Msg::Bye), "the host removed you from the game");
    EXPECT_EQ(host.room.slots[1].kind, SeatKind::Open);

    // Before the host can close the seat, his guest would have it again. A neighbour behind the same address
    // is welcome.
    const auto joinAs = [&](const char* name) {
        Bot& bot = rig.guest(name);
        bot.say(Msg::JoinGame, host.room.gameId, "");
        rig.settle();
        return bot.joinRefusal();
    };
    EXPECT_EQ(joinAs("guest1"), "the host removed you from the game -- try again in 30s");
    EXPECT_EQ(joinAs("Neighbour"), "");
    rig.pass(30s);
    EXPECT_EQ(joinAs("Guest1"), "");
}

TEST(Room, OneOfTwoGuestsWithOneNameStaysOutAfterHisRemoval) {
    for (const char* const name : {"Player", ""}) {
        Rig rig;
        Bot& host = rig.host();
        const auto joins = [&]() -> Bot& {
            Bot& bot = rig.guest(name);
            bot.say(Msg::JoinGame, host.room.gameId, "");
            rig.settle();
            return bot;
        };
        joins();
        joins();
        host.say(Msg::Kick, U8{2});
        rig.settle();
        EXPECT_EQ(joins().joinRefusal(), "the host removed you from the game -- try again in 30s");
    }
}

TEST(Room, AiSeatsGetNamesOfTheirOwnAndGiveWayOnASmallerMap) {
    Rig rig;
    Bot& host = rig.host({}, 10);
    Bot& guest = rig.join(host);
    guest.say(Msg::MoveSeat, U8{9});
    rig.settle();
    for (int seat = 1; seat < 9; ++seat) host.setSeat(seat, SeatKind::Ai);
    rig.settle();
    std::set<std::string> names;
    for (const net::SlotInfo& seat : host.room.slots) names.insert(seat.name);
    EXPECT_EQ(names.size(), 10U);

    host.say(Msg::SetRoomMap, U32{1}, "small", U8{3}, false, U8{0});
    rig.settle();
    EXPECT_EQ(guest.last(Msg::JoinResult).value()[1], 2);
    EXPECT_EQ(host.room.slots[2].colour, 1);
    EXPECT_EQ(host.room.slots[3].kind, SeatKind::Closed);
    EXPECT_EQ(host.room.changeFlags, net::mapChanged | net::seatsMoved);
    EXPECT_TRUE(rig.logged("7 AI removed, 1 moved"));

    host.setSeat(1, SeatKind::Open);
    rig.join(host);
    host.say(Msg::SetRoomMap, U32{2}, "tiny", U8{2}, false, U8{0});
    host.say(Msg::SetRoomMap, U32{2}, "late", U8{4}, false, U8{0});
    rig.settle();
    EXPECT_EQ(host.lastText(Msg::RoomRefused, 5), "this map has 2 starts and 3 players are seated");
    EXPECT_EQ(host.room.map, "small");
}

TEST(Room, NobodyCanFillTheLog) {
    Rig rig;
    Bot& host = rig.host();
    const std::size_t before = rig.readLog().size();
    // As fast as a connection may ask for it: a longer name would end as a malformed message.
    for (U32 request = 1; request <= 900; ++request) {
        host.say(Msg::SetRoomMap, request, std::string(4095, '\x01') + (request % 2 ? 'a' : 'b'), U8{4},
                 false, U8{0});
        if (request % 30 == 0) rig.jump(1s);
    }
    EXPECT_EQ(host.room.mapRequest, 900U);
    EXPECT_LT(rig.readLog().size() - before, 150000U);
    EXPECT_TRUE(rig.logged("host changed the map to '"));
    EXPECT_TRUE(rig.logged(" lines left out: clients caused too many)"));
}

TEST(Room, TellsGuestsOfOneNameApart) {
    Rig rig;
    Bot& host = rig.host();
    for (const char* const name : {"hOST", "Host", "server"}) {
        Bot& guest = rig.guest(name);
        guest.say(Msg::JoinGame, host.room.gameId, "");
        guest.say(Msg::Chat, "hello", U16{0xFFFF}, true);
        rig.settle();
    }
    EXPECT_EQ(host.room.slots[1].name, "hOST 2");
    EXPECT_EQ(host.room.slots[2].name, "Host 3");
    EXPECT_TRUE(host.room.slots[3].name.starts_with("player"));
    EXPECT_EQ(host.lastText(Msg::Chat), host.room.slots[3].name);
}

TEST(Room, TakesItsSeatsAndItsLabelFromAGeneratedMap) {
    Rig rig;
    Bot& host = rig.guest("Host");
    host.say(Msg::CreateGame, "", "", "~gen1~00", "", net::GameOptions{}, U8{2}, false, false);
    host.say(Msg::CreateGame, "", "", mapgen::encodeMapId({.players = 5}), "", net::GameOptions{}, U8{2},
             false, false);
    rig.settle();
    EXPECT_EQ(rig.house->rooms.all.size(), 1U);
    EXPECT_EQ(host.room.capacity, 5);

    host.say(Msg::SetRoomMap, U32{1}, mapgen::encodeMapId({.players = 3}), U8{10}, false, U8{0});
    host.say(Msg::SetRoomMap, U32{2}, "~gen1~00", U8{10}, false, U8{0});
    rig.settle();
    EXPECT_EQ(host.room.capacity, 3);
    EXPECT_TRUE(host.lastText(Msg::RoomRefused, 5).starts_with("unknown random-map recipe"));
    EXPECT_EQ(rig.house->lan.announcementOf(rig.house->rooms).value().map, "Random 8x8 3P Green");
}

TEST(Room, AHostThatLeavesHandsOverOrClosesALanGame) {
    for (const bool lan : {false, true}) {
        for (const bool watching : {false, true}) {
            Rig rig([&](Options& o) { o.lan = lan; });
            Bot& host = rig.host({}, 4, watching);
            Bot& guest = rig.join(host);
            host.conn.closeNow();
            rig.settle();
            if (lan) EXPECT_EQ(guest.lastText(Msg::Reject), "the host closed the game");
            else EXPECT_EQ(guest.room.hostId, guest.id);
            guest.say(Msg::LeaveGame);
            rig.settle();
            EXPECT_TRUE(rig.house->rooms.all.empty());
        }
    }
}

TEST(Lan, AWaitingRoomIsAnnouncedBeforeARunningOne) {
    Rig rig;
    const auto announced = [&] { return rig.house->lan.announcementOf(rig.house->rooms); };
    EXPECT_FALSE(announced());
    rig.game(2);
    EXPECT_TRUE(announced().value().started);
    rig.host({}, 3);
    const net::LanAnnounce waiting = announced().value();
    EXPECT_EQ(waiting,
              (net::LanAnnounce{422, waiting.serverId, 7677, "Host's Game", "Host", "Plainfield", 1, 3}));
}

TEST(Packages, AMapIsUploadedOnceAndThenFoundInTheCache) {
    Rig rig;
    for (const std::size_t requests : {1, 0}) {
        Bot& host = rig.host();
        Bot& guest = rig.join(host);
        guest.takesPackages = false;
        rig.askToStart(host);
        EXPECT_EQ(host.count(Msg::MapRequest), requests);
        EXPECT_EQ(host.lastText(Msg::MapRefused, 4),
                  "waiting for every player and the server to verify the map");
        guest.say(Msg::MapAccepted, guest.room.gameId, host.package->digest);
        rig.settle();
        EXPECT_TRUE(host.room.mapReady);
        EXPECT_EQ(guest.count(Msg::MapOffer), 1U);
    }
}

TEST(Packages, AHostWhoHasMadeHisMapAnewIsNotAskedForTheOldOne) {
    Rig rig;
    Bot& host = rig.host();
    for (const bool brings : {false, true}) {
        host.takesPackages = brings;
        host.offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
        rig.settle();
        EXPECT_EQ(rig.roomOf(host).packages.map != nullptr, brings);
    }
}

TEST(Packages, AStaleValidationChangesNothing) {
    Rig rig;
    rig.askToStart(rig.host());  // Now the cache would answer.
    rig.bots.back().say(Msg::LeaveGame);
    Bot& host = rig.host();
    rig.holdsJobs = true;
    host.offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
    host.say(Msg::SetRoomMap, U32{1}, "other", U8{4}, false, U8{0});
    rig.settle();
    EXPECT_EQ(memoryOf(rig), 2 * host.package->bytes.size());
    host.heard.clear();
    rig.holdsJobs = false;
    rig.settle();
    EXPECT_TRUE(host.heard.empty());
    EXPECT_FALSE(rig.roomOf(host).packages.map);
    EXPECT_EQ(memoryOf(rig), 0U);
}

TEST(Packages, ADamagedOrStalledUploadIsRefusedAndFreed) {
    Rig rig;
    Bot& host = rig.host();
    auto damaged = std::make_shared<net::maps::Package>(*demoPackage("plainfield"));
    damaged->bytes.back() ^= 1;
    host.offer(Msg::MapOffer, "plainfield", damaged);
    rig.settle();
    EXPECT_EQ(host.lastText(Msg::MapRefused, 4), "map checksum mismatch");
    EXPECT_EQ(memoryOf(rig), 0U);

    host.takesPackages = false;
    host.offer(Msg::MapOffer, "plainfield", damaged);
    rig.pass(15001ms);
    EXPECT_EQ(rig.dropReason(host.id),
              "map upload deadline exceeded: no data within the first-chunk deadline");
    EXPECT_EQ(memoryOf(rig), 0U);
}

TEST(Packages, OnlyThreeChecksRunAtOnce) {
    Rig rig;
    rig.holdsJobs = true;
    for (int i = 0; i < 4; ++i) rig.host().offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
    rig.settle();
    EXPECT_EQ(rig.bots.back().lastText(Msg::MapRefused, 4), "map validation capacity reached; retry later");
}

TEST(Packages, ModsThatABusyServerRefusesChangeNothingInTheRoom) {
    Rig rig;
    Bot& host = rig.host({.gameMods = 1});
    host.offer(Msg::ModOffer, "mods", someMods("a"));
    rig.settle();
    host.offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
    rig.settle();
    ASSERT_TRUE(host.room.mapReady);
    const U32 revision = host.room.revision;
    rig.holdsJobs = true;
    for (int i = 0; i < 3; ++i) rig.host().offer(Msg::MapOffer, "plainfield", demoPackage("plainfield"));
    rig.settle();
    host.offer(Msg::ModOffer, "mods", someMods("b"));
    rig.settle();
    EXPECT_EQ(host.lastText(Msg::ModRefused, 4), "map validation capacity reached; retry later");
    EXPECT_TRUE(host.room.mapReady && host.room.revision == revision);
}

TEST(Packages, AMapWaitsForTheModsAndOtherModsUnreadyThePlayers) {
    Rig rig;
    Bot& host = rig.host({.gameMods = 1});
    Bot& guest = rig.join(host);
    host.offer(Msg::ModOffer, "mods", someMods("a"));
    host.sendRaw(Msg::MapOffer, net::maps::offer(host.room.gameId, "plainfield", *demoPackage("plainfield")));
    host.takesPackages = false;
    rig.settle();
    EXPECT_EQ(host.count(Msg::MapRequest), 0U);
    net::maps::Sender{host.room.gameId, 1, 0, host.package}.pump(host.conn, Msg::ModChunk);
    host.takesPackages = true;
    host.package = demoPackage("plainfield");
    guest.setSeat(1, SeatKind::Human);
    rig.settle();
    EXPECT_TRUE(host.room.mapReady);

    host.offer(Msg::ModOffer, "mods", someMods("b"));
    rig.settle();
    EXPECT_EQ(guest.room.changeFlags, net::modsChanged);
    EXPECT_FALSE(guest.room.slots[1].ready);
    EXPECT_FALSE(guest.room.mapReady);
}

TEST(Packages, OnePartyMayHoldHalfOfTheMemory) {
    const auto peerAt = [](PeerId id, const char* address) {
        Peer peer;
        peer.id = id;
        peer.address = address;
        return peer;
    };
    const Peer first = peerAt(1, "10.0.0.1"), neighbour = peerAt(2, "10.0.0.1"),
               stranger = peerAt(3, "10.0.0.2");
    const Options open;
    MemoryAccount account;
    account.add(first, 100 * mib);
    EXPECT_NO_THROW(account.admit(neighbour, PackageKind::Map, 28 * mib, 0, open));
    EXPECT_THROW(account.admit(neighbour, PackageKind::Map, 28 * mib + 1, 0, open), std::runtime_error);
    EXPECT_NO_THROW(account.admit(first, PackageKind::Map, 120 * mib, 100 * mib, open));
    EXPECT_NO_THROW(account.admit(stranger, PackageKind::Map, 128 * mib, 0, open));
    account.add(stranger, 128 * mib);
    EXPECT_THROW(account.admit(peerAt(4, "::1"), PackageKind::Map, 29 * mib, 0, open), std::runtime_error);
}

// Else one stranger could have all of it: he starts games of computer players, leaves them and looks on.
TEST(Packages, ThoseOfAGameWithoutAHostCountForWhoeverKeepsItGoing) {
    const U64 size = demoPackage("plainfield")->bytes.size();
    Rig rig([&](Options& o) { o.limits.mapMemory = 3 * packageWeight(size); });
    Bot& host = *rig.game(1, 2)[0];
    const Bot& watcher = rig.watch(host);
    host.say(Msg::LeaveGame);
    rig.settle();
    ASSERT_EQ(rig.roomOf(watcher).host, 0U);
    const MemoryAccount account = packageMemory(rig.house->rooms, rig.house->uploads, rig.house->peers);
    EXPECT_THROW(account.admit(*rig.house->peers.find(watcher.id), PackageKind::Map, size, 0, rig.options),
                 std::runtime_error);
}

TEST(Start, TheLoopGoesOnAndTheRoomStaysAsItIsWhileItsRefereeIsBuilt) {
    Rig rig;
    Bot& host = rig.host();
    Bot& guest = rig.join(host);
    rig.holdsJobs = true;
    rig.askToStart(host);
    host.say(Msg::Kick, U8{1});
    guest.say(Msg::LeaveGame);
    Bot& late = rig.join(host);
    EXPECT_EQ(late.joinRefusal(), "game already started");
    late.say(Msg::ListGames);
    rig.settle();
    const auto games = net::readWhole<std::vector<net::GameInfo>>(late.last(Msg::GameList).value());
    EXPECT_FALSE(games.value().at(0).running) << "who waits to watch it would come too early";
    rig.pass(20500ms);
    EXPECT_EQ(host.count(Msg::Ping), 20U);
    EXPECT_EQ(rig.roomOf(host).members.size(), 2U);

    rig.holdsJobs = false;
    rig.settle();
    host.say(Msg::Loaded);
    rig.pass(100ms);
    EXPECT_EQ(host.ticks.at(0).events, (std::vector<net::Event>{{net::EventKind::Left, 1}}));
}

TEST(Start, OneThatNeverEndsIsGivenUp) {
    Rig rig;
    Bot& host = rig.host();
    rig.join(host);
    for (Bot& bot : rig.bots) bot.answersPings = false;  // Nobody would read so many answers.
    rig.holdsJobs = true;
    rig.askToStart(host);
    rig.pass(5min - 1s);
    EXPECT_TRUE(rig.roomOf(host).hasStarted());
    rig.pass(2s);
    EXPECT_EQ(host.lastText(Msg::MapRefused, 4), "the server could not get this match ready in time");
    EXPECT_FALSE(rig.roomOf(host).hasStarted());
    host.say(Msg::Kick, U8{1});
    rig.settle();
    EXPECT_EQ(host.room.slots[1].kind, SeatKind::Open);
}

TEST(Start, AMissionWaitsAtItsBriefingAndTellsItsOutcomeOnce) {
    Rig rig([](Options& o) { o.local = true; });
    Bot& host = rig.guest("Ann");
    host.say(Msg::CreateGame, "", "", "tarn01", "tarn01.ota:0", net::GameOptions(), U8{2}, false, false);
    host.setSeat(0, SeatKind::Human);
    host.say(Msg::StartGame);
    rig.pass(11 * rig.options.timeouts.loading);
    host.say(Msg::Loaded);
    net::Writer blowUpTheCommander;
    blowUpTheCommander.u32(1);
    blowUpTheCommander.cmd({.type = net::Cmd::SelfDestruct, .unit = 1});
    host.sendRaw(Msg::Commands, blowUpTheCommander.payload);
    rig.pass(20s);
    EXPECT_EQ(host.last(Msg::MissionOutcome), Bytes{0xFF});
    EXPECT_EQ(host.count(Msg::MissionOutcome), 1U);
    EXPECT_FALSE(rig.roomOf(host).isOver());
}

// The mod takes 60 KB. But each of its types gets a copy of a long list, and together these take 150 MB.
TEST(Start, AModThatDescribesTooMuchIsRefusedAndTheOthersPlayOn) {
    Rig rig([](Options& o) { o.limits.matchMemory = 64 * mib; });
    Bot& player = *rig.game(2)[0];

    const TempFolder folder;
    std::string damages;
    for (int i = 0; i < 5000; ++i) damages += "u" + std::to_string(i) + "=1;";
    folder.write("mods/game/pack/weapons/hoard.tdf", "[hoard]{[DAMAGE]{" + damages + "}}");
    for (int i = 0; i < 250; ++i)
        folder.write("mods/game/pack/units/u" + std::to_string(i) + ".fbi",
                     "[UNITINFO]{weapon1=hoard;weapon2=hoard;weapon3=hoard;}");
    Bot& host = rig.host({.gameMods = 1}, 2);
    host.offer(Msg::ModOffer, "mods", net::mods::build(folder.path, {"pack"}));
    host.setSeat(1, SeatKind::Ai);
    rig.settle();
    const U64 before = platform::memoryInUse();
    rig.askToStart(host);
    EXPECT_EQ(host.lastText(Msg::MapRefused, 4), "the game mods and the map need more than 64 MiB of memory");
    EXPECT_LT(platform::memoryInUse(), before + 8 * mib);

    const std::size_t played = player.ticks.size();
    rig.pass(100ms);
    EXPECT_GT(player.ticks.size(), played);
}

// On a map with these rules.
MatchPlan planOf(const TempFolder& data, const demo::CrtFile& rules) {
    hpi::FileMap map = *demoPackage("tollgate")->files;
    map.at("maps/tollgate.crt") = demo::writeCrt(rules);
    MatchPlan plan;
    plan.installation = demoData();
    plan.modFiles = net::mods::build(data.path, {"pack"})->files;
    plan.mapFiles = std::make_shared<hpi::FileMap>(std::move(map));
    plan.map = "tollgate";
    plan.mapPath = "maps/tollgate.tnt";
    plan.options.mapScenario = 1;
    plan.seats[0].kind = plan.seats[1].kind = SeatKind::Human;
    plan.seats[1].team = 1;
    return plan;
}

// At the start it fits. Then its rules create forty units a second, each with a script of half a megabyte.
TEST(Start, AMatchMayNotOutgrowItsMemoryLater) {
    constexpr int unitsInSecond = 40;
    const ScriptSource script{.scripts = {}, .pieces = std::vector<std::string>(4096, "p")};
    demo::CrtFile rules;
    rules.units = {{"tarcmd", "", 30, 30, 0, 0}, {"scrcmd", "", 40, 40, 1, 0}};
    rules.regions = {{"field", 10, 10, 50, 50}};
    constexpr int always = 19, createUnit = 7;
    rules.rules[1] = {
        {{{always, {}}}, std::vector(unitsInSecond, demo::CrtFile::Rule{createUnit, {"hoard", "field"}})}};

    const TempFolder folder;
    folder.write("mods/game/pack/units/hoard.fbi", "[UNITINFO]{unitname=hoard;maxdamage=1;}");
    folder.write("mods/game/pack/scripts/hoard.cob", script.bytes());
    MatchPlan plan = planOf(folder, rules);
    plan.memory = std::make_shared<platform::AllocCount>(64 * mib);

    Referee referee(plan);
    TickInput input;
    while (input.tick < 150 && !referee.play(input).outgrown) ++input.tick;
    EXPECT_LT(input.tick, 150U);
}

// Whoever looks for a target compares two lists of 300,000 words for each enemy, which takes hours.
TEST(Start, AMatchThatAModMakesHangEndsOnceItIsGivenUp) {
    const auto words = [](char first) {
        std::string list;
        for (int i = 0; i < 300000; ++i) list += first + std::to_string(i) + ' ';
        return list + ';';
    };
    const TempFolder folder;
    folder.write("mods/game/pack/weapons/gun.tdf", "[gun]{id=1;range=500;turret=1;[DAMAGE]{default=1;}}");
    folder.write("mods/game/pack/units/picky.fbi",
                 "[UNITINFO]{unitname=picky;weapon1=gun;sightdistance=500;category=" + words('a') +
                     "notargetcategory=" + words('b') + "}");
    demo::CrtFile rules;
    rules.units = {{"picky", "", 40, 70, 0, 0}};
    for (int col = 30; col < 50; ++col) rules.units.push_back({"picky", "", col, 74, 1, 0});
    const MatchPlan plan = planOf(folder, rules);
    Referee referee(plan);

    std::atomic<U32> tick = 0;
    const std::jthread watch([&](const std::stop_token& over) {
        for (U32 seen = ~0U; !over.stop_requested() && seen != tick; std::this_thread::sleep_for(1s))
            seen = tick;
        plan.memory->refuseAll();
    });
    TickInput input;
    for (; input.tick < 90 && !referee.play(input).outgrown; tick = input.tick) ++input.tick;
    EXPECT_LT(input.tick, 90U);
}

// The first two games can be of one party, and the last one can still be setting up.
TEST(Start, WhenTheGamesOutgrowTheServerTheGreediestGivesWay) {
    const struct {
        std::array<int, 3> mib;
        bool hoards, starts;
        std::size_t first;
    } cases[] = {
        {{300, 500, 400}, false, false, 1},
        {{600, 400, 200}, false, true, 2},
        {{300, 350, 500}, true, false, 1},
        {{300, 350, 500}, true, true, 1},
    };
    for (const auto& [mibs, hoards, starts, first] : cases) {
        Rig rig([](Options& o) { o.limits.jointMatchMemory = 1100 * mib; });
        std::vector<Bot*> hosts = {rig.game(1, 1)[0], rig.game(1, 1)[0]};
        if (starts) {
            rig.holdsJobs = true;
            hosts.push_back(&rig.host({}, 2));
            hosts[2]->setSeat(1, SeatKind::Ai);
            rig.askToStart(*hosts[2]);
        } else {
            hosts.push_back(rig.game(1, 1)[0]);
        }
        if (hoards) rig.roomOf(*hosts[0]).party = rig.roomOf(*hosts[1]).party;
        for (std::size_t i = 0; i < hosts.size(); ++i) {
            const platform::AllocCount::Scope counting(rig.roomOf(*hosts[i]).memory.get());
            platform::AllocCount::take(static_cast<U64>(mibs[i]) * mib);
        }
        rig.settle();
        rig.holdsJobs = false;
        rig.settle();
        for (std::size_t i = 0; i < hosts.size(); ++i) {
            const std::string text = hosts[i]->lastText(Msg::Reject) + hosts[i]->lastText(Msg::MapRefused, 4);
            const char* const expected = i != first ? ""
                                         : starts && i == 2
                                             ? "the server has no memory left for this match; retry later"
                                             : "the server has no memory left for this game";
            EXPECT_EQ(text, expected) << mibs[0] << ' ' << starts << ' ' << i;
        }
    }
}

TEST(Start, OneGameLeavesOthersTheMemoryToStart) {
    Rig rig([](Options& o) { o.limits.jointMatchMemory = 512 * mib; });
    const auto take = [&](Bot& player, U64 bytes) {
        const platform::AllocCount::Scope counting(rig.roomOf(player).memory.get());
        platform::AllocCount::take(bytes);
    };
    Bot& greedy = *rig.game(1, 1)[0];
    const platform::AllocCount& taken = *rig.roomOf(greedy).memory;
    take(greedy, taken.most() - taken.bytes() - 2 * mib);

    rig.holdsJobs = true;
    Bot& host = rig.host({}, 2);
    host.setSeat(1, SeatKind::Ai);
    rig.askToStart(host);
    take(host, 100 * mib);
    rig.settle();
    rig.holdsJobs = false;
    rig.settle();
    EXPECT_EQ(host.lastText(Msg::MapRefused, 4), "");
    EXPECT_TRUE(rig.roomOf(host).hasStarted());
}

// A container may count threads, and the games that run can have them all. They make room for the next try.
TEST(Start, WithoutAThreadForItTheHostMayTryAgain) {
    Rig rig([](Options& o) { o.sim.total = 8; });
    const Room& running = rig.roomOf(*rig.game(1, 1)[0]);
    EXPECT_EQ(running.game->referee->world().runtime.wantedWorkers, 7);
    Bot& host = rig.host({}, 2);
    host.setSeat(1, SeatKind::Ai);
    rig.runner.hasThreads = false;
    rig.askToStart(host);
    EXPECT_EQ(host.lastText(Msg::MapRefused, 4), "the server has no thread left for this match; retry later");
    rig.pass(100ms);
    EXPECT_EQ(running.game->referee->world().runtime.wantedWorkers, 3);
    rig.runner.hasThreads = true;
    host.say(Msg::StartGame);
    rig.settle();
    EXPECT_TRUE(rig.roomOf(host).hasStarted());
}

TEST(Start, AFailedOneLeadsBackToTheLobby) {
    Rig rig([](Options& o) { o.local = true, o.limits.runningGames = 1; });
    Bot& host = rig.guest("Ann");
    host.say(Msg::CreateGame, "", "", "", "nowhere", net::GameOptions(), U8{2}, false, false);
    host.setSeat(0, SeatKind::Human);
    host.say(Msg::StartGame);
    rig.settle();
    EXPECT_EQ(host.lastText(Msg::Reject),
              "the server has no mission 'nowhere' in its game data, so it cannot referee this game");
    EXPECT_FALSE(rig.roomOf(host).hasStarted());

    rig.game(2);
    host.say(Msg::StartGame);
    rig.settle();
    EXPECT_EQ(host.lastText(Msg::MapRefused, 4), "server running-game capacity reached; retry later");
}

}  // namespace
}  // namespace vh::srv
