/*
 * Drives the parts of the lobby from one `step`, which goes either to the room or to the list of
 * games. Outside a room it runs one way in: the LAN join, the opener of an own server, or the
 * plain list. Inside, it sets the parts up once for each new room and then steps them in a fixed
 * order. Leaving clears what belonged to the room, and may also ask to leave the server through
 * `requests`.
 */
#include "client/room/lobby_state.h"

#include "client/view/game_data.h"
#include "client/view/requests.h"
#include "data/archives/installation.h"

namespace vh::client {

LobbyState::LobbyState(const Parts& parts)
    : links{parts.session, parts.settings, parts.data, parts.viewer},
      maps(parts.data.vfs, &parts.data.registry),
      data(parts.data),
      requests(parts.requests),
      withoutReaders(parts.withoutReaders) {}

void LobbyState::openSinglePlayerRoom(std::string pinnedMap) {
    opener.pinnedMap = std::move(pinnedMap);
    opener.arm({});
}

void LobbyState::hostLanGame(Secret password) {
    lanHost = true;
    opener.arm(std::move(password));
}

void LobbyState::joinLanGame(Entrance::As role, Secret password) {
    lanJoin.emplace(links, entrance, role, std::move(password));
}

void LobbyState::buildMapList(const MapList::Progress& progress) {
    // The refresh changes the data set, so it runs with the readers held off, and before the list
    // is built from it.
    withoutReaders([&] { data.vfs.refreshMapCache(hpi::userMapRoot()); });
    maps.build(progress);
}

void LobbyState::step(std::uint64_t nowMs) {
    // The time comes first because the parts measure their waits by it. `entrance` goes before
    // `window`, which reads whether the request is still outstanding.
    links.nowMs = nowMs;
    entrance.step();
    window.step();
    if (links.inRoom()) return roomStep();

    forgetRoom();
    if (!links.inBrowser()) return;
    if (lanJoin) lanJoin->step();
    else if (ownsServer()) opener.step();
    else entrance.keepListFresh();
}

void LobbyState::roomStep() {
    // A room without an id is not set up yet; the steps begin when it has one.
    if (links.room().gameId == 0) return;
    if (news.isNewRoom()) {
        // The exchange empties the note, so it is told in one room only.
        news.enterRoom(std::exchange(entrance.entryNote, {}));
        scenario.dropQuestion();
        rules.enterRoom();
        seats.enterRoom();
    }
    roomMap.step();
    rules.step();
    // The seats need to know what this step of the news found, so the news goes first.
    const bool lostSeats = news.step();
    seats.step(lostSeats);
    news.tellRefusedMapChange(picker.isOpen());
    picker.step();
}

void LobbyState::forgetRoom() {
    modsScreenOpen = lanLeavePromptOpen = false;
    picker.leaveRoom();
    news.leaveRoom();
}

int LobbyState::othersInRoom() const {
    // With three humans seated, a seated player counts two others, and one without a seat counts
    // all three.
    return links.seatsOfKind(net::SeatKind::Human) - (links.seated() ? 1 : 0);
}

void LobbyState::askToLeave() {
    if (lanHost && othersInRoom() > 0) lanLeavePromptOpen = true;
    else roomLeave();
}

void LobbyState::askToClose() {
    if (links.inRoom()) askToLeave();
    else leaveServer();
}

void LobbyState::roomLeave() {
    links.session.leaveGame();
    forgetRoom();
    // The list of maps has to be marked ready again before the next room.
    maps.ready = false;
    // Only a server of the internet has a list of games to go back to.
    if (ownsServer() || lanJoin) leaveServer();
}

void LobbyState::leaveServer() { requests.leave = true; }

LobbyState::Farewell LobbyState::farewell() const {
    const std::string& error = links.session.error();
    // The join's own error goes first, since `LanJoin::fail` also ends the session with it and it
    // would otherwise read as a plain disconnect.
    if (lanJoin && !lanJoin->error().empty()) return {"CANNOT JOIN", lanJoin->error()};
    constexpr const char* hostLeft = "the host closed the game";
    // For a LAN guest a lost connection is told as the host's leaving: "peer closed" gives GAME
    // CLOSED, while other errors fall through with their own text.
    if (lanJoin &&
        (error.empty() || error == hostLeft || error == "peer closed" || error.starts_with("recv failed")))
        return {"GAME CLOSED", hostLeft};
    return {"DISCONNECTED", error.empty() ? "the server closed the connection" : error};
}

}  // namespace vh::client
