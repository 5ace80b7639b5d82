#include "net/session/mp_client.h"

#include <algorithm>

namespace vh::net {

namespace {

constexpr int connectLimitMs = 5000, reconnectLimitMs = 1500;
constexpr std::uint64_t playerSilenceMs = 15000, watcherSilenceMs = 120000;
// With 128 KiB queued in each round, about 1 MiB of an upload leaves in one poll.
constexpr int uploadRounds = 8;

}  // namespace

std::future<Conn> MpClient::call(const std::string& host, std::uint16_t port) {
    return dialAside(host, port, connectLimitMs);
}

bool MpClient::connect(const std::string& host, std::uint16_t port, const std::string& name,
                       std::uint64_t nowMs) {
    return begin(dial(host, port, connectLimitMs), host, port, name, nowMs);
}

bool MpClient::begin(Conn dialled, const std::string& host, std::uint16_t port, const std::string& name,
                     std::uint64_t nowMs) {
    forgetResume();
    forgetRoom();
    signIn.restart(SignIn::Purpose::NewSession);
    voice.restart();
    lobby.refusalText.clear();
    line.host = host;
    line.port = port;
    line.playerName = name;
    return line.open(std::move(dialled), nowMs);
}

bool MpClient::poll(std::uint64_t nowMs) {
    if (!line.isOpen()) return false;
    const bool wasPlaying = state() == State::Playing && !lobby.spectator;
    line.advance(nowMs);
    if (receive() == Input::Interrupted) return true;
    if (line.isOpen()) {
        offerPackages();
        askForStart();
        signIn.pumpDerive();
        voice.step();
        line.keepAlive(lobby.spectator ? watcherSilenceMs : playerSilenceMs);
        flush();
    }
    if (line.isOpen()) return true;
    resume.gameLost |= wasPlaying;
    resume.closedByServer |= signIn.authState == AuthState::Failed;
    if (line.wasViolated) forgetResume();
    return false;
}

// What arrived before a connection failed is still handled: the server's last word is usually its reason.
MpClient::Input MpClient::receive() {
    Conn& conn = line.conn;
    const bool isFresh = !conn.hasFrame() && conn.error.empty();
    if (isFresh) conn.recv();
    map.takeHeavyWork();
    mods.takeHeavyWork();
    for (Frame frame; line.isOpen() && conn.poll(frame);) {
        onFrame(frame);
        // One read can hold thousands of offers, and each can cost a second.
        if (line.isOpen() && conn.hasFrame() && (map.takeHeavyWork() || mods.takeHeavyWork()))
            return Input::Interrupted;
    }
    if (isFresh && conn.drained) line.lastDrainMs = line.now;
    if (line.isOpen() && (conn.peerClosed || !conn.error.empty())) connectionLost();
    return Input::Handled;
}

void MpClient::connectionLost() {
    if (state() == State::Handshake)
        line.close(
            "server closed during handshake -- likely a protocol version mismatch (this client speaks v" +
            std::to_string(protocolNumber) + ")");
    else line.close(line.conn.error.empty() ? "peer closed" : line.conn.error);
}

void MpClient::offerPackages() {
    mods.inherit();
    if (mods.isOfferDue()) {
        if (mods.isRetrying()) map.offerAgain();
        else map.forgetPackage();
        mods.offer();
    }
    map.step();
}

void MpClient::askForStart() {
    if (!lobby.startWanted || state() != State::InRoom || !room().mapReady) return;
    if (mods.isOfferScheduled() || !mods.isReadyFor(room())) return;
    line.send(Msg::StartGame);
    lobby.startWanted = false;
    lobby.startSent = true;
}

void MpClient::flush() {
    Conn& conn = line.conn;
    for (int round = 0; round < uploadRounds && line.isOpen(); ++round) {
        mods.pump();
        map.pump();
        if (!conn.flushWrite() || conn.unsent() > 0 || !(mods.isUploading() || map.isUploading())) break;
    }
    if (!line.isOpen() || conn.error.empty()) return;
    // The write may have failed because the server has said goodbye, which the next poll will find.
    const std::string cause = conn.error;
    conn.recv();
    conn.error = cause;
    if (!conn.hasFrame()) connectionLost();
}

void MpClient::disconnect(std::string_view reason) {
    if (line.isOpen() && line.conn.error.empty()) {
        line.send(Msg::Bye, written(Farewell{std::string(reason)}));
        line.conn.flushWrite();
    }
    line.close({});
    forgetResume();
}

void MpClient::createGame(const NewRoom& wanted) {
    if (lobby.joinPending) return;
    lobby.createText.clear();
    lobby.joinText.clear();
    mods.reset();
    map.reset();
    if (map.prepare(wanted)) lobby.askForRoom(wanted);
    else lobby.createText = map.status;
}

void MpClient::forgetRoom() {
    lobby.forgetRoom();
    mods.reset();
    map.reset();
    game.forgetGame();
}

void MpClient::leaveGame() {
    forgetRoom();
    lobby.chatLines.clear();
    voice.voiceQueue.clear();
    resume = {};
    if (state() != State::Lobby && !line.isInRoomOrGame()) return line.close({});
    line.send(Msg::LeaveGame);
    line.disregardUntilPong();
    line.state = State::Lobby;
}

void MpClient::leaveRunningGame() {
    if (!line.isInGame() || !line.conn.error.empty()) return;
    line.send(Msg::LeaveGame);
    line.flushNow();
}

void MpClient::forgetResume() {
    resume = {};
    signIn.forgetKeys();
}

void MpClient::watchOn() {
    if (!line.isInGame() || lobby.spectator) return;
    lobby.moveSeat(watcherSeat);
    lobby.spectator = true;
    const int seat = std::exchange(lobby.room.mySeat, -1);
    if (seat >= 0) lobby.room.slots[static_cast<std::size_t>(seat)].kind = SeatKind::Closed;
    resume.token = 0;
}

bool MpClient::canReconnect() const {
    return resume.gameLost && !resume.closedByServer && resume.token != 0 && !lobby.spectator &&
           !game.desynced && room().gameId != 0 && signIn.canSignInAgain();
}

std::uint64_t MpClient::reconnectWindowMs(std::uint64_t nowMs) const {
    const std::uint64_t endMs = resume.waitingSinceMs.value_or(line.lastRecvMs) + resume.windowMs;
    return std::min(endMs - std::min(endMs, nowMs), resume.windowMs);
}

std::future<Conn> MpClient::redial() const { return dialAside(line.host, line.port, reconnectLimitMs); }

bool MpClient::reconnect(Conn dialled, std::uint64_t nowMs) {
    if (!canReconnect() || state() != State::Closed) return false;
    signIn.restart(SignIn::Purpose::Resume);
    voice.restart();
    game.waits.clear();
    game.paused = false;
    resume.step = Resume::SigningIn;
    return line.open(std::move(dialled), nowMs);
}

ReplayHeader clientReplayHeader(const MpClient& session, std::uint64_t dataHash) {
    const RoomView& room = session.room();
    ReplayHeader header =
        replayHeaderFor(room.options, room.map, room.mission, session.game.seatsAtStart, session.game.seed);
    if (session.mods.package) header.modKey = session.mods.package->digest;
    if (session.map.package) header.mapKey = session.map.package->digest;
    header.dataHash = dataHash;
    return header;
}

}  // namespace vh::net
