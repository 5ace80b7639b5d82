// What the session does with each frame from the server.

#include "net/session/mp_client.h"

namespace vh::net {

namespace {

constexpr std::size_t mostStashedFrames = 1024, largestNews = 2048;

bool isSeatOrWatcher(std::uint8_t seat) { return seat < seatCount || seat == watcherSeat; }

// These speak of a game, and would be lost if they were applied before its start.
bool isNewsOfGame(Msg type) {
    return type == Msg::SeatEvent || type == Msg::Paused || type == Msg::Resumed || type == Msg::GameSpeed ||
           type == Msg::MissionOutcome || type == Msg::Waiting || type == Msg::GameOver;
}

// The first thing that a watcher of a running game hears may be an offer.
bool answersRequest(Msg type) {
    return type == Msg::JoinResult || type == Msg::RoomUpdate || type == Msg::GameStarting ||
           type == Msg::ResumeGrant || type == Msg::MapOffer || type == Msg::ModOffer;
}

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

}  // namespace

bool MpClient::takes(Msg type) const {
    switch (type) {
        case Msg::Reject:
        case Msg::Ping:
        case Msg::Pong:
        case Msg::Bye:
        case Msg::GameList:
            return true;
        case Msg::Welcome:
        case Msg::SignInRequired:
        case Msg::AuthChallenge:
        case Msg::AuthResult:
            return state() == State::Handshake;
        default:
            break;
    }
    if (line.isStale() || state() == State::Handshake) return false;
    const bool isInRoom = state() == State::InRoom, isInLobby = state() == State::Lobby;
    const bool isResuming = resume.step == Resume::Asked;
    switch (type) {
        case Msg::JoinResult:
            return isInRoom || (isInLobby && (lobby.joinPending || isResuming));
        case Msg::RoomUpdate:
            return line.isInRoomOrGame();
        case Msg::GameStarting:
            return isInRoom || (isInLobby && lobby.watchPending);
        case Msg::ResumeGrant:
            return isResuming;
        case Msg::RoomRefused:
            return isInRoom;
        default:
            return line.isInRoomOrGame() || lobby.watchPending;
    }
}

void MpClient::onFrame(const Frame& frame) {
    if (!line.isOpen()) return;
    line.lastRecvMs = line.now;
    if (!takes(frame.type)) return;
    if (answersRequest(frame.type)) line.answered();
    if (lobby.stashedStart.empty() || !isNewsOfGame(frame.type)) dispatch(frame);
    else if (frame.payload.size() > largestNews) line.protocolViolation("the server sent oversized news");
    else if (lobby.stashedStart.size() < mostStashedFrames) lobby.stashedStart.push_back(frame);
}

void MpClient::dispatch(const Frame& frame) {
    Reader reader(frame.payload);
    switch (frame.type) {
        case Msg::Welcome:
            return onWelcome(reader);
        case Msg::Reject:
        case Msg::Bye:
            return onBye(reader);
        case Msg::Ping:
            return line.send(Msg::Pong);
        case Msg::Pong:
            if (const auto sentMs = line.onPong()) voice.onPong(*sentMs);
            return;

        case Msg::SignInRequired:
            return signIn.onRequired();
        case Msg::AuthChallenge:
            return signIn.onChallenge(reader);
        case Msg::AuthResult:
            return signIn.onResult(reader);

        case Msg::GameList:
            return lobby.onGameList(reader);
        case Msg::JoinResult:
            return onJoinResult(reader);
        case Msg::RoomUpdate:
            return onRoomState(reader);
        case Msg::RoomRefused:
            return onRoomRefused(reader);
        case Msg::Chat:
            return lobby.onChat(reader);
        case Msg::VoiceDown:
            return voice.onVoice(reader);

        case Msg::MapOffer:
        case Msg::MapRequest:
        case Msg::MapChunk:
        case Msg::MapRefused:
            map.onFrame(frame);
            return releaseStashedStart();
        case Msg::ModOffer:
        case Msg::ModRequest:
        case Msg::ModChunk:
        case Msg::ModRefused:
            mods.onFrame(frame);
            return releaseStashedStart();

        case Msg::GameStarting:
            return onGameStarting(frame);
        case Msg::TickBundle:
            return game.onBundle(frame.payload);
        case Msg::GameSpeed:
            if (reader.left() > 0) lobby.room.options.speed = reader.u8();
            return;
        case Msg::Waiting:
            return onWaiting(reader);
        case Msg::ResumeGrant:
            return onResumeGrant(reader);
        default:
            return game.onNews(frame.type, reader);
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
