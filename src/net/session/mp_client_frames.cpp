// What the session does with each frame from the server.

#include "net/session/mp_client.h"

#include <algorithm>

namespace vh::net {

namespace {

constexpr std::size_t mostStashedFrames = 1024, largestNews = 2048;

bool isSeatOrWatcher(std::uint8_t seat) { return seat < seatCount || seat == watcherSeat; }

// True when the new state shows that a guest has left, has changed colour, or is not ready.
bool guestMaySpoilStart(const RoomView& before, const RoomState& after) {
    for (std::size_t seat = 0; seat < seatCount; ++seat) {
        const SlotInfo &was = before.slots[seat], &is = after.slots[seat];
        if (static_cast<int>(seat) == before.mySeat || was == is) continue;
        if (is.kind == SeatKind::Human ? !is.ready || is.colour != was.colour : was.kind == SeatKind::Human)
            return true;
    }
    return false;
}

struct Arrival : Reader {
    explicit Arrival(const Frame& whole) : Reader(whole.payload), frame(whole) {}
    const Frame& frame;
};

// ---- When a message counts. What was on its way while we left a room is stale.

bool isSignedIn(const MpClient& c) { return !c.line.isStale() && c.state() != SessionState::Handshake; }
bool isResuming(const MpClient& c) { return c.resume.step == Resume::Asked; }

bool always(const MpClient&) { return true; }
bool whileSigningIn(const MpClient& c) { return c.state() == SessionState::Handshake; }
bool whileResuming(const MpClient& c) { return isSignedIn(c) && isResuming(c); }
bool inRoom(const MpClient& c) { return isSignedIn(c) && c.state() == SessionState::InRoom; }
bool inRoomOrGame(const MpClient& c) { return isSignedIn(c) && c.line.isInRoomOrGame(); }
// From here on also for somebody who has asked for something in the lobby and gets it with this.
bool inRoomOrJoining(const MpClient& c) {
    const bool hasAsked = c.lobby.joinPending || isResuming(c);
    return inRoom(c) || (isSignedIn(c) && c.state() == SessionState::Lobby && hasAsked);
}
bool inRoomOrWatching(const MpClient& c) {
    return inRoom(c) || (isSignedIn(c) && c.state() == SessionState::Lobby && c.lobby.watchPending);
}
bool asMember(const MpClient& c) {
    return isSignedIn(c) && (c.line.isInRoomOrGame() || c.lobby.watchPending);
}

// What else a message is: the answer to a request, or news that would be lost before the start of its game.
enum class Also : std::uint8_t { Nothing, Answer, NewsOfGame };
constexpr Also answer = Also::Answer, news = Also::NewsOfGame;

}  // namespace

struct MpClient::Route {
    Msg type;
    bool (*counts)(const MpClient&);
    void (*handle)(MpClient&, Arrival&);
    Also also = Also::Nothing;
};

// All that a server sends. Of a newer one there may be more, which is ignored.
const MpClient::Route MpClient::routes[] = {
    {Msg::Reject, always, [](MpClient& c, Arrival& a) { c.onBye(a); }},
    {Msg::Bye, always, [](MpClient& c, Arrival& a) { c.onBye(a); }},
    {Msg::Ping, always, [](MpClient& c, Arrival&) { c.line.send(Msg::Pong); }},
    {Msg::Pong, always,
     [](MpClient& c, Arrival&) {
         if (const auto sentMs = c.line.onPong()) c.voice.onPong(*sentMs);
     }},
    {Msg::GameList, always, [](MpClient& c, Arrival& a) { c.lobby.onGameList(a); }},

    {Msg::Welcome, whileSigningIn, [](MpClient& c, Arrival& a) { c.onWelcome(a); }},
    {Msg::SignInRequired, whileSigningIn, [](MpClient& c, Arrival&) { c.signIn.onRequired(); }},
    {Msg::AuthChallenge, whileSigningIn, [](MpClient& c, Arrival& a) { c.signIn.onChallenge(a); }},
    {Msg::AuthResult, whileSigningIn, [](MpClient& c, Arrival& a) { c.signIn.onResult(a); }},

    {Msg::JoinResult, inRoomOrJoining, [](MpClient& c, Arrival& a) { c.onJoinResult(a); }, answer},
    {Msg::RoomUpdate, inRoomOrGame, [](MpClient& c, Arrival& a) { c.onRoomState(a); }, answer},
    {Msg::RoomRefused, inRoom, [](MpClient& c, Arrival& a) { c.onRoomRefused(a); }},
    {Msg::Chat, asMember, [](MpClient& c, Arrival& a) { c.lobby.onChat(a); }},
    {Msg::VoiceDown, asMember, [](MpClient& c, Arrival& a) { c.voice.onVoice(a); }},

    // The first thing that a watcher of a running game hears may be an offer.
    {Msg::MapOffer, asMember, [](MpClient& c, Arrival& a) { c.onMapFrame(a.frame); }, answer},
    {Msg::MapRequest, asMember, [](MpClient& c, Arrival& a) { c.onMapFrame(a.frame); }},
    {Msg::MapChunk, asMember, [](MpClient& c, Arrival& a) { c.onMapFrame(a.frame); }},
    {Msg::MapRefused, asMember, [](MpClient& c, Arrival& a) { c.onMapFrame(a.frame); }},
    {Msg::ModOffer, asMember, [](MpClient& c, Arrival& a) { c.onModFrame(a.frame); }, answer},
    {Msg::ModRequest, asMember, [](MpClient& c, Arrival& a) { c.onModFrame(a.frame); }},
    {Msg::ModChunk, asMember, [](MpClient& c, Arrival& a) { c.onModFrame(a.frame); }},
    {Msg::ModRefused, asMember, [](MpClient& c, Arrival& a) { c.onModFrame(a.frame); }},

    {Msg::GameStarting, inRoomOrWatching, [](MpClient& c, Arrival& a) { c.onGameStarting(a.frame); }, answer},
    {Msg::ResumeGrant, whileResuming, [](MpClient& c, Arrival& a) { c.onResumeGrant(a); }, answer},
    {Msg::TickBundle, asMember, [](MpClient& c, Arrival& a) { c.game.onBundle(a.frame.payload); }},
    {Msg::InputDropped, asMember, [](MpClient& c, Arrival& a) { c.game.onInputDropped(a); }},
    {Msg::Desync, asMember, [](MpClient& c, Arrival& a) { c.game.onDesync(a); }},
    {Msg::SeatEvent, asMember, [](MpClient& c, Arrival& a) { c.game.onSeatEvent(a); }, news},
    {Msg::Waiting, asMember, [](MpClient& c, Arrival& a) { c.onWaiting(a); }, news},
    {Msg::Paused, asMember, [](MpClient& c, Arrival&) { c.game.onPause(true); }, news},
    {Msg::Resumed, asMember, [](MpClient& c, Arrival&) { c.game.onPause(false); }, news},
    {Msg::GameSpeed, asMember,
     [](MpClient& c, Arrival& a) {
         if (a.left() > 0) c.lobby.room.options.speed = a.u8();
     },
     news},
    {Msg::MissionOutcome, asMember, [](MpClient& c, Arrival& a) { c.game.onMissionOutcome(a); }, news},
    {Msg::GameOver, asMember, [](MpClient& c, Arrival& a) { c.game.onGameOver(a); }, news},
};

void MpClient::onFrame(const Frame& frame) {
    if (!line.isOpen()) return;
    line.lastRecvMs = line.now;
    const Route* const route = std::ranges::find(routes, frame.type, &Route::type);
    if (route == std::end(routes) || !route->counts(*this)) return;
    if (route->also == Also::Answer) line.answered();
    if (lobby.stashedStart.empty() || route->also != Also::NewsOfGame) {
        Arrival arrival(frame);
        route->handle(*this, arrival);
    } else if (frame.payload.size() > largestNews) {
        line.protocolViolation("the server sent oversized news");
    } else if (lobby.stashedStart.size() < mostStashedFrames) {
        lobby.stashedStart.push_back(frame);
    }
}

void MpClient::onWelcome(Reader& reader) {
    const auto welcome = read<Welcome>(reader);
    line.clientId = welcome.clientId;
    line.playerName = welcome.name;
    if (!signIn.onWelcome(welcome.isOpen == 1)) return;
    line.state = State::Lobby;
    if (resume.step != Resume::SigningIn) return;

    line.send(Msg::ResumeSeat, written(ResumeRequest{room().gameId, resume.token, game.nextTick}));
    line.awaitAnswer();
    resume.step = Resume::Asked;
}

void MpClient::onBye(Reader& reader) {
    lobby.joinPending = false;
    resume.closedByServer = true;
    line.error = read<Farewell>(reader).reason;
    line.close({});
}

void MpClient::onJoinResult(Reader& reader) {
    JoinResult result = read<JoinResult>(reader);
    const bool isResuming = resume.step == Resume::Asked;
    if (result.joined) {
        if (!lobby.joinPending && state() == State::Lobby) return;
        if (!isSeatOrWatcher(result.seat))
            return line.protocolViolation("the server gave seat " + std::to_string(result.seat));
        return lobby.onSeated(result.seat, result.revision);
    }
    if (lobby.joinPending || isResuming) lobby.onRefused(std::move(result.text));
    // The package of a room that was never opened must not pass for that of the next room we join.
    if (room().gameId == 0 && state() == State::Lobby) map.reset();
    if (!isResuming) return;
    resume.step = Resume::NotTried;
    resume.closedByServer = true;
    line.close(lobby.joinText);
}

void MpClient::onRoomState(Reader& reader) {
    RoomState next;
    get(reader, next);
    if (!reader.ok || (room().gameId != 0 && room().gameId != next.gameId)) return;
    ++lobby.roomStateCount;
    lobby.joinPending = false;

    // The server refuses a start aloud when the map is missing, but drops it without a word when the seats
    // are not ready. A guest who has crossed our request must not leave us waiting for ever.
    if (next.mapReady && guestMaySpoilStart(room(), next)) lobby.startSent = false;

    const bool togglesMods = room().gameId != 0 && room().options.gameMods != next.options.gameMods;
    const bool changesMods = next.revision != room().revision && next.changeFlags & modsChanged;
    // The server has let go of the mods and of the map, also of what was on its way. If their host leaves
    // now, others will never come. And a host who has just made them anew may have taken the old ones for his
    // own.
    if (togglesMods || changesMods) {
        mods.stopTransfers();
        map.stopTransfers();
    }
    map.onRoomState(next);
    lobby.room = {std::move(next), room().mySeat};
    if (!room().options.gameMods) mods.reset();
    if (!lobby.hostsOpenRoom()) {
        map.dropChange();
    } else if (togglesMods) {
        map.forgetPackage();
        map.waitForSecondThoughts();
    }
    offerPackages();
}

void MpClient::onRoomRefused(Reader& reader) {
    const auto refusal = read<RoomRefusal>(reader);
    if (!reader.ok) return;
    lobby.refusalText = refusal.text.empty() ? "the server refused the change" : refusal.text;
    if (refusal.request == RoomRequest::MapChange) map.onChangeRefused(refusal.number, lobby.refusalText);
}

void MpClient::onGameStarting(const Frame& frame) {
    Reader reader(frame.payload);
    RoomState next;
    get(reader, next);
    if (!reader.ok || (state() == State::InRoom && room().gameId != 0 && room().gameId != next.gameId))
        return;
    const auto start = read<GameStart>(reader);
    if (!isSeatOrWatcher(start.seat))
        return line.protocolViolation("the server started the game on seat " + std::to_string(start.seat));
    lobby.joinPending = false;
    if (!map.isReadyFor(next) || !mods.isReadyFor(next)) {
        lobby.stashedStart = {frame};
        return;
    }

    resume = {};
    resume.token = start.resumeToken;
    const int givenSeat = start.seat == watcherSeat ? -1 : start.seat;
    lobby.room = {std::move(next), reader.ok ? givenSeat : room().mySeat};
    lobby.spectator = std::exchange(lobby.watchPending, false) || (reader.ok && start.seat == watcherSeat);
    lobby.forgetStart();
    map.dropChange();
    map.saveGeneratedMap();
    if (room().options.benchmark == 0) {  // It is not recorded.
        map.keepForReplay();
        mods.keepForReplay();
    }
    game.begin(start.seed, start.ticksPlayed);
    line.state = State::Starting;
}

void MpClient::onMapFrame(const Frame& frame) {
    map.onFrame(frame);
    releaseStashedStart();
}

void MpClient::onModFrame(const Frame& frame) {
    mods.onFrame(frame);
    releaseStashedStart();
}

void MpClient::releaseStashedStart() {
    if (lobby.stashedStart.empty()) return;
    Reader reader(lobby.stashedStart.front().payload);
    RoomState awaited;
    get(reader, awaited);
    if (!map.isReadyFor(awaited) || !mods.isReadyFor(awaited)) return;
    for (const Frame& frame : std::exchange(lobby.stashedStart, {})) onFrame(frame);
}

void MpClient::onWaiting(Reader& reader) {
    const auto news = read<WaitNews>(reader);
    if (!reader.ok) return;
    game.waits.clear();
    for (const auto& [seat, leftMs] : news.waits)
        if (seat < seatCount) game.waits.push_back({seat, line.now + leftMs});
    game.excuseGap();
    resume.windowMs = news.receiverLeftMs;
    resume.waitingSinceMs = news.isForReceiver ? std::optional(line.now) : std::nullopt;
}

void MpClient::onResumeGrant(Reader& reader) {
    const auto grant = read<ResumeGrant>(reader);
    if (!reader.ok || grant.seat >= seatCount) return;
    lobby.room.mySeat = grant.seat;
    resume.token = grant.token;
    resume.fromTick = grant.fromTick;
    resume.serverTick = grant.serverTick;
    resume.step = Resume::NotTried;
    resume.gameLost = false;
    resume.resumed = true;
    game.excuseGap();
    line.state = State::Playing;
}

}  // namespace vh::net
