#include "data/archives/installation.h"
#include "data/archives/vfs.h"
#include "data/generator/map_id.h"
#include "net/packages/cache.h"
#include "net/packages/mod_package.h"
#include "tests/net/packages/small_map.h"
#include "tests/net/session/scripted_server.h"
#include "tests/support/data_set.h"

namespace vh::net {
namespace {

struct Transfers : ScriptedServer {
    const maps::PackagePtr dune = test::smallMapPackage(300);

    Transfers() { room.map = "Dune"; }

    void answerDownload(Msg request, Msg chunk, const maps::PackagePtr& package) {
        const maps::Request wanted = readWhole<maps::Request>(take(request).value()).value();
        for (maps::Sender sender{wanted.id, wanted.serial, 0, package}; sender.package; settle())
            sender.pump(server, chunk);
    }

    // Opens a room on a map of the demo, as its host.
    void host() {
        session.folders.dataFolder = test::demoInstallation();
        room.hostId = ownId;
        room.map = "sevenweirs";
        connect();
        welcome();
        session.createGame({.name = "caf\xC3\xA9\t1", .map = room.map, .options = room.options});
        seat(0);
        publishRoom();
    }
};

TEST_F(Transfers, AMemberKeepsADownloadedMapOnceItIsPlayed) {
    enterRoom();
    say(Msg::MapOffer, maps::offer(roomId, "another map", *dune));
    EXPECT_FALSE(take(Msg::MapRequest));
    for (int i = 0; i < 2; ++i) say(Msg::MapOffer, maps::offer(roomId, room.map, *dune));
    answerDownload(Msg::MapRequest, Msg::MapChunk, dune);
    EXPECT_EQ(take(Msg::MapAccepted), payloadOf(roomId, dune->digest));
    EXPECT_EQ(session.map.status, "MAP VERIFIED");
    EXPECT_TRUE(std::filesystem::is_empty(cache.path)) << "a map that is only looked at takes no room";

    startGame();
    enterRoom();
    say(Msg::MapOffer, maps::offer(roomId, room.map, *dune));
    EXPECT_TRUE(take(Msg::MapAccepted) && !take(Msg::MapRequest));
}

TEST_F(Transfers, AHostKeepsHisOwnMapAsItWasPlayed) {
    host();
    ASSERT_TRUE(take(Msg::MapOffer));
    const maps::PackagePtr own = session.map.package;
    say(Msg::MapOffer, maps::offer(roomId, room.map, *own));
    EXPECT_TRUE(std::filesystem::is_empty(cache.path));
    startGame(0);
    const maps::PackagePtr kept = maps::loadCache(cache.path, clientReplayHeader(session, 0).mapKey);
    EXPECT_TRUE(kept && *kept->files == *own->files);
}

TEST_F(Transfers, AWatchersStartAndItsNewsWaitForBothPackages) {
    const auto hulls = mods::build(test::demoInstallation(), {"Thicker Hulls"});
    cache.write("ModCache", "a file where the folder should be");
    room.options.gameMods = 1;
    connect();
    welcome();
    session.lobby.spectate(roomId, "");
    say(Msg::ModOffer, maps::offer(roomId, "mods", *hulls));
    say(Msg::MapOffer, maps::offer(roomId, room.map, *dune));
    startGame(watcherSeat);
    say(Msg::Paused);
    answerDownload(Msg::MapRequest, Msg::MapChunk, dune);
    EXPECT_EQ(session.state(), SessionState::Lobby);
    answerDownload(Msg::ModRequest, Msg::ModChunk, hulls);
    EXPECT_TRUE(session.state() == SessionState::Starting && session.lobby.spectator && session.game.paused);
    EXPECT_TRUE(session.lobby.chatLines.at(0).text.starts_with("GAME MODS VERIFIED; SAVE FAILED: "));
    const ReplayHeader header = clientReplayHeader(session, 0);
    EXPECT_TRUE(header.mapKey == dune->digest && header.modKey == hulls->digest);
}

TEST_F(Transfers, OtherBytesThanTheOfferedOnesAreRefused) {
    enterRoom();
    const auto forged = std::make_shared<maps::Package>(*dune);
    forged->bytes.back() ^= 1;
    say(Msg::MapOffer, maps::offer(roomId, room.map, *dune));
    answerDownload(Msg::MapRequest, Msg::MapChunk, forged);
    EXPECT_EQ(take(Msg::MapRefused), payloadOf(roomId, "MAP ERROR: map checksum mismatch"));
    EXPECT_TRUE(std::filesystem::is_empty(cache.path));
}

TEST_F(Transfers, OnePollLoadsOnePackage) {
    enterRoom();
    for (int i = 0; i < 3; ++i)
        server.send(Msg::MapOffer, maps::offer(roomId, room.map, *test::smallMapPackage(i + 1)));
    server.flushWrite();
    while (!session.map.isDownloading()) session.poll(now);
    EXPECT_TRUE(session.line.conn.hasFrame());
}

TEST_F(Transfers, AHostUploadsAndStartsWhenAllAreReady) {
    host();
    const Bytes creation = take(Msg::CreateGame).value();
    EXPECT_EQ(Reader(creation).str(), "caf1");
    const maps::Offer offer = readWhole<maps::Offer>(take(Msg::MapOffer).value()).value();
    say(Msg::MapRequest, written(maps::Request{roomId, offer.digest, 4}));
    maps::Receiver receiver;
    receiver.begin(roomId, 4, offer.size, offer.digest);
    for (; receiver.data.size() < offer.size; settle())
        while (const auto chunk = take(Msg::MapChunk)) {
            Reader reader(*chunk);
            receiver.append(reader);
        }
    EXPECT_EQ(maps::digestOf(receiver.data), offer.digest);

    session.lobby.startGame();
    settle();
    EXPECT_FALSE(take(Msg::StartGame));
    room.mapReady = true;
    publishRoom();
    EXPECT_TRUE(take(Msg::StartGame) && !take(Msg::MapOffer));
    say(Msg::MapRefused, payloadOf(roomId, "not everyone is ready"));
    EXPECT_TRUE(session.lobby.startRefusal == "not everyone is ready" && session.lobby.roomEditable());
}

TEST_F(Transfers, ModsThatABusyServerRefusesAreOfferedAgain) {
    room.options.gameMods = 1;
    host();
    for (const std::uint64_t pauseMs : {2000, 4000, 8000, 16000, 16000}) {
        ASSERT_TRUE(take(Msg::ModOffer) && take(Msg::MapOffer));
        say(Msg::ModRefused, payloadOf(roomId, "map validation capacity reached; retry later"));
        wait(pauseMs / 2);
        settle();  // A server that says nothing for so long counts as gone.
        wait(pauseMs / 2 - 1);
        EXPECT_FALSE(take(Msg::ModOffer));
        wait(1);
    }
    EXPECT_TRUE(take(Msg::ModOffer));
    say(Msg::ModRefused, payloadOf(roomId, "game mods are off in this game"));
    wait(5000);
    EXPECT_FALSE(take(Msg::ModOffer));
}

TEST_F(Transfers, AMapThatIsPickedAgainGoesOnUploading) {
    host();
    const maps::Offer offer = readWhole<maps::Offer>(take(Msg::MapOffer).value()).value();
    session.onFrame({Msg::MapRequest, written(maps::Request{roomId, offer.digest, 4})});
    EXPECT_TRUE(session.map.isUploading() && session.map.setRoomMap(room.map, 2, false, fixedStarts));
    settle();
    EXPECT_FALSE(take(Msg::MapOffer)) << "it would begin again";
}

TEST_F(Transfers, ANewHostGoesOnWithTheRoomsModsAndMap) {
    const auto theirs = mods::build(test::demoInstallation(), {"Thicker Hulls"});
    session.folders.dataFolder = test::demoInstallation();
    room.options.gameMods = 1;
    enterRoom();
    say(Msg::ModOffer, maps::offer(roomId, "mods", *theirs));
    say(Msg::MapOffer, maps::offer(roomId, room.map, *dune));
    room.hostId = ownId;  // while both are on their way to him
    publishRoom();
    answerDownload(Msg::ModRequest, Msg::ModChunk, theirs);
    answerDownload(Msg::MapRequest, Msg::MapChunk, dune);
    settle();
    EXPECT_TRUE(take(Msg::ModsAccepted) && take(Msg::MapAccepted));
    EXPECT_FALSE(take(Msg::ModOffer) || take(Msg::MapOffer)) << "others would have to get ready again";
    EXPECT_EQ(session.mods.roomDataVfs().read("units/tarlit.fbi"), theirs->files->at("units/tarlit.fbi"));

    EXPECT_EQ(session.mods.selectedModPacks(), std::vector<std::string>{"Thicker Hulls"});
    session.mods.setGameModPacks({});
    wait(500);
    EXPECT_TRUE(take(Msg::ModOffer)) << "now he has chosen for himself";
    const auto offer = readWhole<maps::Offer>(take(Msg::MapOffer).value_or(Bytes()));
    EXPECT_TRUE(offer && offer->digest == dune->digest) << "he has this map only from this room";
}

TEST_F(Transfers, ANewHostBringsHisOwnModsWhenTheLastOneHasLeftWhileHeChangedThem) {
    const auto theirs = mods::build(test::demoInstallation(), {"Thicker Hulls"});
    session.folders.dataFolder = test::demoInstallation();
    room.options.gameMods = 1;
    enterRoom();
    say(Msg::ModOffer, maps::offer(roomId, "mods", *theirs));
    answerDownload(Msg::ModRequest, Msg::ModChunk, theirs);
    ++room.revision;
    room.changeFlags = modsChanged;
    publishRoom();
    room.hostId = ownId;
    publishRoom();
    EXPECT_TRUE(take(Msg::ModOffer));
}

TEST_F(Transfers, ANewHostDoesNotWaitForModsThatTheServerHasLetGoOf) {
    const auto theirs = mods::build(test::demoInstallation(), {"Thicker Hulls"});
    session.folders.dataFolder = test::demoInstallation();
    room.options.gameMods = 1;
    enterRoom();
    say(Msg::ModOffer, maps::offer(roomId, "mods", *theirs));
    EXPECT_TRUE(session.mods.isDownloading());
    ++room.revision;
    room.changeFlags = modsChanged;
    publishRoom();
    room.hostId = ownId;
    publishRoom();
    wait(1000);
    EXPECT_TRUE(take(Msg::ModOffer));
}

TEST_F(Transfers, ANewHostWithoutTheRoomsPacksMaySwitchTheModsOffAndOn) {
    const test::TempFolder other;
    other.write("mods/game/Aliens/units/alien.fbi", "[UNITINFO] { UnitName=ALIEN; }");
    const auto theirs = mods::build(other.path, {"Aliens"});
    session.folders.dataFolder = test::demoInstallation();
    room.options.gameMods = 1;
    enterRoom();
    say(Msg::ModOffer, maps::offer(roomId, "mods", *theirs));
    room.hostId = ownId;
    publishRoom();
    answerDownload(Msg::ModRequest, Msg::ModChunk, theirs);
    settle();
    EXPECT_FALSE(take(Msg::ModOffer));
    for (const U8 on : {0, 1}) {
        room.options.gameMods = on;
        ++room.revision;
        room.changeFlags = rulesChanged;
        publishRoom();
        wait(1000);
    }
    EXPECT_TRUE(take(Msg::ModOffer)) << session.mods.status;
}

TEST_F(Transfers, ANewHostBringsAMapThatHeHasOnlyFromAnEarlierMatch) {
    const std::filesystem::path before = hpi::userMapRoot();
    hpi::setUserMapRoot(cache.path);
    session.folders.dataFolder = test::demoInstallation();
    maps::saveCache(cache.path, *dune);
    enterRoom();
    room.hostId = ownId;  // The last one has left before his map had arrived.
    publishRoom();
    const auto offer = readWhole<maps::Offer>(take(Msg::MapOffer).value_or(Bytes()));
    EXPECT_TRUE(offer && offer->name == room.map && offer->digest == dune->digest) << session.map.status;
    EXPECT_FALSE(session.map.mapError);
    hpi::setUserMapRoot(before);
}

TEST_F(Transfers, AGuestWhoTakesBackHisReadyAtTheLastMomentDoesNotLockTheRoom) {
    room.mapReady = true;
    room.slots[2] = {.kind = SeatKind::Human, .ready = 1, .name = "Bob"};
    host();
    session.lobby.startGame();
    settle();
    publishRoom();
    EXPECT_TRUE(take(Msg::StartGame) && !session.lobby.roomEditable());
    room.slots[2].ready = 0;
    publishRoom();
    EXPECT_TRUE(session.lobby.roomEditable());
}

TEST_F(Transfers, ARefusedRoomLeavesNoPackageBehind) {
    session.folders.dataFolder = test::demoInstallation();
    connect();
    welcome();
    session.createGame({.name = "Room", .map = "sevenweirs"});
    say(Msg::JoinResult, payloadOf(U8{0}, U8{0}, ""));
    EXPECT_EQ(session.lobby.joinText, "the server refused the request");
    room.map = "~gen1~plain";
    play();
    EXPECT_EQ(clientReplayHeader(session, 0).mapKey, "");
}

TEST_F(Transfers, AHostsGeneratedMapsCannotFillAGuestsDisk) {
    session.folders.dataFolder = test::demoInstallation();
    cache.write("Maps/Generated-earlier.kmp", "");
    std::filesystem::resize_file(cache.path / "Maps/Generated-earlier.kmp", maps::defaultQuota);  // sparse
    room.map = mapgen::encodeMapId({});
    play();
    EXPECT_EQ(session.state(), SessionState::Playing);
    EXPECT_EQ(session.map.status, "MAP SAVE FAILED: storage quota reached");
}

TEST_F(Transfers, AHostTriesABusyServerThreeMoreTimes) {
    host();
    for (const std::uint64_t pauseMs : {2000, 4000, 8000}) {
        EXPECT_TRUE(take(Msg::MapOffer));
        say(Msg::MapRefused, payloadOf(roomId, "retry later"));
        wait(pauseMs - 1);
        EXPECT_FALSE(take(Msg::MapOffer));
        wait(1);
    }
    say(Msg::MapRefused, payloadOf(roomId, "retry later"));
    EXPECT_EQ(session.error(), "MAP ERROR: retry later");
}

TEST_F(Transfers, AMapChangeIsAnsweredOrTimesOut) {
    room.mapRequest = 7;
    host();
    EXPECT_TRUE(session.map.setRoomMap("Nowhere", 2, false, 0));
    while (session.map.mapChangePending()) session.poll(now);
    EXPECT_EQ(session.map.mapChangeResult.text, "map not installed: Nowhere");
    EXPECT_FALSE(take(Msg::SetRoomMap));
    EXPECT_TRUE(session.map.setRoomMap(room.map, 2, false, 0) && session.map.mapChangePending() == 0);
    EXPECT_TRUE(session.map.setRoomMap("~gen1~a", 2, true, 1) &&
                !session.map.setRoomMap("~gen1~b", 2, false, 0));
    wait(5000);
    EXPECT_EQ(take(Msg::SetRoomMap), payloadOf(9U, "~gen1~a", U8{2}, U8{1}, U8{1}));
    EXPECT_EQ(session.map.mapChangeResult.status, MapChangeResult::TimedOut);

    EXPECT_TRUE(session.map.setRoomMap(room.map = "~gen1~b", 2, false, 0));
    room.mapRequest = 10;
    publishRoom();
    EXPECT_EQ(session.map.mapChangeResult.status, MapChangeResult::Accepted);
    EXPECT_TRUE(session.map.status == "MAP READY" && !session.map.package);
}

TEST_F(Transfers, AHostOffersAgainWhenAskedForAPackageThatHeNoLongerHas) {
    host();
    ASSERT_TRUE(take(Msg::MapOffer));
    room.options.gameMods = 1;
    publishRoom();
    say(Msg::MapRequest, written(maps::Request{roomId, dune->digest, 4}));
    wait(499);
    EXPECT_FALSE(take(Msg::MapOffer)) << "he may change his mind about the mods";
    wait(1);
    EXPECT_TRUE(take(Msg::MapOffer));
    say(Msg::MapRequest, written(maps::Request{roomId, dune->digest, 5}));
    EXPECT_TRUE(take(Msg::MapOffer));
}

TEST_F(Transfers, NewGameModsAreOfferedAndTheMapAfterThem) {
    room.options.gameMods = 1;
    host();
    EXPECT_TRUE(take(Msg::ModOffer) && take(Msg::MapOffer));
    const maps::PackagePtr first = session.mods.package;
    session.mods.setGameModPacks({"Thicker Hulls", "not installed", "Thicker Hulls"});
    wait(5000);
    EXPECT_FALSE(take(Msg::ModOffer)) << "the server would ignore it until it has answered the first";
    say(Msg::ModOffer, maps::offer(roomId, "mods", *first));
    EXPECT_TRUE(take(Msg::ModOffer) && take(Msg::MapOffer));
    std::vector<std::string> leftOut;
    EXPECT_EQ(session.mods.modVfs({}, false, leftOut).read("units/tarlit.fbi"),
              session.mods.package->files->at("units/tarlit.fbi"));

    say(Msg::ModRefused, payloadOf(roomId, "the server is full"));
    session.mods.setGameModPacks({});
    wait(499);
    EXPECT_FALSE(take(Msg::ModOffer));
    wait(1);
    EXPECT_TRUE(take(Msg::ModOffer) && take(Msg::MapOffer)) << "a refusal is an answer too";
}

}  // namespace
}  // namespace vh::net
