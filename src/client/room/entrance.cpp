/*
 * Keeps at most one request under way and measures its age against `links.nowMs`. `join` and
 * `create` send through the session and record the request in `sent`; `busy` then blocks another
 * until the time is up, after which `makeFree` takes the old one back. `step` drops the request
 * once the session leaves the list of games or a refusal text is there. The password waits in
 * `offered` and moves to `known` when the room is entered.
 */
#include "client/room/entrance.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr std::uint64_t answerWindowMs = 10000, listEveryMs = 1000;

}  // namespace

void Entrance::keepListFresh() {
    // The first call asks at once. After asking at 5000 ms, the next request goes out at 6001 ms
    // at the earliest.
    if (listAskedAtMs && links.nowMs - *listAskedAtMs <= listEveryMs) return;
    listAskedAtMs = links.nowMs;
    links.session.lobby.listGames();
}

// The pointer leads into the session's own list, so look the game up again rather than keep it
// across a change of that list.
const net::GameInfo* Entrance::listed(std::uint32_t gameId) const {
    const std::vector<net::GameInfo>& games = links.session.lobby.gameList;
    const auto game = std::ranges::find(games, gameId, &net::GameInfo::id);
    return game != games.end() ? &*game : nullptr;
}

void Entrance::sent(Request kind, const Secret& password) {
    request = kind;
    requestAtMs = links.nowMs;
    offered = password;
    refusalShown = false;
    entryNote.clear();
}

bool Entrance::join(std::uint32_t gameId, const Secret& password, As role) {
    if (!makeFree()) {
        links.refuse("the server has not answered the last request yet");
        return false;
    }
    if (role == As::Watcher) {
        links.session.lobby.spectate(gameId, password.view());
        watchGameId = gameId;
        // A watcher's password goes to the server but is not kept, so the room will not have it to
        // show.
        sent(Request::Watch, {});
    } else {
        links.session.lobby.joinGame(gameId, password.view());
        sent(Request::Join, password);
    }
    return true;
}

std::string Entrance::create(net::NewRoom wanted, const Secret& password) {
    wanted.password = password.view();
    links.session.createGame(wanted);
    // `wanted` holds a plain copy of the password, which is wiped as soon as the session has been
    // given it.
    wipe(wanted.password);
    const std::string& fault = links.session.lobby.createText;
    // A fault leaves no request recorded, so nothing waits for an answer that cannot come.
    if (fault.empty()) sent(Request::Create, password);
    return fault;
}

void Entrance::takeBack() {
    links.session.leaveGame();
    sent(Request::None, {});
}

bool Entrance::makeFree() {
    if (busy()) return false;
    if (outstanding()) takeBack();
    return true;
}

bool Entrance::busy() const {
    // A request sent at 5000 ms is busy up to and including 15000 ms. A watched game that is still
    // loading has no such limit.
    return outstanding() && (watchLoading() || links.nowMs - requestAtMs <= answerWindowMs);
}

bool Entrance::watchLoading() const {
    const net::MpClient& session = links.session;
    const bool packagesCome =
        session.map.isDownloading() || session.mods.isDownloading() || !session.lobby.stashedStart.empty();
    // Once the game leaves the list, a running download no longer extends the wait.
    return request == Request::Watch && links.inBrowser() && packagesCome && listed(watchGameId);
}

std::string Entrance::loadingLine() const {
    if (!watchLoading()) return {};
    const std::string &map = links.session.map.status, &mods = links.session.mods.status;
    // The map's status goes first; that of the mods shows only when the map has nothing left to
    // report.
    if (!map.empty() && map != "MAP READY" && !map.starts_with("MAP VERIFIED")) return map;
    if (!mods.empty() && !mods.starts_with("GAME MODS VERIFIED")) return mods;
    return "LOADING THE GAME...";
}

std::string Entrance::statusLine() const {
    const std::string& refusal = links.session.lobby.joinText;
    if (!refusal.empty() && !refusalShown) return "CANNOT JOIN: " + refusal;
    if (!outstanding() || busy()) return {};
    // With a watch request past `busy`, a download that still runs means that the game is no
    // longer listed.
    const bool vanished = !creating() && links.session.map.isDownloading();
    return vanished ? "THE GAME HAS CLOSED" : "NO ANSWER FROM THE SERVER";
}

void Entrance::showPassword(bool show) {
    if (!links.room().hasPassword || known.empty())
        return links.refuse("this client does not know a password for the room");
    if (std::exchange(shown, show) != show)
        logRoomLine(show ? "room: password shown" : "room: password hidden");
}

void Entrance::step() {
    if (!links.inBrowser() || !links.session.lobby.joinText.empty()) request = Request::None;
    followPassword();
}

void Entrance::followPassword() {
    if (!links.inRoom()) {
        known.clear();
        // While a request is under way its password must survive outside the room; a dropped
        // request loses it here.
        if (!outstanding()) offered.clear();
    } else if (!offered.empty()) {
        known = std::move(offered);
    }
    // A room whose id is still 0 is passed over, so the password is not forgotten before the room
    // is known.
    if (links.room().gameId != 0 && !links.room().hasPassword && !known.empty()) {
        known.clear();
        logRoomLine("room: password forgotten (the room has none now)");
    }
    if (known.empty()) shown = false;
}

}  // namespace vh::client
