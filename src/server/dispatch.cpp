/*
 * Takes the frames that have arrived on one connection and passes them on by type, provided that
 * the sender's budgets can pay. readAndDispatch fills the connection's buffer and polls whole
 * frames from it; dispatch looks up the row in the table of routes, charges its cost and delivers
 * by the kind of handler and the state of the peer. Charging comes before the check of place, so a
 * message that is then ignored has still been paid for. An exception from a handler ends in
 * dispatch and closes that peer.
 */
#include "server/dispatch.h"

#include "base/report.h"
#include "server/peers/hello.h"
#include "server/peers/sign_in.h"
#include "server/rooms/lobby.h"
#include "server/rooms/membership.h"
#include "server/rooms/play.h"
#include "server/rooms/seats.h"
#include "server/rooms/settings.h"
#include "server/rooms/start.h"
#include "server/rooms/talk.h"
#include "server/rooms/traffic.h"
#include "server/rooms/transfers.h"

#include <algorithm>
#include <utility>
#include <variant>

namespace vh::srv {

namespace {

using net::Msg;

// Where a message means something. Elsewhere it is ignored, or refused before the lobby.
struct Anywhere {
    void (*handle)(Peer&, ByteView);
};
struct InLobby {
    void (*handle)(const LobbyRequest&);
};
struct InRoom {
    void (*handle)(const Request&);
    enum When : std::uint8_t { Always, BeforeStart, InGame } when = Always;
};

// In request units, which are charged wherever the message arrives. Game traffic has budgets of its own.
struct Cost {
    unsigned units;
    bool shared;  // It also counts for the sender's address and account and for the whole server.
};
// A light request costs one unit of the shared budgets, an own request one unit of the sender's
// alone, and none skips the budgets altogether.
constexpr Cost none = {0, false}, own = {1, false}, light = {1, true}, medium = {4, true},
               heavy = {SharedBudgets::dearestRequest, true};

struct Route {
    Msg type;
    Cost cost;
    std::variant<Anywhere, InLobby, InRoom> handler;
};

constexpr Route routes[] = {
    {Msg::Bye, none, Anywhere{[](Peer& peer, ByteView) { peer.close("bye"); }}},
    {Msg::Ping, own, Anywhere{[](Peer& peer, ByteView) { peer.send(Msg::Pong); }}},
    {Msg::Pong, none, Anywhere{[](Peer&, ByteView) {}}},
    {Msg::VoiceListen, own, Anywhere{setVoiceListen}},
    {Msg::VoiceDown, none, Anywhere{[](Peer& peer, ByteView) { peer.close("invalid voice message"); }}},

    {Msg::ListGames, light, InLobby{listGames}},
    {Msg::CreateGame, heavy, InLobby{createGame}},
    {Msg::JoinGame, light, InLobby{joinGame}},
    {Msg::Spectate, light, InLobby{spectate}},
    {Msg::ResumeSeat, light, InLobby{resumeSeat}},

    {Msg::LeaveGame, own, InRoom{leaveGame}},
    {Msg::Chat, light, InRoom{relayChat}},
    {Msg::VoiceUp, none, InRoom{relayVoice}},
    {Msg::SetGameOptions, light, InRoom{setGameOptions}},
    {Msg::MapOffer, heavy, InRoom{packageMessage}},
    {Msg::MapRequest, light, InRoom{packageMessage}},
    {Msg::MapChunk, none, InRoom{packageMessage}},
    {Msg::MapAccepted, light, InRoom{packageMessage}},
    {Msg::MapRefused, light, InRoom{packageMessage}},
    {Msg::ModOffer, heavy, InRoom{packageMessage}},
    {Msg::ModRequest, light, InRoom{packageMessage}},
    {Msg::ModChunk, none, InRoom{packageMessage}},
    {Msg::ModsAccepted, light, InRoom{packageMessage}},
    {Msg::ModRefused, light, InRoom{packageMessage}},

    {Msg::SetSlot, light, InRoom{setSeat, InRoom::BeforeStart}},
    {Msg::MoveSeat, light, InRoom{moveSeat}},
    {Msg::Kick, light, InRoom{kick}},
    {Msg::SetRoomMap, medium, InRoom{setRoomMap, InRoom::BeforeStart}},
    {Msg::SetRoomInfo, light, InRoom{setRoomInfo, InRoom::BeforeStart}},
    {Msg::StartGame, heavy, InRoom{requestStart, InRoom::BeforeStart}},

    {Msg::LoadProgress, none, InRoom{noteLoadProgress, InRoom::InGame}},
    {Msg::Loaded, none, InRoom{noteLoaded, InRoom::InGame}},
    {Msg::Commands, none, InRoom{takeCommands, InRoom::InGame}},
    {Msg::OrderBegin, none, InRoom{takeOrderMessage, InRoom::InGame}},
    {Msg::OrderMembers, none, InRoom{takeOrderMessage, InRoom::InGame}},
    {Msg::OrderCommit, none, InRoom{takeOrderMessage, InRoom::InGame}},
    {Msg::OrderCancel, none, InRoom{takeOrderMessage, InRoom::InGame}},
    {Msg::StateHash, none, InRoom{judgeHash, InRoom::InGame}},
    {Msg::Progress, none, InRoom{noteProgress, InRoom::InGame}},
    {Msg::SetPause, light, InRoom{setPause, InRoom::InGame}},
};

// Null for a type without a row, which dispatch then treats as free and deliver as having no
// handler.
const Route* routeOf(Msg type) {
    const Route* const route = std::ranges::find(routes, type, &Route::type);
    return route == std::end(routes) ? nullptr : route;
}

bool pay(SharedBudgets& budgets, Peer& peer, Cost cost, Time now) {
    if (cost.units == 0) return true;
    return cost.shared ? budgets.takeRequest(peer, cost.units, now)
                       : SharedBudgets::takeOwnRequest(peer, cost.units, now);
}

void deliverInRoom(House& h, Peer& peer, const InRoom& handler, const net::Frame& frame, Time now) {
    const Whereabouts where = locate(peer, h.rooms);
    // The test names the phase that is wrong now: with a game running, a BeforeStart row such as
    // StartGame is dropped; without one, an InGame row such as Commands. Always equals neither.
    if (handler.when == (where.room->game ? InRoom::BeforeStart : InRoom::InGame)) return;
    handler.handle({h.rooms, h.peers, h.uploads, *where.room, *where.member, frame.type, frame.payload, now});
}

void deliver(House& h, Peer& peer, const Route* route, const net::Frame& frame, Time now) {
    // std::get_if returns null for a null pointer, so a type without a row fails each test below
    // and is ignored in the lobby and in a room.
    const auto* const handler = route ? &route->handler : nullptr;
    if (const auto* const anywhere = std::get_if<Anywhere>(handler))
        return anywhere->handle(peer, frame.payload);
    // Before the lobby, a frame not handled above goes on whole whatever its type, so handshake
    // and signIn also see frames that have no row or whose row belongs to a later state.
    switch (peer.state) {
        case PeerState::Hello:
            return handshake(peer, frame, h.options, h.rooms.data->hash);
        case PeerState::SigningIn:
            return signIn(*h.accounts, peer, frame, h.options, now);
        case PeerState::Lobby:
            if (const auto* const lobby = std::get_if<InLobby>(handler))
                lobby->handle({h.rooms, h.peers.budgets, peer, frame.payload, now});
            return;
        case PeerState::InRoom:
            if (const auto* const room = std::get_if<InRoom>(handler))
                deliverInRoom(h, peer, *room, frame, now);
    }
}

// Returns the text of a failed read and leaves the connection sound, since the frames that came before the
// failure still count: the last of them may say that the player has left.
std::string receive(House& h, Peer& peer, Time now) {
    const bool paced = isPacedUpload(locate(peer, h.rooms), h.options);
    const std::size_t before = peer.conn.unread();
    peer.conn.recv(paced ? SharedBudgets::uploadPiece : net::Conn::mostPerCall);
    // The charge follows the read because only then is the size known: with 100 bytes unread
    // before and 1100 after, the upload pays for 1000.
    if (paced) h.peers.budgets.chargeUpload(peer, peer.conn.unread() - before, now);
    return std::exchange(peer.conn.error, {});
}

}  // namespace

void dispatch(House& house, Peer& peer, const net::Frame& frame, Time now) try {
    peer.lastHeard = now;
    const Route* const route = routeOf(frame.type);
    if (pay(house.peers.budgets, peer, route ? route->cost : none, now))
        deliver(house, peer, route, frame, now);
} catch (const std::exception& fault) {
    logBy(peer, formatted("client %u: request failed: %s", peer.id, fault.what()));
    peer.close("invalid client request");
}

void readAndDispatch(House& house, Peer& peer, Time now) {
    constexpr int mostFrames = 1024;
    // Asked again before each frame, because the last one may have spent the budgets or moved the
    // peer to another room.
    const auto mayGoOn = [&] {
        return mayBeRead(locate(peer, house.rooms), house.peers.budgets, house.options, now);
    };
    peer.hasSpoken = true;
    if (!mayGoOn()) return;
    // A whole frame left from an earlier call is handled before more is read, which keeps the
    // buffer from growing while the budgets hold the peer back.
    const std::string failure = peer.conn.hasFrame() ? "" : receive(house, peer, now);

    net::Frame frame;
    for (int handled = 0; mayGoOn() && peer.conn.poll(frame); ++handled) {
        // Frames 1 to 1024 of a call are dispatched, and the next closes the peer instead.
        if (handled == mostFrames) peer.close("message flood");
        else dispatch(house, peer, frame, now);
    }
    if (!failure.empty()) peer.close(failure);
    // A budget can end the loop with whole frames still buffered; the peer is then kept until a
    // later call has handled them.
    if (peer.conn.peerClosed && !peer.conn.hasFrame()) peer.close("peer closed");
}

}  // namespace vh::srv
