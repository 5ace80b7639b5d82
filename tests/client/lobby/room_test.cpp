#include "base/ascii.h"
#include "client/lobby/room_screen.h"
#include "data/generator/generate.h"
#include "data/generator/map_id.h"
#include "data/maps/tnt.h"
#include "tests/client/lobby/club.h"

namespace vh::test {
namespace {

using namespace std::chrono_literals;
using net::SeatKind;
using Room = Club;

TEST_F(Room, ASinglePlayerSetsUpAMatchByMouseAndItsRulesAreRemembered) {
    Visitor& me = arrive("Me");
    me.viewer.singlePlayer = true;
    me.settings.value.spRoom.map = "Gone Map";
    me.state.openSinglePlayerRoom({});
    settle();
    EXPECT_EQ(me.state.news.change.text,
              "THE REMEMBERED MAP COULD NOT BE USED (IT IS NOT INSTALLED): ALDER BROOK WAS CHOSEN");
    EXPECT_FALSE(me.state.seats.canStart());
    me.picture("single-alone");

    click(me, 90, 96);
    ASSERT_EQ(me.room().slots[1].kind, SeatKind::Ai);
    click(me, 280, 96);
    EXPECT_EQ(me.room().slots[1].aiLevel, net::AiLevel::Hard);
    click(me, 410, 72);
    EXPECT_EQ(me.room().slots[0].colour, 2) << "the computer has colour 1";
    click(me, 400, 366, SDL_BUTTON_RIGHT);
    EXPECT_EQ(me.room().options.unitCap, 1000);
    EXPECT_EQ(me.settings.value.spRoom.unitCap, 1000);
    EXPECT_EQ(me.settings.value.mpRoom.unitCap, 2000);
    me.picture("single");

    click(me, 100, 325);
    EXPECT_TRUE(me.session.line.isInGame()) << me.session.lobby.startRefusal;
}

TEST_F(Room, DoesNotOpenOnARandomMapOfAWorldThatIsNotInstalled) {
    Visitor& me = arrive("Me");
    mapgen::Params recipe;
    while (recipe.world < mapgen::worlds::count && mapgen::worldAvailable(recipe.world, me.data.vfs))
        ++recipe.world;
    ASSERT_LT(recipe.world, mapgen::worlds::count);
    me.viewer.singlePlayer = true;
    me.settings.value.spRoom.generated = true;
    me.settings.value.spRoom.generator = mapgen::encodeMapId(recipe);
    me.state.openSinglePlayerRoom({});
    settle();
    EXPECT_EQ(me.room().map, "alderbrook");
    EXPECT_EQ(me.state.news.change.text,
              "THE REMEMBERED MAP COULD NOT BE USED (ITS RANDOM MAP CANNOT BE MADE): "
              "ALDER BROOK WAS CHOSEN");
}

TEST_F(Room, NamesWhatAHostSeesOnTheSeatThatHeHasToClick) {
    Visitor& me = arrive("Me");
    me.viewer.singlePlayer = true;
    me.state.openSinglePlayerRoom("alderbrook");
    settle();
    EXPECT_EQ(client::statusNotice(me.state), "CLICK \"OPEN\" TO ADD AN AI PLAYER");
    me.state.seats.setSlotType(1, SeatKind::Closed);
    settle();
    EXPECT_EQ(client::statusNotice(me.state), "OPEN SEAT 2 TO ADD AN AI PLAYER");
}

TEST_F(Room, SaysWhyItCannotStartWhenANewcomerHasTheColourOfAnother) {
    Visitor& me = arrive("Me");
    me.viewer.singlePlayer = true;
    me.state.openSinglePlayerRoom({});
    settle();
    me.state.seats.stepColour(0, 1);
    me.state.seats.setSlotType(1, SeatKind::Ai);
    settle();
    EXPECT_FALSE(me.state.seats.canStart());
    EXPECT_EQ(client::statusNotice(me.state), "TWO PLAYERS HAVE THE SAME COLOUR");
    me.picture("same-colour");

    me.state.seats.stepColour(1, 1);
    settle();
    EXPECT_TRUE(me.state.seats.canStart());
    EXPECT_EQ(client::statusNotice(me.state), "");
}

TEST_F(Room, AHostReadsThatAPlayerIsStillDownloading) {
    Visitor& me = host();
    Bot& guest = rig.guest("Guest");
    guest.takesPackages = false;
    guest.say(net::Msg::JoinGame, me.room().gameId, "");
    settle();
    guest.setSeat(1, SeatKind::Human);
    settle();
    me.state.seats.setReady(true);
    settle();
    EXPECT_FALSE(me.state.seats.canStart());
    EXPECT_EQ(client::statusNotice(me.state), "WAITING FOR A PLAYER'S DOWNLOAD");
    me.picture("downloading");

    guest.say(net::Msg::LeaveGame);
    settle();
    EXPECT_EQ(client::statusNotice(me.state), "NEEDS 2+ HUMAN PLAYERS");
    guest.takesPackages = true;
    guest.say(net::Msg::JoinGame, me.room().gameId, "");
    settle();
    guest.setSeat(1, SeatKind::Human);
    settle();
    EXPECT_EQ(client::statusNotice(me.state), "");
    EXPECT_TRUE(me.state.seats.canStart());
}

TEST_F(Room, AScenarioIsChosenWithItsMapAndDecidesWhatTheStartNeeds) {
    Visitor& me = arrive("Me");
    me.viewer.singlePlayer = true;
    me.state.openSinglePlayerRoom({});
    settle();
    me.state.rules.stepRule(RoomField::MapScenario, 1);
    EXPECT_EQ(me.state.links.roomNote, "this map offers no scenario to play");

    me.state.buildMapList();
    me.state.picker.open();
    me.state.picker.select("tollgate");
    me.state.picker.switchScenario();
    me.state.picker.pick();
    settle();
    ASSERT_TRUE(me.state.scenario.isActive());
    EXPECT_EQ(me.state.scenario.missingSeats(), 0b10);
    EXPECT_FALSE(me.state.seats.canStart());
    me.state.rules.commit(RoomField::StartLocations, 1);
    EXPECT_EQ(me.state.links.roomNote, "START LOCATIONS is fixed here");
    me.session.lobby.startGame();
    settle();
    EXPECT_EQ(me.session.lobby.startRefusal, "Seat player 2 in the lobby to play this scenario");

    me.state.seats.setSlotType(1, SeatKind::Ai);
    for (const bool on : {false, true}) {
        me.state.rules.stepRule(RoomField::MapScenario, 1);
        settle();
        EXPECT_EQ(me.state.scenario.lines().empty(), !on);
    }
    click(me, 100, 325);
    EXPECT_TRUE(rig.logged("plays its map scenario"));
}

TEST_F(Room, AMapChangeThatTheServerRefusesIsToldAlsoWithoutThePicker) {
    Visitor& me = host();
    join(me, "Second");
    join(me, "Third");
    ASSERT_TRUE(me.session.map.setRoomMap("alderbrook", 2, false, 0));
    settle();
    EXPECT_TRUE(me.state.news.error.text.starts_with("CANNOT CHANGE THE MAP: ")) << me.state.news.error.text;
    pass(6s);
    EXPECT_FALSE(me.state.news.error.shows(me.clock.ms()));
}

TEST_F(Room, WatchingFillsTheSeatsAndSittingDownBringsTheRulesBack) {
    Visitor& me = arrive("Me");
    me.viewer.singlePlayer = true;
    me.settings.value.spRoom.powerCodes = true;
    me.state.openSinglePlayerRoom("broadlevels");
    settle();
    me.state.seats.watch();
    settle();
    EXPECT_EQ(me.state.links.seatsOfKind(SeatKind::Ai), me.room().capacity);
    EXPECT_EQ(me.room().options.fog, 2);
    EXPECT_EQ(me.room().options.cheatCodes, 0);
    EXPECT_TRUE(me.state.seats.canStart());
    me.state.rules.commit(RoomField::Fog, 0);
    EXPECT_EQ(me.state.links.roomNote, "FOG OF WAR is fixed here");
    me.picture("watching");

    me.state.seats.sitHere(3);
    settle();
    EXPECT_EQ(me.room().mySeat, 3);
    EXPECT_EQ(me.room().options.fog, 1);
    EXPECT_EQ(me.room().options.cheatCodes, 1);
    EXPECT_TRUE(me.state.seats.canStart());

    me.state.rules.commit(RoomField::UnitCap, 250);
    EXPECT_EQ(me.settings.value.spRoom.unitCap, 2000) << "a room for one map is not remembered";
}

TEST_F(Room, ARuleThatTheServerDoesNotConfirmShowsOnlyForAWhile) {
    Visitor& me = host();
    const auto after = [&](std::chrono::milliseconds time) {
        me.clock.advance(time);
        me.step();
        return me.state.rules.rows()[1].text;
    };
    me.state.rules.commit(RoomField::UnitCap, 500);
    EXPECT_EQ(after(1500ms), "UNIT CAP: 500");
    EXPECT_EQ(after(1ms), "UNIT CAP: 2000");
}

TEST_F(Room, AGuestIsToldWhatTheHostChangesAndMayChangeNothing) {
    Visitor &owner = host(), &guest = join(owner, "Guest");
    guest.state.seats.setReady(true);
    settle();
    owner.state.rules.stepRule(RoomField::Fog, 1);
    settle();
    ASSERT_FALSE(guest.session.lobby.chatLines.empty());
    EXPECT_EQ(guest.session.lobby.chatLines.back().text, "THE HOST CHANGED FOG OF WAR TO FULL VISION");
    EXPECT_GT(guest.state.news.fieldFlash(RoomField::Fog), guest.clock.ms());
    EXPECT_GT(guest.state.news.seatFlash(guest.room().mySeat), guest.clock.ms());
    EXPECT_EQ(owner.state.news.fieldFlash(RoomField::Fog), 0U);
    guest.picture("guest");

    guest.state.rules.commit(RoomField::Fog, 0);
    EXPECT_EQ(guest.state.links.roomNote, "only the host changes the rules, before the game starts");
    guest.state.picker.open();
    EXPECT_FALSE(guest.state.picker.isOpen());
}

TEST_F(Room, WhoInheritsTheRoomIsTold) {
    Visitor& owner = host();
    Visitor& heir = join(owner, "Heir");
    owner.state.roomLeave();
    settle();
    ASSERT_TRUE(heir.session.lobby.isHost());
    EXPECT_EQ(heir.state.news.change.text, "YOU ARE THE HOST NOW");
}

TEST_F(Room, OnlyADoubleClickOnOneRowPicksItsMap) {
    Visitor& me = host();
    client::MapPicker& picker = me.state.picker;
    picker.open();
    settle();
    me.draw();
    constexpr float x = 300, thirdRow = 174, rowHeight = 24;
    click(me, x, thirdRow);
    const std::string first = picker.chosen().name;
    me.press(x, thirdRow + rowHeight, SDL_BUTTON_LEFT, 2);
    EXPECT_TRUE(picker.isOpen() && picker.chosen().name != first);
    EXPECT_EQ(me.session.map.mapChangePending(), 0U) << "two quick clicks on neighbours only choose";
    me.press(x, thirdRow + rowHeight, SDL_BUTTON_LEFT, 2);
    EXPECT_NE(me.session.map.mapChangePending(), 0U);
}

TEST_F(Room, ThePickerSaysWhatTheServerThenDoes) {
    Visitor &owner = host(), &guest = join(owner, "Guest");
    owner.state.rules.commit(RoomField::StartLocations, 2);
    settle();
    guest.session.lobby.moveSeat(5);
    settle();
    for (const int seat : {2, 3}) owner.state.seats.setSlotType(seat, SeatKind::Ai);
    settle();
    ASSERT_EQ(guest.room().mySeat, 5);

    client::MapPicker& picker = owner.state.picker;
    picker.open();
    owner.draw();
    owner.draw();
    EXPECT_EQ(lowered(picker.chosen().name), "broadlevels");
    picker.select("plainfield");
    EXPECT_EQ(picker.status().text, "PICK REMOVES 2 AI PLAYERS (SEATS 3, 4) AND MOVES 1 PLAYER");
    owner.picture("picker");
    click(owner, 868, 498);
    EXPECT_FALSE(picker.isOpen());
    EXPECT_EQ(guest.room().mySeat, 1);
    EXPECT_EQ(owner.state.links.seatsOfKind(SeatKind::Ai), 0);
    EXPECT_EQ(lowered(owner.settings.value.mpRoom.map), "plainfield");
}

TEST_F(Room, AMapWithTooFewStartsCannotBePicked) {
    Visitor& owner = host();
    join(owner, "Second");
    join(owner, "Third");
    owner.state.buildMapList();
    owner.state.picker.open();
    owner.state.picker.select("plainfield");
    EXPECT_FALSE(owner.state.picker.status().canPick);
    owner.state.picker.pick();
    EXPECT_EQ(owner.state.links.roomNote, "this map has 2 starts and 3 players are seated");
    EXPECT_EQ(owner.session.map.mapChangePending(), 0U);
}

TEST_F(Room, GameModsReachTheGuestAndAreRemembered) {
    Visitor &owner = host(), &guest = join(owner, "Guest");
    owner.state.modsScreenOpen = true;
    click(owner, 600, 124);
    pass(600ms);
    EXPECT_EQ(guest.state.mods.column(hpi::ModKind::Game).note, "THE HOST CHOOSES: Thicker Hulls");
    EXPECT_EQ(owner.settings.value.mpRoom.gamePacks, client::PackNames{"Thicker Hulls"});
    owner.picture("mods");

    click(owner, 100, 95);
    owner.lobby.input(keyDown(SDLK_ESCAPE));
    EXPECT_TRUE(owner.state.modsScreenOpen) << "the first Escape only leaves the filter";
    owner.lobby.input(keyDown(SDLK_ESCAPE));
    EXPECT_FALSE(owner.state.modsScreenOpen);
}

TEST_F(Room, AFullRoomChatsAndShowsItsMapFullSize) {
    for (const PixelSize window : {PixelSize{960, 540}, PixelSize{1920, 1200}}) {
        Visitor& owner = host("open sesame", "broadlevels", window);
        Visitor& guest = join(owner, "WWWWWMMMMMWWWWWMMMMM", "open sesame");
        join(owner, "Bartholomew_Thistlew", "open sesame").state.seats.setReady(true);
        settle();
        for (int seat = 3; seat < owner.room().capacity; ++seat)
            owner.session.lobby.setSlot(
                seat, {SeatKind::Ai, 1, std::uint8_t(seat), std::uint8_t(seat), 0, net::AiLevel(seat), ""});
        click(guest, 700, 500);
        guest.lobby.input(typed("good luck, have fun"));
        guest.lobby.input(keyDown(SDLK_RETURN));
        settle();
        ASSERT_FALSE(owner.session.lobby.chatLines.empty());
        EXPECT_EQ(owner.session.lobby.chatLines.back().text, "good luck, have fun");
        owner.picture("full");

        click(owner, 650, 150);
        owner.picture("big");
        click(owner, 100, 353);
        EXPECT_FALSE(owner.room().slots[0].ready) << "READY lies under the map";
        owner.lobby.input(keyDown(SDLK_ESCAPE));
        click(owner, 100, 353);
        EXPECT_TRUE(owner.room().slots[0].ready);
        visitors.clear();
    }
}

// Draws frames until the preview's thread has delivered.
void awaitPreview(Visitor& visitor, const std::string& mapId) {
    do visitor.draw();
    while (!visitor.state.roller.roll(mapId));
    visitor.draw();
}

TEST_F(Room, AHostMakesARandomMapByMouse) {
    Visitor &owner = host(), &guest = join(owner, "Guest");
    client::MapPicker& picker = owner.state.picker;
    owner.state.buildMapList();
    picker.open();
    click(owner, 500, 66);                     // RANDOM MAP
    click(owner, 420, 174);                    // PLAYERS
    click(owner, 340, 204, SDL_BUTTON_RIGHT);  // WIDTH, backwards
    click(owner, 500, 289);                    // ISLANDS, which needs water
    click(owner, 572, 251);                    // the end of WATER
    click(owner, 420, 112);                    // the name
    owner.lobby.input(typed("Long/ Lake "));
    const std::string id =
        mapgen::encodeMapId({.name = "Long Lake", .width = 2048, .players = 3, .water = 255});
    ASSERT_EQ(picker.chosen().name, id);
    awaitPreview(owner, id);
    owner.picture("random-map");

    click(owner, 868, 498);
    EXPECT_EQ(guest.room().map, id);
    EXPECT_EQ(guest.room().capacity, 3);
    EXPECT_EQ(guest.state.maps.mapTitle(id), "Long Lake");
    EXPECT_EQ(owner.settings.value.mpRoom.generator, id);
    picker.open();
    EXPECT_EQ(picker.chosen().name, id);
}

TEST_F(Room, TheFirstRandomMapIsOfAWorldThatTheGameCanMake) {
    Visitor& owner = host();
    owner.settings.value.mpRoom.generator = mapgen::encodeMapId({.world = mapgen::worlds::acid});
    owner.state.buildMapList();
    owner.state.picker.open();
    EXPECT_EQ(owner.state.picker.recipe.genParams.world, mapgen::worlds::lush);
}

TEST_F(Room, OnlyTheNewestRandomMapIsShownAndOneThatFailsCannotBePicked) {
    Visitor& owner = host();
    client::MapPicker& picker = owner.state.picker;
    owner.state.buildMapList();
    picker.open();
    for (std::uint64_t seed = 1; seed <= 50; ++seed) {
        picker.select(mapgen::encodeMapId(
            {.seed = seed, .world = mapgen::worlds::lush, .width = 2048, .height = 2048}));
        owner.draw();
    }
    picker.select(mapgen::encodeMapId({.width = 384}));
    awaitPreview(owner, picker.chosen().name);
    EXPECT_EQ(owner.state.roller.roll(picker.chosen().name)->map->width, 384);

    picker.select(mapgen::encodeMapId({.world = mapgen::worlds::acid}));
    awaitPreview(owner, picker.chosen().name);
    owner.picture("random-map-unavailable");
    EXPECT_EQ(picker.status().text, "MAP UNAVAILABLE: CHECK RETAIL DATA");
    picker.pick();
    EXPECT_EQ(owner.session.map.mapChangePending(), 0U);
}

}  // namespace
}  // namespace vh::test
