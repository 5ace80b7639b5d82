/*
 * Waits for a game that suits the role, asks once to enter it, and from then on only watches for a
 * refusal.
 */
#include "client/room/lan_join.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr std::uint64_t patienceMs = 5000;

}  // namespace

void LanJoin::step() {
    const net::SessionRoom& lobby = links.session.lobby;
    if (sent) {
        if (!lobby.joinText.empty()) fail(lobby.joinText);
        return;
    }
    if (!sinceMs) sinceMs = links.nowMs;
    entrance.keepListFresh();

    const bool watches = role == Entrance::As::Watcher;
    // A player takes the first game that is not running, a watcher the first that is.
    const auto game = std::ranges::find(lobby.gameList, watches, &net::GameInfo::running);
    waiting = false;
    if (game != lobby.gameList.end()) {
        sent = entrance.join(game->id, password, role);
        password.clear();
    } else if (lobby.gameList.empty()) {
        // Patience counts from the first step and matters only while the list is empty; a watcher
        // waits without limit for a listed game to start.
        if (links.nowMs - *sinceMs > patienceMs) fail("the host has not opened a game on this server yet");
    } else if (watches) {
        waiting = true;
    } else {
        fail("the game on this server has already started -- SPECTATE to watch it");
    }
}

void LanJoin::fail(std::string why) {
    joinError = std::move(why);
    links.session.disconnect(joinError);
}

}  // namespace vh::client
